// One run of a text element: where its glyphs lie, and what they say.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "edit/elements/element_state.h"
#include "edit/elements/text_helper_cache.h"

namespace PDF::Edit {

// Lengths are in text space, from the origin of the run: GetState()->GetTextRunMatrix leads to the page.
class CTextFragment : public virtual BSE::CObject {
public:
  // The run is borrowed until TakeRun. Without a cache there are no positions and no text.
  CTextFragment(CElementState* state, const DOC::CTextRun* run, CTextHelperCache* cache)
      : m_state(state), m_run(run), m_cache(cache) {}
  void TakeRun(std::unique_ptr<DOC::CTextRun> run) { m_ownRun = std::move(run); }

  CElementState* GetState() const { return m_state; }
  const DOC::CTextRun& GetRun() const { return *m_run; }
  CTextHelperCache* GetCache() const { return m_cache; }
  bool IsVertical() const;

  // Computed by the first call, which throws for bytes that are no codes of the font. Later calls then answer what was
  // found until there, and an empty box.
  const std::vector<double>& GetGlyphPositions() { return Compute(), m_positions; }  // along the direction of writing
  const BSE::CRect& GetBBox() { return Compute(), m_box; }
  const BSE::CRect& GetGlyphBBox() { return Compute(), m_glyphBox; }

  const std::u16string& GetUnicodeText();
  void GetSegmentTexts(std::vector<std::u16string>& texts) const;  // appends one for each string of the run

private:
  struct SGlyph;

  void Compute();
  void ComputeHorizontal();
  void ComputeVertical();
  template <class Decode>
  void ComputeGlyphPositions(bool isVertical, Decode decode);

  CStatePtr m_state;
  const DOC::CTextRun* m_run;
  std::unique_ptr<DOC::CTextRun> m_ownRun;
  BSE::CObjectPtr<CTextHelperCache> m_cache;
  bool m_isComputed = false;
  std::vector<double> m_positions;
  BSE::CRect m_glyphBox = {0, 0, 0, 0}, m_box = {0, 0, 0, 0};
  std::u16string m_text;
};

}  // namespace PDF::Edit

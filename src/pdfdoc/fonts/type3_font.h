// A Type 3 font behind the abstract interfaces. It depends on its context as all its glyphs together do.
#pragma once

#include "pdfdoc/adapter/context.h"
#include "pdfdoc/fonts/char_proc.h"
#include "pdfdoc/fonts/font.h"

namespace PDFDOC {

class CType3Font final : public CFont, public DOC::IType3Font, public IContextDependentResource {
public:
  // The glyphs of a font without resources look theirs up in `outer`.
  CType3Font(PDF::CFont* font, CDocument* document, DOC::ISimpleEncoding* encoding, const PDF::CResources& outer,
             const CGraphicsState& state, bool knockout);

  bool IsSymbolic() const override { return m_font->IsSymbolic(); }
  BSE::CObjectPtr<DOC::ISimpleEncoding> GetEncoding() const override { return m_encoding; }
  bool GetFontBBox(BSE::CRect& box) const override;
  BSE::CMatrix GetFontMatrix() const override { return PDF::GetMatrix(m_object["FontMatrix"]); }
  void AddCharProc(DOC::ICharProc* procedure) override;
  // Hands out the glyphs that the font had when the first extractor was made.
  BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ICharProc>>> CreateCharProcExtractor() override;

  uint32_t GetContextDependency() override;
  CGraphicsState* GetGraphicsState() override { return &m_state; }
  bool IsPlainContent() override { return true; }
  bool GetStoredKnockout() override { return m_knockout; }

  bool FitsResources(const PDF::CResources& outer);

private:
  void LoadGlyphs();

  CDocument* m_document;
  BSE::CObjectPtr<DOC::ISimpleEncoding> m_encoding;
  PDF::CResources m_outer;
  CKeptState m_state;
  bool m_knockout;
  std::vector<BSE::CObjectPtr<CCharProc>> m_glyphs;
  std::optional<uint32_t> m_dependency;  // once that of every glyph is known
};

}  // namespace PDFDOC

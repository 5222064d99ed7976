/*
 * Wraps a Type 3 font together with the context in which its glyph streams are read: outer
 * resources, graphics state and knockout. LoadGlyphs makes the glyph adapters on first need and
 * keeps them for the extractor and for the questions about resources and context.
 * CResources::GetType3Font makes an adapter where no known one fits the context. What the font
 * depends on is settled once its glyphs are loaded and all of them are determined.
 */
#include "pdfdoc/fonts/type3_font.h"

#include "font/pdf/type3_font.h"

namespace PDFDOC {
namespace {

// A glyph begins with the default text state.
constexpr uint32_t TextParameters = CGraphicsState::CharSpacing | CGraphicsState::WordSpacing |
                                    CGraphicsState::HorizontalScaling | CGraphicsState::Leading | CGraphicsState::Font |
                                    CGraphicsState::FontSize | CGraphicsState::RenderMode | CGraphicsState::TextRise |
                                    CGraphicsState::TextKnockout;

class CCharProcExtractor : public BSE::CObject, public DOC::IExtractor<BSE::CObjectPtr<DOC::ICharProc>> {
public:
  explicit CCharProcExtractor(std::vector<BSE::CObjectPtr<CCharProc>> glyphs) : m_glyphs(std::move(glyphs)) {}

  void Reset() override { m_next = 0; }
  BSE::CObjectPtr<DOC::ICharProc> GetNext() override {
    // Null marks the end, and further calls keep giving null until Reset.
    return m_next < m_glyphs.size() ? m_glyphs[m_next++].Get() : nullptr;
  }

private:
  std::vector<BSE::CObjectPtr<CCharProc>> m_glyphs;
  size_t m_next = 0;
};

}  // namespace

CType3Font::CType3Font(PDF::CFont* font, CDocument* document, DOC::ISimpleEncoding* encoding,
                       const PDF::CResources& outer, const CGraphicsState& state, bool knockout)
    : CFont(font),
      m_document(document),
      m_encoding(encoding),
      m_outer(PDF::CResources::OfForm(nullptr, outer)),
      m_state(state, document, TextParameters),
      m_knockout(knockout) {}

void CType3Font::AddCharProc(DOC::ICharProc* procedure) {
  auto* glyph = dynamic_cast<CCharProc*>(procedure);
  if (!m_document->GetObjectOf(glyph)) return;
  // Goes into the dictionary alone; LoadGlyphs picks it up from there if it runs afterwards.
  PDF::ProvideDictionary(m_object, "CharProcs")->AddEntry(glyph->GetGlyphName().c_str(), glyph->GetObject());
}

void CType3Font::LoadGlyphs() {
  BSE::CRect box;
  GetFontBBox(box);
  const PDF::CObjectPtr streams = m_object["CharProcs"], own = m_object["Resources"];
  // The font's own resources replace the outer ones entirely, which is why FitsResources needs no
  // look at the glyphs when the font has them.
  const PDF::CResources resources = own ? PDF::CResources(own) : m_outer;
  for (int i = streams->GetBegin(); i != streams->GetEnd(); i = streams->GetNext(i))
    if (const PDF::CObjectPtr stream = streams->GetValue(i); stream->IsStream())
      m_glyphs.push_back(
          m_document->GetCharProc(streams->GetKey(i), stream, resources, m_document, m_state, m_knockout, box));
}

BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ICharProc>>> CType3Font::CreateCharProcExtractor() {
  // An empty list stands for one not loaded yet, so a font without glyph streams is searched again
  // at each call.
  if (m_glyphs.empty()) LoadGlyphs();
  return new CCharProcExtractor(m_glyphs);
}

bool CType3Font::FitsResources(const PDF::CResources& outer) {
  if (m_object["Resources"] || outer.GetObject().Get() == m_outer.GetObject().Get()) return true;
  // Without this, all_of would be true for the empty list and any resources would seem to fit.
  if (m_glyphs.empty()) LoadGlyphs();
  return std::ranges::all_of(m_glyphs, [&outer](const auto& glyph) { return glyph->FitsResources(outer); });
}

uint32_t CType3Font::GetContextDependency() {
  if (m_dependency) return *m_dependency;
  // Before the glyphs are loaded nothing is known about them, so the font counts as dependent on
  // everything but the text parameters, which a glyph resets anyway.
  uint32_t groups = m_glyphs.empty() ? ~TextParameters : 0;
  for (const auto& glyph : m_glyphs) groups |= glyph->GetContextDependency();
  // The result is kept only when it is final. The test for an empty list is needed because all_of
  // is true for one.
  if (!m_glyphs.empty() && std::ranges::all_of(m_glyphs, [](const auto& glyph) { return glyph->IsDetermined(); }))
    m_dependency = groups;
  else
    TraceUndetermined("type 3 font", m_object->GetObjNumber());
  return groups;
}

BSE::CObjectPtr<DOC::IFont> CResources::GetType3Font(PDF::CType3Font* font, CDocument* document,
                                                     const PDF::CResources& outer, const CGraphicsState& state,
                                                     bool knockout) {
  const PDF::CObjectPtr& object = font->GetObject();
  // Null means no difference; otherwise the result names what differs.
  const auto findDifference = [&outer](IContextDependentResource& known) {
    return static_cast<CType3Font&>(known).FitsResources(outer) ? nullptr : "resources";
  };
  // Takes the same TextParameters as m_state in the constructor, so that the state looked up and
  // the state kept are formed alike.
  const CKeptState start(state, document, TextParameters);
  return FindOrMakeForContext<CType3Font>(
      GetAdapters(Fonts, object), {"type 3 font", object->GetObjNumber(), start, knockout, findDifference}, [&] {
        return new CType3Font(font, document, GetSimpleEncoding(font, font->GetEncoding()), outer, state, knockout);
      });
}

// The box that the font states, not the one that the PDF font computes: a copy is to state the same.
bool CType3Font::GetFontBBox(BSE::CRect& box) const {
  if (!m_object["FontBBox"]) return false;
  box = PDF::GetRect(m_object["FontBBox"]);
  // A box without width or height, such as [0 0 0 0], gives false, yet box is set by then; without
  // the entry it stays untouched. Corners in reverse order still count as a box.
  return box.x1 != box.x2 && box.y1 != box.y2;
}

}  // namespace PDFDOC

/*
 * Represents the content stream that draws one Type 3 glyph. A procedure that is read has its
 * colour type, width and box determined from its stream; a new one is given them, and BeginContent
 * writes them ahead of the drawing. CResources::GetCharProc shares the object between uses with
 * the same context, and CDocument::CreateCharProc makes a new one that waits for its content.
 */
#include "pdfdoc/fonts/char_proc.h"

#include "pdf/content/write/content_generator_ex.h"
#include "pdfdoc/interpreter/char_proc_type_parser.h"

namespace PDFDOC {

// A glyph that says it is coloured, but sets no colour, takes that of the text. It is made a shape, if the font has a
// box to give it.
CCharProc::CCharProc(const char* name, const PDF::CObjectPtr& stream, const PDF::CResources& resources,
                     CDocument* document, const CGraphicsState& state, bool knockout, const BSE::CRect& fontBox)
    : CContentStream("char proc", stream, document, state, 0, knockout, resources), m_name(name) {
  // A box without width or height counts as none, and m_box keeps its default.
  const bool hasBox = fontBox.x1 != fontBox.x2 && fontBox.y1 != fontBox.y2;
  if (hasBox) m_box = fontBox;
  CCharProcTypeParser(document, GetContentStream()).DetermineType(m_isColored, m_width, m_box, hasBox);
}

CCharProc::CCharProc(const char* name, const PDF::CObjectPtr& stream, PDF::CResources& resources, CDocument* document,
                     bool colored, const BSE::CRect& box, double width)
    : CContentStream("char proc", stream, document, CGraphicsState(document), 0),
      m_name(name),
      m_sharedResources(&resources),
      m_isColored(colored),
      m_width(width),
      m_box(box) {}

// The flag is ignored, so a glyph never creates resources of its own here. One made for writing
// uses the shared set it was given.
PDF::CResources* CCharProc::GetResources(bool) {
  return m_sharedResources ? m_sharedResources : CDependentContent::GetResources(false);
}

// The glyph is as transparent as the text that shows it: that stays inherited.
void CCharProc::BeginContent(PDF::CContentGeneratorEx& writer) {
  writer.InvalidateGraphicsState(true);
  // A coloured glyph states its width alone; an uncoloured one has to state its box too.
  if (m_isColored)
    writer.WriteGlyphWidth(m_width, 0);
  else
    writer.WriteGlyphWidthAndBox(m_width, 0, m_box.x1, m_box.y1, m_box.x2, m_box.y2);
}

BSE::CObjectPtr<CCharProc> CResources::GetCharProc(const char* name, const PDF::CObjectPtr& stream,
                                                   const PDF::CResources& resources, CDocument* document,
                                                   const CGraphicsState& state, bool knockout,
                                                   const BSE::CRect& fontBox) {
  // Returns what differs, or null if the object found can be used again. The cast relies on the
  // Glyphs adapters of a stream being CCharProc objects.
  const auto findDifference = [&](IContextDependentResource& adapter) {
    auto& glyph = static_cast<CCharProc&>(adapter);
    return glyph.GetGlyphName() != name ? "glyph name" : !glyph.FitsResources(resources) ? "resources" : nullptr;
  };
  return FindOrMakeForContext<CCharProc>(
      GetAdapters(Glyphs, stream), {"char proc", stream->GetObjNumber(), state, knockout, findDifference},
      [&] { return new CCharProc(name, stream, resources, document, state, knockout, fontBox); });
}

BSE::CObjectPtr<DOC::ICharProc> CDocument::CreateCharProc(const char* glyphName, bool colored, const BSE::CRect& box,
                                                          double width) {
  // A glyph can't be made without a name, and the result is then null.
  if (!glyphName) return nullptr;
  const auto glyph =
      BSE::MakeObject<CCharProc>(glyphName, NewContentStream({}), GetGlyphResources(), this, colored, box, width);
  glyph->AwaitContent();
  return glyph;
}

}  // namespace PDFDOC

/*
 * Finds a face for a document font and turns character codes into glyph requests on it. The
 * constructor tries the embedded program first and a substitute only when that fails; a Type 3
 * font gets neither. Bitmaps and outlines both go through FindGlyph, which asks the substitute
 * once one has been made and otherwise maps the code for the embedded face.
 */
#include "render/page/renderer_font.h"

#include "bse/trace.h"
#include "font/font.h"
#include "font/program/font_program.h"
#include "render/page/renderer_fonts.h"

namespace PDF {

namespace {

constexpr int kType3 = -1;

}  // namespace

CImageRendererFont::CImageRendererFont(CRendererFonts& fonts, CFont* font, uint64_t id)
    : m_font(font), m_id(id), m_isType3(font->GetFontType() == kType3) {
  if (!m_isType3 && !OpenEmbedded(fonts) && !OpenSubstitute(fonts))
    BSE::Trace("D", "CreateFont", "Couldn't create font %s.", font->GetName());
}

CImageRendererFont::~CImageRendererFont() = default;

bool CImageRendererFont::OpenEmbedded(CRendererFonts& fonts) {
  CFontProgram* program = m_font->GetFontProgram();
  const FONT::CFontData data = program ? program->GetRenderingData() : FONT::CFontData();
  if (data) m_face = CFontFace::Open(fonts.GetEngine(), data);
  if (!m_face) return false;
  // An open face means that there was data, so the program cannot be null here.
  if (program->IsCIDKeyed() && CFontProgram::IsCFFStream(data.GetBytes())) m_cids = program->GetGlyphToCIDMap();
  return true;
}

bool CImageRendererFont::OpenSubstitute(CRendererFonts& fonts) {
  m_face = m_substitute.emplace(fonts, *m_font).GetFace();
  return m_face != nullptr;
}

// Without a table, the code of a composite font is itself the glyph number, and a simple one is
// looked up as a character. A code past the table's end becomes glyph 0, as does one marked
// NoGlyph.
unsigned CImageRendererFont::FindEmbeddedGlyph(unsigned code) const {
  const uint16_t* glyphs = m_font->GetGlyphIndexTable();
  if (!glyphs) return m_font->IsComposite() ? code : m_face->FindCharacter(code);
  const unsigned glyph = code < m_font->GetCodeCount() ? glyphs[code] : NoGlyph;
  if (glyph == NoGlyph) return 0;
  // For a CID-keyed CFF program the face is asked by CID, so the glyph number is translated once
  // more.
  if (m_cids.empty()) return glyph;
  return glyph < m_cids.size() ? m_cids[glyph] : 0;
}

SFaceGlyph CImageRendererFont::FindGlyph(unsigned code) const {
  SFaceGlyph glyph = m_substitute ? m_substitute->FindGlyph(code) : SFaceGlyph{m_face.get(), {FindEmbeddedGlyph(code)}};
  glyph.request.fontNumber = (*m_font)->GetObjNumber();
  return glyph;
}

SGlyph CImageRendererFont::DrawBitmap(unsigned code, const SGlyphStyle& style) const {
  const auto [face, request] = FindGlyph(code);
  return face ? face->DrawBitmap(request, style) : SGlyph();
}

SGlyph CImageRendererFont::GetOutline(unsigned code) const {
  const auto [face, request] = FindGlyph(code);
  return face ? face->GetOutline(request) : SGlyph();
}

}  // namespace PDF

#include "render/text/renderer_font.h"

#include "bse/system/trace.h"
#include "font/pdf/font.h"
#include "font/program/font_program.h"
#include "render/text/renderer_fonts.h"

namespace PDF {

CImageRendererFont::CImageRendererFont(CRendererFonts& fonts, CFont* font, uint64_t id)
    : m_font(font), m_id(id), m_isType3(font->GetFontType() == CFont::Type3) {
  if (!m_isType3 && !OpenEmbedded(fonts) && !OpenSubstitute(fonts))
    BSE::Trace("D", "CreateFont", "Couldn't create font %s.", font->GetName());
}

CImageRendererFont::~CImageRendererFont() = default;

bool CImageRendererFont::OpenEmbedded(CRendererFonts& fonts) {
  CFontProgram* program = m_font->GetFontProgram();
  const FONT::CFontData data = program ? program->GetRenderingData() : FONT::CFontData();
  if (data) m_face = CFontFace::Open(fonts.GetEngine(), data);
  if (!m_face) return false;
  if (program->IsCIDKeyed() && CFontProgram::IsCFFStream(data.GetBytes())) m_cids = program->GetGlyphToCIDMap();
  if (!program->IsWhole()) m_substitute.emplace(fonts, *m_font);
  m_isEmbedded = true;
  return true;
}

bool CImageRendererFont::OpenSubstitute(CRendererFonts& fonts) {
  m_face = m_substitute.emplace(fonts, *m_font).GetFace();
  return m_face != nullptr;
}

SFaceGlyph CImageRendererFont::FindEmbeddedGlyph(unsigned code) const {
  unsigned glyph;
  if (const uint16_t* glyphs = m_font->GetGlyphIndexTable())
    glyph = code < m_font->GetCodeCount() && glyphs[code] != NoGlyph ? glyphs[code] : 0;
  else
    glyph = m_font->IsComposite() ? code : m_face->FindCharacter(code);
  if (!m_font->GetFontProgram()->IsSafeToDraw(int(glyph))) return {};
  if (!m_cids.empty()) glyph = glyph < m_cids.size() ? m_cids[glyph] : 0;
  return {m_face.get(), {glyph}};
}

SFaceGlyph CImageRendererFont::FindGlyph(unsigned code) const {
  SFaceGlyph glyph = m_isEmbedded ? FindEmbeddedGlyph(code) : SFaceGlyph();
  if (!glyph.request.index && m_substitute && m_substitute->GetFace()) glyph = m_substitute->FindGlyph(code);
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

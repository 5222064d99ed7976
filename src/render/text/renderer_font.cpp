/*
 * Leads each code of a document's font to a face and a glyph request, and lets the face draw it.
 * The constructor tries the embedded program first and turns to a substitute if that fails; Type 3
 * fonts get no face. FindGlyph decides anew for each code, so that a damaged embedded program can
 * lend its good glyphs while the substitute fills in the lost ones.
 */
#include "render/text/renderer_font.h"

#include "bse/system/trace.h"
#include "font/pdf/font.h"
#include "font/program/font_program.h"
#include "render/text/renderer_fonts.h"

namespace PDF {

CImageRendererFont::CImageRendererFont(CRendererFonts& fonts, CFont* font, uint64_t id)
    : m_fonts(fonts), m_font(font), m_id(id), m_isType3(font->GetFontType() == CFont::Type3) {
  if (m_isType3 || OpenEmbedded()) return;
  m_face = GetSubstitute().GetFace();
  if (!m_face) BSE::Trace("D", "CreateFont", "Couldn't create font %s.", font->GetName());
}

CImageRendererFont::~CImageRendererFont() = default;

bool CImageRendererFont::OpenEmbedded() {
  CFontProgram* program = m_font->GetFontProgram();
  const FONT::CFontData data = program ? program->GetRenderingData() : FONT::CFontData();
  if (data) m_face = CFontFace::Open(m_fonts.GetEngine(), data);
  if (!m_face) return false;
  // FindGlyph sends glyph numbers through this table. With CIDs {0, 5, 9}, glyph 2 is requested as
  // 9, and glyph 3, past the end, as 0.
  if (program->IsCIDKeyed() && CFontProgram::IsCFFStream(data.GetBytes())) m_cids = program->GetGlyphToCIDMap();
  m_isEmbedded = true;
  return true;
}

CSubstituteFont& CImageRendererFont::GetSubstitute() const {
  // Made on first need: an embedded font pays for the search only once a glyph is lost.
  if (!m_substitute) m_substitute.emplace(m_fonts, *m_font);
  return *m_substitute;
}

// A code past the table, or marked NoGlyph in it, gives 0. Without a table the CIDs of composite
// fonts are the glyph numbers themselves.
unsigned CImageRendererFont::FindEmbeddedGlyph(unsigned code) const {
  if (const uint16_t* glyphs = m_font->GetGlyphIndexTable())
    return code < m_font->GetCodeCount() && glyphs[code] != NoGlyph ? glyphs[code] : 0;
  return m_font->IsComposite() ? code : m_face->FindCharacter(code);
}

// Needs an embedded program, so FindGlyph tests m_isEmbedded first. Glyph 0 counts as lost only
// when the program is not whole; otherwise the font's own blank or box is drawn.
bool CImageRendererFont::IsLost(unsigned glyph) const {
  CFontProgram& program = *m_font->GetFontProgram();
  return program.IsGlyphDamaged(int(glyph)) || (!glyph && !program.IsWhole());
}

SFaceGlyph CImageRendererFont::FindGlyph(unsigned code) const {
  SFaceGlyph found;
  if (const unsigned glyph = m_isEmbedded ? FindEmbeddedGlyph(code) : 0; m_isEmbedded && !IsLost(glyph))
    found = {m_face.get(),
             {.index = m_cids.empty()          ? glyph
                       : glyph < m_cids.size() ? m_cids[glyph]
                                               : 0u,
              .isUnhinted = !m_font->GetFontProgram()->IsSafeToHint(int(glyph))}};
  else if (GetSubstitute().GetFace())
    found = GetSubstitute().FindGlyph(code);
  // Set for both ways, since the substitute leaves it at 0. If neither has a face, the pointer
  // stays null and the callers return an empty glyph.
  found.request.fontNumber = (*m_font)->GetObjNumber();
  return found;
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

#include "render/page/renderer_font.h"

#include <algorithm>
#include <string_view>

#include "bse/trace.h"
#include "font/encoding/canonical_equivalents.h"
#include "font/encoding/encoding.h"
#include "font/font.h"
#include "font/installed/installed_font_collection.h"
#include "font/program/font_program.h"
#include "render/page/font_substitution.h"
#include "render/page/renderer_fonts.h"

namespace PDF {

namespace {

constexpr int kType3 = -1;

// Characters of Adobe-Japan1 that lie on their side, while a substitute has them upright.
constexpr unsigned kRotatedCIDs[][2] = {{7887, 7916}, {8720, 9353}, {12870, 13319}, {16469, 16778}, {20961, 21070}};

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
  m_isEmbedded = true;
  if (program->IsCIDKeyed() && CFontProgram::IsCFFStream(data.GetBytes())) m_cids = program->GetGlyphToCIDMap();
  return true;
}

bool CImageRendererFont::OpenSubstitute(CRendererFonts& fonts) {
  std::vector<CInstalledFontPtr> made;
  if (const CInstalledFontPtr installed = FindSubstitute(*m_font, made, m_substitution)) {
    m_face = fonts.GetInstalledFace(installed);
    m_isMadeToMeasure = installed->IsVariableSubstitute;
  }
  return m_face != nullptr;
}

unsigned CImageRendererFont::FindEmbeddedGlyph(unsigned code) const {
  const uint16_t* glyphs = m_font->GetGlyphIndexTable();
  if (!glyphs) return m_font->IsComposite() ? code : m_face->FindCharacter(code);
  const unsigned glyph = code < m_font->GetCodeCount() ? glyphs[code] : NoGlyph;
  if (glyph == NoGlyph) return 0;
  if (m_cids.empty()) return glyph;
  return glyph < m_cids.size() ? m_cids[glyph] : 0;
}

unsigned CImageRendererFont::FindSubstituteGlyph(unsigned code) const {
  if (m_isMadeToMeasure) return code;
  const CEncoding* encoding = m_font->GetEncoding();
  const IToUnicode* map = encoding && encoding->HasUnicode() ? encoding : m_font->GetToUnicode();
  if (const unsigned character = map ? GetUnicodeCodePoint(*map, code) : 0) {
    if (const unsigned glyph = m_face->FindCharacter(character)) return glyph;
    if (const unsigned equivalent = GetCanonicalEquivalent(character))
      if (const unsigned glyph = m_face->FindCharacter(equivalent)) return glyph;
  }
  if (m_font->IsComposite()) return 0;
  const unsigned named = encoding ? m_face->FindName(encoding->GetGlyphName(code)) : 0;
  return named ? named : m_face->FindSymbol(code);
}

bool CImageRendererFont::IsRotated(unsigned code) const {
  const CEncoding* encoding = m_font->GetEncoding();
  if (!m_font->IsComposite() || !encoding || std::string_view(encoding->GetOrdering()) != "Japan1") return false;
  return std::ranges::any_of(kRotatedCIDs, [code](const auto& range) { return code >= range[0] && code <= range[1]; });
}

// A document's own font shows its glyph for missing characters; that of a substitute would only disturb.
std::optional<SGlyphRequest> CImageRendererFont::FindGlyph(unsigned code) const {
  SGlyphRequest request;
  request.fontNumber = (*m_font)->IsIndirect() ? (*m_font)->GetObjNumber() : 0;
  request.index = m_isEmbedded ? FindEmbeddedGlyph(code) : FindSubstituteGlyph(code);
  if (m_isEmbedded) return request;
  if (request.index == 0) return std::nullopt;
  request.addsBold = m_substitution & CInstalledFontCollection::NotBold;
  request.addsItalic = m_substitution & CInstalledFontCollection::NotItalic;
  request.isRotated = IsRotated(code);
  return request;
}

SGlyph CImageRendererFont::DrawBitmap(unsigned code, const SGlyphStyle& style) const {
  const std::optional<SGlyphRequest> request = FindGlyph(code);
  return request ? m_face->DrawBitmap(*request, style) : SGlyph();
}

SGlyph CImageRendererFont::GetOutline(unsigned code) const {
  const std::optional<SGlyphRequest> request = FindGlyph(code);
  return request ? m_face->GetOutline(*request) : SGlyph();
}

}  // namespace PDF

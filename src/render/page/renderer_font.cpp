#include "render/page/renderer_font.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include FT_OUTLINE_H

#include "bse/trace.h"
#include "font/encoding/canonical_equivalents.h"
#include "font/encoding/encoding.h"
#include "font/font.h"
#include "font/installed/installed_font_collection.h"
#include "font/program/font_program.h"
#include "font/program/truetype_collection.h"
#include "render/page/font_substitution.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

constexpr FT_Matrix kNoTransformation = {0x10000, 0, 0, 0x10000};
constexpr int kOutlineSize = 1000;  // pixels per em at which outlines are taken
constexpr double kItalicSlant = 0.2;
constexpr int kBoldPart = 28;  // of an em that bold strokes are wider

// Characters of Adobe-Japan1 that lie on their side.
constexpr unsigned kRotatedCIDs[][2] = {{7887, 7916}, {8720, 9353}, {12870, 13319}, {16469, 16778}, {20961, 21070}};

// Prefers the Unicode map, which FreeType selects itself; symbolic fonts may have only one of their own.
void SelectCharacterMap(FT_Face face) {
  if (face->charmap) return;
  for (int i = 0; i < face->num_charmaps; ++i) {
    if (face->charmaps[i]->platform_id == 3) {
      FT_Set_Charmap(face, face->charmaps[i]);
      return;
    }
  }
  if (face->num_charmaps > 0) FT_Set_Charmap(face, face->charmaps[0]);
}

}  // namespace

CFontFace::CFontFace(FT_Library library, const FONT::CFontData& data, int index) : m_data(data) {
  const FT_Error error =
      FT_New_Memory_Face(library, m_data.GetData(), static_cast<FT_Long>(m_data.GetSize()), index, &m_face);
  if (error) {
    BSE::Trace("D", "New_Face", "Error code %d", error);
    m_face = nullptr;
  } else {
    SelectCharacterMap(m_face);
  }
}

std::shared_ptr<CFontFace> CFontFace::Open(FT_Library library, const CInstalledFont& font,
                                           BSE::IErrorContext* context) {
  FONT::CFontData data = font.Program;
  if (!font.Path.empty()) data = FONT::CFontData::Read(font.OpenStream(context));
  int index = 0;
  if (CTrueTypeCollection::IsCollection(data.GetBytes())) {
    const CTrueTypeCollection collection(data);
    if (const CTrueTypeCollection::SEntry* face = collection.FindFace(font.Name)) index = face->index;
  }
  return std::make_shared<CFontFace>(library, data, index);
}

CFontFace::~CFontFace() {
  if (m_face) FT_Done_Face(m_face);
}

void CFontFace::SetSize(int pixels, const FT_Matrix& matrix) {
  if (pixels != m_pixels) {
    m_pixels = pixels;
    FT_Set_Pixel_Sizes(m_face, pixels, pixels);
  }
  if (std::memcmp(&matrix, &m_matrix, sizeof(matrix)) != 0) {
    m_matrix = matrix;
    FT_Set_Transform(m_face, &m_matrix, nullptr);
  }
}

CImageRendererFont::CImageRendererFont(CFont* font) : m_font(font) {}
CImageRendererFont::~CImageRendererFont() = default;

std::unique_ptr<CImageRendererFont> CImageRendererFont::Create(CImageRendererDocument& document, CFont* font) {
  std::unique_ptr<CImageRendererFont> result(new CImageRendererFont(font));
  result->m_isType3 = font->GetFontType() == -1;
  if (result->m_isType3 || result->OpenEmbedded(document) || result->OpenInstalled(document)) return result;
  BSE::Trace("D", "CreateFont", "Couldn't create font %s.", font->GetName());
  return nullptr;
}

bool CImageRendererFont::OpenEmbedded(CImageRendererDocument& document) {
  CFontProgram* program = m_font->GetFontProgram();
  const FONT::CFontData data = program ? program->GetRenderingData() : FONT::CFontData();
  if (!data) return false;
  m_face = std::make_shared<CFontFace>(document.GetFreeType(), data, 0);
  if (!m_face->Get()) return false;
  m_isEmbedded = true;
  m_glyphs = m_font->GetGlyphIndexTable();
  m_glyphCount = m_glyphs ? m_font->GetCodeCount() : 0;
  if (m_glyphs && program->IsCIDKeyed() && CFontProgram::IsCFFStream(data.GetBytes())) {
    // FreeType numbers the glyphs of these by their CIDs.
    const std::vector<uint16_t> cids = program->GetGlyphToCIDMap();
    if (!cids.empty()) {
      m_ownGlyphs.resize(m_glyphCount);
      for (unsigned i = 0; i < m_glyphCount; ++i)
        m_ownGlyphs[i] = m_glyphs[i] < cids.size() ? cids[m_glyphs[i]] : NoGlyph;
      m_glyphs = m_ownGlyphs.data();
    }
  }
  if (!m_glyphs && !m_font->IsComposite()) MapSimpleCodes();
  return true;
}

bool CImageRendererFont::OpenInstalled(CImageRendererDocument& document) {
  uint32_t flags = 0;
  CInstalledFontPtr installed = FindSubstitute(*m_font, document.GetMadeFonts(), flags);
  if (!installed) return false;
  m_face = document.GetInstalledFace(installed);
  if (!m_face) return false;
  m_addsBold = flags & CInstalledFontCollection::NotBold;
  m_addsItalic = flags & CInstalledFontCollection::NotItalic;
  if (!m_font->IsComposite()) {
    MapSimpleCodes();
  } else if (const CEncoding* encoding = m_font->GetEncoding()) {
    m_isJapanese = std::strcmp(encoding->GetOrdering(), "Japan1") == 0;
  }
  return true;
}

// The glyph that the face has for the character of a code.
unsigned CImageRendererFont::FindCharacter(unsigned code) const {
  FT_Face face = GetFace();
  const CEncoding* encoding = m_font->GetEncoding();
  const IToUnicode* map = encoding && encoding->HasUnicode() ? encoding : m_font->GetToUnicode();
  unsigned character = map ? GetUnicodeCodePoint(*map, code) : 0;
  if (character >= 0xD800 && character < 0xE000) character = 0;
  if (character) {
    if (unsigned glyph = FT_Get_Char_Index(face, character)) return glyph;
    if (unsigned equivalent = GetCanonicalEquivalent(character))
      if (unsigned glyph = FT_Get_Char_Index(face, equivalent)) return glyph;
  }
  if (m_font->IsComposite()) return 0;
  const char* name = encoding ? encoding->GetGlyphName(code) : nullptr;
  if (name && *name && FT_HAS_GLYPH_NAMES(face))
    if (unsigned glyph = FT_Get_Name_Index(face, const_cast<char*>(name))) return glyph;
  const bool isSymbolMap = face->charmap && face->charmap->platform_id == 3 && face->charmap->encoding_id == 0;
  return isSymbolMap ? FT_Get_Char_Index(face, 0xF000 + code) : 0;
}

void CImageRendererFont::MapSimpleCodes() {
  m_ownGlyphs.resize(256);
  for (unsigned code = 0; code < 256; ++code)
    m_ownGlyphs[code] = static_cast<uint16_t>(m_isEmbedded ? FT_Get_Char_Index(GetFace(), code) : FindCharacter(code));
  m_glyphs = m_ownGlyphs.data();
  m_glyphCount = 256;
}

int CImageRendererFont::GetGlyph(unsigned code) const {
  if (!m_glyphs) {
    if (m_isEmbedded) return static_cast<int>(code);
    const unsigned glyph = FindCharacter(code);
    return glyph ? static_cast<int>(glyph) : -1;
  }
  const unsigned glyph = m_glyphCount == 0 ? 0 : m_glyphs[code < m_glyphCount ? code : 0];
  if (glyph != 0 && glyph != NoGlyph) return static_cast<int>(glyph);
  return m_isEmbedded ? 0 : -1;
}

bool CImageRendererFont::IsRotated(unsigned code) const {
  if (!m_isJapanese) return false;
  return std::any_of(std::begin(kRotatedCIDs), std::end(kRotatedCIDs),
                     [code](const unsigned(&range)[2]) { return code >= range[0] && code <= range[1]; });
}

CGlyphSet& CImageRendererFont::GetGlyphSet(const SGlyphStyle& style) {
  auto found = std::find_if(m_sets.begin(), m_sets.end(), [&](const auto& set) { return set->GetStyle() == style; });
  if (found == m_sets.end()) {
    m_sets.push_back(std::make_unique<CGlyphSet>(style));
    found = m_sets.end() - 1;
  }
  if (found != m_sets.begin()) std::rotate(m_sets.begin(), found, found + 1);
  return *m_sets.front();
}

const SGlyphBitmap& CImageRendererFont::GetBitmap(CGlyphSet& set, unsigned glyph, bool isRotated) {
  auto [place, isNew] = set.m_glyphs.try_emplace(glyph * 2 + isRotated);
  if (isNew) {
    place->second = Draw(set.m_style, glyph, isRotated);
    m_bytes += 100 + (place->second.bitmap ? place->second.bitmap->GetByteCount() : 0);
  }
  return place->second;
}

bool CImageRendererFont::LoadGlyph(unsigned glyph, int flags) const {
  FT_Face face = GetFace();
  FT_Error error = FT_Load_Glyph(face, glyph, flags | FT_LOAD_NO_BITMAP);
  if (error && !(flags & FT_LOAD_NO_HINTING)) {
    flags |= FT_LOAD_NO_HINTING;
    error = FT_Load_Glyph(face, glyph, flags | FT_LOAD_NO_BITMAP);
  }
  if (error) {
    BSE::Trace("E", "PDF Renderer", "Error %d loading glyph %d (flags %d) of font obj %d.", error, glyph, flags,
               (*m_font)->GetObjNumber());
  }
  return !error;
}

SGlyphBitmap CImageRendererFont::Draw(const SGlyphStyle& style, unsigned glyph, bool isRotated) {
  SGlyphBitmap result;
  FT_Face face = GetFace();
  if (!face) return result;
  FT_Matrix matrix = style.matrix;
  if (m_addsItalic) {
    matrix.xy += static_cast<FT_Fixed>(kItalicSlant * matrix.xx);
    matrix.yy += static_cast<FT_Fixed>(kItalicSlant * matrix.yx);
  }
  m_face->SetSize(style.pixels, matrix);
  if (!LoadGlyph(glyph, style.isHinted ? 0 : FT_LOAD_NO_HINTING)) return result;
  FT_GlyphSlot slot = face->glyph;
  if (m_addsBold && slot->format == FT_GLYPH_FORMAT_OUTLINE)
    FT_Outline_Embolden(&slot->outline, style.pixels * 64 / kBoldPart);
  if (FT_Error error = FT_Render_Glyph(slot, style.isGray ? FT_RENDER_MODE_NORMAL : FT_RENDER_MODE_MONO)) {
    BSE::Trace("E", "PDF Renderer", "Error %d rendering glyph of font obj %d.", error, (*m_font)->GetObjNumber());
    return result;
  }
  const FT_Bitmap& bitmap = slot->bitmap;
  const int width = static_cast<int>(bitmap.width), height = static_cast<int>(bitmap.rows);
  if (width == 0 || height == 0) return result;
  auto getPixel = [&](int x, int y) -> unsigned char {
    const unsigned char* row = bitmap.buffer + y * bitmap.pitch;
    return bitmap.pixel_mode == FT_PIXEL_MODE_MONO ? (row[x / 8] & 128 >> x % 8 ? 255 : 0) : row[x];
  };
  if (isRotated) {
    // A quarter turn clockwise about the middle of the em.
    result.bitmap = new REN::CSurface(nullptr, nullptr, height, width, 1);
    if (!result.bitmap->HasPixels()) return {};
    for (int y = 0; y < width; ++y)
      for (int x = 0; x < height; ++x) result.bitmap->GetRow(width - 1 - y)[x] = getPixel(y, height - 1 - x);
    const int shift = style.pixels * 210 / 1000;
    result.x = slot->bitmap_top + shift - height;
    result.y = style.pixels - width - slot->bitmap_left - shift + 1;
    return result;
  }
  result.bitmap = new REN::CSurface(nullptr, nullptr, width, height, 1);
  if (!result.bitmap->HasPixels()) return {};
  for (int y = 0; y < height; ++y) {
    unsigned char* row = result.bitmap->GetRow(height - 1 - y);
    if (bitmap.pixel_mode == FT_PIXEL_MODE_GRAY) {
      std::memcpy(row, bitmap.buffer + y * bitmap.pitch, width);
    } else {
      for (int x = 0; x < width; ++x) row[x] = getPixel(x, y);
    }
  }
  result.x = slot->bitmap_left;
  result.y = slot->bitmap_top - height;
  return result;
}

namespace {

// Takes FreeType's outline at kOutlineSize over into a path whose unit is the em.
struct SOutlineReader {
  REN::CPathStream& path;
  FT_Vector last{};

  static double Scale(FT_Pos value) { return value / (64.0 * kOutlineSize); }
  static int Move(const FT_Vector* to, void* user) {
    auto& reader = *static_cast<SOutlineReader*>(user);
    reader.path.ClosePath();
    reader.path.MoveTo(Scale(to->x), Scale(to->y));
    return 0;
  }
  static int Line(const FT_Vector* to, void* user) {
    static_cast<SOutlineReader*>(user)->path.LineTo(Scale(to->x), Scale(to->y));
    return 0;
  }
  static int Quadratic(const FT_Vector* control, const FT_Vector* to, void* user) {
    static_cast<SOutlineReader*>(user)->path.Bezier2To(Scale(control->x), Scale(control->y), Scale(to->x),
                                                       Scale(to->y));
    return 0;
  }
  static int Cubic(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* user) {
    static_cast<SOutlineReader*>(user)->path.Bezier3To(Scale(control1->x), Scale(control1->y), Scale(control2->x),
                                                       Scale(control2->y), Scale(to->x), Scale(to->y));
    return 0;
  }
};

}  // namespace

REN::CPathStream* CImageRendererFont::GetOutline(unsigned glyph) {
  auto [place, isNew] = m_outlines.try_emplace(glyph);
  if (!isNew) return place->second.get();
  FT_Face face = GetFace();
  if (!face) return nullptr;
  FT_Matrix matrix = kNoTransformation;
  if (m_addsItalic) matrix.xy = static_cast<FT_Fixed>(kItalicSlant * 0x10000);
  m_face->SetSize(kOutlineSize, matrix);
  if (!LoadGlyph(glyph, FT_LOAD_NO_HINTING) || face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) return nullptr;
  FT_Outline& outline = face->glyph->outline;
  if (m_addsBold) FT_Outline_Embolden(&outline, kOutlineSize * 64 / kBoldPart);
  auto path = std::make_unique<REN::CPathStream>();
  SOutlineReader reader{*path};
  const FT_Outline_Funcs functions = {
      SOutlineReader::Move, SOutlineReader::Line, SOutlineReader::Quadratic, SOutlineReader::Cubic, 0, 0};
  FT_Outline_Decompose(&outline, &functions, &reader);
  path->ClosePath();
  m_bytes += 100 + path->GetVertexCount() * sizeof(REN::SVertex);
  place->second = std::move(path);
  return place->second.get();
}

size_t CImageRendererFont::SType3Hash::operator()(const SType3Key& key) const {
  size_t hash = key.code;
  for (double value : {key.a, key.b, key.c, key.d})
    hash = (hash ^ std::bit_cast<uint64_t>(value)) * 0x9E3779B97F4A7C15 ^ hash >> 29;
  return hash;
}

const CImageRendererFont::SType3Glyph* CImageRendererFont::FindType3Glyph(const SType3Key& key) const {
  auto found = m_type3Glyphs.find(key);
  return found == m_type3Glyphs.end() ? nullptr : &found->second;
}

const CImageRendererFont::SType3Glyph& CImageRendererFont::AddType3Glyph(const SType3Key& key, SType3Glyph glyph) {
  m_bytes += 100 + (glyph.bitmap ? glyph.bitmap->GetByteCount() : 0);
  return m_type3Glyphs[key] = std::move(glyph);
}

void CImageRendererFont::DropGlyphs() {
  m_sets.clear();
  m_outlines.clear();
  m_type3Glyphs.clear();
  m_bytes = 0;
}

}  // namespace PDF

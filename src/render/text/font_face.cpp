#include "render/text/font_face.h"

#include <algorithm>
#include <cstring>

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H
#include FT_TRUETYPE_IDS_H
#include FT_TRUETYPE_TABLES_H

#include "bse/system/trace.h"
#include "bse/work_limit.h"

namespace PDF {

namespace {

constexpr double UnitsPerPixel = 64;  // of FreeType's outlines
constexpr double FixedOne = 0x10000;  // of its matrices
constexpr int OutlineSize = 1000;     // pixels for each em at which outlines are taken
constexpr int LargestBitmap = 4096;   // pixels along each side; only a broken glyph is so much larger than its em
constexpr unsigned SymbolArea = 0xF000;
constexpr double WidthTolerance = 1.02;  // documents round their widths

// In ems.
constexpr double BoldGrowth = 1.0 / 28;
constexpr BSE::CMatrix ItalicSlant(1, 0, 0.2, 1, 0, 0);
constexpr BSE::CMatrix QuarterTurn(0, -1, 1, 0, 0.1, 0.8);

// FreeType selects a Unicode map itself; symbolic fonts may have only one of their own.
void SelectCharacterMap(FT_Face face) {
  if (face->charmap || face->num_charmaps == 0) return;
  FT_CharMap* const end = face->charmaps + face->num_charmaps;
  FT_CharMap* const preferred =
      std::find_if(face->charmaps, end, [](FT_CharMap map) { return map->platform_id == TT_PLATFORM_MICROSOFT; });
  FT_Set_Charmap(face, preferred != end ? *preferred : face->charmaps[0]);
}

// Makes up for what a substitute lacks, and brings the glyph into the direction of the text.
void Shape(FT_GlyphSlotRec& glyph, const SGlyphRequest& request, const SGlyphStyle& style) {
  FT_Outline& outline = glyph.outline;
  const double width = glyph.linearHoriAdvance / FixedOne / style.pixels;
  const double em = style.pixels * UnitsPerPixel;
  if (request.addsBold) FT_Outline_Embolden(&outline, FT_Pos(em * BoldGrowth));
  BSE::CMatrix m(style.a, style.b, style.c, style.d, 0, 0);
  if (request.isRotated) m.Concat(QuarterTurn);
  if (request.addsItalic) m.Concat(ItalicSlant);
  if (request.room > 0 && width > request.room * WidthTolerance)
    m.Concat(BSE::CMatrix(request.room / width, 0, 0, 1, 0, 0));
  if (m.IsIdentity()) return;
  const FT_Matrix fixed{FT_Fixed(m.a * FixedOne), FT_Fixed(m.c * FixedOne), FT_Fixed(m.b * FixedOne),
                        FT_Fixed(m.d * FixedOne)};
  FT_Outline_Transform(&outline, &fixed);
  FT_Outline_Translate(&outline, FT_Pos(m.e * em), FT_Pos(m.f * em));
}

// Damaged hints throw points across the page. The few glyphs that really are this large do well without hints.
bool IsFarFlung(const FT_Outline& outline, int pixelsPerEm) {
  constexpr int FurthestEms = 2;
  FT_BBox box;
  FT_Outline_Get_CBox(&outline, &box);
  return std::max({-box.xMin, -box.yMin, box.xMax, box.yMax}) > FurthestEms * pixelsPerEm * UnitsPerPixel;
}

bool FitsBitmap(const FT_Outline& outline) {
  FT_BBox box;
  FT_Outline_Get_CBox(&outline, &box);
  return std::max(box.xMax - box.xMin, box.yMax - box.yMin) <= LargestBitmap * UnitsPerPixel;
}

// Each pixel that the outline passes is looked up among those of its row.
int64_t EstimateDrawingWork(const FT_Outline& outline) {
  constexpr int PixelWork = 100;
  int64_t length = 0;
  for (int i = 1; i < outline.n_points; ++i) {
    const FT_Vector &from = outline.points[i - 1], &to = outline.points[i];
    length += std::abs(to.x - from.x) + std::abs(to.y - from.y);
  }
  return length * PixelWork / static_cast<int>(UnitsPerPixel);
}

// FreeType's rows run from the top down.
SGlyph CopyBitmap(const FT_GlyphSlotRec& slot) {
  const FT_Bitmap& source = slot.bitmap;
  const int width = static_cast<int>(source.width), height = static_cast<int>(source.rows);
  auto bitmap = BSE::MakeObject<REN::CSurface>(nullptr, nullptr, width, height, 1);
  SGlyph glyph;
  if (!bitmap->HasPixels()) return glyph;
  for (int y = 0; y < height; ++y) {
    const unsigned char* from = source.buffer + y * source.pitch;
    unsigned char* to = bitmap->GetRow(height - 1 - y);
    if (source.pixel_mode == FT_PIXEL_MODE_MONO) {
      for (int x = 0; x < width; ++x) to[x] = from[x / 8] & 0x80 >> x % 8 ? 255 : 0;
    } else {
      std::memcpy(to, from, width);
    }
  }
  glyph.bitmap = bitmap;
  glyph.x = slot.bitmap_left;
  glyph.y = slot.bitmap_top - height;
  return glyph;
}

// Takes an outline over in FreeType's units.
void ReadOutline(FT_Outline& outline, BSE::CPath& path) {
  using Point = const FT_Vector*;
  static constexpr FT_Outline_Funcs Readers = {
      [](Point to, void* path) {
        static_cast<BSE::CPath*>(path)->ClosePath();
        static_cast<BSE::CPath*>(path)->MoveTo(to->x, to->y);
        return 0;
      },
      [](Point to, void* path) {
        static_cast<BSE::CPath*>(path)->LineTo(to->x, to->y);
        return 0;
      },
      [](Point control, Point to, void* path) {
        static_cast<BSE::CPath*>(path)->Bezier2To(control->x, control->y, to->x, to->y);
        return 0;
      },
      [](Point first, Point second, Point to, void* path) {
        static_cast<BSE::CPath*>(path)->Bezier3To(first->x, first->y, second->x, second->y, to->x, to->y);
        return 0;
      },
      0,
      0};
  FT_Outline_Decompose(&outline, &Readers, &path);
  path.ClosePath();
}

}  // namespace

std::shared_ptr<CFontFace> CFontFace::Open(FONT::CFontEngine& engine, const FONT::CFontData& program, int member) {
  FT_Face face = nullptr;
  if (FT_Error error = FT_New_Memory_Face(engine.Get(), program.GetData(), FT_Long(program.GetSize()), member, &face)) {
    BSE::Trace("D", "New_Face", "Error code %d", error);
    return nullptr;
  }
  SelectCharacterMap(face);
  return std::make_shared<CFontFace>(face, program);
}

CFontFace::~CFontFace() { FT_Done_Face(m_face); }

unsigned CFontFace::FindCharacter(unsigned character) const { return FT_Get_Char_Index(m_face, character); }

unsigned CFontFace::FindName(const char* name) const { return name && *name ? FT_Get_Name_Index(m_face, name) : 0; }

unsigned CFontFace::FindSymbol(unsigned code) const {
  const bool hasSymbols = m_face->charmap && m_face->charmap->encoding == FT_ENCODING_MS_SYMBOL;
  return hasSymbols ? FindCharacter(SymbolArea + code) : 0;
}

int CFontFace::GetSmallestReadableSize() const {
  const auto* head = static_cast<const TT_Header*>(FT_Get_Sfnt_Table(m_face, FT_SFNT_HEAD));
  return head ? head->Lowest_Rec_PPEM : 0;
}

bool CFontFace::Load(const SGlyphRequest& request, const SGlyphStyle& style) {
  if (style.pixels != m_pixels) FT_Set_Pixel_Sizes(m_face, style.pixels, style.pixels);
  m_pixels = style.pixels;
  // Only the font's own hints: guessing them means studying the whole face first, which takes longer than a page.
  constexpr int Hinted = FT_LOAD_NO_BITMAP | FT_LOAD_NO_AUTOHINT;
  // Some Chinese fonts put their strokes in place by hints. FreeType knows them, and runs those unless told both.
  constexpr int Unhinted = FT_LOAD_NO_BITMAP | FT_LOAD_NO_HINTING;
  constexpr int HintingWork = 20'000;  // for a usual glyph
  const bool isHinted = style.isHinted && !request.isUnhinted;
  const bool runsHints = isHinted || (FT_IS_TRICKY(m_face) && !request.isUnhinted);
  if (runsHints && !BSE::CWorkLimit::Spend(HintingWork)) return false;
  FT_Error error = FT_Load_Glyph(m_face, request.index, isHinted ? Hinted : runsHints ? Unhinted : Hinted | Unhinted);
  if (!error && isHinted && IsFarFlung(m_face->glyph->outline, style.pixels))
    error = FT_Load_Glyph(m_face, request.index, Unhinted);
  if (error) error = FT_Load_Glyph(m_face, request.index, Hinted | Unhinted);
  if (error) {
    BSE::Trace("E", "PDF Renderer", "Error %d loading glyph %d (flags %d) of font obj %d.", error, request.index,
               int(FT_LOAD_NO_HINTING), request.fontNumber);
  }
  if (error || m_face->glyph->format != FT_GLYPH_FORMAT_OUTLINE || m_face->glyph->outline.n_points == 0) return false;
  constexpr int PointWork = 200;
  if (!BSE::CWorkLimit::Spend(m_face->glyph->outline.n_points * PointWork)) return false;
  Shape(*m_face->glyph, request, style);
  return true;
}

SGlyph CFontFace::DrawBitmap(const SGlyphRequest& request, const SGlyphStyle& style) {
  if (!Load(request, style) || !FitsBitmap(m_face->glyph->outline)) return {};
  if (!BSE::CWorkLimit::Spend(EstimateDrawingWork(m_face->glyph->outline))) return {};
  if (FT_Error error = FT_Render_Glyph(m_face->glyph, style.isGray ? FT_RENDER_MODE_NORMAL : FT_RENDER_MODE_MONO)) {
    BSE::Trace("E", "PDF Renderer", "Error %d rendering glyph of font obj %d.", error, request.fontNumber);
    return {};
  }
  return CopyBitmap(*m_face->glyph);
}

SGlyph CFontFace::GetOutline(const SGlyphRequest& request) {
  SGlyph glyph;
  if (!Load(request, {.a = 1, .d = 1, .pixels = OutlineSize})) return glyph;
  glyph.outline = std::make_unique<REN::CPathStream>();
  ReadOutline(m_face->glyph->outline, *glyph.outline);
  constexpr double ToEm = 1 / (OutlineSize * UnitsPerPixel);
  glyph.outline->Transform(BSE::CMatrix(ToEm, 0, 0, ToEm, 0, 0));
  return glyph;
}

}  // namespace PDF

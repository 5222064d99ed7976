/*
 * Turns a glyph procedure into a bitmap of its coverage, or runs it directly on a renderer. Draw
 * asks FindShapeBox for the extent, paints the procedure into a raster of that size and keeps the
 * alpha; a glyph that does not suit this comes back as direct, to be shown through Paint. Both
 * enter the font and code in the document's nesting, so a glyph that shows itself does not
 * recurse.
 */
#include "render/page/type3_glyph.h"

#include <algorithm>
#include <cmath>

#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "pdfdoc/interpreter/char_proc_type_parser.h"
#include "render/page/bbox_computer.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"
#include "render/page/stroke_reach.h"

namespace PDF {

namespace {

constexpr double LargestReach = 512;  // pixels from its origin, of a shape that is kept
constexpr double Hairline = 0.5;      // pixels that the thinnest line reaches to each side

// The matrix given to Draw has no translation, so the raster's corner is also the bitmap's offset
// from the glyph's origin.
SGlyph CopyShape(const REN::CTransparentSurface& raster, const BSE::CIntRect& pixels) {
  auto bitmap = BSE::MakeObject<REN::CSurface>(nullptr, nullptr, raster.GetWidth(), raster.GetHeight(), 1);
  SGlyph glyph;
  if (!bitmap->HasPixels()) return glyph;
  for (int y = 0; y < raster.GetHeight(); ++y) std::copy_n(raster.GetAlphaRow(y), raster.GetWidth(), bitmap->GetRow(y));
  glyph.bitmap = bitmap;
  glyph.x = pixels.x1;
  glyph.y = pixels.y1;
  return glyph;
}

SGlyph Direct() {
  SGlyph glyph;
  glyph.isDirect = true;
  return glyph;
}

}  // namespace

CStreamPtr CType3Glyph::GetProcedure() const {
  const CEncoding* encoding = m_font.GetEncoding();
  const char* name = encoding ? encoding->GetGlyphName(m_code) : nullptr;
  return name ? m_font.GetCharProc(name) : nullptr;
}

// Nothing for glyphs that have colours or whose extent cannot be told; all 0 for those that paint nothing.
std::optional<BSE::CRect> CType3Glyph::FindShapeBox() const {
  const CStreamPtr procedure = GetProcedure();
  if (!BSE::IsValidStream(procedure.Get())) return BSE::CRect();
  bool isColored = true;
  double width = 0;
  BSE::CRect declared;
  PDFDOC::CCharProcTypeParser(m_document.GetDocument(), procedure).DetermineType(isColored, width, declared, true);
  if (isColored) return std::nullopt;
  // Many fonts declare boxes that are far too large or too small.
  CBBoxComputer extent(m_document);
  // The measured box wins over the declared one. With text inside, or when measuring fails, the
  // declared box must do, and if that is empty the glyph is painted directly.
  if (extent.Measure(GetProcedure(), m_resources, false) && !extent.HasText()) return extent.GetBox();
  return declared.IsEmpty() ? std::nullopt : std::optional(declared);
}

SGlyph CType3Glyph::Draw(const BSE::CMatrix& matrix) const {
  const CContentNesting::CInProgress isFirst(m_document.GetNesting(), &m_font, m_code);
  std::optional<BSE::CRect> box = isFirst ? FindShapeBox() : std::nullopt;
  if (!box) return Direct();
  if (*box == BSE::CRect()) return {};
  matrix.TransformRect(*box);
  // A box from -20 to 600 reaches 600 pixels from the origin and is too large, though one side is
  // near.
  if (!(std::max({-box->x1, -box->y1, box->x2, box->y2}) < LargestReach)) return Direct();

  CImageRenderer::STarget target;
  target.colorSpace = m_document.GetDeviceColorSpace(1);
  // A line without width may have a flat box: y from 3 to 3 grows to 2.5 to 3.5 and so still gets
  // pixels.
  target.pixels = BSE::CIntRect::Around(Grow(*box, Hairline));
  const BSE::CObjectPtr<CImageRenderer> painter = CImageRenderer::Create(m_document, target);
  if (!painter) return {};
  painter->SetShapeOnly();
  painter->ConcatMatrix(matrix);
  painter->Interpret(GetProcedure(), m_resources, nullptr, false);
  return CopyShape(*painter->GetRaster(), target.pixels);
}

void CType3Glyph::Paint(CImageRenderer& renderer, const BSE::CMatrix& matrix,
                        const PDFDOC::CGraphicsState& state) const {
  const CContentNesting::CInProgress isFirst(m_document.GetNesting(), &m_font, m_code);
  if (!isFirst) return;
  const CImageRenderer::CStateScope scope(renderer);
  renderer.ConcatMatrix(matrix);
  // Unlike Draw, this hands over the caller's graphics state and lets the procedure set colours.
  renderer.Interpret(GetProcedure(), m_resources, &state, true, matrix);
}

}  // namespace PDF

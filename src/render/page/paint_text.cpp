// Text: small filled glyphs as bitmaps, everything else as outlines.
#include <algorithm>
#include <cmath>

#include <ft2build.h>
#include FT_TRUETYPE_TABLES_H

#include "pdf/document/resources.h"
#include "render/page/params.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"
#include "render/page/renderer_font.h"
#include "render/page/text_layout.h"

namespace PDF {

namespace {

constexpr int kLargestBitmap = 255;  // pixels per em; larger glyphs are painted as outlines

FT_Fixed ToFixed(double value) { return static_cast<FT_Fixed>(std::clamp(value, -30000.0, 30000.0) * 0x10000); }

}  // namespace

// How the glyphs of one show operation are drawn. `matrix` leads from the em to the device.
SGlyphStyle CImageRenderer::GetGlyphStyle(CImageRendererFont& font, const BSE::CMatrix& matrix, double size) const {
  const CImageRendererParams& params = m_document.GetParams();
  SGlyphStyle style;
  style.pixels = static_cast<int>(size + 0.5);
  style.matrix = {ToFixed(matrix.a / size), ToFixed(matrix.c / size), ToFixed(matrix.b / size),
                  ToFixed(matrix.d / size)};
  style.isHinted = !(params.m_options2 & CImageRendererParams::eNoHinting) && style.pixels >= params.m_minHintingSize;
  style.isGray = m_surface->GetAntiAliasing();
  if (!style.isGray && style.isHinted) {
    // Below the size that its designer meant it for, a glyph in black and white cannot be read.
    const auto* head = static_cast<const TT_Header*>(FT_Get_Sfnt_Table(font.GetFace(), FT_SFNT_HEAD));
    style.isGray = head && style.pixels < head->Lowest_Rec_PPEM;
  }
  return style;
}

void CImageRenderer::ShowText(CResources& resources, const PDFDOC::CGraphicsState& state, const COperand* elements,
                              int count, const BSE::CMatrix& textMatrix, double, double,
                              const PDFDOC::CTextParameters& text, const PDFDOC::CPaintParameters& fill,
                              const PDFDOC::CPaintParameters& stroke, const PDFDOC::CLineParameters& line, bool clip,
                              const PDFDOC::CRenderingParameters& rendering) {
  if (!text.font || text.horizontalScaling == 0 || m_state.clip->IsEmpty()) return;
  CImageRendererFont* font = m_document.GetFont(text.font);
  if (!font) return;
  const bool doFill = fill.colorSpace && fill.alpha != 0 && m_fill.Update(*this, *m_patterns, fill);
  if (font->IsType3()) {
    if (doFill) ShowType3Text(resources, state, *font, elements, count, textMatrix, text, fill, rendering);
    return;
  }
  if (clip) m_textClipPending = true;
  bool doStroke = stroke.colorSpace && stroke.alpha != 0 && m_stroke.Update(*this, *m_patterns, stroke);
  if ((!doFill && !doStroke && !clip) || !font->GetFace()) return;

  const BSE::CMatrix matrix = GetTextToDevice(text, textMatrix, m_state.matrix);
  const double size = std::max({std::fabs(matrix.a), std::fabs(matrix.b), std::fabs(matrix.c), std::fabs(matrix.d)});
  if (!(size >= 0.5) || !std::isfinite(size)) return;
  // Without anti-aliasing a thin stroke only blots the glyph.
  if (doFill && doStroke && !m_surface->GetAntiAliasing() && line.width <= 2 * m_state.pixelSize) doStroke = false;

  BSE::CMatrix toDevice = m_state.matrix;
  toDevice.Concat(textMatrix);
  CTextLayout layout(text);
  if (doFill || doStroke) SetCompositing(resources, rendering, doFill ? fill.alpha : stroke.alpha);

  if (doFill && !doStroke && !clip && size + 0.5 < kLargestBitmap + 1) {
    CGlyphSet& glyphs = font->GetGlyphSet(GetGlyphStyle(*font, matrix, size));
    layout.Walk(elements, count, [&](unsigned code, double x, double y) {
      const int glyph = font->GetGlyph(code);
      if (glyph < 0) return;
      const SGlyphBitmap& drawn = font->GetBitmap(glyphs, glyph, font->IsRotated(code));
      if (drawn.bitmap) PaintGlyph(drawn, toDevice.Transform(x, y + text.rise));
    });
    return;
  }

  BSE::CMatrix toUser = m_state.matrix;
  const bool canStroke = doStroke && toUser.Invert();
  layout.Walk(elements, count, [&](unsigned code, double x, double y) {
    const int glyph = font->GetGlyph(code);
    REN::CPathStream* outline = glyph < 0 ? nullptr : font->GetOutline(glyph);
    if (!outline || outline->IsEmpty()) return;
    const BSE::CPoint origin = toDevice.Transform(x, y + text.rise);
    BSE::CMatrix place(matrix.a, matrix.b, matrix.c, matrix.d, origin.x, origin.y);
    if (font->IsRotated(code)) place.Concat(BSE::CMatrix(0, -1, 1, 0, 0.1, 0.8));
    REN::CVertexTransformer device(outline, place);
    if (doFill) {
      m_surface->SetAlpha(fill.alpha);
      FillDevicePath(device, false, m_fill);
    }
    if (canStroke) {
      m_surface->SetAlpha(stroke.alpha);
      REN::CVertexTransformer user(&device, toUser);
      Stroke(user, line, line.width);
    }
    if (clip) m_textClip.Append(device);
  });
}

void CImageRenderer::PaintGlyph(const SGlyphBitmap& glyph, const BSE::CPoint& origin) {
  // Far outside nothing can be seen, and the place would not fit into a number of pixels.
  if (!(std::fabs(origin.x) < 1e6 && std::fabs(origin.y) < 1e6)) return;
  const int x = static_cast<int>(std::floor(origin.x + 0.5)) + glyph.x,
            y = static_cast<int>(std::floor(origin.y + 0.5)) + glyph.y;
  const BSE::CRect area(x, y, x + glyph.bitmap->GetWidth(), y + glyph.bitmap->GetHeight());
  m_surface->FillMask(*glyph.bitmap, x, y, m_fill.GetGenerator(*this, area));
}

}  // namespace PDF

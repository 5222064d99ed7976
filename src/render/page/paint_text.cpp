// Text: small filled glyphs as bitmaps, everything else as outlines.
#include <algorithm>
#include <cmath>

#include "pdf/document/resources.h"
#include "render/page/params.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"
#include "render/page/stroke_reach.h"
#include "render/page/type3_glyph.h"
#include "render/text/text_run.h"

namespace PDF {

namespace {

// Pixels for each em. Smaller text is not painted, larger text from outlines.
constexpr double SmallestText = 0.5;
// Sizes below this round to 255 at most.
constexpr double LargestBitmapText = 255.5;
constexpr int LargestUnhintedText = 7;

constexpr double FarOutside = 1 << 24;  // pixels

// To the precision of the font engine, so that matrices that differ by rounding alone share their glyphs.
double Coarsen(double value) {
  // The product has to fit an int. The callers pass coefficients divided by the largest of them,
  // which lie between -1 and 1: 0.70711 becomes 46341 / 65536.
  constexpr double Steps = 0x10000;
  return static_cast<int>(value * Steps) / Steps;
}

// Rounds half up, for values within FarOutside.
int RoundToPixel(double value) { return static_cast<int>(value + (FarOutside + 0.5)) - static_cast<int>(FarOutside); }

}  // namespace

void CImageRenderer::BeginText(bool) { m_textClipPending = false; }

// The clip changes only here, so glyphs of one text object do not clip those that follow them in
// it.
void CImageRenderer::EndText() {
  if (m_textClipPending) m_state.clip = m_state.clip->Intersect(m_textClip, false);
  m_textClipPending = false;
  m_textClip.Clear();
}

void CImageRenderer::ShowText(CResources& resources, const PDFDOC::CGraphicsState& state, const COperand* elements,
                              int count, const BSE::CMatrix& textMatrix, double, double,
                              const PDFDOC::CTextParameters& text, const PDFDOC::CPaintParameters& fill,
                              const PDFDOC::CPaintParameters& stroke, const PDFDOC::CLineParameters& line, bool clip,
                              const PDFDOC::CRenderingParameters& rendering) {
  if (!text.font || text.horizontalScaling == 0 || IsClipEmpty()) return;
  const bool fills = Prepare(m_fill, fill);
  // Without anti-aliasing a thin stroke only blots a filled glyph.
  const bool blots = fills && !m_surface->GetAntiAliasing() && line.width <= 2 * m_state.pixelSize;
  const bool strokes = !blots && Prepare(m_stroke, stroke);
  if (!fills && !strokes && !clip) return;

  const CImageRendererFont& font = m_document.GetFonts().Get(text.font);
  // A null fill or stroke tells the methods below that this paint is not wanted. The run refers to
  // the arguments of this call and must not be kept.
  const STextRun run{font, text, elements, count, textMatrix, fills ? &fill : nullptr, strokes ? &stroke : nullptr,
                     line, clip};
  // ShowType3Text uses run.fill without a test, so it must be reached only with a fill.
  if (font.IsType3() && fills) return ShowType3Text(run, resources, state, rendering);
  if (!font.GetFace()) return;
  // Noted before the size is checked, so text too small to paint still clips: with no outlines
  // collected, EndText intersects with an empty path.
  m_textClipPending |= clip;

  const BSE::CMatrix em = BSE::CMatrix(m_state.matrix).Concat(run.GetEmToUser());
  // The largest coefficient stands for the size, whichever way the text is turned: an em of (0,
  // 12, -12, 0) has size 12.
  const double size = std::max({std::fabs(em.a), std::fabs(em.b), std::fabs(em.c), std::fabs(em.d)});
  // The sum is finite only if none of its terms is infinite or not a number, which the maximum
  // above could miss.
  if (size < SmallestText || !std::isfinite(em.a + em.b + em.c + em.d)) return;
  SetCompositing(resources, rendering, fill.alpha, GetClipPixels());
  // Strokes and clips need the shape itself, so bitmaps serve text that is filled and nothing
  // else.
  if (!strokes && !clip && size < LargestBitmapText) {
    ShowBitmaps(run, GetGlyphStyle(font, em, size));
  } else {
    ShowOutlines(run);
  }
}

SGlyphStyle CImageRenderer::GetGlyphStyle(const CImageRendererFont& font, const BSE::CMatrix& em, double size) const {
  // Size and direction are kept apart and the size is rounded, so that upright text of 12.3 and of
  // 12 pixels shares the same glyphs.
  SGlyphStyle style{font.GetId(),         Coarsen(em.a / size), Coarsen(em.b / size),
                    Coarsen(em.c / size), Coarsen(em.d / size), RoundToPixel(size)};
  const bool allowsHints = !HasOption(VORLUX_OPTION_NO_HINTING);
  // Below the size that its designer meant it for, a glyph in black and white cannot be read, and hints make a blot of
  // it. Some name a size at which theirs look well all the same.
  const int smallest = font.GetFace()->GetSmallestReadableSize();
  // With a smallest readable size of 12 and a lower limit of 4, hints begin at 8 pixels; with a
  // smallest size of 6 they begin at 6.
  style.isHinted = allowsHints && style.pixels >= std::max(m_document.GetParams().m_minHintingSize,
                                                           std::min(smallest, LargestUnhintedText + 1));
  // Text below the readable size is gray even on a surface without anti-aliasing, unless hints are
  // turned off.
  style.isGray = m_surface->GetAntiAliasing() || (allowsHints && style.pixels < smallest);
  return style;
}

void CImageRenderer::ShowBitmaps(const STextRun& run, const SGlyphStyle& style) {
  CGlyphCache& cache = m_document.GetFonts().GetGlyphCache();
  const auto glyphs = cache.GetGlyphs(style);
  // The positions from the run are in text space, so the text matrix is enough here; the font size
  // is already in the style of the bitmaps.
  const BSE::CMatrix toDevice = BSE::CMatrix(m_state.matrix).Concat(run.textMatrix);
  run.ForEachGlyph([&](unsigned code, double x, double y) {
    const SGlyph& glyph = cache.Get(*glyphs, code, [&] { return run.font.DrawBitmap(code, style); });
    if (glyph.bitmap) PaintGlyph(glyph, toDevice.Transform(x, y + run.text.rise));
  });
}

void CImageRenderer::PaintGlyph(const SGlyph& glyph, const BSE::CPoint& origin) {
  // Written as a negation so that coordinates that are not numbers are turned away too.
  // RoundToPixel relies on this limit.
  if (!(std::fabs(origin.x) < FarOutside && std::fabs(origin.y) < FarOutside)) return;
  const int x = RoundToPixel(origin.x) + glyph.x, y = RoundToPixel(origin.y) + glyph.y;
  BSE::CIntRect area{x, y, x + glyph.bitmap->GetWidth(), y + glyph.bitmap->GetHeight()};
  // A pattern is prepared for the area it is asked for, so that is cut to what the clip shows. The
  // mask is still placed by x and y.
  if (m_fill.IsPattern()) area = area.Intersect(GetClipPixels());
  m_surface->FillMask(*glyph.bitmap, x, y, m_fill.GetGenerator(*this, area));
}

void CImageRenderer::ShowOutlines(const STextRun& run) {
  CGlyphCache& cache = m_document.GetFonts().GetGlyphCache();
  // Outlines are scaled when painted, so the font alone is the key and all sizes share them.
  const auto glyphs = cache.GetGlyphs({run.font.GetId()});
  run.ForEachGlyph([&](unsigned code, double x, double y) {
    const SGlyph& glyph = cache.Get(*glyphs, code, [&] { return run.font.GetOutline(code); });
    if (glyph.outline) PaintOutline(run, *glyph.outline, run.GetEmToUser(x, y));
  });
}

void CImageRenderer::PaintOutline(const STextRun& run, const BSE::CPath& outline, const BSE::CMatrix& toUser) {
  REN::CPathStream path(outline);
  // To user space only, because Stroke applies the line width there and brings the result to the
  // device itself.
  path.Transform(toUser);
  const BSE::CIntRect area = GetPathPixels(path, run.stroke ? GetStrokeReach(run.line, run.line.width) : 0);
  // Glyphs out of view are left out of m_textClip as well.
  if (area.IsEmpty()) return;
  REN::CVertexTransformer device(&path, m_state.matrix);
  if (run.fill) {
    // ShowText sets the compositing once for the run, with the alpha of the fill. As fill and
    // stroke alternate from glyph to glyph, each sets its own alpha again.
    m_surface->SetAlpha(run.fill->alpha);
    m_surface->Fill(device, false, m_fill.GetGenerator(*this, area));
  }
  if (run.stroke) {
    m_surface->SetAlpha(run.stroke->alpha);
    Stroke(path, run.line, run.line.width, m_stroke.GetGenerator(*this, area));
  }
  if (run.clips) m_textClip.Append(device);
}

// A glyph that is a mere shape is drawn once in each size and direction and then painted like any other. One that
// brings its own colours is interpreted wherever it stands.
void CImageRenderer::ShowType3Text(const STextRun& run, CResources& resources, const PDFDOC::CGraphicsState& state,
                                   const PDFDOC::CRenderingParameters& rendering) {
  const CFont& font = run.font.GetFont();
  const CObjectPtr own = font["Resources"], names = own ? own : resources.GetObject();
  const BSE::CMatrix fontMatrix = font.GetFontMatrix();
  const BSE::CMatrix m = BSE::CMatrix(m_state.matrix).Concat(run.GetEmToUser()).Concat(fontMatrix);
  if (!m.IsValid()) return;
  CGlyphCache& cache = m_document.GetFonts().GetGlyphCache();
  // The key leaves out the translation, so a glyph is found again wherever it stands.
  // Anti-aliasing is part of it because it changes the bitmap.
  const auto glyphs = cache.GetGlyphs({run.font.GetId(), m.a, m.b, m.c, m.d, 0, m_surface->GetAntiAliasing()});

  bool isPaintSet = false;
  run.ForEachGlyph([&](unsigned code, double x, double y) {
    const CType3Glyph procedure(m_document, font, names, code);
    const SGlyph& glyph = cache.Get(*glyphs, code, [&] { return procedure.Draw({m.a, m.b, m.c, m.d, 0, 0}); });
    const BSE::CMatrix toUser = run.GetEmToUser(x, y).Concat(fontMatrix);
    if (glyph.isDirect) {
      procedure.Paint(*this, toUser, state);
      // Interpreting the glyph may have left other paint and compositing behind, so the next
      // bitmap must set them again.
      isPaintSet = false;
    } else if (glyph.bitmap) {
      if (!isPaintSet && Prepare(m_fill, *run.fill))
        SetCompositing(resources, rendering, run.fill->alpha, GetClipPixels());
      isPaintSet = true;
      // The translation of toUser is where the origin of the glyph lies in user space.
      PaintGlyph(glyph, m_state.matrix.Transform(toUser.e, toUser.f));
    }
  });
}

}  // namespace PDF

/*
 * Paints paths, rectangles and coverage rasters onto a surface in the solid or generated colours
 * of a CColGen. A fill that goes through the shared rasterizer first gives it the surface's size,
 * the clip and the anti-aliasing, then adds the shape, then paints what is swept from it. Solid
 * colours have a shorter way, on which whole blocks of mask go to the surface at once. Whichever
 * way is taken, the work done is reported to BSE::CWorkLimit after the painting.
 */
#include "render/paint/drawing_surface.h"

#include <algorithm>

#include "bse/work_limit.h"

namespace EREI {
namespace {

constexpr int MaskFactor = 6;  // pixels of full coverage for the work of one with a mask

// A solid, plain span of 80 pixels costs 12 + 80 * 1 / 8 = 22. With a mask it costs 12 + 480 * 1 /
// 8 = 72, since Paint counts such pixels MaskFactor times. Callers pass totals, so that the
// division rounds once and not for every short span.
void Spend(int64_t spans, int64_t pixels, bool isSolid, const REN::SCompositing& compositing) {
  constexpr int SpanWork = 12;
  constexpr int Pixels = 8;  // the work of so many:
  constexpr int SolidWork = 1, GeneratedWork = 16, TranslucentWork = 5, BlendWork = 32;
  int work = isSolid ? SolidWork : GeneratedWork;
  if (!compositing.IsPlain()) work += compositing.blendMode == REN::BlendNormal ? TranslucentWork : BlendWork;
  BSE::CWorkLimit::Spend(spans * SpanWork + pixels * work / Pixels);
}

}  // namespace

CTransparentSurface::CTransparentSurface(REN::CTransparentSurface* surface)
    : m_surface(surface), m_factory(new CColGenFactory(surface)) {}

void CTransparentSurface::SetAlpha(double alpha) { m_compositing.alpha = REN::RoundToByte(alpha); }

REN::CRasterizer& CTransparentSurface::PrepareRasterizer() {
  m_rasterizer.SetSize(m_surface->GetWidth(), m_surface->GetHeight());
  m_rasterizer.SetClip(m_clip);
  m_rasterizer.SetAntiAliasing(m_antiAliasing);
  return m_rasterizer;
}

template <class Spans>
void CTransparentSurface::Paint(CColGen& generator, Spans&& spans) {
  REN::ISpanGenerator& source = generator.GetGenerator();
  const REN::SSolidBlock* block = source.GetSolid();
  int64_t count = 0, pixels = 0;
  if (block) {
    spans([this, &surface = *m_surface, block, &count, &pixels](int y, const REN::SSpan& span) {
      ++count;
      pixels += span.mask ? MaskFactor * span.length : span.length;
      surface.Paint(y, span, {.colors = block->bytes, .solid = true}, m_compositing);
    });
  } else {
    spans([&](int y, const REN::SSpan& span) {
      ++count;
      pixels += PaintGenerated(y, span, source);
    });
  }
  Spend(count, pixels, block, m_compositing);
}

// Returns the number of pixels that the generator had anything for.
int CTransparentSurface::PaintGenerated(int y, const REN::SSpan& span, REN::ISpanGenerator& generator) {
  int generated = 0;
  for (int done = 0; done < span.length; done += REN::ISpanGenerator::MaxLength) {
    const REN::SSpan part = span.GetPart(done, REN::ISpanGenerator::MaxLength);
    REN::SPixels pixels;
    // A part that the generator has nothing for costs no work, while one that comes without
    // colours is counted though not painted.
    if (!generator.Generate(part.x, y, part.length, pixels)) continue;
    generated += part.length;
    if (pixels.colors) m_surface->Paint(y, part, pixels, m_compositing);
  }
  return generated;
}

void CTransparentSurface::PaintMask(const BSE::CIntRect& box, const REN::Byte* mask, size_t stride,
                                    const REN::SSolidBlock& color) {
  m_surface->PaintMask(box, mask, stride, color, m_compositing);
  Spend(box.GetHeight(), int64_t(box.GetWidth()) * box.GetHeight(), true, m_compositing);
}

// What the rasterizer holds.
void CTransparentSurface::PaintPath(CColGen& generator) {
  if (const REN::SSolidBlock* color = generator.GetGenerator().GetSolid()) {
    // The sweep below runs for solid colours too, so it must find only what the bands have not
    // taken: a translucent colour would otherwise land twice.
    for (const auto& [box, mask] : m_rasterizer.TakeBands()) PaintMask(box, mask, 0, *color);
  }
  Paint(generator, [&](auto&& paint) { m_rasterizer.Sweep(paint); });
}

bool CTransparentSurface::Fill(REN::IVertexSource& path, bool evenOdd, CColGen* generator) {
  if (!generator) return false;
  m_rasterizer.SetEvenOdd(evenOdd);
  if (PrepareRasterizer().AddPath(path)) PaintPath(*generator);
  return true;
}

bool CTransparentSurface::FillRect(const BSE::CRect& rect, CColGen* generator) {
  if (!generator) return false;
  // The fill rule is not set here, since a single rectangle covers the same pixels under either.
  if (PrepareRasterizer().AddRect(rect)) PaintPath(*generator);
  return true;
}

bool CTransparentSurface::FillMask(const REN::ISurface& coverage, int x, int y, CColGen* generator) {
  if (!generator) return false;
  // Comes before the sums below, which a very large x or y would overflow.
  if (x >= m_surface->GetWidth() || y >= m_surface->GetHeight()) return true;
  const BSE::CIntRect box{std::max(x, 0), std::max(y, 0), std::min(x + coverage.GetWidth(), m_surface->GetWidth()),
                          std::min(y + coverage.GetHeight(), m_surface->GetHeight())};
  if (box.IsEmpty()) return true;
  // Takes device pixels. For a raster at x = -3 the box begins at 0, and left - x = 3 skips the
  // three columns that lie off the surface.
  auto getMask = [&](int row, int left, int length) {
    return REN::SSpan{left, length, 255, coverage.GetRow(row - y) + (left - x)};
  };
  const REN::SSolidBlock* color = generator->GetGenerator().GetSolid();
  // A block may go straight to the surface only if the clip cuts nothing from it. Otherwise the
  // box is rasterized as a rectangle, and the coverage that the clip leaves is multiplied into the
  // mask.
  if (color && !coverage.IsAdditive() && (!m_clip || m_clip->Contains(box))) {
    PaintMask(box, getMask(box.y1, box.x1, 0).mask, coverage.GetStride(), *color);
  } else if (PrepareRasterizer().AddRect(BSE::CRect(box.x1, box.y1, box.x2, box.y2))) {
    // No span is wider than the box. The buffer is used again for each one, so paint must be done
    // with it on return.
    m_clippedMask.resize(box.GetWidth() + REN::RowPadding);
    Paint(*generator, [&](auto&& paint) {
      m_rasterizer.Sweep([&](int row, const REN::SSpan& span) {
        paint(row, REN::Multiply(getMask(row, span.x, span.length), span, m_clippedMask.data()));
      });
    });
  }
  return true;
}

}  // namespace EREI

/*
 * Turns paths, rectangles and coverage rasters into painted spans on a surface. Fill and FillRect
 * set size, clip and antialiasing on the shared rasterizer before adding a shape; Sweep then takes
 * colours from the generator and hands each span to the surface. FillMask paints its rows directly
 * when the clip cannot cut them, and otherwise goes through FillRect with the coverage built into
 * the generator. A missing generator gives false, while a shape that leaves nothing to paint still
 * gives true.
 */
#include "render/raster/drawing_surface.h"

#include <algorithm>
#include <cmath>

#include "render/raster/vertex_source.h"

namespace EREI {

CTransparentSurface::CTransparentSurface(REN::CTransparentSurface* surface)
    : m_surface(surface), m_factory(new CColGenFactory(surface)) {}

void CTransparentSurface::SetAlpha(double alpha) {
  // Rounds to the nearest byte: 0.5 gives 127.5 + 0.5 = 128. What is not a number fails the
  // comparison and becomes 0.
  m_compositing.alpha = alpha > 0 ? static_cast<unsigned char>(std::min(alpha, 1.0) * 255 + 0.5) : 0;
}

bool CTransparentSurface::Fill(REN::IVertexSource& path, bool evenOdd, CColGen* generator) {
  if (!generator) return false;
  m_rasterizer.SetSize(m_surface->GetWidth(), m_surface->GetHeight());
  m_rasterizer.SetClip(m_clip);
  m_rasterizer.SetAntiAliasing(m_antiAliasing);
  m_rasterizer.SetEvenOdd(evenOdd);
  if (m_rasterizer.AddPath(path)) Sweep(*generator);
  return true;
}

bool CTransparentSurface::FillRect(const BSE::CRect& rect, CColGen* generator) {
  if (!generator) return false;
  m_rasterizer.SetSize(m_surface->GetWidth(), m_surface->GetHeight());
  m_rasterizer.SetClip(m_clip);
  m_rasterizer.SetAntiAliasing(m_antiAliasing);
  if (m_rasterizer.AddRect(rect)) Sweep(*generator);
  return true;
}

void CTransparentSurface::Sweep(CColGen& generator) {
  REN::ISpanGenerator& pixels = generator.GetGenerator();
  if (const REN::SSolidBlock* block = pixels.GetSolid()) {
    const REN::SPixels solid{block->bytes, nullptr, nullptr, true};
    m_rasterizer.Sweep([&](int y, const REN::SSpan& span) { m_surface->Paint(y, span, solid, m_compositing); });
  } else {
    m_rasterizer.Sweep([&](int y, const REN::SSpan& span) { Paint(y, span, pixels); });
  }
}

void CTransparentSurface::Paint(int y, const REN::SSpan& span, REN::ISpanGenerator& generator) {
  // Generate is asked for at most MaxLength pixels at a time. The mask moves on together with x,
  // so that each coverage byte stays with its pixel; a piece without colours is left unpainted.
  for (int done = 0; done < span.length; done += REN::ISpanGenerator::MaxLength) {
    REN::SSpan piece = span;
    piece.x += done;
    piece.length = std::min(span.length - done, REN::ISpanGenerator::MaxLength);
    if (piece.mask) piece.mask += done;
    REN::SPixels pixels;
    if (generator.Generate(piece.x, y, piece.length, pixels) && pixels.colors)
      m_surface->Paint(y, piece, pixels, m_compositing);
  }
}

bool CTransparentSurface::FillMask(const REN::ISurface& coverage, int x, int y, CColGen* generator) {
  if (!generator) return false;
  BSE::CIntRect box{x, y, x + coverage.GetWidth(), y + coverage.GetHeight()};
  box = box.Intersect({0, 0, m_surface->GetWidth(), m_surface->GetHeight()});
  if (box.IsEmpty()) return true;
  if (m_clip) {
    const BSE::CRect& clip = m_clip->GetBox();
    // A rectangular clip that holds the whole box cannot change any coverage.
    bool inside =
        m_clip->IsRectangle() && clip.x1 <= box.x1 && clip.y1 <= box.y1 && clip.x2 >= box.x2 && clip.y2 >= box.y2;
    if (!inside) {
      if (clip.x1 >= box.x2 || clip.y1 >= box.y2 || clip.x2 <= box.x1 || clip.y2 <= box.y1) return true;
      // Through the rasterizer, which knows all about clips.
      CColGenPtr mask = m_factory->CreateGlyph(&coverage, x, y);
      return FillRect(BSE::CRect(box.x1, box.y1, box.x2, box.y2), m_factory->CreateMasked(generator, mask));
    }
  }
  REN::ISpanGenerator& source = generator->GetGenerator();
  const REN::SSolidBlock* block = source.GetSolid();
  const REN::SPixels solid{block ? block->bytes : nullptr, nullptr, nullptr, true};
  for (int row = box.y1; row < box.y2; ++row) {
    // The mask begins at the box, not at the raster: with x = -3 the box starts at 0 and the row
    // at its byte 3.
    const REN::SSpan span{box.x1, box.GetWidth(), 255, coverage.GetRow(row - y) + (box.x1 - x)};
    if (block)
      m_surface->Paint(row, span, solid, m_compositing);
    else
      Paint(row, span, source);
  }
  return true;
}

}  // namespace EREI

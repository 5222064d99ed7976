// The raster of a page or a transparency group, and the PDF transparency model on it.
#pragma once

#include "render/raster/color.h"
#include "render/raster/span.h"
#include "render/raster/surface.h"

namespace REN {

class CSoftMask;

// What kind of group a surface holds. One name for each flag, used by everything that paints:
struct SGroupKind {
  // Every pixel is opaque from the start (white until Fill): there is no alpha plane, and painting is cheapest. Opacity,
  // blend modes and soft masks work on it like on paper, so an ordinary page never needs anything else.
  bool opaque = false;
  // The group is not isolated: it starts from a copy of what lies under it (SetBackdrop).
  bool hasBackdrop = false;
  // Each element replaces what earlier ones left, in place of covering it.
  bool knockout = false;
};

// How a span is composited. Set anew for each fill.
struct SCompositing {
  unsigned char alpha = 255;                  // constant opacity
  bool alphaIsShape = false;                  // opacity and soft mask count as shape
  int blendMode = 0;                          // 0 Normal ... 15 Luminosity
  const unsigned char* transfer = nullptr;    // 4 tables of 256 bytes for the source colours; null for none
  const CSoftMask* softMask = nullptr;
};

class CTransparentSurface : public ISurface {
public:
  // Check HasPixels: a surface without memory is not an error here.
  CTransparentSurface(CColorTransformCache* cache, const SGroupKind& kind, DOC::IColorSpace* colorSpace, int width, int height);
  ~CTransparentSurface() override;

  const SGroupKind& GetKind() const { return m_kind; }

  // Every pixel gets the colour. Surfaces that are not opaque get alpha 0, or 255 with `covered`.
  void Fill(const SColor& color, bool covered = false);

  // The part of `source` from (x, y) on, as far as it reaches.
  void CopyFrom(const CTransparentSurface& source, int x, int y);

  // Starts the group with the colours of the backdrop (of the same size) and no coverage, and keeps it.
  void SetBackdrop(BSE::CObjectPtr<CTransparentSurface> backdrop);
  // Takes the backdrop's share out of the colours once the group is complete.
  void RemoveBackdrop();

  // Lays the picture on white paper.
  void CompositeOnWhite();

  // Lays the pixels on row y. The span must lie within the surface.
  void Paint(int y, const SSpan& span, const SPixels& pixels, const SCompositing& compositing);

private:
  void PrepareRow(int y);

  SGroupKind m_kind;
  BSE::CObjectPtr<CTransparentSurface> m_backdrop;
};

}  // namespace REN

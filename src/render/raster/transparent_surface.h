// The raster of a page or a transparency group, and the PDF transparency model on it.
#pragma once

#include <vector>

#include "render/raster/color.h"
#include "render/raster/span.h"
#include "render/raster/surface.h"

namespace REN {

class CSoftMask;

// What kind of group a surface holds. One name for each flag, used by everything that paints:
struct SGroupKind {
  // Every pixel is opaque from the start (white until Fill): there is no alpha plane, and painting is cheapest.
  // Opacity, blend modes and soft masks work on it like on paper, so an ordinary page never needs anything else.
  bool opaque = false;
  // The group is not isolated: it starts from a copy of what lies under it (SetBackdrop).
  bool hasBackdrop = false;
  // Each element replaces what earlier ones left, in place of covering it.
  bool knockout = false;
  // The shape is kept apart from the alpha. Only groups that will be laid on a knockout group need it; those have it
  // anyway.
  bool keepsShape = false;
};

// How a span is composited. Set anew for each fill.
struct SCompositing {
  unsigned char alpha = 255;                // constant opacity
  bool alphaIsShape = false;                // opacity and soft mask count as shape
  int blendMode = 0;                        // 0 Normal, 1 Multiply ... 15 Luminosity
  const unsigned char* transfer = nullptr;  // 4 tables of 256 bytes for the source colours; null for none
  const CSoftMask* softMask = nullptr;
};

class CTransparentSurface : public ISurface {
public:
  // Check HasPixels: a surface without memory is not an error here.
  CTransparentSurface(CColorTransformCache* cache, const SGroupKind& kind, DOC::IColorSpace* colorSpace, int width,
                      int height);
  ~CTransparentSurface() override;

  const SGroupKind& GetKind() const { return m_kind; }

  // Every pixel gets the colour. Surfaces that are not opaque get alpha 0, or 255 with `covered`.
  void Fill(const SColor& color, bool covered = false);

  // Starts the group from what `below` shows from (x, y) on. Rows are fetched when they are first painted, so `below`
  // must not change until RemoveBackdrop, which takes its share out of the colours again and lets go of it.
  void SetBackdrop(CTransparentSurface* below, int x, int y);
  void RemoveBackdrop();

  // Lays the picture on white paper; it is opaque from then on.
  void CompositeOnWhite();

  // Lays pixels on row y. The span must lie within the surface.
  void Paint(int y, const SSpan& span, const SPixels& pixels, const SCompositing& compositing);

  // For whoever draws without spans: the colours and the alpha (null on opaque surfaces) of row y, to be written.
  unsigned char* GetPaintableRow(int y);
  unsigned char* GetPaintableAlpha(int y) {
    GetPaintableRow(y);
    return m_alpha ? m_alpha + y * size_t(m_width) : nullptr;
  }

private:
  static constexpr int kPiece = 1024;  // pixels composited at a time

  // Opacity and shape of one piece of a span, with everything that reduces them.
  struct SWeights;

  bool MakeWeights(int x, int y, int length, const unsigned char* mask, unsigned coverage, const SPixels& pixels,
                   const SCompositing& compositing, SWeights& weights) const;
  void PaintPiece(int x, int y, int length, const unsigned char* mask, unsigned coverage, const SPixels& pixels,
                  const SCompositing& compositing);
  void KnockOut(int x, int y, int length, const SWeights& weights, const unsigned char* colors, bool solid,
                int blendMode);

  // The backdrop's row y from the group's left border on. The alpha includes what the backdrop itself stands on; null
  // when all of it is opaque.
  const unsigned char* GetBackdropRow(int y) const;
  const unsigned char* GetBackdropAlpha(int y) const;
  void CopyFrom(const CTransparentSurface& source, int x, int y);

  SGroupKind m_kind;
  BSE::CObjectPtr<CTransparentSurface> m_backdrop;
  int m_backdropX = 0;
  int m_backdropY = 0;
  mutable std::vector<unsigned char> m_united;  // the last row of alpha that had to be computed
  mutable int m_unitedRow = -1;
};

}  // namespace REN

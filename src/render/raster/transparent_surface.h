// The raster of a page or a transparency group, and the PDF transparency model on it.
#pragma once

#include <cassert>

#include "bse/geometry.h"
#include "render/raster/blend_mode.h"
#include "render/raster/color.h"
#include "render/raster/composite.h"
#include "render/raster/span.h"
#include "render/raster/surface.h"

namespace REN {

class CSoftMask;

// What kind of group a surface holds.
struct SGroupKind {
  // Every pixel is opaque from the start (white until Fill): there is no alpha plane, and painting is cheapest.
  // Opacity, blend modes and soft masks work on it like on paper, so an ordinary page never needs anything else.
  bool opaque = false;
  // Each element replaces what earlier ones left, in place of covering it.
  bool knockout = false;
  // The shape is kept apart from the alpha. Only groups that will be laid on a knockout group need it; those have it
  // anyway.
  bool keepsShape = false;
};

// How a span is composited. Set anew for each fill.
struct SCompositing {
  bool IsPlain() const { return alpha == 255 && blendMode == BlendNormal && !transfer && !softMask; }

  Byte alpha = 255;                // constant opacity
  bool alphaIsShape = false;       // opacity and soft mask count as shape
  int blendMode = BlendNormal;     // an EBlendMode
  const Byte* transfer = nullptr;  // 4 tables of 256 bytes for the source colours; null for none
  const CSoftMask* softMask = nullptr;
};

// A row takes memory only once something is painted in it.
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
  // must not change until RemoveBackdrop, which takes its share out of the colours again and lets go of it. What
  // a knockout group has painted is not seen, only its own backdrop.
  void SetBackdrop(CTransparentSurface* below, int x, int y);
  void RemoveBackdrop();

  // Lays the picture on white paper; it is opaque from then on.
  void CompositeOnWhite();

  // Lays pixels on row y. The span must lie within the surface.
  void Paint(int y, const SSpan& span, const SPixels& pixels, const SCompositing& compositing) {
    assert(y >= 0 && y < m_height && span.x >= 0 && span.x + span.length <= m_width);
    // Rows lie far apart, and the outline is likely to go on above this span.
    __builtin_prefetch(m_rows[std::min(y + RowsAhead, m_height - 1)] + span.x * m_components);
    // What most of a page is made of: an opaque colour on paper.
    if (HasAlpha() || pixels.alpha || !compositing.IsPlain()) return Composite(y, span, pixels, compositing);
    if (m_rows[y] == m_data && pixels.solid && IsBlankColor(pixels.colors)) return;
    Byte* row = GetPaintableRow(y) + span.x * m_components;
    if (span.mask)
      MixRow(row, pixels.colors, pixels.solid, span.mask, span.length, m_components);
    else
      MixRow(row, pixels.colors, pixels.solid, span.coverage, span.length, m_components);
  }

  // Lays a solid colour on a box within the surface, through rows of coverage that lie `stride` bytes apart.
  void PaintMask(const BSE::CIntRect& box, const Byte* mask, size_t stride, const SSolidBlock& color,
                 const SCompositing& compositing);

  // For whoever draws without spans: the colours and the alpha (null on opaque surfaces) of row y, to be written.
  Byte* GetPaintableRow(int y) { return m_rows[y] != m_data ? m_rows[y] : BeginRow(y); }
  Byte* GetPaintableAlpha(int y) { return HasAlpha() ? GetPaintableRow(y) + m_alphaOffset : nullptr; }

private:
  // A part of a span with the opacity and shape of each pixel, after everything that reduces them.
  struct SPiece;
  static constexpr int RowsAhead = 6;

  Byte* BeginRow(int y);
  void ForgetRows();
  void StandOn(CTransparentSurface* below, int x, int y);
  // Many pages begin by painting their paper white, which need not cost their rows.
  bool IsBlankColor(const Byte* color) const { return !m_backdrop && std::equal(color, color + m_components, m_data); }
  bool IsSimpleGroup() const { return HasAlpha() && !m_shapeOffset && !m_backdrop; }

  void Composite(int y, const SSpan& span, const SPixels& pixels, const SCompositing& compositing);
  void CompositePiece(int y, const SSpan& span, const SPixels& pixels, const SCompositing& compositing);
  void ApplyTransfer(SPiece& piece, const Byte* tables) const;
  void Blend(SPiece& piece, int mode, const Byte* backdrop, const Byte* backdropAlpha) const;
  void Cover(SPiece& piece, int blendMode);
  void KnockOut(SPiece& piece, int blendMode);

  // Colours and alpha (null: opaque) that the group shows together with its backdrop, and those of the backdrop alone,
  // from pixel x on. An alpha that has to be computed goes into the buffer, which has room for `count` pixels.
  const Byte* GetShownColors(int x, int y) const;
  const Byte* GetShownAlpha(int x, int y, int count, Byte* buffer) const;
  const Byte* GetBackdropColors(int x, int y) const;
  const Byte* GetBackdropAlpha(int x, int y, int count, Byte* buffer) const;
  void CopyFrom(const CTransparentSurface& source, int x, int y);

  SGroupKind m_kind;
  size_t m_paintedRows = 0;
  bool m_isFilled = false;  // else all bytes of the blank row are alike
  BSE::CObjectPtr<CTransparentSurface> m_backdrop;
  int m_backdropX = 0;
  int m_backdropY = 0;
};

}  // namespace REN

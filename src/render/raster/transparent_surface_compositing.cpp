// How paint lands on a transparent surface when it is more than an opaque colour on paper.
#include <algorithm>
#include <cstring>

#include "bse/work_limit.h"
#include "render/raster/soft_mask.h"
#include "render/raster/transparent_surface.h"

namespace REN {
namespace {

constexpr int PiecePixels = 1024;  // pixels composited at a time

using CWeights = Byte[PiecePixels + RowPadding];
using CColors = Byte[PiecePixels * MostComponents + RowPadding];

// The product of a span's coverage, the paint's own alpha or shape, a constant and a soft mask; the last block is
// completed with zeros.
void Weigh(Byte* weights, int y, const SSpan& span, const Byte* own, unsigned constant, const CSoftMask* softMask) {
  if (!span.mask && !own) {
    memset(weights, Multiply(span.coverage, constant), span.length);
  } else if (!span.mask) {
    MultiplyRows(weights, own, Multiply(span.coverage, constant), span.length);
  } else {
    MultiplyRows(weights, span.mask, constant, span.length);
    if (own) MultiplyRows(weights, weights, own, span.length);
  }
  if (softMask) softMask->Apply(span.x, y, span.length, weights);
  memset(weights + span.length, 0, BlockPixels);
}

// In a knockout group an element is laid on the backdrop (`sourceShares`), and that replaces what was there as far as
// the element's shape says (`newShares`). Updates the group's alpha. Works in whole blocks.
REN_VECTORIZED void ShareOutKnockout(Byte* __restrict groupAlpha, const Byte* __restrict belowAlpha,
                                     const Byte* __restrict alpha, const Byte* __restrict shape, int count,
                                     Byte* __restrict sourceShares, Byte* __restrict newShares) {
  auto share = [](int part, int whole) {
    return static_cast<int>(255 * float(part) / float(std::max(whole, 1)) + 0.5f);
  };
  for (int i = 0; i < RoundUpToBlock(count); ++i) {
    const int a = alpha[i], f = std::max(shape[i], alpha[i]);
    const int laid = a * 255 + (f - a) * belowAlpha[i], kept = (255 - f) * Unite(belowAlpha[i], groupAlpha[i]);
    sourceShares[i] = static_cast<Byte>(share(a * 255, laid));
    newShares[i] = static_cast<Byte>(share(laid, laid + kept));
    groupAlpha[i] = static_cast<Byte>(Multiply(255 - f, groupAlpha[i]) + a);
  }
}

}  // namespace

struct CTransparentSurface::SPiece {
  int x, y, length;
  const Byte* colors;  // those of the paint, or the piece's own
  bool solid;
  const Byte* alpha;
  const Byte* shape;  // only for surfaces that keep the shape

  // Makes the colours the piece's own, one for each pixel.
  Byte* OwnColors(int components) {
    if (colors != own) MixRow(own, colors, solid, 255u, length, components);
    colors = own;
    solid = false;
    return own;
  }
  CColors own;
};

void CTransparentSurface::PaintMask(const BSE::CIntRect& box, const Byte* mask, size_t stride, const SSolidBlock& color,
                                    const SCompositing& compositing) {
  if (!HasAlpha() && compositing.IsPlain()) {
    for (int y = box.y1; y < box.y2; ++y) GetPaintableRow(y);
    return MixRows(&m_rows[box.y1], box.x1, color, mask, stride, box.GetWidth(), box.GetHeight(), m_components);
  }
  for (int y = box.y1; y < box.y2; ++y, mask += stride)
    Composite(y, {box.x1, box.GetWidth(), 255, mask}, {.colors = color.bytes, .solid = true}, compositing);
}

void CTransparentSurface::Composite(int y, const SSpan& span, const SPixels& pixels, const SCompositing& compositing) {
  if (IsSimpleGroup() && span.mask && !pixels.alpha && compositing.IsPlain()) {  // the mask is all that weighs
    Byte* row = GetPaintableRow(y);
    return CoverRow(row + span.x * m_components, row + m_alphaOffset + span.x, pixels.colors, pixels.solid, span.mask,
                    span.length, m_components);
  }
  for (int done = 0; done < span.length; done += PiecePixels)
    CompositePiece(y, span.GetPart(done, PiecePixels), pixels.Skip(done, m_components), compositing);
}

void CTransparentSurface::CompositePiece(int y, const SSpan& span, const SPixels& pixels,
                                         const SCompositing& compositing) {
  CWeights alpha, shape;
  Weigh(alpha, y, span, pixels.alpha, compositing.alpha, compositing.softMask);
  if (m_shapeOffset) {
    const bool reduced = compositing.alphaIsShape;
    Weigh(shape, y, span, pixels.shape ? pixels.shape : pixels.alpha, reduced ? compositing.alpha : 255,
          reduced ? compositing.softMask : nullptr);
  }
  int first = 0, last = span.length;
  SkipEmptyBlocks(m_shapeOffset ? shape : alpha, first, last);
  if (first == last) return;

  SPiece piece;
  piece.x = span.x + first;
  piece.y = y;
  piece.length = last - first;
  piece.colors = pixels.Skip(first, m_components).colors;
  piece.solid = pixels.solid;
  piece.alpha = alpha + first;
  piece.shape = shape + first;
  if (compositing.transfer) ApplyTransfer(piece, compositing.transfer);
  if (m_kind.knockout && HasAlpha())
    KnockOut(piece, compositing.blendMode);
  else
    Cover(piece, compositing.blendMode);
  if (m_shapeOffset) {
    Byte* groupShape = m_rows[y] + m_shapeOffset + piece.x;
    UniteRows(groupShape, groupShape, piece.shape, piece.length);
  }
}

// There is one table for each component; a gray follows the last one, that of black.
void CTransparentSurface::ApplyTransfer(SPiece& piece, const Byte* tables) const {
  constexpr int TableSize = 256;
  if (m_components == 1) tables += (MostComponents - 1) * TableSize;
  Byte* color = piece.OwnColors(m_components);
  for (int i = 0; i < piece.length; ++i)
    for (int c = 0; c < m_components; ++c, ++color) *color = tables[c * TableSize + *color];
}

// Where the backdrop is not opaque, the source shows unblended.
void CTransparentSurface::Blend(SPiece& piece, int mode, const Byte* backdrop, const Byte* backdropAlpha) const {
  Byte* colors = piece.OwnColors(m_components);
  if (!backdropAlpha) return BlendRow(mode, backdrop, colors, piece.length, m_components);
  CColors blended;
  memcpy(blended, colors, piece.length * m_components);
  BlendRow(mode, backdrop, blended, piece.length, m_components);
  MixRow(colors, blended, false, backdropAlpha, piece.length, m_components);
}

// On a backdrop the colours are those of group and backdrop together, and so is the alpha that they are weighed by.
void CTransparentSurface::Cover(SPiece& piece, int blendMode) {
  Byte* row = GetPaintableRow(piece.y) + piece.x * m_components;
  CWeights buffer, shares;
  auto getShownAlpha = [&] { return GetShownAlpha(piece.x, piece.y, piece.length, buffer); };
  if (blendMode != BlendNormal) Blend(piece, blendMode, row, getShownAlpha());
  if (HasAlpha()) {
    Byte* alpha = GetPaintableAlpha(piece.y) + piece.x;
    if (!m_backdrop) return CoverRow(row, alpha, piece.colors, piece.solid, piece.alpha, piece.length, m_components);
    UniteRows(alpha, alpha, piece.alpha, piece.length);
  }
  const Byte* shown = getShownAlpha();
  if (shown) DivideRows(shares, piece.alpha, shown, piece.length);
  MixRow(row, piece.colors, piece.solid, shown ? shares : piece.alpha, piece.length, m_components);
}

void CTransparentSurface::KnockOut(SPiece& piece, int blendMode) {
  BSE::CWorkLimit::Spend(piece.length);
  Byte* row = GetPaintableRow(piece.y) + piece.x * m_components;
  CWeights buffer, sourceShares, newShares;
  const Byte* below = m_backdrop ? GetBackdropColors(piece.x, piece.y) : nullptr;
  const Byte* belowAlpha = below ? GetBackdropAlpha(piece.x, piece.y, piece.length, buffer) : nullptr;
  if (below && blendMode != BlendNormal) Blend(piece, blendMode, below, belowAlpha);
  if (!belowAlpha) memset(buffer, below ? 255 : 0, RoundUpToBlock(piece.length));
  ShareOutKnockout(GetPaintableAlpha(piece.y) + piece.x, belowAlpha ? belowAlpha : buffer, piece.alpha, piece.shape,
                   piece.length, sourceShares, newShares);
  if (!below) return MixRow(row, piece.colors, piece.solid, newShares, piece.length, m_components);

  CColors laid;
  memcpy(laid, below, piece.length * m_components);
  MixRow(laid, piece.colors, piece.solid, sourceShares, piece.length, m_components);
  MixRow(row, laid, false, newShares, piece.length, m_components);
}

}  // namespace REN

#include "render/raster/transparent_surface.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "render/raster/composite.h"
#include "render/raster/soft_mask.h"

namespace REN {

using Byte = unsigned char;

struct CTransparentSurface::SWeights {
  alignas(16) Byte alpha[kPiece + kRowPadding];
  alignas(16) Byte shape[kPiece + kRowPadding];  // only for surfaces that keep the shape
};

CTransparentSurface::CTransparentSurface(CColorTransformCache* cache, const SGroupKind& kind,
                                         DOC::IColorSpace* colorSpace, int width, int height)
    : ISurface(cache, colorSpace, width, height, GetSurfaceComponents(colorSpace)), m_kind(kind) {
  m_additive = true;
  m_kind.keepsShape |= kind.knockout;
  if (!m_data) return;
  auto plane = [&](size_t size) { return static_cast<Byte*>(calloc(size + kRowPadding, 1)); };
  size_t pixels = size_t(m_width) * m_height;
  bool complete = (m_painted = plane(m_height)) && (m_blankRow = plane(m_stride));
  if (!m_kind.opaque) {
    complete = complete && (m_alpha = plane(pixels)) && (m_blankAlpha = plane(m_width));
    if (m_kind.keepsShape) complete = complete && (m_shape = plane(pixels)) && (m_blankShape = plane(m_width));
  }
  if (!complete) {
    free(m_data);
    m_data = nullptr;
    m_width = m_height = 0;
    return;
  }
  if (m_kind.opaque) memset(m_blankRow, 255, m_stride);
}

CTransparentSurface::~CTransparentSurface() = default;

void CTransparentSurface::Fill(const SColor& color, bool covered) {
  if (!m_data) return;
  for (size_t i = 0, n = size_t(m_width) * m_components; i < n; ++i) m_blankRow[i] = color.value[i % m_components];
  if (m_alpha) memset(m_blankAlpha, covered ? 255 : 0, m_width);
  if (m_shape) memset(m_blankShape, covered ? 255 : 0, m_width);
  memset(m_painted, 0, m_height);
}

// The row's colours, made ready for painting.
Byte* CTransparentSurface::GetPaintableRow(int y) {
  Byte* row = m_data + y * m_stride;
  if (!m_painted[y]) [[unlikely]] {
    m_painted[y] = 1;
    memcpy(row, m_backdrop ? GetBackdropRow(y) : m_blankRow, size_t(m_width) * m_components);
    if (m_alpha) memcpy(m_alpha + y * size_t(m_width), m_blankAlpha, m_width);
    if (m_shape) memcpy(m_shape + y * size_t(m_width), m_blankShape, m_width);
  }
  return row;
}

const Byte* CTransparentSurface::GetBackdropRow(int y) const {
  const CTransparentSurface& below = *m_backdrop;
  int row = y + m_backdropY;
  const Byte* colors = below.m_backdrop && !below.m_painted[row] ? below.GetBackdropRow(row) : below.GetRow(row);
  return colors + m_backdropX * m_components;
}

const Byte* CTransparentSurface::GetBackdropAlpha(int y) const {
  const CTransparentSurface& below = *m_backdrop;
  int row = y + m_backdropY;
  const Byte* alpha = below.GetAlphaRow(row);
  if (!alpha) return nullptr;
  if (!below.m_backdrop) return alpha + m_backdropX;
  const Byte* lower = below.GetBackdropAlpha(row);
  if (!lower) return nullptr;
  if (m_unitedRow != y) {  // a + b - a b
    m_united.resize(m_width + kRowPadding);
    for (int i = 0; i < m_width; ++i) {
      unsigned a = alpha[i + m_backdropX], b = lower[i + m_backdropX];
      m_united[i] = static_cast<Byte>(a + b - Multiply(a, b));
    }
    m_unitedRow = y;
  }
  return m_united.data();
}

void CTransparentSurface::SetBackdrop(CTransparentSurface* below, int x, int y) {
  if (!m_data || !below || !below->m_data || below->m_components != m_components) return;
  if (x < 0 || y < 0 || x > below->m_width - m_width || y > below->m_height - m_height) {
    // A group that reaches over the border gets a backdrop of its own size.
    BSE::CObjectPtr<CTransparentSurface> copy(new CTransparentSurface(m_cache, {}, m_colorSpace, m_width, m_height));
    if (!copy->HasPixels()) return;
    copy->CopyFrom(*below, x, y);
    m_backdrop = copy;
    m_backdropX = m_backdropY = 0;
  } else {
    m_backdrop = below;
    m_backdropX = x;
    m_backdropY = y;
  }
  memset(m_painted, 0, m_height);
}

// The part of a surface around (x, y) that lies within this one, together with what the other one stands on.
void CTransparentSurface::CopyFrom(const CTransparentSurface& source, int x, int y) {
  int left = std::max(-x, 0), right = std::min(m_width, source.m_width - x);
  for (int row = std::max(-y, 0); left < right && row < std::min(m_height, source.m_height - y); ++row) {
    const Byte* colors =
        source.m_backdrop && !source.m_painted[row + y] ? source.GetBackdropRow(row + y) : source.GetRow(row + y);
    memcpy(GetPaintableRow(row) + left * m_components, colors + (left + x) * m_components,
           size_t(right - left) * m_components);
    const Byte* top = source.GetAlphaRow(row + y);
    const Byte* bottom = source.m_backdrop ? source.GetBackdropAlpha(row + y) : nullptr;
    Byte* alpha = m_alpha + row * size_t(m_width);
    for (int i = left; i < right; ++i) {
      unsigned a = top ? top[i + x] : 255, b = !source.m_backdrop ? 0 : bottom ? bottom[i + x] : 255;
      alpha[i] = static_cast<Byte>(a + b - Multiply(a, b));
    }
  }
}

// C = C + (C - C0) (b0 / g - b0), with the backdrop's colour C0 and alpha b0 and the group's alpha g.
void CTransparentSurface::RemoveBackdrop() {
  if (!m_backdrop) return;
  for (int y = 0; y < m_height; ++y) {
    if (!m_painted[y] || !m_alpha) continue;
    Byte* row = m_data + y * m_stride;
    const Byte* alpha = m_alpha + y * size_t(m_width);
    const Byte* below = GetBackdropRow(y);
    const Byte* belowAlpha = GetBackdropAlpha(y);
    for (int x = 0; x < m_width; ++x) {
      int g = alpha[x], b = belowAlpha ? belowAlpha[x] : 255;
      if (g == 0 || g == 255 || b == 0) continue;  // nothing was painted, or nothing shines through
      int k = b * 255 / g - b;
      for (int i = x * m_components; i < (x + 1) * m_components; ++i) {
        int c = row[i], p = (c - below[i]) * k;
        row[i] = static_cast<Byte>(std::clamp(c + ((p + (p >> 8) + 1) >> 8), 0, 255));
      }
    }
  }
  m_backdrop = nullptr;
}

void CTransparentSurface::CompositeOnWhite() {
  if (!m_data || !m_alpha) return;
  auto lay = [&](Byte* row, const Byte* alpha) {
    for (int x = 0; x < m_width; ++x) {
      unsigned a = alpha[x];
      if (a == 255) continue;
      for (int i = x * m_components; i < (x + 1) * m_components; ++i)
        row[i] = static_cast<Byte>(Div255(row[i] * a + (255 - a) * 255));
    }
  };
  for (int y = 0; y < m_height; ++y)
    if (m_painted[y]) lay(m_data + y * m_stride, m_alpha + y * size_t(m_width));
  lay(m_blankRow, m_blankAlpha);
  for (Byte** plane : {&m_alpha, &m_shape, &m_blankAlpha, &m_blankShape}) {
    free(*plane);
    *plane = nullptr;
  }
  m_kind.opaque = true;
}

void CTransparentSurface::Paint(int y, const SSpan& span, const SPixels& pixels, const SCompositing& compositing) {
  // What most of a page is made of: an opaque colour on paper.
  if (m_kind.opaque && !pixels.alpha && compositing.blendMode == 0 && compositing.alpha == 255 &&
      !compositing.softMask && !compositing.transfer) {
    Byte* row = GetPaintableRow(y) + span.x * m_components;
    if (span.mask)
      BlendRow(row, pixels.colors, pixels.solid, span.mask, span.length, m_components);
    else
      BlendRow(row, pixels.colors, pixels.solid, span.coverage, span.length, m_components);
    return;
  }
  for (int done = 0; done < span.length; done += kPiece) {
    SPixels piece = pixels;
    if (!pixels.solid) piece.colors += done * m_components;
    if (pixels.alpha) piece.alpha += done;
    if (pixels.shape) piece.shape += done;
    PaintPiece(span.x + done, y, std::min(kPiece, span.length - done), span.mask ? span.mask + done : nullptr,
               span.coverage, piece, compositing);
  }
}

// False when the piece is fully opaque and the weights were not made.
bool CTransparentSurface::MakeWeights(int x, int y, int length, const Byte* mask, unsigned coverage,
                                      const SPixels& pixels, const SCompositing& compositing, SWeights& weights) const {
  bool keepsShape = m_shape != nullptr;
  if (!mask && coverage == 255 && !pixels.alpha && compositing.alpha == 255 && !compositing.softMask) return false;

  auto start = [&](Byte* result, const Byte* own) {
    if (mask && own)
      MultiplyRows(result, mask, own, length);
    else if (mask)
      memcpy(result, mask, length);
    else if (own)
      MultiplyRows(result, own, coverage, length);
    else
      memset(result, static_cast<int>(coverage), length);
  };
  start(weights.alpha, pixels.alpha);
  MultiplyRow(weights.alpha, compositing.alpha, length);
  if (keepsShape) {
    start(weights.shape, pixels.shape ? pixels.shape : pixels.alpha);
    if (compositing.alphaIsShape) MultiplyRow(weights.shape, compositing.alpha, length);
  }
  if (compositing.softMask) {
    for (int i = 0; i < length;) {
      int n = length - i;
      Byte constant = 255;
      const Byte* values = compositing.softMask->GetValues(x + i, y, n, constant);
      auto apply = [&](Byte* result) {
        values ? MultiplyRow(result + i, values, n) : MultiplyRow(result + i, unsigned(constant), n);
      };
      apply(weights.alpha);
      if (keepsShape && compositing.alphaIsShape) apply(weights.shape);
      i += n;
    }
  }
  memset(weights.alpha + length, 0, kBlock);
  if (keepsShape) memset(weights.shape + length, 0, kBlock);
  return true;
}

void CTransparentSurface::PaintPiece(int x, int y, int length, const Byte* mask, unsigned coverage,
                                     const SPixels& pixels, const SCompositing& compositing) {
  Byte* row = GetPaintableRow(y) + x * m_components;
  const Byte* colors = pixels.colors;
  bool solid = pixels.solid;
  int bytes = (solid ? kBlock : length) * m_components;
  Byte mapped[kPiece * 4 + kRowPadding], blended[kPiece * 4 + kRowPadding];
  if (compositing.transfer) {
    // One table for each component; a gray follows the last one, that of black.
    const Byte* tables = compositing.transfer + (m_components == 1 ? 3 * 256 : 0);
    for (int i = 0; i < bytes; ++i) mapped[i] = tables[i % m_components * 256 + colors[i]];
    colors = mapped;
  }

  SWeights weights;
  bool partial = MakeWeights(x, y, length, mask, coverage, pixels, compositing, weights);
  if (m_kind.knockout && !m_kind.opaque) {
    if (!partial) {
      memset(weights.alpha, 255, length);
      memset(weights.shape, 255, length);
    }
    return KnockOut(x, y, length, weights, colors, solid, compositing.blendMode);
  }

  Byte* alpha = m_alpha ? m_alpha + y * size_t(m_width) + x : nullptr;
  if (compositing.blendMode != 0) {
    // Where the group stands on a backdrop, that counts as covered too.
    Byte united[kPiece + kRowPadding];
    const Byte* covered = alpha;
    const Byte* below = m_backdrop ? GetBackdropAlpha(y) : nullptr;
    if (m_backdrop && !below) covered = nullptr;
    if (covered && below) {
      for (int i = 0; i < length; ++i)
        united[i] = static_cast<Byte>(alpha[i] + below[x + i] - Multiply(alpha[i], below[x + i]));
      covered = united;
    }
    BlendModeRow(compositing.blendMode, row, covered, colors, solid, blended, length, m_components);
    colors = blended;
    solid = false;
  }

  if (!partial) {
    BlendRow(row, colors, solid, 255u, length, m_components);
    if (alpha) memset(alpha, 255, length);
  } else if (!alpha) {
    BlendRow(row, colors, solid, weights.alpha, length, m_components);
  } else {
    Byte shares[kPiece + kRowPadding];
    if (m_backdrop) {
      // The colours are those of group and backdrop together, and so is the alpha that the share refers to.
      const Byte* below = GetBackdropAlpha(y);
      for (int i = 0; i < length; ++i) {
        unsigned a = weights.alpha[i], group = alpha[i] + a - Multiply(alpha[i], a);
        unsigned b = below ? below[x + i] : 255, all = b + group - Multiply(b, group);
        alpha[i] = static_cast<Byte>(group);
        shares[i] = static_cast<Byte>(all ? a * 255 / all : 0);
      }
    } else {
      CoverRow(alpha, weights.alpha, shares, length);
    }
    memset(shares + length, 0, kBlock);
    BlendRow(row, colors, solid, shares, length, m_components);
  }
  if (m_shape) {
    Byte* shape = m_shape + y * size_t(m_width) + x;
    for (int i = 0; i < length; ++i) {
      unsigned f = partial ? weights.shape[i] : 255;
      shape[i] = static_cast<Byte>(shape[i] + f - Multiply(shape[i], f));
    }
  }
}

// Elements of a knockout group are laid on the group's backdrop, not on each other: within its shape an element
// replaces what is there.
void CTransparentSurface::KnockOut(int x, int y, int length, const SWeights& weights, const Byte* colors, bool solid,
                                   int blendMode) {
  Byte* row = m_data + y * m_stride + x * m_components;
  Byte* alpha = m_alpha + y * size_t(m_width) + x;
  Byte* shape = m_shape + y * size_t(m_width) + x;
  const Byte* below = m_backdrop ? GetBackdropRow(y) + x * m_components : nullptr;
  const Byte* belowAlpha = m_backdrop ? GetBackdropAlpha(y) : nullptr;
  Byte blended[kPiece * 4 + kRowPadding];
  if (below && blendMode != 0) {
    BlendModeRow(blendMode, below, belowAlpha ? belowAlpha + x : nullptr, colors, solid, blended, length, m_components);
    colors = blended;
    solid = false;
  }
  for (int i = 0; i < length; ++i) {
    unsigned a = weights.alpha[i], f = std::max<unsigned>(weights.shape[i], a), old = alpha[i];
    if (f == 0) continue;
    unsigned b = below ? (belowAlpha ? belowAlpha[x + i] : 255) : 0;
    unsigned group = std::min((255 - f) * old / 255 + a, 255u);
    unsigned all = b + group - Multiply(b, group), oldAll = b + old - Multiply(b, old);
    alpha[i] = static_cast<Byte>(group);
    shape[i] = static_cast<Byte>(shape[i] + f - Multiply(shape[i], f));
    if (all == 0) continue;
    unsigned fromSource = a * 255 / all, fromOld = (255 - f) * oldAll / all, fromBelow = (f - a) * b / all;
    const Byte* source = colors + (solid ? 0 : i * m_components);
    Byte* pixel = row + i * m_components;
    for (int c = 0; c < m_components; ++c) {
      unsigned sum =
          source[c] * fromSource + pixel[c] * fromOld + (below ? below[i * m_components + c] * fromBelow : 0);
      pixel[c] = static_cast<Byte>(Div255(std::min(sum, 65025u)));
    }
  }
}

}  // namespace REN

// The rows of a transparent surface, and the backdrop that it may stand on.
#include "render/raster/transparent_surface.h"

#include <algorithm>
#include <cstring>
#include <vector>

#include "bse/work_limit.h"

namespace REN {
namespace {

// C = C + (C - C0) (b / g - b), with the backdrop's colour C0 and alpha b and the group's alpha g.
template <int N>
inline void UnmixBlock(Byte* __restrict colors, const Byte* alpha, const Byte* below, const Byte* belowAlpha,
                       int count) {
  for (int x = 0; x < count; ++x) {
    // The alphas are bytes, so b / g - b becomes b (1 / g - 1 / 255): b = 255 and g = 51 give 5 -
    // 1 = 4. The lower bound of 1 avoids a division by zero where the group painted nothing.
    const float factor = float(belowAlpha[x]) * (1 / float(std::max<int>(alpha[x], 1)) - 1 / 255.0f);
    for (int c = 0; c < N; ++c) {
      // With factor 4, a colour of 120 over 100 becomes 200. Colours were rounded when they were
      // mixed, and the factor magnifies that error, so the result has to be clamped.
      const float color = colors[x * N + c], unmixed = color + (color - below[x * N + c]) * factor;
      colors[x * N + c] = static_cast<Byte>(std::clamp(static_cast<int>(unmixed + 0.5f), 0, 255));
    }
  }
}

REN_VECTORIZED void UnmixRow(Byte* colors, const Byte* alpha, const Byte* below, const Byte* belowAlpha, int count,
                             int components) {
  // Alpha is read in whole steps, also past count. For a surface's row that stays within the alpha
  // part, which has up to two blocks from the last full one on.
  constexpr int Step = 2 * BlockPixels;
  for (int x = 0; x < count; x += Step) {
    // Where nothing was painted or nothing shines through, the colours are right as they are.
    Byte translucent = 0;
    // Adding 1 turns 255 into 0 and 0 into 1, and the mask clears both; an alpha of 128 leaves
    // 128. So the result is zero only if every alpha in the step is 0 or 255.
    for (int i = 0; i < Step; ++i) translucent |= static_cast<Byte>(alpha[x + i] + 1) & 0xFE;
    if (!translucent) continue;
    WithComponents(components, [&](auto n) {
      UnmixBlock<n>(colors + x * n, alpha + x, below + x * n, belowAlpha + x, std::min(Step, count - x));
    });
  }
}

}  // namespace

// On an empty size, an unusable colour space or failed memory it returns before the size is set,
// which HasPixels reveals. A row holds the colours, then the alpha, then the shape, each in a part
// of its own.
CTransparentSurface::CTransparentSurface(CColorTransformCache* cache, const SGroupKind& kind,
                                         DOC::IColorSpace* colorSpace, int width, int height)
    : ISurface(cache, colorSpace), m_kind(kind) {
  m_kind.keepsShape |= kind.knockout;
  const int components = GetSurfaceComponents(colorSpace);
  if (width <= 0 || height <= 0 || components == 0) return;

  // Each part of a row has a block to spare, so a block that begins at any pixel stays within its part.
  const int64_t pixels = (int64_t(width) / BlockPixels + 2) * BlockPixels;
  const bool hasAlpha = !m_kind.opaque, hasShape = hasAlpha && m_kind.keepsShape;
  // The flags count as 0 or 1 byte per pixel, so RGB with alpha and shape takes 5. The additional
  // row is the blank one, which stands for all unpainted rows. The memory arrives with any
  // contents, so BeginRow has to set every row that it hands out.
  if (!Allocate(pixels * (components + hasAlpha + hasShape), int64_t(height) + 1, CPixelMemory::EContents::Anything))
    return;
  m_width = width;
  m_height = height;
  m_components = components;
  // Offset 0 means that there is no such part, as the colours begin there.
  m_alphaOffset = hasAlpha ? pixels * components : 0;
  m_shapeOffset = hasShape ? m_alphaOffset + pixels : 0;
  memset(m_data, m_kind.opaque ? 255 : 0, m_stride);
  ForgetRows();
}

CTransparentSurface::~CTransparentSurface() = default;

// Drops all that was painted: every row points to the blank one again, and memory is handed out
// from the start.
void CTransparentSurface::ForgetRows() {
  m_rows.assign(m_height, m_data);
  m_paintedRows = 0;
}

// Rows get memory in the order in which they are first painted, not by y: if row 20 is painted
// first, it lies right behind the blank row. The memory suffices because GetPaintableRow calls
// this only while y still points to the blank row.
Byte* CTransparentSurface::BeginRow(int y) {
  BSE::CWorkLimit::Spend(m_width);
  Byte* row = m_data + ++m_paintedRows * m_stride;
  if (m_isFilled)
    memcpy(row, m_data, m_stride);
  else
    memset(row, m_data[0], m_stride);
  // Comes after the blank row's copy and replaces only the colours; alpha and shape keep the blank
  // values, since the backdrop is not the group's own paint.
  if (m_backdrop) memcpy(row, GetBackdropColors(0, y), size_t(m_width) * m_components);
  return m_rows[y] = row;
}

void CTransparentSurface::Fill(const SColor& color, bool covered) {
  if (!HasPixels()) return;
  MixRow(m_data, SSolidBlock(color.value, m_components).bytes, true, 255u, m_width, m_components);
  // Runs to the end of the stride, so the shape is set along with the alpha.
  if (HasAlpha()) memset(m_data + m_alphaOffset, covered ? 255 : 0, m_stride - m_alphaOffset);
  m_isFilled = true;
  ForgetRows();
}

void CTransparentSurface::CompositeOnWhite() {
  if (!HasAlpha()) return;
  std::vector<Byte> onWhite(m_stride + RowPadding);
  // Walks the memory rather than y, with the blank row at index 0 included, so a row that many y
  // share is converted once.
  for (size_t i = 0; i <= m_paintedRows; ++i) {
    Byte* row = m_data + i * m_stride;
    LayOnWhite(row, row + m_alphaOffset, onWhite.data(), m_width, m_components);
    memcpy(row, onWhite.data(), m_alphaOffset);
  }
  m_alphaOffset = m_shapeOffset = 0;
  m_kind.opaque = true;
}

const Byte* CTransparentSurface::GetShownColors(int x, int y) const {
  return m_backdrop && IsBlankRow(y) ? GetBackdropColors(x, y) : GetRow(y) + x * m_components;
}

// Null stands for opaque, and a group on an opaque backdrop is opaque too. Otherwise the backdrops
// below are asked in turn, and one of them may already have filled the buffer, so uniting has to
// work in place. Alphas of 128 and 128 unite to 192.
const Byte* CTransparentSurface::GetShownAlpha(int x, int y, int count, Byte* buffer) const {
  if (!HasAlpha()) return nullptr;
  const Byte* own = GetAlphaRow(y) + x;
  if (!m_backdrop) return own;
  const Byte* below = GetBackdropAlpha(x, y, count, buffer);
  if (!below) return nullptr;
  UniteRows(buffer, below, own, count);
  return buffer;
}

const Byte* CTransparentSurface::GetBackdropColors(int x, int y) const {
  return m_backdrop->GetShownColors(x + m_backdropX, y + m_backdropY);
}

const Byte* CTransparentSurface::GetBackdropAlpha(int x, int y, int count, Byte* buffer) const {
  return m_backdrop->GetShownAlpha(x + m_backdropX, y + m_backdropY, count, buffer);
}

void CTransparentSurface::SetBackdrop(CTransparentSurface* below, int x, int y) {
  if (!HasPixels() || !below || below->m_components != m_components) return;
  // The offsets add up: a group at (5, 2) on a knockout group that stands at (10, 3) of its
  // backdrop gets (15, 5) there.
  if (below->m_kind.knockout) return StandOn(below->m_backdrop, x + below->m_backdropX, y + below->m_backdropY);
  StandOn(below, x, y);
}

void CTransparentSurface::StandOn(CTransparentSurface* below, int x, int y) {
  if (!below) return;
  // Rows painted earlier began without this backdrop's colours, so they are dropped; set the
  // backdrop before painting.
  ForgetRows();
  if (x >= 0 && y >= 0 && x <= below->m_width - m_width && y <= below->m_height - m_height) {
    m_backdrop = below;
    m_backdropX = x;
    m_backdropY = y;
    return;
  }
  // A group that reaches over the border gets a backdrop of its own size.
  auto copy =
      BSE::MakeObject<CTransparentSurface>(GetColorTransformCache(), SGroupKind(), GetColorSpace(), m_width, m_height);
  if (!copy->HasPixels()) return;
  copy->CopyFrom(*below, x, y);
  // The copy has the group's own size, so this call passes the test above and goes no deeper.
  // Where the copy got no pixels its alpha stays 0.
  StandOn(copy, 0, 0);
}

// What the source shows from (x, y) on, as far as it has pixels there.
void CTransparentSurface::CopyFrom(const CTransparentSurface& source, int x, int y) {
  if (x <= -m_width || y <= -m_height || x >= source.m_width || y >= source.m_height) return;
  // For a width of 101 on both sides, x = 90 gives left 0 and count 11, while x = -5 gives left 5
  // and count 96.
  const int left = std::max(-x, 0), count = std::min(m_width, source.m_width - x) - left;
  std::vector<Byte> buffer(count + RowPadding);
  for (int row = std::max(-y, 0); row < std::min(m_height, source.m_height - y); ++row) {
    memcpy(GetPaintableRow(row) + left * m_components, source.GetShownColors(left + x, row + y), count * m_components);
    if (const Byte* alpha = source.GetShownAlpha(left + x, row + y, count, buffer.data()))
      memcpy(GetPaintableAlpha(row) + left, alpha, count);
    else
      memset(GetPaintableAlpha(row) + left, 255, count);
  }
}

void CTransparentSurface::RemoveBackdrop() {
  if (!m_backdrop) return;
  std::vector<Byte> buffer(m_width + RowPadding), opaque(m_width, 255);
  for (int y = 0; HasAlpha() && y < m_height; ++y) {
    // The blank row has taken no colours from the backdrop, so there is nothing to remove.
    if (IsBlankRow(y)) continue;
    const Byte* belowAlpha = GetBackdropAlpha(0, y, m_width, buffer.data());
    UnmixRow(m_rows[y], GetAlphaRow(y), GetBackdropColors(0, y), belowAlpha ? belowAlpha : opaque.data(), m_width,
             m_components);
  }
  // Only now, as the loop still reads the backdrop's colours and alpha.
  m_backdrop = nullptr;
}

}  // namespace REN

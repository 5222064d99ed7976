/*
 * Turns spans of device pixels into colours and alpha read from a raster, which may repeat as the
 * cell of a pattern. Generate locates the span, samples the colour and alpha planes set up by the
 * constructor, and returns pointers into its own buffers or straight into the raster. Under an
 * upright map the columns are kept from row to row and a repeated raster row is not sampled again;
 * under a slanted one each pixel is located anew. The results of one call are therefore to be used
 * before the next.
 */
#include "render/paint/image_span_generator.h"

#include <algorithm>
#include <cmath>

#include "render/raster/color_transform.h"

namespace REN {
namespace {

constexpr int BatchPixels = 256;  // pixels located at a time

// Coordinates of a batch of pixels along one axis.
struct SCoordinates {
  void Walk(double start, double step, int first, int count) {
    // Multiplies instead of adding up steps, so a column gets the same coordinate in whichever
    // span or batch it is located.
    for (int i = 0; i < count; ++i) values[i] = start + (first + i) * step;
  }

  // Brings them into the first cell of a pattern; the gap behind the cell is outside.
  void Wrap(double step, double cellSize, int count, Byte* __restrict inside) {
    // With step 10 and cell size 8, 23 becomes 3 and -4 becomes 6, both inside, while 29 becomes 9
    // and falls into the gap. A step that is not positive leaves the values unrepeated.
    const double cells = step > 0 ? 1 / step : 0;
    for (int i = 0; i < count; ++i) {
      values[i] -= std::floor(values[i] * cells) * step;
      inside[i] = values[i] <= cellSize ? 255 : 0;
    }
  }

  void Limit(int size, int count, Byte* __restrict inside) const {
    // Only clears entries, so what Wrap found to be in a gap stays outside.
    for (int i = 0; i < count; ++i) inside[i] &= ((values[i] >= 0) & (values[i] < size)) ? 255 : 0;
  }

  double values[BatchPixels];
};

void Transform(const BSE::CTransformMatrix matrix, SCoordinates& u, SCoordinates& v, int count) {
  for (int i = 0; i < count; ++i) {
    const BSE::CPoint point = matrix.Transform(u.values[i], v.values[i]);
    u.values[i] = point.x;
    v.values[i] = point.y;
  }
}

bool IsUpright(const BSE::CTransformMatrix& matrix) { return matrix.b == 0 && matrix.c == 0; }

}  // namespace

// The marks must start at 255, because later steps may only clear them or leave them alone. The
// padding is 255 as well, so a search for gaps finds none there.
void CImageSpanGenerator::SPositions::Reset(int count) {
  values.resize(count);
  inside.assign(count + RowPadding, 255);
}

CImageSpanGenerator::CImageSpanGenerator(const ISurface* target, const ISurface* source,
                                         const BSE::CTransformMatrix& map, unsigned mode)
    : m_source(const_cast<ISurface*>(source)),
      m_mode(mode),
      m_map(map),
      m_isUpright(IsUpright(map)),
      m_filter(*source, map, mode) {
  if (!source->HasPixels()) return;
  const bool isMask = !target || !source->GetColorSpace();
  if (!isMask) PrepareColors(*target);
  // A mask without alpha gives its single component as alpha: the second argument is then false
  // and the plane takes the ordinary rows.
  if (source->HasAlpha() || (isMask && source->GetComponentCount() == 1))
    m_alphaPlane.emplace(*source, source->HasAlpha());
}

CImageSpanGenerator::CImageSpanGenerator(const ISurface* target, const ISurface* source, const CSpanInterpolator& map,
                                         unsigned mode)
    : CImageSpanGenerator(target, source, map.GetMatrix(), mode) {}

CImageSpanGenerator::CImageSpanGenerator(const ISurface* target, const ISurface* source, const SPatternMap& map,
                                         unsigned mode)
    : CImageSpanGenerator(target, source, BSE::CTransformMatrix(map.toCell).Append(map.toPixels), mode) {
  m_pattern = map;
  // Each matrix is tested by itself, since two turns can cancel out in the product while the
  // wrapping between them still happens along slanted axes.
  m_isUpright = IsUpright(map.toCell) && IsUpright(map.toPixels);
}

// Colours are converted where there are fewer of them: those of an enlarged raster before they are sampled. Filters
// know only pixels of 1, 3 and 4 components, so all others are converted first too.
void CImageSpanGenerator::PrepareColors(const ISurface& target) {
  CColorTransform& transform = GetTransformTo(target, m_source->GetColorSpace(), m_source->IsAdditive());
  const int width = m_source->GetWidth(), height = m_source->GetHeight(), components = m_source->GetComponentCount();
  // The determinant is the raster's area per device pixel. An image of 100 by 100 drawn at four
  // times its size has 0.0625, so 10000 conversions do in place of up to 160000.
  const bool isEnlarged = std::fabs(m_map.GetDeterminant()) < 0.9 &&
                          double(width) * height < double(target.GetWidth()) * target.GetHeight();
  if (transform.IsIdentity() || components == 1 || ((components == 3 || components == 4) && !isEnlarged)) {
    m_colorPlane.emplace(*m_source, false);
    // Only the pointer is kept, so the transform must outlive the generator.
    if (!transform.IsIdentity()) m_transform = &transform;
    return;
  }
  m_converted = new CSurface(nullptr, nullptr, width, height, target.GetComponentCount());
  // The colour plane then stays empty, and Generate gives no colours to paint.
  if (!m_converted->HasPixels()) return;
  for (int y = 0; y < height; ++y) transform.Convert(m_source->GetRow(y), m_converted->GetRow(y), width);
  m_colorPlane.emplace(*m_converted, false);
}

bool CImageSpanGenerator::CanMiss() const {
  return m_mode & ImageNoClamp && m_filter.GetKind() == CImageFilter::EKind::Nearest;
}

// Both must have been reset to the count.
REN_VECTORIZED void CImageSpanGenerator::LocatePixels(int x, int y, int count, SPositions& columns,
                                                      SPositions& rows) const {
  const BSE::CTransformMatrix& map = m_pattern ? m_pattern->toCell : m_map;
  const BSE::CPoint start = map.Transform(0, y);
  SCoordinates u, v;
  // Batches let the coordinates live in fixed arrays: 600 pixels are done as 256, 256 and 88.
  for (int at = 0; at < count; at += BatchPixels) {
    const int n = std::min(BatchPixels, count - at);
    u.Walk(start.x, map.a, x + at, n);
    v.Walk(start.y, map.b, x + at, n);
    if (m_pattern) {
      u.Wrap(m_pattern->xStep, m_pattern->width, n, &columns.inside[at]);
      // Wrapping is done in the space of the cell, where the steps are measured, and only then are
      // the coordinates taken to raster pixels.
      v.Wrap(m_pattern->yStep, m_pattern->height, n, &rows.inside[at]);
      Transform(m_pattern->toPixels, u, v, n);
    }
    // Has to come before Locate, which moves outside positions onto the edge and so hides that
    // they missed.
    if (CanMiss()) {
      u.Limit(m_source->GetWidth(), n, &columns.inside[at]);
      v.Limit(m_source->GetHeight(), n, &rows.inside[at]);
    }
    m_filter.Locate(u.values, n, m_source->GetWidth(), &columns.values[at]);
    m_filter.Locate(v.values, n, m_source->GetHeight(), &rows.values[at]);
  }
}

// Makes m_columns reach over a span. It grows by steps, so that slanted outlines do not ask for more in every row.
void CImageSpanGenerator::LocateColumns(int x, int length) {
  const int known = static_cast<int>(m_columns.values.size());
  if (x >= m_firstColumn && x + length <= m_firstColumn + known) return;
  int first = x, last = x + length;
  if (known > 0) {
    // If 100 to 300 is known and a span of 50 pixels at 90 is asked for, the new range runs from
    // 90 - 256 = -166 to 300. The first request gets no margin.
    first = first < m_firstColumn ? first - BatchPixels : m_firstColumn;
    last = last > m_firstColumn + known ? last + BatchPixels : m_firstColumn + known;
  }
  m_firstColumn = first;
  m_columns.Reset(last - first);
  m_rows.Reset(last - first);
  // Any row will do under an upright map, as the columns do not depend on it. The rows found here
  // are discarded.
  LocatePixels(first, 0, last - first, m_columns, m_rows);
  m_hasGaps = std::ranges::find(m_columns.inside, 0) != m_columns.inside.end();
}

// False when the row misses the raster.
bool CImageSpanGenerator::LocateUpright(int x, int y, int length, SLocated& span) {
  // Must come before the row is located, because it may use m_rows as scratch space. The row's own
  // column goes to m_anyColumn, so that the known columns are not overwritten.
  LocateColumns(x, length);
  m_rows.Reset(1);
  m_anyColumn.Reset(1);
  LocatePixels(x, y, 1, m_anyColumn, m_rows);
  const int at = x - m_firstColumn;
  span = {&m_columns.values[at], nullptr, m_rows.values[0], m_hasGaps ? &m_columns.inside[at] : nullptr, length};
  return m_rows.inside[0];
}

void CImageSpanGenerator::LocateSlanted(int x, int y, int length, SLocated& span) {
  m_columns.Reset(length);
  m_rows.Reset(length);
  LocatePixels(x, y, length, m_columns, m_rows);
  span = {m_columns.values.data(), m_rows.values.data(), 0, nullptr, length};
  if (!m_pattern && !CanMiss()) return;
  // A pixel counts only if it lies inside along both axes, so the two marks are combined into one.
  MultiplyRows(m_columns.inside.data(), m_columns.inside.data(), m_rows.inside.data(), length);
  span.inside = m_columns.inside.data();
}

const Byte* CImageSpanGenerator::Sample(const SPlane& plane, const SLocated& span, Byte* buffer) {
  if (span.rows) {
    m_filter.SamplePoints(plane, span.columns, span.rows, span.length, buffer);
    return buffer;
  }
  // A raster of the device's size needs no sampling.
  constexpr int bits = CImageFilter::FractionBits;
  // The raster's own row can be returned if the scale drifts by less than a pixel over the span
  // and its ends lie length - 1 apart. Ten pixels from column 7 to 16 pass; from 7 to 14, where
  // positions repeat at the edge, they do not. A pattern is left out because its columns may wrap.
  if (!m_pattern && m_filter.GetKind() == CImageFilter::EKind::Nearest && std::fabs(m_map.a - 1) * span.length < 1 &&
      (span.columns[span.length - 1] - span.columns[0]) >> bits == span.length - 1)
    return plane.rows[span.row >> bits] + (span.columns[0] >> bits) * plane.pixelSize;
  m_filter.SampleRow(plane, span.columns, span.row, span.length, buffer);
  return buffer;
}

const Byte* CImageSpanGenerator::SampleColors(const SLocated& span) {
  const Byte* samples = Sample(*m_colorPlane, span, m_samples);
  if (!m_transform) return samples;
  m_transform->Convert(samples, m_colors, span.length);
  return m_colors;
}

const Byte* CImageSpanGenerator::SampleAlpha(const SLocated& span) {
  // Without alpha the marks themselves serve as alpha, and null stands for a span that is opaque
  // throughout.
  if (!m_alphaPlane) return span.inside;
  const Byte* alpha = Sample(*m_alphaPlane, span, m_alpha);
  if (!span.inside) return alpha;
  // Sample may have returned a row of the raster, which must not be changed, so the product goes
  // to m_alpha.
  MultiplyRows(m_alpha, alpha, span.inside, span.length);
  return m_alpha;
}

bool CImageSpanGenerator::Generate(int x, int y, int length, SPixels& pixels) {
  if (!m_colorPlane && !m_alphaPlane) return false;
  SLocated span;
  if (!m_isUpright)
    LocateSlanted(x, y, length, span);
  else if (!LocateUpright(x, y, length, span))
    return false;
  const SSpanKey key{x, length, span.row};
  // When enlarging four times with the nearest pixel, the device rows that fall into raster row 2
  // all have position 512 and share one sampling. Slanted spans have 0 as their row whatever y is,
  // so their keys cannot tell them apart and they are sampled each time.
  if (!m_isUpright || m_lastSpan != key) {
    m_lastPixels = {.colors = m_colorPlane ? SampleColors(span) : nullptr, .alpha = SampleAlpha(span)};
    m_lastSpan = key;
  }
  pixels = m_lastPixels;
  return true;
}

}  // namespace REN

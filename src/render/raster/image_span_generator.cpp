/*
 * Produces the colours and coverage of device spans from source rasters. For images and pattern
 * cells, LocateSpan maps a span to source columns and rows, Sample reads colours or alpha with the
 * filter chosen at construction, and the colour transform converts the colours. On upright maps
 * the columns are kept between calls, and a repeated source row returns the last result. Groups
 * are copied at a whole pixel offset without any filter. Results point into the generator's
 * buffers or the source rows, so they hold only until the next call.
 */
#include "render/raster/image_span_generator.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "render/raster/color_transform.h"

namespace REN {
namespace {

using Byte = unsigned char;

const Byte* ColorRow(const ISurface& surface, int y) { return surface.GetRow(y); }
const Byte* AlphaRow(const ISurface& surface, int y) { return surface.GetAlphaRow(y); }

// M = scale or source matrix after the inverse of the device matrix, at pixel centres. A matrix without inverse shows
// the first pixel everywhere.
BSE::CTransformMatrix FromDevice(const BSE::CTransformMatrix& source, BSE::CTransformMatrix device) {
  if (!device.Invert()) return {0, 0, 0, 0, 0, 0};
  // The shift to the pixel centre comes first. With 4 source pixels across 8 device pixels, device
  // column 3 maps to 3.5 / 8 * 4 = 1.75, which is in source column 1.
  BSE::CTransformMatrix matrix(1, 0, 0, 1, 0.5, 0.5);
  return matrix.Append(device).Append(source);
}

}  // namespace

CSpanInterpolator::CSpanInterpolator(const ISurface& source, const BSE::CTransformMatrix& image)
    : m_matrix(FromDevice({double(source.GetWidth()), 0, 0, double(source.GetHeight()), 0, 0}, image)) {}

CSpanInterpolator::CSpanInterpolator(const BSE::CTransformMatrix& source, const BSE::CTransformMatrix& device)
    : m_matrix(FromDevice(source, device)) {}

// The steps lose their sign because MapPoint repeats the cell only for steps above zero, and the
// grid of cells is the same in both directions.
SPatternMap::SPatternMap(const BSE::CTransformMatrix& pattern, const BSE::CTransformMatrix& device,
                         const BSE::CRect& cell, double xStep, double yStep)
    : toCell(FromDevice({1, 0, 0, 1, -cell.x1, -cell.y1}, device)),
      toPixels(pattern),
      xStep(std::fabs(xStep)),
      yStep(std::fabs(yStep)),
      width(cell.GetWidth()),
      height(cell.GetHeight()) {
  // toCell measures from the cell's corner, so the corner has to be added back before the pattern
  // matrix applies.
  toPixels.Concat({1, 0, 0, 1, cell.x1, cell.y1});
}

// Common part of both public constructors, which set the map afterwards; `scale` serves only to
// choose the filter. The source must not be null.
CImageSpanGenerator::CImageSpanGenerator(const ISurface* target, const ISurface* source,
                                         const BSE::CTransformMatrix& scale, unsigned mode)
    : m_source(const_cast<ISurface*>(source)), m_clamp(!(mode & ImageNoClamp)), m_ready(mode & ImageReady) {
  // Without a target or a source colour space m_transform stays null, and Generate then gives
  // coverage but no colours.
  if (target && source->GetColorSpace()) {
    m_transform = target->GetColorTransformCache()->GetTransform(source->GetColorSpace(), target->GetColorSpace(),
                                                                 source->IsAdditive());
    m_targetComponents = target->GetComponentCount();
  }
  ChooseFilter(scale, mode);
  if (source->GetComponentCount() > 4)
    m_wideSamples.resize(size_t(MaxLength) * source->GetComponentCount() + kRowPadding);
}

CImageSpanGenerator::CImageSpanGenerator(const ISurface* target, const ISurface* source, const CSpanInterpolator& map,
                                         unsigned mode)
    : CImageSpanGenerator(target, source, map.GetMatrix(), mode) {
  m_map = map.GetMatrix();
  // With b and c zero, the source column depends on x alone and the source row on y alone, which
  // is what allows columns to be kept from row to row.
  m_upright = m_map.b == 0 && m_map.c == 0;
}

// The filter depends on the whole way from device to raster, so both matrices are combined for it.
// m_map stops at the cell, because the repetition has to be taken out there.
CImageSpanGenerator::CImageSpanGenerator(const ISurface* target, const ISurface* source, const SPatternMap& map,
                                         unsigned mode)
    : CImageSpanGenerator(target, source, BSE::CTransformMatrix(map.toCell).Append(map.toPixels), mode) {
  m_map = map.toCell;
  m_isPattern = true;
  m_toPixels = map.toPixels;
  m_xStep = map.xStep;
  m_yStep = map.yStep;
  m_cellWidth = map.width;
  m_cellHeight = map.height;
  m_upright = m_map.b == 0 && m_map.c == 0 && m_toPixels.b == 0 && m_toPixels.c == 0;
}

void CImageSpanGenerator::ChooseFilter(const BSE::CTransformMatrix& map, unsigned mode) {
  // Source pixels for each device pixel.
  double sx = std::max(std::fabs(map.a), std::fabs(map.c)), sy = std::max(std::fabs(map.b), std::fabs(map.d));
  bool hasAlpha = m_source->GetAlphaRow(0) != nullptr;
  // Tolerates a rounding difference over the whole raster: for size 100, a scale of 0.996 still
  // covers (100.1 rounds down to 100), but 0.99 does not (99.5 rounds down to 99).
  auto covers = [](double scale, int size) { return std::floor(size * scale + 0.5) >= size; };
  bool reduces =
      map.IsAxisAligned() ? covers(sx, m_source->GetWidth()) && covers(sy, m_source->GetHeight()) : sx >= 2 || sy >= 2;
  // Without ImageInterpolate, smoothing needs more than half a source pixel for each device pixel
  // on both axes: at 0.4 a source pixel is 2.5 device pixels wide and is not smoothed here. A
  // source with alpha keeps the nearest pixel.
  if (!reduces && (mode & ImageInterpolate || (sx > 0.5 && sy > 0.5))) {
    if (!hasAlpha) m_filter = EFilter::Bilinear;
    return;
  }
  if (!(mode & ImageReduce) || (sx < 1 && sy < 1)) return;
  if (hasAlpha && !(sx >= 2 && sy >= 2)) return;
  m_filter = EFilter::Window;
  auto setWeights = [&](double scale, int& radius, int* weights) {
    // The limit of 7 matches the weight arrays, which hold 2 * 7 + 1 = 15 entries. A scale of 3
    // gives radius 2 with either filter: 2 + 0.5 for the Gaussian one, 1.5 + 0.5 for the box.
    radius = static_cast<int>(std::min((mode & ImageBox ? 0.5 * scale : scale * 2 / 3) + 0.5, 7.0));
    // The integer division makes half 0 for radius 0 and 1, where a fixed c avoids dividing by
    // zero. Radius 2 gives half = 1 and c = -0.5, so the Gaussian weights are 34, 155, 256, 155,
    // 34 and their sum is 634.
    double half = radius / 2, c = half < 0.5 ? -2.0 : -1 / (2 * half * half);
    int sum = 0;
    for (int i = -radius; i <= radius; ++i)
      sum += weights[radius + i] = mode & ImageBox ? 1 : static_cast<int>(256 * std::exp(c * i * i));
    return sum;
  };
  // The products of the weights add up to the product of both sums, so one division for each
  // component is enough. At radius 7 a Gaussian sum is about 1900, and 255 * 1900 * 1900 still
  // fits an int.
  m_divisor = setWeights(sx, m_radiusX, m_weightsX) * setWeights(sy, m_radiusY, m_weightsY);
}

// The pixel at a position along one axis. Bilinear positions lie between the centres of two pixels.
CImageSpanGenerator::SPosition CImageSpanGenerator::Locate(double position, int size, bool& outside) const {
  // Written so that what is not a number fails too; larger values would not fit the conversion to
  // int below.
  if (!(position > -1e9 && position < 1e9)) position = 0;
  // The flag is set but never cleared here, so the calls for both axes can share it with
  // MapPoint's answer.
  if (!m_clamp && (position < 0 || position >= size)) outside = true;
  if (m_filter != EFilter::Bilinear) return {std::clamp(static_cast<int>(std::floor(position)), 0, size - 1), 0};
  // Going back half a pixel measures from pixel centres: 2.75 becomes 2.25, so index 2 and
  // fraction 64, a quarter of the way to pixel 3. At the far edge the clamp leaves the last pixel
  // with fraction 0.
  position = std::clamp(position - 0.5, 0.0, size - 1.0);
  int index = static_cast<int>(position);
  return {index, static_cast<int>((position - index) * 256)};
}

// Device to source position; false in the gap between the cells of a pattern.
bool CImageSpanGenerator::MapPoint(double x, double y, double& u, double& v) const {
  BSE::CPoint p = m_map.Transform(x, y);
  if (m_isPattern) {
    // Rounding down brings negative positions into the cell as well: with a step of 10, -3 becomes
    // -3 + 10 = 7. A step of 0 means no repetition along that axis.
    if (m_xStep > 0) p.x -= std::floor(p.x / m_xStep) * m_xStep;
    if (m_yStep > 0) p.y -= std::floor(p.y / m_yStep) * m_yStep;
    if (p.x > m_cellWidth || p.y > m_cellHeight) return false;
    p = m_toPixels.Transform(p);
  }
  u = p.x;
  v = p.y;
  return true;
}

void CImageSpanGenerator::ExtendColumns(int x, int length) {
  // In steps, so that slanted outlines do not ask for a little more in every row.
  int first = x & ~255, last = (x + length + 255) & ~255;
  // The new range is joined with the old one, including what lies between, so the table stays one
  // unbroken run: columns 0 to 255 and a request for 100 columns from 600 give 0 to 767.
  if (!m_columns.empty()) {
    first = std::min(first, m_firstColumn);
    last = std::max(last, m_firstColumn + static_cast<int>(m_columns.size()));
  }
  m_columns.resize(last - first);
  m_firstColumn = first;
  // All entries are made anew, since the old ones are at the wrong index once the first column has
  // moved.
  for (int i = first; i < last; ++i) {
    double u = 0, v = 0;
    // Which row does not matter on an upright map; in a pattern it must be one within the cell.
    double y = m_isPattern && m_map.d != 0 ? (m_cellHeight / 2 - m_map.f) / m_map.d : 0;
    bool outside = !MapPoint(i, y, u, v);
    SPosition position = Locate(u, m_source->GetWidth(), outside);
    // Locate clamps the index even for a position outside, so only the -1 tells such a column
    // apart.
    m_columns[i - first] = outside ? SPosition{-1, 0} : position;
  }
}

// Finds the source position of each pixel. False when the whole span lies outside.
bool CImageSpanGenerator::LocateSpan(int x, int y, int length) {
  m_anyOutside = false;
  if (m_upright) {
    if (m_columns.empty() || x < m_firstColumn || x + length > m_firstColumn + static_cast<int>(m_columns.size()))
      ExtendColumns(x, length);
    // Must come after ExtendColumns, which may move the table to other memory.
    m_spanColumns = m_columns.data() + (x - m_firstColumn);
    double u = 0, v = 0;
    // A column through the middle of the cell, so that only the row decides whether the point
    // falls into a gap.
    double column = m_isPattern && m_map.a != 0 ? (m_cellWidth / 2 - m_map.e) / m_map.a : 0;
    bool outside = !MapPoint(column, y, u, v);
    m_row = Locate(v, m_source->GetHeight(), outside);
    if (outside) return false;
    // Only these maps can have columns marked -1; a clamped image needs no search.
    if (!m_clamp || m_isPattern)
      for (int i = 0; i < length; ++i) m_anyOutside |= m_spanColumns[i].index < 0;
    return true;
  }
  m_points.resize(MaxLength);
  m_rows.resize(MaxLength);
  m_spanColumns = m_points.data();
  bool any = false;
  for (int i = 0; i < length; ++i) {
    double u = 0, v = 0;
    bool outside = !MapPoint(x + i, y, u, v);
    m_points[i] = Locate(u, m_source->GetWidth(), outside);
    m_rows[i] = Locate(v, m_source->GetHeight(), outside);
    // Only the column carries the mark. The row index stays clamped, so the samplers can use it as
    // it is.
    if (outside) m_points[i].index = -1;
    m_anyOutside |= outside;
    any |= !outside;
  }
  return any;
}

template <int N>
void CImageSpanGenerator::SampleRow(const SPlane& plane, int length, Byte* result) const {
  const SPosition* columns = m_spanColumns;
  const Byte* row = plane.row(*m_source, m_row.index);
  if (m_filter == EFilter::Nearest) {
    for (int i = 0; i < length; ++i, result += N) {
      // A column outside reads pixel 0 instead; Generate sets its alpha to 0 afterwards.
      const Byte* pixel = row + std::max(columns[i].index, 0) * N;
      for (int c = 0; c < N; ++c) result[c] = pixel[c];
    }
    return;
  }
  // In the last row, as in the last column below, the neighbour is the pixel itself, so nothing is
  // read beyond the raster.
  const Byte* next = plane.row(*m_source, std::min(m_row.index + 1, m_source->GetHeight() - 1));
  int down = m_row.fraction, last = m_source->GetWidth() - 1;
  for (int i = 0; i < length; ++i, result += N) {
    int column = std::max(columns[i].index, 0), right = columns[i].fraction;
    int a = column * N, b = std::min(column + 1, last) * N;
    for (int c = 0; c < N; ++c) {
      int upper = row[a + c] * (256 - right) + row[b + c] * right,
          lower = next[a + c] * (256 - right) + next[b + c] * right;
      // The weights of each axis add up to 256, together 65536, hence the shift by 16 with half of
      // that added to round. A value of 100 above and 200 below with down = 64 gives 125.
      result[c] = static_cast<Byte>((upper * (256 - down) + lower * down + 32768) >> 16);
    }
  }
}

// For maps that are not upright: each pixel has its own source row, with the same blend as in
// SampleRow.
template <int N>
void CImageSpanGenerator::SamplePoints(const SPlane& plane, int length, Byte* result) const {
  int lastColumn = m_source->GetWidth() - 1, lastRow = m_source->GetHeight() - 1;
  for (int i = 0; i < length; ++i, result += N) {
    int column = std::max(m_points[i].index, 0), line = m_rows[i].index;
    const Byte* row = plane.row(*m_source, line);
    if (m_filter == EFilter::Nearest) {
      for (int c = 0; c < N; ++c) result[c] = row[column * N + c];
      continue;
    }
    const Byte* next = plane.row(*m_source, std::min(line + 1, lastRow));
    int right = m_points[i].fraction, down = m_rows[i].fraction, a = column * N,
        b = std::min(column + 1, lastColumn) * N;
    for (int c = 0; c < N; ++c) {
      int upper = row[a + c] * (256 - right) + row[b + c] * right,
          lower = next[a + c] * (256 - right) + next[b + c] * right;
      result[c] = static_cast<Byte>((upper * (256 - down) + lower * down + 32768) >> 16);
    }
  }
}

void CImageSpanGenerator::SampleWindow(const SPlane& plane, int length, Byte* result) const {
  int width = m_source->GetWidth(), height = m_source->GetHeight(), n = plane.bytes;
  for (int i = 0; i < length; ++i) {
    int column = std::max(m_spanColumns[i].index, 0), line = m_upright ? m_row.index : m_rows[i].index;
    // Sample sends only planes of at most 32 bytes for each pixel here.
    int sums[32] = {};
    for (int dy = -m_radiusY; dy <= m_radiusY; ++dy) {
      // Repeating the edge pixels keeps the full set of weights in use, so m_divisor is right at
      // the borders too.
      const Byte* row = plane.row(*m_source, std::clamp(line + dy, 0, height - 1));
      int weightY = m_weightsY[m_radiusY + dy];
      for (int dx = -m_radiusX; dx <= m_radiusX; ++dx) {
        const Byte* pixel = row + std::clamp(column + dx, 0, width - 1) * n;
        int weight = weightY * m_weightsX[m_radiusX + dx];
        for (int c = 0; c < n; ++c) sums[c] += pixel[c] * weight;
      }
    }
    for (int c = 0; c < n; ++c) *result++ = static_cast<Byte>(sums[c] / m_divisor);
  }
}

void CImageSpanGenerator::Sample(const SPlane& plane, int length, Byte* result) const {
  auto sample = [&]<int N>() {
    m_upright ? SampleRow<N>(plane, length, result) : SamplePoints<N>(plane, length, result);
  };
  if (m_filter == EFilter::Window && plane.bytes <= 32) return SampleWindow(plane, length, result);
  switch (plane.bytes) {
    case 1:
      return sample.operator()<1>();
    case 3:
      return sample.operator()<3>();
    case 4:
      return sample.operator()<4>();
    default:  // two components, and colorant images: always the nearest pixel
      for (int i = 0; i < length; ++i) {
        int line = m_upright ? m_row.index : m_rows[i].index;
        memcpy(result + i * plane.bytes, plane.row(*m_source, line) + std::max(m_spanColumns[i].index, 0) * plane.bytes,
               plane.bytes);
      }
  }
}

// The length must not exceed MaxLength, for which the buffers are made. False means that the span
// has nothing to paint.
bool CImageSpanGenerator::Generate(int x, int y, int length, SPixels& pixels) {
  if (!m_source->HasPixels() || !LocateSpan(x, y, length)) return false;
  // An enlarged image shows one source row in several device rows, and the buffers still hold its
  // result. The fraction must match too, as the bilinear blend depends on it. Calls that return
  // false write none of these buffers, so the stored result outlasts them.
  if (m_upright && x == m_lastX && length == m_lastLength && m_row.index == m_lastRow.index &&
      m_row.fraction == m_lastRow.fraction) {
    pixels = m_last;
    return true;
  }
  pixels = {};
  bool hasAlpha = m_source->GetAlphaRow(0) != nullptr;
  int components = m_source->GetComponentCount();
  if (m_transform) {
    const Byte* samples = nullptr;
    // A raster in device size needs no sampling at all.
    if (m_upright && m_filter == EFilter::Nearest && !m_anyOutside &&
        m_spanColumns[length - 1].index - m_spanColumns[0].index == length - 1 &&
        (length == 1 || m_spanColumns[1].index == m_spanColumns[0].index + 1)) {
      samples = m_source->GetRow(m_row.index) + m_spanColumns[0].index * components;
    } else {
      Byte* buffer = m_wideSamples.empty() ? m_samples : m_wideSamples.data();
      Sample({ColorRow, components}, length, buffer);
      samples = buffer;
    }
    if (!m_transform->IsIdentity()) {
      m_transform->Convert(samples, m_colors, length);
      samples = m_colors;
    }
    pixels.colors = samples;
  }
  if (hasAlpha || !m_transform) {
    // m_alpha has one byte for each pixel, so a mask source without alpha must have a single
    // component.
    Sample({hasAlpha ? AlphaRow : ColorRow, hasAlpha ? 1 : components}, length, m_alpha);
    pixels.alpha = m_alpha;
  }
  if (m_anyOutside) {
    // Pixels outside were sampled from clamped positions, and alpha 0 hides them. Where no alpha
    // was read, the others count as opaque.
    if (!pixels.alpha) memset(m_alpha, 255, length);
    pixels.alpha = m_alpha;
    for (int i = 0; i < length; ++i)
      if (m_spanColumns[i].index < 0) m_alpha[i] = 0;
  }
  m_lastX = x;
  m_lastLength = length;
  m_lastRow = m_row;
  m_last = pixels;
  return true;
}

// Groups
// --------------------------------------------------------------------------------------------------------------------

CXObjectSpanGenerator::CXObjectSpanGenerator(const ISurface& target, const ISurface* bitmap, int x, int y)
    : m_bitmap(const_cast<ISurface*>(bitmap)),
      m_transform(target.GetColorTransformCache()->GetTransform(bitmap->GetColorSpace(), target.GetColorSpace(),
                                                                bitmap->IsAdditive())),
      m_x(x),
      m_y(y) {}

bool CXObjectSpanGenerator::Generate(int x, int y, int length, SPixels& pixels) {
  int row = y - m_y;
  if (row < 0 || row >= m_bitmap->GetHeight()) return false;
  int from = std::max(x, m_x), to = std::min(x + length, m_x + m_bitmap->GetWidth());
  if (from >= to) return false;
  bool whole = to - from == length;
  // For a group 5 pixels wide at m_x = 10, a span of 10 pixels from x = 8 gives offset 0, inside 5
  // and lead 2.
  int offset = from - m_x, inside = to - from, lead = from - x;

  int components = m_bitmap->GetComponentCount();
  const Byte* colors = m_bitmap->GetRow(row) + offset * components;
  pixels = {};
  // Only a span that lies wholly in the group can point into its row. A cut one goes to the
  // buffer, where the colours beside the group stay as they were and have alpha 0.
  if (whole && m_transform->IsIdentity()) {
    pixels.colors = colors;
  } else {
    Byte* result = m_colors + lead * m_transform->GetDestinationComponents();
    if (m_transform->IsIdentity())
      memcpy(result, colors, inside * components);
    else
      m_transform->Convert(colors, result, inside);
    pixels.colors = m_colors;
  }
  auto coverage = [&](const Byte* plane, Byte* buffer) -> const Byte* {
    // On a whole span a null plane stands for full coverage. A cut span needs real bytes in any
    // case: 0 beside the group and, without a plane, 255 within it.
    if (whole) return plane ? plane + offset : nullptr;
    memset(buffer, 0, length);
    if (plane)
      memcpy(buffer + lead, plane + offset, inside);
    else
      memset(buffer + lead, 255, inside);
    return buffer;
  };
  pixels.alpha = coverage(m_bitmap->GetAlphaRow(row), m_alpha);
  if (const Byte* shape = m_bitmap->GetShapeRow(row)) pixels.shape = coverage(shape, m_shape);
  return true;
}

}  // namespace REN

#include "render/raster/rasterizer.h"

#include <emmintrin.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstring>
#include <numeric>
#include <utility>

#include "bse/work_limit.h"
#include "render/path/curve.h"
#include "render/raster/clip_path.h"
#include "render/raster/composite.h"

namespace REN {
namespace {

constexpr int GroupCells = 8;         // cells for each bit
constexpr int BandCells = 16 * 1024;  // a band should stay in the first cache level or close to it
constexpr int FewestBandRows = 4;
constexpr size_t VerticesInPiece = 4096;
constexpr int ShortGap = 32;    // runs of even coverage up to this length become part of the mask around them
constexpr int NarrowRect = 64;  // up to this width a row of a rectangle is one span with a mask
constexpr int EdgeWork = 20, CellWork = 7;
constexpr double Far = 1e12;  // coordinates beyond this are brought here

inline BSE::CPoint GetPoint(const SVertex& v) { return {std::clamp(v.x, -Far, Far), std::clamp(v.y, -Far, Far)}; }

inline int32_t ToFixed(double v) { return _mm_cvtsd_si32(_mm_set_sd(v * 256)); }  // rounds to nearest

// In 1/256 pixel.
struct SFixedRect {
  explicit SFixedRect(const BSE::CRect& rect)
      : x1(ToFixed(rect.x1)), y1(ToFixed(rect.y1)), x2(ToFixed(rect.x2)), y2(ToFixed(rect.y2)) {}

  bool IsEmpty() const { return x1 >= x2 || y1 >= y2; }
  BSE::CIntRect GetPixels() const { return {x1 >> 8, y1 >> 8, (x2 + 255) >> 8, (y2 + 255) >> 8}; }
  unsigned GetCoverage(int x, int y) const {
    auto overlap = [](int32_t from, int32_t to, int pixel) {
      return std::min(to, (pixel + 1) << 8) - std::max(from, pixel << 8);
    };
    return std::min<unsigned>(overlap(x1, x2, x) * overlap(y1, y2, y) >> 8, 255);
  }

  int32_t x1, y1, x2, y2;
};

// slope * distance, the slope in 1/2^32.
inline int32_t Along(int64_t slope, int32_t distance) {
  return static_cast<int32_t>((slope * distance + (int64_t(1) << 31)) >> 32);
}
inline int64_t Slope(int32_t rise, int32_t run) { return static_cast<int64_t>(double(rise) / run * 0x1p32); }

// Coverage of 0 to 255 from an accumulated value.
template <bool EvenOdd>
inline int Coverage(int32_t value) {
  int c = std::abs(value >> 9);
  if (EvenOdd) {
    c &= 511;
    if (c > 256) c = 512 - c;
  }
  return std::min(c, 255);
}

// Adds up eight cells, empties them and stores their coverage. `sum` is the value before the first one.
template <bool EvenOdd>
inline void SumGroup(uint32_t* cells, int32_t& sum, Byte* mask) {
  __m128i carry = _mm_set1_epi32(sum), coverage[2];
  for (int half = 0; half < 2; ++half) {
    __m128i* four = reinterpret_cast<__m128i*>(cells) + half;
    __m128i v = _mm_loadu_si128(four);
    _mm_storeu_si128(four, _mm_setzero_si128());
    v = _mm_add_epi32(v, _mm_slli_si128(v, 4));
    v = _mm_add_epi32(v, _mm_slli_si128(v, 8));
    v = _mm_add_epi32(v, carry);
    carry = _mm_shuffle_epi32(v, 0xFF);
    v = _mm_srai_epi32(v, 9);
    __m128i sign = _mm_srai_epi32(v, 31);
    v = _mm_sub_epi32(_mm_xor_si128(v, sign), sign);
    if (EvenOdd) {  // 256 - |256 - (v mod 512)|
      v = _mm_sub_epi32(_mm_set1_epi32(256), _mm_and_si128(v, _mm_set1_epi32(511)));
      sign = _mm_srai_epi32(v, 31);
      v = _mm_sub_epi32(_mm_set1_epi32(256), _mm_sub_epi32(_mm_xor_si128(v, sign), sign));
    }
    coverage[half] = v;
  }
  sum = _mm_cvtsi128_si32(carry);
  __m128i words = _mm_packs_epi32(coverage[0], coverage[1]);
  _mm_storel_epi64(reinterpret_cast<__m128i*>(mask), _mm_packus_epi16(words, words));
}

// One row of the band: its cells, and a bit for each group of them that is not all 0.
struct SCellRow {
  // A piece of an edge within one cell. With signed height h and ends that lie f1 and f2 into the cell (`offsets` is
  // their sum) it covers 512 h - (f1 + f2) h of it, in 1/512 of 1/256 pixel, and 512 h of all cells to the right.
  void Add(unsigned column, int32_t height, int32_t offsets) const {
    const int32_t area = offsets * height;
    cells[column] += height * 512 - area;
    cells[column + 1] += area;
  }

  // Notes that pieces were added to these columns.
  void Mark(unsigned first, unsigned last) const {
    unsigned group = first / GroupCells;
    const unsigned lastGroup = (last + 1) / GroupCells;
    groups[lastGroup / 64] |= uint64_t(1) << lastGroup % 64;
    do groups[group / 64] |= uint64_t(1) << group % 64;
    while (++group < lastGroup);
  }

  // A piece from x = a to x = b, in another cell further right. `rise` is its height for each step to the right.
  void AddAcross(int32_t a, int32_t b, int32_t height, int64_t rise, int winding) const {
    int32_t done = 0, offset = a & 255;
    for (int column = a >> 8; column < b >> 8; ++column, offset = 0) {
      const int32_t until = std::min(Along(rise, ((column + 1) << 8) - a), height);
      Add(column, (until - done) * winding, offset + 256);
      done = until;
    }
    Add(b >> 8, (height - done) * winding, b & 255);
  }

  uint32_t* cells;  // sums wrap around, however many edges meet
  uint64_t* groups;
};

template <class T>
inline void GrowTo(std::vector<T>& buffer, size_t size) {
  if (buffer.size() < size) buffer.resize(size);
}

inline uint64_t LoadGroup(const Byte* mask) {
  uint64_t bytes;
  memcpy(&bytes, mask, GroupCells);
  return bytes;
}

}  // namespace

BSE::CRect CRasterizer::GetLimits() const {
  const BSE::CRect all(0, 0, m_width, m_height);
  return m_clip ? all.Intersect(m_clip->GetBox()) : all;
}

bool CRasterizer::AddRect(const BSE::CRect& rect) {
  m_edges.clear();
  m_rect = GetLimits().Intersect(rect);
  m_isRect = !m_rect.IsEmpty();
  return m_isRect;
}

// True when more may follow. The outline of a long stroke is never in memory as a whole.
inline bool CRasterizer::RecordPiece(IVertexSource& source) {
  m_recording.Clear();
  return m_recording.AppendNext(source, VerticesInPiece);
}

bool CRasterizer::AddPath(IVertexSource& source) {
  const BSE::CPath* path = source.GetRecording();
  bool goesOn = false;
  if (!path) {
    source.Rewind();
    goesOn = RecordPiece(source);
    path = &m_recording;
  }
  if (BSE::CRect rect; IsUprightRect(*path, rect)) return AddRect(rect);

  m_isRect = false;
  m_edges.clear();
  m_limits = GetLimits();
  if (m_limits.IsEmpty()) return false;
  m_minX = m_minY = INT32_MAX;
  m_maxX = m_maxY = INT32_MIN;
  SPen pen;
  AddVertices(path->GetVertices(), pen);
  while (goesOn && MayPileUp(m_edges.size(), VerticesInPiece)) {
    goesOn = RecordPiece(source);
    AddVertices(m_recording.GetVertices(), pen);
  }
  AddLine(pen.points[0], pen.start);
  if (m_minX >= m_maxX) m_edges.clear();
  return !m_edges.empty();
}

void CRasterizer::AddVertices(const std::vector<SVertex>& vertices, SPen& pen) {
  auto& [start, points, count, hasStart] = pen;
  for (const SVertex& vertex : vertices) {
    if (!IsFinite(vertex)) {
      count = 0;
      continue;
    }
    const BSE::CPoint point = GetPoint(vertex);
    if (IsMove(vertex) || !hasStart) {
      AddLine(points[0], start);
      start = point;
      hasStart = true;
    } else if (IsCurvePoint(vertex)) {
      points[++count] = point;
      if (count < GetCommand(vertex)) continue;
      AddCurve(points, count);
    } else {
      AddLine(points[0], point);
    }
    count = 0;
    points[0] = ClosesSubpath(vertex) ? start : point;
    if (ClosesSubpath(vertex)) AddLine(point, start);
  }
}

void CRasterizer::AddCurve(const BSE::CPoint* points, int degree) {
  // A curve that lies beyond one side of the limits counts only for the winding, which its chord has too.
  auto all = [&](auto&& test) { return std::all_of(points, points + degree + 1, test); };
  if (all([&](auto& p) { return p.x <= m_limits.x1; }) || all([&](auto& p) { return p.x >= m_limits.x2; }) ||
      all([&](auto& p) { return p.y <= m_limits.y1; }) || all([&](auto& p) { return p.y >= m_limits.y2; }))
    return AddLine(points[0], points[degree]);

  const CFlatCurve curve(points, degree, Flatness);
  if (!MayPileUp(m_edges.size(), curve.GetStepCount())) return;
  BSE::CPoint from = points[0];
  for (int step = 1; step <= curve.GetStepCount(); ++step) {
    const BSE::CPoint to = curve.GetPoint(step);
    AddLine(from, to);
    from = to;
  }
}

void CRasterizer::AddLine(BSE::CPoint from, BSE::CPoint to) {
  const int winding = from.y < to.y ? 1 : -1;
  if (winding < 0) std::swap(from, to);
  if (m_limits.Contains(from) && m_limits.Contains(to))
    AddEdge(from, to, winding);
  else if (from.y < to.y && to.y > m_limits.y1 && from.y < m_limits.y2)
    AddCutLine(from, to, winding);
}

// What lies left or right of the limits is moved onto their side, so every point within keeps its winding number and
// the sides close the area.
void CRasterizer::AddCutLine(BSE::CPoint low, BSE::CPoint high, int winding) {
  const BSE::CRect& limits = m_limits;
  const BSE::CPoint origin = low, way{high.x - low.x, high.y - low.y};
  auto atHeight = [&](double y) { return BSE::CPoint{origin.x + (y - origin.y) / way.y * way.x, y}; };
  if (low.y < limits.y1) low = atHeight(limits.y1);
  if (high.y > limits.y2) high = atHeight(limits.y2);

  auto within = [&](const BSE::CPoint& p) { return BSE::CPoint{std::clamp(p.x, limits.x1, limits.x2), p.y}; };
  const bool runsRight = low.x < high.x;
  BSE::CPoint from = low;
  for (double side : {runsRight ? limits.x1 : limits.x2, runsRight ? limits.x2 : limits.x1}) {
    if ((low.x < side) == (high.x < side)) continue;
    const double y = low.y + (side - low.x) / (high.x - low.x) * (high.y - low.y);
    const BSE::CPoint crossing{side, std::clamp(y, from.y, high.y)};
    AddEdge(within(from), crossing, winding);
    from = crossing;
  }
  AddEdge(within(from), within(high), winding);
}

inline void CRasterizer::AddEdge(const BSE::CPoint& low, const BSE::CPoint& high, int winding) {
  const SEdge edge{ToFixed(low.x), ToFixed(low.y), ToFixed(high.x), ToFixed(high.y), winding};
  if (edge.y1 == edge.y2) return;
  m_minX = std::min({m_minX, edge.x1, edge.x2});
  m_maxX = std::max({m_maxX, edge.x1, edge.x2});
  m_minY = std::min(m_minY, edge.y1);
  m_maxY = std::max(m_maxY, edge.y2);
  m_edges.push_back(edge);
}

void CRasterizer::Run(FPaint paint, void* context) {
  m_paint = paint;
  m_context = context;
  try {
    if (m_isRect)
      SweepRect();
    else if (!m_edges.empty() && BSE::CWorkLimit::Spend(EstimateWork()))
      SweepEdges();
  } catch (...) {
    // The rest of this path must not show in the next one.
    m_cells.clear();
    m_groups.clear();
    throw;
  }
  m_edges.clear();
  m_isRect = false;
}

int64_t CRasterizer::EstimateWork() const {
  int64_t length = 0;
  for (const SEdge& edge : m_edges) length += std::abs(edge.x2 - edge.x1) + edge.y2 - edge.y1;
  return m_edges.size() * EdgeWork + (length >> 8) * CellWork;
}

void CRasterizer::SweepRect() {
  const SFixedRect rect(m_rect);
  if (rect.IsEmpty()) return;
  const BSE::CIntRect pixels = rect.GetPixels();
  if (pixels.GetWidth() <= NarrowRect) {
    for (const SBand& band : MakeBands())
      for (int y = band.box.y1; y < band.box.y2; ++y) Emit(y, {pixels.x1, pixels.GetWidth(), 255, band.mask});
    return;
  }
  const int innerLeft = (rect.x1 + 255) >> 8, innerRight = rect.x2 >> 8;
  for (int y = pixels.y1; y < pixels.y2; ++y) {
    if (pixels.x1 < innerLeft) Emit(y, {pixels.x1, 1, rect.GetCoverage(pixels.x1, y)});
    Emit(y, {innerLeft, innerRight - innerLeft, rect.GetCoverage(innerLeft, y)});
    if (innerRight < pixels.x2) Emit(y, {innerRight, 1, rect.GetCoverage(innerRight, y)});
  }
}

// The lowest row of a narrow rectangle, the highest, and those between them.
std::span<const CRasterizer::SBand> CRasterizer::MakeBands() {
  const SFixedRect rect(m_rect);
  const BSE::CIntRect pixels = rect.GetPixels();
  GrowTo(m_mask, std::size(m_bands) * NarrowRect + RowPadding);
  size_t count = 0;
  for (int y = pixels.y1; y < pixels.y2; y = m_bands[count++].box.y2) {
    Byte* mask = &m_mask[count * NarrowRect];
    for (int x = pixels.x1; x < pixels.x2; ++x) mask[x - pixels.x1] = static_cast<Byte>(rect.GetCoverage(x, y));
    m_bands[count] = {{pixels.x1, y, pixels.x2, count == 0 ? y + 1 : std::max(y + 1, pixels.y2 - 1)}, mask};
  }
  return {m_bands, count};
}

std::span<const CRasterizer::SBand> CRasterizer::TakeBands() {
  if (!m_isRect || !m_antiAliasing || (m_clip && !m_clip->IsRectangle())) return {};
  const SFixedRect rect(m_rect);
  if (rect.IsEmpty() || rect.GetPixels().GetWidth() > NarrowRect) return {};
  m_isRect = false;
  return MakeBands();
}

void CRasterizer::SweepEdges() {
  m_left = m_minX >> 8;
  const int columns = (m_maxX >> 8) - m_left + 2;  // the last cell takes what ends at the right border
  m_stride = (columns + GroupCells - 1) / GroupCells * GroupCells;
  m_words = (m_stride / GroupCells + 63) / 64;
  const int top = m_minY >> 8, bottom = (m_maxY + 255) >> 8;
  const int bandShift = std::bit_width(unsigned(std::max(BandCells / m_stride, FewestBandRows))) - 1;
  const int rows = std::min(1 << bandShift, bottom - top), bands = ((bottom - top - 1) >> bandShift) + 1;
  GrowTo(m_cells, size_t(rows) * m_stride);
  GrowTo(m_groups, size_t(rows) * m_words);
  GrowTo(m_mask, m_stride + RowPadding);

  if (bands > 1) SortEdges(bandShift, bands);
  for (int band = 0; band < bands; ++band) {
    const int first = top + band * rows, last = std::min(first + rows, bottom);
    if (bands > 1)
      AccumulateBand(band, first, last);
    else
      for (const SEdge& edge : m_edges) Accumulate(edge, first, last);
    for (int y = first; y < last; ++y) {
      uint32_t* cells = m_cells.data() + size_t(y - first) * m_stride;
      uint64_t* groups = m_groups.data() + size_t(y - first) * m_words;
      if (m_evenOdd)
        SweepRow<true>(y, cells, groups);
      else
        SweepRow<false>(y, cells, groups);
    }
  }
}

// Bands have 2^bandShift rows.
void CRasterizer::SortEdges(int bandShift, int bands) {
  auto bandOf = [=, top = m_minY >> 8](const SEdge& edge) { return ((edge.y1 >> 8) - top) >> bandShift; };
  m_bandEnds.assign(bands, 0);
  for (const SEdge& edge : m_edges) ++m_bandEnds[bandOf(edge)];
  std::exclusive_scan(m_bandEnds.begin(), m_bandEnds.end(), m_bandEnds.begin(), 0u);
  m_order.resize(m_edges.size());
  for (uint32_t i = 0; i < m_edges.size(); ++i) m_order[m_bandEnds[bandOf(m_edges[i])]++] = i;
  m_active.clear();
}

void CRasterizer::AccumulateBand(int band, int top, int bottom) {
  m_active.insert(m_active.end(), m_order.begin() + (band > 0 ? m_bandEnds[band - 1] : 0),
                  m_order.begin() + m_bandEnds[band]);
  size_t kept = 0;
  for (uint32_t index : m_active) {
    Accumulate(m_edges[index], top, bottom);
    m_active[kept] = index;
    kept += m_edges[index].y2 > bottom << 8;
  }
  m_active.resize(kept);
}

// Adds the part of an edge in rows [top, bottom) to the band that begins at top.
void CRasterizer::Accumulate(const SEdge& edge, int top, int bottom) {
  const auto [edgeX1, y1, edgeX2, y2, winding] = edge;
  const int32_t x1 = edgeX1 - (m_left << 8), x2 = edgeX2 - (m_left << 8), end = std::min(y2, bottom << 8);
  const size_t stride = m_stride, words = m_words;
  // Most edges of curves and text are short, and divisions slow.
  const int64_t slope = y2 > (y1 | 255) + 1 ? Slope(x2 - x1, y2 - y1) : 0;          // columns for each row
  const int64_t rise = x1 >> 8 != x2 >> 8 ? Slope(y2 - y1, std::abs(x2 - x1)) : 0;  // rows for each column

  int32_t y = std::max(y1, top << 8), x = x1 + Along(slope, y - y1);
  SCellRow row{m_cells.data() + ((y >> 8) - top) * stride, m_groups.data() + ((y >> 8) - top) * words};
  for (; y < end; row.cells += stride, row.groups += words) {
    const int32_t nextY = std::min((y | 255) + 1, end), nextX = nextY == y2 ? x2 : x1 + Along(slope, nextY - y1);
    const int32_t a = std::min(x, nextX), b = std::max(x, nextX);
    if (a >> 8 == b >> 8)
      row.Add(a >> 8, (nextY - y) * winding, (a & 255) + (b & 255));
    else
      row.AddAcross(a, b, nextY - y, rise, winding);
    row.Mark(a >> 8, b >> 8);
    x = nextX;
    y = nextY;
  }
}

template <bool EvenOdd>
void CRasterizer::SweepRow(int y, uint32_t* cells, uint64_t* groups) {
  Byte* mask = m_mask.data();
  int32_t sum = 0;
  int start = 0, column = 0;  // everything before `column` is swept, and from `start` on it lies in the mask
  for (int word = 0; word < m_words; ++word) {
    for (uint64_t bits = std::exchange(groups[word], 0); bits; bits &= bits - 1) {
      const int group = (word * 64 + std::countr_zero(bits)) * GroupCells, gap = group - column;
      if (gap > 0) {
        const unsigned coverage = Coverage<EvenOdd>(sum);
        if (coverage > 0 && gap <= ShortGap) {
          memset(mask + (column - start), coverage, ShortGap);
        } else {
          if (column > start) EmitMask(y, m_left + start, column - start);
          if (coverage > 0) Emit(y, {m_left + column, gap, coverage});
          start = group;
        }
      }
      SumGroup<EvenOdd>(cells + group, sum, mask + (group - start));
      column = group + GroupCells;
    }
  }
  if (column > start) EmitMask(y, m_left + start, column - start);
}

// Coverage seldom begins with the first group or ends with the last one, which may also reach beyond the surface.
inline void CRasterizer::EmitMask(int y, int x, int length) {
  const Byte* mask = m_mask.data();
  const int first = std::countr_zero(LoadGroup(mask)) / 8;
  const int last = std::min(length - std::countl_zero(LoadGroup(mask + length - GroupCells)) / 8, m_width - x);
  if (first < last) Emit(y, {x + first, last - first, 255, mask + first});
}

inline void CRasterizer::Emit(int y, const SSpan& span) {
  if (m_clip && !m_clip->IsRectangle())
    EmitClipped(y, span);
  else
    Finish(y, span);
}

inline void CRasterizer::Finish(int y, SSpan span) {
  if (!m_antiAliasing) [[unlikely]] {
    span.coverage = span.coverage > m_threshold ? 255 : 0;
    if (span.mask) {
      GrowTo(m_clipped, span.length + RowPadding);
      std::transform(span.mask, span.mask + span.length, m_clipped.begin(),
                     [threshold = m_threshold](Byte coverage) { return coverage > threshold ? 255 : 0; });
      span.mask = m_clipped.data();
    }
  }
  if (span.mask || span.coverage) m_paint(m_context, y, span);
}

void CRasterizer::EmitClipped(int y, const SSpan& span) {
  GrowTo(m_clipped, span.length + RowPadding);
  for (const CClipPath::SRun& run : m_clip->GetRuns(y, span.x)) {
    if (run.x >= span.x + span.length) break;
    const int x = std::max(span.x, run.x);
    const SSpan part = span.GetPart(x - span.x, run.x + run.length - x);
    Finish(y, Multiply(part, m_clip->GetSpan(run).GetPart(x - run.x, part.length), m_clipped.data()));
  }
}

}  // namespace REN

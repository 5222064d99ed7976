#include "render/raster/rasterizer.h"

#include <emmintrin.h>

#include <algorithm>
#include <cmath>
#include <cstring>

#include "render/raster/clip_path.h"
#include "render/raster/composite.h"
#include "render/raster/curve.h"
#include "render/raster/vertex_source.h"

namespace REN {
namespace {

constexpr int kGroup = 8;              // cells for each bit
constexpr int kBandCells = 16 * 1024;  // a band should stay in the first cache level or close to it
constexpr int kShortGap = 32;          // runs of even coverage up to this length become part of the mask around them
constexpr double kFar = 1e9;           // coordinates beyond this are brought here

inline int32_t ToFixed(double v) { return _mm_cvtsd_si32(_mm_set_sd(v * 256)); }  // rounds to nearest

// slope * distance, the slope in 1/2^32.
inline int32_t Along(int64_t slope, int32_t distance) {
  return static_cast<int32_t>((slope * distance + (int64_t(1) << 31)) >> 32);
}
inline int64_t Slope(int32_t rise, int32_t run) { return static_cast<int64_t>(double(rise) / run * 4294967296.0); }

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
inline void SumGroup(int32_t* cells, int32_t& sum, unsigned char* mask) {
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

}  // namespace

BSE::CRect CRasterizer::GetLimits() const {
  BSE::CRect all(0, 0, m_width, m_height);
  if (!m_clip) return all;
  const BSE::CRect& box = m_clip->GetBox();
  // The rows of a clip hold its coverage at the border already.
  if (m_clip->IsRectangle()) return all.Intersect(box);
  return all.Intersect(BSE::CRect(std::floor(box.x1), std::floor(box.y1), std::ceil(box.x2), std::ceil(box.y2)));
}

bool CRasterizer::AddRect(const BSE::CRect& rect) {
  m_edges.clear();
  m_isRect = true;
  m_rect = GetLimits().Intersect(rect);
  return !m_rect.IsEmpty();
}

bool CRasterizer::AddPath(IVertexSource& source) {
  const BSE::CPath* recording = source.GetRecording();
  BSE::CRect rect;
  if (recording && IsUprightRect(*recording, rect)) return AddRect(rect);

  m_isRect = false;
  m_edges.clear();
  m_limits = GetLimits();
  if (m_limits.IsEmpty()) return false;
  m_minX = m_minY = INT32_MAX;
  m_maxX = m_maxY = INT32_MIN;

  double startX = 0, startY = 0;
  double x[4] = {}, y[4] = {};  // [0] is the current point, the others are those of a curve being read
  int points = 0;
  auto add = [&](const SVertex& vertex) {
    if (!std::isfinite(vertex.x) || !std::isfinite(vertex.y)) {
      points = 0;
      return;
    }
    double px = std::clamp(vertex.x, -kFar, kFar), py = std::clamp(vertex.y, -kFar, kFar);
    int command = vertex.command & 0x7F;
    if (command == SVertex::Move) {
      AddLine(x[0], y[0], startX, startY);
      startX = x[0] = px;
      startY = y[0] = py;
      points = 0;
    } else if (command == SVertex::Line) {
      AddLine(x[0], y[0], px, py);
      x[0] = px;
      y[0] = py;
      points = 0;
    } else {
      ++points;
      x[points] = px;
      y[points] = py;
      if (points < command) return;
      points = 0;
      double fromX = x[0], fromY = y[0];
      auto line = [&](double toX, double toY) {
        AddLine(fromX, fromY, toX, toY);
        fromX = toX;
        fromY = toY;
      };
      // A curve that lies beyond one side of the limits counts only for the winding, which its chord has too.
      auto [lowX, highX] = std::minmax_element(x, x + command + 1);
      auto [lowY, highY] = std::minmax_element(y, y + command + 1);
      if (*highX <= m_limits.x1 || *lowX >= m_limits.x2 || *highY <= m_limits.y1 || *lowY >= m_limits.y2)
        line(px, py);
      else
        FlattenCurve(x, y, command, 0.1, line);
      x[0] = px;
      y[0] = py;
    }
    if (vertex.command & SVertex::Closes) {
      AddLine(x[0], y[0], startX, startY);
      x[0] = startX;
      y[0] = startY;
    }
  };
  if (recording) {
    for (const SVertex& vertex : recording->GetVertices()) add(vertex);
  } else {
    source.Rewind();
    SVertex vertex;
    while (source.GetVertex(vertex)) add(vertex);
  }
  AddLine(x[0], y[0], startX, startY);
  return !m_edges.empty();
}

// Cuts a line to the limits. What lies left or right of them is moved onto their side, so every point within keeps its
// winding number and the sides close the area.
void CRasterizer::AddLine(double x1, double y1, double x2, double y2) {
  int winding = 1;
  if (y1 > y2) {
    std::swap(x1, x2);
    std::swap(y1, y2);
    winding = -1;
  }
  const BSE::CRect& limits = m_limits;
  if (!(y1 < y2) || y2 <= limits.y1 || y1 >= limits.y2) return;
  double slope = (x2 - x1) / (y2 - y1);
  if (y1 < limits.y1) {
    x1 += (limits.y1 - y1) * slope;
    y1 = limits.y1;
  }
  if (y2 > limits.y2) {
    x2 -= (y2 - limits.y2) * slope;
    y2 = limits.y2;
  }
  bool inside1 = x1 >= limits.x1 && x1 <= limits.x2, inside2 = x2 >= limits.x1 && x2 <= limits.x2;
  if (inside1 && inside2) return AddEdge(x1, y1, x2, y2, winding);

  // The points where the line crosses the sides, in its direction, cut it into up to three pieces.
  double xs[4] = {x1, 0, 0, x2}, ys[4] = {y1, y1, y1, y2};
  int n = 1;
  for (double side : {x1 < x2 ? limits.x1 : limits.x2, x1 < x2 ? limits.x2 : limits.x1}) {
    if ((x1 < side) == (x2 < side)) continue;
    xs[n] = side;
    ys[n] = std::clamp(y1 + (side - x1) / slope, ys[n - 1], y2);
    ++n;
  }
  xs[n] = x2;
  ys[n] = y2;
  for (int i = 0; i < n; ++i)
    AddEdge(std::clamp(xs[i], limits.x1, limits.x2), ys[i], std::clamp(xs[i + 1], limits.x1, limits.x2), ys[i + 1],
            winding);
}

inline void CRasterizer::AddEdge(double x1, double y1, double x2, double y2, int winding) {
  SEdge edge{ToFixed(x1), ToFixed(y1), ToFixed(x2), ToFixed(y2), winding};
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
  if (m_isRect) {
    if (!m_rect.IsEmpty()) SweepRect();
  } else if (!m_edges.empty()) {
    SweepEdges();
  }
  m_edges.clear();
  m_isRect = false;
}

void CRasterizer::SweepRect() {
  int32_t x1 = ToFixed(m_rect.x1), y1 = ToFixed(m_rect.y1), x2 = ToFixed(m_rect.x2), y2 = ToFixed(m_rect.y2);
  if (x1 >= x2 || y1 >= y2) return;
  int left = x1 >> 8, right = x2 >> 8;
  unsigned leftPart = 256 - (x1 & 255), rightPart = x2 & 255;
  if (left == right) leftPart = x2 - x1, rightPart = 0;
  for (int y = y1 >> 8; y << 8 < y2; ++y) {
    unsigned height = std::min(y2, (y + 1) << 8) - std::max(y1, y << 8);
    auto emit = [&](int x, int length, unsigned part) {
      unsigned coverage = std::min(part * height >> 8, 255u);
      if (length > 0 && coverage) Emit(y, {x, length, coverage, nullptr});
    };
    if (leftPart == 256) {
      emit(left, right - left, 256);
    } else {
      emit(left, 1, leftPart);
      emit(left + 1, right - left - 1, 256);
    }
    if (rightPart) emit(right, 1, rightPart);
  }
}

void CRasterizer::SweepEdges() {
  m_left = m_minX >> 8;
  int columns = (m_maxX >> 8) - m_left + 2;  // the last cell takes what ends at the right border
  m_stride = (columns + kGroup - 1) / kGroup * kGroup;
  m_words = (m_stride / kGroup + 63) / 64;
  int top = m_minY >> 8, bottom = (m_maxY + 255) >> 8;
  int rows = std::clamp(kBandCells / m_stride, 1, bottom - top);
  int bands = (bottom - top + rows - 1) / rows;
  if (m_cells.size() < size_t(rows) * m_stride) m_cells.resize(size_t(rows) * m_stride);
  if (m_groups.size() < size_t(rows) * m_words) m_groups.resize(size_t(rows) * m_words);
  if (m_mask.size() < size_t(m_stride) + kRowPadding) m_mask.resize(m_stride + kRowPadding);

  if (bands > 1) SortEdges(rows, bands);
  for (int band = 0; band < bands; ++band) {
    int first = top + band * rows, last = std::min(first + rows, bottom);
    if (bands == 1) {
      for (const SEdge& edge : m_edges) Accumulate(edge, first, last);
    } else {
      m_active.insert(m_active.end(), m_order.begin() + m_bandStarts[band], m_order.begin() + m_bandStarts[band + 1]);
      size_t kept = 0;
      for (uint32_t index : m_active) {
        Accumulate(m_edges[index], first, last);
        if (m_edges[index].y2 > last << 8) m_active[kept++] = index;
      }
      m_active.resize(kept);
    }
    for (int y = first; y < last; ++y) {
      int32_t* cells = m_cells.data() + size_t(y - first) * m_stride;
      uint64_t* groups = m_groups.data() + size_t(y - first) * m_words;
      m_evenOdd ? SweepRow<true>(y, cells, groups) : SweepRow<false>(y, cells, groups);
    }
  }
  m_active.clear();
}

// m_order lists the edges by the band in which they begin; m_bandStarts tells where each band's begin.
void CRasterizer::SortEdges(int rowsInBand, int bands) {
  int top = m_minY >> 8;
  auto bandOf = [&](const SEdge& edge) { return ((edge.y1 >> 8) - top) / rowsInBand; };
  m_bandStarts.assign(bands + 1, 0);
  for (const SEdge& edge : m_edges) ++m_bandStarts[bandOf(edge) + 1];
  for (int band = 0; band < bands; ++band) m_bandStarts[band + 1] += m_bandStarts[band];
  m_order.resize(m_edges.size());
  std::vector<size_t> next(m_bandStarts.begin(), m_bandStarts.end() - 1);
  for (size_t i = 0; i < m_edges.size(); ++i) m_order[next[bandOf(m_edges[i])]++] = static_cast<uint32_t>(i);
}

// Adds the part of an edge in rows [top, bottom) to the band that begins at top. A piece of signed height h whose ends
// lie f1 and f2 into its cell covers 512 h - (f1 + f2) h of it, in 1/512 of 1/256 pixel, and 512 h of all cells to the
// right.
void CRasterizer::Accumulate(const SEdge& edge, int top, int bottom) {
  int32_t y = std::max(edge.y1, top << 8), end = std::min(edge.y2, bottom << 8);
  if (y >= end) return;
  int32_t* cells = m_cells.data() + size_t((y >> 8) - top) * m_stride;
  uint64_t* groups = m_groups.data() + size_t((y >> 8) - top) * m_words;
  const int32_t left = m_left << 8;
  auto add = [&](int column, int32_t height, int32_t offsets) {
    int32_t area = offsets * height;
    cells[column] += height * 512 - area;
    cells[column + 1] += area;
    int a = column / kGroup, b = (column + 1) / kGroup;
    groups[a >> 6] |= uint64_t(1) << (a & 63);
    groups[b >> 6] |= uint64_t(1) << (b & 63);
  };

  if (edge.x1 == edge.x2) {
    int column = (edge.x1 - left) >> 8;
    int32_t offsets = 2 * (edge.x1 & 255);
    while (y < end) {
      int32_t next = std::min((y | 255) + 1, end);
      add(column, (next - y) * edge.winding, offsets);
      y = next;
      cells += m_stride;
      groups += m_words;
    }
    return;
  }

  int64_t slope = Slope(edge.x2 - edge.x1, edge.y2 - edge.y1);  // columns for each row
  int64_t rise = -1;                                            // rows for each column, once it is needed
  int32_t x = y == edge.y1 ? edge.x1 : edge.x1 + Along(slope, y - edge.y1);
  while (y < end) {
    int32_t next = std::min((y | 255) + 1, end);
    int32_t nextX = next == edge.y2 ? edge.x2 : edge.x1 + Along(slope, next - edge.y1);
    int32_t a = std::min(x, nextX) - left, b = std::max(x, nextX) - left;
    if (a >> 8 == b >> 8) {
      add(a >> 8, (next - y) * edge.winding, (a & 255) + (b & 255));
    } else {
      if (rise < 0) rise = Slope(edge.y2 - edge.y1, std::abs(edge.x2 - edge.x1));
      int32_t height = next - y, done = 0;
      int column = a >> 8, lastColumn = b >> 8;
      int32_t offset = a & 255;
      for (; column < lastColumn; ++column, offset = 0) {
        int32_t until = std::min(Along(rise, ((column + 1) << 8) - a), height);
        add(column, (until - done) * edge.winding, offset + 256);
        done = until;
      }
      if (done < height) add(column, (height - done) * edge.winding, b & 255);
    }
    x = nextX;
    y = next;
    cells += m_stride;
    groups += m_words;
  }
}

template <bool EvenOdd>
void CRasterizer::SweepRow(int y, int32_t* cells, uint64_t* groups) {
  unsigned char* mask = m_mask.data();
  int32_t sum = 0;
  int column = 0;      // up to here everything is swept
  int maskStart = -1;  // column where the run in the mask begins, -1 without one
  auto flush = [&] {
    if (maskStart < 0) return;
    memset(mask + column - maskStart, 0, kBlock);
    Emit(y, {m_left + maskStart, column - maskStart, 255, mask});
    maskStart = -1;
  };
  for (int word = 0; word < m_words; ++word) {
    uint64_t bits = groups[word];
    groups[word] = 0;
    for (; bits; bits &= bits - 1) {
      int group = (word * 64 + __builtin_ctzll(bits)) * kGroup;
      int gap = group - column;
      if (gap > 0) {
        int coverage = Coverage<EvenOdd>(sum);
        if (coverage == 0) {
          flush();
        } else if (gap > kShortGap) {
          flush();
          Emit(y, {m_left + column, gap, unsigned(coverage), nullptr});
        } else {
          if (maskStart < 0) maskStart = column;
          memset(mask + column - maskStart, coverage, gap);
        }
        column = group;
      }
      if (maskStart < 0) maskStart = column;
      SumGroup<EvenOdd>(cells + column, sum, mask + column - maskStart);
      column += kGroup;
    }
  }
  flush();
}

void CRasterizer::Emit(int y, SSpan span) {
  if (span.mask) {  // the last group may reach beyond the surface, and the first coverage is seldom at its start
    while (span.length > 0 && *span.mask == 0) ++span.x, ++span.mask, --span.length;
  }
  span.length = std::min(span.length, m_width - span.x);
  if (span.length <= 0 || y < 0 || y >= m_height) return;
  if (m_clip && !m_clip->IsRectangle())
    EmitClipped(y, span);
  else
    Finish(y, span);
}

void CRasterizer::Finish(int y, SSpan& span) {
  if (!m_antiAliasing) [[unlikely]] {
    if (span.mask) {
      unsigned char* mask = const_cast<unsigned char*>(span.mask);  // it lies in m_mask or m_clipped
      for (int i = 0; i < span.length; ++i) mask[i] = mask[i] > m_threshold ? 255 : 0;
    } else {
      span.coverage = span.coverage > m_threshold ? 255 : 0;
    }
  }
  if (span.mask || span.coverage) m_paint(m_context, y, span);
}

void CRasterizer::EmitClipped(int y, const SSpan& span) {
  auto runs = m_clip->GetRuns(y);
  int end = span.x + span.length;
  auto run = std::partition_point(runs.begin(), runs.end(),
                                  [&](const CClipPath::SRun& r) { return r.x + r.length <= span.x; });
  for (; run != runs.end() && run->x < end; ++run) {
    SSpan part = span;
    part.x = std::max(span.x, run->x);
    part.length = std::min(end, run->x + run->length) - part.x;
    if (part.mask) part.mask += part.x - span.x;
    if (run->mask < 0 && run->coverage == 255) {
      Finish(y, part);
      continue;
    }
    if (run->mask < 0 && !part.mask) {
      part.coverage = Multiply(part.coverage, run->coverage);
      Finish(y, part);
      continue;
    }
    if (m_clipped.size() < size_t(part.length) + kRowPadding) m_clipped.resize(part.length + kRowPadding);
    const unsigned char* clip = run->mask < 0 ? nullptr : m_clip->GetMask(run->mask) + (part.x - run->x);
    if (clip && part.mask)
      MultiplyRows(m_clipped.data(), part.mask, clip, part.length);
    else
      MultiplyRows(m_clipped.data(), clip ? clip : part.mask, clip ? part.coverage : run->coverage, part.length);
    part.mask = m_clipped.data();
    Finish(y, part);
  }
}

}  // namespace REN

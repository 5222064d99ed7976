#include "render/raster/dash_converter.h"

#include <algorithm>
#include <cmath>

namespace REN {

namespace {
constexpr double kNothing = 1e-15;
// A line with more dashes than this is cut by whole periods, whether a visible area was given or not.
constexpr double kMostPeriods = 20000;
}  // namespace

void CDashConverter::SetDash(const double* lengths, unsigned count, double phase) {
  m_pattern.clear();
  m_total = 0;
  count = std::min(count, 32u);
  bool visible = false;
  for (unsigned i = 0; i < count; ++i) {
    if (!std::isfinite(lengths[i]) || lengths[i] < 0) return;
    visible |= lengths[i] > m_pixelSize / 2;
    m_total += lengths[i];
  }
  if (!visible || m_total < kNothing) return;
  m_pattern.assign(lengths, lengths + count);
  if (count % 2) {
    m_pattern.insert(m_pattern.end(), lengths, lengths + count);
    m_total *= 2;
  }

  double left = std::isfinite(phase) ? std::fmod(phase, m_total) : 0;
  if (left < 0) left += m_total;
  m_start = {0, m_pattern[0]};
  while (left > 0 && left >= m_start.left) {
    left -= m_start.left;
    if (m_start.entry + 1 == m_pattern.size()) {  // rounding brought the phase to the end of the pattern
      m_start = {0, m_pattern[0]};
      return;
    }
    m_start = {m_start.entry + 1, m_pattern[m_start.entry + 1]};
  }
  m_start.left -= left;
}

void CDashConverter::SetVisibleArea(const BSE::CRect& area) {
  m_visible = area;
  m_hasVisible = true;
}

void CDashConverter::Rewind() {
  if (m_source) m_source->Rewind();
  m_hasAhead = false;
  m_output.clear();
  m_next = 0;
}

bool CDashConverter::GetVertex(SVertex& vertex) {
  if (m_pattern.empty()) return m_source && m_source->GetVertex(vertex);
  while (m_next >= m_output.size()) {
    m_output.clear();
    m_next = 0;
    if (!ReadSubpath()) return false;
    CutSubpath();
  }
  vertex = m_output[m_next++];
  return true;
}

bool CDashConverter::ReadSubpath() {
  m_subpath.clear();
  m_closed = false;
  if (m_hasAhead) m_subpath.push_back(m_ahead);
  m_hasAhead = false;
  SVertex vertex;
  while (m_source && m_source->GetVertex(vertex)) {
    int command = vertex.command & 0x7F;
    if (command > SVertex::Line) continue;
    if (command == SVertex::Move && !m_subpath.empty()) {
      m_ahead = vertex;
      m_hasAhead = true;
      return true;
    }
    m_subpath.push_back(vertex);
    if (vertex.command & SVertex::Closes) {
      m_closed = true;
      return true;
    }
  }
  return !m_subpath.empty();
}

void CDashConverter::Next(SPosition& position) const {
  position.entry = (position.entry + 1) % m_pattern.size();
  position.left += m_pattern[position.entry];
}

void CDashConverter::CutSubpath() {
  SPosition position = m_start;
  const SVertex start = m_subpath[0];
  if (position.IsDash()) m_output.push_back({start.x, start.y, SVertex::Move});
  size_t firstDashEnd = 0;
  auto cut = [&](const SVertex& from, const SVertex& to) {
    CutSegment(from, to, position);
    // The first dash is complete once a second one has begun.
    for (size_t i = 1; !firstDashEnd && i < m_output.size(); ++i)
      if (m_output[i].command == SVertex::Move) firstDashEnd = i;
  };
  for (size_t i = 1; i < m_subpath.size(); ++i) cut(m_subpath[i - 1], m_subpath[i]);
  if (!m_closed) return;
  cut(m_subpath.back(), start);
  if (m_start.IsDash() && position.IsDash() && m_output.size() > 1) JoinEnds(firstDashEnd);
}

// The last dash of a closed subpath runs on into the first one.
void CDashConverter::JoinEnds(size_t firstDashEnd) {
  if (firstDashEnd == 0) {  // one dash goes all the way round
    if (m_output.size() > 2) m_output.pop_back();
    m_output.back().command |= SVertex::Closes;
    return;
  }
  std::vector<SVertex> first(m_output.begin() + 1, m_output.begin() + firstDashEnd);
  m_output.erase(m_output.begin(), m_output.begin() + firstDashEnd);
  m_output.insert(m_output.end(), first.begin(), first.end());
}

// Whole periods from `done` on that nobody can see.
double CDashConverter::GetHiddenPeriods(const SVertex& from, const SVertex& to, double length, double done) const {
  double hidden = 0;
  if (m_hasVisible) {
    // The part of the segment, as fractions of it, that lies in the visible area.
    double begin = 0, end = 1;
    auto limit = [&](double start, double delta, double low, double high) {
      if (delta == 0) {
        if (start < low || start > high) end = -1;
        return;
      }
      double a = (low - start) / delta, b = (high - start) / delta;
      begin = std::max(begin, std::min(a, b));
      end = std::min(end, std::max(a, b));
    };
    limit(from.x, to.x - from.x, m_visible.x1, m_visible.x2);
    limit(from.y, to.y - from.y, m_visible.y1, m_visible.y2);
    if (begin >= end || done > end * length)
      hidden = length - done;
    else
      hidden = begin * length - done;
  }
  double periods = std::floor(std::max(hidden, 0.0) / m_total);
  double left = (length - done) / m_total - periods;
  return left > kMostPeriods ? std::floor((length - done) / m_total) - kMostPeriods : periods;
}

void CDashConverter::CutSegment(const SVertex& from, const SVertex& to, SPosition& position) {
  double dx = to.x - from.x, dy = to.y - from.y, length = std::hypot(dx, dy);
  if (!(length > kNothing) || !std::isfinite(length)) return;
  auto add = [&](double at, uint8_t command) {
    double t = at / length;
    m_output.push_back({from.x + t * dx, from.y + t * dy, command});
  };
  double done = 0;
  bool checkHidden = length > 2 * m_total;
  while (done < length) {
    if (checkHidden) {
      double skipped = GetHiddenPeriods(from, to, length, done) * m_total;
      if (skipped > 0) {
        // The dash that is open ends here, and an equal one begins where the periods end.
        if (position.IsDash()) add(done, SVertex::Line);
        done += skipped;
        if (position.IsDash()) add(done, SVertex::Move);
      }
      // Look again only after the visible part, at the next entry that begins there.
      checkHidden = m_hasVisible;
    }
    double step = position.left;
    if (position.IsDash() && step < kNothing) step = m_pixelSize;
    step = std::min(step, length - done);
    bool ends = step >= position.left;
    done = std::min(done + step, length);
    position.left -= step;
    if (position.IsDash()) add(done, SVertex::Line);
    if (!ends) return;
    Next(position);
    if (position.left < 0 && !position.IsDash()) Next(position);  // a lengthened dot used up the gap after it
    if (position.IsDash()) add(done, SVertex::Move);
  }
}

}  // namespace REN

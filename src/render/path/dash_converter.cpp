#include "render/path/dash_converter.h"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace REN {
namespace {

// Narrows the distances [from, to] along a line to those where one of its coordinates lies between low and high.
void Narrow(double start, double direction, double low, double high, double& from, double& to) {
  if (direction == 0) {
    if (start < low || start > high) to = from;
    return;
  }
  const double a = (low - start) / direction, b = (high - start) / direction;
  from = std::max(from, std::min(a, b));
  to = std::min(to, std::max(a, b));
}

}  // namespace

void CDashConverter::SetDash(const double* lengths, unsigned count, double phase) {
  m_entries = 0;
  count = std::min(count, MostLengths);
  const double* end = lengths + count;
  const double period = 2 * std::accumulate(lengths, end, 0.0);
  if (!std::isfinite(period) || period < NoLength || *std::min_element(lengths, end) < 0) return;
  if (!(*std::max_element(lengths, end) > m_pixelSize / 2)) return;

  // Twice in a row, so that an odd number of lengths becomes an even one.
  std::copy(lengths, end, std::copy(lengths, end, m_pattern.begin()));
  m_entries = 2 * count;
  m_period = period;
  m_position = {0, m_pattern[0]};
  const double offset = std::isfinite(phase) ? std::fmod(phase, period) : 0;
  Skip(offset < 0 ? offset + period : offset);
  m_start = m_position;
}

void CDashConverter::Rewind() {
  CSubpathConverter::Rewind();
  m_dashes = 0;
}

bool CDashConverter::GetVertex(SVertex& vertex) {
  if (m_entries == 0) return GetSource() && GetSource()->GetVertex(vertex);
  return CSubpathConverter::GetVertex(vertex);
}

// What a lengthened dot has taken too much is missing from the next entry.
void CDashConverter::NextEntry() {
  m_position.entry = (m_position.entry + 1) % m_entries;
  m_position.left += m_pattern[m_position.entry];
}

// Moves on in the pattern without drawing. A dot that lies exactly at the new place is still to come.
void CDashConverter::Skip(double length) {
  if (!(length > 0)) return;
  m_isPenDown = false;
  m_position.left -= std::fmod(length, m_period);
  while (m_position.left < 0 || (m_position.left == 0 && m_pattern[m_position.entry] > 0)) NextEntry();
}

void CDashConverter::ConvertSubpath() {
  m_position = m_start;
  m_isPenDown = false;
  const BSE::CPoint& start = m_corners.front().point;
  if (m_corners.size() == 1 && m_start.IsDash())
    m_output = {{start.x, start.y, SVertex::Move}, {start.x, start.y, SVertex::Line}};
  for (size_t i = 0; i + !m_closed < m_corners.size(); ++i) CutSegment(m_corners[i]);
  if (m_closed && m_isPenDown && m_output.front().x == start.x && m_output.front().y == start.y) JoinEnds();
}

// The last dash of a closed subpath runs on into the first one.
void CDashConverter::JoinEnds() {
  const auto second = std::find_if(m_output.begin() + 1, m_output.end(), IsMove);
  const bool isOneDash = second == m_output.end();
  m_output.pop_back();  // the start, which the first dash has too
  if (isOneDash) {
    m_output.back().command |= SVertex::Closes;
    return;
  }
  m_output.front().command = SVertex::Line;
  std::rotate(m_output.begin(), second, m_output.end());
}

void CDashConverter::CutSegment(const SCorner& segment) {
  double from = 0, to = segment.length;
  if (m_visible) {
    Narrow(segment.point.x, segment.direction.x, m_visible->x1, m_visible->x2, from, to);
    Narrow(segment.point.y, segment.direction.y, m_visible->y1, m_visible->y2, from, to);
  }
  if (!(from < to)) return Skip(segment.length);
  Skip(from);
  CutPart(segment, from, to);
  Skip(segment.length - to);
}

// Distances count from the start of the part, so that steps are not lost in rounding far out on a long segment.
void CDashConverter::CutPart(const SCorner& segment, double from, double to) {
  const BSE::CPoint& way = segment.direction;
  const BSE::CPoint start{segment.point.x + from * way.x, segment.point.y + from * way.y};
  auto add = [&](double at, uint8_t command) {
    m_output.push_back({start.x + at * way.x, start.y + at * way.y, command});
  };
  const double length = to - from;
  for (double done = 0; done < length;) {
    if (m_dashes >= MostDashes) m_position = {0, length};
    const bool isDot = m_position.IsDash() && m_pattern[m_position.entry] < NoLength && m_position.left < NoLength;
    const double step = std::min(isDot ? m_dotLength : std::max(m_position.left, 0.0), length - done);
    const double next = step < length - done ? done + step : length;
    if (m_position.IsDash() && step > 0) {
      if (!m_isPenDown) add(done, SVertex::Move);
      add(next, segment.isBend && m_isPenDown ? SVertex::Line | BeginsAtBend : SVertex::Line);
    }
    m_isPenDown = m_position.IsDash() && step > 0;
    done = next;
    m_position.left -= step;
    if (m_position.left >= NoLength) continue;
    m_dashes += m_position.IsDash();
    NextEntry();
  }
}

}  // namespace REN

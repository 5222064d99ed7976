/*
 * Records, replays and transforms streams of vertices, and recognises paths that are nothing but
 * upright rectangles. Recordings and the adapter read through one helper, with a position of their
 * own that Rewind sets back. A source with a recording is copied straight from memory, and its
 * position stays where it was; others are pulled vertex by vertex, under the limits on size and
 * work. The rectangle tests compare coordinates exactly, so a side that is off by a rounding error
 * makes an ordinary path.
 */
#include "render/path/vertex_source.h"

#include <algorithm>
#include <span>

namespace REN {

static bool GetNextVertex(const BSE::CPath& path, int& position, SVertex& vertex) {
  if (static_cast<size_t>(position) >= path.GetVertices().size()) return false;
  vertex = path.GetVertices()[position++];
  return true;
}

bool CPathStream::GetVertex(SVertex& vertex) { return GetNextVertex(*this, m_position, vertex); }

void CPathStream::Clear() {
  m_position = 0;
  ClearVertices();
}

void CPathStream::Assign(IVertexSource& source) {
  // Clear would empty the very vertices that Append is to copy.
  if (source.GetRecording() == this) return;
  Clear();
  Append(source);
}

void CPathStream::Append(IVertexSource& source) {
  auto& vertices = GetVertices();
  if (const BSE::CPath* path = source.GetRecording()) {
    // Counted before the loop, which would otherwise chase its own growing end.
    size_t count = path->GetVertices().size();  // the path may be this one
    vertices.reserve(vertices.size() + count);
    for (size_t i = 0; i < count; ++i) vertices.push_back(path->GetVertices()[i]);
    return;
  }
  source.Rewind();
  AppendNext(source, SIZE_MAX);
}

bool CPathStream::AppendNext(IVertexSource& source, size_t most) {
  constexpr int VertexWork = 15;
  auto& vertices = GetVertices();
  size_t count = 0;
  // The limits are asked before the source, so a vertex that has no room is not taken from it and
  // lost.
  for (SVertex vertex; count < most && MayPileUp(vertices.size(), 1) && source.GetVertex(vertex); ++count)
    vertices.push_back(vertex);
  // The work is charged even when the source ran dry. False also comes from a spent limit or a
  // path grown too large, so callers stop there as at the end.
  return BSE::CWorkLimit::Spend(count * VertexWork) && count == most;
}

void CVertexTransformer::Rewind() {
  if (m_source) m_source->Rewind();
}

// Only the coordinates change: the command passes with its bits, so curves and closed subpaths
// stay what they are.
bool CVertexTransformer::GetVertex(SVertex& vertex) {
  if (!m_source || !m_source->GetVertex(vertex)) return false;
  BSE::CPoint point = m_matrix.Transform(vertex.x, vertex.y);
  vertex.x = point.x;
  vertex.y = point.y;
  return true;
}

CFillPath::CFillPath(const BSE::CPath& path) {
  const auto& vertices = path.GetVertices();
  size_t count = vertices.size();
  while (count > 0 && IsMove(vertices[count - 1])) --count;
  GetVertices().reserve(count);
  for (size_t i = 0; i < count; ++i) {
    // The bit that closes a subpath sits on its last vertex, so it must be set before the move is
    // added.
    if (vertices[i].command == SVertex::Move) ClosePath();
    AddPoint(vertices[i]);
  }
  ClosePath();
}

// Four corners will do, closed or not; a fifth vertex must return to the first. A closing bit
// before the last vertex is refused. The rectangle is written only on success.
static bool IsUprightRect(std::span<const SVertex> v, BSE::CRect& rect) {
  const size_t n = v.size();
  if (n < 4 || n > 5 || !IsMove(v[0])) return false;
  for (size_t i = 1; i < n; ++i)
    if (!IsLine(v[i]) || (i + 1 < n && ClosesSubpath(v[i]))) return false;
  if (n == 5 && (v[4].x != v[0].x || v[4].y != v[0].y)) return false;
  // The first side may run either way: (0,0) (0,5) (9,5) (9,0) begins upright, (0,0) (9,0) (9,5)
  // (0,5) level.
  const bool beginsUpright = v[0].x == v[1].x && v[1].y == v[2].y && v[2].x == v[3].x && v[3].y == v[0].y;
  const bool beginsLevel = v[0].y == v[1].y && v[1].x == v[2].x && v[2].y == v[3].y && v[3].x == v[0].x;
  // One sum tests four numbers, as an infinity or NaN in it never gives a finite result. The other
  // two corners share these coordinates.
  if (!(beginsUpright || beginsLevel) || !std::isfinite(v[0].x + v[0].y + v[2].x + v[2].y)) return false;
  rect = BSE::CRect(v[0].x, v[0].y, v[2].x, v[2].y);
  return true;
}

bool IsUprightRect(const BSE::CPath& path, BSE::CRect& rect) { return IsUprightRect(path.GetVertices(), rect); }

// Above 0 when the first corner turns left, below when it turns right.
static double GetFirstTurn(std::span<const SVertex> v) {
  // The cross product of the first two sides: (0,0) (9,0) (9,5) gives 9 * 5 - 0 * 0 = 45. A
  // rectangle without width or height gives 0.
  return (v[1].x - v[0].x) * (v[2].y - v[1].y) - (v[1].y - v[0].y) * (v[2].x - v[1].x);
}

std::vector<BSE::CRect> FindRules(const BSE::CPath& path) {
  const std::span<const SVertex> vertices = path.GetVertices();
  std::vector<BSE::CRect> rules;
  bool turnsLeft = false, turnsRight = false;
  for (auto begin = vertices.begin(); begin != vertices.end();) {
    const auto end = std::find_if(begin + 1, vertices.end(), IsMove);
    BSE::CRect& rect = rules.emplace_back();
    // One misfit spoils the whole path: 200 by 1 is a rule, 200 by 12 is not.
    if (!IsUprightRect({begin, end}, rect) || std::min(rect.GetWidth(), rect.GetHeight()) >= WidestRule) return {};
    const double turn = GetFirstTurn({begin, end});
    turnsLeft |= turn > 0;
    turnsRight |= turn < 0;
    if (turnsLeft && turnsRight) return {};
    begin = end;
  }
  return rules;
}

bool IsFrame(const BSE::CPath& path, bool evenOdd, BSE::CRect& outer, BSE::CRect& hole) {
  const std::span<const SVertex> vertices = path.GetVertices();
  // Two rectangles of four or five vertices. This also makes the step past the first vertex below
  // valid.
  if (vertices.size() < 8 || vertices.size() > 10) return false;
  const size_t second = std::find_if(vertices.begin() + 1, vertices.end(), IsMove) - vertices.begin();
  const auto one = vertices.first(second), other = vertices.subspan(second);
  if (!IsUprightRect(one, outer) || !IsUprightRect(other, hole)) return false;
  // Under the nonzero rule the inner rectangle is a hole only when the two run opposite ways;
  // under even-odd the direction does not matter.
  if (!evenOdd && (GetFirstTurn(one) < 0) == (GetFirstTurn(other) < 0)) return false;
  // The hole may be drawn first. Both results may have been written even when the answer is false.
  if (outer.Union(hole) == hole) std::swap(outer, hole);
  return !hole.IsEmpty() && outer.Union(hole) == outer;
}

CSubPaths::CSubPaths(IVertexSource& source) {
  source.Rewind();
  SVertex vertex;
  while (source.GetVertex(vertex)) {
    // Vertices before the first move still get a recording, and a move with nothing after it gets
    // one of its own.
    if (m_paths.empty() || IsMove(vertex)) m_paths.push_back(std::make_unique<CPathStream>());
    m_paths.back()->AddPoint(vertex);
  }
}

}  // namespace REN

bool PDF::CPathVertexSourceAdapter::GetVertex(REN::SVertex& vertex) {
  return REN::GetNextVertex(m_path, m_position, vertex);
}

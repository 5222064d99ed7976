// Paths as streams of vertices. Transforming, flattening, dashing and stroking are vertex sources over vertex sources,
// so a path travels from the content to the rasterizer without a copy for each step.
#pragma once

#include <memory>
#include <vector>

#include "bse/geometry.h"
#include "bse/path.h"
#include "bse/work_limit.h"

namespace REN {

// x, y and a command: 0 move, 1 line, 2 quadratic point (two in a row), 3 cubic point (three in a row); bit 0x80 on a
// subpath's last vertex closes it.
using SVertex = BSE::CVertex;

// A further bit of a line's command: the corner at which it begins was made, or much changed, by flattening a curve.
constexpr uint8_t BeginsAtBend = 0x40;

inline int GetCommand(const SVertex& vertex) { return vertex.command & ~(SVertex::Closes | BeginsAtBend); }
inline bool ClosesSubpath(const SVertex& vertex) { return vertex.command & SVertex::Closes; }
inline bool IsMove(const SVertex& vertex) { return GetCommand(vertex) == SVertex::Move; }
inline bool IsLine(const SVertex& vertex) { return GetCommand(vertex) == SVertex::Line; }
inline bool IsCurvePoint(const SVertex& vertex) {
  return GetCommand(vertex) == SVertex::Quadratic || GetCommand(vertex) == SVertex::Cubic;
}
inline bool IsFinite(const SVertex& vertex) { return std::isfinite(vertex.x) && std::isfinite(vertex.y); }

// Lengths below this count as none.
constexpr double NoLength = 1e-15;

class IVertexSource {
public:
  virtual ~IVertexSource() = default;

  virtual void Rewind() = 0;

  // False at the end, with the vertex unchanged.
  virtual bool GetVertex(SVertex& vertex) = 0;

  // The vertices as they stand in memory, for sources that are nothing but a recording; else null.
  virtual const BSE::CPath* GetRecording() const { return nullptr; }
};

// A recorded path, which can be replayed any number of times.
class CPathStream : public BSE::CPath, public IVertexSource {
public:
  CPathStream() = default;
  explicit CPathStream(IVertexSource& source) { Append(source); }
  explicit CPathStream(const BSE::CPath& path) : BSE::CPath(path) {}

  void Rewind() override { m_position = 0; }
  bool GetVertex(SVertex& vertex) override;
  const BSE::CPath* GetRecording() const override { return this; }
  using BSE::CPath::GetVertex;

  void Clear();
  void Assign(IVertexSource& source);  // may be this path itself
  void Append(IVertexSource& source);
  // Appends up to so many of the vertices that the source has left. True when it may have more.
  bool AppendNext(IVertexSource& source, size_t most);

private:
  int m_position = 0;
};

class CVertexTransformer : public IVertexSource {
public:
  // The source stays the caller's; null gives an empty path.
  CVertexTransformer(IVertexSource* source, const BSE::CTransformMatrix& matrix) : m_source(source), m_matrix(matrix) {}

  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

private:
  IVertexSource* m_source;
  BSE::CTransformMatrix m_matrix;
};

// A path made ready for filling: every subpath closed, moves at the end dropped.
class CFillPath : public CPathStream {
public:
  explicit CFillPath(const BSE::CPath& path);
};

// Whether a path is nothing but an upright rectangle, and which.
bool IsUprightRect(const BSE::CPath& path, BSE::CRect& rect);

// Rules are often drawn as rectangles, several in one path. The boxes of a path that is nothing but upright rectangles,
// each narrower than WidestRule one way (in pixels); else none. Nor are there any where some run the other way around:
// they may be holes in the rest.
constexpr double WidestRule = 10;
std::vector<BSE::CRect> FindRules(const BSE::CPath& path);

// Whether a path is filled as an upright rectangle with a hole that is one too, as borders are often drawn.
bool IsFrame(const BSE::CPath& path, bool evenOdd, BSE::CRect& outer, BSE::CRect& hole);

// Whether a path of so many vertices may get more.
inline bool MayPileUp(size_t vertices, size_t more) {
  constexpr size_t HugePath = 1 << 20, VertexBytes = 64;  // with the copies that are made of it
  return vertices < HugePath || BSE::CWorkLimit::HasRoomFor((vertices + more) * VertexBytes);
}

// A path taken apart, one recording for each subpath.
class CSubPaths {
public:
  explicit CSubPaths(IVertexSource& source);

  int GetCount() const { return static_cast<int>(m_paths.size()); }
  CPathStream& operator[](int index) { return *m_paths[index]; }

private:
  std::vector<std::unique_ptr<CPathStream>> m_paths;
};

}  // namespace REN

namespace PDF {

// A path of somebody else, read in place.
class CPathVertexSourceAdapter : public REN::IVertexSource {
public:
  explicit CPathVertexSourceAdapter(const BSE::CPath& path) : m_path(path) {}

  void Rewind() override { m_position = 0; }
  bool GetVertex(REN::SVertex& vertex) override;
  const BSE::CPath* GetRecording() const override { return &m_path; }

private:
  const BSE::CPath& m_path;
  int m_position = 0;
};

}  // namespace PDF

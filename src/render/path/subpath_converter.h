// What dashing and stroking have in common: they read a flattened path one subpath at a time, and make other subpaths
// of each.
#pragma once

#include <cstddef>
#include <memory_resource>
#include <vector>

#include "render/path/vertex_source.h"

namespace REN {

class CSubpathConverter : public IVertexSource {
public:
  void Rewind() override;
  bool GetVertex(SVertex& vertex) override;

protected:
  // A point of the subpath, and the segment that starts there. No segment is without length; the last point of an open
  // subpath has none.
  struct SCorner {
    BSE::CPoint point;
    BSE::CPoint direction;
    double length;
    bool isBend = false;  // see BeginsAtBend
  };

  // The source stays the caller's; null gives an empty path.
  explicit CSubpathConverter(IVertexSource* source);

  // Appends to m_output what becomes of m_corners. A single corner is a subpath that never left its start; a move alone
  // is no subpath.
  virtual void ConvertSubpath() = 0;
  // For those that make a long subpath in pieces: appends the next one. False when there is none.
  virtual bool ContinueSubpath() { return false; }

  IVertexSource* GetSource() const { return m_source; }

private:
  static constexpr size_t UsualCorners = 32;
  static constexpr size_t UsualVertices = 96;

  bool ReadSubpath();
  void AddCorner(const BSE::CPoint& point);
  void Close();

  IVertexSource* m_source;
  SVertex m_ahead{};  // the move that ended the last subpath
  bool m_hasAhead = false;
  size_t m_next = 0;  // in m_output

  // Converters live for one path, and most paths are short: those need no heap.
  alignas(SCorner) std::byte m_buffer[UsualCorners * sizeof(SCorner) + UsualVertices * sizeof(SVertex)];
  std::pmr::monotonic_buffer_resource m_arena{m_buffer, sizeof m_buffer, std::pmr::new_delete_resource()};

protected:
  std::pmr::vector<SCorner> m_corners{&m_arena};
  bool m_closed = false;
  std::pmr::vector<SVertex> m_output{&m_arena};
};

}  // namespace REN

// Carries out the operators that construct paths, and follows the current point that some of them leave unsaid.
#pragma once

#include "bse/geometry.h"
#include "pdf/content/read/operators.h"

namespace PDF {

class CPathPen {
public:
  static constexpr int MaxOperands = 6;
  static constexpr int GetOperandCount(int op) {
    return op == Op_l || op == Op_m ? 2 : op == Op_c ? 6 : op == Op_h ? 0 : 4;
  }

  // Adds to anything that is built like BSE::CPath.
  template <class Path>
  void Draw(int op, const double* v, Path&& path) {
    switch (op) {
      case Op_m:
        m_current = m_start = {v[0], v[1]};
        return path.MoveTo(v[0], v[1]);
      case Op_l:
        m_current = {v[0], v[1]};
        return path.LineTo(v[0], v[1]);
      case Op_re:
        m_current = m_start = {v[0], v[1]};
        return path.AddRect(v[0], v[1], v[2], v[3]);
      case Op_c:
        m_current = {v[4], v[5]};
        return path.Bezier3To(v[0], v[1], v[2], v[3], v[4], v[5]);
      case Op_v:
        path.Bezier3To(m_current.x, m_current.y, v[0], v[1], v[2], v[3]);
        m_current = {v[2], v[3]};
        return;
      case Op_y:
        m_current = {v[2], v[3]};
        return path.Bezier3To(v[0], v[1], v[2], v[3], v[2], v[3]);
      default:
        m_current = m_start;
        return path.ClosePath();
    }
  }

  // Draws a segment that stays at the current point, for an operator that lacks its operands.
  template <class Path>
  void DrawInPlace(int op, Path&& path) {
    const double x = m_current.x, y = m_current.y;
    const double points[] = {x, y, x, y, x, y}, rectangle[] = {x, y, 0, 0, 0, 0};
    Draw(op, op == Op_re ? rectangle : points, path);
  }

  // Begins a path that has neither "m" nor "re" at its start.
  template <class Path>
  void MoveToOrigin(Path&& path) {
    m_current = m_start = {};
    path.MoveTo(0, 0);
  }

private:
  BSE::CPoint m_current, m_start;  // the latter of the subpath
};

}  // namespace PDF

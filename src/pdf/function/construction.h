// Functions are built from functions, and colour spaces from colour spaces. This ends a construction in which an object
// turns out to be a part of itself, or whose parts share parts over and over.
#pragma once

#include <algorithm>

namespace PDF {

class CObject;

class CConstruction {
public:
  static constexpr int MaxDepth = 16;

  // Lives while one object is being built. False: the object is to be left out.
  class CLevel {
  public:
    CLevel(CConstruction& construction, const CObject* object)
        : m_construction(construction), m_isEntered(construction.Enter(object)) {}
    ~CLevel() { m_construction.m_depth -= m_isEntered; }
    CLevel(const CLevel&) = delete;
    CLevel& operator=(const CLevel&) = delete;
    explicit operator bool() const { return m_isEntered; }

  private:
    CConstruction& m_construction;
    bool m_isEntered;
  };

private:
  static constexpr int MaxParts = 8192;

  bool Enter(const CObject* object) {
    if (m_depth == 0) m_parts = 0;
    if (m_depth == MaxDepth || m_parts == MaxParts || std::count(m_objects, m_objects + m_depth, object)) return false;
    m_objects[m_depth++] = object;
    ++m_parts;
    return true;
  }

  const CObject* m_objects[MaxDepth] = {};
  int m_depth = 0;
  int m_parts = 0;
};

}  // namespace PDF

// The open sections of marked content, as far as they decide whether painting is seen. A hidden layer hides all that is
// inside it, however deep.
#pragma once

#include <cstddef>

namespace PDF {

class CMarkedContentStack {
public:
  bool IsVisible() const { return m_hiddenLevel == 0; }

  void Begin(bool hidden) {
    ++m_level;
    if (hidden && IsVisible()) m_hiddenLevel = m_level;
  }

  // False when no section is open.
  bool End() {
    if (m_level == 0) return false;
    if (m_hiddenLevel == m_level--) m_hiddenLevel = 0;
    return true;
  }

private:
  size_t m_level = 0;
  size_t m_hiddenLevel = 0;  // the outermost hidden section; 0 for none
};

}  // namespace PDF

// A text that the interface returns, kept as narrow and as UTF-16 text.
#pragma once

#include "bse/text/string.h"

namespace BSE {

class CAPIStringPair {
public:
  // Null is remembered as such.
  void Set(const WChar* text) {
    m_isNull = !text;
    m_wide = text;
    m_narrow = ToNarrow(text);
  }
  void Set(const char* text) {
    m_isNull = !text;
    m_narrow = text;
    m_wide = ToWide(text);
  }

  const WChar* GetWide() const { return m_isNull ? nullptr : m_wide.GetData(); }
  const char* GetNarrow() const { return m_isNull ? nullptr : m_narrow.GetData(); }

private:
  bool m_isNull = false;
  CWString m_wide;
  CString m_narrow;
};

}  // namespace BSE

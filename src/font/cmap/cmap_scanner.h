// The tokens of a CMap stream. No PostScript is run: the readers of embedded CMaps and of Unicode maps pick out the few
// keys and operators they know.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>
#include <utility>

#include "bse/work_limit.h"
#include "font/base/font_data.h"
#include "font/ps/scanner.h"

namespace PDF {

class CObject;

// A character code as a string gives it.
struct SCharacterCode {
  uint32_t value;  // big-endian
  int length;      // in bytes
};

class CCMapScanner {
public:
  // Twice as many as there are codes. A stream that names them again and again costs time and says nothing new.
  static constexpr int MaxEntries = 1 << 17;

  explicit CCMapScanner(const CObject& stream);

  // Goes to the next token; false at the end.
  bool Next() { return std::exchange(m_isKept, false) || m_scanner.GetToken(); }
  // Goes to the next token and tells whether it is of that kind.
  bool Next(PS::EToken kind) { return Next() && Is(kind); }
  // Lets the next step stay on this token.
  void Keep() { m_isKept = true; }

  bool Is(PS::EToken kind) const { return m_scanner.kind == kind; }
  bool IsOperator() const { return Is(PS::ExecutableName) || m_scanner.IsOperator(); }
  std::string_view GetName() const { return {m_scanner.name, size_t(m_scanner.nameLength)}; }  // also of operators
  FONT::CBytes GetString() const { return {m_scanner.string, size_t(m_scanner.stringLength)}; }
  int GetInteger() const { return m_scanner.integer; }
  double GetNumber() const { return m_scanner.real; }

  // The next token as a code; nothing when it is no string.
  std::optional<SCharacterCode> NextCode();
  // Counts an entry that is about to be stored, with a text of that many units; false when there have been too many.
  bool AdmitEntry(size_t textLength = 1) {
    constexpr int RoomForEachEntry = 8;
    return m_entryCount < MaxEntries && BSE::CWorkLimit::TakeRoom(RoomForEachEntry + 2 * textLength) && ++m_entryCount;
  }

private:
  FONT::CFontData m_data;
  PS::CScanner m_scanner;
  bool m_isKept = false;
  int m_entryCount = 0;
};

}  // namespace PDF

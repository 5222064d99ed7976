#include "font/cmap/cmap_scanner.h"

#include "bse/big_endian.h"
#include "pdf/object/object.h"

namespace PDF {

// Several times what it takes to list every code on a line of its own.
constexpr size_t MaxCMapSize = 16 << 20;

CCMapScanner::CCMapScanner(const CObject& stream)
    : m_data(FONT::CFontData::Read(stream.OnGetDecodedStream(), MaxCMapSize)), m_scanner(m_data.GetBytes()) {}

std::optional<SCharacterCode> CCMapScanner::NextCode() {
  if (!Next(PS::String)) return std::nullopt;
  return SCharacterCode{BSE::GetNumber(GetString()), m_scanner.stringLength};
}

}  // namespace PDF

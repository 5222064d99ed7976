#include "font/cmap/cmap_scanner.h"

#include "bse/big_endian.h"
#include "bse/work_limit.h"
#include "pdf/object/object.h"

namespace PDF {

namespace {

FONT::CFontData ReadCMap(const CObject& stream) {
  // Several times what it takes to list every code on a line of its own.
  constexpr size_t MaxSize = 16 << 20;
  constexpr int WorkForEachByte = 10;
  FONT::CFontData data = FONT::CFontData::Read(stream.OnGetDecodedStream(), MaxSize);
  return BSE::CWorkLimit::Spend(WorkForEachByte * data.GetSize()) ? data : FONT::CFontData();
}

}  // namespace

CCMapScanner::CCMapScanner(const CObject& stream) : m_data(ReadCMap(stream)), m_scanner(m_data.GetBytes()) {}

std::optional<SCharacterCode> CCMapScanner::NextCode() {
  if (!Next(PS::String)) return std::nullopt;
  return SCharacterCode{BSE::GetNumber(GetString()), m_scanner.stringLength};
}

}  // namespace PDF

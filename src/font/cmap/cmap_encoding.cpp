#include "font/cmap/cmap_encoding.h"

#include "bse/convert.h"
#include "bse/trace.h"

namespace PDF {

namespace {

const SPredefinedCMap& FindCMapOrIdentity(const char* name) {
  if (const SPredefinedCMap* found = CCJKTables::FindCMap(name)) return *found;
  if (name) BSE::Trace("E", "Font Encoding", "Unknown encoding %s.", name);
  return *CCJKTables::FindCMap("Identity-H");
}

int GetEnd(CCodeRanges ranges) { return ranges.empty() ? 0 : ranges.back().last + 1; }

}  // namespace

void FillUnicodeTable(std::span<uint32_t> values, uint32_t first, uint32_t last, uint32_t firstValue) {
  for (uint32_t code = first; code <= last && code < values.size(); ++code) values[code] = firstValue + (code - first);
}

void AddUnicodeRangeBits(CCodeRanges ranges, CUnicodeRangeBits& bits) {
  for (const CCodeRange& range : ranges) SetUnicodeRangeBits(range.value, range.GetValue(range.last), bits);
}

uint32_t GetFirstCodePoint(const BSE::WChar* text) {
  uint32_t codePoint = 0;
  if (*text) BSE::DecodeUtf16Char(codePoint, text, text + BSE::StrLen(text));
  return codePoint == BSE::InvalidCodePoint ? 0 : codePoint;
}

bool CCMapEncoding::HasUnicode() const { return m_pCollection && m_pCollection->unicodes.count > 1; }

int CCMapEncoding::GetUnicode(uint32_t cid, BSE::WChar* units, int capacity) const {
  const int count = m_pCollection ? m_pCollection->GetUnicode(cid, units, capacity) : 0;
  if (count == 0) BSE::Trace("E", "Font Encoding", "Unicode for CID %d not found.", cid);
  return count;
}

bool CCMapEncoding::GetUnicodeTable(uint32_t* values, int count) const {
  const std::span table(values, std::max(count, 0));
  std::ranges::fill(table, 0);
  if (!HasUnicode()) return false;
  for (const CCodeRange& range : m_pCollection->unicodes.GetRanges())
    FillUnicodeTable(table, range.first, range.last, range.value);
  for (const CCodeRange& range : m_pCollection->strings.GetRanges())
    FillUnicodeTable(table, range.first, range.last, GetFirstCodePoint(m_pCollection->pool.GetNumbers() + range.value));
  return true;
}

void CCMapEncoding::GetUnicodeRanges(CUnicodeRangeBits& bits) const {
  std::ranges::fill(bits, 0);
  if (m_pCollection) AddUnicodeRangeBits(m_pCollection->unicodes.GetRanges(), bits);
}

uint32_t CCMapEncoding::GetCode(BSE::WChar unicode) const {
  return m_pCollection ? FindCodeOfValue(m_pCollection->unicodes.GetRanges(), unicode) : NoCode;
}

int CCMapEncoding::GetCollectionSize() const {
  if (!m_pCollection) return 0;
  return std::max(GetEnd(m_pCollection->unicodes.GetRanges()), GetEnd(m_pCollection->strings.GetRanges()));
}

bool CCMapEncoding::IsIdentity() const {
  const size_t count = m_CIDs[OneByte].size() + m_CIDs[TwoBytes].size();
  if (count == 0) return m_Parent && m_Parent->IsIdentity();
  if (count > 1) return false;
  return m_CIDs[OneByte].empty() ? m_CIDs[TwoBytes][0] == CCodeRange{0, 0xFFFF, 0}
                                 : m_CIDs[OneByte][0] == CCodeRange{0, 0xFF, 0};
}

uint32_t CCMapEncoding::GetCID(ECodeLength length, uint32_t code) const {
  if (const CCodeRange* range = FindRange(m_CIDs[length], code)) return range->GetValue(code);
  if (m_Parent) return m_Parent->GetCID(length, code);
  const CCodeRange* notdef = FindRange(m_Notdefs[length], code);
  return notdef ? notdef->value : NoCode;
}

int CCMapEncoding::GetCodeBytes(uint32_t cid, unsigned char (&bytes)[2]) const {
  for (ECodeLength length : {OneByte, TwoBytes}) {
    const uint32_t code = FindCodeOfValue(m_CIDs[length], cid);
    if (code == NoCode) continue;
    bytes[0] = static_cast<unsigned char>(code);
    bytes[1] = static_cast<unsigned char>(code >> 8);
    return length + 1;
  }
  return m_Parent ? m_Parent->GetCodeBytes(cid, bytes) : 0;
}

int CCMapEncoding::GetCodeLength() const {
  const bool hasShort = !m_CIDs[OneByte].empty(), hasLong = !m_CIDs[TwoBytes].empty();
  const int own = hasShort == hasLong ? 0 : hasShort ? 1 : 2;
  return m_Parent && m_Parent->GetCodeLength() != own ? 0 : own;
}

CStandardCMapEncoding::CStandardCMapEncoding(const char* name) : m_Record(FindCMapOrIdentity(name)) {
  for (ECodeLength length : {OneByte, TwoBytes}) {
    m_CIDs[length] = m_Record.cids[length].GetRanges();
    m_Notdefs[length] = m_Record.notdefs[length].GetRanges();
  }
  m_Parent = Create(m_Record.parent);
  SetOrdering(m_Record.ordering);
}

std::unique_ptr<CStandardCMapEncoding> CStandardCMapEncoding::Create(const char* name) {
  return CCJKTables::FindCMap(name) ? std::make_unique<CStandardCMapEncoding>(name) : nullptr;
}

int CStandardCMapEncoding::GetCodeCount() const {
  return m_Parent ? m_Parent->GetCodeCount() : std::max(GetEnd(m_CIDs[OneByte]), GetEnd(m_CIDs[TwoBytes]));
}

}  // namespace PDF

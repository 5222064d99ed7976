/*
 * Turns codes into CIDs through sorted ranges, CIDs into Unicode through a character collection,
 * and leads back from both. A CMap's own CID ranges are searched before its parent is asked, so
 * they override the parent's. A predefined CMap points its ranges at the constant tables, creates
 * its parents by recursion and then attaches its collection, which SetOrdering can replace.
 */
#include "font/cmap/cmap_encoding.h"

#include "bse/system/trace.h"
#include "bse/text/convert.h"

namespace PDF {

namespace {

const SPredefinedCMap& FindCMapOrIdentity(const char* name) {
  if (const SPredefinedCMap* found = CCJKTables::FindCMap(name)) return *found;
  if (name) BSE::Trace("E", "Font Encoding", "Unknown encoding %s.", name);
  // Identity-H has to stay in the table, as this result is used without a test for null.
  return *CCJKTables::FindCMap("Identity-H");
}

int GetEnd(CCodeRanges ranges) { return ranges.empty() ? 0 : ranges.back().last + 1; }

}  // namespace

void FillUnicodeTable(std::span<uint32_t> values, uint32_t first, uint32_t last, uint32_t firstValue) {
  // The table's size clips the range and also ends the loop when last is 0xFFFFFFFF, which no
  // 32-bit code can exceed.
  for (uint32_t code = first; code <= last && code < values.size(); ++code) values[code] = firstValue + (code - first);
}

void AddUnicodeRangeBits(CCodeRanges ranges, CUnicodeRangeBits& bits) {
  for (const SCodeRange& range : ranges) SetUnicodeRangeBits(range.value, range.GetValue(range.last), bits);
}

uint32_t GetFirstCodePoint(const BSE::WChar* text) {
  uint32_t codePoint = 0;
  if (*text) BSE::DecodeUtf16Char(codePoint, text, text + BSE::StrLen(text));
  return codePoint == BSE::InvalidCodePoint ? 0 : codePoint;
}

// A collection with fewer than two ranges of single units, such as Identity with none, counts as
// having no Unicode.
bool CCMapEncoding::HasUnicode() const { return m_collection && m_collection->unicodes.count > 1; }

int CCMapEncoding::GetUnicode(uint32_t cid, BSE::WChar* units, int capacity) const {
  const int count = m_collection ? m_collection->GetUnicode(cid, units, capacity) : 0;
  if (count == 0) BSE::Trace("E", "Font Encoding", "Unicode for CID %d not found.", cid);
  return count;
}

bool CCMapEncoding::GetUnicodeTable(uint32_t* values, int count) const {
  const std::span table(values, std::max(count, 0));
  // Cleared before the test, so that the caller gets zeros and no stale values even when the
  // result is false.
  std::ranges::fill(table, 0);
  if (!HasUnicode()) return false;
  for (const SCodeRange& range : m_collection->unicodes.GetRanges())
    FillUnicodeTable(table, range.first, range.last, range.value);
  // The table has room for one code point per CID, so a longer string gives only its first.
  for (const SCodeRange& range : m_collection->strings.GetRanges())
    FillUnicodeTable(table, range.first, range.last, GetFirstCodePoint(m_collection->pool.GetText(range.value)));
  return true;
}

void CCMapEncoding::GetUnicodeRanges(CUnicodeRangeBits& bits) const {
  std::ranges::fill(bits, 0);
  if (m_collection) AddUnicodeRangeBits(m_collection->unicodes.GetRanges(), bits);
}

uint32_t CCMapEncoding::GetCode(BSE::WChar unicode) const {
  // Only single units are searched; a character that is kept among the strings is not found.
  return m_collection ? FindCodeOfValue(m_collection->unicodes.GetRanges(), unicode) : NoCode;
}

int CCMapEncoding::GetCollectionSize() const {
  if (!m_collection) return 0;
  return std::max(GetEnd(m_collection->unicodes.GetRanges()), GetEnd(m_collection->strings.GetRanges()));
}

bool CCMapEncoding::IsIdentity() const {
  const size_t count = m_cids[OneByte].size() + m_cids[TwoBytes].size();
  // Without ranges of its own, a CMap is as much an identity as its parent. Otherwise a single
  // range must map the whole one-byte or two-byte code space to itself.
  if (count == 0) return m_parent && m_parent->IsIdentity();
  if (count > 1) return false;
  return m_cids[OneByte].empty() ? m_cids[TwoBytes][0] == SCodeRange{0, 0xFFFF, 0}
                                 : m_cids[OneByte][0] == SCodeRange{0, 0xFF, 0};
}

uint32_t CCMapEncoding::GetCID(ECodeLength length, uint32_t code) const {
  if (const SCodeRange* range = FindRange(m_cids[length], code)) return range->GetValue(code);
  // The parent's answer is final, its notdef ranges included. The notdef ranges below therefore
  // count only in a CMap without a parent.
  if (m_parent) return m_parent->GetCID(length, code);
  const SCodeRange* notdef = FindRange(m_notdefs[length], code);
  return notdef ? notdef->value : NoCode;
}

int CCMapEncoding::GetCodeBytes(uint32_t cid, unsigned char (&bytes)[2]) const {
  for (ECodeLength length : {OneByte, TwoBytes}) {
    const uint32_t code = FindCodeOfValue(m_cids[length], cid);
    if (code == NoCode) continue;
    // The low byte comes first: code 0x889F gives 0x9F, 0x88. For a one-byte code the second byte
    // is 0.
    bytes[0] = static_cast<unsigned char>(code);
    bytes[1] = static_cast<unsigned char>(code >> 8);
    return length + 1;
  }
  return m_parent ? m_parent->GetCodeBytes(cid, bytes) : 0;
}

int CCMapEncoding::GetCodeLength() const {
  const bool hasShort = !m_cids[OneByte].empty(), hasLong = !m_cids[TwoBytes].empty();
  const int own = hasShort == hasLong ? 0 : hasShort ? 1 : 2;
  // 0 stands for no single length: codes of both lengths, no own codes, or a parent that differs.
  return m_parent && m_parent->GetCodeLength() != own ? 0 : own;
}

CStandardCMapEncoding::CStandardCMapEncoding(const char* name) : m_record(FindCMapOrIdentity(name)) {
  for (ECodeLength length : {OneByte, TwoBytes}) {
    m_cids[length] = m_record.cids[length].GetRanges();
    m_notdefs[length] = m_record.notdefs[length].GetRanges();
  }
  // A parent name that is no CMap gives null and ends the recursion, so the table must not hold a
  // ring of parents.
  m_parent = Create(m_record.parent);
  SetOrdering(m_record.ordering);
}

std::unique_ptr<CStandardCMapEncoding> CStandardCMapEncoding::Create(const char* name) {
  // Checked here because the constructor would turn an unknown name into Identity-H.
  return CCJKTables::FindCMap(name) ? std::make_unique<CStandardCMapEncoding>(name) : nullptr;
}

int CStandardCMapEncoding::GetCodeCount() const {
  // One more than the highest code, taken from the CMap at the end of the chain of parents.
  return m_parent ? m_parent->GetCodeCount() : std::max(GetEnd(m_cids[OneByte]), GetEnd(m_cids[TwoBytes]));
}

}  // namespace PDF

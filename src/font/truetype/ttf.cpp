#include "font/truetype/ttf.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "bse/stream/stream.h"
#include "bse/string.h"
#include "bse/trace.h"

namespace TTF {

namespace {

constexpr uint32_t Collection = Tag("ttcf"), OpenType = Tag("OTTO"), AppleTrueType = Tag("true"), TrueType = 0x00010000;
constexpr uint32_t ChecksumMagic = 0xB1B0AFBA;
constexpr size_t HeaderSize = 12, RecordSize = 16;
constexpr size_t AdjustmentOffset = 8;  // of checkSumAdjustment in the head table

constexpr uint32_t KnownTables[] = {
    Tag("acnt"), Tag("avar"), Tag("bdat"), Tag("bhed"), Tag("bloc"), Tag("bsln"), Tag("cmap"), Tag("cvar"), Tag("cvt "),
    Tag("EBSC"), Tag("fdsc"), Tag("feat"), Tag("fmtx"), Tag("fpgm"), Tag("fvar"), Tag("gasp"), Tag("glyf"), Tag("gvar"),
    Tag("hdmx"), Tag("head"), Tag("hhea"), Tag("hmtx"), Tag("hsty"), Tag("just"), Tag("kern"), Tag("lcar"), Tag("loca"),
    Tag("maxp"), Tag("mort"), Tag("morx"), Tag("name"), Tag("opbd"), Tag("OS/2"), Tag("post"), Tag("prep"), Tag("prop"),
    Tag("trak"), Tag("vhea"), Tag("vmtx"), Tag("Zapf"), Tag("CFF "), Tag("VORG"), Tag("EBDT"), Tag("EBLC"), Tag("BASE"),
    Tag("GDEF"), Tag("GPOS"), Tag("GSUB"), Tag("JSTF"), Tag("DSIG"), Tag("LTSH"), Tag("PCLT"), Tag("VDMX")};

uint16_t GetUInt16(const unsigned char* p) { return uint16_t(p[0] << 8 | p[1]); }
uint32_t GetUInt32(const unsigned char* p) { return uint32_t(p[0]) << 24 | p[1] << 16 | p[2] << 8 | p[3]; }

void PutUInt32(unsigned char*& p, uint32_t value) {
  for (int shift = 24; shift >= 0; shift -= 8) *p++ = uint8_t(value >> shift);
}

uint32_t Align(uint32_t length) { return (length + 3) & ~3u; }

struct COffsetTable {
  uint32_t version = 0;
  int count = 0;
  const unsigned char* records = nullptr;

  // False when the file ends before it.
  bool Read(FONT::CBytes file, size_t offset) {
    if (offset > file.size() || file.size() - offset < HeaderSize) return false;
    const unsigned char* p = file.data() + offset;
    version = GetUInt32(p);
    records = p + HeaderSize;
    count = int(std::min<size_t>(GetUInt16(p + 4), (file.size() - offset - HeaderSize) / RecordSize));
    const uint32_t power = std::bit_floor(uint32_t(GetUInt16(p + 4)));
    if (power && (GetUInt16(p + 6) != uint16_t(16 * power) || GetUInt16(p + 8) != std::bit_width(power) - 1 ||
                  GetUInt16(p + 10) != uint16_t(16 * (GetUInt16(p + 4) - power))))
      BSE::Trace("E", "TTF", "Offset table contains invalid entries.");
    return true;
  }
};

// Texts are equal when they differ in blanks only.
bool EqualNames(const BSE::WChar* a, const BSE::WChar* b) {
  for (;; ++a, ++b) {
    while (*a == ' ') ++a;
    while (*b == ' ') ++b;
    if (*a != *b) return false;
    if (!*a) return true;
  }
}

bool HasName(const FONT::CFontData& file, size_t offset, const BSE::WChar* wanted) {
  COffsetTable table;
  if (!table.Read(file.GetBytes(), offset)) return false;
  for (int i = 0; i < table.count; ++i) {
    const unsigned char* record = table.records + i * RecordSize;
    if (GetUInt32(record) != Tag("name")) continue;
    CName name;
    name.Refer(file.GetPart(GetUInt32(record + 8), GetUInt32(record + 12)));
    name.Parse(nullptr);
    BSE::CWString family, subfamily, primary;
    std::vector<BSE::CWString> alternatives;
    name.GetNames(family, subfamily, primary, alternatives);
    return EqualNames(wanted, primary) ||
           std::ranges::any_of(alternatives, [&](const BSE::CWString& other) { return EqualNames(wanted, other); });
  }
  return false;
}

// Where the wanted member of a collection begins; the first one when there is none of that name.
size_t FindMember(const FONT::CFontData& file, const BSE::WChar* wanted) {
  const FONT::CBytes bytes = file.GetBytes();
  if (bytes.size() < 16) return bytes.size();
  const size_t count = std::min<size_t>(GetUInt32(bytes.data() + 8), (bytes.size() - 12) / 4);
  if (!count) return bytes.size();
  const unsigned char* offsets = bytes.data() + 12;
  if (wanted) {
    for (size_t i = 0; i < count; ++i)
      if (const size_t offset = GetUInt32(offsets + 4 * i); HasName(file, offset, wanted)) return offset;
    BSE::Trace("I", "TTF", "Font \"%S\" not found in collection.", wanted);
  }
  return GetUInt32(offsets);
}

}  // namespace

CTTF::CTTF()
    : m_members{{Tag("cmap"), &cmap}, {Tag("head"), &head}, {Tag("hhea"), &hhea}, {Tag("hmtx"), &hmtx},
                {Tag("maxp"), &maxp}, {Tag("name"), &name}, {Tag("OS/2"), &OS_2}, {Tag("post"), &post},
                {Tag("glyf"), &glyf}, {Tag("loca"), &loca}, {Tag("cvt "), &cvt},  {Tag("prep"), &prep},
                {Tag("fpgm"), &fpgm}, {Tag("vhea"), &vhea}, {Tag("vmtx"), &vmtx}} {}

CTable* CTTF::FindTable(uint32_t tag) const {
  const auto found = std::ranges::find(directory, tag, &CEntry::tag);
  return found == directory.end() ? nullptr : found->table;
}

void CTTF::SetTable(uint32_t tag, CTable* pTable) {
  auto found = std::ranges::find(directory, tag, &CEntry::tag);
  if (found == directory.end()) {
    if (directory.size() == MaxTables) return;
    found = directory.emplace(directory.end());
  }
  if (found->owned.get() == pTable) return;
  *found = {tag, 0, 0, pTable ? pTable->GetLength() : 0, pTable, nullptr};
}

void CTTF::RemoveTable(uint32_t tag) {
  const auto found = std::ranges::find(directory, tag, &CEntry::tag);
  if (found == directory.end()) return;
  if (found->table) found->table->Clear();
  directory.erase(found);
}

bool CTTF::Read(BSE::IStream* pStream, const unsigned short* memberName, bool checkGlyphs) {
  return Read(FONT::CFontData::Read(pStream), memberName, checkGlyphs);
}

bool CTTF::Read(const FONT::CFontData& file, const unsigned short* memberName, bool checkGlyphs) {
  for (CEntry& entry : directory)
    if (entry.table) entry.table->Clear();
  directory.clear();
  repaired = false;

  const FONT::CBytes bytes = file.GetBytes();
  const bool isCollection = bytes.size() >= 4 && GetUInt32(bytes.data()) == Collection;
  COffsetTable table;
  if (!table.Read(bytes, isCollection ? FindMember(file, memberName) : 0)) return false;
  sfntVersion = table.version;
  if (sfntVersion != TrueType && sfntVersion != AppleTrueType && sfntVersion != OpenType) return false;

  for (int i = 0; i < table.count && directory.size() < MaxTables; ++i) {
    const unsigned char* record = table.records + i * RecordSize;
    const uint32_t tag = GetUInt32(record), offset = GetUInt32(record + 8), length = GetUInt32(record + 12);
    if (std::ranges::find(KnownTables, tag) == std::end(KnownTables) || length >= bytes.size() || FindTable(tag))
      continue;
    CEntry& entry = directory.emplace_back();
    entry.tag = tag;
    entry.checksum = GetUInt32(record + 4);
    entry.offset = offset;
    entry.length = length;
    if (!length && tag != Tag("glyf")) continue;
    const auto member = std::ranges::find(m_members, tag, &CMember::tag);
    if (member == m_members.end()) entry.owned = std::make_unique<CTable>();
    entry.table = entry.owned ? entry.owned.get() : member->table;
    entry.table->Refer(file.GetPart(offset, length));
    if (entry.table->GetLength() == length) continue;
    BSE::Trace("I", "TTF", "TTF: Unable to read data of table 0x%08x", tag);
    repaired = true;
    if (tag != Tag("glyf")) entry.table->SetLength(0);  // glyphs before the break are still good
  }
  fontSize = bytes.size();

  for (CTable* member :
       std::initializer_list<CTable*>{&cmap, &head, &hhea, &maxp, &hmtx, &name, &OS_2, &post, &vhea, &vmtx})
    member->Parse(this);
  head.checkSumAdjustment = 0;
  if (BSE::CTracer::IsEnabled())
    BSE::Trace("I", "TTF", "Reading TrueType font \"%S\"...", name.FindName(1, 3).GetData());
  return IsOpenTypeCFF() || Check(checkGlyphs);
}

FONT::CFontData CTTF::Build() {
  int count = 0;
  uint64_t size = HeaderSize;
  head.checkSumAdjustment = 0;
  // Metrics may correct the header they belong to, which is why those come last.
  for (bool headers : {false, true})
    for (CEntry& entry : directory) {
      if (!entry.table || headers != (entry.table == &hhea || entry.table == &vhea)) continue;
      if (!entry.table->GetLength()) entry.table->Serialize(this);
      ++count;
    }
  for (const CEntry& entry : directory)
    if (entry.table) size += RecordSize + Align(entry.table->GetLength());
  if (size > UINT32_MAX) return {};
  sfntVersion = m_writeVersion;
  std::ranges::sort(directory, {}, &CEntry::tag);

  std::shared_ptr<unsigned char[]> block(new unsigned char[size]);
  unsigned char* p = block.get();
  const uint32_t power = std::bit_floor(uint32_t(count));
  PutUInt32(p, sfntVersion);
  PutUInt32(p, uint32_t(count) << 16 | 16 * power);
  PutUInt32(p, power ? uint32_t(std::bit_width(power) - 1) << 16 | 16 * (count - power) : 0);

  uint32_t position = uint32_t(HeaderSize + RecordSize * count), sum = 0;
  unsigned char* adjustment = nullptr;
  for (CEntry& entry : directory) {
    if (!entry.table) continue;
    const uint32_t length = entry.table->GetLength();
    unsigned char* target = block.get() + position;
    if (length) memcpy(target, entry.table->GetData(), length);
    memset(target + length, 0, Align(length) - length);
    entry.checksum = entry.table->CalcChecksum();
    if (entry.table == &head && length >= AdjustmentOffset + 4) {
      adjustment = target + AdjustmentOffset;
      entry.checksum -= GetUInt32(adjustment);
    }
    entry.offset = position;
    entry.length = length;
    for (uint32_t field : {entry.tag, entry.checksum, entry.offset, entry.length}) PutUInt32(p, field);
    sum += entry.checksum;
    position += Align(length);
  }
  for (const unsigned char* word = block.get(); word != p; word += 4) sum += GetUInt32(word);
  head.checkSumAdjustment = ChecksumMagic - sum;
  if (adjustment) PutUInt32(adjustment, head.checkSumAdjustment);
  fontSize = size;
  const unsigned char* data = block.get();
  return {std::move(block), {data, size}};
}

bool CTTF::Write(BSE::IStream* pStream) {
  if (!BSE::IsValidStream(pStream)) return false;
  const FONT::CFontData file = Build();
  return file && pStream->WriteAll(file.GetData(), file.GetSize());
}

}  // namespace TTF

namespace OTF {

COTF::COTF() {
  sfntVersion = m_writeVersion = TTF::Tag("OTTO");
  m_members.push_back({TTF::Tag("CFF "), &cff});
}

}  // namespace OTF

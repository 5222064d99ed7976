/*
 * Reads a font file into a directory of tables and writes that directory out as a new file.
 * Reading refers the tables to their bytes in the file, parses the decoded ones in order of
 * dependence and then checks the font, unless its outlines are CFF. Writing first serialises the
 * tables whose bytes were emptied, then adds up the size, sorts the directory by tag and copies
 * the tables behind it, noting their new offsets, lengths and checksums.
 */
#include "font/truetype/ttf.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "bse/big_endian.h"
#include "bse/stream/stream.h"
#include "bse/system/trace.h"
#include "font/truetype/font_names.h"

namespace TTF {

namespace {

using BSE::GetUInt32;

constexpr uint32_t ChecksumMagic = 0xB1B0AFBA;
constexpr size_t HeaderSize = COffsetTable::HeaderSize, RecordSize = COffsetTable::RecordSize;
constexpr size_t AdjustmentOffset = 8;  // of checkSumAdjustment in the head table

// Tables with other tags are dropped on reading, so a rewritten font lacks them unless SetTable
// adds them.
constexpr uint32_t KnownTables[] = {
    Tag("acnt"), Tag("avar"), Tag("bdat"), Tag("bhed"), Tag("bloc"), Tag("bsln"), Tag("cmap"), Tag("cvar"), Tag("cvt "),
    Tag("EBSC"), Tag("fdsc"), Tag("feat"), Tag("fmtx"), Tag("fpgm"), Tag("fvar"), Tag("gasp"), Tag("glyf"), Tag("gvar"),
    Tag("hdmx"), Tag("head"), Tag("hhea"), Tag("hmtx"), Tag("hsty"), Tag("just"), Tag("kern"), Tag("lcar"), Tag("loca"),
    Tag("maxp"), Tag("mort"), Tag("morx"), Tag("name"), Tag("opbd"), Tag("OS/2"), Tag("post"), Tag("prep"), Tag("prop"),
    Tag("trak"), Tag("vhea"), Tag("vmtx"), Tag("Zapf"), Tag("CFF "), Tag("VORG"), Tag("EBDT"), Tag("EBLC"), Tag("BASE"),
    Tag("GDEF"), Tag("GPOS"), Tag("GSUB"), Tag("JSTF"), Tag("DSIG"), Tag("LTSH"), Tag("PCLT"), Tag("VDMX")};

void PutUInt32(unsigned char*& p, uint32_t value) { p = BSE::PutNumber(p, value, 4); }

// Where the font begins: in a collection the member of that name, or else the first one.
size_t FindFont(const FONT::CFontData& file, const BSE::WChar* wanted) {
  const std::vector<uint32_t> offsets = GetMemberOffsets(file.GetBytes());
  if (offsets.empty()) return 0;
  if (wanted) {
    BSE::CWString primary;
    std::vector<BSE::CWString> others;
    for (uint32_t offset : offsets)
      if (ReadFontNames(file, offset, primary, others) && IsOneOfNames(wanted, primary, others)) return offset;
    BSE::Trace("I", "TTF", "Font \"%S\" not found in collection.", wanted);
  }
  return offsets.front();
}

}  // namespace

CTTF::CTTF()
    : m_members{{Tag("cmap"), &cmap}, {Tag("head"), &head}, {Tag("hhea"), &hhea}, {Tag("hmtx"), &hmtx},
                {Tag("maxp"), &maxp}, {Tag("name"), &name}, {Tag("OS/2"), &OS_2}, {Tag("post"), &post},
                {Tag("glyf"), &glyf}, {Tag("loca"), &loca}, {Tag("cvt "), &cvt},  {Tag("prep"), &prep},
                {Tag("fpgm"), &fpgm}, {Tag("vhea"), &vhea}, {Tag("vmtx"), &vmtx}} {}

CTable* CTTF::FindTable(uint32_t tag) const {
  const auto found = std::ranges::find(directory, tag, &SEntry::tag);
  return found == directory.end() ? nullptr : found->table;
}

void CTTF::SetTable(uint32_t tag, CTable* table) {
  auto found = std::ranges::find(directory, tag, &SEntry::tag);
  if (found == directory.end()) {
    if (directory.size() == MaxTables) return;
    found = directory.emplace(directory.end());
  }
  // Assigning to the entry frees the table it owns, so setting that same table again must stop
  // here.
  if (found->owned.get() == table) return;
  *found = {tag, 0, 0, table ? table->GetLength() : 0, table, nullptr};
}

void CTTF::RemoveTable(uint32_t tag) {
  const auto found = std::ranges::find(directory, tag, &SEntry::tag);
  if (found == directory.end()) return;
  // A member table outlives its entry, so its bytes have to be dropped separately.
  if (found->table) found->table->Clear();
  directory.erase(found);
}

bool CTTF::Read(BSE::IStream* stream, const char16_t* memberName, bool checkGlyphs) {
  return Read(FONT::CFontData::Read(stream), memberName, checkGlyphs);
}

bool CTTF::Read(const FONT::CFontData& file, const char16_t* memberName, bool checkGlyphs) {
  // Member tables live on between fonts; left filled, those missing from the new file would be
  // parsed from old bytes.
  for (SEntry& entry : directory)
    if (entry.table) entry.table->Clear();
  directory.clear();
  repaired = isCutOff = false;

  const COffsetTable records(file, FindFont(file, memberName));
  sfntVersion = records.GetVersion();
  if (sfntVersion != TrueTypeVersion && sfntVersion != AppleVersion && sfntVersion != OpenTypeVersion) return false;
  if (!records.HasValidSearchValues()) BSE::Trace("E", "TTF", "Offset table contains invalid entries.");
  for (int i = 0; i < records.GetCount() && directory.size() < MaxTables; ++i) ReadTable(file, records[i]);
  fontSize = file.GetSize();

  // hmtx needs numGlyphs of maxp and numberOfHMetrics of hhea, and vmtx likewise needs maxp and
  // vhea. Members that the file lacks are parsed too, with length 0, which resets the counts in
  // maxp, hhea and vhea.
  for (CTable* member :
       std::initializer_list<CTable*>{&cmap, &head, &hhea, &maxp, &hmtx, &name, &OS_2, &post, &vhea, &vmtx})
    member->Parse(this);
  head.checkSumAdjustment = 0;
  if (BSE::CTracer::IsEnabled())
    BSE::Trace("I", "TTF", "Reading TrueType font \"%S\"...", name.FindName(CName::FamilyID, Windows).GetData());
  return IsOpenTypeCFF() || Check(checkGlyphs);
}

void CTTF::ReadTable(const FONT::CFontData& file, const COffsetTable::CRecord& record) {
  const uint32_t tag = record.tag;
  if (std::ranges::find(KnownTables, tag) == std::end(KnownTables) || FindTable(tag)) return;
  if (!record.length && tag != Tag("glyf")) return;
  // Of a table that the end of the file cuts off, what lies before is still good: glyphs, metrics, characters.
  const FONT::CFontData bytes = file.GetPart(record.offset, record.length);
  const auto member = std::ranges::find(m_members, tag, &SMember::tag);
  if (bytes.GetSize() < record.length) {
    BSE::Trace("I", "TTF", "TTF: Unable to read data of table 0x%08x", tag);
    repaired = true;
    isCutOff |= tag == Tag("glyf") || tag == Tag("loca");
    const bool isProgram = tag == Tag("fpgm") || tag == Tag("prep");
    // Cut fpgm and prep programs are dropped, and so are tables without a member, except CFF; what
    // remains of the other members is kept. If a record claims 100 bytes and the file holds 60 of
    // them, hmtx goes on with 60.
    if (!bytes || isProgram || (member == m_members.end() && tag != Tag("CFF "))) return;
  }
  SEntry& entry = directory.emplace_back(tag, record.checksum, record.offset, record.length);
  // Owned tables are allocated one by one, so the table pointer stays good when the directory
  // grows or is sorted.
  if (member == m_members.end()) entry.owned = std::make_unique<CTable>();
  entry.table = entry.owned ? entry.owned.get() : member->table;
  entry.table->Refer(bytes);
}

// Length 0 is the mark of a changed table. Those that Serialize does not fill, such as raw ones,
// stay empty.
void CTTF::SerializeChangedTables() {
  // Metrics may correct the header they belong to, which is why those come last.
  for (bool headers : {false, true})
    for (SEntry& entry : directory)
      if (entry.table && !entry.table->GetLength() && headers == (entry.table == &hhea || entry.table == &vhea))
        entry.table->Serialize(this);
}

FONT::CFontData CTTF::Build() {
  head.checkSumAdjustment = 0;
  SerializeChangedTables();
  // Comes after the other tables, so that head takes up any change they make to its fields.
  Refresh(head);
  int count = 0;
  // Counted in 64 bits, so that the test against UINT32_MAX sees an overflow. A table of 54 bytes
  // adds 16 for its record and 56 for its padded data.
  uint64_t size = HeaderSize;
  for (const SEntry& entry : directory) {
    if (!entry.table) continue;
    size += RecordSize + Align(entry.table->GetLength());
    ++count;
  }
  if (size > UINT32_MAX) return {};
  sfntVersion = IsOpenTypeCFF() ? OpenTypeVersion : TrueTypeVersion;
  // The format wants the records in ascending order of tag; WriteFile lays out the data in the
  // same order.
  std::ranges::sort(directory, {}, &SEntry::tag);

  fontSize = size;
  // The memory is not cleared, so WriteFile has to fill each byte, padding included.
  const auto file = std::make_shared_for_overwrite<unsigned char[]>(size);
  WriteFile(file.get(), count);
  return {file, {file.get(), size}};
}

// Notes in the directory where each table comes to lie.
void CTTF::WriteFile(unsigned char* file, int tableCount) {
  unsigned char* p = file;
  PutUInt32(p, sfntVersion);
  const SSearchValues search(tableCount, RecordSize);
  for (uint16_t field : {uint16_t(tableCount), search.searchRange, search.entrySelector, search.rangeShift})
    p = BSE::PutNumber(p, field, 2);

  uint32_t position = uint32_t(HeaderSize + RecordSize * tableCount), sum = 0;
  unsigned char* adjustment = nullptr;
  for (SEntry& entry : directory) {
    if (!entry.table) continue;
    const uint32_t length = entry.table->GetLength();
    unsigned char* target = file + position;
    if (length) memcpy(target, entry.table->GetData(), length);
    memset(target + length, 0, Align(length) - length);
    entry.checksum = entry.table->CalcChecksum();
    if (entry.table == &head && length >= AdjustmentOffset + 4) {
      adjustment = target + AdjustmentOffset;
      // The checksum of head is defined with the adjustment taken as 0, so that word is taken out
      // again.
      entry.checksum -= GetUInt32(adjustment);
    }
    entry.offset = position;
    entry.length = length;
    for (uint32_t field : {entry.tag, entry.checksum, entry.offset, entry.length}) PutUInt32(p, field);
    sum += entry.checksum;
    position += Align(length);
  }
  // The tables are already in sum; this adds the header and records, at whose end p now stands.
  for (const unsigned char* word = file; word != p; word += 4) sum += GetUInt32(word);
  // Makes the words of the finished file add up to ChecksumMagic modulo 2^32; a sum one above it
  // gives 0xFFFFFFFF.
  head.checkSumAdjustment = ChecksumMagic - sum;
  if (adjustment) PutUInt32(adjustment, head.checkSumAdjustment);
}

bool CTTF::Write(BSE::IStream* stream) {
  // Tested first, because Build changes the tables and the directory.
  if (!BSE::IsValidStream(stream)) return false;
  const FONT::CFontData file = Build();
  return file && stream->WriteAll(file.GetData(), file.GetSize());
}

}  // namespace TTF

namespace OTF {

COTF::COTF() {
  sfntVersion = TTF::OpenTypeVersion;
  // With this member, ReadTable refers the CFF bytes to cff instead of making a raw table of them.
  m_members.push_back({TTF::Tag("CFF "), &cff});
}

}  // namespace OTF

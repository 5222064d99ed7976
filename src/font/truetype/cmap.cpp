/*
 * Decodes a cmap table into subtables that can be edited, builds new ones of format 4, and lays
 * them all out again. Parsing collects the encoding records first and then visits each subtable at
 * its offset. Writing goes the other way: sizes fix the offsets, then come the header, the records
 * and the subtables. Both move the table's one read and write position, so the order of reads and
 * writes is the order of the fields. The size computed for a subtable must match what is written
 * for it, or the next one would overlap it or leave a gap.
 */
#include "font/truetype/cmap.h"

#include <algorithm>
#include <bit>

#include "bse/big_endian.h"
#include "bse/system/trace.h"
#include "font/truetype/offset_table.h"

namespace TTF {

namespace {

// Records may share a subtable; what they decode to together is kept within this many times the table.
constexpr size_t MaxGrowth = 16;
constexpr size_t MostRecords = 100;  // FreeType looks through the whole subtable for each
constexpr int ByteCodeCount = 256;
constexpr int SubtableHeaderSize = 6;                                     // of a subtable: format, length and language
constexpr int SubHeadersOffset = SubtableHeaderSize + 2 * ByteCodeCount;  // in format 2

// Format 14 has its 32-bit length right behind the format, while 8 to 13 have a reserved field
// between. The result is cut to the end of the table; 0 means that the format is unknown or the
// length field lies outside.
uint32_t GetRawLength(const CTable& table, uint32_t offset, int format) {
  const uint32_t at = format == 14 ? 2 : 4;
  if (format < 8 || format > 14 || uint64_t(offset) + at + 4 > table.GetLength()) return 0;
  return std::min(BSE::GetUInt32(table.GetData() + offset + at), table.GetLength() - offset);
}

// Bytes that SerializeSubTable will write. Format 4 with 2 segments and 3 glyphs takes 16 + 16 + 6
// = 38. The result is 0 for a format that was neither decoded nor kept as bytes.
uint32_t GetSize(const CCMapSubTable& t) {
  switch (t.format) {
    case 0:
      return SubtableHeaderSize + ByteCodeCount;
    case 2:
      return uint32_t(SubHeadersOffset + 8 * t.subHeaders.size() + 2 * t.glyphs.size());
    case 4:
      return uint32_t(16 + 8 * t.segments.size() + 2 * t.glyphs.size());
    case 6:
      return uint32_t(10 + 2 * t.glyphs.size());
    default:
      return uint32_t(t.bytes.GetSize());
  }
}

}  // namespace

bool CCMapSubTable::Fits() const { return GetSize(*this) <= UINT16_MAX; }

CCMapSubTable CCMapSubTable::MakeEmpty(int newFormat) const {
  CCMapSubTable map;
  map.platformID = platformID;
  map.encodingID = encodingID;
  map.language = language;
  map.format = uint16_t(newFormat);
  return map;
}

CCMapSubTable CCMapSubTable::MakeWindows(int encoding) {
  CCMapSubTable map;
  map.platformID = Windows;
  map.encodingID = uint16_t(encoding);
  map.format = 4;
  return map;
}

CCMapSubTable CCMapSubTable::MakeWindows(int encoding, uint16_t first, std::span<const uint16_t> runGlyphs) {
  CCMapSubTable map = MakeWindows(encoding);
  map.AddSegment(first, runGlyphs);
  map.EndSegments();
  return map;
}

// The delta works modulo 65536: codes from 0x41 with glyphs from 3 get -62, so 0x42 leads to 4.
void CCMapSubTable::AddSegment(uint16_t first, uint16_t last, uint16_t firstGlyph) {
  segments.push_back({last, first, int16_t(firstGlyph - first), 0});
}

// Until the number of segments is known, the range offset is 1 + the place in the array.
void CCMapSubTable::AddSegment(uint16_t first, std::span<const uint16_t> runGlyphs) {
  // An empty run would otherwise end one code before it starts.
  if (runGlyphs.empty()) return;
  segments.push_back({uint16_t(first + runGlyphs.size() - 1), first, 0, uint16_t(1 + glyphs.size())});
  glyphs.insert(glyphs.end(), runGlyphs.begin(), runGlyphs.end());
}

// To be called once, after the last segment: a second call would take finished offsets for places
// in the array.
void CCMapSubTable::EndSegments() {
  // Comes before the loop because it adds an offset slot that the others must count. Its delta
  // becomes 1, which takes 0xFFFF to glyph 0.
  AddSegment(0xFFFF, 0xFFFF, 0);
  // An offset counts bytes from its own slot, over the remaining slots, into the glyph array. For
  // segment 1 of 3 with place 1 that is 2 * (3 - 1 + 1 - 1) = 4.
  for (size_t i = 0; i < segments.size(); ++i)
    if (uint16_t& place = segments[i].idRangeOffset) place = uint16_t(2 * (segments.size() - i + place - 1));
  sorted = true;
}

bool CCMap::Parse(CTTF* font) {
  subTables.clear();
  if (!GetLength()) return false;
  position = 0;
  version = ReadUInt16();
  for (int count = ReadUInt16(); count; --count) {
    CSubTable subTable;
    subTable.platformID = ReadUInt16();
    subTable.encodingID = ReadUInt16();
    subTable.offset = ReadUInt32();
    // Subtables lie behind the records, so a table that ends with or within them loses all its
    // records, yet still counts as parsed.
    if (position >= GetLength()) {
      BSE::Trace("E", "TTF", "Invalid cmap table, no cmaps.");
      subTables.clear();
      return true;
    }
    if (uint64_t(subTable.offset) + 2 < GetLength())
      subTables.push_back(std::move(subTable));
    else
      BSE::Trace("E", "TTF", "Encoding offset points outside of cmap table.");
  }
  const bool hasTooMany = subTables.size() > MostRecords;
  if (hasTooMany) subTables.resize(MostRecords);
  size_t size = 0;
  for (size_t i = 0; i < subTables.size(); ++i) {
    ParseSubTable(subTables[i]);
    size += GetSize(subTables[i]);
    // A table of 1000 bytes may decode to 81536. The subtable that goes beyond the limit is
    // dropped along with those after it.
    if (size <= MaxGrowth * GetLength() + 65536) continue;
    subTables.resize(i);
    break;
  }
  if (hasTooMany) {
    MarkChanged();
    font->repaired = true;
  }
  return true;
}

bool CCMap::ParseSubTable(CSubTable& t) {
  position = t.offset;
  t.format = ReadUInt16();
  if (t.format != 0 && t.format != 2 && t.format != 4 && t.format != 6) {
    const uint32_t length = GetRawLength(*this, t.offset, t.format);
    // The part starts at the format field, so it can be written back whole.
    if (length) t.bytes = Share().GetPart(t.offset, length);
    return false;
  }
  t.length = ReadUInt16();
  t.language = ReadUInt16();
  switch (t.format) {
    case 0:
      t.glyphs.resize(ByteCodeCount);
      for (uint16_t& glyph : t.glyphs) glyph = GetByte();
      break;
    case 2:
      ParseFormat2(t);
      break;
    case 4:
      ParseFormat4(t);
      break;
    default:
      t.firstCode = ReadUInt16();
      // The count has 16 bits, so a wrong one costs at most 131070 bytes before Parse adds up the
      // sizes.
      t.glyphs.resize(ReadUInt16());
      for (uint16_t& glyph : t.glyphs) glyph = ReadUInt16();
  }
  return true;
}

void CCMap::ParseFormat2(CSubTable& t) {
  t.subHeaderKeys.resize(ByteCodeCount);
  for (uint16_t& key : t.subHeaderKeys) key = ReadUInt16();
  // A key is 8 times the index of its subheader, so a highest key of 24 means 4 subheaders.
  const int count = *std::ranges::max_element(t.subHeaderKeys) / 8 + 1;
  const int used = SubHeadersOffset + 8 * count;
  if (used >= t.length) return;
  t.subHeaders.resize(count);
  int glyphCount = 0;
  for (int i = 0; i < count; ++i) {
    CSubTable::SSubHeader& header = t.subHeaders[i];
    // The braces guarantee reading from left to right, which the field order depends on.
    header = {ReadUInt16(), ReadUInt16(), ReadInt16(), ReadUInt16()};
    // The range offset counts from its own field, 6 bytes into the subheader. For the last of 2
    // subheaders an offset of 2 gives (2 + 6 - 8) / 2 = 0, the first glyph.
    const int first = (header.idRangeOffset + 6 + 8 * (i - count)) / 2;
    glyphCount = std::max(glyphCount, first + header.entryCount);
  }
  if (2 * glyphCount > t.length - used) return;
  t.glyphs.resize(glyphCount);
  for (uint16_t& glyph : t.glyphs) glyph = ReadUInt16();
}

void CCMap::ParseFormat4(CSubTable& t) {
  size_t count = ReadUInt16() / 2;
  position += 6;  // search values, which follow from the count
  // Segments stay empty here, and CTTF::Check removes such a subtable as damaged.
  if (!count) {
    t.reservedPad = ReadUInt16();
    return;
  }
  const uint32_t length = GetLength();
  // Each segment needs at least an end code of 2 bytes, so the rest of the table limits the count
  // before memory is taken.
  count = std::min<size_t>(count, position < length ? (length - position) / 2 : 0);
  t.segments.resize(count);
  for (auto& segment : t.segments) segment.endCode = ReadUInt16();
  t.reservedPad = ReadUInt16();
  size_t read = 0;
  for (; read < count && position < length; ++read) t.segments[read].startCode = ReadUInt16();
  t.segments.resize(read);
  for (auto& segment : t.segments) segment.idDelta = ReadInt16();
  for (auto& segment : t.segments) segment.idRangeOffset = ReadUInt16();
  if (position < length) {
    const uint32_t used = position - t.offset;
    // The subtable's own length is often too small, or has overflowed: the segments tell how far the glyphs go.
    int64_t wanted = int64_t(t.length) - used;
    // Finds where each listed run ends, in bytes from the start of the array. Segment 1 of 3 with
    // offset 4 and codes 10 to 14 ends at 4 + 2 * (1 - 3 + 5) = 10, which is 5 glyphs.
    for (size_t i = 0; i < read; ++i)
      if (const auto& s = t.segments[i]; s.idRangeOffset && s.idRangeOffset != 0xFFFF && s.startCode != 0xFFFF)
        wanted = std::max(wanted, s.idRangeOffset + 2 * (int64_t(i) - int64_t(read) + s.endCode - s.startCode + 1));
    const uint32_t left = uint32_t(std::clamp<int64_t>(wanted, 0, length - position));
    t.glyphs.resize(left / 2);
    for (uint16_t& glyph : t.glyphs) glyph = ReadUInt16();
  }
  // Keeps the rule that the last segment reaches 0xFFFF, which IsDamaged relies on when it leaves
  // that one out of its test.
  if (t.segments.empty() || t.segments.back().endCode < 0xFFFF) {
    // The range offsets count from their own place to the glyphs behind the last segment.
    for (auto& segment : t.segments)
      if (segment.idRangeOffset && segment.idRangeOffset != 0xFFFF) segment.idRangeOffset += 2;
    t.segments.push_back({0xFFFF, 0xFFFF, 1, 0});
  }
  // Ranges may touch but not share a code: 10 to 20 may be followed by 21, not by 20.
  auto overlap = [](const auto& a, const auto& b) { return a.startCode > a.endCode || a.endCode >= b.startCode; };
  t.sorted = std::ranges::adjacent_find(t.segments, overlap) == t.segments.end();
}

bool CCMap::Serialize(CTTF*) {
  std::vector<CSubTable*> written;
  for (CSubTable& t : subTables) {
    if (GetSize(t))
      written.push_back(&t);
    else
      BSE::Trace("E", "TTF", "Unable to serialize format %d cmap.", t.format);
  }
  // The header has 4 bytes and each record 8, so with 2 records the first subtable starts at 20.
  // Subtables that shared an offset when read are written separately.
  uint64_t offset = 4 + 8 * written.size();
  for (CSubTable* t : written) {
    const uint32_t size = GetSize(*t);
    // Kept bytes carry their own length. A larger size is capped to fit the field; for format 4,
    // ParseFormat4 finds the glyphs through the segments.
    if (!t->bytes) t->length = uint16_t(std::min<uint32_t>(size, 0xFFFF));
    t->offset = uint32_t(offset);
    offset += size;
  }
  if (offset > UINT32_MAX) return false;
  SetLength(uint32_t(offset));
  position = 0;
  WriteUInt16(version);
  WriteUInt16(uint16_t(written.size()));
  for (const CSubTable* t : written) {
    WriteUInt16(t->platformID);
    WriteUInt16(t->encodingID);
    WriteUInt32(t->offset);
  }
  for (const CSubTable* t : written) SerializeSubTable(*t);
  return true;
}

void CCMap::SerializeSubTable(const CSubTable& t) {
  position = t.offset;
  if (t.bytes) {
    std::ranges::copy(t.bytes.GetBytes(), GetWritableData() + position);
    return;
  }
  for (uint16_t field : {t.format, t.length, t.language}) WriteUInt16(field);
  switch (t.format) {
    case 0:
      // Returns at once because its glyphs are single bytes; the other formats share the loop of
      // 16-bit glyphs below.
      return SerializeFormat0(t);
    case 2:
      SerializeFormat2(t);
      break;
    case 4:
      SerializeFormat4(t);
      break;
    default:
      WriteUInt16(t.firstCode);
      WriteUInt16(uint16_t(t.glyphs.size()));
  }
  for (uint16_t glyph : t.glyphs) WriteUInt16(glyph);
}

// Missing codes are filled with 0, as GetSize counts on 256 entries.
void CCMap::SerializeFormat0(const CSubTable& t) {
  for (size_t code = 0; code < ByteCodeCount; ++code) {
    const int glyph = code < t.glyphs.size() ? t.glyphs[code] : 0;
    if (glyph > UINT8_MAX) BSE::Trace("E", "TTF", "Byte overflow in format 0 cmap (CID %d, GID %d).", int(code), glyph);
    PutByte(uint8_t(glyph));
  }
}

void CCMap::SerializeFormat2(const CSubTable& t) {
  for (size_t i = 0; i < ByteCodeCount; ++i) WriteUInt16(i < t.subHeaderKeys.size() ? t.subHeaderKeys[i] : 0);
  for (const auto& header : t.subHeaders)
    for (uint16_t field : {header.firstCode, header.entryCount, uint16_t(header.idDelta), header.idRangeOffset})
      WriteUInt16(field);
}

// The search values are made anew from the segment count, as parsing skips them.
void CCMap::SerializeFormat4(const CSubTable& t) {
  const SSearchValues search(t.segments.size(), sizeof(uint16_t));
  for (uint16_t field : {uint16_t(2 * t.segments.size()), search.searchRange, search.entrySelector, search.rangeShift})
    WriteUInt16(field);
  for (const auto& segment : t.segments) WriteUInt16(segment.endCode);
  WriteUInt16(t.reservedPad);
  for (const auto& segment : t.segments) WriteUInt16(segment.startCode);
  for (const auto& segment : t.segments) WriteUInt16(uint16_t(segment.idDelta));
  for (const auto& segment : t.segments) WriteUInt16(segment.idRangeOffset);
}

}  // namespace TTF

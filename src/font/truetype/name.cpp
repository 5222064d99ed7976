/*
 * Reads, writes and picks the names in a font's name table. Parse keeps the records with offsets
 * into the table's bytes, which stay shared in m_strings, and GetUnits decodes a text when it is
 * asked for. Records made by AddName or changed by MoveToWindows carry their text themselves, and
 * it takes precedence over the file's bytes. Serialize lays the strings out anew from both kinds,
 * and GetNames chooses one primary name and a sorted list of alternatives.
 */
#include <algorithm>
#include <string_view>

#include "bse/system/trace.h"
#include "bse/text/string.h"
#include "font/encoding/glyph_list.h"
#include "font/encoding/simple_encoding.h"
#include "font/truetype/cmap.h"
#include "font/truetype/font_names.h"
#include "font/truetype/tables.h"

namespace TTF {

namespace {

constexpr uint32_t NameHeaderSize = 6, NameRecordSize = 12;
// This gives 5460 records, which end at byte 65,526, still within the 16 bits of the offset to the
// strings.
constexpr size_t MaxRecords = UINT16_MAX / NameRecordSize - 1;  // the strings could not follow more
constexpr size_t MaxNameLength = 512;                           // in bytes; all records may point at the same 64 KB

bool Equals(const BSE::CWString& text, std::u16string_view other) { return std::ranges::equal(text.GetView(), other); }

// The platform counts too, because Macintosh text takes one byte per unit and other text two, so
// the same bytes mean different text.
bool ShareText(const CName::CRecord& a, const CName::CRecord& b) {
  return a.text.empty() && b.text.empty() && a.offset == b.offset && a.length == b.length &&
         a.IsMacintosh() == b.IsMacintosh();
}

}  // namespace

bool CName::Parse(CTTF*) {
  records.clear();
  m_strings = {};
  if (!GetLength()) return false;
  position = 0;
  format = ReadUInt16();
  const int count = ReadUInt16();
  m_stringOffset = ReadUInt16();
  for (int i = 0; i < count; ++i) {
    CRecord record;
    for (uint16_t* field :
         {&record.platformID, &record.encodingID, &record.languageID, &record.nameID, &record.length, &record.offset})
      *field = ReadUInt16();
    // A list of records that reaches the end of the table leaves no room for strings, so the names
    // already read are discarded too. The result is still true: the table exists, without names.
    if (position >= GetLength()) {
      BSE::Trace("E", "TTF", "Invalid name table, no names.");
      records.clear();
      return true;
    }
    if (record.offset >= GetLength()) {
      BSE::Trace("E", "TTF", "Name record offset points outside of name table.");
      continue;
    }
    const uint32_t start = std::min(uint32_t(m_stringOffset) + record.offset, GetLength());
    record.length = uint16_t(std::min<uint32_t>(record.length, GetLength() - start));
    if (records.size() < MaxRecords) records.push_back(std::move(record));
  }
  m_strings = Share();
  return true;
}

// The length limit is in bytes and applies to text from the file, not to a record's own. Macintosh
// codes are returned unconverted; in two-byte text an odd last byte is left out, so 5 bytes give 2
// units.
std::vector<char16_t> CName::GetUnits(const CRecord& record, size_t maxLength) const {
  if (!record.text.empty()) return record.text;
  const FONT::CFontData bytes =
      m_strings.GetPart(size_t(m_stringOffset) + record.offset, std::min<size_t>(record.length, maxLength));
  std::vector<char16_t> units;
  if (record.IsMacintosh()) {
    units.assign(bytes.GetData(), bytes.GetData() + bytes.GetSize());
  } else {
    units.reserve(bytes.GetSize() / 2);
    for (size_t i = 0; i + 1 < bytes.GetSize(); i += 2) units.push_back(BSE::GetUInt16(bytes.GetData() + i));
  }
  return units;
}

void CName::WriteText(const CRecord& record) {
  for (char16_t unit : GetUnits(record)) {
    if (record.IsMacintosh())
      PutByte(uint8_t(unit));
    else
      WriteUInt16(unit);
  }
}

// Records that share their text in the file go on sharing it, so that the table does not grow beyond its offsets.
bool CName::Serialize(CTTF*) {
  format = 0;                     // the other one has a list of languages
  std::vector<uint16_t> offsets;  // of the text of each record that there is room for
  std::vector<size_t> owners;     // the records that are the first to have their text
  uint32_t size = 0;
  for (const CRecord& record : records) {
    const auto owner = std::ranges::find_if(owners, [&](size_t i) { return ShareText(records[i], record); });
    if (owner != owners.end()) {
      offsets.push_back(offsets[*owner]);
      continue;
    }
    // The first text that no longer fits in 64 KB ends the list: this record and those after it
    // are not written.
    if (size + record.length > UINT16_MAX) break;
    owners.push_back(offsets.size());
    offsets.push_back(uint16_t(size));
    size += record.length;
  }

  const uint32_t stringOffset = uint32_t(NameHeaderSize + NameRecordSize * offsets.size());
  if (stringOffset > UINT16_MAX) return false;
  SetLength(stringOffset + size);
  position = 0;
  for (uint16_t field : {format, uint16_t(offsets.size()), uint16_t(stringOffset)}) WriteUInt16(field);
  for (size_t i = 0; i < offsets.size(); ++i) {
    const CRecord& r = records[i];
    for (uint16_t field : {r.platformID, r.encodingID, r.languageID, r.nameID, r.length, offsets[i]})
      WriteUInt16(field);
  }
  for (size_t i : owners) {
    position = stringOffset + offsets[i];
    WriteText(records[i]);
  }
  return true;
}

BSE::CWString CName::FindName(int nameID, int platformID) const {
  for (const CRecord& record : records)
    if (record.nameID == nameID && record.platformID == platformID && record.languageID == WindowsEnglish) {
      const auto units = GetUnits(record);
      return BSE::CWString(units.data(), units.size());
    }
  return {};
}

// Decodes a Macintosh Roman or Unicode record up to its first zero unit. False when the encoding
// is another one, with the text untouched, or when nothing remains, with the text empty.
bool CName::GetRecordText(BSE::CWString& text, const CRecord& record) const {
  const bool macRoman = record.IsMacintosh() && record.encodingID == MacintoshRoman;
  const bool isUnicode =
      record.platformID == UnicodePlatform || (record.platformID == Windows && record.encodingID <= WindowsUnicode);
  if (!macRoman && !isUnicode) return false;
  std::vector<char16_t> units = GetUnits(record, MaxNameLength);
  if (macRoman) {
    const uint16_t* glyphs = PDF::GetEncodingTable(PDF::EEncodingTable::MacRoman);
    for (char16_t& unit : units) unit = PDF::GetGlyphListUnicode(glyphs[unit & 0xFF]);
  }
  const auto end = std::ranges::find(units, 0);
  text = BSE::CWString(units.data(), end - units.begin());
  return !text.IsEmpty();
}

void CName::AddName(int platformID, int nameID, const char16_t* text) {
  if (!text) return;
  CRecord record;
  record.platformID = uint16_t(platformID);
  record.nameID = uint16_t(nameID);
  record.text.assign(text, text + BSE::StrLen(text));
  if (record.IsMacintosh()) {
    for (char16_t& unit : record.text) unit = uint16_t(PDF::CEncoding::FindCode(PDF::GetMacRomanEncoding(), unit));
  } else {
    record.languageID = WindowsEnglish;
  }
  // Counts bytes, not units: 5 letters make 5 for Macintosh and 10 otherwise.
  record.length = uint16_t(std::min<size_t>(record.text.size() * (record.IsMacintosh() ? 1 : 2), 0xFFFE));
  records.push_back(std::move(record));
}

void CName::MoveToWindows(CRecord& record, int encodingID) const {
  // The text must be taken before the platform changes, since that decides how GetUnits reads the
  // bytes. The limit of 32,767 bytes keeps the doubled length of a Macintosh text from the file at
  // 65,534, within 16 bits.
  record.text = GetUnits(record, INT16_MAX);
  for (char16_t& unit : record.text)
    if (unit > '~') unit = CCMapSubTable::GetCharacter(CCMapSubTable::ECodes::MacRoman, unit);
  record.length = uint16_t(2 * record.text.size());
  record.platformID = Windows;
  record.encodingID = uint16_t(encodingID);
  record.languageID = WindowsEnglish;
}

bool CName::GetNames(BSE::CWString& family, BSE::CWString& subfamily, BSE::CWString& primary,
                     std::vector<BSE::CWString>& alternatives) const {
  family.Empty();
  subfamily.Empty();
  primary.Empty();
  alternatives.clear();
  // An English subfamily ends the search; until then a later record replaces an earlier one.
  for (const CRecord& record : records)
    if (record.nameID == SubfamilyID && GetRecordText(subfamily, record) && record.IsEnglish()) break;

  BSE::CWString text;
  auto add = [&](bool english) {
    if (english && primary.IsEmpty())
      primary = text;
    else
      alternatives.push_back(text);
  };
  // PostScript names go first, so that an English one becomes the primary name ahead of a family
  // name.
  for (const CRecord& record : records)
    if (record.nameID == PostScriptNameID && GetRecordText(text, record)) add(record.IsEnglish());
  for (const CRecord& record : records) {
    if (record.nameID == FamilyID && GetRecordText(text, record)) {
      if (family.IsEmpty() && record.IsEnglish()) family = text;
      // A family Sample with the subfamily Bold becomes Sample,Bold, while Regular adds nothing.
      // The family that is returned stays without the style.
      if (!subfamily.IsEmpty() && !Equals(subfamily, u"Regular") && !Equals(subfamily, u"Normal")) {
        text += ',';
        text += subfamily;
      }
      add(record.IsEnglish());
    } else if (record.nameID == FullNameID && GetRecordText(text, record)) {
      alternatives.push_back(text);
    }
  }
  // Equal names must be neighbours for unique to find them, so the list is sorted by the same
  // comparison first.
  std::ranges::sort(alternatives, [](const auto& a, const auto& b) { return CompareNames(a, b) < 0; });
  const auto same =
      std::ranges::unique(alternatives, [](const auto& a, const auto& b) { return CompareNames(a, b) == 0; });
  alternatives.erase(same.begin(), same.end());
  std::erase_if(alternatives, [&](const auto& name) { return CompareNames(name, primary) == 0; });
  // Without an English name the first of the sorted alternatives moves up, so the call fails only
  // when none of the names looked for could be read.
  if (primary.IsEmpty() && !alternatives.empty()) {
    primary = alternatives.front();
    alternatives.erase(alternatives.begin());
  }
  return !primary.IsEmpty();
}

}  // namespace TTF

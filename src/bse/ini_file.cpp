/*
 * Reads, changes and writes settings kept as "key=value" lines under "[section]" headings. Load
 * cuts each line of the stream into a heading or an entry and puts it into the current section.
 * Sections and entries are both filed under their names in folded case, so lookups ignore case.
 * Each entry also keeps its key as it was spelled, which is what Save writes.
 */
#include "bse/ini_file.h"

#include "bse/stream/text_stream.h"

namespace BSE {
namespace {

// Null gives the empty string, so a null name finds the same as an empty one.
std::u16string ToLower(const WChar* text) {
  std::u16string result;
  for (; text && *text; ++text) result += static_cast<char16_t>(FoldCase(*text));
  return result;
}

// The terminating 0 is not a blank, so a loop that skips blanks stops at the end of the line.
bool IsBlank(WChar c) { return c >= 1 && c <= ' '; }

// The text between two places without the blanks around it.
CWString Trimmed(const WChar* begin, const WChar* end) {
  while (begin < end && IsBlank(*begin)) ++begin;
  while (end > begin && IsBlank(end[-1])) --end;
  return CWString(begin, end - begin);
}

}  // namespace

// The text belongs to the entry: don't keep the pointer when the key is set again or removed.
const WChar* CIniFile::CSection::GetString(const WChar* key) const {
  auto found = m_entries.find(ToLower(key));
  return found == m_entries.end() ? nullptr : found->second.value.GetData();
}

bool CIniFile::CSection::GetBool(const WChar* key, bool standard) const {
  const WChar* value = GetString(key);
  if (value && StrICmp(value, W(u"TRUE")) == 0) return true;
  if (value && StrICmp(value, W(u"FALSE")) == 0) return false;
  return standard;
}

// The standard is for a missing key only; any text that is there goes to AToI64.
int64_t CIniFile::CSection::GetInteger(const WChar* key, int64_t standard) const {
  const WChar* value = GetString(key);
  return value ? AToI64(value) : standard;
}

void CIniFile::CSection::SetString(const WChar* key, const WChar* value, size_t length) {
  m_entries.insert_or_assign(ToLower(key), SEntry{CWString(key), CWString(value, length)});
}

void CIniFile::CSection::Remove(const WChar* key) { m_entries.erase(ToLower(key)); }

// An unusable stream gives a file without sections, not null.
CObjectPtr<CIniFile> CIniFile::Load(IStream* stream, int encoding) {
  auto file = MakeObject<CIniFile>();
  if (!IsValidStream(stream) || !stream->Rewind()) return file;
  auto text = MakeObject<CTextInputStream>(stream, encoding);
  CSection* section = nullptr;
  while (const WChar* line = text->ReadLine()) {
    while (IsBlank(*line)) ++line;
    if (!*line || *line == ';') continue;
    const WChar* end = line + StrLen(line);
    if (*line == '[') {
      // The name is taken with its blanks. Without a "]" the previous section stays current, and a
      // repeated heading replaces the earlier section with its entries.
      if (const WChar* close = StrChr(line, ']')) section = file->AddSection(CWString(line + 1, close - line - 1));
      continue;
    }
    // The first "=" divides: "a = b=c" gives the key "a" and the value "b=c". Entries before the
    // first heading are dropped.
    const WChar* equals = StrChr(line, '=');
    if (!equals || !section) continue;
    CWString value = Trimmed(equals + 1, end);
    // "key=" stores nothing and leaves an earlier value of the key as it is.
    if (!value.IsEmpty()) section->SetString(Trimmed(line, equals), value);
  }
  return file;
}

bool CIniFile::Save(IStream* stream) const {
  auto text = MakeObject<CTextOutputStream>(stream, Utf8Text, true, CTextOutputStream::LF);
  if (!text->IsValid()) return false;
  for (const auto& [name, section] : m_sections) {
    // The name is the map's own key, so headings come out in folded case.
    text->Printf("[%S]\n", W(name.c_str()));
    for (const auto& [key, entry] : section->GetEntries())
      text->Printf("%S=%S\n", entry.key.GetData(), entry.value.GetData());
  }
  return text->Finish();
}

CIniFile::CSection* CIniFile::GetSection(const WChar* name) const {
  auto found = m_sections.find(ToLower(name));
  return found == m_sections.end() ? nullptr : found->second.Get();
}

CIniFile::CSection* CIniFile::AddSection(const WChar* name) {
  auto section = MakeObject<CSection>();
  m_sections.insert_or_assign(ToLower(name), section);
  return section;
}

}  // namespace BSE

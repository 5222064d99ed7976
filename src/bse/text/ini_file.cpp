/*
 * Reads, changes and writes configuration texts held as a list of sections, each with a list of
 * entries. Both lists are vectors searched from the front by FindKey, which keeps the order of the
 * file and lets a replacement stay in the old place. Load turns lines into calls of AddSection and
 * SetString, so duplicates are settled there; Save walks the same lists. The file holds its
 * sections through CObjectPtr, and the plain pointers it hands out are borrowed.
 */
#include "bse/text/ini_file.h"

#include <algorithm>

#include "bse/stream/text_stream.h"

namespace BSE {
namespace {

// The entry with this key in any case, or null.
template <class Entries>
auto* FindKey(Entries& entries, const WChar* key) {
  auto found = std::ranges::find_if(entries, [key](const auto& entry) { return key && StrICmp(entry.key, key) == 0; });
  return found == entries.end() ? nullptr : &*found;
}

// 0 isn't blank, so loops that skip blanks stop at the terminator. Tabs and the CR of a CRLF line
// are.
bool IsBlank(WChar c) { return c >= 1 && c <= ' '; }

// The text between two places without the blanks around it.
CWString Trimmed(const WChar* begin, const WChar* end) {
  while (begin < end && IsBlank(*begin)) ++begin;
  while (end > begin && IsBlank(end[-1])) --end;
  return CWString(begin, end - begin);
}

}  // namespace

const WChar* CIniFile::CSection::GetString(const WChar* key) const {
  const SEntry* entry = FindKey(m_entries, key);
  return entry ? entry->value.GetData() : nullptr;
}

bool CIniFile::CSection::GetBool(const WChar* key, bool standard) const {
  const WChar* value = GetString(key);
  if (value && StrICmp(value, u"TRUE") == 0) return true;
  if (value && StrICmp(value, u"FALSE") == 0) return false;
  return standard;
}

int64_t CIniFile::CSection::GetInteger(const WChar* key, int64_t standard) const {
  const WChar* value = GetString(key);
  return value ? AToI64(value) : standard;
}

void CIniFile::CSection::SetString(const WChar* key, const WChar* value, size_t length) {
  SEntry entry{CWString(key), CWString(value, length)};
  // An existing entry keeps its place but takes the new spelling of the key along with the value.
  SEntry* old = FindKey(m_entries, key);
  (old ? *old : m_entries.emplace_back()) = std::move(entry);
}

void CIniFile::CSection::Remove(const WChar* key) {
  if (SEntry* entry = FindKey(m_entries, key)) m_entries.erase(m_entries.begin() + (entry - m_entries.data()));
}

CObjectPtr<CIniFile> CIniFile::Load(IStream* stream, int encoding) {
  auto file = MakeObject<CIniFile>();
  // Without a usable stream the caller gets an empty file, not null.
  if (!IsValidStream(stream) || !stream->Rewind()) return file;
  auto text = MakeObject<CTextInputStream>(stream, encoding);
  CSection* section = nullptr;
  while (const WChar* line = text->ReadLine()) {
    while (IsBlank(*line)) ++line;
    if (!*line || *line == ';') continue;
    const WChar* end = line + StrLen(line);
    if (*line == '[') {
      // A line without ']' leaves the current section in force. The name keeps its blanks, so "[
      // Fonts ]" isn't "fonts", and a repeated name starts again with an empty section.
      if (const WChar* close = StrChr(line, ']')) section = file->AddSection(CWString(line + 1, close - line - 1));
      continue;
    }
    const WChar* equals = StrChr(line, '=');
    if (!equals || !section) continue;
    CWString value = Trimmed(equals + 1, end);
    // An empty value is skipped and so doesn't erase an earlier one of the same key.
    if (!value.IsEmpty()) section->SetString(Trimmed(line, equals), value);
  }
  return file;
}

bool CIniFile::Save(IStream* stream) const {
  auto text = MakeObject<CTextOutputStream>(stream, Utf8Text, true, CTextOutputStream::LF);
  if (!text->IsValid()) return false;
  for (const auto& [name, section] : m_sections) {
    text->Printf("[%S]\n", name.GetData());
    for (const auto& entry : section->GetEntries()) text->Printf("%S=%S\n", entry.key.GetData(), entry.value.GetData());
  }
  return text->Finish();
}

CIniFile::CSection* CIniFile::GetSection(const WChar* name) const {
  const SNamedSection* found = FindKey(m_sections, name);
  return found ? found->section.Get() : nullptr;
}

CIniFile::CSection* CIniFile::AddSection(const WChar* name) {
  SNamedSection added{CWString(name), MakeObject<CSection>()};
  // Lookups ignore case anyway; this decides how Save writes the name.
  added.key.MakeLower();
  SNamedSection* old = FindKey(m_sections, name);
  return ((old ? *old : m_sections.emplace_back()) = std::move(added)).section;
}

}  // namespace BSE

/*
 * Manages what the fonts of a set share, namely their slots and the numbers of their strings, and
 * finds glyphs by string number. Numbers below StandardStringCount mean built-in texts, the others
 * count on into the String INDEX.
 */
#include "font/cff/cff.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "font/base/text_bytes.h"
#include "font/cff/data.h"
#include "font/cff/standard_strings.h"

namespace CFF {

namespace {

constexpr unsigned MaxSID = 64999;

}  // namespace

int CDictionary::FindGlyph(uint16_t sid) const {
  const auto found = std::ranges::find(charset, sid);
  return found == charset.end() ? -1 : int(found - charset.begin());
}

// Goes from code to string number to glyph: 'A' is string 34, which is then sought in the charset.
// Codes without a character give -1, not glyph 0.
int CDictionary::FindStandardGlyph(int code) const {
  const uint16_t sid = code >= 0 && code < 256 ? GetPredefinedEncoding(StandardEncodingID)[code] : 0;
  return sid ? FindGlyph(sid) : -1;
}

// Passes the dictionaries through their written form and copies the subroutines directly. All of
// it is taken from the source before Clear.
void CDictionary::CopyFrom(const CDictionary& source) {
  CData topDict, privateDict;
  source.WriteTopDict(topDict);
  source.WritePrivateDict(privateDict);
  CIndex subrs = source.Subrs;
  Clear();
  bool repaired = false;
  ParseDict(topDict.GetBytes(), repaired);
  ParseDict(privateDict.GetBytes(), repaired);
  Subrs = std::move(subrs);
}

void CCFF::Clear() {
  for (auto& font : m_fonts) font.reset();
  header[0] = header[3] = 1;
  header[1] = 0;
  header[2] = 4;
  names = topDicts = strings = globalSubrs = CIndex();
  m_sids.clear();
  m_sidRevision = 0;
  repaired = false;
}

CDictionary* CCFF::CreateFont(int i, std::string_view name) {
  if (i < 0 || i >= MaxFonts) return nullptr;
  if (names.GetCount() <= i) names.SetCount(i + 1);
  names.Set(i, FONT::ToBytes(name));
  if (topDicts.GetCount() <= i) topDicts.SetCount(i + 1);
  m_fonts[i] = std::make_unique<CDictionary>(this);
  return m_fonts[i].get();
}

const char* CCFF::GetString(unsigned sid) const {
  if (!sid) return nullptr;
  if (sid < StandardStringCount) return GetStandardString(sid);
  if (sid - StandardStringCount < unsigned(strings.GetCount())) return strings.GetText(sid - StandardStringCount);
  BSE::Trace("E", "CFF", sid > MaxSID ? "Invalid SID: %8d" : "String not defined: %8d", int(sid));
  return nullptr;
}

bool CCFF::HasRoomForStrings(int count) const { return StandardStringCount + strings.GetCount() + count <= MaxSID + 1; }

uint16_t CCFF::GetSID(std::string_view text) {
  if (text.empty()) return 0;
  if (const int sid = FindStandardString(text); sid >= 0) return uint16_t(sid);
  // The keys are views of the texts in `strings`, so the table holds only for the revision it was
  // built at.
  if (m_sidRevision != strings.GetRevision() || m_sids.size() > size_t(strings.GetCount())) {
    m_sids.clear();
    // Of equal texts the first keeps its number, as try_emplace doesn't replace.
    for (int i = 0; i < strings.GetCount(); ++i)
      m_sids.try_emplace(strings.GetText(i), uint16_t(StandardStringCount + i));
    m_sidRevision = strings.GetRevision();
  }
  if (const auto found = m_sids.find(text); found != m_sids.end()) return found->second;
  if (!HasRoomForStrings(1)) return 0;
  const int added = strings.Add(FONT::ToBytes(text));
  // Recording the new revision spares the next call a rebuild; this relies on Add leaving earlier
  // texts in place.
  m_sidRevision = strings.GetRevision();
  // The key must view the stored text, since the caller's may not last.
  return m_sids[strings.GetText(added)] = uint16_t(StandardStringCount + added);
}

}  // namespace CFF

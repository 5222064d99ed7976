// Reads a /ToUnicode stream. Its codes are those of the text; the map is keyed as the font asks, so they go through the
// font's encoding.
#include <string>

#include "bse/trace.h"
#include "font/cmap/cmap_scanner.h"
#include "font/cmap/to_unicode.h"

namespace PDF {

namespace {

constexpr uint32_t MaxCode = 0xFFFF;
constexpr size_t MaxTextLength = 32;

bool IsMapped(uint32_t cid) { return (cid & 0xFFFF) != 0xFFFF; }

class CToUnicodeReader {
public:
  CToUnicodeReader(const CObject& stream, const CEncoding& encoding, CToUnicode& map)
      : m_Scanner(stream),
        m_Encoding(encoding),
        m_Map(map),
        m_nCodeCount(encoding.GetCodeCount()),
        m_nCodeLength(encoding.GetCodeLength()),
        m_bIdentity(encoding.IsIdentity()) {
    if (m_nCodeCount == 0) m_nCodeCount = MaxCode + 1;
  }

  // False when the stream is unfit as a whole.
  bool Read();

private:
  void UseCollection(const std::string& cmapName);
  void ReadCharacters();
  bool ReadRanges();
  void ReadArray(SCharacterCode code, uint32_t last);
  void StoreRange(SCharacterCode code, uint32_t last);
  bool TakeText();
  void Store(SCharacterCode code);
  uint32_t GetKey(SCharacterCode code) const;

  CCMapScanner m_Scanner;
  const CEncoding& m_Encoding;
  CToUnicode& m_Map;
  uint32_t m_nCodeCount;
  const int m_nCodeLength;
  const bool m_bIdentity;
  std::vector<BSE::WChar> m_Text;  // the destination that was read last
};

bool CToUnicodeReader::Read() {
  std::string lastName;
  while (m_Scanner.Next()) {
    if (m_Scanner.Is(PS::LiteralName)) lastName = m_Scanner.GetName();
    if (!m_Scanner.IsOperator()) continue;
    const std::string_view name = m_Scanner.GetName();
    if (name == "endcmap") break;
    if (name == "usecmap")
      UseCollection(lastName);
    else if (name == "beginbfchar" || name == "begincidchar")
      ReadCharacters();
    else if ((name == "beginbfrange" || name == "begincidrange") && !ReadRanges())
      return false;
  }
  return true;
}

// The name is "registry-ordering-supplement".
void CToUnicodeReader::UseCollection(const std::string& cmapName) {
  const size_t start = cmapName.find('-') + 1;
  if (start == 0) return;
  m_Map.SetCollection(CCJKTables::FindCollection(cmapName.substr(start, cmapName.find('-', start) - start).c_str()));
}

void CToUnicodeReader::ReadCharacters() {
  while (const auto code = m_Scanner.NextCode()) {
    if (!m_Scanner.Next() || !TakeText()) return;
    if (m_Scanner.AdmitEntry()) Store(*code);
  }
}

bool CToUnicodeReader::ReadRanges() {
  while (const auto low = m_Scanner.NextCode()) {
    const auto high = m_Scanner.NextCode();
    if (!high || !m_Scanner.Next()) break;
    if (low->length != high->length) return false;
    const uint32_t last = std::min(high->value, m_bIdentity ? m_nCodeCount - 1 : MaxCode);
    if (m_Scanner.Is(PS::OpenArray))
      ReadArray(*low, last);
    else if (TakeText())
      StoreRange(*low, last);
    else
      break;
  }
  return true;
}

void CToUnicodeReader::ReadArray(SCharacterCode code, uint32_t last) {
  for (; m_Scanner.Next(PS::String); ++code.value) {
    if (code.value <= last && m_Scanner.AdmitEntry() && TakeText()) Store(code);
  }
  if (!m_Scanner.Is(PS::CloseArray) && !m_Scanner.Is(PS::EndOfInput)) m_Scanner.Keep();
}

void CToUnicodeReader::StoreRange(SCharacterCode code, uint32_t last) {
  if (m_bIdentity && code.length == m_nCodeLength) {
    if (code.value <= last && m_Scanner.AdmitEntry()) m_Map.AddRange(code.value, last, m_Text);
    return;
  }
  for (; code.value <= last && m_Scanner.AdmitEntry(); ++code.value) {
    Store(code);
    if (!AdvanceText(m_Text, 1) && code.value < last) BSE::Trace("E", "ToUnicode CMap", "Unicode overflow");
  }
}

// Takes the token for a destination; false when it is none.
bool CToUnicodeReader::TakeText() {
  m_Text.clear();
  if (m_Scanner.Is(PS::Integer)) {
    m_Text.push_back(static_cast<BSE::WChar>(m_Scanner.GetInteger()));
    return true;
  }
  if (!m_Scanner.Is(PS::String)) return false;
  const FONT::CBytes bytes = m_Scanner.GetString();
  if (bytes.size() > 2 * MaxTextLength)
    BSE::Trace("E", "ToUnicode CMap", "Unicode string too long (%d).", static_cast<int>(bytes.size() / 2));
  for (size_t i = 0; i < bytes.size() && m_Text.size() < MaxTextLength; i += 2)
    m_Text.push_back(i + 1 < bytes.size() ? bytes[i] << 8 | bytes[i + 1] : bytes[i]);
  return true;
}

void CToUnicodeReader::Store(SCharacterCode code) {
  const uint32_t key = code.value <= MaxCode ? GetKey(code) : NoCode;
  if (IsMapped(key) && key < m_nCodeCount) m_Map.AddRange(key, key, m_Text);
}

// A code that is written with the wrong length counts only where the encoding has nothing better to say.
uint32_t CToUnicodeReader::GetKey(SCharacterCode code) const {
  uint32_t key = code.value;
  if (m_bIdentity) {
    if (code.length == m_nCodeLength) return key;
  } else {
    key = code.length == 1 ? m_Encoding.GetCID1(code.value) : m_Encoding.GetCID2(code.value);
    if (IsMapped(key)) return key;
    key = code.length == 1 ? m_Encoding.GetCID2(code.value) : m_Encoding.GetCID1(code.value);
  }
  return IsMapped(key) && !HasMeaningfulUnicode(&m_Encoding, key) ? key : NoCode;
}

}  // namespace

std::unique_ptr<CToUnicode> CToUnicode::Read(const CObject& stream, const CEncoding& encoding) {
  auto map = std::make_unique<CToUnicode>(&encoding);
  if (!CToUnicodeReader(stream, encoding, *map).Read()) return nullptr;
  map->Compact();
  return map;
}

}  // namespace PDF

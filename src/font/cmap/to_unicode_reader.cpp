// Reads a /ToUnicode stream. Its codes are those of the text; the map is keyed as the font asks, so they go through the
// font's encoding.
#include <string>

#include "bse/system/trace.h"
#include "font/cmap/cmap_scanner.h"
#include "font/cmap/to_unicode.h"

namespace PDF {

namespace {

constexpr uint32_t MaxCode = 0xFFFF;
constexpr size_t MaxTextLength = CToUnicode::MaxTextLength;

// Looks at the low 16 bits only, so 0xFFFF and 0xFFFFFFFF both count as unmapped.
bool IsMapped(uint32_t cid) { return (cid & 0xFFFF) != 0xFFFF; }

// Makes one pass over a stream and fills the map as it goes. Read hands each block to
// ReadCharacters or ReadRanges; these put a destination into m_text through TakeText, and Store
// files it under the key that GetKey finds for the code. Since m_text is shared, it has to be
// stored before the next destination is taken.
class CToUnicodeReader {
public:
  CToUnicodeReader(const CObject& stream, const CEncoding& encoding, CToUnicode& map)
      : m_scanner(stream),
        m_encoding(encoding),
        m_map(map),
        m_codeCount(encoding.GetCodeCount()),
        m_codeLength(encoding.GetCodeLength()),
        m_isIdentity(encoding.IsIdentity()) {
    // An encoding that gives no count admits all 16-bit keys. This also keeps m_codeCount - 1 in
    // ReadRanges from wrapping.
    if (m_codeCount == 0) m_codeCount = MaxCode + 1;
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

  CCMapScanner m_scanner;
  const CEncoding& m_encoding;
  CToUnicode& m_map;
  uint32_t m_codeCount;
  const int m_codeLength;
  const bool m_isIdentity;
  std::vector<BSE::WChar> m_text;  // the destination that was read last
};

// Only a range whose ends differ in length makes the stream unfit; a block that breaks off
// otherwise just ends, and reading goes on.
bool CToUnicodeReader::Read() {
  std::string lastName;
  while (m_scanner.Next()) {
    if (m_scanner.Is(PS::LiteralName)) lastName = m_scanner.GetName();
    if (!m_scanner.IsOperator()) continue;
    const std::string_view name = m_scanner.GetName();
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
  // Without a hyphen, find gives npos, and adding 1 wraps it to 0. For "X-Japan1-2" start is 2,
  // and the six characters "Japan1" are looked up.
  const size_t start = cmapName.find('-') + 1;
  if (start == 0) return;
  m_map.SetCollection(CCJKTables::FindCollection(cmapName.substr(start, cmapName.find('-', start) - start).c_str()));
}

void CToUnicodeReader::ReadCharacters() {
  while (const auto code = m_scanner.NextCode()) {
    if (!m_scanner.Next() || !TakeText()) return;
    // An entry that is not admitted is dropped, but the loop reads on through the block.
    if (m_scanner.AdmitEntry(m_text.size())) Store(*code);
  }
}

bool CToUnicodeReader::ReadRanges() {
  while (const auto low = m_scanner.NextCode()) {
    const auto high = m_scanner.NextCode();
    if (!high || !m_scanner.Next()) break;
    if (low->length != high->length) return false;
    // In an identity encoding codes serve as keys, so the count limits them here. Otherwise the
    // keys are not known yet, and Store checks them one by one.
    const uint32_t last = std::min(high->value, m_isIdentity ? m_codeCount - 1 : MaxCode);
    if (m_scanner.Is(PS::OpenArray))
      ReadArray(*low, last);
    else if (TakeText())
      StoreRange(*low, last);
    else
      break;
  }
  return true;
}

void CToUnicodeReader::ReadArray(SCharacterCode code, uint32_t last) {
  for (; m_scanner.Next(PS::String); ++code.value) {
    // Strings beyond the last code are still read, so that the scanner gets to the end of the
    // array. If there are too few, the remaining codes get nothing.
    if (code.value <= last && TakeText() && m_scanner.AdmitEntry(m_text.size())) Store(code);
  }
  // If the closing bracket is absent, the token that ended the loop belongs to what follows and is
  // kept for the next read.
  if (!m_scanner.Is(PS::CloseArray) && !m_scanner.Is(PS::EndOfInput)) m_scanner.Keep();
}

void CToUnicodeReader::StoreRange(SCharacterCode code, uint32_t last) {
  // Keys run in step with the codes here, so the whole range is one entry. A code of another
  // length has to go through GetKey.
  if (m_isIdentity && code.length == m_codeLength) {
    if (code.value <= last && m_scanner.AdmitEntry(m_text.size())) m_map.AddRange(code.value, last, m_text);
    return;
  }
  // Neighbouring codes may have keys far apart, so each is stored alone and the text counts up in
  // between: <05> to <07> with 0x41 store 0x41, 0x42 and 0x43.
  for (; code.value <= last && m_scanner.AdmitEntry(m_text.size()); ++code.value) {
    Store(code);
    // The text is counted up once more after the last code, where a failure does not matter.
    if (!CountTextUp(m_text, 1) && code.value < last) BSE::Trace("E", "ToUnicode CMap", "Unicode overflow");
  }
}

// Takes the token for a destination; false when it is none.
bool CToUnicodeReader::TakeText() {
  m_text.clear();
  if (m_scanner.Is(PS::Integer)) {
    m_text.push_back(static_cast<BSE::WChar>(m_scanner.GetInteger()));
    return true;
  }
  if (!m_scanner.Is(PS::String)) return false;
  const FONT::CBytes bytes = m_scanner.GetString();
  if (bytes.size() > 2 * MaxTextLength)
    BSE::Trace("E", "ToUnicode CMap", "Unicode string too long (%d).", static_cast<int>(bytes.size() / 2));
  // Text beyond MaxTextLength units is cut off, not refused. An odd last byte makes a unit of its
  // own: <004142> gives 0x0041 and 0x0042.
  for (size_t i = 0; i < bytes.size() && m_text.size() < MaxTextLength; i += 2)
    m_text.push_back(i + 1 < bytes.size() ? bytes[i] << 8 | bytes[i + 1] : bytes[i]);
  return true;
}

void CToUnicodeReader::Store(SCharacterCode code) {
  const uint32_t key = code.value <= MaxCode ? GetKey(code) : NoCode;
  if (IsMapped(key) && key < m_codeCount) m_map.AddRange(key, key, m_text);
}

// A code that is written with the wrong length counts only where the encoding has nothing better to say.
uint32_t CToUnicodeReader::GetKey(SCharacterCode code) const {
  uint32_t key = code.value;
  if (m_isIdentity) {
    if (code.length == m_codeLength) return key;
  } else {
    // The length as written picks the lookup, so <41> and <0041> can lead to different keys. The
    // other lookup is tried only when this one finds nothing.
    key = code.length == 1 ? m_encoding.GetCID1(code.value) : m_encoding.GetCID2(code.value);
    if (IsMapped(key)) return key;
    key = code.length == 1 ? m_encoding.GetCID2(code.value) : m_encoding.GetCID1(code.value);
  }
  return IsMapped(key) && !HasMeaningfulUnicode(&m_encoding, key) ? key : NoCode;
}

}  // namespace

std::unique_ptr<CToUnicode> CToUnicode::Read(const CObject& stream, const CEncoding& encoding) {
  auto map = std::make_unique<CToUnicode>(&encoding);
  if (!CToUnicodeReader(stream, encoding, *map).Read()) return nullptr;
  // Codes may come in any order, and AddRange only extends the last range: 6 with 0x42, then 5
  // with 0x41, stay two ranges until they are joined here.
  map->Compact();
  return map;
}

}  // namespace PDF

/*
 * Builds a map from one-byte and two-byte codes to CIDs, out of a stream or out of ready ranges.
 * For a stream, Read takes token after token: names lead to single settings, block operators to
 * lists of code ranges, and usecmap to a parent CMap. Whatever the source, a range ends up in one
 * of the two functions that take an ECodeLength, which lay it over the earlier ranges of that code
 * length. They then renew the spans m_cids and m_notdefs, which point into vectors of this object,
 * so those vectors must not change in any other way.
 */
#include "font/cmap/embedded_cmap_encoding.h"

#include "bse/error.h"
#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "font/cmap/cmap_scanner.h"
#include "pdf/file/error_codes.h"
#include "pdf/object/object.h"

namespace PDF {

namespace {

constexpr int MaxChainLength = 8;  // of CMaps that build on each other; this also ends a ring of them

std::string ReadText(CCMapScanner& scanner) {
  if (!scanner.Next(PS::String)) return {};
  return {scanner.GetString().begin(), scanner.GetString().end()};
}

// Some writers give CIDs as strings, in blocks that are meant for characters.
std::optional<uint32_t> ReadCID(CCMapScanner& scanner) {
  // Next moves on even when the token is of another kind, so the test below looks at that same
  // token.
  if (scanner.Next(PS::Integer)) return scanner.GetInteger();
  if (!scanner.Is(PS::String) || scanner.GetString().size() > 2) return std::nullopt;
  uint32_t cid = 0;
  // The bytes form one number, the high byte first: <0102> gives 1 << 8 | 2 = 258.
  for (const unsigned char byte : scanner.GetString()) cid = cid << 8 | byte;
  return cid;
}

// A null `high` makes both ends equal. Only a length of 1 counts as one byte: "<41>" gives
// OneByte, "<8140>" TwoBytes.
std::pair<CCMapEncoding::ECodeLength, SCodeRange> ParseRange(const char* low, const char* high, uint16_t cid) {
  SCodeRange range = {0, 0, cid};
  const int length = ParseHexText(low, &range.first, 2);
  ParseHexText(high ? high : low, &range.last, 2);
  return {length == 1 ? CCMapEncoding::OneByte : CCMapEncoding::TwoBytes, range};
}

}  // namespace

int ParseHexText(const char* text, uint16_t* units, int capacity) {
  int count = 0;  // of digits
  for (; text && *text && *text != '>'; ++text) {
    const int digit = BSE::GetHexDigit(*text);
    if (digit < 0) continue;
    // The capacity is in bytes of two digits, so a capacity of 2 admits four digits, which fill
    // one unit.
    if (count >= 2 * capacity) {
      BSE::Trace("E", "Font Encoding", "Unicode too long.");
      break;
    }
    // The first of each four digits overwrites the unit, so callers need not clear it for that.
    // "<8140>" grows as 8, 0x81, 0x814, 0x8140.
    units[count / 4] = uint16_t(count % 4 ? units[count / 4] << 4 | digit : digit);
    ++count;
  }
  // Rounds up, so that an odd digit counts as a byte: three digits give 2.
  return (count + 1) / 2;
}

CEmbeddedCMapEncoding::CEmbeddedCMapEncoding(const char* name, const CCodeRanges (&cids)[2],
                                             const CCodeRanges (&notdefs)[2], int writingMode, const char* ordering)
    : CEmbeddedCMapEncoding(name, writingMode, ordering) {
  for (ECodeLength length : {OneByte, TwoBytes}) {
    for (const SCodeRange& range : cids[length]) AddCIDRange(length, range);
    for (const SCodeRange& range : notdefs[length]) AddNotdefRange(length, range);
  }
}

CEmbeddedCMapEncoding::CEmbeddedCMapEncoding(const char* name, int writingMode, const char* ordering)
    : m_name(name), m_registry("Adobe"), m_ordering(ordering), m_writingMode(writingMode) {
  SetOrdering(ordering);
}

// Read goes first, because a usecmap or WMode inside the stream takes precedence over the entries
// of its dictionary. A parent stream is read the same way, one level deeper; the first has depth
// 1, and at MaxChainLength a further stream is passed over, which ends the chain.
CEmbeddedCMapEncoding::CEmbeddedCMapEncoding(CObject& stream, int depth)
    : m_writingMode(stream["WMode"]->GetIntegerValue() != 0) {
  Read(stream);
  if (m_parent) return;
  const CObjectPtr parent = stream["UseCMap"];
  if (parent->IsName())
    m_parent = std::make_unique<CStandardCMapEncoding>(parent->GetName());
  else if (parent->IsStream() && depth < MaxChainLength)
    m_parent.reset(new CEmbeddedCMapEncoding(*parent, depth + 1));
}

void CEmbeddedCMapEncoding::Read(CObject& stream) {
  CCMapScanner scanner(stream);
  std::string nameBefore;  // empty unless the token before this one was a name
  while (scanner.Next()) {
    if (scanner.Is(PS::LiteralName)) {
      nameBefore = scanner.GetName();
      ReadKey(scanner, nameBefore);
      continue;
    }
    if (scanner.IsOperator()) {
      const std::string_view name = scanner.GetName();
      if (name == "begincidchar" || name == "beginbfchar")
        ReadBlock(scanner, CIDChars, stream);
      else if (name == "begincidrange" || name == "beginbfrange")
        ReadBlock(scanner, CIDRanges, stream);
      else if (name == "beginnotdefrange")
        ReadBlock(scanner, NotdefRanges, stream);
      else if (name == "usecmap" && !nameBefore.empty())
        UseCMap(nameBefore, stream);
    }
    // Forgets the name at a token such as `def`, so that a later usecmap does not take it for its
    // operand.
    nameBefore.clear();
  }
}

// A value of the wrong kind leaves the earlier setting in place, except for Registry and Ordering,
// which become empty when no string follows.
void CEmbeddedCMapEncoding::ReadKey(CCMapScanner& scanner, std::string_view key) {
  if (key == "CMapName") {
    if (scanner.Next(PS::LiteralName)) m_name = scanner.GetName();
  } else if (key == "WMode") {
    if (scanner.Next(PS::Integer)) m_writingMode = scanner.GetInteger() != 0;
  } else if (key == "CMapVersion") {
    if (scanner.Next(PS::Integer) || scanner.Is(PS::Real)) m_version = scanner.GetNumber();
  } else if (key == "Supplement") {
    if (scanner.Next(PS::Integer)) m_supplement = scanner.GetInteger();
  } else if (key == "Registry") {
    m_registry = ReadText(scanner);
  } else if (key == "Ordering") {
    m_ordering = ReadText(scanner);
  }
}

// A predefined CMap replaces a parent set earlier. Any other name is reported and leaves m_parent
// alone; if that is still null after Read, the constructor turns to the dictionary.
void CEmbeddedCMapEncoding::UseCMap(const std::string& name, CObject& stream) {
  if (auto parent = CStandardCMapEncoding::Create(name.c_str())) {
    BSE::Trace("D", "CMap Encoding", "Operator usecmap: %s", name.c_str());
    m_parent = std::move(parent);
  } else {
    stream.Report(new BSE::CError(Code::WrongValue, "key", "usecmap", "v1", name.c_str(), "v2", "a predefined CMap"));
  }
}

void CEmbeddedCMapEncoding::ReadBlock(CCMapScanner& scanner, EBlock block, CObject& stream) {
  while (const auto low = scanner.NextCode()) {
    const auto high = block == CIDChars ? low : scanner.NextCode();
    const auto value = high ? ReadCID(scanner) : std::nullopt;
    if (!value) return;
    // Skips the entry only after its value has been read, so the scanner stands at the next one.
    // What passes has at most two bytes, which the casts to 16 bits below rely on.
    if (low->length < 1 || low->length > 2 || high->length > 2 || low->value > high->value) continue;
    if (!scanner.AdmitEntry()) return;
    const ECodeLength length = low->length == 1 ? OneByte : TwoBytes;
    const uint32_t cid = *value;
    SCodeRange range = {uint16_t(low->value), uint16_t(high->value), uint16_t(cid <= MaxCID ? cid : 0)};
    // CIDs count up along a CID range, so its end can pass MaxCID though its start does not. A
    // notdef range has one value for all codes.
    const bool overflows = cid > MaxCID || (block != NotdefRanges && cid + (range.last - range.first) > MaxCID);
    if (overflows) stream.Report(new BSE::CError(Code::CIDTooLarge));
    // A CID above MaxCID has become 0 in `range`, and its codes are kept as a notdef range with
    // that value.
    if (block == NotdefRanges || cid > MaxCID) {
      AddNotdefRange(length, range);
      continue;
    }
    if (overflows) {
      // With codes 0x10 to 0x20 and a CID of MaxCID - 2, lastWithCID is 0x12: three codes keep
      // their CIDs, and 0x13 to 0x20 get 0.
      const uint16_t lastWithCID = range.first + (MaxCID - cid);
      AddNotdefRange(length, {uint16_t(lastWithCID + 1), range.last, 0});
      range.last = lastWithCID;
    }
    AddCIDRange(length, range);
  }
}

void CEmbeddedCMapEncoding::AddCIDRange(ECodeLength length, const SCodeRange& range) {
  m_ownCIDs[length].AddRange(range.first, range.last, range.value, true);
  // Adding can move or resize the storage, so the span is taken afresh each time.
  m_cids[length] = {m_ownCIDs[length].begin(), m_ownCIDs[length].end()};
}

void CEmbeddedCMapEncoding::AddNotdefRange(ECodeLength length, const SCodeRange& range) {
  // The rest of a cut range keeps its value instead of counting it up: 0x10 to 0x1F with value 1,
  // cut at 0x18, goes on with 1, not 9.
  const auto from = [](const SCodeRange& cut, uint16_t code) { return SCodeRange{code, cut.last, cut.value}; };
  OverlayRange(m_ownNotdefs[length], range, from);
  m_notdefs[length] = m_ownNotdefs[length];
}

void CEmbeddedCMapEncoding::AddCIDRange(const char* low, const char* high, uint16_t cid) {
  if (const auto [length, range] = ParseRange(low, high, cid); range.first <= range.last) AddCIDRange(length, range);
}

void CEmbeddedCMapEncoding::AddNotdefRange(const char* low, const char* high, uint16_t cid) {
  if (const auto [length, range] = ParseRange(low, high, cid); range.first <= range.last) AddNotdefRange(length, range);
}

// Where all codes have one byte, one that is not listed must not take the next byte with it.
uint32_t CEmbeddedCMapEncoding::GetCID1(uint32_t code) const {
  const uint32_t cid = CCMapEncoding::GetCID1(code);
  return cid == NoCode && GetCodeLength() == 1 ? 0 : cid;
}

// Counts CIDs, not codes: the larger of the parent's count and one more than the highest CID here.
// Values rise along a range, so its last code is enough: 0x20 to 0x7E from CID 1 ends at CID 95
// and gives 96.
int CEmbeddedCMapEncoding::GetCodeCount() const {
  int count = m_parent ? m_parent->GetCodeCount() : 0;
  for (CCodeRanges ranges : m_cids) {
    for (const SCodeRange& range : ranges) count = std::max(count, range.GetValue(range.last) + 1);
  }
  return count ? count : GetCollectionSize();
}

}  // namespace PDF

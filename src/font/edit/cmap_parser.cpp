// Reads the entries of a CMap stream.
#include <algorithm>

#include "bse/error_context.h"
#include "font/edit/cmap_extractors.h"
#include "font/edit/error_codes.h"

namespace DOC {

namespace {

constexpr char ParserTrace[] = "CMap Parser";

// A token kind is the index of its name. Kinds from FirstOperator up have no entry here and share
// the one at ExecutableName.
const char* GetTokenName(int kind) {
  static constexpr char Names[][21] = {"space",
                                       "integer",
                                       "real",
                                       "string",
                                       "name",
                                       "operator",
                                       "left square bracket",
                                       "right square bracket",
                                       "left curly brace",
                                       "right curly brace",
                                       "left angle bracket",
                                       "right angle bracket",
                                       "error",
                                       "end of file"};
  return Names[kind < PS::FirstOperator ? kind : PS::ExecutableName];
}

}  // namespace

// What stands between "begin" and "end" followed by the name.
struct CCmapParser::SBlock {
  char name[15];
  CCmapEntry::EKind kind;
  bool hasRanges;
};

// The state picks the reader for each token: between blocks, inside a list of texts, or inside a
// block. A reader that yields nothing, as for header words and rejected ranges, lets the loop go
// on. After "endcmap" or the last token the answer is an entry of kind End, and after "endcmap" no
// more tokens are read.
CCmapEntry CCmapParser::GetNext() {
  while (!m_hasEnded && GetToken()) {
    std::optional<CCmapEntry> entry;
    if (!m_block)
      ReadHeaderToken();
    else if (m_isInList)
      entry = ReadListElement();
    else if (kind != PS::String && IsWord(std::string("end") + m_block->name))
      m_block = nullptr;
    else
      entry = ReadEntry();
    if (entry) return *entry;
  }
  return {};
}

bool CCmapParser::IsWord(std::string_view word) const {
  return (kind == PS::LiteralName || kind == PS::ExecutableName || IsOperator()) &&
         word == std::string_view(name, nameLength);
}

void CCmapParser::ReadHeaderToken() {
  static constexpr SBlock Blocks[] = {
      {"codespacerange", CCmapEntry::CodeSpace, true}, {"cidrange", CCmapEntry::CidRange, true},
      {"cidchar", CCmapEntry::CidRange, false},        {"notdefrange", CCmapEntry::NotdefRange, true},
      {"bfrange", CCmapEntry::UnicodeRange, true},     {"bfchar", CCmapEntry::UnicodeRange, false}};
  if (kind == PS::LiteralName) {
    for (const char* key : {"CMapName", "WMode", "CMapVersion", "Registry", "Ordering", "Supplement"})
      if (IsWord(key)) {
        // The value goes with its key, so that a value that is itself a name is not looked at as a
        // key.
        GetToken();  // its value
        break;
      }
    // Literal names stop here, so "/endcmap" does not end the map and "/begincidrange" opens no
    // block.
    return;
  }
  m_hasEnded = IsWord("endcmap");
  for (const SBlock& block : Blocks)
    if (IsWord(std::string("begin") + block.name)) m_block = &block;
}

void CCmapParser::Expect(PS::EToken wanted) const {
  if (kind == wanted) return;
  BSE::Trace("E", ParserTrace, "Unexpected token type %d expected string (%d)",
             IsOperator() ? PS::ExecutableName : kind, wanted);
  BSE::Throw(Code::UnexpectedCmapToken, "expected", GetTokenName(wanted), "type", GetTokenName(kind));
}

// The bytes are copied because the low code is still needed after the scanner has moved on to the
// high code and the value.
void CCmapParser::TakeString(CBuffer& buffer) const {
  Expect(PS::String);
  buffer.assign(string, string + stringLength);
}

void CCmapParser::Complain(const char* message, BSE::IError* error) const {
  BSE::Trace("E", ParserTrace, "%s", message);
  BSE::ReportError(m_context, error);
}

// Vectors compare from the first byte on, which is the order of big-endian numbers only when the
// lengths agree, so the lengths are compared first.
bool CCmapParser::CheckRange() {
  if (m_low.size() != m_high.size())
    Complain("Length of low and hi code does not match.",
             new BSE::CError(Code::CodeLengthMismatch, "lo", m_low.size(), "hi", m_high.size()));
  else if (m_low > m_high)
    Complain("Lo code is higher than hi code.", new BSE::CError(Code::BackwardCodeRange));
  return m_low.size() == m_high.size() && m_low <= m_high;
}

// The current token is the low code. A block without ranges does not advance before the high code,
// so the same string serves as both ends. The range is judged only after its value has been read;
// a bad one thus leaves the scanner in front of the next entry.
std::optional<CCmapEntry> CCmapParser::ReadEntry() {
  TakeString(m_low);
  if (m_block->hasRanges) GetToken();
  TakeString(m_high);
  CCmapEntry entry = {m_block->kind, m_low, m_high};
  if (entry.kind != CCmapEntry::CodeSpace) GetToken();
  if (entry.kind == CCmapEntry::UnicodeRange && m_block->hasRanges && kind == PS::OpenArray) {
    // The texts of a good range are left to ReadListElement. Those of a bad one are skipped up to
    // the bracket, or else they would be read as codes.
    m_isInList = CheckRange();
    m_listed = 0;
    while (!m_isInList && GetToken() && kind != PS::CloseArray) {
    }
    return std::nullopt;
  }
  if (entry.kind == CCmapEntry::UnicodeRange) {
    TakeString(m_destination);
    entry.destination = m_destination;
  } else if (entry.kind != CCmapEntry::CodeSpace) {
    Expect(PS::Integer);
    entry.cid = uint32_t(integer);
  }
  return CheckRange() ? std::optional(entry) : std::nullopt;
}

// The low code counts up as the list goes on.
std::optional<CCmapEntry> CCmapParser::ReadListElement() {
  // A range of one code has equal ends before any text was read, so the count is needed too. In
  // <30> <30> [<41> <42>] the first text belongs to 0x30 and the second is one too many.
  const bool isFull = m_listed && m_low == m_high;
  if (kind == PS::CloseArray) {
    m_isInList = false;
    if (!isFull)
      Complain("Not enough strings in bfrange string list.", new BSE::CError(Code::WrongStringCount, "cmp", "few"));
    return std::nullopt;
  }
  TakeString(m_destination);
  if (isFull) {
    Complain("Too many strings in bfrange string list, skipping.",
             new BSE::CError(Code::WrongStringCount, "cmp", "many"));
    return std::nullopt;
  }
  // The first text belongs to the low code itself. After that the last byte goes up, and a byte
  // that wraps to 0 carries into the one before it: 00 FF becomes 01 00. The check for a full list
  // keeps this from passing the high code.
  if (m_listed++)
    for (auto byte = m_low.rbegin(); byte != m_low.rend() && ++*byte == 0;) ++byte;
  return CCmapEntry{CCmapEntry::UnicodeRange, m_low, m_low, 0, m_destination};
}

}  // namespace DOC

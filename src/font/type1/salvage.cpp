/*
 * Builds a font dictionary from a decrypted Type 1 program by searching its text instead of
 * running it. FindPrograms collects the subroutines and glyphs by the operator that reads their
 * bytes, and CEntryReader parses the single value behind a key. SalvageFont puts both together in
 * the shape that a program itself gives to definefont, so the same loading serves either. The
 * standard encoding made here also answers the operator of that name in the interpreter.
 */
#include "font/type1/salvage.h"

#include <charconv>
#include <cstring>
#include <string>

#include "font/base/text_bytes.h"
#include "font/cff/standard_strings.h"
#include "font/ps/operators.h"
#include "font/ps/parser.h"
#include "pdf/object/direct_object.h"

namespace PFB {

namespace {

using PDF::CObjectPtr;

constexpr std::string_view White = " \t\r\n";
// The number of a subroutine comes from text that may be damaged, and the array grows to hold it;
// the limit keeps one wild number from making it huge.
constexpr size_t CodeCount = 256, MaxSubrs = 65536;

// Reads what follows the first occurrence of a key.
class CEntryReader : public PS::CParser {
public:
  // The first token behind the key is already read here, so the methods start by looking at its
  // kind. The program must outlive the reader, which works on a view of it.
  CEntryReader(std::string_view program, std::string_view key) : CParser(FONT::ToBytes(Behind(program, key))) {
    m_scanner.GetToken();
  }

  // A text that goes on after its line was never closed, and may hold the rest of the program.
  CObjectPtr ReadValue() {
    const bool isUnclosed = m_scanner.kind == PS::String && memchr(m_scanner.string, '\n', m_scanner.stringLength);
    // "/FontName get" near the end of a program uses the entry and gives no value; it is the first
    // occurrence when the definition is lost.
    return isUnclosed || m_scanner.kind == PS::Op("get") ? CObjectPtr() : ReadObject();
  }

  CObjectPtr ReadEncoding() {
    if (m_scanner.kind == PS::OpenArray) return ReadObject();
    if (m_scanner.kind != PS::Integer) return CreateStandardEncoding();
    CObjectPtr encoding = new PDF::CArrayObject;
    encoding->SetSize(CodeCount);
    // A code counts only for the name right behind it. In "dup 65 /A put" the 65 is held until /A
    // takes place 65, and the next token sets it back to 256, which means none. So /.notdef in the
    // loop that fills the array, coming after "exch", stores nothing.
    for (size_t code = CodeCount; m_scanner.GetToken() && m_scanner.kind != PS::Op("def");) {
      if (m_scanner.kind == PS::LiteralName && code < CodeCount)
        encoding->SetAt(int(code), new PDF::CNameObject(m_scanner.name));
      code = m_scanner.kind == PS::Integer ? size_t(m_scanner.integer) : CodeCount;
    }
    return encoding;
  }

protected:
  bool ExecuteOperator(int code, const char* name) override { return false; }

private:
  static std::string_view Behind(std::string_view program, std::string_view key) {
    const size_t position = program.find("/" + std::string(key));
    return position == program.npos ? std::string_view() : program.substr(position + 1 + key.size());
  }
};

CObjectPtr FindEntries(std::string_view program, std::initializer_list<const char*> keys) {
  CObjectPtr dictionary = new PDF::CDictionaryObject;
  // Every key is searched from the start of the program, so their order doesn't matter and a
  // damaged value costs no other.
  for (const char* key : keys)
    if (const CObjectPtr value = CEntryReader(program, key).ReadValue()) dictionary->AddEntry(key, value);
  return dictionary;
}

// Takes the last word off a text. A name begins at its slash.
std::string_view TakeLastWord(std::string_view& text) {
  text = text.substr(0, text.find_last_not_of(White) + 1);
  // "dup 5 23" gives "23" and leaves "dup 5 ", from which the next call takes "5". In "/space/A"
  // the last word is "/A". Without any separator npos + 1 becomes 0, and the whole text is the
  // word.
  size_t start = text.find_last_of(" \t\r\n/");
  if (start == text.npos || text[start] != '/') ++start;
  const std::string_view word = text.substr(start);
  text.remove_suffix(word.size());
  return word;
}

bool ReadNumber(std::string_view word, size_t& number) {
  const auto [end, error] = std::from_chars(word.data(), word.data() + word.size(), number);
  // The whole word must be digits: "12a" is refused, and so are an empty word and a number too
  // large.
  return error == std::errc() && end == word.data() + word.size();
}

// Calls store(key, bytes) for each "key length RD bytes". The search goes by the operator and not from token to token,
// so a wrong length costs only its own item.
void FindPrograms(std::string_view program, auto&& store) {
  // The operator that comes first is taken for the whole program. The space in front keeps the
  // definition "/RD {" from matching.
  const std::string_view word = program.find(" -| ") < program.find(" RD ") ? " -| " : " RD ";
  for (size_t position; (position = program.find(word)) != program.npos;) {
    std::string_view before = program.substr(0, position);
    program.remove_prefix(position + word.size());
    size_t length = 0;
    // For "/A 45 RD " the length is 45 and the key "/A". After a bad length the search goes on
    // right behind the operator.
    if (!ReadNumber(TakeLastWord(before), length) || length > program.size()) continue;
    store(TakeLastWord(before), FONT::ToBytes(program.substr(0, length)));
    // Steps over the bytes, which could hold something that looks like the operator.
    program.remove_prefix(length);
  }
}

}  // namespace

CObjectPtr CreateStandardEncoding() {
  CObjectPtr encoding = new PDF::CArrayObject;
  for (uint16_t sid : CFF::GetPredefinedEncoding(CFF::StandardEncodingID))
    encoding->Add(new PDF::CNameObject(sid ? CFF::GetStandardString(sid) : ""));
  return encoding;
}

CObjectPtr SalvageFont(FONT::CBytes bytes) {
  const std::string_view program = FONT::ToText(bytes);
  const CObjectPtr subrs = new PDF::CArrayObject, glyphs = new PDF::CDictionaryObject;
  FindPrograms(program, [&](std::string_view key, FONT::CBytes data) {
    const CObjectPtr value = new PDF::CStringObject(data.data(), data.size());
    // A number as key means a subroutine, a slash a glyph; other keys are dropped. Subroutines may
    // come in any order, and numbers that never come stay empty places.
    if (size_t number = 0; ReadNumber(key, number) && number < MaxSubrs) {
      if (int(number) >= subrs->GetSize()) subrs->SetSize(int(number) + 1);
      if (!subrs[int(number)]) subrs->SetAt(int(number), value);
    } else if (key.starts_with('/')) {
      const std::string name(key.substr(1));
      if (glyphs->GetSize() < UINT16_MAX && !glyphs[name.c_str()]) glyphs->AddEntry(name.c_str(), value);
    }
  });
  if (!glyphs->GetSize()) return {};

  const CObjectPtr font = FindEntries(program, {"FontName", "FontMatrix", "FontBBox", "PaintType", "WeightVector"});
  const CObjectPtr hints =
      FindEntries(program, {"lenIV", "BlueValues", "OtherBlues", "BlueScale", "BlueShift", "BlueFuzz", "StdHW", "StdVW",
                            "StemSnapH", "StemSnapV", "ForceBold", "LanguageGroup"});
  hints->AddEntry("Subrs", subrs);
  font->AddEntry("Private", hints);
  font->AddEntry("FontInfo", FindEntries(program, {"FullName", "FamilyName", "ItalicAngle", "isFixedPitch"}));
  font->AddEntry("Encoding", CEntryReader(program, "Encoding").ReadEncoding());
  font->AddEntry("CharStrings", glyphs);
  return font;
}

}  // namespace PFB

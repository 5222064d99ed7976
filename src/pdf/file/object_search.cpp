/*
 * Rebuilds a table of objects in one pass over the bytes, without a full parser. Run sorts what it
 * meets into numbers, keywords and delimiters, and a header is recognised when "obj" comes
 * directly behind two numbers. The number of the object it is in, kept until "endobj", a stream or
 * a trailer, decides to whom names such as "Catalog" are credited and whether a parenthesis opens
 * a string.
 */
#include "pdf/file/object_search.h"

#include <algorithm>
#include <string_view>

#include "pdf/file/scanner.h"

namespace PDF {

namespace {

class CObjectSearch {
public:
  CObjectSearch(CScanner& scanner, SFoundObjects& found)
      : m_scanner(scanner), m_in(*scanner.GetStream()), m_found(found) {}

  void Run() {
    m_scanner.Rewind();
    for (int c; (c = m_in.PeekByte()) >= 0;) {
      if (IsWhiteSpace(c)) {
        ++m_in.m_cursor;
      } else if (IsDigit(c)) {
        ReadNumber();
      } else {
        if (IsRegular(c))
          OnKeyword(ReadWord(false));
        else
          OnDelimiter(m_in.GetByte());
        // Anything but white space between the numbers and "obj" means that they are no header.
        m_numberCount = 0;
      }
    }
  }

private:
  struct SNumber {
    int64_t value = 0, position = 0;
  };

  void ReadNumber() {
    m_numbers[0] = m_numbers[1];
    m_numbers[1] = {0, m_in.Tell()};
    // The cap leaves room for another "times 10 plus 9", so a long run of digits can't overflow.
    int64_t& value = m_numbers[1].value;
    while (IsDigit(m_in.PeekByte())) value = std::min(value * 10 + (m_in.GetByte() - '0'), INT64_MAX / 16);
    m_numberCount = std::min(m_numberCount + 1, 2);
    // For "/Length 7 0 R" this takes the 7, which is no length; SkipStream therefore tests the
    // value before it relies on it.
    if (std::exchange(m_lengthFollows, false)) m_length = value;
  }

  // Keywords end at digits: writers leave out the separators around headers.
  std::string_view ReadWord(bool withDigits) {
    size_t length = 0;
    for (int c; IsRegular(c = m_in.PeekByte()) && (withDigits || !IsDigit(c)); ++m_in.m_cursor)
      if (length < sizeof m_word) m_word[length++] = static_cast<char>(c);
    return {m_word, length};
  }

  void OnKeyword(std::string_view word) {
    if (m_numberCount == 2 && word.starts_with("obj")) {
      BeginObject();
    } else if (word.ends_with("trailer")) {
      m_found.trailers.push_back(m_in.Tell());
      m_current = 0;
    } else if (word.starts_with("endobj")) {
      m_current = 0;
    } else if (word == "stream") {
      SkipStream();
      m_current = 0;
    }
  }

  void BeginObject() {
    m_length = -1;
    // A number that is too large counts as 0, which is "in no object", and gets no entry.
    m_current = m_numbers[0].value <= CXRefTable::MaxNumber ? static_cast<int>(m_numbers[0].value) : 0;
    if (m_current == 0) return;
    int64_t generation = std::min<int64_t>(m_numbers[1].value, CXRefTable::MaxGeneration);
    m_found.table.SetEntry(m_current, static_cast<unsigned>(generation), m_numbers[0].position);
  }

  void OnDelimiter(int c) {
    if (c == '%') {
      while (c >= 0 && !IsLineEnd(c)) c = m_in.GetByte();
    } else if (c == '/') {
      // Digits belong to a name: cut off at them, "Length1" would pass for "Length".
      OnName(ReadWord(true));
    } else if (c == '(' && m_current != 0) {
      SkipString();
    }
  }

  void OnName(std::string_view name) {
    m_lengthFollows = name == "Length";
    if (m_current == 0) return;
    if (name == "ObjStm") m_found.objectStreams.push_back(m_current);
    if (name == "XRef") m_found.xrefStreams.push_back(m_current);
    if (name == "Catalog") m_found.catalogs.push_back(m_current);
  }

  void SkipString() {
    constexpr std::string_view End = "endobj";
    size_t matched = 0;
    for (int depth = 1, c; depth > 0 && (c = m_in.GetByte()) >= 0;) {
      // An escaped parenthesis neither opens nor closes.
      if (c == '\\') m_in.GetByte();
      depth += (c == '(') - (c == ')');
      // After a mismatch only a new "e" can start the word again, as "endobj" has no second one:
      // "eendobj" is still found.
      matched = c == End[matched] ? matched + 1 : c == End[0];
      if (matched == End.size()) {
        m_current = 0;
        return;
      }
    }
  }

  // By its length where that is right: a file within the file has keywords of its own.
  void SkipStream() {
    int64_t begin = m_scanner.SkipEOLAfterStream(), length = std::exchange(m_length, -1);
    // Comparing with the length of the input first keeps the sum from overflowing. The length
    // holds only if "endstream" follows the data; otherwise the end is searched for from the
    // beginning of the data.
    if (length > 0 && length < m_in.GetLength() && m_scanner.Seek(begin + length) &&
        m_scanner.TakeKeyword(TokEndStream))
      return;
    m_scanner.Seek(begin);
    m_scanner.FindEndStream();
  }

  CScanner& m_scanner;
  BSE::CBufferedInputStream& m_in;
  SFoundObjects& m_found;
  SNumber m_numbers[2];   // the last two
  int m_numberCount = 0;  // how many of them came directly before the present token
  int m_current = 0;      // the object that the search is in, or 0
  int64_t m_length = -1;  // what may be the length of its data
  bool m_lengthFollows = false;
  char m_word[16];
};

}  // namespace

void SearchObjects(CScanner& scanner, SFoundObjects& found) { CObjectSearch(scanner, found).Run(); }

}  // namespace PDF

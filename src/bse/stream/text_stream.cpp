/*
 * Converts between encoded bytes and UTF-16 units, for reading and for writing text. The reader
 * settles the encoding whenever it rewinds, from a byte-order mark, the caller's choice or a
 * sample, and then ReadChar feeds both ReadLine and ReadAllText. Units that were read too early
 * wait in a small stack that ReadChar empties first. The writer sends characters, texts and
 * formatted output through PutChar or PutByteChar, which hold back half a surrogate pair and
 * translate '\n' before PutEncoded produces the bytes.
 */
#include "bse/stream/text_stream.h"

#include "bse/shield.h"
#include "bse/system/trace.h"
#include "bse/text/convert.h"
#include "bse/text/print_directive.h"
#include "bse/text/surrogates.h"

#include <algorithm>

namespace BSE {
namespace {

bool IsLocale(int encoding) { return encoding == LocaleText || encoding == LocaleTextToo; }
bool IsKnown(int encoding) { return IsLocale(encoding) || encoding == Utf8Text || encoding == Utf16Text; }

}  // namespace

CTextInputStream::CTextInputStream(IStream* source, int encoding, bool isBigEndian, int maxLineLength, size_t probeSize)
    : CBufferedDecodeFilter(source, nullptr),
      m_encoding(encoding),
      m_maxLineLength(maxLineLength),
      m_probeSize(probeSize) {
  // Must come before Rewind, where a mark or the detection may replace this byte order.
  if (m_input) m_input->SetByteOrder(isBigEndian ? EByteOrder::BigEndian : EByteOrder::LittleEndian);
  CTextInputStream::Rewind();
}

bool CTextInputStream::Rewind() {
  bool isDone = CBufferedDecodeFilter::Rewind();
  // These units were read ahead at the old position.
  m_pushedBackCount = 0;
  if (!IsValid() || ReadMark()) return isDone;
  // The result replaces the request to detect, so a later Rewind doesn't sample again.
  if (m_encoding == DetectEncodingOfText) m_encoding = DetectEncoding();
  // Looking for a mark and sampling have consumed input that is part of the text.
  return m_input->Rewind();
}

// Consumes a byte-order mark, which has the last word on the encoding.
bool CTextInputStream::ReadMark() {
  int first = m_input->GetByte(), second = m_input->GetByte();
  if ((first == 0xFE && second == 0xFF) || (first == 0xFF && second == 0xFE)) {
    m_encoding = Utf16Text;
    m_input->SetByteOrder(first == 0xFE ? EByteOrder::BigEndian : EByteOrder::LittleEndian);
    return true;
  }
  // The third byte is read only when the first two fit. On false the bytes stay consumed, and the
  // caller has to rewind.
  if (first != 0xEF || second != 0xBB || m_input->GetByte() != 0xBF) return false;
  m_encoding = Utf8Text;
  return true;
}

int CTextInputStream::DetectEncoding() {
  m_input->Rewind();
  std::vector<char> sample(m_probeSize);
  sample.resize(m_input->Read(reinterpret_cast<unsigned char*>(sample.data()), sample.size()));
  size_t length = sample.size(), zeros[2] = {};
  for (size_t i = 0; i < length; ++i) zeros[i % 2] += sample[i] == 0;
  for (int place : {1, 0}) {  // which byte of a unit is zero in Latin text
    // Zeros must be frequent at one place and rare at the other. Latin text in 200 bytes of
    // little-endian UTF-16 has 100 zeros at odd places, above 50, and none at even ones, below 25.
    // An empty sample fails the first test.
    if (zeros[1 - place] >= length / 8 || zeros[place] <= length / 4) continue;
    m_input->SetByteOrder(place == 1 ? EByteOrder::LittleEndian : EByteOrder::BigEndian);
    return Utf16Text;
  }
  for (size_t i = zeros[0] + zeros[1]; i > 0; --i)
    Trace("D", "Text input stream", "Text input contains null characters.");
  // ReadPlainByte passes over zeros as well, so they shouldn't influence the choice.
  std::erase(sample, 0);
  // The sample may end within a character.
  size_t end = sample.size();
  // Only a full sample can have been cut. This takes off up to three continuation bytes and the
  // next step their lead byte, so a sample ending in E2 82 loses both. A complete last character
  // goes too, which costs the test little.
  if (length == m_probeSize)
    for (int i = 0; i < 3 && end > 0 && (sample[end - 1] & 0xC0) == 0x80; ++i) --end;
  if (length == m_probeSize && end > 0 && (sample[end - 1] & 0xC0) == 0xC0) --end;
  size_t count = Utf8ToUtf32(sample.data(), end, nullptr, 0);
  // Fewer characters than bytes means that some take several bytes. Pure ASCII has no such
  // character and is read as locale text.
  return count >= 2 && count < end ? Utf8Text : LocaleText;
}

int CTextInputStream::ReadPlainByte() {
  int c;
  do c = m_input->GetByte();
  while (c == 0);
  return c;
}

// Returns the first of one or two units and keeps the other for the next call.
int CTextInputStream::PushPair(const WChar* units, size_t count) {
  // The second unit of a surrogate pair has to wait, as ReadChar returns one unit at a time.
  if (count > 1) m_pushedBack[m_pushedBackCount++] = units[1];
  return units[0];
}

int CTextInputStream::ReadLocaleChar() {
  char bytes[5] = {};
  // Adds one byte at a time until the conversion yields a character. The fifth element stays 0 and
  // terminates even four bytes. If those make no character, they are consumed and the answer is
  // -1.
  for (int i = 0; i < 4; ++i) {
    int c = ReadPlainByte();
    if (c < 0) return -1;
    bytes[i] = static_cast<char>(c);
    WChar units[8];
    size_t count = MultiByteToUtf16(units, 8, bytes);  // with the terminator
    if (count > 1) return PushPair(units, count - 1);
  }
  return -1;
}

int CTextInputStream::ReadUtf8Char() {
  int lead = ReadPlainByte();
  int more = lead >= 0xF8 ? 0 : lead >= 0xF0 ? 3 : lead >= 0xE0 ? 2 : lead >= 0xC0 ? 1 : 0;
  // ASCII, the negative answer at the end, and bytes that can't begin a sequence are returned as
  // they are.
  if (more == 0) return lead;
  // The mask keeps the payload of the lead byte, 0x0F for two more bytes. E2 82 AC gives 2, then
  // 0x82, then 0x20AC.
  uint32_t codePoint = lead & (0x3F >> more);
  for (int i = 0; i < more; ++i) {
    int c = m_input->GetByte();
    if (c < 0) return -1;
    codePoint = codePoint << 6 | (c & 0x3F);
  }
  WChar units[2];
  WChar* end = EncodeUtf16Char(units, units + 2, codePoint);
  // A value that has no UTF-16 form becomes the replacement character.
  return end == units ? 0xFFFD : PushPair(units, end - units);
}

int CTextInputStream::ReadChar() {
  // The unit pushed last comes out first; ReadLine relies on this order.
  if (m_pushedBackCount > 0) return m_pushedBack[--m_pushedBackCount];
  m_endOfData = !IsValid() || !IsKnown(m_encoding);
  if (m_endOfData) return -1;
  int c = IsLocale(m_encoding) ? ReadLocaleChar() : m_encoding == Utf8Text ? ReadUtf8Char() : m_input->GetUInt16();
  m_endOfData = c < 0 && m_input->IsAtEnd();  // bytes that make no character end a line, but not the text
  return c;
}

const WChar* CTextInputStream::ReadLine() {
  m_line.clear();
  m_lineEnd = None;
  int c = ReadChar();
  // A negative character alone is not the end: undecodable bytes give a line, possibly an empty
  // one, and null is left for the end of the text.
  if (c < 0 && m_endOfData) return nullptr;
  for (; c >= 0 && c != '\n' && c != '\r'; c = ReadChar()) {
    m_line.push_back(static_cast<WChar>(c));
    // A line cut here has the line end None, and its rest comes with the next call. With a maximum
    // of 3, "abc\n" gives "abc" and then an empty line ending in LF.
    if (m_maxLineLength > 0 && m_line.size() >= static_cast<size_t>(m_maxLineLength)) {
      m_line.push_back(0);
      return m_line.data();
    }
  }
  if (c == '\n') m_lineEnd = LF;
  if (c == '\r') {
    int next = ReadChar();
    m_lineEnd = next == '\n' ? CRLF : CR;
    // If `next` begins a surrogate pair, its second half is already on the stack. Pushing the
    // first half on top restores the order, so the stack needs room for two.
    if (next >= 0 && next != '\n') m_pushedBack[m_pushedBackCount++] = next;
  }
  m_line.push_back(0);
  return m_line.data();
}

bool CTextInputStream::ReadAllText(CWString& text) {
  // Goes on past bytes that make no character and leaves them out. Line ends are kept as they are.
  for (int c; (c = ReadChar()) >= 0 || !m_endOfData;)
    if (c >= 0) text += static_cast<WChar>(c);
  return true;
}

CTextOutputStream::CTextOutputStream(IStream* target, int encoding, bool writeMark, int lineEnd)
    : CBufferedEncodeFilter(target, nullptr), m_encoding(encoding), m_lineEnd(lineEnd) {
  if (!IsValid()) return;
  if (!IsKnown(encoding)) {
    Trace("E", "Text Output Stream", "Encoding not supported.");
    m_encoding = Utf16Text;
  }
  // A mark belongs at the very start, so none is written when appending to a target that has
  // content.
  if (!writeMark || m_output->Tell() != 0) return;
  // Matches PutEncoded, which writes the low byte first.
  if (m_encoding == Utf16Text) m_output->WriteString("\xFF\xFE");
  if (m_encoding == Utf8Text) m_output->WriteString("\xEF\xBB\xBF");
}

CTextOutputStream::~CTextOutputStream() {
  // The answer of Finish is lost here; a caller who needs it must call Finish before.
  Shield([this] { (void)Finish(); });
}

size_t CTextOutputStream::Write(const unsigned char* buffer, size_t count) {
  // These bytes are passed on as they are, without encoding or translated line ends.
  size_t written = m_output ? m_output->Write(buffer, count) : 0;
  m_position += written;
  return written;
}

bool CTextOutputStream::PutEncoded(const WChar* units, size_t count) {
  if (m_encoding == Utf16Text) {
    for (size_t i = 0; i < count; ++i)
      if (!m_output->PutByte(units[i] & 0xFF) || !m_output->PutByte(units[i] >> 8)) return false;
    return true;
  }
  char bytes[16];
  size_t length;
  if (m_encoding == Utf8Text) {
    length = Utf16ToUtf8(units, count, bytes, sizeof bytes);
  } else {
    // The conversion needs terminated text, and there is room for two units, so callers pass one
    // character at a time in this encoding.
    WChar text[3] = {units[0], count > 1 ? units[1] : WChar(0), 0};
    length = Utf16ToMultiByte(bytes, sizeof bytes, text);
    if (length > 0) --length;  // the terminator
  }
  // A length of 0 means the character couldn't be converted, and counts as failure.
  return length > 0 && m_output->Write(reinterpret_cast<unsigned char*>(bytes), length) == length;
}

bool CTextOutputStream::PutLineEnd() {
  const WChar cr = '\r', lf = '\n';
  const bool hasCR = m_lineEnd == CRLF || m_lineEnd == CR, hasLF = m_lineEnd == CRLF || m_lineEnd == LF;
  // A line end other than these three writes nothing and still succeeds.
  return (!hasCR || PutEncoded(&cr, 1)) && (!hasLF || PutEncoded(&lf, 1));
}

bool CTextOutputStream::PutChar(WChar unit) {
  if (!IsValid()) return false;
  if (unit == '\n') return PutLineEnd();
  // UTF-8 and locale text need both halves to form the character, so the first is kept and
  // reported as done. In UTF-16 each half can be written by itself.
  if (m_encoding != Utf16Text && IsSurrogate(unit)) {
    if (!m_pendingSurrogate) {
      m_pendingSurrogate = unit;
      return true;
    }
    const WChar pair[] = {std::exchange(m_pendingSurrogate, WChar(0)), unit};
    return PutEncoded(pair, 2);
  }
  // For the locale conversion a zero is the terminator and would count as a failure, so it is
  // written directly.
  return unit == 0 && m_encoding != Utf16Text ? m_output->PutByte(0) : PutEncoded(&unit, 1);
}

bool CTextOutputStream::PutByteChar(char c) {
  if (!IsValid()) return false;
  if (c == '\n') return PutLineEnd();
  // Locale bytes pass unchanged, so a character of several bytes survives being put byte by byte.
  if (IsLocale(m_encoding) || (m_encoding == Utf8Text && !(c & 0x80)))
    return m_output->PutByte(static_cast<unsigned char>(c));
  if (!(c & 0x80)) return PutChar(static_cast<WChar>(c));
  const char text[] = {c, 0};
  WChar units[4];
  size_t count = MultiByteToUtf16(units, 4, text);
  return count > 1 && PutEncoded(units, count - 1);
}

bool CTextOutputStream::PutText(const WChar* text) {
  bool isDone = true;
  // A failure doesn't stop the rest; it only makes the final answer false.
  for (; text && *text; ++text) isDone &= PutChar(*text);
  return isDone;
}

bool CTextOutputStream::Printf(const char* format, ...) {
  va_list arguments;
  va_start(arguments, format);
  bool isDone = Format(format, arguments);
  va_end(arguments);
  return isDone;
}

bool CTextOutputStream::VPrintf(const char* format, va_list arguments) { return Format(format, arguments); }
bool CTextOutputStream::VPrintf(const WChar* format, va_list arguments) { return Format(format, arguments); }

template <class T>
bool CTextOutputStream::Format(const T* format, va_list list) {
  if (!format) return false;
  auto put = [this](T c) { PutFormatted(c); };
  // Results of the single outputs are not collected, so the answer is true for every format but
  // null.
  WriteFormatted(format, list, EBackslash::Plain, put,
                 [this](const SDirective& directive, CFormatArguments& arguments) {
                   // With a UTF-16 format the small letters mean UTF-16 and the capital ones narrow texts.
                   const bool isWide = (directive.letter == 'C' || directive.letter == 'S') == (sizeof(T) == 1);
                   if (directive.IsCharacter()) {
                     // Characters arrive as int through variable arguments. Each branch must take
                     // exactly one argument, or the following directives would read the wrong
                     // ones.
                     const int c = va_arg(arguments.list, int);
                     isWide ? PutChar(static_cast<WChar>(c)) : PutByteChar(static_cast<char>(c));
                   } else if (isWide) {
                     PutText(va_arg(arguments.list, const WChar*));
                   } else {
                     PutNarrowText(va_arg(arguments.list, const char*));
                   }
                 });
  return true;
}

// Converted as a whole where that is possible, for the characters of several bytes.
void CTextOutputStream::PutNarrowText(const char* text) {
  // Stays empty for locale output, whose bytes need no conversion, and the text then goes out byte
  // by byte.
  const CWString wide = IsLocale(m_encoding) ? CWString() : ToWide(text);
  if (!wide.IsEmpty())
    PutText(wide);
  else
    while (text && *text) PutByteChar(*text++);
}

}  // namespace BSE

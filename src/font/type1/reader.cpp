// Reading of Type 1 font programs: as PFB (binary segments) or PFA (text, with the private part as bytes or in
// hexadecimal).
#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

#include "bse/system/trace.h"
#include "bse/text/digits.h"
#include "font/base/text_bytes.h"
#include "font/ps/operators.h"
#include "font/ps/parser.h"
#include "font/type1/char_string_parser.h"
#include "font/type1/cipher.h"
#include "font/type1/pfb.h"
#include "font/type1/salvage.h"
#include "pdf/object/direct_object.h"

namespace PFB {

namespace {

using FONT::ToText;
using PDF::CObjectPtr;

bool IsWhite(int c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

// What the PostScript interpreter needs to know of Type 1 fonts.
class CParser : public PS::CParser {
public:
  using PS::CParser::CParser;

  // A reference into the parser, which must live as long as the font is used through it. Null
  // until the program has come to definefont.
  const CObjectPtr& GetFont() const { return m_font; }

protected:
  bool ExecuteOperator(int code, const char* name) override;
  void Clear() override;

private:
  enum EAccess { Unknown, ReadData, NoAccessPut, NoAccessDef };
  EAccess GetAccess(std::string_view name) const;
  bool ExecuteProcedure(std::string_view name);
  bool ReadBytes();

  CObjectPtr m_font;  // given to definefont
  CObjectPtr m_directory;
};

// The names under which fonts define reading and storing. Others than the usual ones are known by what they are defined
// as.
CParser::EAccess CParser::GetAccess(std::string_view name) const {
  if (name == "RD" || name == "-|") return ReadData;
  if (name == "NP" || name == "|") return NoAccessPut;
  if (name == "ND" || name == "|-") return NoAccessDef;
  const std::string key(name);
  // The current dictionary goes before the private one. A procedure like {string currentfile exch
  // readstring pop} makes its name a ReadData, {noaccess put} a NoAccessPut.
  CObjectPtr procedure = m_pCurrentDict.Get(key.c_str());
  if (!procedure) procedure = m_privateDict.Get(key.c_str());
  if (PDF::ArrayContainsName(procedure.Get(), "readstring")) return ReadData;
  if (PDF::ArrayContainsName(procedure.Get(), "put")) return NoAccessPut;
  if (PDF::ArrayContainsName(procedure.Get(), "def")) return NoAccessDef;
  return Unknown;
}

bool CParser::ReadBytes() {
  const int64_t count = Pop()->GetIntegerValue();
  // One byte more than the count must be left, for the separator: with 10 bytes remaining a count
  // of 9 passes and 10 does not. Checked before SetLength, so a damaged count can't ask for more
  // memory than the file has bytes.
  if (count < 0 || uint64_t(count) >= m_scanner.GetRemaining()) return false;
  PDF::CString bytes;
  bytes.SetLength(unsigned(count));
  unsigned char separator;
  m_scanner.ReadRaw(&separator, 1);
  if (count) m_scanner.ReadRaw(bytes.GetData(), size_t(count));
  Push(new PDF::CStringObject(std::move(bytes)));
  return true;
}

bool CParser::ExecuteOperator(int code, const char* name) {
  if (code == PS::Op("definefont")) {
    // The font lies on top of its key. It goes back on the stack as the result, which programs
    // usually pop.
    m_font = Pop();
    Pop();
    Push(m_font);
    return true;
  }
  if (code == PS::Op("findfont")) {
    // Whatever name is asked for, the answer is the font defined last.
    Pop();
    Push(m_font);
    return true;
  }
  if (code == PS::Op("FontDirectory")) {
    // The same dictionary is given out until Clear, so what a program stores in it can be found
    // again.
    if (!m_directory) m_directory = new PDF::CDictionaryObject;
    Push(m_directory);
    return true;
  }
  if (code == PS::Op("StandardEncoding")) {
    const CObjectPtr encoding = CreateStandardEncoding();
    Push(encoding);
    return Spend(encoding->GetSize());
  }
  return code == PS::ExecutableName && ExecuteProcedure(name);
}

bool CParser::ExecuteProcedure(std::string_view name) {
  // DecryptProgram has already put the private part in clear behind this word, so the parser just
  // goes on.
  if (name == "eexec") return true;
  switch (GetAccess(name)) {
    case ReadData:
      return ReadBytes();
    case NoAccessPut: {
      // The operands come off in reverse: for "dup 5 bytes NP" first the bytes, then 5, then the
      // array.
      const CObjectPtr value = Pop(), index = Pop();
      Put(Pop(), index, value);
      return true;
    }
    case NoAccessDef: {
      const CObjectPtr value = Pop(), key = Pop();
      const char* keyName = key->GetName();
      Put(m_pCurrentDict, keyName ? keyName : "NONAME", value);
      return true;
    }
    default:
      return false;
  }
}

void CParser::Clear() {
  m_directory = nullptr;
  PS::CParser::Clear();
}

// The three parts of a font program.
struct SParts {
  // Like the encrypted pieces, a view into the file, whose data must outlive the parts.
  FONT::CBytes clearText;
  std::vector<FONT::CBytes> encrypted;  // in pieces that follow each other
  size_t trailerLength = 0;

  size_t GetEncryptedLength() const {
    size_t length = 0;
    for (FONT::CBytes part : encrypted) length += part.size();
    return length;
  }
};

// The segment at a position, without its header. One that claims more than there is ends with the file.
ESegment GetSegment(FONT::CBytes file, size_t position, FONT::CBytes& data) {
  // The position is compared first, since the subtraction has no sign and would wrap behind the
  // end.
  if (position > file.size() || file.size() - position < SegmentHeaderSize || file[position] != SegmentMarker)
    return NoSegment;
  const unsigned char* p = file.data() + position;
  if (p[1] != TextSegment && p[1] != BinarySegment) return NoSegment;
  // The low byte comes first: 2C 01 00 00 is 300. The last byte is widened before its shift, which
  // could otherwise reach the sign of an int.
  const uint32_t length = p[2] | p[3] << 8 | p[4] << 16 | uint32_t(p[5]) << 24;
  data =
      file.subspan(position + SegmentHeaderSize, std::min<size_t>(length, file.size() - position - SegmentHeaderSize));
  return ESegment(p[1]);
}

// The private part: up to the zeros of the trailer, without the white space before them.
FONT::CBytes CutTrailer(FONT::CBytes bytes) {
  size_t end = ToText(bytes).find("0000000000000000000000000000000");
  if (end == std::string_view::npos) return bytes;
  while (end && IsWhite(bytes[end - 1])) --end;
  // From "AB", CR, LF and the zeros this keeps "AB" and the CR.
  return bytes.first(end + 1);  // a binary part may end with a byte that looks like white space
}

// Binary parts are made so that their first bytes do not pass for digits.
bool IsHex(FONT::CBytes bytes) {
  constexpr size_t Enough = 32;
  return std::ranges::all_of(bytes.first(std::min(bytes.size(), Enough)),
                             [](int c) { return IsWhite(c) || BSE::GetHexDigit(c) >= 0; });
}

bool SplitSegments(FONT::CBytes file, SParts& parts) {
  FONT::CBytes data;
  if (GetSegment(file, 0, parts.clearText) != TextSegment) return false;
  size_t position = SegmentHeaderSize + parts.clearText.size();
  // Each turn moves on by at least a header, so empty segments can't hold the loop up.
  while (GetSegment(file, position, data) == BinarySegment) {
    parts.encrypted.push_back(data);
    position += SegmentHeaderSize + data.size();
  }
  if (GetSegment(file, position, data) == TextSegment) parts.trailerLength = data.size();
  // When this is false no piece has been stored, and SplitText can count on its own being
  // encrypted[0].
  return !parts.encrypted.empty();
}

// Also for segments that are not what their headers say: the private part is still behind its operator.
bool SplitText(FONT::CBytes file, SParts& parts) {
  const std::string_view text = ToText(file), word = "eexec";
  // When the longer text is missing, the inner search gives npos, the outer one then finds
  // nothing, and the next line looks for the bare word.
  size_t position = text.find(word, text.find("currentfile eexec"));  // rather than the word in a comment
  if (position == text.npos) position = text.find(word);
  if (position == text.npos) {
    BSE::Trace("E", "PFB", "EOF encountered.");
    return false;
  }
  // White space may be skipped for binary parts too, as the format does not let their first byte
  // be any.
  position += word.size();
  while (position < file.size() && IsWhite(file[position])) ++position;
  FONT::CBytes segment;
  const size_t start = GetSegment(file, 0, segment) ? SegmentHeaderSize : 0;
  parts.clearText = file.first(position).subspan(std::min(start, position));
  // In a file with segment headers, one more may stand between the operator and the private part.
  // Left in, it would be decrypted as data and spoil the bytes behind it.
  if (start && GetSegment(file, position, segment)) position += SegmentHeaderSize;
  parts.encrypted.push_back(CutTrailer(file.subspan(position)));
  parts.trailerLength = file.size() - position - parts.encrypted[0].size();
  return true;
}

void AppendHex(FONT::CBytes digits, std::vector<unsigned char>& bytes) {
  int high = -1;
  for (int c : digits) {
    const int digit = BSE::GetHexDigit(c);
    // White space and other strangers between digits are passed over. "4F 7" gives the byte 4F,
    // and the odd 7 is dropped.
    if (digit < 0) continue;
    if (high >= 0) bytes.push_back(static_cast<unsigned char>(high << 4 | digit));
    high = high < 0 ? digit : -1;
  }
}

// The whole program in clear.
std::vector<unsigned char> DecryptProgram(const SParts& parts, bool hex) {
  std::vector<unsigned char> program;
  program.reserve(parts.clearText.size() + parts.GetEncryptedLength() + 1);
  program.assign(parts.clearText.begin(), parts.clearText.end());
  for (FONT::CBytes part : parts.encrypted) {
    if (hex)
      AppendHex(part, program);
    else
      program.insert(program.end(), part.begin(), part.end());
  }
  // The pieces are joined before decrypting, because each byte of the cipher depends on those
  // before it. The span must be taken after the last append, which could move the data.
  const std::span secret = std::span(program).subspan(parts.clearText.size());
  CCipher(CCipher::EexecKey).Decrypt(secret.data(), secret.size(), secret.data());
  // The lead bytes carry no text. As line ends they separate tokens, where their random values
  // could pass for some.
  std::fill_n(secret.begin(), std::min<size_t>(secret.size(), CCipher::EexecLead), '\n');
  // Ends a last word that reaches to the end of the file. The reserve has counted this byte.
  program.push_back('\n');
  return program;
}

}  // namespace

bool CPFB::Read(BSE::IStream* stream, bool validate) { return Read(FONT::CFontData::Read(stream), validate); }

bool CPFB::Read(const FONT::CFontData& file, bool validate) {
  SParts parts;
  // Goes by the first header alone, so it holds even when the segments turn out wrong and
  // SplitText has to find the parts.
  readAsPFB = GetSegment(file.GetBytes(), 0, parts.clearText) == TextSegment;
  if (!SplitSegments(file.GetBytes(), parts) && !SplitText(file.GetBytes(), parts)) return false;
  eexecHex = IsHex(parts.encrypted[0]);

  const std::vector<unsigned char> program = DecryptProgram(parts, eexecHex);
  if (!Run(program)) {
    BSE::Trace("E", "PFB", "Error while parsing PostScript.");
    return false;
  }
  clearTextLength = parts.clearText.size();
  // The length as stored: in hexadecimal each byte counts for two digits, and white space counts
  // too.
  encryptedLength = parts.GetEncryptedLength();
  trailerLength = parts.trailerLength;
  BSE::Trace("I", "PFB", "Reading Type1 font \"%s\"...", FullName ? FullName : "");
  if (validate) EmptyDamagedGlyphs();
  return true;
}

bool CPFB::Run(FONT::CBytes program) {
  CParser parser(program);
  parser.Parse();
  const CObjectPtr& font = parser.GetFont();
  // What counts is not how the parser ended but whether definefont got a font with glyphs and a
  // private dictionary. Otherwise the same bytes are searched by SalvageFont, and isWhole tells of
  // it.
  const bool isDefined = font["CharStrings"]->GetSize() > 0 && font["Private"]->IsDictionary();
  Load((isDefined ? font : SalvageFont(program)).Get());
  isWhole = isDefined;
  return !glyphs.empty();
}

void CPFB::EmptyDamagedGlyphs() {
  CType1CharStringParser parser(this);
  // A damaged glyph loses its program but keeps its name and place, so codes still find it. Write
  // puts a blank program in its stead.
  for (SGlyph& glyph : glyphs)
    if (parser.ParseCharString(glyph.program) < 0) glyph.program = {};
}

}  // namespace PFB

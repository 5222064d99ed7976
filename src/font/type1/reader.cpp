// Reading of Type 1 font programs: as PFB (binary segments) or PFA (text, with the private part as bytes or in
// hexadecimal).
#include <algorithm>
#include <cstring>
#include <string_view>
#include <vector>

#include "bse/trace.h"
#include "font/cff/standard_strings.h"
#include "font/ps/operators.h"
#include "font/ps/parser.h"
#include "font/type1/char_string_parser.h"
#include "font/type1/cipher.h"
#include "font/type1/pfb.h"
#include "pdf/object/direct_object.h"

namespace PFB {

namespace {

using PDF::CObjectPtr;

constexpr int EexecSkip = 4;  // random bytes before the private part

bool IsWhite(int c) { return c == ' ' || c == '\t' || c == '\n' || c == '\r'; }

int GetHexDigit(int c) {
  if (c >= '0' && c <= '9') return c - '0';
  c |= 0x20;
  return c >= 'a' && c <= 'f' ? c - 'a' + 10 : -1;
}

// What the PostScript interpreter needs to know of Type 1 fonts.
class CParser : public PS::CParser {
public:
  using PS::CParser::CParser;

  const CObjectPtr& GetFont() const { return m_pFont; }

protected:
  bool ExecuteOperator(int code, const char* name) override;
  void Clear() override;

private:
  enum EAccess { Unknown, ReadData, NoAccessPut, NoAccessDef };
  EAccess GetAccess(std::string_view name) const;
  bool ReadBytes();

  CObjectPtr m_pFont;  // given to definefont
  CObjectPtr m_pDirectory;
  CObjectPtr m_pLastDict;  // current when the last glyph or subroutine was stored
};

// The names under which fonts define reading and storing. Others than the usual ones are known by what they are defined
// as.
CParser::EAccess CParser::GetAccess(std::string_view name) const {
  if (name == "RD" || name == "-|") return ReadData;
  if (name == "NP" || name == "|") return NoAccessPut;
  if (name == "ND" || name == "|-") return NoAccessDef;
  const std::string key(name);
  CObjectPtr procedure = m_pCurrentDict.Get(key.c_str());
  if (!procedure) procedure = m_pPrivateDict.Get(key.c_str());
  if (PDF::ArrayContainsName(procedure.Get(), "readstring")) return ReadData;
  if (PDF::ArrayContainsName(procedure.Get(), "put")) return NoAccessPut;
  if (PDF::ArrayContainsName(procedure.Get(), "def")) return NoAccessDef;
  return Unknown;
}

bool CParser::ReadBytes() {
  const int64_t count = Pop()->GetIntegerValue();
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
  const std::string_view text = name;
  if (code == PS::Op("definefont")) {
    m_pFont = Pop();
    Pop();
    Push(m_pFont);
    return true;
  }
  if (code == PS::Op("findfont")) {
    Pop();
    Push(m_pFont);
    return true;
  }
  if (code == PS::Op("FontDirectory")) {
    if (!m_pDirectory) m_pDirectory = new PDF::CDictionaryObject;
    Push(m_pDirectory);
    return true;
  }
  if (code == PS::Op("StandardEncoding")) {
    CObjectPtr encoding = new PDF::CArrayObject;
    for (uint16_t sid : CFF::GetPredefinedEncoding(0))
      encoding->Add(new PDF::CNameObject(sid ? CFF::GetStandardString(sid) : ""));
    Push(encoding);
    return true;
  }
  if (code != PS::ExecutableName) return false;
  if (text == "eexec") return true;
  switch (GetAccess(text)) {
    case ReadData:
      return ReadBytes();
    case NoAccessPut: {
      const CObjectPtr value = Pop(), index = Pop(), array = Pop();
      const int64_t i = index->GetIntegerValue();
      if (i >= 0 && i < array->GetSize()) array->SetAt(int(i), value);
      return true;
    }
    case NoAccessDef: {
      const CObjectPtr value = Pop(), key = Pop();
      const char* keyName = key->GetName();
      m_pCurrentDict->AddEntry(keyName ? keyName : "NONAME", value);
      m_pLastDict = m_pCurrentDict;
      return true;
    }
    default:
      return false;
  }
}

void CParser::Clear() {
  // A program that breaks off among its glyphs still gives those before.
  if (!m_pFont && m_pFontDict && m_pLastDict && m_pLastDict.Get() != m_pPrivateDict.Get() &&
      m_pLastDict.Get() != m_pFontDict.Get()) {
    m_pFont = m_pFontDict;
    if (!m_pFont["CharStrings"]) m_pFont->AddEntry("CharStrings", m_pLastDict);
  }
  m_pDirectory = nullptr;
  PS::CParser::Clear();
}

// The three parts of a font program.
struct CParts {
  FONT::CBytes clearText;
  std::vector<FONT::CBytes> encrypted;  // in pieces that follow each other
  size_t trailerLength = 0;
  bool hex = false;

  size_t GetEncryptedLength() const {
    size_t length = 0;
    for (FONT::CBytes part : encrypted) length += part.size();
    return length;
  }
};

enum ESegment { NoSegment = 0, Text = 1, Binary = 2 };

// The segment at a position, whose data begin 6 bytes on. One that claims more than there is ends with the file.
ESegment GetSegment(FONT::CBytes file, size_t position, FONT::CBytes& data) {
  if (position > file.size() || file.size() - position < 6 || file[position] != 0x80) return NoSegment;
  const unsigned char* p = file.data() + position;
  if (p[1] != Text && p[1] != Binary) return NoSegment;
  const uint32_t length = p[2] | p[3] << 8 | p[4] << 16 | uint32_t(p[5]) << 24;
  data = file.subspan(position + 6, std::min<size_t>(length, file.size() - position - 6));
  return ESegment(p[1]);
}

// Where the private part ends (at 31 zeros in a row, and the white space before them), and whether it is hexadecimal.
FONT::CBytes ScanEncrypted(FONT::CBytes bytes, bool& hex) {
  hex = true;
  int zeros = 0;
  size_t end = 0;
  while (end < bytes.size() && zeros < 31) {
    const int c = bytes[end++];
    if (c > 0x20 && GetHexDigit(c) < 0) hex = false;
    zeros = c == '0' ? zeros + 1 : 0;
  }
  end -= zeros;
  const size_t zerosBegin = end;
  while (end && (bytes[end - 1] == ' ' || bytes[end - 1] == '\r' || bytes[end - 1] == '\n')) --end;
  // A binary part may end with a byte that looks like white space.
  if (zerosBegin < bytes.size()) ++end;
  return bytes.first(std::min(end, bytes.size()));
}

bool SplitSegments(FONT::CBytes file, CParts& parts) {
  FONT::CBytes data;
  if (GetSegment(file, 0, parts.clearText) != Text) return false;
  size_t position = 6 + parts.clearText.size();
  while (GetSegment(file, position, data) == Binary) {
    parts.encrypted.push_back(data);
    position += 6 + data.size();
  }
  if (GetSegment(file, position, data) == Text) parts.trailerLength = data.size();
  if (parts.encrypted.empty()) {
    const FONT::CBytes rest = file.subspan(std::min(position, file.size()));
    parts.encrypted.push_back(ScanEncrypted(rest, parts.hex));
    parts.trailerLength = rest.size() - parts.encrypted[0].size();
  }
  return true;
}

bool SplitText(FONT::CBytes file, CParts& parts) {
  const std::string_view text(reinterpret_cast<const char*>(file.data()), file.size());
  size_t position = text.find("eexec");
  if (position == text.npos) {
    BSE::Trace("E", "PFB", "EOF encountered.");
    return false;
  }
  position += 5;
  while (position < file.size() && IsWhite(file[position])) ++position;
  parts.clearText = file.first(position);
  parts.encrypted.push_back(ScanEncrypted(file.subspan(position), parts.hex));
  parts.trailerLength = file.size() - position - parts.encrypted[0].size();
  return true;
}

// The whole program in clear.
std::vector<unsigned char> DecryptProgram(const CParts& parts) {
  std::vector<unsigned char> program;
  program.resize(parts.clearText.size() + 1 + parts.GetEncryptedLength());
  unsigned char* p = program.data();
  if (!parts.clearText.empty()) memcpy(p, parts.clearText.data(), parts.clearText.size());
  p += parts.clearText.size();
  *p++ = '\n';
  unsigned char* const begin = p;
  for (FONT::CBytes part : parts.encrypted) {
    if (!parts.hex) {
      if (!part.empty()) memcpy(p, part.data(), part.size());
      p += part.size();
      continue;
    }
    int high = -1;
    for (int c : part) {
      const int digit = GetHexDigit(c);
      if (digit < 0) continue;
      if (high < 0)
        high = digit;
      else
        *p++ = static_cast<unsigned char>(high << 4 | digit), high = -1;
    }
  }
  const size_t size = p - begin;
  CCipher(CCipher::EexecKey).Decrypt(begin, size, begin);
  const size_t skip = std::min<size_t>(size, EexecSkip);
  if (size > skip) memmove(begin, begin + skip, size - skip);
  program.resize(program.size() - (program.data() + program.size() - p) - skip);
  return program;
}

}  // namespace

bool CPFB::Read(BSE::IStream* pStream, bool validate) { return Read(FONT::CFontData::Read(pStream), validate); }

bool CPFB::Read(const FONT::CFontData& file, bool validate) {
  CParts parts;
  readAsPFB = SplitSegments(file.GetBytes(), parts);
  if (!readAsPFB && !SplitText(file.GetBytes(), parts)) return false;
  eexecHex = parts.hex;

  const std::vector<unsigned char> program = DecryptProgram(parts);
  if (!Run(program)) {
    BSE::Trace("E", "PFB", "Error while parsing PostScript.");
    return false;
  }
  clearTextLength = parts.clearText.size();
  encryptedLength = parts.GetEncryptedLength();
  trailerLength = parts.trailerLength;
  BSE::Trace("I", "PFB", "Reading Type1 font \"%s\"...", FullName ? FullName : "");
  if (validate) EmptyDamagedGlyphs();
  return true;
}

bool CPFB::Run(FONT::CBytes program) {
  CParser parser(program);
  parser.Parse();
  if (!parser.GetFont()) return false;
  Load(parser.GetFont().Get());
  return !glyphs.empty();
}

void CPFB::EmptyDamagedGlyphs() {
  CType1CharStringParser parser(this);
  for (CGlyph& glyph : glyphs)
    if (parser.ParseCharString(glyph.program) < 0) glyph.program = {};
}

}  // namespace PFB

// The parts of a file that hold it together: header, trailers and end.
#include <algorithm>
#include <cstdio>
#include <cstring>
#include <string_view>

#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/file/parser.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

// Four bytes beyond ASCII behind the "%" tell programs that the file is no text.
static bool IsBinaryComment(std::string_view line) {
  // The length is tested first, since all_of also holds for an empty range and a bare "%" would
  // pass. A line of "%" and the bytes E2 E3 CF D3 has length 5 and qualifies.
  return line.size() > 4 && std::ranges::all_of(line.substr(1, 4), [](unsigned char c) { return c >= 0x80; });
}

bool CParser::ReadHeader(bool fdf) {
  if (!m_scanner->Rewind()) return false;
  m_file->m_hasBinaryComment = false;
  char line[256];
  int64_t header = m_scanner->FindForward(fdf ? "%FDF-" : "%PDF-");
  // "%9d" takes at most nine digits, so the numbers fit an int. "%PDF-1.7" gives major 1 and minor
  // 7; both have to be there.
  if (header < 0 || !m_scanner->ReadLine(line, sizeof line) ||
      sscanf(line, fdf ? "%%FDF-%9d.%9d" : "%%PDF-%9d.%9d", &m_file->m_major, &m_file->m_minor) != 2) {
    Warn(Code::NoHeader);
    return false;
  }
  // Data may stand before the header, so its place is kept: offsets in the file count from here.
  m_file->m_headerOffset = header;
  if (m_scanner->GetStream()->PeekByte() == '%' && m_scanner->ReadLine(line, sizeof line))
    m_file->m_hasBinaryComment = IsBinaryComment(line);
  return true;
}

bool CParser::ReadStartXRef(int64_t& offset) {
  offset = -1;
  if (!m_scanner->SeekToEnd()) return false;
  if (m_scanner->FindBackward("%%EOF") < 0) {
    Warn(Code::NoEndOfFile);
  } else if (IsPdfA()) {
    char line[20];
    m_scanner->ReadLine(line, sizeof line);
    // ReadLine took the line ends behind "%%EOF" as well, so a byte that is left is data.
    if (m_scanner->GetStream()->PeekByte() >= 0) Warn(Code::DataAfterEndOfFile);
  }
  // The search for "%%EOF" moved the stream, and a missing one is only reported, so this search
  // starts from the end again.
  m_scanner->SeekToEnd();
  if (m_scanner->FindBackward("startxref") >= 0 && m_scanner->NextToken() && m_scanner->GetToken() == TokStartXRef &&
      m_scanner->NextToken() && m_scanner->IsNumber() && m_scanner->GetInteger() >= 0) {
    offset = m_scanner->GetInteger();
    return true;
  }
  Warn(Code::NoStartXRef);
  return false;
}

CObjectPtr CParser::ParseTrailerDictionary() {
  m_scanner->NextToken();
  if (m_scanner->GetToken() == TokTrailer) m_scanner->NextToken();
  return m_scanner->GetToken() == TokDictBegin ? ParseDictionary() : nullptr;
}

CObjectPtr CParser::ReadTrailer(int64_t offset) {
  if (offset != 0 && !SeekToOffset(offset)) return nullptr;
  CObjectPtr trailer;
  m_scanner->NextToken();
  // An object number here means a cross-reference stream, whose own dictionary serves as trailer.
  // An object without stream data gives null.
  if (m_scanner->IsNumber()) {
    BSE::CObjectPtr<CIndirectObject> stream(new CIndirectObject(CIndirectObject::FoundByPlace, m_file, offset));
    if (ParseIndirectObject(stream) && stream->m_stream) trailer = stream.Get();
    m_scanner->NextToken();
  } else if (m_scanner->GetToken() == TokXRef && m_scanner->FindForward("trailer") >= 0) {
    // The entries are not read here but jumped over by searching for the word, which
    // ParseTrailerDictionary then takes as its first token.
    trailer = ParseTrailerDictionary();
  }
  // Both branches leave the token behind the trailer current: ParseDictionary stops there, and
  // after a stream NextToken has fetched it.
  if (trailer && m_scanner->GetToken() == TokStartXRef) ReadRevisionEnd();
  return trailer;
}

// "startxref", a number and "%%EOF" end a state of the file.
void CParser::ReadRevisionEnd() {
  char line[20];
  if (!m_scanner->NextToken() || !m_scanner->IsNumber()) return;
  // Two lines at most: for "1234", a line end and "%%EOF", the first read gives the empty rest of
  // the number's line, the second the marker.
  for (int i = 0; i < 2 && m_scanner->ReadLine(line, sizeof line); ++i)
    if (strstr(line, "%%EOF")) return m_file->m_revisionEnds.push_back(m_scanner->GetPosition());
}

// The bytes from `start` up to `end`, without those of `trailing` at the end. The stream stays where it is.
static int64_t MeasureValue(BSE::IStream& stream, int64_t start, int64_t end, std::string_view trailing) {
  const int64_t place = stream.Tell();
  unsigned char last;
  while (end > start && stream.Seek(end - 1) && stream.Read(&last, 1) == 1 && trailing.find(last) != trailing.npos)
    --end;
  stream.Seek(place);
  return end - start;
}

// Records where the values of "Contents" and "ByteRange" stand. Blanks behind the byte range are room for it.
bool CParser::LocateSignatureRanges(const CObjectPtr& signature, const CObjectPtr& byteRange) {
  auto* range = dynamic_cast<CByteRangeObject*>(byteRange.Get());
  if (!range || !signature->IsIndirect() || !SeekToOffset(signature->Tell())) return false;
  CContentsObject* contents = range->GetContents();
  m_scanner->NextToken();
  m_scanner->NextToken();
  if (!m_scanner->NextToken() || m_scanner->GetToken() != TokObj || !m_scanner->NextToken() ||
      m_scanner->GetToken() != TokDictBegin)
    return false;

  // NextToken notes where a token starts only while recording. The former setting is put back at
  // the end.
  bool recording = m_scanner->IsRecording(), foundContents = false, foundRange = false;
  m_scanner->SetRecording(true);
  m_scanner->NextToken();
  while (m_scanner->GetToken() == TokName && !(foundContents && foundRange)) {
    std::string key = m_scanner->GetTextString();
    m_scanner->NextToken();
    int64_t start = m_scanner->GetTokenStart();
    ParseObject();
    // ParseObject has made the token behind the value current, so its start bounds the value. With
    // "<00>" at 100, two blanks, a line feed and the next token at 107, "Contents" measures 4.
    const int64_t length = MeasureValue(*m_scanner->GetStream(), start, m_scanner->GetTokenStart(),
                                        key == "ByteRange" ? "\r\n" : " \t\r\n");
    if (key == "Contents") {
      contents->m_position = start;
      contents->m_size = length;
      foundContents = true;
    } else if (key == "ByteRange") {
      range->m_position = start;
      range->m_size = length;
      foundRange = true;
    }
  }
  m_scanner->SetRecording(recording);
  return foundContents && foundRange;
}

}  // namespace PDF

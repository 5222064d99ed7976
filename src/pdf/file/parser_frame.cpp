// The parts of a file that hold it together: header, trailers, cross-reference tables and streams.
#include <cstdio>

#include "bse/stream/buffered_stream.h"
#include "bse/trace.h"
#include "pdf/file/file.h"
#include "pdf/file/parser.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

bool CParser::ReadHeader(bool fdf) {
  if (!m_scanner->Rewind()) return false;
  m_pFile->m_bBinaryComment = false;
  char line[256];
  int64_t header = m_scanner->FindForward(fdf ? "%FDF-" : "%PDF-");
  if (header < 0 || !m_scanner->ReadLine(line, sizeof line) ||
      sscanf(line, fdf ? "%%FDF-%d.%d" : "%%PDF-%d.%d", &m_pFile->m_nMajor, &m_pFile->m_nMinor) != 2) {
    Warn(0x80410104);
    return false;
  }
  m_pFile->m_nHeaderOffset = header;
  if (m_scanner->ReadLine(line, sizeof line)) {
    const signed char* bytes = reinterpret_cast<signed char*>(line);
    m_pFile->m_bBinaryComment = line[0] == '%' && bytes[1] < 0 && bytes[2] < 0 && bytes[3] < 0 && bytes[4] < 0;
  }
  return true;
}

bool CParser::ReadStartXRef(int64_t& offset) {
  offset = -1;
  if (!m_scanner->SeekToEnd()) return false;
  if (m_scanner->FindBackward("%%EOF") < 0) {
    Warn(0x80410108);
  } else if (IsPdfA()) {
    char line[20];
    m_scanner->ReadLine(line, sizeof line);
    if (m_scanner->GetStream()->PeekByte() >= 0) Warn(0x0341851B);
  }
  m_scanner->SeekToEnd();
  if (m_scanner->FindBackward("startxref") >= 0 && m_scanner->NextToken() && m_scanner->GetToken() == TokStartXRef &&
      m_scanner->NextToken() && (m_scanner->GetToken() == TokInteger || m_scanner->GetToken() == TokReal) &&
      m_scanner->GetInteger() >= 0) {
    offset = m_scanner->GetInteger();
    return true;
  }
  Warn(0x8041010A);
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
  switch (m_scanner->GetToken()) {
    case TokInteger:
    case TokReal: {
      BSE::CObjectPtr<CIndirectObject> stream(new CIndirectObject(-1, m_pFile, offset));
      if (!ParseIndirectObject(stream) || !stream->IsStream()) return nullptr;
      trailer = stream.Get();
      m_scanner->NextToken();
      break;
    }
    case TokXRef:
      if (m_scanner->FindForward("trailer") < 0) return nullptr;
      trailer = ParseTrailerDictionary();
      break;
    default:
      return nullptr;
  }
  if (!trailer || m_scanner->GetToken() != TokStartXRef) return trailer;

  // "startxref", a number and "%%EOF" end a state of the file.
  m_scanner->NextToken();
  char line[20];
  if ((m_scanner->GetToken() == TokInteger || m_scanner->GetToken() == TokReal) &&
      m_scanner->ReadLine(line, sizeof line) &&
      (strstr(line, "%%EOF") || (m_scanner->ReadLine(line, sizeof line) && strstr(line, "%%EOF"))))
    m_pFile->m_revisionEnds.push_back(m_scanner->GetPosition());
  return trailer;
}

bool CParser::ReadXRefTable(int64_t offset, CXRefTable& table, bool& severalSubsections) {
  if (offset != 0 && !SeekToOffset(offset)) return false;
  m_scanner->NextToken();
  if (m_scanner->GetToken() == TokInteger) return false;
  if (m_scanner->GetToken() != TokXRef) {
    Warn(0x8041010B);
    return false;
  }
  auto* stream = m_scanner->GetStream();
  if (IsPdfA()) {
    int c = stream->PeekByte();
    if (c != '\n' && c != '\r') Warn(0x0341851E);
    if (c == '\n' || c == '\r') stream->GetByte();
    if (c == '\r' && stream->PeekByte() == '\n') stream->GetByte();
    if ((c = stream->PeekByte()) >= 0 && CharClass[c] == CharSpace) Warn(0x0341851E);
  }
  for (int c; (c = stream->PeekByte()) >= 0 && CharClass[c] == CharSpace;) stream->GetByte();

  int64_t start = m_scanner->GetPosition();
  if (ReadXRefSubsections(table, severalSubsections)) return true;
  m_scanner->Seek(start);
  return ReadXRefTokens(table);
}

static void RecordEntry(CXRefTable& table, int64_t number, int64_t generation, int64_t offset, bool inUse) {
  if (number > CXRefTable::MaxNumber || number < 0) return;
  if (!inUse)
    table.SetFree(static_cast<int>(number), static_cast<unsigned>(generation), offset);
  else if (offset > 0)  // nothing lies before the header
    table.SetEntry(static_cast<int>(number), static_cast<unsigned>(generation), offset);
}

// Exactly as the standard has it: entries of fixed width, one byte between the fields.
bool CParser::ReadXRefSubsections(CXRefTable& table, bool& severalSubsections) {
  auto& in = *m_scanner->GetStream();
  auto isDigit = [](int c) { return c >= '0' && c <= '9'; };
  auto readNumber = [&](int64_t& value) {
    if (!isDigit(in.PeekByte())) return false;
    for (value = 0; isDigit(in.PeekByte()) && value < INT32_MAX;) value = value * 10 + (in.GetByte() - '0');
    return true;
  };
  auto readDigits = [&](int count, int64_t& value) {
    for (value = 0; count > 0; --count) {
      int c = in.GetByte();
      if (!isDigit(c)) return false;
      value = value * 10 + (c - '0');
    }
    return true;
  };
  // White space up to the end of the line; the number of bytes it took.
  auto skipLineEnd = [&] {
    int count = 0;
    for (int c; (c = in.PeekByte()) >= 0 && CharClass[c] == CharSpace;) {
      in.GetByte();
      ++count;
      if (c == '\r' && in.PeekByte() == '\n') in.GetByte(), ++count;
      if (c == '\r' || c == '\n') return count;
    }
    return 0;
  };

  for (int subsection = 0; isDigit(in.PeekByte()); ++subsection) {
    if (subsection > 0) severalSubsections = true;
    int64_t number, count;
    if (!readNumber(number)) return false;
    if (in.GetByte() != ' ' && IsPdfA()) Warn(0x0341851D);
    if (!readNumber(count)) {
      Warn(0x00418114);
      return false;
    }
    if (skipLineEnd() == 0 && IsPdfA()) Warn(0x0041810D);

    for (; count > 0; --count, ++number) {
      int64_t offset, generation;
      bool valid = readDigits(10, offset);
      if (valid && in.GetByte() != ' ' && IsPdfA()) Warn(0x0041810D);
      valid = valid && readDigits(5, generation);
      if (valid && in.GetByte() != ' ' && IsPdfA()) Warn(0x0041810D);
      if (!valid) {
        Warn(0x00418114);
        return false;
      }
      int kind = in.GetByte();
      if (kind != 'n' && kind != 'f') {
        Warn(0x8041010B);
        return false;
      }
      RecordEntry(table, number, generation, offset, kind == 'n');
      if (skipLineEnd() != 2 && IsPdfA()) Warn(0x0041810D);
    }
  }

  m_scanner->NextToken();
  if (m_scanner->GetToken() == TokTrailer) return true;
  Warn(0x00418114);
  return false;
}

// Whatever can be made sense of.
bool CParser::ReadXRefTokens(CXRefTable& table) {
  auto isNumber = [&] { return m_scanner->GetToken() == TokInteger || m_scanner->GetToken() == TokReal; };
  while (m_scanner->NextToken()) {
    if (m_scanner->GetToken() == TokTrailer) return true;
    if (m_scanner->GetToken() != TokInteger) return false;
    int64_t number = m_scanner->GetInteger();
    if (!m_scanner->NextToken() || m_scanner->GetToken() != TokInteger) return false;
    int64_t count = m_scanner->GetInteger();
    for (; count > 0; --count, ++number) {
      if (!m_scanner->NextToken()) return false;
      if (!isNumber()) break;
      int64_t offset = m_scanner->GetInteger();
      if (!m_scanner->NextToken() || m_scanner->GetToken() != TokInteger) return false;
      int64_t generation = m_scanner->GetInteger();
      m_scanner->NextToken();
      bool inUse = m_scanner->GetToken() == Op_n;
      if (!inUse && m_scanner->GetToken() != Op_f) {
        Warn(0x8041010B);
        return false;
      }
      RecordEntry(table, number, generation, offset, inUse);
    }
    if (count > 0 && m_scanner->GetToken() == TokTrailer) return true;  // fewer entries than promised
  }
  return false;
}

bool CParser::ReadXRefStream(const CObjectPtr& stream, CXRefTable& table) {
  int64_t size = stream["Size"]->GetIntegerValue();
  if (size <= 0) return false;
  int widths[3], entrySize = 0;
  for (int i = 0; i < 3; ++i) {
    int64_t width = stream["W"][i]->GetIntegerValue();
    if (width < 0 || width > 8) return false;
    entrySize += widths[i] = static_cast<int>(width);
  }
  CStreamPtr data = entrySize > 0 ? stream->OnGetDecodedStream() : nullptr;
  if (!BSE::IsValidStream(data.Get())) {
    BSE::Trace("E", "XRef Stream", "Stream not readable");
    return false;
  }
  BSE::CObjectPtr<BSE::CBufferedInputStream> input(new BSE::CBufferedInputStream(data));

  CObjectPtr index = stream["Index"];
  if (!index->IsArray()) {
    index = new CArrayObject;
    index->Add(new CIntegerObject(0));
    index->Add(new CIntegerObject(size));
  }
  bool any = false;
  for (int k = 0; k + 1 < index->GetSize(); k += 2) {
    int64_t number = index[k]->GetIntegerValue(), count = index[k + 1]->GetIntegerValue();
    for (; count > 0; --count, ++number) {
      unsigned char entry[24];
      if (input->Read(entry, entrySize) != size_t(entrySize)) {  // also what bounds the loop
        BSE::Trace("E", "XRef Stream", "Stream is too short.");
        return any;
      }
      any = true;
      uint64_t fields[3] = {1, 0, 0};
      const unsigned char* byte = entry;
      for (int i = 0; i < 3; ++i) {
        if (widths[i] > 0) fields[i] = 0;
        for (int b = 0; b < widths[i]; ++b) fields[i] = fields[i] << 8 | *byte++;
      }
      switch (fields[0]) {
        case 0:
        case 1:
          RecordEntry(table, number, fields[2], fields[1] > INT64_MAX ? 0 : int64_t(fields[1]), fields[0] == 1);
          break;
        case 2:
          if (number >= 0 && number <= CXRefTable::MaxNumber && fields[1] <= uint64_t(CXRefTable::MaxNumber))
            table.SetEntry(static_cast<int>(number), 0, 0, static_cast<int>(fields[1]),
                           static_cast<unsigned>(fields[2]));
          break;
        default:
          BSE::Trace("E", "XRef Stream", "Invalid object type %d", static_cast<int>(fields[0]));
      }
    }
  }
  return true;
}

// Records where the values of "Contents" and "ByteRange" stand: from the start of the value to the token behind it,
// less the two bytes that the writer puts between a value and the next key.
bool CParser::LocateSignatureRanges(const CObjectPtr& signature, const CObjectPtr& byteRange) {
  auto* range = dynamic_cast<CByteRangeObject*>(byteRange.Get());
  if (!range || !signature->IsIndirect() || !SeekToOffset(signature->Tell())) return false;
  CContentsObject* contents = range->GetContents();
  m_scanner->NextToken();
  m_scanner->NextToken();
  if (!m_scanner->NextToken() || m_scanner->GetToken() != TokObj || !m_scanner->NextToken() ||
      m_scanner->GetToken() != TokDictBegin)
    return false;

  bool recording = m_scanner->IsRecording(), foundContents = false, foundRange = false;
  m_scanner->SetRecording(true);
  m_scanner->NextToken();
  while (m_scanner->GetToken() == TokName && !(foundContents && foundRange)) {
    std::string key = m_scanner->GetTextString();
    m_scanner->NextToken();
    int64_t start = m_scanner->GetTokenStart();
    ParseObject();
    int64_t length = m_scanner->GetTokenStart() - 2 - start;
    if (key == "Contents") {
      contents->m_nPosition = start;
      contents->m_nSize = length;
      foundContents = true;
    } else if (key == "ByteRange") {
      range->m_nPosition = start;
      range->m_nSize = length;
      foundRange = true;
    }
  }
  m_scanner->SetRecording(recording);
  return foundContents && foundRange;
}

}  // namespace PDF

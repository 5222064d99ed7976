// Cross-reference tables and streams.
#include "bse/stream/buffered_stream.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/file/cross_reference_table.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/file/parser.h"

namespace PDF {

namespace {

constexpr int OffsetDigits = 10, GenerationDigits = 5;
constexpr int EntryWork = 20;

// Unsigned, so that a negative number turns into a huge one and fails the same test.
bool IsObjectNumber(uint64_t number) { return number <= CXRefTable::MaxNumber; }

// Common to tables and streams. Entries are dropped without a report when the number is out of
// range, or when an object in use has an offset of 0 or, as from an eight-byte field with its top
// bit set, a negative one.
void RecordEntry(CXRefTable& table, uint64_t number, uint64_t generation, uint64_t offset, bool inUse, bool hybrid) {
  if (!IsObjectNumber(number)) return;
  int n = static_cast<int>(number);
  if (!inUse && !(hybrid && table.Lookup(n).type == CXRefTable::Compressed))
    table.SetFree(n, static_cast<unsigned>(generation), offset);
  else if (inUse && static_cast<int64_t>(offset) > 0)  // nothing lies before the header
    table.SetEntry(n, static_cast<unsigned>(generation), offset);
}

// Takes exactly `count` digits; ten at most are asked for, so the value cannot overflow. The byte
// that fails is consumed, so another attempt has to seek back.
bool ReadDigits(BSE::CBufferedInputStream& in, int count, int64_t& value) {
  for (value = 0; count > 0; --count) {
    int c = in.GetByte();
    if (!IsDigit(c)) return false;
    value = value * 10 + (c - '0');
  }
  return true;
}

// White space up to and with the end of the line. The number of its bytes, 0 when the line does not end there.
int SkipLineEnd(BSE::CBufferedInputStream& in) {
  // A carriage return with a line feed counts as two bytes, and so does a blank with a line feed;
  // a line feed alone gives 1. White space stays consumed when the result is 0.
  for (int count = 1; IsWhiteSpace(in.PeekByte()); ++count) {
    int c = in.GetByte();
    if (c == '\r' && in.PeekByte() == '\n') {
      in.GetByte();
      return count + 1;
    }
    if (IsLineEnd(c)) return count;
  }
  return 0;
}

// The entries of a cross-reference stream: three big-endian fields each.
class CEntryReader {
public:
  // Eight bytes fill a uint64_t; a wider field would lose its upper bytes in the shifts of Read.
  static constexpr int WidestField = 8;

  // False for widths that make no sense.
  bool SetWidths(const CObjectPtr& widths) {
    for (int i = 0; i < 3; ++i) {
      int64_t width = widths[i]->GetIntegerValue();
      if (width < 0 || width > WidestField) return false;
      m_widths[i] = static_cast<int>(width);
    }
    // Were all widths 0, Read would take no bytes and never come to the end of the data.
    return m_widths[0] + m_widths[1] + m_widths[2] > 0;
  }

  // False when the data ends within the entry.
  bool Read(BSE::CBufferedInputStream& in, CXRefTable& table, uint64_t number) const {
    // Without a type field an entry counts as in use. With widths 1, 2 and 1, the bytes 01 02 1A
    // 00 give type 1, offset 0x021A = 538 and generation 0; 02 00 0F 03 give type 2, place 3 in
    // object stream 15.
    uint64_t fields[3] = {m_widths[0] == 0 ? uint64_t(InUse) : 0, 0, 0};
    for (int i = 0; i < 3; ++i)
      for (int b = 0; b < m_widths[i]; ++b) {
        int byte = in.GetByte();
        if (byte < 0) return false;
        fields[i] = fields[i] << 8 | byte;
      }
    if (fields[0] == Free || fields[0] == InUse)
      RecordEntry(table, number, fields[2], fields[1], fields[0] == InUse, false);
    else if (fields[0] != Compressed)
      BSE::Trace("E", "XRef Stream", "Invalid object type %d", static_cast<int>(fields[0]));
    else if (IsObjectNumber(number) && IsObjectNumber(fields[1]))
      table.SetEntry(static_cast<int>(number), 0, 0, static_cast<int>(fields[1]), static_cast<unsigned>(fields[2]));
    return true;
  }

private:
  enum { Free, InUse, Compressed };
  int m_widths[3] = {};
};

}  // namespace

bool CParser::ReadXRefTable(int64_t offset, CXRefTable& table, bool hybrid, bool& severalSubsections) {
  if (offset != 0 && !SeekToOffset(offset)) return false;
  m_scanner->NextToken();
  if (m_scanner->GetToken() != TokXRef) {
    // An integer is not reported: it may be the object number of a cross-reference stream.
    if (m_scanner->GetToken() != TokInteger) Warn(Code::BadXRef);
    return false;
  }
  BSE::CBufferedInputStream& in = *m_scanner->GetStream();
  WarnPdfA(IsLineEnd(in.PeekByte()), Code::SeparatorAfterXRef);
  SkipLineEnd(in);
  WarnPdfA(!IsWhiteSpace(in.PeekByte()), Code::SeparatorAfterXRef);
  while (IsWhiteSpace(in.PeekByte())) in.GetByte();

  int64_t start = m_scanner->GetPosition();
  // The strict reader goes first. When it gives up, the tolerant one starts again from the first
  // subsection; entries recorded so far stay in the table and may be recorded once more.
  if (ReadXRefSubsections(table, hybrid, severalSubsections)) return true;
  m_scanner->Seek(start);
  return ReadXRefTokens(table, hybrid);
}

// Exactly as the standard has it: entries of fixed width, one byte between the fields.
bool CParser::ReadXRefSubsections(CXRefTable& table, bool hybrid, bool& severalSubsections) {
  BSE::CBufferedInputStream& in = *m_scanner->GetStream();
  for (bool first = true; IsDigit(in.PeekByte()); first = false) {
    severalSubsections = !first;
    int64_t number, count;
    m_scanner->TakeDigits(number);
    WarnPdfA(in.GetByte() == ' ', Code::SubsectionSeparator);
    // TakeDigits would skip white space by itself, so the byte is tested first: more than one
    // separator is left to ReadXRefTokens.
    if (!IsDigit(in.PeekByte()) || !m_scanner->TakeDigits(count)) {
      Warn(Code::NeedsRepair);
      return false;
    }
    WarnPdfA(SkipLineEnd(in) > 0, Code::XRefFieldSeparator);
    for (; count > 0; --count, ++number)
      if (!ReadXRefEntry(table, number, hybrid)) return false;
  }
  m_scanner->NextToken();
  if (m_scanner->GetToken() != TokTrailer) Warn(Code::NeedsRepair);
  return m_scanner->GetToken() == TokTrailer;
}

bool CParser::ReadXRefEntry(CXRefTable& table, int64_t number, bool hybrid) {
  BSE::CBufferedInputStream& in = *m_scanner->GetStream();
  auto readField = [&](int digits, int64_t& value) {
    if (!ReadDigits(in, digits, value)) return false;
    WarnPdfA(in.GetByte() == ' ', Code::XRefFieldSeparator);
    return true;
  };
  BSE::CWorkLimit::SpendOnStep(EntryWork);
  int64_t offset, generation;
  if (!readField(OffsetDigits, offset) || !readField(GenerationDigits, generation)) {
    Warn(Code::NeedsRepair);
    return false;
  }
  int kind = in.GetByte();
  if (kind != 'n' && kind != 'f') {
    Warn(Code::BadXRef);
    return false;
  }
  RecordEntry(table, number, generation, offset, kind == 'n', hybrid);
  // "0000000016 00000 n" and two bytes of line end make 20 bytes. Other line ends are taken too,
  // since the next entry is read from where this one stops and not from a computed place.
  WarnPdfA(SkipLineEnd(in) == 2, Code::XRefFieldSeparator);
  return true;
}

// Whatever can be made sense of.
bool CParser::ReadXRefTokens(CXRefTable& table, bool hybrid) {
  // Read as tokens, the fields may have any number of digits and any white space or comments
  // between them.
  auto readInteger = [this] { return m_scanner->NextToken() && m_scanner->GetToken() == TokInteger; };
  while (readInteger()) {
    uint64_t number = m_scanner->GetInteger();
    if (!readInteger()) return false;
    for (int64_t count = m_scanner->GetInteger(); count > 0 && m_scanner->NextToken() && m_scanner->IsNumber();
         --count) {
      BSE::CWorkLimit::SpendOnStep(EntryWork);
      int64_t offset = m_scanner->GetInteger();
      if (!readInteger()) return false;
      int64_t generation = m_scanner->GetInteger();
      m_scanner->NextToken();
      if (m_scanner->GetToken() != Op_n && m_scanner->GetToken() != Op_f) {
        Warn(Code::BadXRef);
        return false;
      }
      RecordEntry(table, number++, generation, offset, m_scanner->GetToken() == Op_n, hybrid);
    }
  }
  return m_scanner->GetToken() == TokTrailer;
}

bool CParser::ReadXRefStream(const CObjectPtr& stream, CXRefTable& table) {
  // PDF/A-1 rests on PDF 1.4, which has no such streams; the stream is read all the same.
  if (m_conformance.GetPart() == 1) Warn(Code::HasXRefStreams);
  int64_t size = stream["Size"]->GetIntegerValue();
  CEntryReader entries;
  if (size <= 0 || !entries.SetWidths(stream["W"])) return false;
  CStreamPtr data = stream->OnGetDecodedStream();
  if (!BSE::IsValidStream(data.Get())) {
    BSE::Trace("E", "XRef Stream", "Stream not readable");
    return false;
  }
  auto input = BSE::MakeObject<BSE::CBufferedInputStream>(data);

  CObjectPtr index = stream["Index"];
  bool hasIndex = index->IsArray();
  int64_t fileLength = m_file->GetInputStream()->GetLength();
  int64_t read = 0;  // no more than there are numbers: a few bytes of a file may decode to any amount
  // "Index" holds pairs of first number and count: [0 3 10 2] covers 0, 1, 2, 10 and 11. Without
  // it there is one range, which begins at 0 and has "Size" entries.
  for (int k = 0; k < (hasIndex ? index->GetSize() / 2 : 1); ++k) {
    uint64_t number = hasIndex ? index[2 * k]->GetIntegerValue() : 0;
    int64_t count = hasIndex ? index[2 * k + 1]->GetIntegerValue() : size;
    for (; count > 0 && IsObjectNumber(read); --count, ++read) {
      BSE::CWorkLimit::SpendOnStep(EntryWork);
      if (table.GetEntryCount() > fileLength && fileLength >= 0) return false;  // more objects than bytes
      if (entries.Read(*input, table, number++)) continue;
      BSE::Trace("E", "XRef Stream", "Stream is too short.");
      m_file->m_damage = CFile::Damaged;
      // What was read is kept, and one entry suffices for success; the file is marked as damaged.
      return read > 0;
    }
  }
  return true;
}

}  // namespace PDF

/*
 * Reads objects out of a compressed stream. Load decodes the stream into memory when it is first
 * needed and reads the index of numbers and offsets at its front; ReadObject then checks an index
 * entry and lets the parser read the value behind it. What is held in memory is added to a count
 * in the file and taken off again by Unload or the destructor. Data beyond the size limit is cut
 * off, and reading what may lie there is refused instead of being answered with null.
 */
#include "pdf/file/object_stream.h"

#include <algorithm>

#include "bse/stream/buffered_stream.h"
#include "bse/stream/copy_within_room.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/file/file.h"
#include "pdf/file/parser.h"
#include "pdf/object/indirect_object.h"
#include "pdf/write/generator.h"

namespace PDF {

constexpr int64_t MostObjects = 1 << 20;
constexpr int LeastBytesPerEntry = 4;  // two numbers and their separators

CObjectStream::CObjectStream(const CObjectPtr& stream) : m_stream(stream) {}

CObjectStream::~CObjectStream() { CountBytes(0); }

// For what lies behind the bytes that are read: a task that has a limit must not take it for null.
void CObjectStream::RefuseRest() {
  constexpr int64_t MoreThanAnyLimit = INT64_MAX / 4;
  BSE::CWorkLimit::RequireRoomFor(MoreThanAnyLimit);
}

// Writers put kilobytes into one stream, and compress them once. But a few kilobytes of a file may decode to gigabytes.
int64_t CObjectStream::GetMostBytes() const {
  constexpr int64_t UsualMost = 48 << 20, BestCompression = 1040;
  const CFile* file = m_stream->GetFile();
  // The second limit takes over for files of more than about 48 KB: one of 1 MiB may decode to
  // 1040 MiB. An unknown, negative length leaves the usual limit.
  return std::max(UsualMost,
                  file && file->GetInputStream() ? BestCompression * file->GetInputStream()->GetLength() : 0);
}

bool CObjectStream::Load() {
  // Also true while a stream is being assembled, since it has a parser from the start.
  if (IsLoaded()) return true;
  BSE::Trace("I", "libpdf", "Loading ObjStm %d.", GetObjNumber());
  int64_t count = m_stream["N"]->GetIntegerValue();
  m_first = m_stream["First"]->GetIntegerValue();
  if (m_first > GetMostBytes()) RefuseRest();
  // The index stands before the first object, so an offset of 0 is possible only without objects.
  if (count < 0 || m_first < 0 || m_first > GetMostBytes() || (count > 0 && m_first == 0)) {
    BSE::Trace("E", "libpdf", "Invalid first object position in compressed object stream %d", GetObjNumber());
    return false;
  }
  CStreamPtr decoded = m_stream->OnGetDecodedStream();
  if (!BSE::IsValidStream(decoded.Get())) return false;
  auto data = BSE::MakeObject<BSE::CMemoryStream>();
  const CFile* file = m_stream->GetFile();
  (void)BSE::CopyWithinRoom(decoded, *data, GetMostBytes(), file ? file->m_bytesInMemory : 0);
  m_length = data->GetLength();
  unsigned char next;
  // Data that exactly fills the limit may be complete, so one more byte is asked for.
  m_isCut = m_length == GetMostBytes() && decoded->Read(&next, 1) == 1;
  m_parser = std::make_shared<CParser>(m_stream->GetFile(), BSE::MakeObject<BSE::CMemoryInputStream>(data));
  // The stated count is only a claim: 400 bytes of data have room for at most 100 entries.
  ReadIndex(std::min({count, m_length / LeastBytesPerEntry, MostObjects}));
  CountBytes(static_cast<int64_t>(GetByteCount()));
  return true;
}

void CObjectStream::CountBytes(int64_t bytes) {
  // Adds the difference to what was counted before, so a second call with another size does not
  // count twice. The file may be gone while the stream is still held.
  if (CFile* file = m_stream->GetFile()) file->m_bytesInMemory += bytes - m_bytes;
  m_bytes = bytes;
}

void CObjectStream::ReadIndex(int64_t count) {
  CScanner& scanner = m_parser->GetScanner();
  auto readInteger = [&](int64_t limit) -> int64_t {
    bool isInteger = scanner.NextToken() && scanner.GetToken() == TokInteger;
    return isInteger && scanner.GetInteger() <= limit ? scanner.GetInteger() : -1;
  };
  m_index.clear();
  // An unreadable number ends the index. An unreadable offset is kept as -1, so that the entries
  // behind it keep their indices.
  for (int64_t number; count > 0 && (number = readInteger(INT32_MAX)) >= 0; --count)
    m_index.push_back({static_cast<int>(number), readInteger(m_length)});
}

void CObjectStream::Unload() {
  BSE::Trace("I", "libpdf", "Unloading ObjStm %d.", GetObjNumber());
  m_parser.reset();
  m_writer.reset();
  m_data = nullptr;
  // Assigning a new vector gives its memory back, which clear() would not.
  m_index = std::vector<SEntry>();
  m_length = 0;
  CountBytes(0);
  m_stream->Unload();
}

size_t CObjectStream::GetByteCount() const {
  return m_length + BSE::CMemoryStream::StandardChunk + m_index.capacity() * sizeof(SEntry);
}

std::vector<int> CObjectStream::GetObjNumbers() {
  std::vector<int> numbers;
  if (Load())
    for (const SEntry& entry : m_index) numbers.push_back(entry.number);
  return numbers;
}

bool CObjectStream::ReadObject(CIndirectObject* object, int index) {
  if (!Load()) return false;
  int number = object->GetObjNumber();
  // Where data was cut, a missing entry may simply lie behind the cut, so this comes before the
  // errors below.
  if (m_isCut && (size_t(index) >= m_index.size() || m_index[index].offset < 0)) RefuseRest();
  if (index < 0 || size_t(index) >= m_index.size()) {
    BSE::Trace("E", "libpdf", "Requested object index %d exceeds object stream index of object stream %d.", index,
               GetObjNumber());
    return false;
  }
  const SEntry entry = m_index[index];
  if (entry.number != number) {
    BSE::Trace("E", "libpdf", "Object number mismatch in compressed object stream %d: %d %d", GetObjNumber(), number,
               entry.number);
    return false;
  }
  if (entry.offset < 0) {
    BSE::Trace("E", "libpdf", "Invalid object position in compressed object stream %d", GetObjNumber());
    return false;
  }
  auto parser = m_parser;  // reading may unload this stream in favour of others
  const bool isCut = m_isCut;
  // Failing to parse gives the object a null value and still counts as read: a null result can't
  // be told from a written null.
  if (!parser->ParseObjectAt(object, m_first + entry.offset))
    BSE::Trace("I", "libpdf", "Failed to parse compressed object %d at index %d in object stream %d.", number, index,
               GetObjNumber());
  // A value that ran up to the cut may lack its end, so it is dropped again.
  if (!isCut || !parser->GetScanner().IsAtEnd()) return true;
  object->ReleaseValue();
  RefuseRest();
  return false;
}

}  // namespace PDF

#include "pdf/file/object_stream.h"

#include <algorithm>

#include "bse/stream/buffered_stream.h"
#include "bse/stream/memory_stream.h"
#include "bse/trace.h"
#include "pdf/file/file.h"
#include "pdf/file/parser.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

CObjectStream::CObjectStream(const CObjectPtr& stream) : m_stream(stream) {}

CObjectStream::~CObjectStream() = default;

bool CObjectStream::Load() {
  if (IsLoaded()) return true;
  int64_t count = m_stream["N"]->GetIntegerValue();
  m_nFirst = m_stream["First"]->Tell();
  if (count < 0 || m_nFirst < 0 || (count > 0 && m_nFirst == 0)) {
    BSE::Trace("E", "libpdf", "Invalid first object position in compressed object stream %d", GetObjNumber());
    return false;
  }
  CStreamPtr decoded = m_stream->OnGetDecodedStream();
  if (!BSE::IsValidStream(decoded.Get())) return false;
  BSE::CObjectPtr<BSE::CMemoryStream> data(new BSE::CMemoryStream(size_t(0), 65536));
  data->CopyFrom(decoded, BSE::CopyAll);

  BSE::CObjectPtr<BSE::CBufferedInputStream> input(new BSE::CMemoryInputStream(data));
  m_parser = std::make_shared<CParser>(m_stream->GetFile(), input);
  CScanner& scanner = m_parser->GetScanner();
  m_index.clear();
  count = std::min<int64_t>(count, data->GetLength() / 4 + 1);  // two numbers and their separators
  m_index.reserve(count);
  for (; count > 0 && scanner.NextToken() && scanner.GetToken() == TokInteger; --count) {
    SEntry entry{static_cast<int>(scanner.GetInteger()), -1};
    if (scanner.NextToken() && scanner.GetToken() == TokInteger && scanner.GetInteger() >= 0)
      entry.offset = scanner.GetInteger();
    m_index.push_back(entry);
    if (entry.offset < 0) break;
  }
  return true;
}

void CObjectStream::Unload() {
  m_parser.reset();
  m_index.clear();
  m_index.shrink_to_fit();
  m_stream->Unload();
}

std::vector<int> CObjectStream::GetObjNumbers() {
  std::vector<int> numbers;
  if (Load())
    for (const SEntry& entry : m_index) numbers.push_back(entry.number);
  return numbers;
}

bool CObjectStream::HasObject(int number, int index) {
  return Load() && size_t(index) < m_index.size() && m_index[index].number == number && m_index[index].offset >= 0;
}

bool CObjectStream::ReadObject(CIndirectObject* object, int index) {
  if (!Load()) return false;
  int number = object->GetObjNumber();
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
  if (parser->ParseObjectAt(object, m_nFirst + entry.offset)) return true;
  BSE::Trace("I", "libpdf", "Failed to parse compressed object %d at index %d in object stream %d.", number, index,
             GetObjNumber());
  return false;
}

}  // namespace PDF

// Putting an object stream together.
#include <algorithm>

#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "pdf/file/file.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/make.h"
#include "pdf/write/generator.h"

namespace PDF {

// Collects objects in memory and writes them out as one compressed stream. The first AddObject
// calls BeginAssembly, which lets a generator write to the same buffer that a parser reads, so an
// added object can be read back at once. AddObject appends and points the cross references here;
// Flush puts the index in front, compresses everything, writes the stream and unloads it. The
// stream stays locked from the beginning until its data is complete.
void CObjectStream::BeginAssembly() {
  CFile* file = m_stream->GetFile();
  const auto data = BSE::MakeObject<BSE::CMemoryStream>();
  m_data = data.Get();
  m_writer = std::make_unique<CGenerator>(BSE::MakeObject<BSE::CBufferedOutputStream>(data), true, file);
  m_parser = std::make_shared<CParser>(file, BSE::MakeObject<BSE::CMemoryInputStream>(data));
  m_stream->Lock();  // not to be written before it is complete
}

// The bytes of an object that is added again stay behind, unused.
void CObjectStream::RemoveFromIndex(int number) {
  CXRefTable& table = m_stream->GetFile()->GetXRefTable();
  auto entry = std::ranges::find(m_index, number, &SEntry::number);
  if (entry == m_index.end()) return;
  // Entries behind the removed one move up: of 5, 6, 7 without 5, object 6 gets index 0 and 7 gets
  // 1. Objects that the table places elsewhere are left alone.
  for (entry = m_index.erase(entry); entry != m_index.end(); ++entry)
    if (table.GetObjectStreamNumber(entry->number) == GetObjNumber())
      table.SetIndex(entry->number, static_cast<unsigned>(entry - m_index.begin()));
}

bool CObjectStream::AddObject(const CObjectPtr& object) {
  if (!IsBeingAssembled()) BeginAssembly();
  CXRefTable& table = m_stream->GetFile()->GetXRefTable();
  const int number = object->GetObjNumber();
  // Without the flush, the length of m_data taken below could miss bytes still in the buffer.
  if (!m_writer->WriteIndirectObject(object) || !m_writer->Flush()) return false;
  // An old entry must go before the new index is taken from the size of the list.
  if (table.Lookup(number).field1 != uint64_t(CIndirectObject::InMemory)) RemoveFromIndex(number);
  table.SetEntry(number, 0, 0, GetObjNumber(), static_cast<unsigned>(m_index.size()));
  // The old end is the offset of this object: after a first one of 30 bytes, the second gets 30.
  m_index.push_back({number, std::exchange(m_length, m_data->GetLength())});
  return true;
}

bool CObjectStream::Flush(int64_t& savedBytes) {
  if (!IsBeingAssembled()) return true;
  std::string header;
  for (const SEntry& entry : m_index) header += std::to_string(entry.number) + ' ' + std::to_string(entry.offset) + ' ';
  // Two objects at 0 and 30 give "5 0 6 30" and a line end, 9 bytes, so First is 9. Offsets count
  // from there and don't depend on the size of the index.
  if (!header.empty()) header.back() = '\n';
  AddEntries(m_stream, {{"Type", MakeName("ObjStm")},
                        {"N", MakeInteger(std::ssize(m_index))},
                        {"First", MakeInteger(std::ssize(header))}});
  const CStreamPtr encoder = m_stream->OnGetEncodeFilter("FlateDecode", nullptr);
  if (!encoder->WriteAll(reinterpret_cast<const unsigned char*>(header.data()), header.size()) || !m_data->Rewind() ||
      !encoder->CopyFrom(m_data, BSE::CopyAll) || !encoder->Finish())
    return false;

  constexpr int SavedPerObject = 20, OwnCost = 120;
  // Ten objects with 3000 bytes that shrink to 900 save 3000 + 200 - 120 - 900 = 2180. Few small
  // objects can give a negative number.
  const int64_t saved = m_length + SavedPerObject * std::ssize(m_index) - OwnCost - m_stream->GetStream()->GetLength();
  m_stream->Unlock();
  if (!m_stream->Flush(false)) return false;
  savedBytes += saved;
  BSE::Trace("I", "PDF Object Stream", "Flushed ObjStm %d (saved bytes: %d)", GetObjNumber(), static_cast<int>(saved));
  Unload();
  return true;
}

}  // namespace PDF

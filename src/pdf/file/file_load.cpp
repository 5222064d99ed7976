// How an object of a file gets its value, and how it loses it.
#include <algorithm>

#include "bse/limits.h"
#include "bse/work_limit.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/indirect_object.h"
#include "pdf/write/file_writer.h"

namespace PDF {

// The object streams that were used last keep their decoded data: this many in any case, and more while they are small.
constexpr size_t RecentStreams = 10, RecentStreamBytes = 1 << 20;
constexpr int LoadingWork = 500;

bool CFile::LoadObject(CIndirectObject* object) {
  BSE::CNesting level(m_loadDepth);
  if (!m_parser || !level) return false;  // streams whose lengths are streams whose lengths ...
  BSE::CWorkLimit::SpendOnStep(LoadingWork);
  int number = object->m_number;
  if (number < 1 || object->m_generation < 0) {
    ReportCode(Code::WrongOffset, number);
    return false;
  }
  Notify([&](CFileEventListener* listener) { listener->OnLoadObject(this, number, object->m_generation); });

  if (m_writer) m_writer->PrepareReading();
  if (ReadObject(object)) return true;
  if (!RecoverObject(number) || !ReadObject(object)) return false;
  ReportCode(Code::WrongOffset, number);
  return true;
}

// False when the object is not where its entry says.
bool CFile::ReadObject(CIndirectObject* object) {
  CXRefTable::SEntry entry = m_table.Lookup(object->m_number);
  if (entry.type != CXRefTable::Compressed) return entry.Exists() && m_parser->ParseIndirectObject(object);

  int streamNumber = static_cast<int>(entry.field1);
  CObjectStream* stream = CanDecrypt() ? GetObjectStream(streamNumber) : nullptr;
  if (!stream) {
    ReportCode(Code::WrongOffset, streamNumber);
    return false;
  }
  bool found = stream->ReadObject(object, static_cast<int>(entry.field2));
  if (!stream->IsBeingAssembled()) UseObjectStream(stream);
  if (!found) ReportCode(Code::WrongOffset, object->m_number);
  if (object->GetObjectStreamGroup() == NoObjectStream) object->SetObjectStreamGroup(UsualObjectStream);
  return found;
}

CObjectStream* CFile::GetObjectStream(int number) {
  if (number < 1 || m_table.GetObjectStreamNumber(number) >= 0) return nullptr;  // they can't lie within each other
  std::unique_ptr<CObjectStream>& stream = m_objectStreams[number];
  if (!stream) stream = std::make_unique<CObjectStream>(m_table.GetPlaceholder(number));
  return stream.get();
}

std::vector<CObjectStream*> CFile::LoadAllObjectStreams() {
  for (int number = 1; number < m_table.GetSize(); ++number) GetObjectStream(m_table.GetObjectStreamNumber(number));
  std::vector<CObjectStream*> streams;
  for (const auto& [number, stream] : m_objectStreams) streams.push_back(stream.get());
  std::ranges::sort(streams, {}, &CObjectStream::GetObjNumber);
  return streams;
}

void CFile::UseObjectStream(CObjectStream* stream) {
  if (!m_recentStreams.empty() && m_recentStreams.front() == stream) return;
  auto known = std::ranges::find(m_recentStreams, stream);
  if (known != m_recentStreams.end()) {
    std::rotate(m_recentStreams.begin(), known, known + 1);
    return;
  }
  m_recentStreams.insert(m_recentStreams.begin(), stream);
  size_t kept = 0;
  for (size_t bytes = 0; kept < m_recentStreams.size() && (kept < RecentStreams || bytes < RecentStreamBytes); ++kept)
    bytes += m_recentStreams[kept]->GetByteCount();
  for (; m_recentStreams.size() > kept; m_recentStreams.pop_back()) m_recentStreams.back()->Unload();
}

void CFile::ReleaseLater(CObjectPtr&& value) {
  if (!value) return;
  // Destructors come here. Without memory for the queue the caller lets go of the value itself.
  try {
    m_releases.push_back(std::move(value));
  } catch (const std::bad_alloc&) {
    return;
  }
  if (m_isReleasing) return;
  m_isReleasing = true;
  while (!m_releases.empty()) {
    CObjectPtr next = std::move(m_releases.back());
    m_releases.pop_back();
  }
  m_isReleasing = false;
}

void CFile::XRefsChanged() {
  ++m_xrefState;
  Notify([this](CFileEventListener* listener) { listener->OnXRefChanged(this); });
}

}  // namespace PDF

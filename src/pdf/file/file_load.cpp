// How an object of a file gets its value, and how it loses it.
#include <algorithm>

#include "bse/limits.h"
#include "pdf/file/file.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

bool CFile::LoadObject(CIndirectObject* object) {
  BSE::CNesting level(m_nLoadDepth);
  if (!m_parser || !level) return false;  // streams whose lengths are streams whose lengths ...
  int number = object->m_nNumber;
  if (number < 1 || object->m_nGeneration < 0) {
    ReportCode(0x00418309, number);
    return false;
  }
  Notify([&](CFileEventListener* listener) { listener->OnLoadObject(this, number, object->m_nGeneration); });

  int objectStream = m_table.GetObjectStreamNumber(number);
  if (objectStream >= 0) return LoadCompressedObject(object, objectStream);
  if (m_parser->ParseIndirectObject(object)) return true;
  if (!RecoverObject(number) || !LoadObject(object)) return false;
  ReportCode(0x00418309, number);
  return true;
}

bool CFile::LoadCompressedObject(CIndirectObject* object, int objectStream) {
  CObjectStream* stream = GetObjectStream(objectStream);
  if (!stream) {
    ReportCode(0x00418309, objectStream);
    return false;
  }
  bool found = stream->ReadObject(object, m_table.GetIndex(object->m_nNumber));
  UseObjectStream(stream);
  if (!found) {
    ReportCode(0x00418309, object->m_nNumber);
    return false;
  }
  object->SetObjectStreamGroup(0);
  return true;
}

CObjectStream* CFile::GetObjectStream(int number) {
  auto found = m_objectStreams.find(number);
  if (found != m_objectStreams.end()) return found->second.get();
  if (m_table.GetObjectStreamNumber(number) >= 0) return nullptr;  // an object stream in an object stream
  CObjectPtr object = GetObject(number, static_cast<int>(m_table.Lookup(number).field2));
  if (!object) return nullptr;
  return (m_objectStreams[number] = std::make_unique<CObjectStream>(object)).get();
}

// Moves the stream to the front; the last one loses its decoded data.
void CFile::UseObjectStream(CObjectStream* stream) {
  if (!m_recentStreams.empty() && m_recentStreams.front() == stream) return;
  std::erase(m_recentStreams, stream);
  m_recentStreams.insert(m_recentStreams.begin(), stream);
  if (m_recentStreams.size() <= RecentStreams) return;
  m_recentStreams.back()->Unload();
  m_recentStreams.pop_back();
}

void CFile::ReleaseLater(CObjectPtr&& value) {
  if (!value) return;
  m_releases.push_back(std::move(value));
  if (m_bReleasing) return;
  m_bReleasing = true;
  while (!m_releases.empty()) {
    CObjectPtr next = std::move(m_releases.back());
    m_releases.pop_back();
  }
  m_bReleasing = false;
}

void CFile::XRefsChanged() {
  ++m_nXRefState;
  Notify([this](CFileEventListener* listener) { listener->OnXRefChanged(this); });
}

}  // namespace PDF

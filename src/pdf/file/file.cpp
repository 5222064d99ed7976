#include "pdf/file/file.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "bse/error_handler.h"
#include "bse/stream/embedded_stream.h"
#include "bse/system/random.h"
#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/object_search.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

constexpr int IDLength = 16;

CDocument* GetDocument(const CObjectPtr& object) {
  const CFile* file = object->IsIndirect() ? object->GetFile() : nullptr;
  return file ? file->GetDocument() : nullptr;
}

CFile::CFile(BSE::IErrorContext* parent) : CBasicErrorContext(parent), m_link(new CFileLink(this)), m_table(this) {}

CFile::~CFile() { CFile::Close(); }

bool CFile::Close() {
  for (auto& source : m_sources) source->file->UnregisterTargetFile(this);
  for (CFile* target : std::exchange(m_targets, {})) target->UnregisterSourceFile(this);
  m_sources.clear();
  if (!m_input) return false;
  const bool isComplete = !KeepsSource();

  m_isOpen = m_isReadingSections = m_hasSeveralSubsections = false;
  m_damage = Sound;
  m_root = m_info = m_encrypt = m_trailer = m_linearization = nullptr;
  m_recentStreams.clear();
  m_objectStreams.clear();
  m_parser.reset();
  m_table.Clear();
  m_found.reset();
  m_revisionEnds.clear();
  for (CString& id : m_id) id.Clear();
  m_securityHandler.reset();
  m_input = m_source = nullptr;
  m_xrefKind = XRefNone;
  m_startXRef = m_headerOffset = 0;
  // Whoever still holds an object of this file finds it empty, also when the file is opened again.
  m_link->m_file = nullptr;
  m_link = new CFileLink(this);
  return isComplete;
}

void CFile::OnReport(BSE::IError* error) {
  auto* contextError = dynamic_cast<BSE::CContextError*>(error);
  if (contextError && GetFileName()) contextError->SetProperty("File", GetFileName());
}

bool CFile::TakesAllMessages() {
  BSE::CErrorHandler* handler = GetErrorHandler();
  return handler && handler->GetThreshold() == 0;
}

void CFile::ReportCode(unsigned code, int objectNumber) { Report(new CError(code, objectNumber)); }

void CFile::SetConformance(int code, bool validate) {
  m_conformance.Set(code);
  m_isValidating = validate;
}

bool CFile::UpgradeVersion(int major, int minor) {
  CConformance version;
  version.SetVersion(major, minor);
  if (!version.IsSet()) return false;
  bool higher = std::pair(major, minor) > std::pair(m_major, m_minor);
  if (m_isOpen && higher) {  // its header stays as it is
    auto toText = [](int first, int second) { return std::to_string(first) + '.' + std::to_string(second); };
    m_root->AddEntry("Version", new CNameObject(toText(major, minor).c_str()));
    if (m_major == 1 && m_minor < 4)
      BSE::Trace("I", "PDF File", "Upgrading PDF version from %s.", toText(m_major, m_minor).c_str());
  }
  m_major = major;
  m_minor = minor;
  return true;
}

// Objects.

CObjectPtr CFile::GetObject(int number, int generation) { return m_table.GetObject(number, generation); }

CObjectPtr CFile::CreateObject(int number, int generation, unsigned group) {
  if (number == 0)
    number = std::max(m_table.GetSize(), 1);
  else if (CObjectPtr object = GetObject(number, generation))
    return object;
  m_table.SetEntry(number, generation, static_cast<uint64_t>(CIndirectObject::InMemory));
  CObjectPtr object = GetObject(number, generation);
  if (!object) {
    ReportCode(Code::BadXRef);
    return nullptr;
  }
  object->SetObjectStreamGroup(group);
  return object;
}

CObjectPtr CFile::GetObjectByPath(const CObjectPtr& start, const char* path) {
  CObjectPtr object = start ? start : m_root;
  while (object && path && *path) {
    if (*path == '[') {
      char* end;
      long index = strtol(path + 1, &end, 10);
      if (*end != ']' || index > INT32_MAX) return nullptr;
      object = object[static_cast<int>(index)];
      path = end + 1;
    } else if (*path == '/') {
      // Keys may hold "/" and "[" themselves: the shortest one that is there counts.
      CObjectPtr next;
      const char* end = path + 1;
      if (!*end) return nullptr;
      do {
        end += strcspn(end + 1, "/[") + 1;
        next = object[std::string(path + 1, end).c_str()];
      } while (!next && *end);
      object = next;
      path = end;
    } else {
      return nullptr;
    }
  }
  return object;
}

// Copies between files.

unsigned CObjectMap::Get(int number) const {
  size_t page = size_t(number) / PageSize;
  return number >= 0 && page < m_pages.size() && m_pages[page] ? m_pages[page][number % PageSize] : 0;
}

void CObjectMap::Set(int number, unsigned value) {
  if (number < 0) return;
  size_t page = size_t(number) / PageSize;
  if (page >= m_pages.size()) m_pages.resize(page + 1);
  if (!m_pages[page]) m_pages[page] = std::make_unique<unsigned[]>(PageSize);
  m_pages[page][number % PageSize] = value;
}

CFile::SSource* CFile::FindSource(const CFile* source) const {
  for (auto& entry : m_sources)
    if (entry->file == source) return entry.get();
  return nullptr;
}

bool CFile::RegisterSourceFile(CFile* source) {
  if (!FindSource(source)) m_sources.push_back(std::make_unique<SSource>(SSource{source, {}, m_nextSourceIndex++}));
  return true;
}

bool CFile::RegisterTargetFile(CFile* target) {
  if (std::find(m_targets.begin(), m_targets.end(), target) == m_targets.end()) m_targets.push_back(target);
  return true;
}

void CFile::UnregisterSourceFile(CFile* source) {
  std::erase_if(m_sources, [&](auto& entry) { return entry->file == source; });
}

void CFile::UnregisterTargetFile(CFile* target) { std::erase(m_targets, target); }

int CFile::GetSourceIndex(const CFile* source) const {
  SSource* entry = FindSource(source);
  return entry ? entry->index : -1;
}

void CFile::SetCopiedObjectNumber(const CFile* source, int sourceNumber, unsigned number) {
  if (SSource* entry = FindSource(source)) entry->map.Set(sourceNumber, number);
}

CObjectPtr CFile::GetCopiedObject(const CFile* source, int sourceNumber) {
  SSource* entry = FindSource(source);
  if (!source)
    BSE::Trace("E", "PDF File", "Invalid file.");
  else if (sourceNumber < 1)
    BSE::Trace("E", "PDF File", "Invalid object number %d.", sourceNumber);
  else if (!entry)
    BSE::Trace("E", "PDF File", "Input file not found.");
  unsigned number = source && sourceNumber >= 1 && entry ? entry->map.Get(sourceNumber) : 0;
  return number ? GetObject(static_cast<int>(number), 0) : nullptr;
}

CObjectPtr CFile::GetOrCreateCopiedObject(const CFile* source, int sourceNumber, bool& created, unsigned group) {
  created = false;
  if (CObjectPtr object = GetCopiedObject(source, sourceNumber)) return object;
  SSource* entry = FindSource(source);
  if (!entry) return nullptr;
  created = true;
  CObjectPtr object = CreateObject(0, 0, group);
  if (sourceNumber != 0) entry->map.Set(sourceNumber, object->GetObjNumber());
  return object;
}

// Identity.

bool CFile::GetInputStreamProperty() const { return BSE::IsValidStream(m_input.Get()); }

const char* CFile::GetFileName() const {
  if (!m_fileName.empty()) return m_fileName.c_str();
  return m_input ? m_input->GetName() : nullptr;
}

void CFile::SetFileName(const char* name) { m_fileName = name ? name : ""; }

const std::array<CString, 2>& CFile::GetID() {
  if (m_id[0].GetLength() < IDLength || m_id[1].GetLength() < IDLength)
    for (CString& id : m_id) {
      id.SetLength(IDLength);
      BSE::GetRandomBytes(id.GetData(), IDLength);
    }
  return m_id;
}

uint64_t CFile::GetIDHash() {
  uint64_t parts[2];
  const auto& id = GetID();
  for (int i = 0; i < 2; ++i) {
    uint64_t halves[2];
    memcpy(halves, id[i].GetData(), IDLength);
    parts[i] = halves[0] ^ halves[1];
  }
  return parts[0] != parts[1] ? parts[0] ^ parts[1] : parts[0];
}

int64_t CFile::GetRevisionEnd(int index) const {
  return size_t(index) < m_revisionEnds.size() ? m_revisionEnds[index] : -1;
}

CStreamPtr CFile::GetRevisionStream(int index) const {
  int64_t end = GetRevisionEnd(index);
  return end > 0 && m_input ? new BSE::CEmbeddedStream(m_input, 0, end) : nullptr;
}

}  // namespace PDF

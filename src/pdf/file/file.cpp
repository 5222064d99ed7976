/*
 * Covers the life of a file outside opening, loading, repair and saving: closing it, making and
 * finding objects, and its name, IDs and revisions. Objects come from the cross reference table,
 * which CreateObject extends when a number is new. Close finishes the writer before it lets go of
 * the objects and streams, and resets the state so that the file can be opened again.
 */
#include "pdf/file/file.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "bse/error_handler.h"
#include "bse/shield.h"
#include "bse/stream/embedded_stream.h"
#include "bse/system/random.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/object_search.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"
#include "pdf/write/file_writer.h"

namespace PDF {

constexpr int IDLength = 16;

CDocument* GetDocument(const CObjectPtr& object) {
  const CFile* file = object->IsIndirect() ? object->GetFile() : nullptr;
  return file ? file->GetDocument() : nullptr;
}

CDocument* GetLinkedDocument(const CFileLink* link) {
  return link && link->m_file ? link->m_file->GetDocument() : nullptr;
}

CFile::CFile(BSE::IErrorContext* parent) : CBasicErrorContext(parent), m_table(this) {}

CFile::~CFile() {
  // The derived part is already gone here, so an overriding Close is not reached; a class that
  // needs its own must call it earlier.
  BSE::Shield([this] { (void)CFile::Close(); });
}

bool CFile::Close() {
  m_copies.Leave(this);
  if (!m_input) return false;
  // The result is kept and returned at the end, so that a failed save still releases everything. A
  // second Close finds no input and answers false.
  const bool isComplete = !m_writer || m_writer->Close({m_linearizes, m_linearizesAutomatically});

  m_writer.reset();
  // File name, document and conformance are not reset and hold for the next opening too.
  SetLinearizationOptions(false);
  m_isOpen = m_isReadingSections = m_hasSeveralSubsections = m_hasXRefStream = false;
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
  m_startXRef = m_headerOffset = m_bytesInMemory = 0;
  // Whoever still holds an object of this file finds it empty, also when the file is opened again.
  if (const BSE::CObjectPtr<CFileLink> link = std::move(m_link)) link->m_file = nullptr;
  return isComplete;
}

void CFile::OnReport(BSE::IError* error) {
  auto* contextError = dynamic_cast<BSE::CContextError*>(error);
  // Without a name the error stays as it is, and CErrorRecorder then files it under "(null)".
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

// Objects.

CObjectPtr CFile::GetObject(int number, int generation) { return m_table.GetObject(number, generation); }

// Repairs may yet bring objects to light that the cross references lack.
int CFile::GetNextNumber() const {
  // The lowest result is 1, so number 0, which asks CreateObject for a new object, is never handed
  // out.
  return std::max(
      {m_table.GetSize(), m_writer ? m_writer->GetFirstNewNumber() : 1, m_found ? m_found->table.GetSize() : 1});
}

CObjectPtr CFile::CreateObject(int number, int generation, unsigned group) {
  if (number == 0 && m_isOpen && !m_source) return m_table.CreateTransient(group);
  if (number == 0)
    number = GetNextNumber();
  else if (CObjectPtr object = GetObject(number, generation))
    return object;
  m_table.SetEntry(number, generation, static_cast<uint64_t>(CIndirectObject::InMemory));
  // SetEntry ignores a number above MaxNumber, while GetObject would look for it among the
  // transient objects; hence the check.
  CObjectPtr object = number <= CXRefTable::MaxNumber ? GetObject(number, generation) : nullptr;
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
      // For "/A/B" this tries the key "A" and, if that is missing, "A/B". Once a key is found
      // there is no way back: if "A" exists without a "B" in it, the answer is null even where
      // "A/B" exists.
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

// Identity.

bool CFile::GetInputStreamProperty() const { return BSE::IsValidStream(m_input.Get()); }

const char* CFile::GetFileName() const {
  if (!m_fileName.empty()) return m_fileName.c_str();
  return m_input ? m_input->GetName() : nullptr;
}

void CFile::SetFileName(const char* name) { m_fileName = name ? name : ""; }

void CFile::EnsureID() {
  // Both IDs must be long enough. If one is too short, both are replaced, the good one too.
  if (m_encrypt || (m_id[0].GetLength() >= IDLength && m_id[1].GetLength() >= IDLength)) return;
  for (CString& id : m_id) {
    id.SetLength(IDLength);
    BSE::GetRandomBytes(id.GetData(), IDLength);
  }
}

const std::array<CString, 2>& CFile::GetID() {
  EnsureID();
  return m_id;
}

// Folds the first 16 bytes of each ID into 8. Equal IDs would cancel out to 0, so then one part
// alone is the hash: parts 5 and 3 give 6, 5 and 5 give 5. GetID may make new IDs first.
uint64_t CFile::GetIDHash() {
  uint64_t parts[2];
  const auto& id = GetID();
  for (int i = 0; i < 2; ++i) {
    uint64_t halves[2] = {};
    id[i].GetView().copy(reinterpret_cast<char*>(halves), sizeof halves);
    parts[i] = halves[0] ^ halves[1];
  }
  return parts[0] != parts[1] ? parts[0] ^ parts[1] : parts[0];
}

int64_t CFile::GetRevisionEnd(int index) const {
  // A negative index becomes huge as size_t and so also gives -1.
  return size_t(index) < m_revisionEnds.size() ? m_revisionEnds[index] : -1;
}

CStreamPtr CFile::GetRevisionStream(int index) const {
  int64_t end = GetRevisionEnd(index);
  // Updates are appended, so an earlier state is simply the file from its start up to that end.
  return end > 0 && m_input ? new BSE::CEmbeddedStream(m_input, 0, end) : nullptr;
}

}  // namespace PDF

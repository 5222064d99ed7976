// Making a file and saving it. The work is the writer's.
#include <algorithm>

#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/file/parser.h"
#include "pdf/object/make.h"
#include "pdf/write/file_writer.h"

namespace PDF {

std::unique_ptr<CFileWriter> CFile::CreateWriter() { return std::make_unique<CFileWriter>(*this); }

bool CFile::Create(BSE::IStream* output, const CString& id, bool writeDirectly, bool useXRefStreams) {
  if (m_input) (void)Close();
  // What has been written must be there to be read again.
  const bool isUsable = BSE::IsValidStream(output);
  const bool isDirect = isUsable && (writeDirectly || (output->IsFile() && output->IsSeekable()));
  if (!isUsable || !SetInputStream(isDirect ? CStreamPtr(output) : CStreamPtr(new BSE::CMemoryStream), true)) {
    ReportCode(Code::CannotCreate);
    return false;
  }
  m_headerOffset = std::max<int64_t>(m_source->Tell(), 0);
  m_parser = std::make_unique<CParser>(this);
  m_table.Clear();
  m_hasXRefStream = useXRefStreams;
  EnsureID();
  if (!id.IsEmpty()) m_id[0] = id;
  m_writer = CreateWriter();
  if (!isDirect) m_writer->SetDestination(output);
  return true;
}

// Once the objects can be read.
void CFile::BeginUpdate() {
  if (!m_source || m_writer) return;
  if (m_damage != Sound) CompleteXRefTable();
  m_writer = CreateWriter();
}

bool CFile::IsNewFile() const { return m_writer && m_writer->IsNewFile(); }

bool CFile::IsModified() const { return m_writer && m_writer->IsModified(); }

bool CFile::WriteObject(const CObjectPtr& object, bool withReferences) {
  return m_writer && m_writer->WriteObject(object, withReferences);
}

CStreamPtr CFile::BeginStream(const CObjectPtr& object, int64_t length) {
  return m_writer ? m_writer->BeginStream(object, length) : nullptr;
}

bool CFile::EndStream() { return m_writer && m_writer->EndStream(); }

bool CFile::WriteChanges() { return m_writer ? m_writer->WriteChanges() : m_table.GetDirtyObjects().empty(); }

void CFile::IgnoreUnwrittenChanges() {
  if (m_writer) m_writer->IgnoreUnwrittenChanges();
}

bool CFile::SetSecurityHandler(std::unique_ptr<CSecurityHandler> handler) {
  // What is in the file already would stay as it is.
  if (!handler || !handler->IsAuthenticated() || !IsNewFile() || m_writer->IsStarted()) return false;
  const CObjectPtr encrypt = handler->CreateEncryptDictionary(this);
  if (!encrypt || !WriteObject(encrypt, true)) return false;
  encrypt->Lock();  // its strings are not encrypted, so it must not be read again
  m_encrypt = encrypt;
  m_securityHandler = std::move(handler);
  return true;
}

bool CFile::UpdateSignatureContents(const CObjectPtr& contents) {
  return m_writer && m_writer->UpdateSignatureContents(contents);
}

bool CFile::UpdateByteRange(const CObjectPtr& range) { return m_writer && m_writer->UpdateByteRange(range); }

bool CFile::UpgradeVersion(int major, int minor) {
  CConformance version;
  version.SetVersion(major, minor);
  if (!version.IsSet()) return false;
  const auto old = GetVersion();
  m_major = major;
  m_minor = minor;
  if (!m_isOpen || GetVersion() <= old) return true;  // a new file sees to it when it is saved
  StateVersionInCatalog();
  if (old < std::pair(1, 4)) BSE::Trace("I", "PDF File", "Upgrading PDF version from %d.%d.", old.first, old.second);
  return true;
}

// A header that is out stays as it is.
void CFile::StateVersionInCatalog() {
  m_root->AddEntry("Version", MakeName(CGenerator::Format("%d.%d", m_major, m_minor).c_str()));
}

}  // namespace PDF

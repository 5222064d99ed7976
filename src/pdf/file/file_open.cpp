// Opening: header, cross references, trailer, password.
#include <algorithm>
#include <cstdio>
#include <unordered_set>

#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"

namespace PDF {

// One place of the file that holds cross references.
struct CFile::SSection {
  int64_t offset;
  CObjectPtr trailer;     // a stream is its own
  bool isHybrid = false;  // a table that has a stream beside it
};

bool CFile::SetInputStream(BSE::IStream* stream, bool duplicate) {
  if (!BSE::IsValidStream(stream)) return false;
  if (!duplicate) {
    m_input = stream;
    return true;
  }
  m_input = stream->Duplicate();
  if (BSE::IsValidStream(m_input.Get()))
    m_source = stream;
  else
    m_input = nullptr;
  return m_input;
}

bool CFile::Open(BSE::IStream* stream, bool keepSource) {
  if (!SetInputStream(stream, keepSource)) {
    ReportCode(Code::CannotOpen);
    return false;
  }
  m_major = m_minor = 0;
  m_parser = std::make_unique<CParser>(this);
  // Without a header it is a PDF file only if it turns out to have pages.
  bool hasHeader = m_parser->ReadHeader();
  if (!ReadCrossReferences() || !(hasHeader || IsUsableRoot(m_root))) {
    if (!hasHeader) ReportCode(Code::NoHeader);
    Close();
    return false;
  }
  m_isOpen = true;
  if (CanDecrypt())
    m_root["Pages"]->Unload();  // read while its references to nothing could not be told from the others
  std::reverse(m_revisionEnds.begin(), m_revisionEnds.end());
  if (m_revisionEnds.size() >= 2 && m_revisionEnds[1] < m_revisionEnds[0])  // linearized: two sections, one revision
    m_revisionEnds.erase(m_revisionEnds.begin() + 1);
  if (m_encrypt) return true;  // the rest comes with the password
  UpdateVersion();
  BeginUpdate();
  return true;
}

bool CFile::ReadCrossReferences() {
  std::vector<SSection> sections;
  m_isReadingSections = true;
  ProbeLinearization();
  bool allFound = m_parser->ReadStartXRef(m_startXRef) && WalkSections(sections);
  bool allRead = ReadSections(sections);
  m_isReadingSections = false;
  ++m_xrefState;

  bool isEmpty = m_table.GetEntryCount() == 0;
  if (isEmpty || !m_table.IsObject0Free())
    ReportCode(Code::BadTrailer);
  else if (!m_root)
    ReportCode(Code::NoRoot);
  if (!allFound) m_damage = Damaged;
  // Without the newer sections, the entries of the older ones would lead to what has been replaced since.
  bool keep = !isEmpty && allRead;
  if (!(keep && IsUsableRoot(m_root)) && !RecoverXRefTable(keep)) return false;
  TakeIDs(sections);
  return true;
}

// A linearized file begins with a dictionary that says so. One that was changed since no longer counts.
void CFile::ProbeLinearization() {
  unsigned char start[1024];  // the dictionary must lie within; any other first object may be of any size
  size_t size = m_input->Seek(m_headerOffset) ? m_input->ReadBlock(start, sizeof start) : 0;
  if (std::string_view(reinterpret_cast<char*>(start), size).find("/Linearized") == std::string_view::npos) return;
  m_parser->SetParentContext(nullptr);  // there need not be an object
  CObjectPtr first = m_parser->ParseNextDictionary();
  m_parser->SetParentContext(this);
  int64_t length = first["L"]->GetIntegerValue();
  if (first["Linearized"]->GetRealValue() >= 1.0 && length > 0 && length == m_input->GetLength())
    m_linearization = first;
}

// From the newest section to the oldest. Returns false when the chain is broken.
bool CFile::WalkSections(std::vector<SSection>& sections) {
  std::unordered_set<int64_t> visited, visitedHybrids;
  for (int64_t offset = m_startXRef; offset != -1;) {
    CObjectPtr trailer = visited.insert(offset).second ? m_parser->ReadTrailer(offset) : nullptr;
    if (!trailer || !IsPlausibleTrailer(trailer)) {
      ReportCode(trailer ? Code::BadTrailer : Code::BadXRef);
      return false;
    }
    TakeTrailer(trailer);
    int64_t hybrid = trailer["XRefStm"]->GetIntegerValue();
    NoteXRefKind(trailer->IsStream(), hybrid >= 1);
    sections.push_back({offset, trailer, hybrid >= 1});
    if (hybrid >= 1 && visitedHybrids.insert(hybrid).second) {
      if (CObjectPtr stream = m_parser->ReadTrailer(hybrid); stream->IsStream())
        sections.push_back({hybrid, stream});
      else
        m_damage = Damaged;
    }
    CObjectPtr previous = trailer["Prev"];
    offset = previous ? previous->GetIntegerValue() : -1;
  }
  return true;
}

bool CFile::IsPlausibleTrailer(const CObjectPtr& trailer) const {
  if (trailer["Root"]) return true;
  return m_linearization ? bool(m_root) : trailer["Size"]->IsInteger() || trailer["Prev"]->IsInteger();
}

void CFile::NoteXRefKind(bool isStream, bool isHybrid) {
  if (m_xrefKind == XRefNone) m_hasXRefStream = isStream;
  if (m_xrefKind == XRefNone)
    m_xrefKind = isStream ? XRefStream : XRefTable;
  else if (isStream && m_xrefKind != XRefStream)
    BSE::Trace("I", "PDF File", "File XRef type %d contains XRef stream.", int(m_xrefKind));
  else if (!isStream && m_xrefKind == XRefStream)
    BSE::Trace("I", "PDF File", "File XRef type %d contains XRef table.", int(m_xrefKind));

  if (isHybrid && m_xrefKind == XRefStream)
    BSE::Trace("I", "PDF File", "File XRef type %d contains XRefStm entry.", int(m_xrefKind));
  else if (isHybrid)
    m_xrefKind = XRefHybrid;
}

// Trailers come from the newest to the oldest, and the newest one that has an entry holds.
void CFile::TakeTrailer(const CObjectPtr& trailer) {
  if (!m_trailer) m_trailer = trailer;
  if (!m_root) m_root = trailer["Root"];
  if (!m_encrypt) m_encrypt = trailer["Encrypt"];
  if (!m_info) m_info = trailer["Info"];
}

void CFile::TakeID(const CObjectPtr& trailer) {
  CObjectPtr id = trailer["ID"];
  if (id->IsArray() && id->GetSize() > 0)
    m_id = {id[0]->GetStringValue(), id[id->GetSize() > 1 ? 1 : 0]->GetStringValue()};
}

// When objects can be read: the entry may be a reference.
void CFile::TakeIDs(const std::vector<SSection>& sections) {
  if (!sections.empty()) TakeID(sections.front().trailer);
  if (!m_linearization || m_conformance.GetPart() != 1 || m_id[0].IsEmpty()) return;
  for (const SSection& section : sections) {
    CObjectPtr id = section.trailer["ID"];
    if (id->GetSize() == 2 && (id[0]->GetStringValue() != m_id[0] || id[1]->GetStringValue() != m_id[1]))
      ReportCode(Code::DifferentIDs);
  }
}

// From the oldest section to the newest, so that newer entries replace older ones.
bool CFile::ReadSections(const std::vector<SSection>& sections) {
  // The section that was written first: in a linearized file it stands behind the next newer one.
  size_t initial = sections.size() - 1;
  if (sections.size() > 1 && sections[initial - 1].offset < sections[initial].offset) --initial;

  for (size_t i = sections.size(); i-- > 0;) {
    const SSection& section = sections[i];
    bool isStream = section.trailer->IsStream(), several = false;
    if (!(isStream ? m_parser->ReadXRefStream(section.trailer, m_table)
                   : m_parser->ReadXRefTable(section.offset, m_table, section.isHybrid, several))) {
      ReportCode(Code::BadXRef);
      return false;
    }
    if (i == initial) m_hasSeveralSubsections = several;
    if (m_isValidating && isStream) ValidateXRefStream(section, {sections.data(), i});
  }
  return true;
}

void CFile::ValidateXRefStream(const SSection& section, std::span<const SSection> newer) {
  int number = section.trailer->GetObjNumber();
  if (int64_t(m_table.Lookup(number).field1) != section.offset) ReportCode(Code::WrongXRefStreamOffset, number);
  if (std::ranges::any_of(newer, [&](const SSection& other) { return other.trailer->GetObjNumber() == number; }))
    ReportCode(Code::XRefStreamNumberReused, number);
}

bool CFile::CanDecrypt() const { return !m_encrypt || (m_securityHandler && m_securityHandler->IsAuthenticated()); }

// The catalog of an encrypted file may lie in an object stream, so it is looked at when the password is known.
bool CFile::IsUsableRoot(const CObjectPtr& root) const {
  return CanDecrypt() ? root["Pages"]->IsDictionary() : root->IsIndirect();
}

// The catalog may raise the version of the header.
void CFile::UpdateVersion() {
  int major, minor;
  CConformance header, catalog;
  header.SetVersion(m_major, m_minor);
  const char* version = m_root["Version"]->GetName();
  if (version && sscanf(version, "%9d.%9d", &major, &minor) == 2) catalog.SetVersion(major, minor);
  if (catalog.GetCode() > header.GetCode()) {
    header = catalog;
    header.GetPdfVersion(m_major, m_minor);
  }
  bool tooHigh = m_conformance.IsSet() && std::pair(m_major, m_minor) > m_conformance.GetPdfVersion();
  if ((!header.IsSet() || tooHigh) && TakesAllMessages()) ReportCode(Code::BadVersion);
}

bool CFile::CheckPassword(const CTextString& password) {
  if (!m_securityHandler) {
    try {
      m_securityHandler = CSecurityHandler::Create(this);
    } catch (const BSE::IError* error) {
      BSE::DeleteError(error);
      ReportCode(Code::UnknownAlgorithm);
    }
    if (!m_securityHandler) return false;
    m_encrypt->Lock();  // its strings are not encrypted, so it must not be read again
  }
  if (m_securityHandler->Authenticate(password)) return true;
  ReportCode(Code::WrongPassword);
  return false;
}

bool CFile::Authenticate(const CTextString& password) {
  if (!m_encrypt) return true;
  if (!m_encrypt->IsDictionary())
    m_encrypt = nullptr;  // a reference to nothing is as good as no entry
  else if (!CheckPassword(password))
    return false;
  if (m_writer) return true;  // a password has been accepted before
  // What was read so far is still encrypted.
  m_recentStreams.clear();
  m_objectStreams.clear();
  m_table.UnloadAll();
  ++m_xrefState;
  if ((m_damage == Rebuilt || !IsUsableRoot(m_root)) && !RecoverXRefTable(m_damage != Rebuilt)) return false;
  UpdateVersion();
  BeginUpdate();
  return true;
}

}  // namespace PDF

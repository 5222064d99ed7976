// Opening: header, cross references, trailer, password.
#include <algorithm>
#include <cstdio>

#include "bse/error_handler.h"
#include "bse/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/file.h"
#include "pdf/file/object_stream.h"
#include "pdf/file/parser.h"
#include "pdf/object/error.h"
#include "pdf/object/indirect_object.h"

namespace PDF {

// One place of the file that holds cross references.
struct CFile::SSection {
  int64_t offset;
  CObjectPtr stream;  // null for a table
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
    ReportCode(0x80410101);
    return false;
  }
  m_nHeaderOffset = 0;
  m_nMajor = m_nMinor = 0;
  m_parser = std::make_unique<CParser>(this);
  if (!m_parser->ReadHeader()) {
    Close();
    return false;
  }
  ProbeLinearization();

  m_bRepaired = false;
  std::vector<SSection> sections;
  bool complete = m_parser->ReadStartXRef(m_nStartXRef) && WalkSections(sections);
  complete = ReadSections(sections) && complete;
  if (!RepairIfNeeded(complete)) {
    Close();
    return false;
  }
  CompleteOpening();
  return true;
}

// A linearized file begins with a dictionary that says so. One that was changed since no longer counts.
void CFile::ProbeLinearization() {
  BSE::IErrorContext* parent = GetParentContext();
  SetParentContext(nullptr);  // there need not be an object
  BSE::CObjectPtr<CIndirectObject> first(new CIndirectObject(-1, this, m_parser->GetPosition()));
  if (m_parser->ParseIndirectObject(first) && first->IsDictionary() && (*first)["Linearized"]->GetRealValue() >= 1.0) {
    int64_t length = (*first)["L"]->GetIntegerValue();
    if (length > 0 && length == m_input->GetLength()) m_linearization = first.Get();
  }
  SetParentContext(parent);
}

// From the newest section to the oldest. Returns false when the chain is broken.
bool CFile::WalkSections(std::vector<SSection>& sections) {
  std::vector<int64_t> visited;
  for (int64_t offset = m_nStartXRef; offset != -1;) {
    bool known = std::find(visited.begin(), visited.end(), offset) != visited.end();
    visited.push_back(offset);
    CObjectPtr trailer = known ? nullptr : m_parser->ReadTrailer(offset);
    if (!trailer) {
      ReportCode(0x8041010B);
      return false;
    }
    bool hasRoot = trailer["Root"];
    if (m_linearization ? !hasRoot && !m_root
                        : !hasRoot && !trailer["Size"]->IsInteger() && !trailer["Prev"]->IsInteger()) {
      ReportCode(0x8041010E);
      return false;
    }
    bool first = sections.empty();
    TakeTrailer(trailer, first);

    bool isStream = trailer->IsStream();
    sections.push_back({offset, isStream ? trailer : CObjectPtr()});
    if (first) {
      m_xrefKind = isStream ? XRefStream : XRefTable;
      m_bHasXRefStream = isStream;
    } else if (isStream && m_xrefKind != XRefStream) {
      BSE::Trace("I", "PDF File", "File XRef type %d contains XRef stream.", int(m_xrefKind));
    } else if (!isStream && m_xrefKind == XRefStream) {
      BSE::Trace("I", "PDF File", "File XRef type %d contains XRef table.", int(m_xrefKind));
    }

    int64_t hybrid = trailer["XRefStm"]->GetIntegerValue();
    if (hybrid >= 1 && std::find(visited.begin(), visited.end(), hybrid) == visited.end()) {
      if (m_xrefKind == XRefTable) m_xrefKind = XRefHybrid;
      if (m_xrefKind == XRefStream)
        BSE::Trace("I", "PDF File", "File XRef type %d contains XRefStm entry.", int(m_xrefKind));
      CObjectPtr stream = m_parser->ReadTrailer(hybrid);
      if (stream->IsStream()) sections.push_back({hybrid, stream});
    }
    CObjectPtr previous = trailer["Prev"];
    offset = previous ? previous->GetIntegerValue() : -1;
  }
  return true;
}

void CFile::TakeTrailer(const CObjectPtr& trailer, bool first) {
  if (first) m_trailer = trailer;
  if (!m_root) m_root = trailer["Root"];
  if (!m_encrypt) m_encrypt = trailer["Encrypt"];
  if (!m_info) m_info = trailer["Info"];
  CObjectPtr id = trailer["ID"];
  if (id->GetSize() != 2 || !id->IsArray()) return;
  for (int i = 0; i < 2; ++i) {
    const CString& part = id[i]->GetStringValue();
    if (first) {
      m_id[i] = part;
    } else if (m_linearization && m_conformance.GetPart() == 1 && !m_id[0].IsEmpty() && part != m_id[i]) {
      ReportCode(0x0341851C);
      break;
    }
  }
}

// From the oldest section to the newest, so that newer entries replace older ones.
bool CFile::ReadSections(const std::vector<SSection>& sections) {
  // The section that was written first: in a linearized file it stands behind the next newer one.
  size_t initial = sections.size() - 1;
  if (sections.size() > 1 && sections[initial - 1].offset < sections[initial].offset) --initial;

  for (size_t i = sections.size(); i-- > 0;) {
    const SSection& section = sections[i];
    bool several = false;
    bool read = section.stream ? CParser::ReadXRefStream(section.stream, m_table)
                               : m_parser->ReadXRefTable(section.offset, m_table, several);
    if (!read) {
      ReportCode(0x8041010B);
      return false;
    }
    if (i == initial) m_bSeveralSubsections = several;
    if (m_bValidate && section.stream) {
      int number = section.stream->GetObjNumber();
      if (int64_t(m_table.Lookup(number).field1) != section.offset) ReportCode(0x03428309, number);
      for (size_t newer = 0; newer < i; ++newer)
        if (sections[newer].stream && sections[newer].stream->GetObjNumber() == number) {
          ReportCode(0x8342010B, number);
          break;
        }
    }
  }
  return true;
}

// Root may lie in an encrypted object stream, so only its entry is looked at.
bool CFile::HasRoot() const {
  if (!m_root) return false;
  CXRefTable::EType type = m_table.Lookup(m_root->GetObjNumber()).type;
  return !m_root->IsIndirect() || type == CXRefTable::InUse || type == CXRefTable::Compressed;
}

// complete: all sections could be read.
bool CFile::RepairIfNeeded(bool complete) {
  bool empty = m_table.RemoveUnplaced();  // numbers that trailers referred to before their entries were known
  if (empty || !m_table.IsObject0Free()) ReportCode(0x8041010E);
  bool needRoot = !HasRoot();
  if (!empty && needRoot) ReportCode(0x8041010F);
  if (empty) return RecoverXRefTable(false, needRoot);
  if (!complete || needRoot) return RecoverXRefTable(true, needRoot) || RecoverXRefTable(false, true);
  return true;
}

void CFile::CompleteOpening() {
  m_bOpened = true;
  std::reverse(m_revisionEnds.begin(), m_revisionEnds.end());
  if (m_revisionEnds.size() >= 2 && m_revisionEnds[1] < m_revisionEnds[0])
    m_revisionEnds.erase(m_revisionEnds.begin() + 1);
  if (!m_encrypt) UpdateVersion();
}

// The catalog may raise the version of the header.
void CFile::UpdateVersion() {
  int major, minor;
  CConformance header, catalog;
  header.SetVersion(m_nMajor, m_nMinor);
  const char* version = m_root["Version"]->GetName();
  if (version && sscanf(version, "%d.%d", &major, &minor) == 2) {
    catalog.SetVersion(major, minor);
    if (catalog.GetCode() > header.GetCode()) {
      m_nMajor = major;
      m_nMinor = minor;
      header = catalog;
    }
  }
  int allowedMajor, allowedMinor;
  m_conformance.GetPdfVersion(allowedMajor, allowedMinor);
  bool tooHigh =
      m_conformance.IsSet() && (m_nMajor > allowedMajor || (m_nMajor == allowedMajor && m_nMinor > allowedMinor));
  BSE::CErrorHandler* errors = GetErrorHandler();
  if ((!header.IsSet() || tooHigh) && errors && errors->GetThreshold() == 0) ReportCode(0x00410106);
}

bool CFile::Authenticate(const CTextString& password) {
  if (!m_encrypt) return true;
  if (!m_securityHandler) {
    try {
      m_securityHandler = CSecurityHandler::Create(this);
    } catch (const BSE::CContextError* error) {
      BSE::DeleteError(error);
      ReportCode(0x80410119);
    }
    if (!m_securityHandler) return false;
  }
  if (!m_securityHandler->Authenticate(password)) {
    ReportCode(0x80410112);
    return false;
  }
  // What was read before is still encrypted, the Encrypt dictionary apart.
  m_encrypt->Lock();
  m_recentStreams.clear();
  m_objectStreams.clear();
  m_table.UnloadAll();
  ++m_nXRefState;
  IndexObjectStreams();
  UpdateVersion();
  return true;
}

}  // namespace PDF

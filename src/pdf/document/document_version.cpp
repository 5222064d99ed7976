#include "pdf/document/document.h"
#include "pdf/file/file.h"

namespace PDF {

const CConformance& CDocument::GetVersion() {
  if (!m_isVersionLoaded) {
    m_version.SetVersion(m_file->GetMajorVersion(), m_file->GetMinorVersion());
    m_isVersionLoaded = true;
  }
  return m_version;
}

// The file's version follows, but never goes down.
void CDocument::VersionChanged() {
  m_isVersionLoaded = true;
  const auto [major, minor] = m_version.GetPdfVersion();
  if (m_version.IsSet()) m_file->UpgradeVersion(major, minor);
}

void CDocument::SetVersion(int code) { SetConformance(CConformance(code)); }

void CDocument::SetConformance(const CConformance& conformance) {
  m_version = conformance;
  VersionChanged();
}

void CDocument::RequireVersion(int code) {
  GetVersion();
  m_version.Merge(CConformance(code));
  VersionChanged();
}

void CDocument::RequirePdfVersion(int major, int minor) {
  GetVersion();
  m_version.RaiseToVersion(major, minor);
  VersionChanged();
}

}  // namespace PDF

/*
 * Settles the version and conformance of a document and carries changes to its file. GetVersion
 * reads them on first use from the file and its metadata. The methods that require something load
 * them in this way, raise them and end in VersionChanged, while setting a conformance replaces
 * what was there. AddExtension raises the version too and then notes the extension in the catalog.
 */
#include <cstdio>

#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"
#include "pdf/write/generator.h"

namespace PDF {

const CConformance& CDocument::GetVersion() {
  if (!m_isVersionLoaded) {
    m_version.SetVersion(m_file->GetMajorVersion(), m_file->GetMinorVersion());
    m_isVersionLoaded = true;  // reading the metadata may ask for it
    if (const int code = ReadPdfAIdentification()) m_version.Set(code);
  }
  return m_version;
}

// PDF/A is older, so the metadata need not be read for most files.
bool CDocument::IsPdf20() { return m_file->GetMajorVersion() >= 2 && GetConformanceCode() >= CConformance::Pdf20; }

// The file's version follows. A header that is out, and the catalog, never go down.
void CDocument::VersionChanged() {
  m_isVersionLoaded = true;
  const auto [major, minor] = m_version.GetPdfVersion();
  if (!m_version.IsSet()) return;
  if (IsOpen() && std::pair(major, minor) > m_file->GetVersion()) m_isModified = true;
  m_file->UpgradeVersion(major, minor);
}

void CDocument::SetVersion(int code) { SetConformance(CConformance(code)); }

void CDocument::SetConformance(const CConformance& conformance) {
  m_version = conformance;
  VersionChanged();
}

void CDocument::RequireVersion(int code) {
  // Loaded first, for VersionChanged marks the version as loaded, and what the file itself states
  // would then go unread.
  GetVersion();
  m_version.Merge(CConformance(code));
  VersionChanged();
}

void CDocument::RequirePdfVersion(int major, int minor) {
  GetVersion();
  m_version.RaiseToVersion(major, minor);
  VersionChanged();
}

void CDocument::AddExtension(const char* prefix, int major, int minor, int level) {
  RequirePdfVersion(major, minor);
  CObjectPtr extensions = m_catalog["Extensions"], entry = extensions[prefix];
  if (entry->IsArray()) entry = entry[0];  // from PDF 2.0 on a developer may have several
  std::pair<int, int> base;
  const char* text = entry["BaseVersion"]->GetName();
  // Pairs compare the major number first, so 1.7 is below 2.0. A base that is missing or
  // unreadable counts as lower.
  const bool raisesBase =
      !text || sscanf(text, "%9d.%9d", &base.first, &base.second) != 2 || base < std::pair(major, minor);
  const bool raisesLevel = level > GetInteger(entry["ExtensionLevel"], -1);
  if (!IsOpen() || !(raisesBase || raisesLevel)) return;

  m_isModified = true;
  if (!extensions->IsDictionary()) m_catalog->AddEntry("Extensions", extensions = MakeDictionary());
  if (!entry->IsDictionary()) extensions->AddEntry(prefix, entry = MakeDictionary());
  // A direct entry is written as part of what holds it, so its holders have to be marked as
  // changed, up to an indirect one.
  if (!entry->IsIndirect()) {
    extensions[prefix]->SetDirty(true);
    (extensions->IsIndirect() ? extensions : m_catalog)->SetDirty(true);
  }
  if (raisesBase) entry->AddEntry("BaseVersion", MakeName(CGenerator::Format("%d.%d", major, minor).c_str()));
  if (raisesLevel) entry->AddEntry("ExtensionLevel", MakeInteger(level));
}

}  // namespace PDF

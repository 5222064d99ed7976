/*
 * Rewrites a file that has just been saved in linearized form, if that is wanted and worthwhile.
 * The saved bytes are read back from the file's own output stream and the result goes to the
 * caller's stream or, for a named file on disk, to a temporary file that then takes its place.
 * Failures are reported on the file and leave the saved version where it is; a file that is
 * unsuitable is merely left as it was.
 */
#include "pdf/write/linearization.h"

#include <sys/stat.h>
#include <unistd.h>
#include <cerrno>
#include <cstdio>
#include <cstdlib>

#include "bse/file/file_stream.h"
#include "bse/system/trace.h"
#include "pdf/crypt/security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"

namespace PDF {

namespace {

ELinearized LinearizeInto(CFile& file, BSE::IStream& result) {
  BSE::IStream& saved = *file.GetOutputStream();
  const CSecurityHandler* handler = file.GetSecurityHandler();
  if (!result.IsValid()) return ELinearized::CannotCreate;
  if (!saved.Rewind()) return ELinearized::CannotOpen;
  // The linearizer reads the saved bytes as any reader would, so an encrypted file needs its
  // password.
  return RunLinearizer(saved, result, handler ? handler->GetPassword() : CTextString());
}

// The cause, where it is known, is reported first and the general failure after it, so one call
// can report two errors.
ELinearized ReportFailure(CFile& file, ELinearized result) {
  if (result == ELinearized::Done || result == ELinearized::Unsuitable) return result;
  if (result == ELinearized::CannotOpen) file.Report(new CError(Code::CannotOpen));
  if (result == ELinearized::WrongPassword) file.Report(new CError(Code::WrongPassword));
  if (result == ELinearized::CannotCreate) file.Report(new CError(Code::CannotCreate));
  BSE::Trace("E", "PDF File", "Linearization of output file failed.");
  file.Report(new CError(Code::LinearizationFailed));
  return result;
}

// An empty file of a name of its own beside another, with the same rights. It is removed unless it takes the other's
// place.
class CReplacementFile {
public:
  // On failure the path stays empty, and GetPath answers null.
  explicit CReplacementFile(const char* original) {
    // Renaming onto a link would replace the link and not the file behind it. realpath allocates
    // its answer, which free must release.
    const std::unique_ptr<char, decltype(&free)> path(realpath(original, nullptr), free);  // links stay links
    struct stat status;
    if (!path || stat(path.get(), &status) != 0) return;
    m_original = path.get();
    std::string name(m_original.size() + BSE::TempPathSize, '\0');
    // The same folder means the same file system, which rename cannot leave.
    const std::string folder = m_original.substr(0, m_original.rfind('/'));
    if (!BSE::CreateTempFileName(name.data(), name.size(), folder.c_str(), ".qzv")) return;
    // Copies up to the terminating zero only and so drops the unused room.
    m_path = name.c_str();
    m_rights = status.st_mode & ACCESSPERMS;
  }
  ~CReplacementFile() {
    if (!m_path.empty() && unlink(GetPath()) != 0)
      BSE::Trace("E", "PDF File", "Error %d removing temp file %s.", errno, GetPath());
  }

  const char* GetPath() const { return m_path.empty() ? nullptr : m_path.c_str(); }

  bool Replace() {
    // Before the renaming, so that the file does not appear under its final name with the rights
    // of a temporary one.
    chmod(GetPath(), m_rights);  // not every file system has rights
    // rename puts the new file in place in one step, so the original is there until the new one
    // is.
    if (rename(GetPath(), m_original.c_str()) != 0) {
      BSE::Trace("E", "PDF File", "Error %d renaming file %s to file %s.", errno, GetPath(), m_original.c_str());
      return false;
    }
    // The temporary name is gone now, and the destructor has nothing to remove.
    m_path.clear();
    return true;
  }

private:
  std::string m_original, m_path;
  mode_t m_rights = 0;
};

ELinearized LinearizeOnDisk(CFile& file, const char* path) {
  CReplacementFile replacement(path);
  if (!replacement.GetPath()) return ELinearized::CannotCreate;
  // Declared after the replacement and so destroyed before it: the stream is gone when the
  // temporary file is removed.
  const auto result = BSE::MakeObject<BSE::CFileStream>(replacement.GetPath(), BSE::CFileStream::ForUpdate, &file);
  const ELinearized outcome = LinearizeInto(file, *result);
  // Close comes first, as a late write error must show before the original is given up. If either
  // step fails, Done turns into Failed; other outcomes pass unchanged.
  return outcome != ELinearized::Done || (result->Close() && replacement.Replace()) ? outcome : ELinearized::Failed;
}

bool IsWorthLinearizing(CFile& file, bool isAutomatic, int64_t sectionPosition, int64_t savedBytes) {
  // This limit holds even when linearization was asked for outright, and it is reported as an
  // error; the refusals further down are only traced.
  if (sectionPosition > UINT32_MAX) {
    file.Report(new CError(Code::NotLinearized));
    BSE::Trace("E", "PDF File", "Disable linearization for huge file.");
    return false;
  }
  constexpr double Megabyte = 1 << 20, MostGrowth = 0.4;
  const double length = static_cast<double>(file.GetOutputStream()->GetLength());
  BSE::Trace("D", "PDF File", "Without linearization: %f MB. With linearization: %f MB.", length / Megabyte,
             (length + savedBytes) / Megabyte);
  if (!isAutomatic) return true;
  // savedBytes is what linearization would add: a file of 10 MB may grow by 4 MB, but not by 4.5.
  if (savedBytes > MostGrowth * length)
    BSE::Trace("I", "PDF File", "Linearization disabled because the result file size would increase too much.");
  else if (file.GetMajorVersion() >= 2)
    BSE::Trace("I", "PDF File", "Linearization automatically disabled because of version PDF 2.0.");
  else
    return true;
  return false;
}

}  // namespace

ELinearized LinearizeSavedFile(CFile& file, const SLinearizationOptions& options, BSE::IStream* destination,
                               int64_t sectionPosition, int64_t savedBytes) {
  if (!options.isOn || !IsWorthLinearizing(file, options.isAutomatic, sectionPosition, savedBytes))
    return ELinearized::Unsuitable;
  // The result goes elsewhere, so the saved file needs no replacement.
  if (destination) return ReportFailure(file, LinearizeInto(file, *destination));
  BSE::IStream& working = *file.GetOutputStream();
  // Only a file with a name can be replaced on disk. Other output is left as saved, without an
  // error.
  if (working.IsFile() && working.IsSeekable() && working.GetName())
    return ReportFailure(file, LinearizeOnDisk(file, working.GetName()));
  BSE::Trace("I", "PDF File", "Memory buffer in file was disabled. Linearization skipped.");
  return ELinearized::Unsuitable;
}

}  // namespace PDF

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

ELinearizerResult LinearizeInto(CFile& file, BSE::IStream& result) {
  BSE::IStream& saved = *file.GetOutputStream();
  const CSecurityHandler* handler = file.GetSecurityHandler();
  if (!result.IsValid()) return ELinearizerResult::CannotCreate;
  if (!saved.Rewind()) return ELinearizerResult::CannotOpen;
  return RunLinearizer(saved, result, handler ? handler->GetPassword() : CTextString());
}

ELinearized FailToLinearize(CFile& file) {
  file.Report(new CError(Code::LinearizationFailed));
  return ELinearized::Failed;
}

ELinearized JudgeLinearizer(CFile& file, ELinearizerResult result) {
  if (result == ELinearizerResult::Done) return ELinearized::Yes;
  if (result == ELinearizerResult::Skipped) return ELinearized::No;
  if (result == ELinearizerResult::CannotOpen) file.Report(new CError(Code::CannotOpen));
  if (result == ELinearizerResult::WrongPassword) file.Report(new CError(Code::WrongPassword));
  if (result == ELinearizerResult::CannotCreate) file.Report(new CError(Code::CannotCreate));
  BSE::Trace("E", "PDF File", "Linearization of output file failed.");
  return FailToLinearize(file);
}

// An empty file of a name of its own beside another, with the same rights. It is removed unless it takes the other's
// place.
class CReplacementFile {
public:
  explicit CReplacementFile(const char* original) {
    const std::unique_ptr<char, decltype(&free)> path(realpath(original, nullptr), free);  // links stay links
    struct stat status;
    if (!path || stat(path.get(), &status) != 0) return;
    m_original = path.get();
    std::string name(m_original.size() + BSE::TempPathSize, '\0');
    const std::string folder = m_original.substr(0, m_original.rfind('/'));
    if (!BSE::CreateTempFileName(name.data(), name.size(), folder.c_str(), ".qzv")) return;
    m_path = name.c_str();
    m_rights = status.st_mode & ACCESSPERMS;
  }
  ~CReplacementFile() {
    if (!m_path.empty() && unlink(GetPath()) != 0)
      BSE::Trace("E", "PDF File", "Error %d removing temp file %s.", errno, GetPath());
  }

  const char* GetPath() const { return m_path.empty() ? nullptr : m_path.c_str(); }

  bool Replace() {
    chmod(GetPath(), m_rights);  // not every file system has rights
    if (rename(GetPath(), m_original.c_str()) != 0) {
      BSE::Trace("E", "PDF File", "Error %d renaming file %s to file %s.", errno, GetPath(), m_original.c_str());
      return false;
    }
    m_path.clear();
    return true;
  }

private:
  std::string m_original, m_path;
  mode_t m_rights = 0;
};

ELinearized LinearizeOnDisk(CFile& file, const char* path) {
  CReplacementFile replacement(path);
  if (!replacement.GetPath()) return JudgeLinearizer(file, ELinearizerResult::CannotCreate);
  const auto result = BSE::MakeObject<BSE::CFileStream>(replacement.GetPath(), BSE::CFileStream::ForUpdate, &file);
  const ELinearized outcome = JudgeLinearizer(file, LinearizeInto(file, *result));
  return outcome != ELinearized::Yes || (result->Close() && replacement.Replace()) ? outcome : FailToLinearize(file);
}

ELinearized LinearizeToDestination(CFile& file, BSE::IStream& destination) {
  const ELinearizerResult result = LinearizeInto(file, destination);
  const ELinearized outcome = JudgeLinearizer(file, result);
  return result == ELinearizerResult::CannotCreate ? ELinearized::Spoiled : outcome;
}

}  // namespace

bool IsWorthLinearizing(CFile& file, const SLinearizationOptions& options, int64_t sectionPosition,
                        int64_t savedBytes) {
  if (!options.isOn) return false;
  if (sectionPosition > UINT32_MAX) {
    file.Report(new CError(Code::NotLinearized));
    BSE::Trace("E", "PDF File", "Disable linearization for huge file.");
    return false;
  }
  constexpr double Megabyte = 1 << 20, MostGrowth = 0.4;
  const double length = static_cast<double>(file.GetOutputStream()->GetLength());
  BSE::Trace("D", "PDF File", "Without linearization: %f MB. With linearization: %f MB.", length / Megabyte,
             (length + savedBytes) / Megabyte);
  if (!options.isAutomatic) return true;
  if (savedBytes > MostGrowth * length)
    BSE::Trace("I", "PDF File", "Linearization disabled because the result file size would increase too much.");
  else if (file.GetMajorVersion() >= 2)
    BSE::Trace("I", "PDF File", "Linearization automatically disabled because of version PDF 2.0.");
  else
    return true;
  return false;
}

ELinearized LinearizeSavedFile(CFile& file, BSE::IStream* destination) {
  if (destination) return LinearizeToDestination(file, *destination);
  BSE::IStream& working = *file.GetOutputStream();
  if (working.IsFile() && working.IsSeekable() && working.GetName()) return LinearizeOnDisk(file, working.GetName());
  BSE::Trace("I", "PDF File", "Memory buffer in file was disabled. Linearization skipped.");
  return ELinearized::No;
}

}  // namespace PDF

/*
 * Keeps the settings shared by the whole library: the paths of the colour profiles, the name of
 * the colour engine and the font configuration. The single instance is made on first use and
 * starts with profile paths taken from the environment. Setters and readers hold m_lock while they
 * touch a setting, and color management is created from copies after the lock is released.
 * Profiles are written from the configured file if it is usable, else from a built-in one.
 */
#include "pdf/library.h"

#include "bse/file/file_stream.h"
#include "bse/memory.h"
#include "bse/memory_watch.h"
#include "bse/system/library.h"
#include "bse/system/trace.h"
#include "bse/version.h"
#include "doc/cms/cms.h"
#include "doc/cms/lcms_profile.h"

#include <cstdlib>
#include <cstring>
#include <utility>

namespace PDF {
namespace {

// Null becomes an empty setting, which later counts as not configured. Longer text is cut to 1023
// bytes, and nothing behind them is read.
std::string ToSetting(const char* text) {
  constexpr size_t LongestSetting = 1023;
  return text ? std::string(text, strnlen(text, LongestSetting)) : "";
}

// The environment's folders come first and count only if the file exists there. The last path is
// returned unchecked, so the caller has to test whether it can be opened.
std::string FindFontsIni() {
  BSE::CFile file;
  if (const char* folder = getenv("PDFFONTDIR")) {
    file = BSE::CFile(BSE::CFile(folder), "fonts.ini");
    if (file.Exists()) return file.GetPath();
  }
  if (const char* home = getenv("HOME")) {
    file = BSE::CFile(BSE::CFile(home), ".quill-mark", "fonts", "fonts.ini");
    if (file.Exists()) return file.GetPath();
  }
  return "/etc/opt/quill-mark/fonts/fonts.ini";
}

}  // namespace

CLibrary& CLibrary::GetInstance() {
  static constinit CLibrary* instance = nullptr;
  static constinit BSE::CLibraryHandle handle([] { return (instance = new CLibrary) != nullptr; },
                                              [] { delete std::exchange(instance, nullptr); });
  // Must come before the return, as the instance is null until the first of the handle's two
  // functions has run.
  BSE::CLibrary::Initialize(handle);
  return *instance;
}

CLibrary::CLibrary() {
  const char* variable = getenv("PDF_ICC_PATH");
  // A variable that is set but empty counts as not set, and the current folder is used.
  std::string folder = variable && *variable ? variable : ".";
  if (!folder.ends_with('/')) folder += '/';
  m_rgbProfile = ToSetting((folder + "sRGB Color Space Profile.icm").c_str());
  m_cmykProfile = ToSetting((folder + "USWebCoatedSWOP.icc").c_str());
  BSE::Trace("I", "libpdf", "Initialized Oakhollow PDF Library, version %s", VORLUX_VERSION_TEXT);
}

CLibrary::~CLibrary() { BSE::Trace("I", "libpdf", "Uninitialized Oakhollow PDF Library"); }

void CLibrary::SetRGBProfile(const char* path) {
  BSE::CMonitor monitor(&m_lock);
  m_rgbProfile = ToSetting(path);
}

void CLibrary::SetCMYKProfile(const char* path) {
  BSE::CMonitor monitor(&m_lock);
  m_cmykProfile = ToSetting(path);
}

void CLibrary::SetCMSEngine(const char* name) {
  BSE::CMonitor monitor(&m_lock);
  m_engine = ToSetting(name);
}

std::unique_ptr<DOC::CCMS> CLibrary::CreateColorManagement(const char* engine, bool blackPointCompensation) {
  std::string name, rgbProfile, cmykProfile;
  {
    // Copies the settings so that the lock isn't held while the engine is created. The pointers
    // passed to it below point into these copies.
    BSE::CMonitor monitor(&m_lock);
    name = engine ? engine : m_engine;
    rgbProfile = m_rgbProfile;
    cmykProfile = m_cmykProfile;
  }
  auto path = [](const std::string& text) { return text.empty() ? nullptr : text.c_str(); };
  auto created = DOC::CCMS::Create(name.c_str(), path(rgbProfile), path(cmykProfile));
  created->SetBlackPointCompensation(blackPointCompensation);
  return created;
}

bool CLibrary::WriteProfile(BSE::IStream* stream, const std::string& setting, const DOC::ClcmsProfile& builtIn) {
  const BSE::CMemoryWatch memory;
  BSE::CObjectPtr<BSE::IStream> file;
  // The lock lasts to the end of the if statement. The setting is a reference to a member, so both
  // the test and the opening of the file need it.
  if (BSE::CMonitor monitor(&m_lock); !setting.empty())
    file = new BSE::CFileStream(setting.c_str(), BSE::CFileStream::ForReading);
  const DOC::ClcmsProfile configured(file.Get());
  // Without this, a profile that failed to load for lack of memory would silently be replaced by
  // the built-in one.
  if (memory.HasRunOut()) BSE::ThrowOutOfMemory();
  // A valid profile of the wrong kind, such as CMYK where RGB is wanted, is passed over as well.
  const bool isGood = configured.IsValid() && configured.GetColorSpace() == builtIn.GetColorSpace();
  return (isGood ? configured : builtIn).SaveToStream(stream);
}

bool CLibrary::WriteRGBProfile(BSE::IStream* stream) {
  return WriteProfile(stream, m_rgbProfile, DOC::ClcmsProfile::CreateSRGB());
}

bool CLibrary::WriteCMYKProfile(BSE::IStream* stream) {
  return WriteProfile(stream, m_cmykProfile, DOC::ClcmsProfile::CreateBuiltInCMYK());
}

BSE::CIniFile* CLibrary::GetFontsIni() {
  BSE::CMonitor monitor(&m_lock);
  if (!m_lookedForFontsIni) {
    const BSE::CMemoryWatch memory;
    BSE::CObjectPtr<BSE::IStream> stream = new BSE::CFileStream(FindFontsIni().c_str(), BSE::CFileStream::ForReading);
    if (stream->IsValid()) m_fontsIni = BSE::CIniFile::Load(stream);
    if (memory.HasRunOut()) BSE::ThrowOutOfMemory();
    // Set even if no file was found, so the search is not repeated. When memory runs out the
    // exception comes first, and the next call tries again.
    m_lookedForFontsIni = true;
  }
  return m_fontsIni;
}

}  // namespace PDF

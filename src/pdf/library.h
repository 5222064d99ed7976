// Settings for the whole process: colour profiles, the colour engine and the font configuration.
#pragma once

#include "bse/stream/stream.h"
#include "bse/system/lock.h"
#include "bse/text/ini_file.h"

#include <memory>
#include <string>

namespace DOC {
class CCMS;
class ClcmsProfile;
}  // namespace DOC

namespace PDF {

class CInstalledFontCollection;

class CLibrary {
public:
  // Made when it is first asked for; it ends with the base library, when that is unloaded.
  static CLibrary& GetInstance();

  // Paths of ICC files for device colours; null or empty: the built-in profile. Any thread may set them. Of each text
  // the first 1023 bytes are kept.
  void SetRGBProfile(const char* path);
  void SetCMYKProfile(const char* path);
  void SetCMSEngine(const char* name);  // empty or null: chosen by the engine factory

  // A new engine with the configured profiles; the configured one when no name is given.
  std::unique_ptr<DOC::CCMS> CreateColorManagement(const char* engine, bool blackPointCompensation);

  // Writes the default profile as an ICC file: the configured one if it is good, else the built-in one.
  bool WriteRGBProfile(BSE::IStream* stream);
  bool WriteCMYKProfile(BSE::IStream* stream);

  // The file fonts.ini, looked for once: in PDFFONTDIR, $HOME/.quill-mark/fonts or /etc/opt/quill-mark/fonts. May be
  // null.
  BSE::CIniFile* GetFontsIni();
  CInstalledFontCollection& GetInstalledFontCollection();  // (font/installed)

private:
  CLibrary();
  ~CLibrary();
  bool WriteProfile(BSE::IStream* stream, const std::string& setting, const DOC::ClcmsProfile& builtIn);

  BSE::CCriticalSection m_lock;  // guards all below
  std::string m_rgbProfile, m_cmykProfile, m_engine;
  BSE::CObjectPtr<BSE::CIniFile> m_fontsIni;
  bool m_lookedForFontsIni = false;
};

}  // namespace PDF

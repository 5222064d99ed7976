/*
 * Finds libheif and its HEVC decoder at run time and hands out a table of function pointers. One
 * loader per process goes through three steps under a lock: decoder, container library, symbols. A
 * step that fails traces its reason and ends the attempt; a later call resumes with the libraries
 * that did load. The table is given out only when complete.
 */
#include "image/codec/heif_library.h"

#include <dlfcn.h>
#include <unistd.h>

#include <cstdlib>
#include <mutex>
#include <string>

#include "bse/system/dynamic_library.h"
#include "bse/system/trace.h"

namespace PDF {

namespace {

class CHEIFLoader {
public:
  const SHEIFLibrary* Load() {
    const std::lock_guard lock(m_mutex);
    // The decoder goes first, so that it is in the process before libheif, which uses it. After
    // one success the steps are skipped.
    m_isComplete = m_isComplete || (LoadDecoder() && LoadContainer() && Resolve());
    return m_isComplete ? &m_functions : nullptr;
  }

private:
  // Returns false so that callers can trace and fail in one expression.
  template <class... Args>
  static bool Fail(const char* format, Args... args) {
    BSE::Trace("E", SHEIFLibrary::TraceComponent, format, args...);
    return false;
  }

  // Null also when the process runs with raised privileges.
  static const char* GetSetting() { return secure_getenv("QMRK_LIBHEIF_PATH"); }

  // The paths below are empty for files that don't exist.
  static std::string IfExists(const std::string& path) { return access(path.c_str(), F_OK) == 0 ? path : ""; }

  // For /opt/x/libheif.so.1 and the decoder's name this gives /opt/x/libde265.so.0, if that
  // exists.
  static std::string FindBeside(const std::string& file, const char* name) {
    const size_t slash = file.find_last_of("/\\");
    return IfExists(file.substr(0, slash == std::string::npos ? 0 : slash) + "/" + name);
  }

  static std::string FindBesideUs(const char* name) {
    Dl_info own;
    // The address of a function of our own leads to the file it was loaded from.
    return dladdr(reinterpret_cast<void*>(&FindBesideUs), &own) ? FindBeside(own.dli_fname, name) : "";
  }

  bool LoadDecoder() {
    constexpr const char* Name = "libde265.so.0";
    if (m_decoder && m_decoder->IsValid()) return true;
    std::string path = GetSetting() ? FindBeside(GetSetting(), Name) : "";
    if (path.empty()) path = FindBesideUs(Name);
    if (path.empty()) return Fail("libde265 not found.");
    // The object exists even if loading fails, hence the IsValid checks here and on the next call.
    m_decoder = new BSE::CDynamicLibrary(path.c_str());
    return m_decoder->IsValid() ||
           Fail("Failed to load libde265 from '%s': %S", path.c_str(), m_decoder->GetMessage().GetData());
  }

  bool LoadContainer() {
    if (m_container && m_container->IsValid()) return true;
    std::string path = GetSetting() ? IfExists(GetSetting()) : "";
    if (path.empty()) path = FindBesideUs("libheif.so.1");
    if (path.empty()) return Fail("libheíf not found.");
    m_container = new BSE::CDynamicLibrary(path.c_str());
    if (m_container->IsValid()) return true;
    if (IfExists(path).empty())
      return Fail("Environment variable 'QMRK_LIBHEIF_PATH' is set to '%s' but the file does not exist.", path.c_str());
    return Fail("Failed to load libheif: %S", m_container->GetMessage().GetData());
  }

  template <class Function>
  bool Resolve(Function& function, const char* name) {
    function = reinterpret_cast<Function>(m_container->GetSymbol(name));
    return function || Fail("Failed to load symbol: %s", name);
  }

  bool Resolve() {
// Makes a chain of && that stops at the first missing symbol; the final true closes it.
#define PDF_HEIF_RESOLVE(name) Resolve(m_functions.name, #name)&&
    return PDF_HEIF_FUNCTIONS(PDF_HEIF_RESOLVE) true;
#undef PDF_HEIF_RESOLVE
  }

  std::mutex m_mutex;
  // Held as long as the loader, since the pointers in m_functions lead into them.
  BSE::CObjectPtr<BSE::CDynamicLibrary> m_decoder, m_container;
  SHEIFLibrary m_functions;
  bool m_isComplete = false;
};

}  // namespace

const SHEIFLibrary* SHEIFLibrary::Load() {
  static CHEIFLoader loader;
  return loader.Load();
}

}  // namespace PDF

#include "bse/system/dynamic_library.h"

#include <dlfcn.h>

#include <string>

#include "bse/system/trace.h"

namespace BSE {

CDynamicLibrary::CDynamicLibrary(const char* fileName) {
  Trace("D", "Module", "Loading \"%s\"...", fileName);
  m_handle = dlopen(fileName, RTLD_LAZY);
  if (m_handle) return;
  // The loader does not set errno; its own text ends in the system's where that is the reason.
  const char* reason = dlerror();
  const std::string text = std::string("Error loading \"") + fileName + "\": " + (reason ? reason : "");
  m_message = ToWide(text.c_str());
  Trace("E", "Module", "%s", text.c_str());
}

void* CDynamicLibrary::GetSymbol(const char* name) const { return m_handle ? dlsym(m_handle, name) : nullptr; }

void CDynamicLibrary::Close() {
  if (m_handle) dlclose(std::exchange(m_handle, nullptr));
}

}  // namespace BSE

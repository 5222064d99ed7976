#include "bse/system/lazy_library.h"

#include <dlfcn.h>

#include <cerrno>

#include "bse/error.h"
#include "bse/system/trace.h"

namespace BSE {

CLazyLibrary::CLazyLibrary(const char* fileName, const char* component)
    : m_component(component), m_handle(Require(dlopen(fileName, RTLD_LAZY | RTLD_LOCAL))) {}

void* CLazyLibrary::Find(const char* name) const { return Require(dlsym(m_handle, name)); }

void* CLazyLibrary::Require(void* found) const {
  if (found) return found;
  Trace("E", m_component, "%s", dlerror());
  Throw(new CErrnoError(ELIBACC));
}

}  // namespace BSE

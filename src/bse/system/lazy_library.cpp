/*
 * Opens a shared library and looks up its functions, passing both results through Require, which
 * traces the loader's reason for a null and throws ELIBACC.
 */
#include "bse/system/lazy_library.h"

#include <dlfcn.h>

#include <cerrno>
#include <cstring>

#include "bse/error.h"
#include "bse/memory_watch.h"
#include "bse/system/trace.h"

namespace BSE {

// Require already reads m_component here, so that member must stay declared before m_handle.
CLazyLibrary::CLazyLibrary(const char* fileName, const char* component)
    : m_component(component), m_handle(Require(dlopen(fileName, RTLD_LAZY | RTLD_LOCAL))) {}

void* CLazyLibrary::Find(const char* name) const { return Require(dlsym(m_handle, name)); }

void* CLazyLibrary::Require(void* found) const {
  if (found) return found;
  // dlerror forgets its message once read, so the text is kept for both uses below.
  const char* const reason = dlerror();
  Trace("E", m_component, "%s", reason);
  // The loader says why only in words.
  for (const char* refusal : {"annot allocate memory", "failed to map", "out of memory", "Too many open files"})
    if (reason && strstr(reason, refusal)) CMemoryWatch::NoteRefusal();
  Throw(new CErrnoError(ELIBACC));
}

}  // namespace BSE

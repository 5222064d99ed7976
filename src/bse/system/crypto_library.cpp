#include "bse/system/crypto_library.h"

#include <dlfcn.h>

#include <cerrno>

#include "bse/error.h"
#include "bse/system/trace.h"

namespace BSE {
namespace {

constexpr char FileName[] = "libcrypto.so." OPENSSL_MSTR(OPENSSL_SHLIB_VERSION);

void* Require(void* found) {
  if (found) return found;
  Trace("E", "Crypto", "%s", dlerror());
  Throw(new CErrnoError(ELIBACC));
}

}  // namespace

const CCryptoLibrary& CCryptoLibrary::Get() {
  static const CCryptoLibrary library;
  return library;
}

void* CCryptoLibrary::Load() { return Require(dlopen(FileName, RTLD_LAZY | RTLD_LOCAL)); }

void* CCryptoLibrary::Find(const char* name) const { return Require(dlsym(m_handle, name)); }

}  // namespace BSE

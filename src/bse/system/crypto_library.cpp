/*
 * Builds the versioned file name of libcrypto and keeps one instance, created by the first call of
 * Get.
 */
#include "bse/system/crypto_library.h"

namespace BSE {

CCryptoLibrary::CCryptoLibrary() : CLazyLibrary("libcrypto.so." OPENSSL_MSTR(OPENSSL_SHLIB_VERSION), "Crypto") {}

const CCryptoLibrary& CCryptoLibrary::Get() {
  static const CCryptoLibrary library;
  return library;
}

}  // namespace BSE

// The functions of libcrypto that the digests and the cipher call.
//
// Few documents are encrypted, and binding this library takes as long as painting a page of text, so it is loaded only
// when it is first needed.
#pragma once

#include <openssl/evp.h>

#include "bse/system/lazy_library.h"

namespace BSE {

class CCryptoLibrary : CLazyLibrary {
public:
  // Throws when the library is not installed.
  static const CCryptoLibrary& Get();

  BSE_LAZY_SYMBOL(EVP_MD_CTX_new);
  BSE_LAZY_SYMBOL(EVP_MD_CTX_free);
  BSE_LAZY_SYMBOL(EVP_MD_get_size);
  BSE_LAZY_SYMBOL(EVP_DigestInit_ex);
  BSE_LAZY_SYMBOL(EVP_DigestUpdate);
  BSE_LAZY_SYMBOL(EVP_DigestFinal_ex);
  BSE_LAZY_SYMBOL(EVP_sha224);
  BSE_LAZY_SYMBOL(EVP_sha256);
  BSE_LAZY_SYMBOL(EVP_sha384);
  BSE_LAZY_SYMBOL(EVP_sha512);
  BSE_LAZY_SYMBOL(EVP_CIPHER_CTX_new);
  BSE_LAZY_SYMBOL(EVP_CIPHER_CTX_free);
  BSE_LAZY_SYMBOL(EVP_CIPHER_CTX_set_padding);
  BSE_LAZY_SYMBOL(EVP_CipherInit_ex);
  BSE_LAZY_SYMBOL(EVP_CipherUpdate);
  BSE_LAZY_SYMBOL(EVP_aes_128_cbc);
  BSE_LAZY_SYMBOL(EVP_aes_256_cbc);

private:
  CCryptoLibrary();
};

inline const CCryptoLibrary& Crypto() { return CCryptoLibrary::Get(); }

}  // namespace BSE

// The functions of libcrypto that the digests and the cipher call.
//
// Few documents are encrypted, and binding this library takes as long as painting a page of text, so it is loaded only
// when it is first needed. It then stays for the life of the process.
#pragma once

#include <openssl/evp.h>

namespace BSE {

class CCryptoLibrary {
public:
  // Throws when the library is not installed.
  static const CCryptoLibrary& Get();

private:
  CCryptoLibrary() = default;
  static void* Load();
  void* Find(const char* name) const;

  void* const m_handle = Load();

public:
#define BSE_CRYPTO_FUNCTION(name) decltype(&::name) const name = reinterpret_cast<decltype(&::name)>(Find(#name))
  BSE_CRYPTO_FUNCTION(EVP_MD_CTX_new);
  BSE_CRYPTO_FUNCTION(EVP_MD_CTX_free);
  BSE_CRYPTO_FUNCTION(EVP_MD_get_size);
  BSE_CRYPTO_FUNCTION(EVP_DigestInit_ex);
  BSE_CRYPTO_FUNCTION(EVP_DigestUpdate);
  BSE_CRYPTO_FUNCTION(EVP_DigestFinal_ex);
  BSE_CRYPTO_FUNCTION(EVP_sha224);
  BSE_CRYPTO_FUNCTION(EVP_sha256);
  BSE_CRYPTO_FUNCTION(EVP_sha384);
  BSE_CRYPTO_FUNCTION(EVP_sha512);
  BSE_CRYPTO_FUNCTION(EVP_CIPHER_CTX_new);
  BSE_CRYPTO_FUNCTION(EVP_CIPHER_CTX_free);
  BSE_CRYPTO_FUNCTION(EVP_CIPHER_CTX_set_padding);
  BSE_CRYPTO_FUNCTION(EVP_CipherInit_ex);
  BSE_CRYPTO_FUNCTION(EVP_CipherUpdate);
  BSE_CRYPTO_FUNCTION(EVP_aes_128_cbc);
  BSE_CRYPTO_FUNCTION(EVP_aes_256_cbc);
#undef BSE_CRYPTO_FUNCTION
};

inline const CCryptoLibrary& Crypto() { return CCryptoLibrary::Get(); }

}  // namespace BSE

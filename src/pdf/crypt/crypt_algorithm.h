// The ciphers of PDF encryption: RC4 and AES with 128 and 256 bits in CBC mode.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace PDF {

class CSecurityHandler;

inline constexpr int AESBlockSize = 16;
// Lengths of keys in bytes. RC4 takes any from the first to the second.
inline constexpr int Key40 = 5, Key128 = 16, Key256 = 32;

class CCryptAlgorithm {
public:
  virtual ~CCryptAlgorithm() = default;
  // "V2", "RC4" and no name give RC4, "AESV2" and "AESV3" AES; null for any other method.
  static std::unique_ptr<CCryptAlgorithm> Create(const char* method);

  virtual std::unique_ptr<CCryptAlgorithm> Clone() const = 0;  // without a key
  virtual const char* GetName() const = 0;
  virtual int64_t GetEncryptedLength(int64_t length) const = 0;
  // Set the key for the handler's current object; the result is the length of the initialisation vector and of a block,
  // 0 for a stream cipher.
  virtual int BeginEncrypt(CSecurityHandler& handler) = 0;
  virtual int BeginDecrypt(CSecurityHandler& handler) = 0;
  virtual void SetEncryptKey(const unsigned char* key, int length) = 0;
  virtual void SetDecryptKey(const unsigned char* key, int length) = 0;
  virtual bool Reset() = 0;  // back to the start of the same object
  virtual void GenerateIV(unsigned char* output) = 0;
  virtual void SetIV(const unsigned char* input) = 0;
  // Whole blocks; the result is the number of bytes handled. Input and output may be the same.
  virtual size_t EncryptUpdate(const unsigned char* input, unsigned char* output, size_t length) = 0;
  virtual size_t DecryptUpdate(const unsigned char* input, unsigned char* output, size_t length) = 0;
  // The last block: padded when encrypted, without its padding when decrypted.
  virtual size_t EncryptFinal(const unsigned char* input, unsigned char* output, size_t length) = 0;
  virtual size_t DecryptFinal(const unsigned char* input, unsigned char* output) = 0;
};

}  // namespace PDF

/*
 * Implements RC4 and AES in CBC mode behind one interface, with Create choosing by the method's
 * name. The Begin methods fetch the key of the handler's current object, load it and return the
 * block size, where 0 tells the caller that there is neither an initialisation vector nor a last
 * block. For AES the order is key, vector, updates of whole blocks, then one final call. Each
 * object carries cipher state from one update to the next, so it serves one stream at a time;
 * Clone supplies a fresh one for another.
 */
#include "pdf/crypt/crypt_algorithm.h"

#include <algorithm>
#include <cstring>
#include <utility>

#include "bse/memory.h"
#include "bse/system/crypto_library.h"
#include "bse/system/random.h"
#include "pdf/crypt/security_handler.h"

namespace PDF {

namespace {

// RC4 combines data with a key stream by exclusive or, so encrypting and decrypting are the same
// operation.
class CRC4CryptAlgorithm final : public CCryptAlgorithm {
public:
  std::unique_ptr<CCryptAlgorithm> Clone() const override { return std::make_unique<CRC4CryptAlgorithm>(); }
  const char* GetName() const override { return "V2"; }
  int64_t GetEncryptedLength(int64_t length) const override { return length; }
  int BeginEncrypt(CSecurityHandler& handler) override { return BeginDecrypt(handler); }
  int BeginDecrypt(CSecurityHandler& handler) override {
    unsigned char key[Key256];
    // The flag tells the handler which cipher the key is for: false here, true in the AES class.
    int length = handler.GetObjectKey(false, key);
    SetDecryptKey(key, length);
    return 0;
  }
  void SetEncryptKey(const unsigned char* key, int length) override { SetDecryptKey(key, length); }
  void SetDecryptKey(const unsigned char* key, int length) override {
    // The lower bound keeps the modulo in Reset from dividing by zero, the upper one is the size
    // of m_key.
    m_keyLength = std::clamp(length, 1, Key128);
    memcpy(m_key, key, m_keyLength);
    Reset();
  }
  // Rebuilds the state from the stored key, because DecryptUpdate changes it with each byte and
  // the start cannot be recovered otherwise.
  bool Reset() override {
    for (int i = 0; i < 256; ++i) m_state[i] = static_cast<unsigned char>(i);
    unsigned char j = 0;
    for (int i = 0; i < 256; ++i) {
      j += m_state[i] + m_key[i % m_keyLength];
      std::swap(m_state[i], m_state[j]);
    }
    m_i = m_j = 0;
    return true;
  }
  void GenerateIV(unsigned char* output) override {}
  void SetIV(const unsigned char* input) override {}
  size_t EncryptUpdate(const unsigned char* input, unsigned char* output, size_t length) override {
    return DecryptUpdate(input, output, length);
  }
  // State and both indices carry over, so 10 bytes followed by 6 give the same as 16 at once.
  size_t DecryptUpdate(const unsigned char* input, unsigned char* output, size_t length) override {
    unsigned char i = m_i, j = m_j;
    for (size_t n = 0; n < length; ++n) {
      unsigned char a = m_state[++i];
      j += a;
      unsigned char b = m_state[j];
      m_state[i] = b;
      m_state[j] = a;
      // The sum is taken modulo 256: 200 + 100 selects entry 44.
      output[n] = input[n] ^ m_state[static_cast<unsigned char>(a + b)];
    }
    m_i = i;
    m_j = j;
    return length;
  }
  size_t EncryptFinal(const unsigned char* input, unsigned char* output, size_t length) override { return 0; }
  size_t DecryptFinal(const unsigned char* input, unsigned char* output) override { return 0; }

private:
  unsigned char m_state[256];
  unsigned char m_key[Key128] = {};
  int m_keyLength = 1;
  unsigned char m_i = 0, m_j = 0;
};

// AES with 128 bits, and a key for each object.
class CAESCryptAlgorithm : public CCryptAlgorithm {
public:
  explicit CAESCryptAlgorithm(int keyLength = Key128)
      : m_keyLength(keyLength), m_context(BSE::Crypto().EVP_CIPHER_CTX_new()) {
    if (!m_context) BSE::ThrowOutOfMemory();
  }
  // The context is owned through a plain pointer. Copying the object would free it twice, which is
  // why Clone constructs a new one.
  ~CAESCryptAlgorithm() override { BSE::Crypto().EVP_CIPHER_CTX_free(m_context); }

  std::unique_ptr<CCryptAlgorithm> Clone() const override { return std::make_unique<CAESCryptAlgorithm>(); }
  const char* GetName() const override { return "AESV2"; }
  // One block for the vector, plus the data with 1 to 16 bytes of padding: 20 bytes give 16 + 32 =
  // 48, and so do 16 bytes, which need a whole block of padding.
  int64_t GetEncryptedLength(int64_t length) const override { return (length / AESBlockSize + 2) * AESBlockSize; }
  int BeginEncrypt(CSecurityHandler& handler) override { return Begin(handler, true); }
  int BeginDecrypt(CSecurityHandler& handler) override { return Begin(handler, false); }
  void SetEncryptKey(const unsigned char* key, int length) override { SetKey(key, length, true); }
  void SetDecryptKey(const unsigned char* key, int length) override { SetKey(key, length, false); }
  bool Reset() override { return true; }  // the initialisation vector starts anew
  // Also starts the cipher with the new vector; the caller has to store the output ahead of the
  // data.
  void GenerateIV(unsigned char* output) override {
    BSE::GetRandomBytes(output, AESBlockSize);
    SetIV(output);
  }
  void SetIV(const unsigned char* input) override {
    // The null arguments and -1 keep cipher, key and direction, so only the vector changes and
    // chaining starts again.
    m_isReady = m_isReady && BSE::Crypto().EVP_CipherInit_ex(m_context, nullptr, nullptr, nullptr, input, -1) == 1;
  }
  size_t EncryptUpdate(const unsigned char* input, unsigned char* output, size_t length) override {
    return Update(input, output, length);
  }
  size_t DecryptUpdate(const unsigned char* input, unsigned char* output, size_t length) override {
    return Update(input, output, length);
  }
  // The length must be below a block. With 5 bytes the other 11 each hold the value 11; with none
  // the whole block holds 16.
  size_t EncryptFinal(const unsigned char* input, unsigned char* output, size_t length) override {
    unsigned char block[AESBlockSize];
    memset(block, static_cast<int>(AESBlockSize - length), AESBlockSize);
    if (length) memcpy(block, input, length);
    return Update(block, output, AESBlockSize);
  }
  // The last byte tells how much to drop: 16 leaves nothing, 3 leaves 13 bytes. A value above 16
  // cannot be padding, so the block is kept whole. The output needs room for a full block in any
  // case.
  size_t DecryptFinal(const unsigned char* input, unsigned char* output) override {
    size_t length = Update(input, output, AESBlockSize);
    unsigned char padding = length ? output[AESBlockSize - 1] : 0;
    return padding <= AESBlockSize ? length - padding : length;
  }

private:
  int Begin(CSecurityHandler& handler, bool encrypt) {
    unsigned char key[Key256];
    // GetObjectKey fills the buffer while the arguments are evaluated, so the key is there before
    // SetKey runs.
    SetKey(key, handler.GetObjectKey(true, key), encrypt);
    return AESBlockSize;
  }
  void SetKey(const unsigned char* key, int length, bool encrypt) {
    unsigned char padded[Key256] = {};
    static constexpr unsigned char NoIV[AESBlockSize] = {};
    // The cipher reads its full key length whatever was given, so a shorter key is filled up with
    // zeros and a longer one cut.
    memcpy(padded, key, std::min(length, m_keyLength));
    // Naming the cipher means a search for it, so that is done once.
    const EVP_CIPHER* cipher = m_isReady               ? nullptr
                               : m_keyLength == Key128 ? BSE::Crypto().EVP_aes_128_cbc()
                                                       : BSE::Crypto().EVP_aes_256_cbc();
    m_isReady = BSE::Crypto().EVP_CipherInit_ex(m_context, cipher, nullptr, padded, NoIV, encrypt) == 1;
    if (!m_isReady) BSE::ThrowOutOfMemory();
    // This also makes the library hand out the last block at once when decrypting instead of
    // holding it back, which DecryptFinal relies on.
    BSE::Crypto().EVP_CIPHER_CTX_set_padding(m_context, 0);  // what stands for padding in files is not always right
  }
  size_t Update(const unsigned char* input, unsigned char* output, size_t length) {
    // An incomplete block at the end is not handled: of 40 bytes 32 are, and the result says so.
    length -= length % AESBlockSize;
    size_t done = 0;
    while (m_isReady && done < length) {
      // The library counts in int, so large input goes in parts of 2^30 bytes, a multiple of the
      // block size.
      int written = 0, part = static_cast<int>(std::min<size_t>(length - done, 1 << 30));
      if (BSE::Crypto().EVP_CipherUpdate(m_context, output + done, &written, input + done, part) != 1 || written <= 0)
        break;
      done += written;
    }
    return done;
  }

  int m_keyLength;
  bool m_isReady = false;
  EVP_CIPHER_CTX* m_context;
};

// With 256 bits, and the file's key for all objects.
class CAESV3CryptAlgorithm final : public CAESCryptAlgorithm {
public:
  CAESV3CryptAlgorithm() : CAESCryptAlgorithm(Key256) {}

  // Needed besides the constructor, as the inherited Clone would give a cipher with 128 bits.
  std::unique_ptr<CCryptAlgorithm> Clone() const override { return std::make_unique<CAESV3CryptAlgorithm>(); }
  const char* GetName() const override { return "AESV3"; }
};

}  // namespace

std::unique_ptr<CCryptAlgorithm> CCryptAlgorithm::Create(const char* method) {
  if (!method || !*method || strcmp(method, "V2") == 0 || strcmp(method, "RC4") == 0)
    return std::make_unique<CRC4CryptAlgorithm>();
  if (strcmp(method, "AESV2") == 0) return std::make_unique<CAESCryptAlgorithm>();
  if (strcmp(method, "AESV3") == 0) return std::make_unique<CAESV3CryptAlgorithm>();
  return nullptr;
}

}  // namespace PDF

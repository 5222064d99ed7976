/*
 * Computes message digests, keyed SHA-1 and the SHA-1 of a file. The helpers of the base class
 * feed memory or a stream through the virtual Init, Update and Final. MD5 and SHA-1 share the code
 * that cuts a message into 64-byte blocks and pads it, and differ in the compression step and byte
 * order; the SHA-2 classes pass their calls on to libcrypto. Final uses up the state, so Init must
 * come before the next message, while a new object is ready at once.
 */
#include "bse/system/hash.h"

#include <algorithm>
#include <bit>
#include <cstdio>
#include <cstring>
#include <memory>

#include "bse/memory.h"
#include "bse/stream/stream.h"
#include "bse/system/crypto_library.h"

namespace BSE {

bool CHashFunction::Compute(const void* data, uint64_t count, unsigned char* digest) {
  if (!data) return false;
  Init();
  Update(data, count);
  Final(digest);
  return true;
}

// Adds to the message in progress and calls neither Init nor Final. A stream that ends before the
// limit still gives true.
bool CHashFunction::UpdateFromStream(IBasicStream<unsigned char>* stream, int64_t limit) {
  if (IsNull(stream) || !stream->IsValid()) return false;
  const size_t size = std::max<size_t>(stream->GetBufferSize(), 4096);
  std::unique_ptr<unsigned char[]> buffer(new unsigned char[size]);
  // A negative limit becomes a count that no stream reaches. With a limit of 5000 and a buffer of
  // 4096, the reads ask for at most 4096 bytes and then for what is left.
  uint64_t left = limit < 0 ? UINT64_MAX : uint64_t(limit);
  while (left) {
    uint64_t read = stream->Read(buffer.get(), std::min<uint64_t>(size, left));
    if (!read) break;
    Update(buffer.get(), read);
    left -= read;
  }
  return true;
}

bool CHashFunction::ComputeFromStream(IBasicStream<unsigned char>* stream, unsigned char* digest) {
  // A stream that cannot go back to its start is refused before the state or the digest is
  // touched.
  if (IsNull(stream) || !stream->Rewind()) return false;
  Init();
  if (!UpdateFromStream(stream, -1)) return false;
  Final(digest);
  return true;
}

namespace {

// Copying instead of casting the pointer allows blocks at any address, as Update passes the
// caller's data directly.
uint32_t LoadWord(const unsigned char* p, bool bigEndian) {
  uint32_t value;
  memcpy(&value, p, 4);
  return bigEndian ? __builtin_bswap32(value) : value;
}

void StoreWord(unsigned char* p, uint32_t value, bool bigEndian) {
  if (bigEndian) value = __builtin_bswap32(value);
  memcpy(p, &value, 4);
}

}  // namespace

template <class Algorithm>
void CBlockHash<Algorithm>::Init() {
  // MD5 starts from the first four words and SHA-1 from all five; the size of m_state decides how
  // many are copied.
  constexpr uint32_t Start[] = {0x67452301, 0xEFCDAB89, 0x98BADCFE, 0x10325476, 0xC3D2E1F0};
  memcpy(m_state, Start, sizeof m_state);
  m_total = 0;
}

template <class Algorithm>
void CBlockHash<Algorithm>::Update(const void* data, uint64_t count) {
  if (count == 0) return;  // the data may be null then
  auto bytes = static_cast<const unsigned char*>(data);
  // m_total also tells how full m_block is, so no separate fill count is kept. It must be read
  // before the new bytes are added.
  size_t buffered = m_total % 64;
  m_total += count;
  if (buffered) {
    size_t taken = std::min<uint64_t>(64 - buffered, count);
    memcpy(m_block + buffered, bytes, taken);
    // The block is still not full, so it waits for more data or for the padding.
    if (buffered + taken < 64) return;
    Algorithm::Compress(m_state, m_block);
    bytes += taken;
    count -= taken;
  }
  // Whole blocks are compressed where they lie, and just the tail is copied to m_block.
  for (; count >= 64; bytes += 64, count -= 64) Algorithm::Compress(m_state, bytes);
  if (count) memcpy(m_block, bytes, count);
}

template <class Algorithm>
void CBlockHash<Algorithm>::Final(unsigned char* digest) {
  // Taken before the padding goes through Update, which would count it as part of the message.
  const uint64_t bits = m_total * 8;
  unsigned char padding[72] = {0x80};
  // Counts the 0x80 byte too, and leaves 8 bytes for the length at the end of a block. After 55
  // bytes it is 1, and 55 + 1 + 8 = 64; after 56 the length no longer fits, so it is 64 and a
  // second block is filled: 56 + 64 + 8 = 128.
  size_t zeros = (m_total % 64 < 56 ? 56 : 120) - m_total % 64;
  uint32_t high = uint32_t(bits >> 32), low = uint32_t(bits);
  // The 64-bit length is stored as two words: SHA-1 puts the high one first, MD5 the low one.
  StoreWord(padding + zeros, Algorithm::BigEndian ? high : low, Algorithm::BigEndian);
  StoreWord(padding + zeros + 4, Algorithm::BigEndian ? low : high, Algorithm::BigEndian);
  Update(padding, zeros + 8);
  for (int i = 0; digest && i < Algorithm::DigestSize / 4; ++i)
    StoreWord(digest + i * 4, m_state[i], Algorithm::BigEndian);
}

template class CBlockHash<SMD5>;
template class CBlockHash<SSHA1>;

// Adds one block to the state in four rounds of 16 steps. Each round has its own mixing function,
// its own order of words and its own row of rotations.
void SMD5::Compress(uint32_t* state, const unsigned char* block) {
  static constexpr uint32_t Sines[64] = {
      0xd76aa478, 0xe8c7b756, 0x242070db, 0xc1bdceee, 0xf57c0faf, 0x4787c62a, 0xa8304613, 0xfd469501,
      0x698098d8, 0x8b44f7af, 0xffff5bb1, 0x895cd7be, 0x6b901122, 0xfd987193, 0xa679438e, 0x49b40821,
      0xf61e2562, 0xc040b340, 0x265e5a51, 0xe9b6c7aa, 0xd62f105d, 0x02441453, 0xd8a1e681, 0xe7d3fbc8,
      0x21e1cde6, 0xc33707d6, 0xf4d50d87, 0x455a14ed, 0xa9e3e905, 0xfcefa3f8, 0x676f02d9, 0x8d2a4c8a,
      0xfffa3942, 0x8771f681, 0x6d9d6122, 0xfde5380c, 0xa4beea44, 0x4bdecfa9, 0xf6bb4b60, 0xbebfbc70,
      0x289b7ec6, 0xeaa127fa, 0xd4ef3085, 0x04881d05, 0xd9d4d039, 0xe6db99e5, 0x1fa27cf8, 0xc4ac5665,
      0xf4292244, 0x432aff97, 0xab9423a7, 0xfc93a039, 0x655b59c3, 0x8f0ccc92, 0xffeff47d, 0x85845dd1,
      0x6fa87e4f, 0xfe2ce6e0, 0xa3014314, 0x4e0811a1, 0xf7537e82, 0xbd3af235, 0x2ad7d2bb, 0xeb86d391};
  static constexpr unsigned char Turns[4][4] = {{7, 12, 17, 22}, {5, 9, 14, 20}, {4, 11, 16, 23}, {6, 10, 15, 21}};
  uint32_t a = state[0], b = state[1], c = state[2], d = state[3];

#pragma GCC unroll 64
  for (int i = 0; i < 64; ++i) {
    uint32_t mixed;
    int word;
    switch (i / 16) {
      case 0:
        mixed = (b & c) | (~b & d), word = i;
        break;
      case 1:
        // The index is reduced modulo 16 when the word is loaded: step 16 gives 81 and so word 1,
        // step 17 gives word 6.
        mixed = (d & b) | (~d & c), word = 5 * i + 1;
        break;
      case 2:
        mixed = b ^ c ^ d, word = 3 * i + 5;
        break;
      default:
        mixed = c ^ (b | ~d), word = 7 * i;
        break;
    }
    // Must be computed before the variables move on, as it needs the old a. Sums wrap at 32 bits,
    // as the algorithm requires.
    uint32_t sum = a + mixed + Sines[i] + LoadWord(block + word % 16 * 4, false);
    a = d;
    d = c;
    c = b;
    b += std::rotl(sum, Turns[i / 16][i % 4]);
  }
  state[0] += a;
  state[1] += b;
  state[2] += c;
  state[3] += d;
}

// The 16 words of the block are expanded to 80, one for each step. Unlike in MD5, they are read
// with the high byte first.
void SSHA1::Compress(uint32_t* state, const unsigned char* block) {
  uint32_t w[80];
  for (int i = 0; i < 16; ++i) w[i] = LoadWord(block + i * 4, true);
  for (int i = 16; i < 80; ++i) w[i] = std::rotl(w[i - 3] ^ w[i - 8] ^ w[i - 14] ^ w[i - 16], 1);
  uint32_t a = state[0], b = state[1], c = state[2], d = state[3], e = state[4];

#pragma GCC unroll 80
  for (int i = 0; i < 80; ++i) {
    uint32_t mixed = i < 20   ? ((b & c) | (~b & d)) + 0x5A827999
                     : i < 40 ? (b ^ c ^ d) + 0x6ED9EBA1
                     : i < 60 ? ((b & c) | (b & d) | (c & d)) + 0x8F1BBCDC
                              : (b ^ c ^ d) + 0xCA62C1D6;
    uint32_t next = std::rotl(a, 5) + mixed + e + w[i];
    e = d;
    d = c;
    c = std::rotl(b, 30);
    b = a;
    a = next;
  }
  state[0] += a;
  state[1] += b;
  state[2] += c;
  state[3] += d;
  state[4] += e;
}

CHashSHA2::CHashSHA2(const evp_md_st* algorithm) : m_algorithm(algorithm), m_context(Crypto().EVP_MD_CTX_new()) {
  if (!m_context) ThrowOutOfMemory();
  // Named with its class because virtual calls do not reach derived classes during construction.
  CHashSHA2::Init();
}
CHashSHA2::~CHashSHA2() { Crypto().EVP_MD_CTX_free(m_context); }
int CHashSHA2::GetDigestSize() const { return Crypto().EVP_MD_get_size(m_algorithm); }
void CHashSHA2::Init() {
  if (Crypto().EVP_DigestInit_ex(m_context, m_algorithm, nullptr) != 1) ThrowOutOfMemory();
}
void CHashSHA2::Update(const void* data, uint64_t count) { Crypto().EVP_DigestUpdate(m_context, data, count); }
void CHashSHA2::Final(unsigned char* digest) {
  // libcrypto needs somewhere to write even when the caller does not want the digest.
  unsigned char unused[EVP_MAX_MD_SIZE];
  // On failure the digest is filled with zeros, so the caller never reads uninitialised bytes.
  if (Crypto().EVP_DigestFinal_ex(m_context, digest ? digest : unused, nullptr) != 1 && digest)
    memset(digest, 0, GetDigestSize());
}

// Constructing any of these loads libcrypto, and throws where it is not installed.
CHashSHA224::CHashSHA224() : CHashSHA2(Crypto().EVP_sha224()) {}
CHashSHA256::CHashSHA256() : CHashSHA2(Crypto().EVP_sha256()) {}
CHashSHA384::CHashSHA384() : CHashSHA2(Crypto().EVP_sha384()) {}
CHashSHA512::CHashSHA512() : CHashSHA2(Crypto().EVP_sha512()) {}

int Sha1File(const char* path, unsigned char* digest) {
  std::unique_ptr<FILE, int (*)(FILE*)> file(fopen(path, "rbe"), &fclose);
  if (!file) return 1;
  CHashSHA1 hash;
  unsigned char buffer[4096];
  while (size_t read = fread(buffer, 1, sizeof buffer, file.get())) hash.Update(buffer, read);
  // fread answers 0 for an error as well as at the end. A directory, for example, can be opened on
  // Linux but not read.
  if (ferror(file.get())) return 1;
  hash.Final(digest);
  return 0;
}

void Sha1(const void* data, size_t length, unsigned char* digest) {
  CHashSHA1 hash;
  hash.Update(data, length);
  hash.Final(digest);
}

// Hashes the padded key and the data, then the key padded differently and that first digest. The
// caller's digest also holds the intermediate result, so it cannot be null.
void HmacSha1(const void* key, size_t keyLength, const void* data, size_t length, unsigned char* digest) {
  constexpr unsigned char InnerPad = 0x36, OuterPad = 0x5C;
  unsigned char pad[64] = {};
  // A key longer than a block is replaced by its 20-byte hash. Shorter ones, and that hash, are
  // filled up with the zeros already in pad.
  if (keyLength > sizeof pad)
    Sha1(key, keyLength, pad);
  else if (keyLength)
    memcpy(pad, key, keyLength);
  CHashSHA1 hash;
  for (unsigned char& byte : pad) byte ^= InnerPad;
  hash.Update(pad, sizeof pad);
  hash.Update(data, length);
  hash.Final(digest);
  // Undoes the first pad and applies the second in one step: each byte is changed by 0x36 ^ 0x5C =
  // 0x6A, with no second copy of the key.
  for (unsigned char& byte : pad) byte ^= InnerPad ^ OuterPad;
  hash.Init();
  hash.Update(pad, sizeof pad);
  hash.Update(digest, SSHA1::DigestSize);
  hash.Final(digest);
  // pad still reveals the key. A plain memset could be optimised away, since the array is not read
  // again.
  explicit_bzero(pad, sizeof pad);
}

}  // namespace BSE

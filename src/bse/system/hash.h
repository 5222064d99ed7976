// Message digests behind one interface: Init, any number of Update, Final.
#pragma once

#include <cstddef>
#include <cstdint>

struct evp_md_ctx_st;
struct evp_md_st;

namespace BSE {

template <class T>
class IBasicStream;

class CHashFunction {
public:
  virtual ~CHashFunction() = default;

  virtual int GetDigestSize() const = 0;  // bytes
  virtual void Init() = 0;
  virtual void Update(const void* data, uint64_t count) = 0;
  virtual void Final(unsigned char* digest) = 0;  // null: completes the message only

  // A whole message at once. False, and no digest, for null data.
  bool Compute(const void* data, uint64_t count, unsigned char* digest);
  // At most `limit` bytes from where the stream stands; -1 for all.
  bool UpdateFromStream(IBasicStream<unsigned char>* stream, int64_t limit);
  // The whole stream from its start.
  bool ComputeFromStream(IBasicStream<unsigned char>* stream, unsigned char* digest);
};

// MD5 and SHA-1 are computed here, so that they work where the system's policy forbids them to others.
template <class Algorithm>
class CBlockHash : public CHashFunction {
public:
  CBlockHash() { CBlockHash::Init(); }
  int GetDigestSize() const override { return Algorithm::DigestSize; }
  void Init() override;
  void Update(const void* data, uint64_t count) override;
  void Final(unsigned char* digest) override;

private:
  uint32_t m_state[Algorithm::DigestSize / 4];
  uint64_t m_total;
  unsigned char m_block[64];
};

struct SMD5 {
  static constexpr int DigestSize = 16;
  static constexpr bool BigEndian = false;
  static void Compress(uint32_t* state, const unsigned char* block);
};
struct SSHA1 {
  static constexpr int DigestSize = 20;
  static constexpr bool BigEndian = true;
  static void Compress(uint32_t* state, const unsigned char* block);
};
using CHashMD5 = CBlockHash<SMD5>;
using CHashSHA1 = CBlockHash<SSHA1>;

// The SHA-2 family, computed by libcrypto.
class CHashSHA2 : public CHashFunction {
public:
  ~CHashSHA2() override;
  CHashSHA2(const CHashSHA2&) = delete;
  CHashSHA2& operator=(const CHashSHA2&) = delete;
  int GetDigestSize() const override;
  void Init() override;
  void Update(const void* data, uint64_t count) override;
  void Final(unsigned char* digest) override;

protected:
  explicit CHashSHA2(const evp_md_st* algorithm);

private:
  const evp_md_st* m_algorithm;
  evp_md_ctx_st* m_context;
};
struct CHashSHA224 : CHashSHA2 {
  CHashSHA224();
};
struct CHashSHA256 : CHashSHA2 {
  CHashSHA256();
};
struct CHashSHA384 : CHashSHA2 {
  CHashSHA384();
};
struct CHashSHA512 : CHashSHA2 {
  CHashSHA512();
};

// 20 bytes each. Sha1File answers 0, or 1 when the file cannot be read.
int Sha1File(const char* path, unsigned char* digest);
void Sha1(const void* data, size_t length, unsigned char* digest);
void HmacSha1(const void* key, size_t keyLength, const void* data, size_t length, unsigned char* digest);

}  // namespace BSE

// Streams that decrypt what is read through them and encrypt what is written.
#pragma once

#include <memory>
#include <vector>

#include "bse/stream/filter.h"
#include "pdf/crypt/crypt_algorithm.h"

namespace PDF {

class CSecurityHandler;

// Lies directly on the stored data of a stream; GetStream gives that data as it is.
class CDecryptFilter final : public BSE::CDecodeFilter {
public:
  // Takes the key of the handler's current object.
  CDecryptFilter(BSE::IStream* source, const CCryptAlgorithm& algorithm, CSecurityHandler& handler);

  int64_t GetLength() override { return m_blockSize ? -1 : m_stream->GetLength(); }
  bool Rewind() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  static constexpr size_t ChunkSize = 65536;
  bool Start();
  bool Refill();

  std::unique_ptr<CCryptAlgorithm> m_algorithm;
  int m_blockSize;
  // Decrypted up to m_end. The block behind that waits: only the end of the data tells whether it has padding.
  std::vector<unsigned char> m_buffer;
  size_t m_begin = 0, m_end = 0;
  bool m_isStarted = false, m_isLast = false;
};

class CEncryptFilter final : public BSE::CEncodeFilter {
public:
  CEncryptFilter(BSE::IStream* target, const CCryptAlgorithm& algorithm, CSecurityHandler& handler);
  ~CEncryptFilter() override;

  size_t Write(const unsigned char* buffer, size_t count) override;

protected:
  bool OnFinish() override;  // the last block with its padding

private:
  static constexpr size_t ChunkSize = 8192;
  bool Start();
  // Both return how many bytes they have taken, 0 on failure.
  size_t AddToRest(const unsigned char* data, size_t count);
  size_t WriteBlocks(const unsigned char* data, size_t count);

  std::unique_ptr<CCryptAlgorithm> m_algorithm;
  int m_blockSize;
  unsigned char m_rest[AESBlockSize];  // too little for a block so far
  size_t m_restLength = 0;
  bool m_isStarted = false;
};

}  // namespace PDF

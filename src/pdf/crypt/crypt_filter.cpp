#include "pdf/crypt/crypt_filter.h"

#include <algorithm>
#include <cstring>

#include "pdf/crypt/security_handler.h"

namespace PDF {

// Reading.

CDecryptFilter::CDecryptFilter(BSE::IStream* source, const CCryptAlgorithm& algorithm, CSecurityHandler& handler)
    : CDecodeFilter(source, nullptr),
      m_algorithm(algorithm.Clone()),
      m_nBlockSize(m_algorithm->BeginDecrypt(handler)) {}

bool CDecryptFilter::Rewind() {
  m_algorithm->Reset();
  m_nHeld = m_nBegin = m_nEnd = 0;
  m_bStarted = m_bLast = false;
  return CDecodeFilter::Rewind();
}

bool CDecryptFilter::Refill() {
  if (m_bLast) return false;
  if (!m_encrypted) {
    m_encrypted.reset(new unsigned char[ChunkSize + 16]);
    m_plain.reset(new unsigned char[ChunkSize + 16]);
  }
  if (!m_bStarted) {
    m_bStarted = true;
    unsigned char iv[16];
    if (m_stream->ReadBlock(iv, 16) != 16) {
      m_bLast = true;
      return false;
    }
    m_algorithm->SetIV(iv);
  }
  size_t read = m_stream->ReadBlock(m_encrypted.get() + m_nHeld, ChunkSize);
  size_t size = m_nHeld + read;
  m_bLast = read < ChunkSize;
  m_nBegin = m_nEnd = m_nHeld = 0;
  if (size < 16) return false;
  size_t last = (size & ~size_t(15)) - 16;
  m_nEnd = m_algorithm->DecryptUpdate(m_encrypted.get(), m_plain.get(), last);
  if (m_bLast) {
    m_nEnd += m_algorithm->DecryptFinal(m_encrypted.get() + last, m_plain.get() + m_nEnd);
  } else {
    memcpy(m_encrypted.get(), m_encrypted.get() + last, 16);
    m_nHeld = 16;
  }
  return m_nEnd > 0;
}

size_t CDecryptFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || count == 0 || !IsValid()) return 0;
  size_t done = 0;
  if (m_nBlockSize == 0) {
    done = m_stream->Read(buffer, count);
    m_algorithm->DecryptUpdate(buffer, buffer, done);
  } else {
    while (done < count && (m_nBegin < m_nEnd || Refill())) {
      size_t part = std::min(count - done, m_nEnd - m_nBegin);
      memcpy(buffer + done, m_plain.get() + m_nBegin, part);
      m_nBegin += part;
      done += part;
    }
  }
  if (done == 0) m_endOfData = true;
  m_position += done;
  return done;
}

// Writing.

CEncryptFilter::CEncryptFilter(BSE::IStream* target, const CCryptAlgorithm& algorithm, CSecurityHandler& handler)
    : CEncodeFilter(target, nullptr),
      m_algorithm(algorithm.Clone()),
      m_nBlockSize(m_algorithm->BeginEncrypt(handler)) {}

CEncryptFilter::~CEncryptFilter() { Finish(); }

bool CEncryptFilter::Start() {
  if (m_bStarted || m_nBlockSize == 0) return true;
  m_bStarted = true;
  unsigned char iv[16];
  m_algorithm->GenerateIV(iv);
  return m_stream->WriteAll(iv, 16);
}

size_t CEncryptFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || count == 0 || !IsValid() || !Start()) return 0;
  unsigned char chunk[ChunkSize];
  size_t done = 0;
  while (done < count) {
    if (m_nBlockSize && (m_nRest > 0 || count - done < 16)) {
      size_t part = std::min(16 - m_nRest, count - done);
      memcpy(m_rest + m_nRest, buffer + done, part);
      m_nRest += part;
      done += part;
      if (m_nRest < 16) break;
      m_nRest = 0;
      if (m_algorithm->EncryptUpdate(m_rest, chunk, 16) != 16 || !m_stream->WriteAll(chunk, 16)) break;
      continue;
    }
    size_t part = m_algorithm->EncryptUpdate(buffer + done, chunk, std::min(count - done, ChunkSize));
    if (part == 0 || !m_stream->WriteAll(chunk, part)) break;
    done += part;
  }
  m_position += done;
  return done;
}

bool CEncryptFilter::OnFinish() {
  if (m_nBlockSize == 0) return true;
  unsigned char block[16];
  return IsValid() && Start() && m_algorithm->EncryptFinal(m_rest, block, m_nRest) == 16 &&
         m_stream->WriteAll(block, 16);
}

}  // namespace PDF

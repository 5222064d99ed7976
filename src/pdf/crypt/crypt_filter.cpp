/*
 * Runs stream data through a cipher, decrypting on reading and encrypting on writing. Both filters
 * clone the algorithm and set its key on construction, so the handler has to be at the right
 * object by then. The block size they get back picks the path: with 0 the data passes through byte
 * for byte, otherwise a vector leads and a padded block ends it. The reader therefore holds back
 * one block until it knows whether more follows, and the writer keeps an incomplete block until it
 * is finished.
 */
#include "pdf/crypt/crypt_filter.h"

#include <algorithm>
#include <cstring>

#include "bse/shield.h"
#include "pdf/crypt/security_handler.h"

namespace PDF {

// Reading.

CDecryptFilter::CDecryptFilter(BSE::IStream* source, const CCryptAlgorithm& algorithm, CSecurityHandler& handler)
    : CDecodeFilter(source, nullptr), m_algorithm(algorithm.Clone()), m_blockSize(m_algorithm->BeginDecrypt(handler)) {}

bool CDecryptFilter::Rewind() {
  m_algorithm->Reset();
  m_begin = m_end = 0;
  // Clearing m_isStarted makes the next Refill read the vector again, as the source starts over
  // too.
  m_isStarted = m_isLast = false;
  return CDecodeFilter::Rewind();
}

// The data begins with the initialisation vector.
bool CDecryptFilter::Start() {
  m_isStarted = true;
  int64_t length = m_stream->GetLength();
  // For a length of 100 the chunk is 112, more than what follows the vector, so the first read
  // already comes up short and shows the end.
  size_t chunk = length < 0 ? ChunkSize : std::min<size_t>(ChunkSize, (length / AESBlockSize + 1) * AESBlockSize);
  m_buffer.resize(AESBlockSize + chunk);
  unsigned char iv[AESBlockSize];
  m_isLast = m_stream->ReadBlock(iv, AESBlockSize) != AESBlockSize;
  if (!m_isLast) m_algorithm->SetIV(iv);
  return !m_isLast;
}

bool CDecryptFilter::Refill() {
  if (m_isLast || (!m_isStarted && !Start())) return false;
  unsigned char* data = m_buffer.data();
  // After an earlier fill the block at m_end is still encrypted; it moves to the front and new
  // data goes behind it. A full buffer of 65552 bytes yields 65536 and holds 16.
  size_t held = m_end > 0 ? AESBlockSize : 0, wanted = m_buffer.size() - held;
  memmove(data, data + m_end, held);
  size_t read = m_stream->ReadBlock(data + held, wanted), blocks = (held + read) / AESBlockSize;
  // If the source ends just where the buffer does, the next call reads nothing and treats the held
  // block as the last.
  m_isLast = read < wanted;
  m_begin = m_end = 0;
  if (blocks == 0) return false;
  size_t last = (blocks - 1) * AESBlockSize;
  m_end = m_algorithm->DecryptUpdate(data, data, last);
  if (m_isLast) m_end += m_algorithm->DecryptFinal(data + last, data + last);
  return m_end > 0;
}

size_t CDecryptFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || count == 0 || !IsValid()) return 0;
  size_t done = 0;
  if (m_blockSize == 0) {
    done = m_stream->Read(buffer, count);
    m_algorithm->DecryptUpdate(buffer, buffer, done);
  } else {
    while (done < count && (m_begin < m_end || Refill())) {
      size_t part = std::min(count - done, m_end - m_begin);
      memcpy(buffer + done, m_buffer.data() + m_begin, part);
      m_begin += part;
      done += part;
    }
  }
  if (done == 0) m_endOfData = true;
  m_position += done;
  return done;
}

// Writing.

CEncryptFilter::CEncryptFilter(BSE::IStream* target, const CCryptAlgorithm& algorithm, CSecurityHandler& handler)
    : CEncodeFilter(target, nullptr), m_algorithm(algorithm.Clone()), m_blockSize(m_algorithm->BeginEncrypt(handler)) {}

CEncryptFilter::~CEncryptFilter() {
  // Has to happen in this destructor: a virtual call from that of the base would no longer reach
  // OnFinish here.
  BSE::Shield([this] { (void)Finish(); });
}

bool CEncryptFilter::Start() {
  if (m_isStarted || m_blockSize == 0) return true;
  m_isStarted = true;
  unsigned char iv[AESBlockSize];
  m_algorithm->GenerateIV(iv);
  return m_stream->WriteAll(iv, AESBlockSize);
}

// Encrypts into a buffer of its own, leaving the caller's data unchanged. With AES it may take
// less than offered: of 40 bytes 32, and Write then keeps the other 8 in m_rest.
size_t CEncryptFilter::WriteBlocks(const unsigned char* data, size_t count) {
  unsigned char chunk[ChunkSize];
  const size_t done = m_algorithm->EncryptUpdate(data, chunk, std::min(count, ChunkSize));
  return m_stream->WriteAll(chunk, done) ? done : 0;
}

size_t CEncryptFilter::AddToRest(const unsigned char* data, size_t count) {
  const size_t part = std::min(AESBlockSize - m_restLength, count);
  memcpy(m_rest + m_restLength, data, part);
  // A full block wraps the length to 0, which is the sign to write it. With 10 bytes held and 20
  // offered, 6 are taken and the block goes out.
  m_restLength = (m_restLength + part) % AESBlockSize;
  return m_restLength > 0 || WriteBlocks(m_rest, AESBlockSize) ? part : 0;
}

size_t CEncryptFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || count == 0 || !IsValid() || !Start()) return 0;
  size_t done = 0;
  while (done < count) {
    const bool isPartial = m_blockSize && (m_restLength > 0 || count - done < AESBlockSize);
    const size_t part = isPartial ? AddToRest(buffer + done, count - done) : WriteBlocks(buffer + done, count - done);
    if (part == 0) break;
    done += part;
  }
  m_position += done;
  return done;
}

bool CEncryptFilter::OnFinish() {
  if (m_blockSize == 0) return true;
  unsigned char block[AESBlockSize];
  // Start matters when nothing was written: empty data still becomes a vector and a block of
  // padding, 32 bytes as GetEncryptedLength foretells.
  return IsValid() && Start() && m_algorithm->EncryptFinal(m_rest, block, m_restLength) == AESBlockSize &&
         m_stream->WriteAll(block, AESBlockSize);
}

}  // namespace PDF

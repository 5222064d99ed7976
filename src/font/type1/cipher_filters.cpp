/*
 * Runs stream data through the cipher, in place in the caller's buffer or the stream's own. The
 * key depends on the bytes before, so they have to pass in order, and a fresh start needs a fresh
 * key. Pending output is encrypted just before it is flushed.
 */
#include "font/type1/cipher_filters.h"

#include <algorithm>

namespace PFB {

CPFBDecryptFilter::CPFBDecryptFilter(BSE::IStream* source, uint16_t key, int lead)
    : CDecodeFilter(source, nullptr), m_key(key), m_lead(std::max(lead, 0)), m_cipher(key) {}

size_t CPFBDecryptFilter::ReadAndDecrypt(unsigned char* buffer, size_t count) {
  const size_t read = IsValid() ? m_stream->Read(buffer, count) : 0;
  m_cipher.Decrypt(buffer, read, buffer);
  if (!read && count) m_endOfData = true;
  return read;
}

size_t CPFBDecryptFilter::Read(unsigned char* buffer, size_t count) {
  unsigned char dropped;
  // The lead goes through the cipher too, as the key for the first real byte depends on it.
  for (int i = 0; !m_isLeadRead && i < m_lead && !m_endOfData; ++i) ReadAndDecrypt(&dropped, 1);
  m_isLeadRead = true;
  return Deliver(ReadAndDecrypt(buffer, count));
}

int64_t CPFBDecryptFilter::GetLength() {
  const int64_t length = IsValid() ? m_stream->GetLength() : 0;
  return length < 0 ? length : std::max<int64_t>(length - m_lead, 0);
}

bool CPFBDecryptFilter::Rewind() {
  m_cipher = CCipher(m_key);
  m_isLeadRead = false;
  return CDecodeFilter::Rewind();
}

CPFBEncryptFilter::CPFBEncryptFilter(BSE::IStream* target, uint16_t key, int lead)
    : CBufferedOutputStream(target), m_cipher(key) {
  for (int i = 0; i < lead; ++i) PutByte(CCipher::LeadByte);
}

void CPFBEncryptFilter::Encrypt() {
  for (const size_t pending = GetPending(); m_encrypted < pending; ++m_encrypted)
    m_buffer[m_encrypted] = m_cipher.Encrypt(m_buffer[m_encrypted]);
}

bool CPFBEncryptFilter::Flush() {
  Encrypt();
  if (!CBufferedOutputStream::Flush()) return false;
  // Reset on success only: after a failed flush the bytes stay, and encrypting them twice would
  // spoil them.
  m_encrypted = 0;
  return true;
}

}  // namespace PFB

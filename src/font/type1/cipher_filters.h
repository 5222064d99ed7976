// The cipher of Type 1 fonts over streams. `lead` is the number of bytes without meaning that the data begin with.
#pragma once

#include "bse/stream/filter.h"
#include "font/type1/cipher.h"

namespace PFB {

class CPFBDecryptFilter : public BSE::CDecodeFilter {
public:
  CPFBDecryptFilter(BSE::IStream* source, uint16_t key, int lead);

  size_t Read(unsigned char* buffer, size_t count) override;
  int64_t GetLength() override;
  bool Rewind() override;

private:
  size_t ReadAndDecrypt(unsigned char* buffer, size_t count);

  const uint16_t m_key;
  const int m_lead;
  CCipher m_cipher;
  bool m_isLeadRead = false;
};

// The output is complete when Finish has said so. It can't seek.
class CPFBEncryptFilter : public BSE::CBufferedOutputStream {
public:
  CPFBEncryptFilter(BSE::IStream* target, uint16_t key, int lead);
  ~CPFBEncryptFilter() override { Encrypt(); }  // for the last flush of the base class

  bool Flush() override;
  bool IsSeekable() override { return false; }
  bool Seek(int64_t position) override { return false; }

private:
  void Encrypt();

  CCipher m_cipher;
  size_t m_encrypted = 0;  // bytes of the buffer: they stay there when a flush fails
};

}  // namespace PFB

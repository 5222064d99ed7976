// Binary data written as printable characters: five digits of base 85 for four bytes, or two hexadecimal digits a byte.
#pragma once

#include "bse/shield.h"
#include "bse/stream/filter.h"

namespace BSE {

class CByteCursor;

// Ends after "~>". Faulty characters are reported and left out.
class CASCII85DecodeFilter : public CBufferedDecodeFilter {
public:
  CASCII85DecodeFilter(IStream* source, IErrorContext* errorContext) : CBufferedDecodeFilter(source, errorContext) {}

  bool Rewind() override;
  bool SkipToEnd() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  void Report(unsigned code);
  void TakeCharacter(CByteCursor& in);
  void FinishGroup();

  uint32_t m_group = 0;  // digits read so far, or the bytes to deliver from the highest on
  int m_pending = 0;     // bytes of the group still to deliver
  int m_digits = 0;      // digits gathered, 0 to 4
};

// Writes no line breaks. The data is complete after Finish().
class CASCII85EncodeFilter : public CBufferedEncodeFilter {
public:
  explicit CASCII85EncodeFilter(IStream* target) : CBufferedEncodeFilter(target, nullptr) {}
  ~CASCII85EncodeFilter() override {
    Shield([this] { (void)Finish(); });
  }

  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  bool PutGroup(int characters);

  uint32_t m_group = 0;
  int m_bytes = 0;
};

// Ends after ">", and at the first character that is neither a digit nor white space.
class CASCIIHexDecodeFilter : public CBufferedDecodeFilter {
public:
  CASCIIHexDecodeFilter(IStream* source, IErrorContext* errorContext) : CBufferedDecodeFilter(source, errorContext) {}

  bool SkipToEnd() override;
  size_t Read(unsigned char* buffer, size_t count) override;
};

// Writes lines of 160 digits. The data is complete after Finish().
class CASCIIHexEncodeFilter : public CBufferedEncodeFilter {
public:
  explicit CASCIIHexEncodeFilter(IStream* target) : CBufferedEncodeFilter(target, nullptr) {}
  ~CASCIIHexEncodeFilter() override {
    Shield([this] { (void)Finish(); });
  }

  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  int m_lineLength = 0;
};

}  // namespace BSE

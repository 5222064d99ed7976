// Bilevel images in JBIG2 form (ITU-T T.88), as PDF files embed them: segments without a file header.
#pragma once

#include <memory>
#include <vector>

#include "bse/error.h"
#include "bse/stream/filter.h"

namespace JBIG2 {
class CDecoder;
class CBitmap;
}  // namespace JBIG2

namespace BSE {

struct SJBIG2Parameters {
  CObjectPtr<IStream> globals;  // segments that stand before those of the page, or null
  uint64_t globalsLength = 0;
  unsigned width = 0;
  unsigned height = 0;
  double resolutionX = 300;  // dots per inch
  double resolutionY = 300;
};

void InitJBIG2Parameters(SJBIG2Parameters* parameters);

// A message of the decoder or the encoder, in the property "msg".
class CJBIG2Error : public CError {
public:
  CJBIG2Error(unsigned code, const char* message);
  CJBIG2Error* Clone() const override { return new CJBIG2Error(*this); }
};

// Delivers rows of (width + 7) / 8 bytes with 0 for black. Of a damaged page everything is delivered that could be
// decoded, on white.
class CJBIG2DecodeFilter : public CBufferedDecodeFilter {
public:
  // parameters may be null; otherwise it receives the size and the resolution of the page.
  CJBIG2DecodeFilter(IStream* source, SJBIG2Parameters* parameters, IErrorContext* errorContext);
  ~CJBIG2DecodeFilter() override;

  bool IsValid() const override { return m_rowSize != 0; }
  int64_t GetLength() override;
  bool Rewind() override;
  size_t GetBufferSize() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  void Decode();

  SJBIG2Parameters m_parameters;
  std::vector<unsigned char> m_data;  // all segments, until the page is decoded
  std::unique_ptr<JBIG2::CDecoder> m_decoder;
  std::unique_ptr<JBIG2::CBitmap> m_page;  // null until the first read
  size_t m_rowSize = 0;
};

// Takes whole rows of (width + 7) / 8 bytes with 0 for black. The data is complete after Finish().
class CJBIG2EncodeFilter : public CBufferedEncodeFilter {
public:
  CJBIG2EncodeFilter(IStream* target, const SJBIG2Parameters* parameters, IErrorContext* errorContext);
  ~CJBIG2EncodeFilter() override;

  bool IsValid() const override { return m_page != nullptr; }
  size_t GetBufferSize() override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  SJBIG2Parameters m_parameters;
  std::unique_ptr<JBIG2::CBitmap> m_page;
  unsigned m_row = 0;
};

}  // namespace BSE

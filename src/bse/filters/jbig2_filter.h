// Bilevel images in JBIG2 form (ITU-T T.88), as PDF files embed them: segments without a file header.
#pragma once

#include <memory>

#include "bse/filters/jbig2/failure.h"
#include "bse/stream/filter.h"

namespace JBIG2 {
class CBitmap;
class CDecoder;
class CPageEncoder;
class CSegmentList;
}  // namespace JBIG2

namespace BSE {

struct SJBIG2Parameters {
  // Segments that stand before those of the page, or null. They are decoded once for all filters that get them.
  std::shared_ptr<JBIG2::CSegmentList> globals;
  unsigned width = 0;
  unsigned height = 0;
  double resolutionX = 300;  // dots per inch
  double resolutionY = 300;
};

void InitJBIG2Parameters(SJBIG2Parameters* parameters);

// Reads a stream of global segments to its end.
std::shared_ptr<JBIG2::CSegmentList> ReadJBIG2Globals(IStream& source, IErrorContext* errorContext);

// Delivers rows of (width + 7) / 8 bytes with 0 for black. Of a damaged page everything is delivered that could be
// decoded, on white. The page is decoded at the first read.
class CJBIG2DecodeFilter : public CDecodeFilter {
public:
  // parameters may be null; otherwise it receives the size and the resolution of the page.
  CJBIG2DecodeFilter(IStream* source, SJBIG2Parameters* parameters, IErrorContext* errorContext);
  ~CJBIG2DecodeFilter() override;

  bool IsValid() const override { return m_rowSize != 0; }
  int64_t GetLength() override { return static_cast<int64_t>(m_rowSize) * m_height; }
  bool Rewind() override;
  size_t GetBufferSize() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  void Decode();

  std::unique_ptr<JBIG2::CDecoder> m_decoder;  // until the page is decoded
  std::unique_ptr<JBIG2::CBitmap> m_page;      // from then on, unless it is too large
  size_t m_rowSize = 0;
  unsigned m_height = 0;
};

// Takes whole rows of (width + 7) / 8 bytes with 0 for black. Finish() completes the data, and fails when rows are
// missing.
class CJBIG2EncodeFilter : public CBufferedEncodeFilter {
public:
  // Invalid without a width or a height.
  CJBIG2EncodeFilter(IStream* target, const SJBIG2Parameters* parameters, IErrorContext* errorContext);
  ~CJBIG2EncodeFilter() override;

  bool IsValid() const override { return m_encoder && CBufferedEncodeFilter::IsValid(); }
  size_t GetBufferSize() override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;

  std::unique_ptr<JBIG2::CPageEncoder> m_encoder;
  unsigned m_height = 0;
};

}  // namespace BSE

// The portable bitmap family with one image to a file: reads P1 to P6, writes P4 (1 bit), P5 (gray) and P6 (RGB).
//
// Which one is written follows from the image, not from the name of the file.
#pragma once

#include "image/codec/codec.h"

namespace PDF {

class CCodecPBM : public CCodec {
public:
  explicit CCodecPBM(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

  const char* GetFormatName() const override { return "PBM"; }
  SPixelFormat GetStorableFormat(SPixelFormat wanted) const override { return WithWholeBytes(wanted); }

private:
  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override { return CopyRow(m_pixels, row, buffer); }
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override { return true; }

  bool ReadRow(BSE::CBufferedInputStream& input, int variant, int highest, unsigned char* row) const;

  std::vector<unsigned char> m_pixels;  // the whole image when reading, one row when writing
};

}  // namespace PDF

// Writes one gray, RGB or CMYK page as Encapsulated PostScript, with its samples as hexadecimal digits. Never reads.
#pragma once

#include "image/codec/codec.h"

namespace PDF {

class CCodecEPS : public CCodec {
public:
  explicit CCodecEPS(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

  const char* GetFormatName() const override { return "EPS"; }
  SPixelFormat GetStorableFormat(SPixelFormat wanted) const override { return WithWholeBytes(wanted); }

private:
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;

  int ToWholePoints(int pixels, double resolution) const;

  size_t m_bytesInLine = 0;  // lines of digits run on over the ends of rows
};

}  // namespace PDF

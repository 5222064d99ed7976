// JPEG files. Whatever is written becomes 8-bit gray, RGB or CMYK: palettes are expanded, and opacity is laid on white.
//
// Inks are stored inverted, as other software expects of these files.
#pragma once

#include "image/codec/codec.h"

namespace DCT {
struct SSegment;
}

namespace PDF {

class CCodecJPEG : public CCodec {
public:
  explicit CCodecJPEG(BSE::IErrorContext* errorContext);

  const char* GetFormatName() const override { return "JPEG"; }
  SPixelFormat GetStorableFormat(SPixelFormat wanted) const override { return WithWholeBytes(wanted); }

private:
  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override;
  BSE::CObjectPtr<BSE::IStream> OnGetEncodedStream() override;
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;

  int GetColorCount() const { return m_colorSpace == Palette ? 3 : m_components - HasAlpha(); }
  BSE::CObjectPtr<BSE::IStream> CopySegments();
  void TakeDensity(const DCT::SSegment& jfif);

  BSE::CObjectPtr<BSE::IStream> m_coder;  // the decoder or the encoder
  std::vector<unsigned char> m_row;
};

}  // namespace PDF

// JPEG 2000 files with one image: gray, RGB, CMYK, Lab or with a palette, with or without opacity. Reads bare
// codestreams too.
#pragma once

#include "image/codec/codec.h"

namespace BSE {
class CJPXParameters;
}

namespace PDF {

class CCodecJPEG2000 : public CCodec {
public:
  // isExtended: writes a JPX file in place of a JP2 file.
  CCodecJPEG2000(BSE::IErrorContext* errorContext, bool isExtended);

  const char* GetFormatName() const override { return "JPEG2000"; }

private:
  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override { return CopyRow(m_pixels, row, buffer); }
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;
  BSE::CObjectPtr<BSE::IStream> OnGetEncodedStream() override;

  void TakeDescription(const BSE::CJPXParameters& image);
  BSE::CJPXParameters MakeDescription() const;

  bool m_isExtended;
  bool m_fitsPDF = false;  // the file that was read may be the data of a PDF image as it is
  std::vector<unsigned char> m_pixels;
  BSE::CObjectPtr<BSE::IStream> m_encoder;
};

}  // namespace PDF

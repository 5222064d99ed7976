// PNG files with one image. Rows are written as they come; an image that is read is decoded as a whole.
#pragma once

#include "image/codec/codec.h"

struct png_struct_def;
struct png_info_def;

namespace PDF {

class CCodecPNG : public CCodec {
public:
  explicit CCodecPNG(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

  const char* GetFormatName() const override { return "PNG"; }

private:
  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnCreate() override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override { return CopyRow(m_pixels, row, buffer); }
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;
  bool OnAdjustLevels() override { return AutoLevelsIfGray(); }

  // Runs calls of the library; false when one of them fails. It leaves the step by a long jump then, so nothing with a
  // destructor may live in it.
  template <class Step>
  bool Guard(Step&& step);

  bool StartReading();
  void ReadHeader();
  void ReadResolution();
  void ReadRows();
  void WriteHeader(int colorType);
  void WritePalette();
  void WriteTexts();
  void ChooseCompression();

  png_struct_def* m_png = nullptr;
  png_info_def* m_info = nullptr;
  std::vector<unsigned char> m_pixels;  // when reading
};

}  // namespace PDF

// GIF files: reads their first image, and writes one of 8-bit indexes or gray levels.
#pragma once

#include "image/codec/codec.h"
#include "image/gif/gif.h"

#include <algorithm>

namespace PDF {

// One object serves a single file at a time, as reading and writing share m_gif.
class CCodecGIF : public CCodec {
public:
  explicit CCodecGIF(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

  const char* GetFormatName() const override { return "GIF"; }
  SPixelFormat GetStorableFormat(SPixelFormat wanted) const override {
    // Whatever is wanted becomes a palette format: 1 bit is raised to 2, and 24 bits are cut to 8.
    return {Palette, std::clamp(wanted.bitsPerPixel, 2, 8)};
  }

private:
  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  // Needs OnReadPage first, which decodes the whole image into the canvas.
  bool OnReadLine(int row, unsigned char* buffer) override { return CopyRow(m_gif.canvas, row, buffer); }
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;

  bool ReadHeader();
  bool WriteExtension(GIF::EGifLabel label);

  GIF::GifHandle m_gif;
};

}  // namespace PDF

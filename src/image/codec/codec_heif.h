// HEIF files with HEVC pictures: their primary image, as RGB. Open decodes it, and fails where the libraries for that
// are not found (heif_library.h). Never writes.
#pragma once

#include "image/codec/codec.h"

struct heif_context;
struct heif_error;
struct heif_image;
struct heif_image_handle;

namespace PDF {

struct SHEIFLibrary;

class CCodecHEIF : public CCodec {
public:
  explicit CCodecHEIF(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

  const char* GetFormatName() const override { return "HEIF"; }

  // Whether the data begins with the box that names the type of such a file, or of a film.
  static bool HasFileTypeBox(BSE::IStream& stream);

private:
  bool OnIsFormat(BSE::IStream* stream) override { return HasFileTypeBox(*stream); }
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override { return true; }
  bool OnReadLine(int row, unsigned char* buffer) override;

  bool Decode(BSE::IStream* stream);
  bool Describe();
  // Trace and report; both answer false.
  bool Fail(unsigned code, const char* text);
  bool Fail(unsigned code, const char* format, const heif_error& error);

  const SHEIFLibrary* m_library = nullptr;
  heif_context* m_context = nullptr;
  heif_image_handle* m_handle = nullptr;
  heif_image* m_image = nullptr;
  const unsigned char* m_pixels = nullptr;  // the image's
  int m_stride = 0;
};

}  // namespace PDF

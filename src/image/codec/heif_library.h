// The functions of libheif. It is not linked: it and its HEVC decoder are looked for where QMRK_LIBHEIF_PATH (the file
// libheif.so.1) points, then beside our own library.
#pragma once

#include <libheif/heif.h>

namespace PDF {

#define PDF_HEIF_FUNCTIONS(F)              \
  F(heif_context_alloc)                    \
  F(heif_context_free)                     \
  F(heif_context_read_from_reader)         \
  F(heif_context_get_primary_image_handle) \
  F(heif_image_handle_release)             \
  F(heif_decode_image)                     \
  F(heif_image_release)                    \
  F(heif_image_get_width)                  \
  F(heif_image_get_height)                 \
  F(heif_image_get_bits_per_pixel)         \
  F(heif_image_get_plane_readonly)

struct SHEIFLibrary {
  static constexpr const char* TraceComponent = "pdfcodecheif";

  // Null, with the reason traced, when it can't be loaded; the next call tries again. It stays until the process ends.
  static const SHEIFLibrary* Load();

#define PDF_HEIF_MEMBER(name) decltype(&::name) name = nullptr;
  PDF_HEIF_FUNCTIONS(PDF_HEIF_MEMBER)
#undef PDF_HEIF_MEMBER
};

}  // namespace PDF

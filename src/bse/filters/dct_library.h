// The functions of the JPEG library, which is loaded when it is first needed.
#pragma once

#include <cstddef>
#include <cstdio>

#include <jpeglib.h>

#include "bse/system/lazy_library.h"

namespace BSE {

class CJpegLibrary : CLazyLibrary {
public:
  // Throws when the library is not installed.
  static const CJpegLibrary& Get();

  BSE_LAZY_SYMBOL(jpeg_CreateCompress);
  BSE_LAZY_SYMBOL(jpeg_CreateDecompress);
  BSE_LAZY_SYMBOL(jpeg_abort_decompress);
  BSE_LAZY_SYMBOL(jpeg_calc_output_dimensions);
  BSE_LAZY_SYMBOL(jpeg_destroy_compress);
  BSE_LAZY_SYMBOL(jpeg_destroy_decompress);
  BSE_LAZY_SYMBOL(jpeg_finish_compress);
  BSE_LAZY_SYMBOL(jpeg_finish_decompress);
  BSE_LAZY_SYMBOL(jpeg_read_header);
  BSE_LAZY_SYMBOL(jpeg_read_scanlines);
  BSE_LAZY_SYMBOL(jpeg_resync_to_restart);
  BSE_LAZY_SYMBOL(jpeg_save_markers);
  BSE_LAZY_SYMBOL(jpeg_set_colorspace);
  BSE_LAZY_SYMBOL(jpeg_set_defaults);
  BSE_LAZY_SYMBOL(jpeg_set_quality);
  BSE_LAZY_SYMBOL(jpeg_start_compress);
  BSE_LAZY_SYMBOL(jpeg_start_decompress);
  BSE_LAZY_SYMBOL(jpeg_std_error);
  BSE_LAZY_SYMBOL(jpeg_write_scanlines);

private:
  CJpegLibrary();
};

inline const CJpegLibrary& Jpeg() { return CJpegLibrary::Get(); }

}  // namespace BSE

// Owners for the objects of the JPEG 2000 library.
#pragma once

#include <openjpeg.h>

#include <memory>

#include "bse/error.h"

namespace JPX {

struct SLibraryObjects {
  template <auto Destroy>
  struct SDestroy {
    void operator()(auto* object) const { Destroy(object); }
  };

  // Throws when the library could not make one.
  template <class T>
  static T* Made(T* object) {
    if (!object) BSE::ThrowOutOfMemory();
    return object;
  }

  std::unique_ptr<opj_image_t, SDestroy<opj_image_destroy>> image;
  std::unique_ptr<opj_stream_t, SDestroy<opj_stream_destroy>> stream;
  std::unique_ptr<opj_codec_t, SDestroy<opj_destroy_codec>> codec;
};

inline constexpr size_t LibraryBufferSize = 16 << 10;

}  // namespace JPX

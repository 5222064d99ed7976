// The JPEG 2000 library, which is loaded when it is first needed, and owners for its objects.
#pragma once

#include <openjpeg.h>

#include <memory>

#include "bse/error.h"
#include "bse/system/lazy_library.h"

namespace JPX {

// Has one member for each library function in use, so that calls look like
// Library().opj_decode(...). The base is private: callers see no more than Get and these members.
class CLibrary : BSE::CLazyLibrary {
public:
  // Throws when the library is not installed.
  static const CLibrary& Get();

  // A function can be called through Library() only if it is listed here.
  BSE_LAZY_SYMBOL(opj_codec_set_threads);
  BSE_LAZY_SYMBOL(opj_create_compress);
  BSE_LAZY_SYMBOL(opj_create_decompress);
  BSE_LAZY_SYMBOL(opj_decode);
  BSE_LAZY_SYMBOL(opj_decode_tile_data);
  BSE_LAZY_SYMBOL(opj_decoder_set_strict_mode);
  BSE_LAZY_SYMBOL(opj_destroy_codec);
  BSE_LAZY_SYMBOL(opj_end_compress);
  BSE_LAZY_SYMBOL(opj_image_data_free);
  BSE_LAZY_SYMBOL(opj_image_destroy);
  BSE_LAZY_SYMBOL(opj_image_tile_create);
  BSE_LAZY_SYMBOL(opj_read_header);
  BSE_LAZY_SYMBOL(opj_read_tile_header);
  BSE_LAZY_SYMBOL(opj_set_decode_area);
  BSE_LAZY_SYMBOL(opj_set_default_decoder_parameters);
  BSE_LAZY_SYMBOL(opj_set_default_encoder_parameters);
  BSE_LAZY_SYMBOL(opj_setup_decoder);
  BSE_LAZY_SYMBOL(opj_setup_encoder);
  BSE_LAZY_SYMBOL(opj_start_compress);
  BSE_LAZY_SYMBOL(opj_stream_create);
  BSE_LAZY_SYMBOL(opj_stream_destroy);
  BSE_LAZY_SYMBOL(opj_stream_set_read_function);
  BSE_LAZY_SYMBOL(opj_stream_set_seek_function);
  BSE_LAZY_SYMBOL(opj_stream_set_skip_function);
  BSE_LAZY_SYMBOL(opj_stream_set_user_data);
  BSE_LAZY_SYMBOL(opj_stream_set_user_data_length);
  BSE_LAZY_SYMBOL(opj_stream_set_write_function);
  BSE_LAZY_SYMBOL(opj_write_tile);

private:
  // Private, so that Get holds the only instance.
  CLibrary();
};

inline const CLibrary& Library() { return CLibrary::Get(); }

// Owns what one run of the library needs.
struct SLibraryObjects {
  // Takes the symbol as a template argument, so an owner need not store a function pointer.
  template <auto Destroy>
  struct SDestroy {
    // unique_ptr does not call this for null, so empty owners never cause the library to be
    // loaded.
    void operator()(auto* object) const { (Library().*Destroy)(object); }
  };

  // Throws when the library could not make one.
  template <class T>
  static T* Made(T* object) {
    if (!object) BSE::ThrowOutOfMemory();
    return object;
  }

  // Members are destroyed from the last to the first: the codec goes before the stream and the
  // image.
  std::unique_ptr<opj_image_t, SDestroy<&CLibrary::opj_image_destroy>> image;
  std::unique_ptr<opj_stream_t, SDestroy<&CLibrary::opj_stream_destroy>> stream;
  std::unique_ptr<opj_codec_t, SDestroy<&CLibrary::opj_destroy_codec>> codec;
};

inline constexpr size_t LibraryBufferSize = 16 << 10;

}  // namespace JPX

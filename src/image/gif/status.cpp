#include <cstdio>
#include <iterator>

#include "image/gif/gif.h"

namespace GIF {

const char* GifErrorMessage(int status) {
  static constexpr const char* Failures[] = {
      "Invalid header",
      "Out of memory",
      "Invalid handle",
      "Invalid tag read",
      "Invalid image descriptor",
      "Error during reading from file or reading beyond end of file",
      "Error during writing to file",
      "Error during decoding",
      "Error during encoding",
  };
  if (status == GifSuccess) return "Success";
  return status < 0 && status >= -std::ssize(Failures) ? Failures[-status - 1] : "Unknown error";
}

EGifStatus GifSetStatus(GifHandle& gif, EGifStatus status) {
  if (status != GifSuccess) std::fprintf(stderr, "GIF Error: %s\n", GifErrorMessage(status));
  return gif.status = status;
}

}  // namespace GIF

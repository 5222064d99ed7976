#include <cstdio>
#include <iterator>

#include "image/gif/gif.h"
#include "image/gif/syntax.h"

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

void GifPrintStatus(int status) { std::fprintf(stderr, "GIF Error: %s\n", GifErrorMessage(status)); }

void GifPrintError(GifHandle& gif) { GifPrintStatus(gif.status); }

EGifStatus GifSetStatus(GifHandle& gif, EGifStatus status) {
  gif.status = status;
  if (status != GifSuccess && gif.onError) gif.onError(gif);
  return status;
}

}  // namespace GIF

/*
 * What tools/shake runs for each damaged file: everything that reads a document, on a stack as small as Java's.
 *
 *     shake_runner in.pdf password .tif colorSpace bits compression dpi options
 *
 * Failures that the library reports are no findings, so the result is 0 whenever the program reaches its end.
 */
#include <pthread.h>
#include <stdio.h>
#include <stdlib.h>

#include <vorlux.h>

enum { kPath = 1, kPassword, kFormat, kColorSpace, kBits, kCompression, kDPI, kOptions, kArgumentCount };
enum { kMostPages = 2, kMostLayers = 100, kLongestSide = 3000 };

#ifdef __SANITIZE_ADDRESS__
enum { kStackSize = 8 << 20 }; /* the checks make frames several times larger */
#else
enum { kStackSize = 1 << 20 };
#endif

/* A huge page takes time and memory with good reason, so it is made smaller. */
static void chooseSize(VorluxHandle converter, int page, float dpi) {
  VorluxSetBitmapDimensions(converter, 0, 0);
  VorluxSetDPI(converter, dpi);
  if (VorluxSetPage(converter, page) && VorluxGetBitmapWidth(converter) <= kLongestSide &&
      VorluxGetBitmapHeight(converter) <= kLongestSide)
    return;
  VorluxSetDPI(converter, 0);
  VorluxSetBitmapDimensions(converter, kLongestSide / 2, kLongestSide / 2);
}

static void* run(void* context) {
  char** arguments = (char**)context;
  VorluxHandle converter = VorluxCreateObject();

  VorluxSetColorSpace(converter, atoi(arguments[kColorSpace]));
  VorluxSetBitsPerPixel(converter, atoi(arguments[kBits]));
  VorluxSetCompression(converter, atoi(arguments[kCompression]));
  VorluxSetOptions2(converter, atoi(arguments[kOptions]));
  VorluxOpenA(converter, arguments[kPath], arguments[kPassword]);
  for (int i = 0; i < VorluxGetOcgCount(converter) && i < kMostLayers; ++i)
    VorluxOcgGetNameA(VorluxGetOcg(converter, i));
  for (int page = 1; page <= VorluxGetPageCount(converter) && page <= kMostPages; ++page) {
    chooseSize(converter, page, (float)atof(arguments[kDPI]));
    VorluxCreateImageInMemoryA(converter, arguments[kFormat]);
    const int rendered = VorluxRenderPage(converter, page);
    printf("page %d: %d, code 0x%X\n", page, rendered, VorluxGetErrorCode(converter));
    VorluxGetImage(converter);
  }
  VorluxHasColor(converter, 1);
  VorluxDestroyObject(converter);
  return NULL;
}

int main(int count, char** arguments) {
  pthread_attr_t attributes;
  pthread_t thread;

  if (count != kArgumentCount) return 2;
  pthread_attr_init(&attributes);
  pthread_attr_setstacksize(&attributes, kStackSize);
  return pthread_create(&thread, &attributes, run, arguments) || pthread_join(thread, NULL);
}

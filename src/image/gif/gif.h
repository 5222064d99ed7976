// The blocks of a GIF file ("GIF87a", "GIF89a"), read and written one by one as the caller asks. The variant "JIF99a",
// whose pixels are zlib data, is read too.
//
// Operations answer a status, keep it in the handle and, unless it is success, call the handle's error function. An
// image that is read is drawn on a canvas of the screen's size; one that is written comes from there, or row by row.
#pragma once

#include <cstdio>
#include <string>
#include <vector>

#include "bse/stream/stream.h"

namespace GIF {

enum EGifStatus {
  GifSuccess = 1,
  GifInvalidHeader = -1,
  GifOutOfMemory = -2,
  GifInvalidHandle = -3,
  GifInvalidTag = -4,
  GifInvalidDescriptor = -5,
  GifReadError = -6,
  GifWriteError = -7,
  GifDecodingError = -8,
  GifEncodingError = -9,
};

// What a block begins with.
enum EGifSeparator { GifExtension = '!', GifImage = ',', GifTrailer = ';' };
enum EGifLabel { GifPlainText = 0x01, GifGraphicControl = 0xF9, GifComment = 0xFE, GifApplication = 0xFF };

inline constexpr int GifLargestSide = 65535;

inline constexpr int GifNotTransparent = 65535;

// Red, green and blue of 2 to 256 entries, a power of two; or none.
using GifColorMap = std::vector<unsigned char>;

// These answer how many bytes they have moved.
using FGifRead = size_t (*)(void* user, unsigned char* buffer, size_t count);
using FGifWrite = size_t (*)(void* user, const unsigned char* buffer, size_t count);

struct SGifRect {
  int left = 0, top = 0, width = 0, height = 0;
};

struct GifHandle;
void GifPrintError(GifHandle& gif);  // its status, on standard error

struct GifHandle {
  void (*onError)(GifHandle& gif) = GifPrintError;
  BSE::CObjectPtr<BSE::IStream> stream;  // read or written from its position, in small pieces
  EGifStatus status = GifSuccess;

  int width = 0;  // of the screen
  int height = 0;
  GifColorMap globalTable;
  int colorResolution = 8;
  int backgroundIndex = 0;
  int aspectRatio = 0;
  bool isSorted = false;  // the table that was read last, or is written next
  bool isJIF = false;
  bool isHeaderWritten = false;

  // Of the image that was read last, or is written next.
  SGifRect image;
  GifColorMap localTable;
  int codeBits = 0;  // of its indexes
  bool isInterlaced = false;

  // Of the extensions. They hold for the image that follows.
  int transparentIndex = -1;  // none
  int delay = 0;              // hundredths of a second
  int disposal = 0, previousDisposal = 0;
  int loopCount = 0;
  std::string comment;

  std::vector<unsigned char> canvas;      // an index for each pixel of the screen, from the top row on
  BSE::CObjectPtr<BSE::IStream> encoder;  // writing: while there is an open image
  BSE::CObjectPtr<BSE::IStream> blocks;
};

const char* GifErrorMessage(int status);
EGifStatus GifSetStatus(GifHandle& gif, EGifStatus status);

// For callers that don't hold the handle by value, or have no stream for it.
EGifStatus GifCreate(GifHandle** gif);
void GifDestroy(GifHandle* gif);
EGifStatus GifSetFile(GifHandle& gif, FILE* file);
EGifStatus GifSetCallbacks(GifHandle& gif, void* user, FGifRead read, FGifWrite write);

// The size of the screen, which the image then fills.
void GifSetWidth(GifHandle& gif, int width);
void GifSetHeight(GifHandle& gif, int height);
inline int GifGetWidth(const GifHandle& gif) { return gif.width; }
inline int GifGetHeight(const GifHandle& gif) { return gif.height; }
inline void GifSetInterlace(GifHandle& gif, bool isInterlaced) { gif.isInterlaced = isInterlaced; }
inline void GifSetDelay(GifHandle& gif, int delay) { gif.delay = delay; }
inline int GifGetDelay(const GifHandle& gif) { return gif.delay; }
inline void GifSetTransparent(GifHandle& gif, int index) { gif.transparentIndex = index < 0 ? -1 : index & 0xFF; }
inline int GifGetTransparent(const GifHandle& gif) {
  return gif.transparentIndex < 0 ? GifNotTransparent : gif.transparentIndex;
}
void GifSetComment(GifHandle& gif, std::string_view text);  // cut to 4095 characters
inline const char* GifGetComment(const GifHandle& gif) { return gif.comment.c_str(); }

inline GifColorMap GifAllocColorMap(int bits) { return GifColorMap(size_t(3) << bits); }
// The global table until the header is written. Afterwards that of the next image, unless the global one begins with
// it.
void GifSetColorMap(GifHandle& gif, int bits, GifColorMap table);
inline const GifColorMap& GifGetColorMap(const GifHandle& gif) {
  return gif.localTable.empty() ? gif.globalTable : gif.localTable;
}

// Takes the pixels of the whole screen. Transparent borders are left out of the image, unless it has a table of its
// own.
EGifStatus GifSetImage(GifHandle& gif, std::vector<unsigned char> canvas);
inline const std::vector<unsigned char>& GifGetImageBuffer(const GifHandle& gif) { return gif.canvas; }

// Reads the first bytes and sets no status.
EGifStatus GifProbeHeader(GifHandle& gif);
EGifStatus GifReadHeader(GifHandle& gif);
// The end of the data, and what is no separator, count as the trailer.
EGifSeparator GifReadSeparator(GifHandle& gif);
EGifStatus GifReadExtension(GifHandle& gif);
// The screen grows for a first image that does not fit; later ones are cut to it. Of damaged data the canvas keeps what
// could be decoded; it stays empty when the descriptor is of no use.
EGifStatus GifReadImage(GifHandle& gif);

// Extensions need "GIF89a"; without that flag it is "GIF87a".
EGifStatus GifWriteHeader(GifHandle& gif, bool isGIF89a);
EGifStatus GifWriteSeparator(GifHandle& gif, EGifSeparator separator);
EGifStatus GifWriteExtension(GifHandle& gif, EGifLabel label);
// The image, from the canvas. Its local table is dropped afterwards.
EGifStatus GifWriteImage(GifHandle& gif);
// An image without a canvas: rows of one byte for each pixel, in the order in which the file has them.
EGifStatus GifBeginImage(GifHandle& gif);
EGifStatus GifWriteRow(GifHandle& gif, const unsigned char* row);
EGifStatus GifEndImage(GifHandle& gif);

}  // namespace GIF

// The blocks of a GIF file ("GIF87a", "GIF89a"), read and written one by one as the caller asks. The variant "JIF99a",
// whose pixels are zlib data, is read too.
//
// Operations answer a status, keep it in the handle and, unless it is success, tell it on standard error. An image that
// is read is drawn on a canvas of the screen's size; one that is written is compressed row by row.
#pragma once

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

struct GifHandle {
  BSE::CObjectPtr<BSE::IStream> stream;  // read or written from its position, in small pieces
  EGifStatus status = GifSuccess;

  int width = 0;  // of the screen
  int height = 0;
  // Red, green and blue of 2 to 256 entries, a power of two; or none. The local one is that of the last image read.
  std::vector<unsigned char> globalTable, localTable;
  bool isJIF = false;

  // Of the extensions. They hold for the image that follows.
  int transparentIndex = -1;  // none
  int delay = 0;              // hundredths of a second
  int disposal = 0, previousDisposal = 0;
  int loopCount = 0;
  std::string comment;

  std::vector<unsigned char> canvas;      // reading: an index for each pixel of the screen, from the top row on
  BSE::CObjectPtr<BSE::IStream> encoder;  // writing: while there is an open image
  BSE::CObjectPtr<BSE::IStream> blocks;
};

const char* GifErrorMessage(int status);
EGifStatus GifSetStatus(GifHandle& gif, EGifStatus status);

// Reads the first bytes and sets no status.
EGifStatus GifProbeHeader(GifHandle& gif);
EGifStatus GifReadHeader(GifHandle& gif);
// The end of the data, and what is no separator, count as the trailer.
EGifSeparator GifReadSeparator(GifHandle& gif);
EGifStatus GifReadExtension(GifHandle& gif);
// The screen grows for a first image that does not fit; later ones are cut to it. Of damaged data the canvas keeps what
// could be decoded; it stays empty when the descriptor is of no use.
EGifStatus GifReadImage(GifHandle& gif);

// Always "GIF89a".
EGifStatus GifWriteHeader(GifHandle& gif);
EGifStatus GifWriteSeparator(GifHandle& gif, EGifSeparator separator);
EGifStatus GifWriteExtension(GifHandle& gif, EGifLabel label);
// An image that fills the screen and uses the global table: rows of one byte for each pixel, from the top.
EGifStatus GifBeginImage(GifHandle& gif);
EGifStatus GifWriteRow(GifHandle& gif, const unsigned char* row);
EGifStatus GifEndImage(GifHandle& gif);

}  // namespace GIF

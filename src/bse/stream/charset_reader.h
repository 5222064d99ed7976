// Text that arrives as bytes in one of the Unicode encodings, read as code points, as UTF-16 units or in another
// encoding.
#pragma once

#include "bse/stream/unit_reader.h"
#include "bse/text/cstring.h"

namespace BSE {

enum TCharset : unsigned char { eCharsetNone = 0, eCharsetUtf8 = 2, eCharsetUtf16 = 3, eCharsetUtf32 = 4 };

struct TEncoding {
  unsigned char charset = eCharsetNone;
  unsigned char byteOrder = eUnknownByteOrder;  // of UTF-16 and UTF-32

  bool operator==(const TEncoding&) const = default;
};

inline constexpr TEncoding Utf8Encoding{eCharsetUtf8, eUnknownByteOrder};

// "UTF-8", "UTF-16 (LE)" ...
const char* GetEncodingName(TEncoding encoding);

// By the byte-order mark, else by the zero bytes and the validity as UTF-8 of at most probeSize bytes from the start.
// None for plain ASCII. The stream then stands behind what was read.
TEncoding DetectEncoding(IStream* stream, size_t probeSize = 1024);

// The code points of a byte stream. Without an encoding it is detected, else the fallback holds. What isn't valid
// becomes U+FFFD and is reported; a byte-order mark is read as U+FEFF. Null for a null source and an unknown encoding.
CObjectPtr<IBasicStream<wchar_t>> CreateDecodeReader(IStream* source, TEncoding encoding, TEncoding fallback,
                                                     IErrorContext* context);

// The bytes of code points in an encoding.
CObjectPtr<IStream> CreateEncodeReader(IBasicStream<wchar_t>* source, TEncoding encoding, IErrorContext* context);

// A byte stream as UTF-16 units.
CObjectPtr<IBasicStream<WChar>> CreateUtf16DecodeStream(IStream* source, TEncoding encoding, TEncoding fallback,
                                                        IErrorContext* context);

// A byte stream in another encoding, from its start; the source itself when it has that encoding already.
CObjectPtr<IStream> CreateTextDecodeStream(IStream* source, TEncoding target, TEncoding encoding, TEncoding fallback,
                                           IErrorContext* context);

}  // namespace BSE

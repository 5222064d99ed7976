// The encoded data under a filter as a whole: all its bytes, and where it ends within other data, as that of inline
// images does in page contents.
#pragma once

#include "bse/stream/stream.h"

namespace BSE {

// What is left of a source, or as much of it as can be read. Memory follows the data, not the length it claims.
CByteArray ReadEncodedData(IStream& source);

// Takes the stream that a chain of decode filters delivers, goes to the end of the encoded data that the chain stands
// on and returns how many bytes that is, end marks included. Whatever the filters have read ahead of it doesn't count.
// -1 when the stream is no decode filter. The chain gives no data afterwards.
int64_t FinishEncodedData(IStream* decoded);

}  // namespace BSE

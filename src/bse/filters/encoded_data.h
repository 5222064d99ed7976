// Where encoded data ends that stands in the middle of other data, as inline images do in page contents.
#pragma once

#include "bse/stream/stream.h"

namespace BSE {

// Takes the stream that a chain of decode filters delivers, goes to the end of the encoded data that the chain stands
// on and returns how many bytes that is, end marks included. Whatever the filters have read ahead of it doesn't count.
// -1 when the stream is no decode filter. The chain gives no data afterwards.
int64_t FinishEncodedData(IStream* decoded);

}  // namespace BSE

// Copying of data that a few bytes of a file may have asked for.
#pragma once

#include "bse/stream/stream.h"

namespace BSE {

// Copies what is left of the source, at most `limit` bytes, and counts it as work. False when one of the streams fails.
// Throws TaskFailed once the work limit has no room for the copy beside the bytes that are held already.
[[nodiscard]] bool CopyWithinRoom(IStream* source, IStream& target, int64_t limit = CopyAll, int64_t held = 0);

}  // namespace BSE

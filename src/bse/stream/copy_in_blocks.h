// Copying between streams that both insist on sizes of their own, as coders of whole rows do.
#pragma once

#include "bse/stream/stream.h"

namespace BSE {

// Reads all that is left of the source in its buffer size, and writes multiples of the target's; only the last write
// may be any shorter. The target is not finished.
[[nodiscard]] bool CopyInBlocks(IStream& source, IStream& target);

}  // namespace BSE

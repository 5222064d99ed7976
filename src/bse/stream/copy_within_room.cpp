/*
 * Copies in steps of 1 MiB and asks for room before each, so that a source of huge output is
 * stopped on the way.
 */
#include "bse/stream/copy_within_room.h"

#include <algorithm>

#include "bse/work_limit.h"

namespace BSE {

bool CopyWithinRoom(IStream* source, IStream& target, int64_t limit, int64_t held) {
  constexpr int64_t Step = 1 << 20;
  const int64_t begin = target.GetLength();
  for (int64_t copied = 0; copied < limit;) {
    CWorkLimit::RequireRoomFor(held + copied);
    if (!target.CopyFrom(source, std::min(Step, limit - copied))) return false;
    const int64_t length = target.GetLength() - begin;
    CWorkLimit::SpendOnStep(length - copied);
    // A short step means that the source or the limit is exhausted.
    if (length < copied + Step) break;
    copied = length;
  }
  CWorkLimit::RequireRoomFor(0);  // else decoders may have cut the data short
  return true;
}

}  // namespace BSE

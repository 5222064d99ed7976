/*
 * Gathers what the source gives in one buffer until whole blocks for the target can be written.
 */
#include "bse/stream/copy_in_blocks.h"

#include <algorithm>
#include <cstring>
#include <memory>

namespace BSE {

bool CopyInBlocks(IStream& source, IStream& target) {
  constexpr size_t LargeRead = 8 * AnyBufferSize;
  const size_t preferred = std::max<size_t>(source.GetBufferSize(), 1);
  const size_t step = preferred == AnyBufferSize ? LargeRead : preferred;
  const size_t block = std::max<size_t>(target.GetBufferSize(), 1);
  // Less than a block is held before each read, so a full step fits behind it.
  const auto buffer = std::make_unique_for_overwrite<unsigned char[]>(step + block);
  for (size_t held = 0;;) {
    const size_t read = source.ReadRaw(buffer.get() + held, step);
    if (read == ReadError) return false;
    if (read == 0) return target.WriteAll(buffer.get(), held);
    // With blocks of 10, 7 held and 8 read, 10 go out and 5 stay.
    const size_t whole = (held + read) / block * block;
    if (!target.WriteAll(buffer.get(), whole)) return false;
    held += read - whole;
    if (whole > 0) memmove(buffer.get(), buffer.get() + whole, held);
  }
}

}  // namespace BSE

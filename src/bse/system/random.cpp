/*
 * Fills a buffer from getrandom, going on after a short result until the count is used up; a count
 * of zero makes no call.
 */
#include "bse/system/random.h"

#include <sys/random.h>

#include <cerrno>

#include "bse/error.h"
#include "bse/system/system_call.h"

namespace BSE {

void GetRandomBytes(void* buffer, size_t count) {
  auto bytes = static_cast<unsigned char*>(buffer);
  while (count) {
    ssize_t got = Uninterrupted([&] { return getrandom(bytes, count, 0); });
    if (got <= 0) Throw(new CErrnoError(errno));
    bytes += got;
    count -= got;
  }
}

}  // namespace BSE

/*
 * Fills a buffer with random bytes from the system, asking again after short answers and
 * interruptions, and throws when the system fails.
 */
#include "bse/random.h"

#include <sys/random.h>

#include <cerrno>

#include "bse/error.h"

namespace BSE {

void GetRandomBytes(void* buffer, size_t count) {
  auto bytes = static_cast<unsigned char*>(buffer);
  while (count) {
    ssize_t got = getrandom(bytes, count, 0);
    if (got < 0 && errno == EINTR) continue;
    if (got <= 0) throw static_cast<const CContextError*>(new CErrnoError(errno));
    bytes += got;
    count -= got;
  }
}

}  // namespace BSE

// Random bytes for keys, salts, initial vectors and identifiers.
#pragma once

#include <cstddef>

namespace BSE {

// From the system's generator: fit for secrets. Throws the error of the system when it has none.
void GetRandomBytes(void* buffer, size_t count);

}  // namespace BSE

// A file of the C library as a stream of the C interface.
#pragma once

#include <cstdio>

#include "vorlux.h"

namespace BSE {

// Fills every field. Answers the release function, which closes the file; without `takesOwnership` there is none.
auto InitFileStreamDescriptor(VorluxStreamCallbacks* descriptor, FILE* file, bool takesOwnership) -> void (*)(void*);

}  // namespace BSE

/*
 * Names the library to load and keeps its one instance.
 */
#include "bse/filters/jpx/library.h"

namespace JPX {

CLibrary::CLibrary() : CLazyLibrary("libopenjp2.so.7", "JPX") {}

const CLibrary& CLibrary::Get() {
  // If the constructor throws, the next call tries again.
  static const CLibrary library;
  return library;
}

}  // namespace JPX

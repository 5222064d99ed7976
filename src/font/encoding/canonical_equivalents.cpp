/*
 * Finds the canonical equivalent of a character by binary search in a compiled-in table.
 */
#include "font/encoding/canonical_equivalents.h"

#include <algorithm>
#include <iterator>

namespace PDF {

namespace {

struct SEquivalent {
  unsigned codePoint;
  unsigned equivalent;
};

// Sorted by code point.
constexpr SEquivalent Equivalents[] = {
#include "font/encoding/canonical_equivalents_table.inc"
};

}  // namespace

unsigned GetCanonicalEquivalent(unsigned codePoint) {
  const SEquivalent* found =
      std::lower_bound(std::begin(Equivalents), std::end(Equivalents), codePoint,
                       [](const SEquivalent& entry, unsigned wanted) { return entry.codePoint < wanted; });
  // The search stops at the first entry not below the wanted one, which can be another character
  // or the end; both give 0.
  return found != std::end(Equivalents) && found->codePoint == codePoint ? found->equivalent : 0;
}

}  // namespace PDF

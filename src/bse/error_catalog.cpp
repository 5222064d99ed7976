/*
 * Finds the text of a code by binary search in a table that is built into the program.
 */
#include "bse/error_catalog.h"

#include <algorithm>
#include <iterator>

namespace BSE {
namespace {

struct SMessage {
  unsigned code;
  const char16_t* text;
};

constexpr SMessage Messages[] = {
#include "bse/error_catalog_table.inc"
};

// The search needs this order, so an unsorted table stops the build.
static_assert(std::is_sorted(std::begin(Messages), std::end(Messages),
                             [](const SMessage& a, const SMessage& b) { return a.code < b.code; }));

}  // namespace

const char16_t* FindMessage(unsigned code) {
  auto found = std::lower_bound(std::begin(Messages), std::end(Messages), code,
                                [](const SMessage& message, unsigned sought) { return message.code < sought; });
  // A code that falls in a gap lands on the next higher one.
  if (found == std::end(Messages) || found->code != code) return nullptr;
  return found->text;
}

}  // namespace BSE

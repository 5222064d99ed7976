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

static_assert(std::is_sorted(std::begin(Messages), std::end(Messages),
                             [](const SMessage& a, const SMessage& b) { return a.code < b.code; }));

}  // namespace

const unsigned short* FindMessage(unsigned code) {
  auto found = std::lower_bound(std::begin(Messages), std::end(Messages), code,
                                [](const SMessage& message, unsigned sought) { return message.code < sought; });
  if (found == std::end(Messages) || found->code != code) return nullptr;
  return reinterpret_cast<const unsigned short*>(found->text);
}

}  // namespace BSE

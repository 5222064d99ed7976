// Checks for sizes, counts and depths that come from outside.
#pragma once

#include <cstddef>
#include <cstdint>
#include <initializer_list>
#include <optional>

namespace BSE {

// How deep objects, forms, patterns, masks and other things from a file may lie within each other. Deeper ones are left
// out.
inline constexpr int MaxNesting = 64;

// The product of sizes that are not negative, or nothing when one is negative or the product exceeds the limit.
inline std::optional<int64_t> CheckedMultiply(std::initializer_list<int64_t> factors, int64_t limit = INT64_MAX) {
  bool none = false;
  for (int64_t factor : factors) {
    if (factor < 0) return std::nullopt;
    none |= factor == 0;
  }
  if (none) return 0;
  int64_t product = 1;
  for (int64_t factor : factors)
    if (__builtin_mul_overflow(product, factor, &product) || product > limit) return std::nullopt;
  return product;
}

// Bytes of one row of samples, rounded up to whole bytes; nothing for sizes below 0 and rows above 1 GiB.
inline std::optional<int64_t> RowBytes(int64_t width, int64_t components, int64_t bitsPerComponent) {
  auto bits = CheckedMultiply({width, components, bitsPerComponent}, int64_t(8) << 30);
  if (!bits) return std::nullopt;
  return (*bits + 7) / 8;
}

// Counts how deep a recursion is while it lives: if (CNesting level(depth); !level) return nullptr;
class CNesting {
public:
  explicit CNesting(int& depth, int limit = MaxNesting) : m_depth(depth), m_limit(limit) { ++m_depth; }
  ~CNesting() { --m_depth; }
  CNesting(const CNesting&) = delete;
  CNesting& operator=(const CNesting&) = delete;

  explicit operator bool() const { return m_depth <= m_limit; }

private:
  int& m_depth;
  int m_limit;
};

}  // namespace BSE

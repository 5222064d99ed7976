// From the codes of a text, of one to four bytes, to values: a tree of bytes that also finds where each code ends.
#pragma once

#include <array>
#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "bse/big_endian.h"
#include "bse/error.h"
#include "bse/system/trace.h"

namespace DOC {

using CCodeBytes = std::span<const unsigned char>;

// Codes of one length as big-endian numbers.
struct SCodeRun {
  static constexpr size_t MaxLength = 4;

  // Nothing for codes that are empty, too long, out of order or of different lengths.
  static std::optional<SCodeRun> Make(CCodeBytes low, CCodeBytes high) {
    const SCodeRun run = {BSE::GetNumber(low), BSE::GetNumber(high), int(low.size())};
    if (low.empty() || low.size() > MaxLength || low.size() != high.size() || run.low > run.high) return std::nullopt;
    return run;
  }

  uint32_t low, high;
  int length;
};

// The values of counted runs go up by `value + distance`; types without that are never counted.
template <class Value>
class CCodeMap {
public:
  static constexpr int Unknown = 0, Incomplete = -1;

  // Decodes the code that the bytes begin with. Answers its length, Unknown or Incomplete.
  int Lookup(CCodeBytes bytes, Value& value) const {
    uint32_t node = 0;
    for (size_t i = 0; i < bytes.size(); ++i) {
      const SCell& cell = m_nodes[node][bytes[i]];
      if (cell.kind == Empty) return Unknown;
      if (cell.kind == Child) {
        node = cell.child;
        continue;
      }
      if (bytes.size() - i <= cell.rest) break;
      value = Advance(cell, BSE::GetNumber(bytes.subspan(i + 1, cell.rest))).value;
      return int(i + 1 + cell.rest);
    }
    return Incomplete;
  }

  // Gives the codes the value, or with `counted` values that count up from it. Without `overwrite` codes keep what they
  // have. A map that would outgrow any real font's throws the error for lack of memory.
  void Insert(const SCodeRun& codes, bool counted, const Value& value, bool overwrite) {
    Fill(0, codes, {counted ? Counted : Single, 0, 0, value}, overwrite);
  }
  void Remove(const SCodeRun& codes) { Fill(0, codes, {}, true); }
  // Inserts codes that are given as bytes; false when they make no run.
  bool Insert(CCodeBytes low, CCodeBytes high, bool counted, const Value& value, bool overwrite) {
    const std::optional<SCodeRun> codes = SCodeRun::Make(low, high);
    if (codes) Insert(*codes, counted, value, overwrite);
    return codes.has_value();
  }

private:
  enum EKind : uint8_t { Empty, Single, Counted, Child };
  struct SCell {
    EKind kind = Empty;
    uint8_t rest = 0;    // bytes of the code behind this one
    uint16_t child = 0;  // the node for the next byte
    Value value{};       // of the first code that begins so
  };
  using CNode = std::array<SCell, 256>;
  static constexpr size_t MaxNodes = std::min<size_t>((32 << 20) / sizeof(CNode), UINT16_MAX);

  static SCell Advance(SCell cell, uint32_t distance) {
    if constexpr (requires { cell.value + distance; })
      if (cell.kind == Counted) cell.value = cell.value + distance;
    return cell;
  }

  static void TraceConflict() { BSE::Trace("E", "CMap Decoder", "Code length conflict in CMap"); }

  void Fill(uint32_t node, const SCodeRun& codes, SCell first, bool overwrite) {
    first.rest = uint8_t(codes.length - 1);
    const int shift = 8 * first.rest;
    const uint32_t last = (1u << shift) - 1;  // of the codes below one cell
    for (uint32_t byte = codes.low >> shift; byte <= codes.high >> shift; ++byte) {
      const uint32_t low = std::max(codes.low, byte << shift), high = std::min(codes.high, byte << shift | last);
      const SCell wanted = Advance(first, low - codes.low);
      SCell& cell = m_nodes[node][byte];
      const bool isWhole = high - low == last, hasValue = cell.kind == Single || cell.kind == Counted;
      if (hasValue && cell.rest != first.rest && (isWhole || !overwrite)) TraceConflict();
      if (isWhole && (overwrite || cell.kind == Empty))
        cell = wanted;
      else if (first.rest && (overwrite || !hasValue) && (cell.kind != Empty || wanted.kind != Empty))
        Fill(MakeChild(node, byte), {low & last, high & last, first.rest}, wanted, overwrite);
    }
  }

  // The codes that the cell stood for keep their values, unless they ended there.
  uint32_t MakeChild(uint32_t node, uint32_t byte) {
    SCell old = m_nodes[node][byte];
    if (old.kind == Child) return old.child;
    if (m_nodes.size() == MaxNodes) BSE::ThrowOutOfMemory();
    m_nodes[node][byte] = {Child, 0, uint16_t(m_nodes.size())};
    CNode& child = m_nodes.emplace_back();
    if (old.kind != Empty && !old.rest) TraceConflict();
    if (old.kind != Empty && old.rest--)
      for (uint32_t i = 0; i < child.size(); ++i) child[i] = Advance(old, i << 8 * old.rest);
    return uint32_t(m_nodes.size() - 1);
  }

  std::vector<CNode> m_nodes = std::vector<CNode>(1);
};

}  // namespace DOC

// The adaptive binary arithmetic coder of ITU-T T.88 (the MQ coder), in both directions.
#pragma once

#include <array>
#include <bit>
#include <cstdint>
#include <span>
#include <vector>

namespace JBIG2 {

// What has been learnt about the bits that follow one context: an index into Estimates, whose lowest bit is the more
// probable symbol. All begin as 0. No character type, so that storing one doesn't make the compiler reload everything.
enum class EState : uint8_t {};
using CContexts = std::vector<EState>;

struct SEstimate {
  uint16_t probability;  // of the less probable symbol
  EState afterLikely;
  EState afterUnlikely;
};

inline constexpr auto Estimates = [] {
  struct SRow {
    uint16_t probability;
    uint8_t afterLikely, afterUnlikely, switches;
  };
  constexpr SRow rows[] = {
      {0x5601, 1, 1, 1},   {0x3401, 2, 6, 0},   {0x1801, 3, 9, 0},   {0x0AC1, 4, 12, 0},  {0x0521, 5, 29, 0},
      {0x0221, 38, 33, 0}, {0x5601, 7, 6, 1},   {0x5401, 8, 14, 0},  {0x4801, 9, 14, 0},  {0x3801, 10, 14, 0},
      {0x3001, 11, 17, 0}, {0x2401, 12, 18, 0}, {0x1C01, 13, 20, 0}, {0x1601, 29, 21, 0}, {0x5601, 15, 14, 1},
      {0x5401, 16, 14, 0}, {0x5101, 17, 15, 0}, {0x4801, 18, 16, 0}, {0x3801, 19, 17, 0}, {0x3401, 20, 18, 0},
      {0x3001, 21, 19, 0}, {0x2801, 22, 19, 0}, {0x2401, 23, 20, 0}, {0x2201, 24, 21, 0}, {0x1C01, 25, 22, 0},
      {0x1801, 26, 23, 0}, {0x1601, 27, 24, 0}, {0x1401, 28, 25, 0}, {0x1201, 29, 26, 0}, {0x1101, 30, 27, 0},
      {0x0AC1, 31, 28, 0}, {0x09C1, 32, 29, 0}, {0x08A1, 33, 30, 0}, {0x0521, 34, 31, 0}, {0x0441, 35, 32, 0},
      {0x02A1, 36, 33, 0}, {0x0221, 37, 34, 0}, {0x0141, 38, 35, 0}, {0x0111, 39, 36, 0}, {0x0085, 40, 37, 0},
      {0x0049, 41, 38, 0}, {0x0025, 42, 39, 0}, {0x0015, 43, 40, 0}, {0x0009, 44, 41, 0}, {0x0005, 45, 42, 0},
      {0x0001, 45, 43, 0}, {0x5601, 46, 46, 0}};
  std::array<SEstimate, 2 * std::size(rows)> table{};
  for (unsigned state = 0; state < table.size(); ++state) {
    const SRow& row = rows[state / 2];
    const unsigned likely = state & 1;
    table[state] = {row.probability, EState(row.afterLikely * 2 + likely),
                    EState(row.afterUnlikely * 2 + (likely ^ row.switches))};
  }
  return table;
}();

inline const SEstimate& GetEstimate(EState state) { return Estimates[static_cast<unsigned>(state)]; }
inline unsigned GetLikelyBit(EState state) { return static_cast<unsigned>(state) & 1; }

// The interval of both coders is doubled whenever it falls below this.
inline constexpr uint32_t SmallestInterval = 0x8000;

// Small enough to be copied into registers for a row and back. Goes on for ever: behind the data come 1 bits.
class CArithmeticDecoder {
public:
  explicit CArithmeticDecoder(std::span<const uint8_t> data) : m_next(data.data()), m_end(m_next + data.size()) {
    m_code = Peek(0) << 16;
    TakeByte();
    m_code <<= 7;
    m_bitsLeft -= 7;
  }

  [[gnu::always_inline]] unsigned Decode(EState& state) {
    const SEstimate& estimate = GetEstimate(state);
    const uint32_t probability = estimate.probability;
    const unsigned likely = GetLikelyBit(state);
    m_interval -= probability;
    bool isUnlikely = m_interval < probability;  // the two parts of the interval have changed places
    if (m_code >> 16 >= probability) [[likely]] {
      m_code -= probability << 16;
      if (m_interval >= SmallestInterval) [[likely]]
        return likely;
    } else {
      isUnlikely = !isUnlikely;
      m_interval = probability;
    }
    state = isUnlikely ? estimate.afterUnlikely : estimate.afterLikely;
    Renormalize();
    return likely ^ isUnlikely;
  }

  // Takes `count` (at most 64) times the given bit in one step, if that is what comes and the state stays as it is.
  bool TakeRun(EState state, unsigned bit, unsigned count) {
    const uint32_t step = count * GetEstimate(state).probability;
    if (GetLikelyBit(state) != bit || m_code >> 16 < step || m_interval < SmallestInterval + step) return false;
    m_code -= step << 16;
    m_interval -= step;
    return true;
  }

  // Whether the last byte of the data has been reached.
  bool IsAtEnd() const { return m_end - m_next <= 1; }

private:
  uint32_t Peek(int offset) const { return offset < m_end - m_next ? m_next[offset] : 0xFF; }

  [[gnu::always_inline]] void TakeByte() {
    const bool isStuffed = Peek(0) == 0xFF;
    const uint32_t byte = Peek(1);
    if (isStuffed && byte > 0x8F) {  // a marker: it is never passed
      m_code += 0xFF00;
      m_bitsLeft = 8;
      return;
    }
    ++m_next;
    m_code += byte << (8 + isStuffed);
    m_bitsLeft = 8 - isStuffed;
  }

  [[gnu::always_inline]] void Renormalize() {
    int shift = std::countl_zero(m_interval) - 16;
    m_interval <<= shift;
    while (shift > m_bitsLeft) {
      m_code <<= m_bitsLeft;
      shift -= m_bitsLeft;
      TakeByte();
    }
    m_code <<= shift;
    m_bitsLeft -= shift;
  }

  const uint8_t* m_next;  // the byte taken last
  const uint8_t* m_end;
  uint32_t m_code;
  uint32_t m_interval = SmallestInterval;
  int m_bitsLeft = 0;
};

class CArithmeticEncoder {
public:
  void Encode(EState& state, unsigned bit) {
    const SEstimate& estimate = GetEstimate(state);
    const bool isLikely = bit == GetLikelyBit(state);
    m_interval -= estimate.probability;
    if (isLikely == (m_interval >= estimate.probability))
      m_code += estimate.probability;
    else
      m_interval = estimate.probability;
    if (m_interval >= SmallestInterval) return;
    state = isLikely ? estimate.afterLikely : estimate.afterUnlikely;
    Renormalize();
  }

  // Puts `count` (at most 64) times the given bit in one step, if the state stays as it is that way.
  bool PutRun(EState state, unsigned bit, unsigned count) {
    const uint32_t step = count * GetEstimate(state).probability;
    if (GetLikelyBit(state) != bit || m_interval < SmallestInterval + step) return false;
    m_code += step;
    m_interval -= step;
    return true;
  }

  // The complete data with its end marker. The encoder is used up.
  std::vector<uint8_t> Finish();

private:
  void Renormalize();
  void PutByte();

  std::vector<uint8_t> m_bytes{0};  // the first is a stand-in for the byte before the data
  uint32_t m_code = 0;
  uint32_t m_interval = SmallestInterval;
  int m_bitsLeft = 12;
};

}  // namespace JBIG2

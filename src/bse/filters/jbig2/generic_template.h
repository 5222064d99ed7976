// The four templates of generic regions: which pixels above and to the left of a pixel make its context.
#pragma once

#include <array>
#include <cstdint>

#include "bse/filters/jbig2/bitmap.h"

namespace JBIG2 {

// With its adaptive pixels at their nominal places a template is three unbroken pieces of rows. A context holds them
// one after the other, the pixel to the left in its lowest bit.
struct STemplate {
  struct SPiece {
    int count;  // pixels
    int reach;  // column of the last one, from the pixel's own
  };
  struct SAdaptivePixel {
    SOffset nominal;
    int bit;  // of the context
  };

  SPiece twoAbove, above;
  int left;
  unsigned typicalRowContext;  // for the bit that tells whether a row repeats the one above
  int adaptiveCount;
  std::array<SAdaptivePixel, 4> adaptive;

  constexpr size_t GetContextCount() const { return size_t(1) << (twoAbove.count + above.count + left); }
};

inline constexpr STemplate Templates[] = {
    {{5, 2}, {7, 3}, 4, 0x9B25, 4, {{{{3, -1}, 4}, {{-3, -1}, 10}, {{2, -2}, 11}, {{-2, -2}, 15}}}},
    {{4, 2}, {6, 3}, 3, 0x0795, 1, {{{{3, -1}, 3}}}},
    {{3, 1}, {5, 2}, 2, 0x00E5, 1, {{{{2, -1}, 2}}}},
    {{0, 0}, {6, 2}, 4, 0x0195, 1, {{{{2, -1}, 4}}}},
};

// Makes the contexts along one row, a byte at a time, from words that hold the two rows above. The rows are those of a
// CBitmap: a white byte follows each.
template <int Number>
class CContextWindow {
public:
  CContextWindow(const uint8_t* twoAbove, const uint8_t* above)
      : m_twoAboveRow(twoAbove), m_aboveRow(above), m_twoAbove(twoAbove[0]), m_above(above[0]) {}

  // To be called for each byte of the row in turn, before its contexts are asked for.
  void Enter(size_t byte) {
    m_twoAbove = m_twoAbove << 8 | m_twoAboveRow[byte + 1];
    m_above = m_above << 8 | m_aboveRow[byte + 1];
  }

  // For pixel 0 to 7 of the byte.
  unsigned GetContext(int pixel) const {
    return (GetPiece(m_twoAbove, Shape.twoAbove, pixel) << Shape.above.count | GetPiece(m_above, Shape.above, pixel))
               << Shape.left |
           (m_left & Mask(Shape.left));
  }
  void AddPixel(unsigned bit) { m_left = m_left << 1 | bit; }
  // The last eight pixels added.
  uint8_t GetByte() const { return static_cast<uint8_t>(m_left); }

  // Whether everything around the byte has one colour, that of the pixel to its left. Then all its contexts are the
  // same as long as that colour goes on.
  bool IsPlain() const {
    const uint32_t color = -(m_left & 1);
    return !((m_twoAbove ^ color) & Surroundings(Shape.twoAbove)) && !((m_above ^ color) & Surroundings(Shape.above)) &&
           !((m_left ^ color) & Mask(Shape.left));
  }
  unsigned GetLastPixel() const { return m_left & 1; }
  void AddPlainByte() { m_left = -(m_left & 1); }

private:
  static constexpr STemplate Shape = Templates[Number];
  static constexpr int FirstPixelBit = 15;  // a word holds the byte before, the byte itself and the next

  static constexpr uint32_t Mask(int count) { return (1u << count) - 1; }
  static constexpr uint32_t Surroundings(STemplate::SPiece piece) {
    return piece.count ? Mask(piece.count + 7) << (FirstPixelBit - 7 - piece.reach) : 0;
  }
  static unsigned GetPiece(uint32_t word, STemplate::SPiece piece, int pixel) {
    return word >> (FirstPixelBit - pixel - piece.reach) & Mask(piece.count);
  }

  const uint8_t* m_twoAboveRow;
  const uint8_t* m_aboveRow;
  uint32_t m_twoAbove;
  uint32_t m_above;
  uint32_t m_left = 0;
};

}  // namespace JBIG2

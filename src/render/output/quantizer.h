// Chooses the palette of an image with few colours.
//
// Rows are counted first, then the palette is made, then colours are looked up. Images of at most 256 colours keep them
// exactly; others are reduced by median cut over a histogram of 32 x 64 x 32 cells, whatever the size of the image.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

namespace PDF {

class CHeckbert {
public:
  // Counts pixels of three bytes: red, green, blue.
  void AddRow(const unsigned char* pixels, int width);

  // Whether the colours counted so far fit into a palette of that many entries.
  bool CanMapExactly(int colors) const { return m_distinctCount <= colors; }

  // Makes a palette of at most 256 entries; entries that are not needed are black. For dithering a palette of at most
  // 16 entries is a fixed one that spans all colours.
  void CreatePalette(int colors, bool forDithering);

  // Whether the palette holds the very colours that were counted.
  bool IsExact() const { return m_isExact; }

  // Red, green and blue of each entry.
  const unsigned char* GetPalette() const { return m_palette.data(); }

  // The nearest entry. Colours of one histogram cell share the entry that was found for the first of them.
  int GetIndex(unsigned char r, unsigned char g, unsigned char b) {
    uint16_t& known = m_cells[Cell(r >> 3, g >> 2, b >> 3)];
    return known != Unknown ? known : known = FindNearest(r, g, b);
  }

  // The nearest entry for each pixel of a row.
  void MapRow(const unsigned char* pixels, int width, unsigned char* indexes);

private:
  // Bounds are inclusive; after Shrink the box can be cut behind its median along the split axis.
  struct SBox {
    std::array<int, 3> low{0, 0, 0};
    std::array<int, 3> high{31, 63, 31};
    std::array<int, 3> median{0, 0, 0};
    int splitAxis = -1;
    uint64_t pixels = 0;
  };
  static constexpr int Cells = 32 * 64 * 32;
  static constexpr int TooMany = 257;
  static constexpr uint16_t Unknown = 0xFFFF;

  static int Cell(int r5, int g6, int b5) { return (b5 * 64 + g6) * 32 + r5; }
  void AddDistinct(uint32_t color);
  void SetEntry(int index, int r, int g, int b);
  uint16_t FindNearest(int r, int g, int b) const;
  void Shrink(SBox& box) const;
  void CutMedians(int colors);

  std::vector<uint16_t> m_cells;               // pixels in each cell, then the palette entry of each cell
  std::array<uint32_t, TooMany> m_distinct{};  // sorted, packed as r | g << 8 | b << 16
  int m_distinctCount = 0;                     // TooMany: more than a palette can hold
  std::array<unsigned char, 256 * 3> m_palette{};
  int m_paletteSize = 0;
  bool m_isExact = false;
};

}  // namespace PDF

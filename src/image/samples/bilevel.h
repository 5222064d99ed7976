// Rows of 8-bit gray become rows of one bit for each pixel, packed from the highest bit on and padded with zeros.
//
// Error diffusion changes the rows that it is given, and needs DitherPadding bytes to spare on both sides of each. The
// other methods only read, but that far beyond the end too.
#pragma once

#include <array>
#include <cstddef>
#include <vector>

namespace PDF {

inline constexpr int DitherPadding = 64;

// In bilevel rows 1 is light. Screens and cells have 4 x 4 pixels; y is the number of the row.
void PackByThreshold(const unsigned char* gray, int width, unsigned char threshold, unsigned char* packed);
void PackByOrderedScreen(const unsigned char* gray, int width, int y, unsigned char* packed);
void PackByClusteredScreen(const unsigned char* gray, int width, int y, unsigned char* packed);

// Every cell gets as many light pixels as its average asks for. `cellRows` are the rows of the cells that row y runs
// through, null below the image. The screen may have its rows and columns exchanged.
void PackByCells(const std::array<const unsigned char*, 4>& cellRows, int width, int y, unsigned char* packed,
                 bool isTransposed = false);

// Below the image any rows will do.
void PackByFloydSteinberg(unsigned char* gray, unsigned char* below, int width, unsigned char* packed);
void PackByAtkinson(unsigned char* gray, unsigned char* below, unsigned char* third, int width, unsigned char* packed);

// Base of those who dither an image from the top down. Only the few rows that a method looks at are held.
class CDitherer {
public:
  enum EDithering { Threshold, FloydSteinberg, Halftone, Ordered, Clustered1, Clustered2, Atkinson };

protected:
  struct SSettings {
    int width, height, components;
    int method;  // unknown ones count as Threshold
    unsigned char threshold;
    bool transposesCells = false;
  };

  ~CDitherer() = default;

  // Before the first row, and to begin again.
  void StartDithering(const SSettings& settings);
  // Asked once for each row, in their order. Followed by DitherPadding bytes; null when the image ends early.
  virtual const unsigned char* GetSourceRow(int y) = 0;

  // A copy of a row that dithering may change. The last WindowRows rows are kept; those below the image hold anything.
  unsigned char* GetWindowRow(int y);
  // False below the image.
  bool PackBilevel(int y, unsigned char* packed);

private:
  static constexpr int WindowRows = 4;

  bool PackInWindow(int y, unsigned char* packed);

  SSettings m_settings{};
  std::vector<unsigned char> m_window;
  int m_windowEnd = 0;  // the first row that was not copied yet
};

}  // namespace PDF

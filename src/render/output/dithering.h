// Rows of 8-bit samples become rows of fewer bits, packed from the highest bit on and padded with zeros.
//
// Error diffusion changes the rows that it is given, and needs REN::RowPadding bytes to spare on both sides of each.
// The other methods only read, but that far beyond the end too.
#pragma once

#include <array>

namespace PDF {

class CHeckbert;

// Gray of 2 to 7 bits.
void PackGray(const unsigned char* gray, int width, int bits, unsigned char* packed);

// In bilevel rows 1 is light. Screens and cells have 4 x 4 pixels; y is the number of the row.
void PackByThreshold(const unsigned char* gray, int width, unsigned char threshold, unsigned char* packed);
void PackByOrderedScreen(const unsigned char* gray, int width, int y, unsigned char* packed);
void PackByClusteredScreen(const unsigned char* gray, int width, int y, unsigned char* packed);

// Every cell gets as many light pixels as its average asks for. `cellRows` are the rows of the cells that row y runs
// through, null below the image.
void PackByCells(const std::array<const unsigned char*, 4>& cellRows, int width, int y, unsigned char* packed);

// Below the image any rows will do.
void PackByFloydSteinberg(unsigned char* gray, unsigned char* below, int width, unsigned char* packed);
void PackByAtkinson(unsigned char* gray, unsigned char* below, unsigned char* third, int width, unsigned char* packed);

// One palette index for each RGB pixel, with Floyd-Steinberg diffusion.
void DiffuseToPalette(unsigned char* rgb, unsigned char* below, int width, CHeckbert& palette, unsigned char* indexes);

}  // namespace PDF

// Rows of 8-bit samples become rows of fewer bits, packed from the highest bit on and padded with zeros.
//
// Error diffusion changes the rows that it is given, and needs a pixel to spare on both sides of each.
#pragma once

#include "image/samples/bilevel.h"

namespace PDF {

class CHeckbert;

// Gray of 2 to 7 bits.
void PackGray(const unsigned char* gray, int width, int bits, unsigned char* packed);

// One palette index for each RGB pixel, with Floyd-Steinberg diffusion.
void DiffuseToPalette(unsigned char* rgb, unsigned char* below, int width, CHeckbert& palette, unsigned char* indexes);

}  // namespace PDF

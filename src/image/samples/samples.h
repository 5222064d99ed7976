// Rows of samples of 1 to 16 bits, packed from the highest bit on, and how large an image of them may be.
#pragma once

#include <cstddef>
#include <cstdint>

#include "bse/packed_samples.h"

namespace PDF {

using BSE::GetBits;
using BSE::GetSample;
using BSE::PutBits;
using BSE::PutSample;

// One byte for each sample: stretched to 0..255 from fewer bits, cut to the highest 8 from more.
void SamplesToBytes(const unsigned char* row, size_t count, int bits, unsigned char* bytes);
// One byte for each index, which keeps its value.
void IndexesToBytes(const unsigned char* row, size_t count, int bits, unsigned char* bytes);

// Drops the opacity that follows the 8-bit colours of each pixel, after laying them on white. Works in place too.
void LayOnWhite(const unsigned char* row, size_t pixels, int colors, unsigned char* target);

// The most that a compression can make of one byte.
enum EExpansion { NoExpansion = 1, RunExpansion = 128, DictionaryExpansion = 4096, AnyExpansion = 65536 };

// Whether `dataSize` bytes of a file (-1 unknown) can hold an image of that many: a small file must not claim a huge
// one.
bool CanHoldImage(int64_t dataSize, int64_t expansion, int64_t imageSize);

}  // namespace PDF

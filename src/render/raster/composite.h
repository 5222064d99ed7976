// Inner loops over rows of pixels with 1, 3 or 4 components.
//
// They work in whole blocks and may read up to a block beyond the end of every row. Rows of colours are written back
// unchanged there; rows of weights that are results may be overwritten up to the end of the block.
#pragma once

#include "render/raster/span.h"

namespace REN {

// One colour for the pixels of a block.
struct SSolidBlock {
  SSolidBlock() = default;
  SSolidBlock(const Byte* pixel, int components);

  alignas(16) Byte bytes[BlockPixels * MostComponents + MostComponents] = {};
};

// row = row * (255 - weight) + source * weight. `solid`: the source is one block of equal pixels.
void MixRow(Byte* row, const Byte* source, bool solid, const Byte* weights, int count, int components);

// Mixes with one weight for all pixels; 255 copies.
void MixRow(Byte* row, const Byte* source, bool solid, unsigned weight, int count, int components);

// A solid colour through a raster of weights, onto the pixels from x on of `height` rows: the way of glyphs.
void MixRows(Byte* const* rows, int x, const SSolidBlock& color, const Byte* weights, size_t stride, int count,
             int height, int components);

// Lays a source on pixels that have an alpha of their own, and updates that.
void CoverRow(Byte* row, Byte* alpha, const Byte* source, bool solid, const Byte* weights, int count, int components);

// The colours as they look on white paper. The result is a row of its own.
void LayOnWhite(const Byte* colors, const Byte* alpha, Byte* result, int count, int components);

// The gray of RGB pixels, or of CMYK pixels that are stored as light; a copy of gray ones.
void ConvertToGray(const Byte* colors, Byte* gray, int count, int components);
void ConvertGrayToRGB(const Byte* gray, Byte* colors, int count);

// The entries of a table, each MostComponents bytes wide, one after the other.
void LookUpColors(const Byte (*table)[MostComponents], const Byte* indexes, Byte* colors, int count, int components);

// result = a * b, and result = a + b - a * b. The result may be a.
void MultiplyRows(Byte* result, const Byte* a, const Byte* b, int count);
void MultiplyRows(Byte* result, const Byte* a, unsigned factor, int count);
void UniteRows(Byte* result, const Byte* a, const Byte* b, int count);

// The coverage that two spans of the same pixels have together. Its mask may be one of theirs, or the buffer.
SSpan Multiply(const SSpan& a, const SSpan& b, Byte* buffer);

// shares = 255 * parts / wholes, for parts that are no larger than their wholes.
void DivideRows(Byte* shares, const Byte* parts, const Byte* wholes, int count);

// Narrows [first, last) by the whole blocks at its ends in which all weights are 0.
void SkipEmptyBlocks(const Byte* weights, int& first, int& last);

}  // namespace REN

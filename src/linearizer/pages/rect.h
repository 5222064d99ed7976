// A rectangle of the older object library, as PDF lists it.
#pragma once

#include <array>

#include "linearizer/core/value.h"

struct PDRect {
  float x0 = 0, y0 = 0, x1 = 0, y1 = 0;

  float GetWidth() const { return x1 - x0; }
  float GetHeight() const { return y1 - y0; }
  std::array<float, 4> GetNumbers() const { return {x0, y0, x1, y1}; }
  bool operator==(const PDRect&) const = default;
};

inline void ClearRect(PDRect& rect) { rect = {}; }
inline bool IsEmptyRect(const PDRect& rect) { return rect == PDRect(); }

// What the array lacks is 0. The file resolves references.
PDRect ReadRect(const PDValue& array, PDFile* file);
PDValuePtr NewRectArrayValue(const PDRect& rect);
void WriteRectArray(PDFile& output, const PDRect& rect);

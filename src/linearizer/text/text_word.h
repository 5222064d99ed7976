// What the text scanner finds: the text of one show operator, or its part between two wide gaps. It may hold blanks.
// Lengths are in the default space of the page.
#pragma once

#include <deque>

#include "bse/geometry.h"
#include "linearizer/text/text.h"

struct PDTextWord : PDText {
  PDTextWord() = default;
  PDTextWord(const PDTextWord& other) : PDText() { *this = other; }
  PDTextWord(PDTextWord&&) = default;
  PDTextWord& operator=(const PDTextWord&) = default;
  PDTextWord& operator=(PDTextWord&&) = default;

  double GlyphEnd(int64_t i) const { return WidthOfFirst(i) + WidthAt(i); }

  BSE::CMatrix matrix{0, 0, 0, 0, 0, 0};  // of the text, with the word's start on the baseline as its origin
  PDString fontName;                      // "BaseFont"
  double size = 0;
  double width = 0;    // without the last spacing
  unsigned angle = 0;  // of the baseline, in whole degrees from 0 to 359
  bool isBold = false, isItalic = false;
  double spaceWidth = 0;  // in text space
};

using PDWordQueue = std::deque<PDTextWord>;

// How text is set at one point of a content stream.
#pragma once

#include "bse/geometry.h"
#include "linearizer/text/font_data.h"

struct PDTextState : PDTextSpacing {
  void Reset();  // all but the font's name
  void ResetMatrix() { matrix = {}; }

  // Gives a run of the font's codes its widths and spacings. Answers their sum without the last spacing.
  double SetWidths(PDText& run, const PDFontData& font) const;
  // The width of a text, without the character spacing behind it. For each glyph, `ends` gets where it ends, and
  // `widths` how far it is to the next one.
  double MeasureText(PDString text, const PDFontData& font, std::vector<float>* ends = nullptr,
                     std::vector<float>* widths = nullptr, bool isEncoded = false) const;

  double leading = 0;
  BSE::CMatrix matrix;                 // of the start of the line
  const PDFontData* record = nullptr;  // of the font; looked up when text is shown
  PDString fontName;                   // in the resources, without "/"
};

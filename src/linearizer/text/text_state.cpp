/*
 * Gives runs of font codes their advances under the current text state. MeasureText encodes the
 * text unless that is done already, lets SetWidths fill in widths and spacings, and adds them up
 * glyph by glyph. Reset keeps just the font's name, so the font record has to be looked up again.
 */
#include "linearizer/text/text_state.h"

static int GetSpaceCode(const PDFontData& font) {
  if (font.IsTwoByte()) return ' ';
  PDText space;
  font.Decode(" ", space);
  return space.CharAt(0);
}

void PDTextState::Reset() {
  PDTextState fresh;
  fresh.fontName = std::move(fontName);
  *this = std::move(fresh);
}

double PDTextState::SetWidths(PDText& run, const PDFontData& font) const {
  const int space = GetSpaceCode(font);
  run.ClearAdvances();
  for (int64_t i = 0; i < font.CharCount(run); ++i) {
    const int code = font.CharAt(run, i);
    run.AppendAdvance(GetWidth(font.GetWidth(code)), GetSpacing(code == space));
  }
  return run.TotalWidth() - run.SpacingAt(-1);
}

double PDTextState::MeasureText(PDString text, const PDFontData& font, std::vector<float>* ends,
                                std::vector<float>* widths, bool isEncoded) const {
  if (!isEncoded) font.EncodeText(text);
  PDText run;
  run.assign(text);
  SetWidths(run, font);
  const int64_t count = font.CharCount(run);
  if (ends) ends->resize(count);
  if (widths) widths->resize(count);
  double start = 0;
  for (int64_t i = 0; i < count; ++i) {
    if (ends) (*ends)[i] = static_cast<float>(start + run.WidthAt(i));
    // Two glyphs of width 5 with spacing 1 get ends of 5 and 11 and widths of 6 and 5; the sum of
    // 12 less the last spacing gives 11.
    if (widths) (*widths)[i] = static_cast<float>(run.WidthAt(i) + (i + 1 < count ? run.SpacingAt(i) : 0));
    start += run.WidthAt(i) + run.SpacingAt(i);
  }
  return count ? start - GetSpacing(false) : 0;
}

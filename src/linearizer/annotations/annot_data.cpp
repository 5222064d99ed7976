/*
 * Writes the entries that depend on an annotation's kind. The base class gives subtype, rectangle,
 * border and action; links then add a destination, and notes their title and text. Border styles
 * and colours arrive packed in integers and are taken apart here.
 */
#include "linearizer/annotations/annot_data.h"

#include <algorithm>

#include "linearizer/core/file.h"

namespace {

// Maps 0 to 9 onto 0 to 1 in tenths, except that 9 is full strength: 4 gives "0.4", 9 gives "1".
PDString ColorDigitText(uint32_t digit) {
  return digit == 0 ? "0" : digit == 9 ? "1" : "0." + PDString::FromInteger(digit);
}

// All that stands between the width and the last bracket.
void WriteBorderStyle(PDFile& output, uint32_t code) {
  constexpr std::string_view Colors[] = {"] /C [1 0 0", "] /C [0 1 0", "] /C [0 0 1"};
  if (code == Border::Plain) return;
  if (code <= Border::SolidBlue) {
    // Odd codes are dashed, and two neighbours share a colour: 3 and 4 both give index 1, green.
    // The text closes the border array and leaves the colour array open for the caller's bracket.
    output.WriteString(PDString(code % 2 ? "[1 2] " : "", Colors[(code - 1) / 2]));
    return;
  }
  // The decimal digits from the right are red, green, blue, dash and gap. 32905 gives the dash "[
  // 2 3]" and the colour 0.5 0 1. A dash needs both of its digits.
  const uint32_t dash = code / 1000 % 10, gap = code / 10000 % 10;
  if (dash && gap) output.WriteString("[ " + PDString::FromInteger(dash) + " " + PDString::FromInteger(gap) + "]");
  output.WriteString("] /C [" + ColorDigitText(code % 10) + " " + ColorDigitText(code / 10 % 10) + " " +
                     ColorDigitText(code / 100 % 10));
}

std::shared_ptr<PDAction> MakeGoToAction(const PDString& file, int64_t page, PDDest dest) {
  // The page given here replaces the one inside the destination. An empty file name means the same
  // document.
  dest.page = page;
  if (file.empty()) return std::make_shared<PDGoToAction>(dest);
  return std::make_shared<PDGoToRAction>(file, dest);
}

}  // namespace

PDColor PDColor::Read(const PDValue& array, PDFile* file) {
  // Borrows the reader for rectangles, as a colour is also a row of numbers; the fourth is
  // ignored.
  const PDRect numbers = ReadRect(array, file);
  auto clamp = [](float component) { return std::clamp(component, 0.f, 1.f); };
  return {clamp(numbers.x0), clamp(numbers.y0), clamp(numbers.x1)};
}

PDColor PDColor::Unpack(int32_t packed) {
  // The shift binds tighter than the mask. Red is the lowest byte, so 0x0000FF is pure red; the
  // top byte is ignored.
  auto get = [&](int shift) { return static_cast<float>(packed >> shift & 0xFF) / 255; };
  return {get(0), get(8), get(16)};
}

int32_t PDColor::Pack(float scale, float offset) const {
  // The conversion cuts off decimals, so an offset of 0.5 rounds: with scale 255, 0.5 becomes 128.
  // Results must stay within 0 to 255, or they spill into the neighbouring colour.
  auto toByte = [&](float component) { return static_cast<int32_t>(component * scale + offset); };
  return toByte(red) | toByte(green) << 8 | toByte(blue) << 16;
}

void Border::Write(PDFile& output) const {
  // A negative radius leaves out the border array, but the extra text is still written.
  if (horizontalRadius >= 0) {
    output.WriteToken("/Border [");
    for (int32_t number : {horizontalRadius, verticalRadius, width}) output.WriteInteger(number);
    WriteBorderStyle(output, style & 0xFFFFFF);
    output.WriteLine({"]"});
  }
  if (!extra.empty()) output.WriteString(extra);
}

std::string_view PDAnnotData::GetSubtype() const {
  if (!subtype.empty() && subtype != "null") return subtype;
  return m_kind == Text ? "/Text" : "/Link";
}

void PDAnnotData::WriteEntries(PDFile& output) const {
  output.WriteLine({"/Subtype", GetSubtype()});
  output.WriteToken("/Rect");
  WriteRectArray(output, rect);
  output.WriteEOL();
  border.Write(output);
  if (!m_action) return;
  m_action->Write(&output);
  output.WriteEOL();
}

void PDLinkData::WriteEntries(PDFile& output) const {
  PDAnnotData::WriteEntries(output);
  // Also true when all four numbers are zero.
  const bool isOnlyHeight = fitRect == PDRect{.y0 = fitRect.y0};
  PDDest dest(PDDest::XYZ, page);
  // A top other than 0 wins over the rectangle; left alone does not count. Next, a rectangle with
  // more than y0 set gives FitR. One with y0 alone, if it is not taken as empty, gives FitH at
  // that height. Otherwise the plain XYZ stays.
  if (top) {
    dest = PDDest::AtPoint(PDDest::XYZ, page, left, top);
  } else if (!isOnlyHeight) {
    dest = PDDest(PDDest::FitR, page, fitRect);
  } else if (!IsEmptyRect(fitRect)) {
    dest = PDDest(PDDest::FitH, page, fitRect.y0);
  }
  if (!isPageReference) dest.kind |= PDDest::PageAsNumber;
  output.WriteToken("/Dest [");
  dest.WriteArrayBody(output);
  output.WriteLine({"]"});
}

void PDTextData::WriteEntries(PDFile& output) const {
  PDAnnotData::WriteEntries(output);
  if (!title.empty()) {
    output.WriteToken("/T");
    output.WriteStringBytes(title);
  }
  // Written even when empty, unlike the title.
  output.WriteToken("/Contents");
  output.WriteStringBytes(contents);
}

// The action is made from the parameters, because the base class is initialized before the
// members.
PDGoToData::PDGoToData(const PDRect& rect, Border border, const PDString& file, int64_t page, PDDest dest)
    : PDAnnotData(GoTo, rect, std::move(border), MakeGoToAction(file, page, dest)), file(file), page(page) {}

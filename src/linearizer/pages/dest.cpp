/*
 * Reads and writes destinations by one table of fits, whose member pointers say which coordinates
 * follow a name, and in what order. ReadFit fills the fields through it and FitText prints them
 * through it, so the two agree. The array writers put the page before that text, and PDDestRef
 * chooses between such an array and a name.
 */
#include "linearizer/pages/dest.h"

#include <algorithm>

#include "linearizer/core/file.h"

namespace {

struct SPDFitForm {
  char name[7];
  float PDDest::*coordinates[4];
};

// In the order of the enum, since ReadFit makes the position the kind and FitText uses the fit as
// an index.
constexpr SPDFitForm PDFitForms[PDDest::NoFit] = {
    {"/XYZ", {&PDDest::left, &PDDest::top, &PDDest::zoom}},
    {"/Fit", {}},
    {"/FitH", {&PDDest::top}},
    {"/FitV", {&PDDest::left}},
    {"/FitR", {&PDDest::left, &PDDest::bottom, &PDDest::right, &PDDest::top}},
    {"/FitB", {}},
    {"/FitBH", {&PDDest::top}},
    {"/FitBV", {&PDDest::left}},
};

}  // namespace

PDDest::PDDest(uint32_t kind, int64_t page, float value) : kind(kind), page(page) {
  if (GetFit() == FitH || GetFit() == FitBH) top = value;
  if (GetFit() == FitV || GetFit() == FitBV) left = value;
}

PDDest::PDDest(uint32_t kind, int64_t page, const PDRect& view)
    : kind(kind), left(view.x0), right(view.x1), top(view.y1), bottom(view.y0), page(page) {}

PDDest PDDest::AtPoint(uint32_t kind, int64_t page, int left, int top) {
  return {kind, page, PDRect{.x0 = static_cast<float>(left), .y1 = static_cast<float>(top)}};
}

bool PDDest::ReadFit(const PDValue* name) {
  const auto form = std::ranges::find_if(PDFitForms, [&](auto& known) { return name && name->Is(known.name); });
  if (form == std::end(PDFitForms)) return false;
  // Sets a bare fit, which drops PageAsNumber: a kind of 258 that reads "/FitH" becomes 2.
  kind = static_cast<uint32_t>(form - PDFitForms);
  const PDValue* element = name;
  for (const auto coordinate : form->coordinates) {
    // OrNone gives a short array a value to step on from, in place of a null pointer.
    element = &PDValue::OrNone(element->Next());
    if (coordinate) this->*coordinate = kind == XYZ ? ReadCoordinate(*element) : element->GetReal();
  }
  return true;
}

PDString PDDest::FitText() const {
  constexpr float HighestNull = -1e6f;
  if (GetFit() >= NoFit) return {};
  // Null is far below the limit. Left and top count as unset when both are 0, so with zoom 0 the
  // text is "/XYZ null null null", while left 0 with top 700 keeps both numbers.
  auto isNull = [&](float PDDest::*coordinate) {
    return coordinate == &PDDest::zoom ? zoom <= 0 : this->*coordinate <= HighestNull || (left == 0 && top == 0);
  };
  PDString text = PDFitForms[GetFit()].name;
  for (const auto coordinate : PDFitForms[GetFit()].coordinates)
    if (coordinate)
      text += GetFit() == XYZ && isNull(coordinate) ? " null" : " " + PDString::FromReal(this->*coordinate);
  return text;
}

PDString PDDest::ToText() const { return PDString::FromInteger(page) + " " + FitText(); }

void PDDest::WriteArrayBody(PDFile& output) const {
  // PageAsNumber is added to the fit, so a kind of 257 is Fit with a plain page number.
  if (kind >= PageAsNumber)
    output.WriteInteger(page);
  else
    output.WritePageRef(page);
  output.WriteString(FitText());
}

void PDDest::WriteArray(PDFile& output) const {
  output.WriteToken("[");
  WriteArrayBody(output);
  output.WriteToken("]");
}

void PDDestRef::WriteValue(PDFile& output) const {
  if (form == Named)
    output.WriteStringBytes(name);
  else
    dest.WriteArray(output);
}

void PDDestRef::WriteDestEntry(PDFile& output) const {
  output.WriteToken("/Dest");
  WriteValue(output);
}

float ReadCoordinate(const PDValue& value) { return value.Is("null") ? PDDest::Null : value.GetReal(); }

PDString PageNumberText(int64_t page) { return page ? PDString::FromInteger(page) : "null"; }

// A 0 becomes "null" here: left 0 and top 700 give "/XYZ null 700 null".
void WriteXYZInts(PDFile& output, int left, int top) {
  for (const PDString& token : {PDString("/XYZ"), PageNumberText(left), PageNumberText(top), PDString("null")})
    output.WriteString(token);
}

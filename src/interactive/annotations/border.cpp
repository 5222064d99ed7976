#include "interactive/annotations/border.h"

#include <algorithm>

#include "interactive/annotations/annotation.h"
#include "pdf/object/values.h"

namespace PDF {

BSE::CObjectPtr<CBaseAnnotBorder> CBaseAnnotBorder::Create(const CObjectPtr& annotation) {
  if (CObjectPtr style = annotation["BS"]) return new CAnnotBorderStyle(style);
  return new CAnnotBorder(annotation["Border"]);
}

void CBaseAnnotBorder::ReadDashes(const CObjectPtr& array) {
  m_dashCount = array->IsArray() ? std::min(array->GetSize(), MostDashes) : 0;
  for (size_t i = 0; i < m_dashCount; ++i) m_dashes[i] = array[static_cast<int>(i)]->GetRealValue();
}

// The array begins with two radii for the corners, which nobody draws.
CAnnotBorder::CAnnotBorder(const CObjectPtr& array) {
  m_width = GetReal(array[2], UsualWidth);
  if (array->GetSize() == 4) ReadDashes(array[3]);
  if (std::ranges::all_of(GetDashes(), [](double length) { return length > 0; })) return;
  m_width = 0;
  m_dashCount = 0;
}

CAnnotBorderStyle::CAnnotBorderStyle(const CObjectPtr& dictionary) {
  constexpr const char* Styles[] = {"S", "D", "B", "I", "U"};
  constexpr double UsualDash = 3;
  m_width = GetReal(dictionary["W"], UsualWidth);
  m_style = EStyle(FindName(dictionary["S"], Styles, Solid));
  if (CObjectPtr dashes = dictionary["D"])
    ReadDashes(dashes);
  else if (m_style == Dashed)
    m_dashes[m_dashCount++] = UsualDash;
}

int CAppearanceCharacts::GetRotation() const {
  int angle = BSE::NormalizeDegrees(Get("R")->GetIntegerValue());
  return angle % 90 == 0 ? angle : 0;
}

DOC::CColor CAppearanceCharacts::GetDeviceColor(const char* key) const {
  DOC::CColor color = ReadColor(Get(key));
  return color.GetCount() == 1 || color.GetCount() == 3 || color.GetCount() == 4 ? color : DOC::CColor();
}

}  // namespace PDF

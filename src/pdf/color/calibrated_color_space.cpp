/*
 * Reads the parameters of CalGray, CalRGB and Lab spaces from the dictionary in the second array
 * element and builds a colour profile from them. The base constructor reads the white and black
 * points first, and the derived ones then add their own values and call SetProfile last, since the
 * profile is made from the members as they are at that moment. The black point goes into none of
 * the profiles.
 */
#include "pdf/color/calibrated_color_space.h"

#include <algorithm>

namespace PDF {
namespace {

// Missing elements count as 0. Anything but an array leaves the values alone.
void ReadNumbers(const CObjectPtr& array, double* values, int count) {
  if (!array->IsArray()) return;
  for (int i = 0; i < count; ++i) values[i] = array[i]->GetRealValue();
}

}  // namespace

CCalibratedColorSpace::CCalibratedColorSpace(CDocument* document, const CObjectPtr& object)
    : CColorSpace(document, object) {
  ReadNumbers(object[1]["WhitePoint"], m_whitePoint, 3);
  ReadNumbers(object[1]["BlackPoint"], m_blackPoint, 3);
}

CCalGrayColorSpace::CCalGrayColorSpace(CDocument* document, const CObjectPtr& object)
    : CCalibratedColorSpace(document, object) {
  // A gamma that is no number leaves the default of 1.
  if (const CObjectPtr gamma = object[1]["Gamma"]; gamma->IsNumber()) m_gamma = gamma->GetRealValue();
  SetProfile(m_cms->CreateCalGrayProfile(m_whitePoint, m_gamma), DOC::FormatGray);
}

CCalRGBColorSpace::CCalRGBColorSpace(CDocument* document, const CObjectPtr& object)
    : CCalibratedColorSpace(document, object) {
  ReadNumbers(object[1]["Gamma"], m_gamma, 3);
  ReadNumbers(object[1]["Matrix"], m_matrix, 9);
  SetProfile(m_cms->CreateCalRGBProfile(m_whitePoint, m_matrix, m_gamma), DOC::FormatRGB);
}

void CCalRGBColorSpace::GetMatrix(double matrix[9]) const { std::copy_n(m_matrix, 9, matrix); }

CLabColorSpace::CLabColorSpace(CDocument* document, const CObjectPtr& object)
    : CCalibratedColorSpace(document, object) {
  double ranges[6] = {0, 100, -100, 100, -100, 100};
  // The first pair belongs to L* and is fixed. A Range of -1 1 -1 1 thus gives 0 100 -1 1 -1 1.
  ReadNumbers(object[1]["Range"], ranges + 2, 4);
  SetRanges(ranges);
  SetProfile(m_cms->CreateLabProfile(m_whitePoint), DOC::FormatLab);
}

}  // namespace PDF

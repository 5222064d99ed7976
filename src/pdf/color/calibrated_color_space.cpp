#include "pdf/color/calibrated_color_space.h"

#include <algorithm>

#include "pdf/document/document.h"

namespace PDF {
namespace {

// Missing elements count as 0. Anything but an array leaves the values alone.
void ReadNumbers(const CObjectPtr& array, double* values, int count) {
  if (!array->IsArray()) return;
  for (int i = 0; i < count; ++i) values[i] = array[i]->GetRealValue();
}

void Copy(const double values[3], DOC::CColor& color) { color = {values[0], values[1], values[2]}; }

}  // namespace

CCalGrayColorSpace::CCalGrayColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()), CColorSpace(document, object) {
  CObjectPtr parameters = object[1];
  ReadNumbers(parameters["WhitePoint"], m_whitePoint, 3);
  ReadNumbers(parameters["BlackPoint"], m_blackPoint, 3);
  if (CObjectPtr gamma = parameters["Gamma"]; gamma->IsNumber()) m_gamma = gamma->GetRealValue();
  SetProfile(m_cms->CreateCalGrayProfile(m_whitePoint, m_gamma), DOC::kFormatGray);
}

void CCalGrayColorSpace::GetWhitePoint(DOC::CColor& color) const { Copy(m_whitePoint, color); }
void CCalGrayColorSpace::GetBlackPoint(DOC::CColor& color) const { Copy(m_blackPoint, color); }

CCalRGBColorSpace::CCalRGBColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()), CColorSpace(document, object) {
  CObjectPtr parameters = object[1];
  ReadNumbers(parameters["WhitePoint"], m_whitePoint, 3);
  ReadNumbers(parameters["BlackPoint"], m_blackPoint, 3);
  ReadNumbers(parameters["Gamma"], m_gamma, 3);
  ReadNumbers(parameters["Matrix"], m_matrix, 9);
  SetProfile(m_cms->CreateCalRGBProfile(m_whitePoint, m_matrix, m_gamma), DOC::kFormatRGB);
}

const char* CCalRGBColorSpace::GetComponentName(int index) const {
  static constexpr const char* names[] = {"Red", "Green", "Blue"};
  return index >= 0 && index < 3 ? names[index] : nullptr;
}

void CCalRGBColorSpace::GetWhitePoint(DOC::CColor& color) const { Copy(m_whitePoint, color); }
void CCalRGBColorSpace::GetBlackPoint(DOC::CColor& color) const { Copy(m_blackPoint, color); }
void CCalRGBColorSpace::GetGamma(DOC::CColor& color) const { Copy(m_gamma, color); }
void CCalRGBColorSpace::GetMatrix(double matrix[9]) const { std::copy(m_matrix, m_matrix + 9, matrix); }

CLabColorSpace::CLabColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()), CColorSpace(document, object) {
  CObjectPtr parameters = object[1];
  double ranges[6] = {0, 100, -100, 100, -100, 100};
  if (parameters["WhitePoint"]) {
    std::fill(m_whitePoint, m_whitePoint + 3, 0.0);
    ReadNumbers(parameters["WhitePoint"], m_whitePoint, 3);
  }
  ReadNumbers(parameters["BlackPoint"], m_blackPoint, 3);
  ReadNumbers(parameters["Range"], ranges + 2, 4);
  SetRanges(ranges);
  SetProfile(m_cms->CreateLabProfile(m_whitePoint), DOC::kFormatLab);
}

const char* CLabColorSpace::GetComponentName(int index) const {
  static constexpr const char* names[] = {"L*", "a*", "b*"};
  return index >= 0 && index < 3 ? names[index] : nullptr;
}

void CLabColorSpace::GetWhitePoint(DOC::CColor& color) const { Copy(m_whitePoint, color); }
void CLabColorSpace::GetBlackPoint(DOC::CColor& color) const { Copy(m_blackPoint, color); }

}  // namespace PDF

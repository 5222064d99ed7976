// CIE-based spaces without an ICC profile: CalGray, CalRGB and Lab.
#pragma once

#include "pdf/color/color_space.h"

namespace PDF {

class CCalGrayColorSpace : public CColorSpace, public virtual DOC::ICalGrayColorSpace {
public:
  CCalGrayColorSpace(CDocument* document, const CObjectPtr& object);
  DOC::EColorFamily GetFamily() const override { return DOC::kCalGray; }
  const char* GetName() const override { return "CalGray"; }
  int GetNumberOfComponents() const override { return 1; }
  const char* GetComponentName(int index) const override { return index == 0 ? "Gray" : nullptr; }
  bool IsGray() const override { return true; }
  bool IsColor() const override { return false; }
  void GetWhitePoint(DOC::CColor& color) const override;
  void GetBlackPoint(DOC::CColor& color) const override;
  void GetGamma(DOC::CColor& color) const override { color = {m_gamma}; }

private:
  double m_whitePoint[3] = {1, 1, 1}, m_blackPoint[3] = {};
  double m_gamma = 1;
};

class CCalRGBColorSpace : public CColorSpace, public virtual DOC::ICalRGBColorSpace {
public:
  CCalRGBColorSpace(CDocument* document, const CObjectPtr& object);
  DOC::EColorFamily GetFamily() const override { return DOC::kCalRGB; }
  const char* GetName() const override { return "CalRGB"; }
  int GetNumberOfComponents() const override { return 3; }
  const char* GetComponentName(int index) const override;
  bool IsGray() const override { return false; }
  bool IsColor() const override { return true; }
  void GetWhitePoint(DOC::CColor& color) const override;
  void GetBlackPoint(DOC::CColor& color) const override;
  void GetGamma(DOC::CColor& color) const override;
  void GetMatrix(double matrix[9]) const override;

private:
  double m_whitePoint[3] = {1, 1, 1}, m_blackPoint[3] = {};
  double m_gamma[3] = {1, 1, 1};
  double m_matrix[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
};

class CLabColorSpace : public CColorSpace, public virtual DOC::ILabColorSpace {
public:
  // A null object gives the default: white 1 1 1, a and b from -100 to 100.
  CLabColorSpace(CDocument* document, const CObjectPtr& object);
  DOC::EColorFamily GetFamily() const override { return DOC::kLab; }
  const char* GetName() const override { return "Lab"; }
  int GetNumberOfComponents() const override { return 3; }
  const char* GetComponentName(int index) const override;
  bool IsGray() const override { return false; }
  bool IsColor() const override { return true; }
  void GetWhitePoint(DOC::CColor& color) const override;
  void GetBlackPoint(DOC::CColor& color) const override;
  std::span<const double> GetRanges() const override { return DOC::CColorSpace::GetRanges(); }

private:
  double m_whitePoint[3] = {1, 1, 1}, m_blackPoint[3] = {};
};

}  // namespace PDF

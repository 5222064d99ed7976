// CIE-based spaces without an ICC profile: CalGray, CalRGB and Lab.
#pragma once

#include "pdf/color/color_space.h"

namespace PDF {

// What the three have in common.
class CCalibratedColorSpace : public CColorSpace, public virtual DOC::ICalibratedColorSpace {
public:
  void GetWhitePoint(DOC::CColor& color) const override { color = {m_whitePoint[0], m_whitePoint[1], m_whitePoint[2]}; }
  void GetBlackPoint(DOC::CColor& color) const override { color = {m_blackPoint[0], m_blackPoint[1], m_blackPoint[2]}; }

protected:
  // Runs before the bodies of the derived constructors, which rely on the white point being read.
  CCalibratedColorSpace(CDocument* document, const CObjectPtr& object);

  // These defaults are set before the constructor's body, so an entry that is absent or no array
  // leaves white at 1 1 1 and black at 0 0 0.
  double m_whitePoint[3] = {1, 1, 1}, m_blackPoint[3] = {};
};

class CCalGrayColorSpace : public CCalibratedColorSpace, public virtual DOC::ICalGrayColorSpace {
public:
  CCalGrayColorSpace(CDocument* document, const CObjectPtr& object);
  DOC::EColorFamily GetFamily() const override { return DOC::CalGray; }
  const char* GetName() const override { return "CalGray"; }
  int GetNumberOfComponents() const override { return 1; }
  const char* GetComponentName(int index) const override { return GetNameAt({"Gray"}, index); }
  bool IsGray() const override { return true; }
  bool IsColor() const override { return false; }
  // A colour of one component, where CalRGB gives three.
  void GetGamma(DOC::CColor& color) const override { color = {m_gamma}; }

private:
  // The exponent for the component: 1 keeps it linear, while 2 would turn 0.5 into 0.25.
  double m_gamma = 1;
};

class CCalRGBColorSpace : public CCalibratedColorSpace, public virtual DOC::ICalRGBColorSpace {
public:
  CCalRGBColorSpace(CDocument* document, const CObjectPtr& object);
  DOC::EColorFamily GetFamily() const override { return DOC::CalRGB; }
  const char* GetName() const override { return "CalRGB"; }
  int GetNumberOfComponents() const override { return 3; }
  const char* GetComponentName(int index) const override { return GetNameAt({"Red", "Green", "Blue"}, index); }
  bool IsGray() const override { return false; }
  bool IsColor() const override { return true; }
  void GetGamma(DOC::CColor& color) const override { color = {m_gamma[0], m_gamma[1], m_gamma[2]}; }
  // Writes nine numbers; the parameter is a mere pointer in C++, so the caller must provide the
  // room.
  void GetMatrix(double matrix[9]) const override;

private:
  double m_gamma[3] = {1, 1, 1};
  // Three numbers for each component in turn: the X, Y and Z of red, then of green, then of blue.
  // The identity holds only when there is no Matrix array. A shorter array overwrites all nine,
  // with 0 for what it lacks.
  double m_matrix[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
};

// Has no fields of its own: the white point is in the base, and the constructor hands the ranges
// to SetRanges.
class CLabColorSpace : public CCalibratedColorSpace, public virtual DOC::ILabColorSpace {
public:
  // A null object gives the default: white 1 1 1, a and b from -100 to 100.
  CLabColorSpace(CDocument* document, const CObjectPtr& object);
  DOC::EColorFamily GetFamily() const override { return DOC::Lab; }
  const char* GetName() const override { return "Lab"; }
  int GetNumberOfComponents() const override { return 3; }
  const char* GetComponentName(int index) const override { return GetNameAt({"L*", "a*", "b*"}, index); }
  bool IsGray() const override { return false; }
  bool IsColor() const override { return true; }
  // Answers the Lab interface with the ranges that the constructor has set, three pairs of minimum
  // and maximum with that of L* first.
  std::span<const double> GetRanges() const override { return DOC::CColorSpace::GetRanges(); }
};

}  // namespace PDF

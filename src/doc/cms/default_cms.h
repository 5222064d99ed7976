// The colour engine that needs no ICC profiles: closed formulas between sRGB, grey, CMYK, XYZ and Lab.
//
// Plain grey, RGB and CMYK convert in whole numbers; everything else goes through XYZ. CMYK may follow a table of the
// colours that the 16 full overprints have on paper.
#pragma once

#include "doc/cms/cms.h"
#include "doc/cms/colorimetry.h"

namespace DOC {

class CDefaultProfile : public CColorProfile {
public:
  // Plain grey, RGB or CMYK; and a calibrated profile of any kind.
  explicit CDefaultProfile(EProfileKind kind) : m_kind(kind) {}
  CDefaultProfile(EProfileKind kind, const double whitePoint[3]);

  bool IsValid() const override { return true; }
  bool IsEqual(const CColorProfile* other) const override { return other && other->GetColorSpace() == m_kind; }
  int GetNumberOfComponents() const override { return GetComponentCount(GetColorFormat()); }
  EProfileKind GetColorSpace() const override { return m_kind; }
  ESampleFormat GetColorFormat() const override { return GetSampleFormat(m_kind); }

private:
  friend class CDefaultCMS;
  friend class CDefaultTransform;

  bool HasColorsOf(const CDefaultProfile& other) const;
  // XYZ is under the profile's own white point.
  CTriple ToXYZ(const CInks& pixel) const;
  CInks FromXYZ(const CTriple& xyz) const;

  EProfileKind m_kind;
  bool m_calibrated = false;
  CTriple m_whitePoint = D65;
  CTriple m_gamma = {2.2, 2.2, 2.2};
  CMatrix3 m_matrix = LinearSRGBToXYZ;
  SNeugebauerTable m_inks;
};

class CDefaultTransform : public CColorTransform {
public:
  // Keeps copies of the profiles.
  CDefaultTransform(const CDefaultProfile& source, const CDefaultProfile& target, ESampleFormat sourceFormat,
                    ESampleFormat targetFormat);
  bool IsValid() const override;
  bool Transform(const unsigned char* source, unsigned char* target, int count) const override;

private:
  void TransformCalibrated(const unsigned char* source, unsigned char* target, int count) const;

  CDefaultProfile m_source, m_target;
  ESampleFormat m_from, m_to;
  bool m_identical;
  CMatrix3 m_adaptation;
};

class CDefaultCMS : public CCMS {
public:
  explicit CDefaultCMS(const SNeugebauerTable& inks = {});

  bool IsValid() const override { return true; }
  std::unique_ptr<CColorProfile> CreateGrayProfile() override;
  std::unique_ptr<CColorProfile> CreateRGBProfile() override;
  std::unique_ptr<CColorProfile> CreateCMYKProfile() override;
  std::unique_ptr<CColorProfile> CreateXYZProfile() override;
  std::unique_ptr<CColorProfile> CreateCalGrayProfile(const double whitePoint[3], double gamma) override;
  std::unique_ptr<CColorProfile> CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                     const double gamma[3]) override;
  std::unique_ptr<CColorProfile> CreateCMYKNeugebauerProfile(const SNeugebauerTable& table) override;
  std::unique_ptr<CColorProfile> CreateLabProfile(const double whitePoint[3]) override;
  std::unique_ptr<CColorProfile> CreateICCProfile(BSE::IStream* stream) override { return nullptr; }
  std::unique_ptr<CColorTransform> CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                   ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                   ERenderingIntent intent, bool blackPointCompensation,
                                                   bool optimise) override;

private:
  SNeugebauerTable m_inks;
};

}  // namespace DOC

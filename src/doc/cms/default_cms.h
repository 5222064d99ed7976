// The colour engine that needs no ICC profiles: closed formulas between sRGB, grey, CMYK, XYZ and Lab.
//
// Plain grey, RGB and CMYK convert in whole numbers; everything else goes through XYZ. CMYK may follow a table of the
// colours that the 16 full overprints have on paper.
#pragma once

#include "doc/cms/cms.h"

namespace DOC {

// The colours of offset inks on coated paper.
extern const CNeugebauerTable kOffsetInks;

class CDefaultProfile : public CColorProfile {
public:
  explicit CDefaultProfile(EProfileKind kind) : m_kind(kind) {}

  bool IsValid() const override { return true; }
  bool IsEqual(const CColorProfile* other) const override { return other && other->GetColorSpace() == m_kind; }
  int GetNumberOfComponents() const override;
  EProfileKind GetColorSpace() const override { return m_kind; }
  ESampleFormat GetColorFormat() const override;

private:
  friend class CDefaultCMS;
  friend class CDefaultTransform;

  EProfileKind m_kind;
  bool m_calibrated = false;
  double m_gamma[3] = {2.2, 2.2, 2.2};
  double m_whitePoint[3] = {0.9505, 1.0, 1.089};
  double m_matrix[9] = {0.4124, 0.3576, 0.1805, 0.2126, 0.7152, 0.0722, 0.0193, 0.1192, 0.9505};  // linear RGB to XYZ
  CNeugebauerTable m_inks;
};

class CDefaultTransform : public CColorTransform {
public:
  // Keeps copies of the profiles.
  CDefaultTransform(const CDefaultProfile& source, const CDefaultProfile& target, ESampleFormat sourceFormat,
                    ESampleFormat targetFormat);
  bool IsValid() const override;
  bool Transform(const unsigned char* source, unsigned char* target, int count) const override;

private:
  void Copy(const unsigned char* source, unsigned char* target, int count) const;
  void TransformPlain(const unsigned char* source, unsigned char* target, int count) const;
  void TransformPixel(const unsigned char* source, unsigned char* target) const;
  // Answers true when the pixel already is the RGB result.
  bool ToXYZ(const double* pixel, double* xyz) const;
  void FromXYZ(const double* xyz, double* pixel) const;

  CDefaultProfile m_source, m_target;
  ESampleFormat m_from, m_to;
  bool m_identical;
  double m_adaptation[9];
};

class CDefaultCMS : public CCMS {
public:
  explicit CDefaultCMS(const CNeugebauerTable& inks = {});

  bool IsValid() const override { return true; }
  std::unique_ptr<CColorProfile> CreateGrayProfile() override;
  std::unique_ptr<CColorProfile> CreateRGBProfile() override;
  std::unique_ptr<CColorProfile> CreateCMYKProfile() override;
  std::unique_ptr<CColorProfile> CreateXYZProfile() override;
  std::unique_ptr<CColorProfile> CreateCalGrayProfile(const double whitePoint[3], double gamma) override;
  std::unique_ptr<CColorProfile> CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                     const double gamma[3]) override;
  std::unique_ptr<CColorProfile> CreateCMYKNeugebauerProfile(const CNeugebauerTable& table) override;
  std::unique_ptr<CColorProfile> CreateLabProfile(const double whitePoint[3]) override;
  std::unique_ptr<CColorProfile> CreateICCProfile(BSE::IStream* stream) override { return nullptr; }
  std::unique_ptr<CColorTransform> CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                   ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                   ERenderingIntent intent, bool blackPointCompensation,
                                                   bool optimise) override;

private:
  CNeugebauerTable m_inks;
};

// Building blocks that the ICC profiles made here share.
double DecodeSRGB(double value);
double EncodeSRGB(double value);
// The colour (0..1) of an ink mixture after a table; clamped.
void MixInks(const CNeugebauerTable& inks, const double cmyk[4], double rgb[3]);
void LinearRGBToXYZ(const double rgb[3], double xyz[3]);
void XYZToLinearRGB(const double xyz[3], double rgb[3]);
// The function between XYZ and Lab, and its inverse.
double LabForward(double t);
double LabInverse(double u);
// Black generation: takes the common part of three inks out into the fourth.
void SeparateBlack(const double rgb[3], double cmyk[4]);

}  // namespace DOC

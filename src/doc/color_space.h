// Colour spaces as every part of the system sees them: the interfaces that describe a space, and the base class that
// converts its colours.
//
// Conversions work on whole rows of 8-bit samples. Device spaces convert among themselves directly; all others go
// through a transform of the colour-management engine that is made on first use and kept by the space. Conversions
// answer false, and leave the output alone, when there is no way from one space to the other.
#pragma once

#include <memory>
#include <span>
#include <vector>

#include "doc/cms/cms.h"
#include "doc/color.h"
#include "doc/resource.h"

namespace DOC {

class IFunction;
template <class T>
class IExtractor;

enum EColorFamily : int {
  DeviceGray = 0,
  DeviceRGB = 1,
  DeviceCMYK = 2,
  CalGray = 3,
  CalRGB = 4,
  Lab = 5,
  ICCBased = 6,
  Indexed = 7,
  YCbCr = 8,
  Pattern = 9,
  Separation = 10,
  DeviceN = 11,
};

class IColorSpace : virtual public IResource {
public:
  virtual int GetNumberOfComponents() const = 0;
};

class IDeviceColorSpace : virtual public IColorSpace {
public:
  virtual EColorFamily GetDeviceFamily() const = 0;
};

class ICalibratedColorSpace : virtual public IColorSpace {
public:
  virtual void GetWhitePoint(CColor& color) const = 0;
  virtual void GetBlackPoint(CColor& color) const = 0;
};

class ICalGrayColorSpace : virtual public ICalibratedColorSpace {
public:
  virtual void GetGamma(CColor& color) const = 0;
};

class ICalRGBColorSpace : virtual public ICalibratedColorSpace {
public:
  virtual void GetGamma(CColor& color) const = 0;
  virtual void GetMatrix(double matrix[9]) const = 0;
};

class ILabColorSpace : virtual public ICalibratedColorSpace {
public:
  virtual std::span<const double> GetRanges() const = 0;
};

class IICCBasedColorSpace : virtual public IColorSpace {
public:
  // A new memory stream with the ICC profile; null when there is none that can be written.
  virtual BSE::CObjectPtr<BSE::IStream> GetProfileStream() const = 0;
  virtual IColorSpace* GetAlternateColorSpace() const = 0;
};

class IIndexedColorSpace : virtual public IColorSpace {
public:
  virtual IColorSpace* GetBaseColorSpace() const = 0;
  // (highest index + 1) entries of one byte for each component of the base space.
  virtual std::span<const unsigned char> GetLookupTable() const = 0;
};

class ITintColorSpace : virtual public IColorSpace {
public:
  virtual IColorSpace* GetAlternateColorSpace() const = 0;
  // Empty until the document adapter has set it.
  virtual IFunction* GetTintTransform() const = 0;
  // The space of the transform's results. That is the alternate, except for the colorants All and None, which are
  // shown without either.
  virtual IColorSpace* GetTintTransformSpace() { return GetAlternateColorSpace(); }
};

class ISeparationColorSpace : public virtual ITintColorSpace {
public:
  virtual const char* GetColorantName() const = 0;
};

class INChannelColorSpace : public virtual ITintColorSpace {
public:
  // Null outside 0..N-1.
  virtual const char* GetColorantName(int index) const = 0;
  // The colorants that have a separation space of their own.
  virtual BSE::CObjectPtr<IExtractor<BSE::CObjectPtr<ISeparationColorSpace>>> CreateColorantExtractor() = 0;
  // Both null for a plain DeviceN space.
  virtual IColorSpace* GetProcessColorSpace() const = 0;
  virtual const char* GetProcessComponentName(int index) const = 0;
  virtual void AddColorant(ISeparationColorSpace* separation) = 0;
};

class CColorSpace : public BSE::CObject, public virtual IColorSpace {
public:
  ~CColorSpace() override;

  // The engine the space was built with; it outlives the space.
  CCMS* GetCMS() const { return m_cms; }

  virtual EColorFamily GetFamily() const = 0;
  virtual const char* GetName() const = 0;
  // Null outside 0..N-1.
  virtual const char* GetComponentName(int index) const = 0;
  // Every colour of the space is a grey, and: the space has colours that are not. Both may be false.
  virtual bool IsGray() const = 0;
  virtual bool IsColor() const = 0;

  // Parameters of calibrated spaces; all others throw.
  virtual void GetWhitePoint(CColor& color) const;
  virtual void GetBlackPoint(CColor& color) const;
  virtual void GetGamma(CColor& color) const;
  virtual void GetMatrix(double matrix[9]) const;

  // Minimum and maximum of each component, 2N values; 0 and 1 unless the space says otherwise.
  virtual std::span<const double> GetRanges() const;
  virtual const CColorProfile* GetProfile() const { return m_profile.get(); }
  // The space below an Indexed or Pattern space; the space that stands in for an ICC-based, Separation or DeviceN one.
  virtual CColorSpace* GetBaseColorSpace() const { return nullptr; }
  virtual CColorSpace* GetAlternateColorSpace() const { return nullptr; }
  virtual std::span<const unsigned char> GetLookupTable() const { return {}; }

  // The colour that a pixel of 8-bit samples stands for.
  virtual bool GetColor(const unsigned char* samples, CColor& color) const;

  // The nearest that 8-bit samples come to a colour; room for N bytes.
  void GetSamples(const double* color, unsigned char* samples) const;

  // One colour: N values in; 3, 4 or 1 values out, each 0..1.
  bool ToRGB(const double* color, double* rgb) { return ConvertColor(color, rgb, FormatRGB); }
  bool ToCMYK(const double* color, double* cmyk) { return ConvertColor(color, cmyk, FormatCMYK); }
  bool ToGray(const double* color, double* gray) { return ConvertColor(color, gray, FormatGray); }
  // Converts one colour to any of these three formats.
  virtual bool ConvertColor(const double* color, double* result, ESampleFormat format);

  // Rows of count pixels: N bytes in for each.
  bool SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) {
    return ConvertSamples(source, target, count, FormatXYZ);
  }
  // The format is FormatRGB or FormatBGRA.
  bool SamplesToRGB(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) {
    return ConvertSamples(source, target, count, format);
  }
  bool SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
    return ConvertSamples(source, target, count, FormatCMYK);
  }
  bool SamplesToGray(const unsigned char* source, unsigned char* target, int count) {
    return ConvertSamples(source, target, count, FormatGray);
  }
  // Converts a row to any of these five formats.
  virtual bool ConvertSamples(const unsigned char* source, unsigned char* target, int count, ESampleFormat format);
  // Into samples of the space below an Indexed one, or of the alternate of a Separation or DeviceN one; a plain copy
  // for all other spaces.
  virtual bool CopySamples(const unsigned char* source, unsigned char* target, int count);

  void Finalize() override {}

protected:
  explicit CColorSpace(CCMS* cms = nullptr) : m_cms(cms) {}

  // The transform from this space's profile to a default profile, or null. Kept once made.
  const CColorTransform* GetTransform(ESampleFormat target);
  void SetProfile(std::unique_ptr<CColorProfile> profile, ESampleFormat format);
  void SetRanges(std::span<const double> ranges) { m_ranges.assign(ranges.begin(), ranges.end()); }

  // For GetComponentName.
  static const char* GetNameAt(std::initializer_list<const char*> names, int index) {
    return static_cast<size_t>(index) < names.size() ? names.begin()[index] : nullptr;
  }

  CCMS* m_cms;
  std::unique_ptr<CColorProfile> m_profile;
  ESampleFormat m_sampleFormat = FormatNone;  // layout of the space's own samples for the engine

private:
  bool TransformLab(const CColorTransform& transform, const unsigned char* source, unsigned char* target, int count,
                    ESampleFormat format);

  std::unique_ptr<CColorTransform> m_transforms[2][FormatCount];  // without and with black point compensation
  mutable std::vector<double> m_ranges;
  std::vector<unsigned char> m_labBytes;  // for each component and sample of a Lab space: the engine's byte
};

class CDeviceGrayColorSpace : public virtual CColorSpace, public virtual IDeviceColorSpace {
public:
  explicit CDeviceGrayColorSpace(CCMS* cms);
  EColorFamily GetFamily() const override { return DeviceGray; }
  EColorFamily GetDeviceFamily() const override { return DeviceGray; }
  const char* GetName() const override { return "DeviceGray"; }
  int GetNumberOfComponents() const override { return 1; }
  const char* GetComponentName(int index) const override { return GetNameAt({"Gray"}, index); }
  bool IsGray() const override { return true; }
  bool IsColor() const override { return false; }
  bool ConvertColor(const double* color, double* result, ESampleFormat format) override;
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) override;
};

class CDeviceRGBColorSpace : public virtual CColorSpace, public virtual IDeviceColorSpace {
public:
  explicit CDeviceRGBColorSpace(CCMS* cms);
  EColorFamily GetFamily() const override { return DeviceRGB; }
  EColorFamily GetDeviceFamily() const override { return DeviceRGB; }
  const char* GetName() const override { return "DeviceRGB"; }
  int GetNumberOfComponents() const override { return 3; }
  const char* GetComponentName(int index) const override { return GetNameAt({"Red", "Green", "Blue"}, index); }
  bool IsGray() const override { return false; }
  bool IsColor() const override { return true; }
  bool ConvertColor(const double* color, double* result, ESampleFormat format) override;
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) override;
};

class CDeviceCMYKColorSpace : public virtual CColorSpace, public virtual IDeviceColorSpace {
public:
  explicit CDeviceCMYKColorSpace(CCMS* cms);
  EColorFamily GetFamily() const override { return DeviceCMYK; }
  EColorFamily GetDeviceFamily() const override { return DeviceCMYK; }
  const char* GetName() const override { return "DeviceCMYK"; }
  int GetNumberOfComponents() const override { return 4; }
  const char* GetComponentName(int index) const override {
    return GetNameAt({"Cyan", "Magenta", "Yellow", "Black"}, index);
  }
  bool IsGray() const override { return false; }
  bool IsColor() const override { return true; }
  bool ConvertColor(const double* color, double* result, ESampleFormat format) override;
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) override;
};

class CColorSpaceYCC : public virtual CColorSpace, public virtual IDeviceColorSpace {
public:
  explicit CColorSpaceYCC(CCMS* cms);
  EColorFamily GetFamily() const override { return YCbCr; }
  EColorFamily GetDeviceFamily() const override { return YCbCr; }
  const char* GetName() const override { return "YCbCr"; }
  int GetNumberOfComponents() const override { return 3; }
  const char* GetComponentName(int index) const override { return GetNameAt({"Y", "Cb", "Cr"}, index); }
  bool IsGray() const override { return false; }
  bool IsColor() const override { return true; }
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) override;
  static void RGBToYCbCr(const unsigned char* source, unsigned char* target, int count);
};

}  // namespace DOC

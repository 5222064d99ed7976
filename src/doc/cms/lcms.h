// The colour engine for ICC profiles, over Little CMS.
//
// What is costly is shared: profiles read from equal data are one handle, and equal transforms between them one table,
// however many objects of a merged file carry the same profile.
#pragma once

#include "doc/cms/cms.h"

namespace DOC {

class ClcmsProfile : public CColorProfile {
public:
  struct CHandle;

  explicit ClcmsProfile(std::shared_ptr<CHandle> handle) : m_handle(std::move(handle)) {}
  // Reads an ICC file. Not valid when the data are no profile.
  explicit ClcmsProfile(BSE::IStream* stream);
  explicit ClcmsProfile(const char* path);

  bool IsValid() const override { return m_handle != nullptr; }
  bool IsEqual(const CColorProfile* other) const override;
  int GetNumberOfComponents() const override;
  EProfileKind GetColorSpace() const override;
  ESampleFormat GetColorFormat() const override;
  // The bytes that were read, or the built profile; the same on every run.
  bool SaveToStream(BSE::IStream* stream) const override;
  bool SaveToFile(const char* path) const override;

  // Empty when the profile has none.
  const std::string& GetDescription() const;
  // The ICC version as it stands in the header, such as 0x02200000, and the device-class signature; 0 without a
  // profile.
  uint32_t GetVersion() const;
  uint32_t GetDeviceClass() const;

private:
  friend class Clcms;
  std::shared_ptr<CHandle> m_handle;
};

class Clcms : public CCMS {
public:
  // Paths that name no file are ignored; the built-in profiles serve then.
  Clcms(const char* rgbProfilePath, const char* cmykProfilePath);

  bool IsValid() const override { return m_rgb && m_cmyk; }
  std::unique_ptr<CColorProfile> CreateGrayProfile() override { return CreateGrayProfileImpl(); }
  std::unique_ptr<CColorProfile> CreateRGBProfile() override;
  std::unique_ptr<CColorProfile> CreateCMYKProfile() override;
  std::unique_ptr<CColorProfile> CreateXYZProfile() override { return CreateXYZProfileImpl(); }
  std::unique_ptr<CColorProfile> CreateCalGrayProfile(const double whitePoint[3], double gamma) override;
  std::unique_ptr<CColorProfile> CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                     const double gamma[3]) override;
  std::unique_ptr<CColorProfile> CreateCMYKNeugebauerProfile(const CNeugebauerTable& table) override;
  std::unique_ptr<CColorProfile> CreateLabProfile(const double whitePoint[3]) override;
  std::unique_ptr<CColorProfile> CreateICCProfile(BSE::IStream* stream) override;
  std::unique_ptr<CColorTransform> CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                   ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                   ERenderingIntent intent, bool blackPointCompensation,
                                                   bool optimise) override;

  // The built-in profiles, also for image writers that embed one.
  static std::unique_ptr<ClcmsProfile> CreateSRGBProfile();
  static std::unique_ptr<ClcmsProfile> CreateBuiltInCMYKProfile();
  static std::unique_ptr<ClcmsProfile> CreateGrayProfileImpl();
  static std::unique_ptr<ClcmsProfile> CreateXYZProfileImpl();

private:
  std::string m_rgbPath, m_cmykPath;
};

// The white point (X, Y = 1, Z) of a black body, for 4000 to 25000 kelvin.
void GetWhitePointFromTemperature(double kelvin, double whitePoint[3]);

}  // namespace DOC

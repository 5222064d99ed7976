// ICC profiles, read from data or built here, as Little CMS holds them.
#pragma once

#include <memory>
#include <string>

#include "doc/cms/cms.h"

namespace DOC {

struct SMatrixProfile;

// To be asked before work that takes Little CMS memory: it crashes when there is none.
bool CanUseLcms();

// Copies share everything, and so belong to one thread.
class ClcmsProfile : public CColorProfile {
public:
  // Not valid when the bytes are no ICC profile.
  explicit ClcmsProfile(std::string bytes);
  explicit ClcmsProfile(BSE::IStream* stream) : ClcmsProfile(ReadBytes(stream)) {}
  static ClcmsProfile FromFile(const char* path);
  static ClcmsProfile FromHandle(void* handle);  // a cmsHPROFILE, which is closed

  // Profiles of our own. None is built before its colours or its bytes are asked for, which most pages never do.
  static ClcmsProfile CreateSRGB();
  static ClcmsProfile CreateSGray();
  static ClcmsProfile CreateBuiltInCMYK();
  static ClcmsProfile CreateXYZ();
  static ClcmsProfile CreateCalGray(const double whitePoint[3], double gamma);
  static ClcmsProfile CreateCalRGB(const double whitePoint[3], const double matrix[9], const double gamma[3]);
  static ClcmsProfile CreateLab(const double whitePoint[3]);
  static ClcmsProfile CreateNeugebauer(const SNeugebauerTable& table);

  // All of a stream; empty when it can't be read or is too long for a profile.
  static std::string ReadBytes(BSE::IStream* stream);

  bool IsValid() const override { return m_data != nullptr; }
  // With the same description and the same colours; without a description, only a copy.
  bool IsEqual(const CColorProfile* other) const override;
  int GetNumberOfComponents() const override;
  EProfileKind GetColorSpace() const override;
  ESampleFormat GetColorFormat() const override;
  bool SaveToStream(BSE::IStream* stream) const override;
  bool SaveToFile(const char* path) const override;

  // What was read, or our own profile as version 2.2: the same on every run. Empty when there is no profile.
  const std::string& GetBytes() const;
  // Empty when the profile has none.
  const std::string& GetDescription() const;
  // The ICC version as it stands in the header, such as 0x02200000, and the signature of the device class; 0 without a
  // profile.
  uint32_t GetVersion() const;
  uint32_t GetDeviceClass() const;

  // For the engine. The identity is the same for copies only; the handle is a cmsHPROFILE or null.
  std::shared_ptr<const void> GetIdentity() const { return m_data; }
  void* GetHandle() const;
  // Whether the colours are those of the Lab formulas.
  bool IsPlainLab() const;
  // Null unless this is an RGB profile of curves and a matrix alone, whose black is black.
  const SMatrixProfile* GetMatrixProfile() const;

private:
  struct CData;

  template <class Build>
  ClcmsProfile(uint32_t colorSpace, std::string description, Build build);

  std::shared_ptr<CData> m_data;
};

// The white point (X, Y = 1, Z) of a black body, for 4000 to 25000 kelvin.
void GetWhitePointFromTemperature(double kelvin, double whitePoint[3]);

}  // namespace DOC

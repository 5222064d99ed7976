// The colour engine for ICC profiles, over Little CMS.
//
// What is costly is shared within the engine: profiles read from equal data are one profile, and equal transforms one
// transform, however many objects of a merged file carry the same bytes. Making the engine builds nothing.
#pragma once

#include <list>
#include <map>
#include <string_view>
#include <tuple>
#include <unordered_map>
#include <utility>
#include <vector>

#include "doc/cms/lcms_profile.h"

namespace DOC {

class Clcms : public CCMS {
public:
  using CRecentTransforms = std::list<std::shared_ptr<const CColorTransform>>;  // the oldest first

  // Paths that name no file are ignored; the built-in profiles serve then.
  Clcms(const char* rgbProfilePath, const char* cmykProfilePath);

  // False when one of the two files is no profile.
  bool IsValid() const override { return m_rgb->IsValid() && m_cmyk->IsValid(); }
  std::unique_ptr<CColorProfile> CreateGrayProfile() override { return Copy(*m_gray); }
  std::unique_ptr<CColorProfile> CreateRGBProfile() override { return Copy(*m_rgb); }
  std::unique_ptr<CColorProfile> CreateCMYKProfile() override { return Copy(*m_cmyk); }
  std::unique_ptr<CColorProfile> CreateXYZProfile() override { return Copy(*m_xyz); }
  std::unique_ptr<CColorProfile> CreateCalGrayProfile(const double whitePoint[3], double gamma) override;
  std::unique_ptr<CColorProfile> CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                     const double gamma[3]) override;
  std::unique_ptr<CColorProfile> CreateCMYKNeugebauerProfile(const SNeugebauerTable& table) override;
  std::unique_ptr<CColorProfile> CreateLabProfile(const double whitePoint[3]) override;
  std::unique_ptr<CColorProfile> CreateICCProfile(BSE::IStream* stream) override;
  bool DropLargeProfiles() override;
  // Without `optimise` every pixel goes through Little CMS: exact, and fifty times slower.
  std::unique_ptr<CColorTransform> CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                   ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                   ERenderingIntent intent, bool blackPointCompensation,
                                                   bool optimise) override;

  // The built-in profiles, also for image writers that embed one.
  static std::unique_ptr<ClcmsProfile> CreateSRGBProfile() { return Copy(ClcmsProfile::CreateSRGB()); }
  static std::unique_ptr<ClcmsProfile> CreateBuiltInCMYKProfile() { return Copy(ClcmsProfile::CreateBuiltInCMYK()); }
  static std::unique_ptr<ClcmsProfile> CreateGrayProfileImpl() { return Copy(ClcmsProfile::CreateSGray()); }
  static std::unique_ptr<ClcmsProfile> CreateXYZProfileImpl() { return Copy(ClcmsProfile::CreateXYZ()); }

private:
  using CIdentity = std::shared_ptr<const void>;
  using CTransformKey = std::tuple<CIdentity, CIdentity, ESampleFormat, ESampleFormat, ERenderingIntent, bool, bool>;

  static std::unique_ptr<ClcmsProfile> Copy(const CColorProfile& profile);
  // Of the profiles in use; forgets the others.
  size_t CountUsedBytes();

  std::unordered_map<std::string_view, ClcmsProfile> m_profiles;                 // by their own bytes
  std::map<CTransformKey, std::shared_ptr<const CColorTransform>> m_transforms;  // null where there is none
  std::vector<std::pair<std::weak_ptr<const void>, size_t>> m_made;              // profiles and their bytes
  std::shared_ptr<CRecentTransforms> m_recent = std::make_shared<CRecentTransforms>();
};

}  // namespace DOC

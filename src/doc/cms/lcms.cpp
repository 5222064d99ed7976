/*
 * Makes colour transforms between ICC profiles and shares equal ones. CreateTransform looks a
 * request up by its key and otherwise enters a CRenewableTransform, which makes the real converter
 * when it is used: a matrix for simple RGB profiles, a grid whose nodes Little CMS computes, or
 * Little CMS for every pixel. The real converters are held by a queue that the engine shares with
 * its transforms, so a transform still works after the engine is gone. The engine also keeps the
 * profiles read last and counts the bytes of those still in use.
 */
#include "doc/cms/lcms.h"

#include <lcms2.h>

#include <algorithm>
#include <array>
#include <functional>

#include "bse/file/file_stream.h"
#include "bse/memory_watch.h"
#include "bse/work_limit.h"
#include "doc/cms/grid_transform.h"
#include "doc/cms/matrix_transform.h"

namespace DOC {
namespace {

constexpr size_t MostKept = 16;  // profiles, and transforms; those in use live on with their users

using CTransformHandle = std::shared_ptr<void>;  // a cmsHTRANSFORM

// How Little CMS calls a sample format, as it is and with 16 bits for each component and no alpha.
struct SPixelTypes {
  cmsUInt32Number own, wide;
};
// Indexed by ESampleFormat, so the entries must keep the order of that enumeration. The wide type
// of BGRA has no alpha, because a grid passes colour components only. XYZ has 16 bits in both
// columns.
constexpr SPixelTypes PixelTypes[FormatProfile] = {
    {TYPE_GRAY_8, TYPE_GRAY_16}, {TYPE_GRAY_8, TYPE_GRAY_16}, {TYPE_RGB_8, TYPE_RGB_16}, {TYPE_BGRA_8, TYPE_BGR_16},
    {TYPE_CMYK_8, TYPE_CMYK_16}, {TYPE_Lab_8, TYPE_Lab_16},   {TYPE_XYZ_16, TYPE_XYZ_16}};

// Indexed by ERenderingIntent and bound to its order.
constexpr cmsUInt32Number Intents[] = {INTENT_ABSOLUTE_COLORIMETRIC, INTENT_RELATIVE_COLORIMETRIC, INTENT_SATURATION,
                                       INTENT_PERCEPTUAL};

// Refers to profiles that the caller holds, so a converter that outlives the request must copy
// what it needs from it.
struct SRequest {
  const ClcmsProfile &source, &target;
  ESampleFormat sourceFormat, targetFormat;
  ERenderingIntent intent;
  bool blackPointCompensation;
};

class ClcmsTransform : public CColorTransform {
public:
  ClcmsTransform(CTransformHandle handle, bool hasAlpha) : m_handle(std::move(handle)), m_hasAlpha(hasAlpha) {}

  bool IsValid() const override { return true; }
  bool Transform(const unsigned char* source, unsigned char* target, int count) const override {
    if (!source || !target) return false;
    // Little CMS takes an unsigned count; a negative one would turn into billions of pixels.
    cmsDoTransform(m_handle.get(), source, target, std::max(count, 0));
    // Little CMS leaves the extra channel of the target as it was unless told to copy alpha, so
    // each fourth byte is made opaque here.
    for (int i = 0; m_hasAlpha && i < count; ++i) target[4 * i + 3] = 255;
    return true;
  }

private:
  CTransformHandle m_handle;
  bool m_hasAlpha;
};

// Gives each caller an object to own while the transform behind it is shared. It also keeps that
// transform alive after the engine has dropped its entry.
class CSharedTransform : public CColorTransform {
public:
  explicit CSharedTransform(std::shared_ptr<const CColorTransform> transform) : m_transform(std::move(transform)) {}

  // CreateTransform wraps only transforms that could be made. Should making one again fail later,
  // Transform returns false.
  bool IsValid() const override { return true; }
  bool Transform(const unsigned char* source, unsigned char* target, int count) const override {
    return m_transform->Transform(source, target, count);
  }

private:
  std::shared_ptr<const CColorTransform> m_transform;
};

// Little CMS is never asked to optimise: it would convert a whole grid first, which takes 30 ms.
CTransformHandle Link(const SRequest& request, cmsUInt32Number SPixelTypes::*type) {
  cmsHPROFILE source = request.source.GetHandle(), target = request.target.GetHandle();
  if (!source || !target || !CanUseLcms()) return nullptr;
  // The context of the source profile brings our memory handler and error trace along. Once made,
  // the transform no longer needs the two profile handles.
  cmsHTRANSFORM transform = cmsCreateTransformTHR(
      cmsGetProfileContextID(source), source, PixelTypes[request.sourceFormat].*type, target,
      PixelTypes[request.targetFormat].*type, Intents[request.intent],
      cmsFLAGS_NOOPTIMIZE | (request.blackPointCompensation ? cmsFLAGS_BLACKPOINTCOMPENSATION : 0));
  // Null is sorted out first because a shared pointer made from null with a deleter would still
  // call that deleter.
  return transform ? CTransformHandle(transform, cmsDeleteTransform) : nullptr;
}

std::unique_ptr<CColorTransform> CreateExact(const SRequest& request) {
  CTransformHandle handle = Link(request, &SPixelTypes::own);
  return handle ? std::make_unique<ClcmsTransform>(std::move(handle), request.targetFormat == FormatBGRA) : nullptr;
}

// What each component is for white; nothing for Lab, where they differ.
std::optional<uint16_t> GetWhite(ESampleFormat format) {
  if (format == FormatLab) return std::nullopt;
  // White is no ink in CMYK and full light in grey and RGB. XYZ would fit neither, but CreateFast
  // never sends it to a grid.
  return format == FormatCMYK ? 0 : 65535;
}

// Paper must stay pure white even where the tables of a profile miss it a little.
std::unique_ptr<CColorTransform> CreateGrid(const SRequest& request) {
  const CTransformHandle handle = Link(request, &SPixelTypes::wide);
  if (!handle) return nullptr;
  const int inputs = GetComponentCount(request.sourceFormat), outputs = GetComponentCount(request.targetFormat);
  const auto sourceWhite = GetWhite(request.sourceFormat), targetWhite = GetWhite(request.targetFormat);
  // Absolute colorimetric is left out, since that intent is meant to show the tint of the paper.
  const bool keepsWhite = sourceWhite && targetWhite && request.intent != AbsoluteColorimetric;
  // Captures by value, because the grid calls this long after the request is gone. The shared
  // handle lives as long as the last copy of the function.
  auto convert = [=](const uint16_t* source, uint16_t* target) {
    cmsDoTransform(handle.get(), source, target, 1);
    if (!keepsWhite || std::count(source, source + inputs, *sourceWhite) != inputs) return;
    // Corrects only a near miss: RGB 65000, 64800, 63900 is off by at most 1635 and becomes 65535
    // throughout. If any component is off by 32767 or more, the profile means another colour and
    // its answer stands.
    if (std::all_of(target, target + outputs, [&](int value) { return std::abs(value - *targetWhite) < 65535 / 2; }))
      std::fill_n(target, outputs, *targetWhite);
  };
  return std::make_unique<CGridTransform>(request.sourceFormat, request.targetFormat, convert);
}

// Null when the profiles are not that simple. Their black is black, so there is no black point to compensate.
std::unique_ptr<CColorTransform> CreateMatrix(const SRequest& request) {
  const bool fromLab = request.sourceFormat == FormatLab && request.source.IsPlainLab();
  if (request.intent == AbsoluteColorimetric || !IsRGB(request.targetFormat)) return nullptr;
  if (!fromLab && !(IsRGB(request.sourceFormat) && request.source.GetMatrixProfile())) return nullptr;
  const SMatrixProfile* target = request.target.GetMatrixProfile();
  if (!target) return nullptr;
  // For a Lab source the first argument is null, as GetMatrixProfile answers only for RGB.
  auto transform = std::make_unique<CMatrixTransform>(request.source.GetMatrixProfile(), *target, request.sourceFormat,
                                                      request.targetFormat);
  return transform->IsValid() ? std::move(transform) : nullptr;
}

std::unique_ptr<CColorTransform> CreateFast(const SRequest& request) {
  // XYZ has 16 bits for each component, whereas a grid reads and writes single bytes.
  if (request.sourceFormat == FormatXYZ || request.targetFormat == FormatXYZ) return CreateExact(request);
  if (auto transform = CreateMatrix(request)) return transform;
  return CreateGrid(request);
}

// The tables of a transform are large, and a page may bring any number of colour spaces. So only those of the
// transforms made last are kept, and any other one is made again when it is used.
class CRenewableTransform : public CColorTransform {
public:
  using CMake = std::function<std::unique_ptr<CColorTransform>()>;

  CRenewableTransform(CMake make, std::shared_ptr<Clcms::CRecentTransforms> recent)
      : m_make(std::move(make)), m_recent(std::move(recent)) {}

  // Makes the transform if there is none at the moment, so this test can be as costly as the first
  // conversion.
  bool IsValid() const override { return Get() != nullptr; }
  bool Transform(const unsigned char* source, unsigned char* target, int count) const override {
    // This reference keeps the converter alive during the call even if the queue lets go of it.
    const auto transform = Get();
    return transform && transform->Transform(source, target, count);
  }

private:
  std::shared_ptr<const CColorTransform> Get() const {
    constexpr size_t MostRecent = 128;
    constexpr int MakingWork = 100000;
    std::shared_ptr<const CColorTransform> transform = m_transform.lock();
    if (transform) return transform;
    BSE::CWorkLimit::Spend(MakingWork);
    // The queue is in order of making, not of use: at 128 entries the oldest goes, and its owner
    // makes it again when next asked.
    if (m_recent->size() >= MostRecent) m_recent->pop_front();
    // A failed attempt leaves the weak pointer empty, so the next call tries again.
    m_transform = transform = m_recent->emplace_back(m_make());
    return transform;
  }

  const CMake m_make;
  const std::shared_ptr<Clcms::CRecentTransforms> m_recent;
  // Weak, so that the queue alone decides how long the tables stay in memory.
  mutable std::weak_ptr<const CColorTransform> m_transform;
};

ClcmsProfile ReadDefault(const char* path, ClcmsProfile (*createBuiltIn)()) {
  // A missing path or a file that cannot be opened gives the built-in profile. A file that opens
  // but holds no profile gives an invalid one, which makes the engine invalid.
  if (!path || !*path) return createBuiltIn();
  const BSE::CObjectPtr<BSE::IStream> file = new BSE::CFileStream(path, BSE::CFileStream::ForReading);
  return file->IsValid() ? ClcmsProfile(file) : createBuiltIn();
}

}  // namespace

Clcms::Clcms(const char* rgbProfilePath, const char* cmykProfilePath) {
  m_gray = CreateGrayProfileImpl();
  m_rgb = Copy(ReadDefault(rgbProfilePath, ClcmsProfile::CreateSRGB));
  m_cmyk = Copy(ReadDefault(cmykProfilePath, ClcmsProfile::CreateBuiltInCMYK));
  m_xyz = CreateXYZProfileImpl();
}

std::unique_ptr<ClcmsProfile> Clcms::Copy(const CColorProfile& profile) {
  // The cast is unchecked: only a ClcmsProfile may be passed.
  return std::make_unique<ClcmsProfile>(static_cast<const ClcmsProfile&>(profile));
}

std::unique_ptr<CColorProfile> Clcms::CreateCalGrayProfile(const double whitePoint[3], double gamma) {
  return Copy(ClcmsProfile::CreateCalGray(whitePoint, gamma));
}

std::unique_ptr<CColorProfile> Clcms::CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                          const double gamma[3]) {
  return Copy(ClcmsProfile::CreateCalRGB(whitePoint, matrix, gamma));
}

std::unique_ptr<CColorProfile> Clcms::CreateCMYKNeugebauerProfile(const SNeugebauerTable& table) {
  return Copy(ClcmsProfile::CreateNeugebauer(table));
}

std::unique_ptr<CColorProfile> Clcms::CreateLabProfile(const double whitePoint[3]) {
  return Copy(ClcmsProfile::CreateLab(whitePoint));
}

std::unique_ptr<CColorProfile> Clcms::CreateICCProfile(BSE::IStream* stream) {
  std::string bytes = ClcmsProfile::ReadBytes(stream);
  if (auto known = m_profiles.find(bytes); known != m_profiles.end()) return Copy(known->second);
  const ClcmsProfile profile(std::move(bytes));
  if (!profile.IsValid()) return nullptr;
  if (m_profiles.size() >= MostKept) {
    m_profiles.clear();
    // Called for its side effect: it removes the expired entries from m_made, which would
    // otherwise grow with every profile read.
    CountUsedBytes();
  }
  // The key is a view into the bytes of the profile stored beside it, so it stays valid as long as
  // the entry does.
  m_profiles.emplace(profile.GetBytes(), profile);
  m_made.emplace_back(profile.GetIdentity(), profile.GetBytes().size());
  return Copy(profile);
}

size_t Clcms::CountUsedBytes() {
  std::erase_if(m_made, [](const auto& profile) { return profile.first.expired(); });
  size_t bytes = 0;
  for (const auto& [profile, size] : m_made) bytes += size;
  return bytes;
}

bool Clcms::DropLargeProfiles() {
  constexpr size_t MostBytes = 128 << 20;
  // Counts the profiles read by CreateICCProfile that anyone still holds, not just those in the
  // map. Above 128 MiB the engine lets go of its own references; memory held by others stays in
  // use.
  if (CountUsedBytes() <= MostBytes) return false;
  m_profiles.clear();
  m_transforms.clear();
  m_recent->clear();
  return true;
}

std::unique_ptr<CColorTransform> Clcms::CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                        ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                        ERenderingIntent intent, bool blackPointCompensation,
                                                        bool optimise) {
  auto from = dynamic_cast<const ClcmsProfile*>(source), to = dynamic_cast<const ClcmsProfile*>(target);
  if (!from || !to) return nullptr;
  if (sourceFormat == FormatProfile) sourceFormat = from->GetColorFormat();
  // Resolved before the key is built, so that asking for the profile's own format and naming that
  // format find the same entry.
  if (targetFormat == FormatProfile) targetFormat = to->GetColorFormat();
  // The key owns both identities, so neither address can be used again for another profile while
  // the entry exists.
  const CTransformKey key{from->GetIdentity(),    to->GetIdentity(), sourceFormat, targetFormat, intent,
                          blackPointCompensation, optimise};
  auto known = m_transforms.find(key);
  if (known == m_transforms.end()) {
    // Copies both profiles, as the caller may delete its own before the transform is made again.
    auto make = [=, source = *from, target = *to] {
      const SRequest request = {source, target, sourceFormat, targetFormat, intent, blackPointCompensation};
      return optimise ? CreateFast(request) : CreateExact(request);
    };
    auto transform = std::make_shared<CRenewableTransform>(make, m_recent);
    // Must stand before IsValid, which does the making, to notice memory refused during it.
    const BSE::CMemoryWatch memory;
    if (!transform->IsValid()) transform = nullptr;
    // A failure is remembered as null so that it is not tried again, but not when memory ran out,
    // since a later attempt may succeed.
    if (!transform && memory.HasRunOut()) return nullptr;
    if (m_transforms.size() >= MostKept) m_transforms.clear();
    known = m_transforms.emplace(key, std::move(transform)).first;
  }
  return known->second ? std::make_unique<CSharedTransform>(known->second) : nullptr;
}

}  // namespace DOC

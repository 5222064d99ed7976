#include "doc/cms/lcms.h"

#include <lcms2.h>

#include <cstdio>
#include <cstring>
#include <list>
#include <map>
#include <mutex>
#include <string_view>
#include <tuple>
#include <vector>

#include "bse/hash.h"
#include "bse/stream/memory_stream.h"
#include "bse/trace.h"
#include "doc/cms/icc_lut.h"
#include "doc/fixed_text.h"

namespace DOC {

// A profile, open in Little CMS, with the bytes it was opened from.
struct ClcmsProfile::CHandle {
  CHandle(cmsHPROFILE profile, std::string bytes, std::string id)
      : profile(profile), bytes(std::move(bytes)), id(std::move(id)) {}
  ~CHandle() { cmsCloseProfile(profile); }
  CHandle(const CHandle&) = delete;

  cmsHPROFILE profile;
  std::string bytes;
  std::string id;  // equal for equal bytes
  std::string description;
  bool described = false;
};

namespace {

using CHandle = ClcmsProfile::CHandle;

// A context of our own: a host that uses the same library keeps its error handler and plug-ins.
cmsContext Context() {
  static const cmsContext context = [] {
    cmsContext created = cmsCreateContext(nullptr, nullptr);
    cmsSetLogErrorHandlerTHR(created, [](cmsContext, cmsUInt32Number code, const char* text) {
      BSE::Trace("D", "lcms", "Error %d: %s.", static_cast<int>(code), text);
    });
    return created;
  }();
  return context;
}

std::string GetDigest(std::string_view bytes) {
  unsigned char digest[16];
  BSE::CHashMD5 hash;
  hash.Compute(bytes.data(), bytes.size(), digest);
  return std::string(reinterpret_cast<char*>(digest), sizeof digest);
}

// Opens a profile, or finds the one that is open with the same bytes.
std::shared_ptr<CHandle> Open(std::string bytes) {
  static std::mutex mutex;
  static std::map<std::string, std::weak_ptr<CHandle>> open;
  if (bytes.size() < 128 || bytes.size() > UINT32_MAX) return nullptr;
  std::string id = GetDigest(bytes);
  std::lock_guard lock(mutex);
  auto& known = open[id];
  if (auto handle = known.lock()) return handle;
  std::shared_ptr<CHandle> handle;
  if (cmsHPROFILE profile = cmsOpenProfileFromMemTHR(Context(), bytes.data(), bytes.size()))
    handle = std::make_shared<CHandle>(profile, std::move(bytes), id);
  known = handle;
  if (open.size() > 1000) std::erase_if(open, [](const auto& entry) { return entry.second.expired(); });
  return handle;
}

std::string Save(cmsHPROFILE profile) {
  cmsUInt32Number size = 0;
  std::string bytes;
  if (cmsSaveProfileToMem(profile, nullptr, &size)) {
    bytes.resize(size);
    if (!cmsSaveProfileToMem(profile, bytes.data(), &size)) bytes.clear();
  }
  return bytes;
}

void SetDescription(cmsHPROFILE profile, const char* text) {
  for (auto [tag, value] :
       {std::pair(cmsSigProfileDescriptionTag, text), {cmsSigCopyrightTag, "No copyright, use freely"}}) {
    cmsMLU* mlu = cmsMLUalloc(Context(), 1);
    cmsMLUsetASCII(mlu, "en", "US", value);
    cmsWriteTag(profile, tag, mlu);
    cmsMLUfree(mlu);
  }
}

// Closes a profile that was built in memory and opens what it looks like as a file: only then are raw tags readable,
// and the header carries a fixed date, so that files which embed the profile are the same on every run.
std::unique_ptr<ClcmsProfile> Finish(cmsHPROFILE profile, const char* description, double version = 2.2) {
  if (!profile) return nullptr;
  if (version < 4) cmsSetProfileVersion(profile, version);
  if (description) SetDescription(profile, description);
  std::string bytes = Save(profile);
  cmsCloseProfile(profile);
  constexpr unsigned char date[12] = {2021 >> 8, 2021 & 255, 0, 7, 0, 7, 0, 14, 0, 13, 0, 15};
  if (bytes.size() >= 128) std::memcpy(bytes.data() + 24, date, sizeof date);
  auto handle = Open(std::move(bytes));
  return handle ? std::make_unique<ClcmsProfile>(std::move(handle)) : nullptr;
}

// "[%5.3lf, %5.3lf, ...]"
std::string Format(const double* values, int count) {
  std::string text = "[";
  for (int i = 0; i < count; ++i) {
    if (i > 0) text += ", ";
    AppendFixed(text, values[i]);
  }
  return text + "]";
}

std::string Format(double value) {
  std::string text;
  AppendFixed(text, value);
  return text;
}

cmsCIExyY ToxyY(const double white[3]) {
  double sum = white[0] + white[1] + white[2];
  if (!(sum > 0)) return {0.3127, 0.3290, 1.0};
  return {white[0] / sum, white[1] / sum, white[1]};
}

// An output profile for CMYK with one look-up table each way.
std::unique_ptr<ClcmsProfile> CreateCMYKLutProfile(const std::string& toLab, const std::string& fromLab,
                                                   const char* description) {
  cmsHPROFILE profile = cmsCreateProfilePlaceholder(Context());
  if (!profile) return nullptr;
  cmsSetProfileVersion(profile, 4.3);
  cmsSetDeviceClass(profile, cmsSigOutputClass);
  cmsSetColorSpace(profile, cmsSigCmykData);
  cmsSetPCS(profile, cmsSigLabData);
  cmsSetHeaderRenderingIntent(profile, INTENT_RELATIVE_COLORIMETRIC);
  cmsWriteTag(profile, cmsSigMediaWhitePointTag, cmsD50_XYZ());
  cmsWriteRawTag(profile, cmsSigAToB1Tag, toLab.data(), toLab.size());
  cmsWriteRawTag(profile, cmsSigBToA1Tag, fromLab.data(), fromLab.size());
  return Finish(profile, description, 4.3);
}

cmsUInt32Number GetPixelType(ESampleFormat format) {
  switch (format) {
    case kFormatRGB:
      return TYPE_RGB_8;
    case kFormatBGRA:
      return TYPE_BGRA_8;
    case kFormatCMYK:
      return TYPE_CMYK_8;
    case kFormatLab:
      return TYPE_LabV2_8;
    case kFormatXYZ:
      return TYPE_XYZ_16;
    default:
      return TYPE_GRAY_8;
  }
}

using CTransformHandle = std::shared_ptr<void>;

// The transforms that were used last. A transform is read-only once made, so engines of several threads share them.
class CTransformCache {
public:
  using CKey = std::tuple<std::string, std::string, int, int, int, int>;

  template <class Create>
  CTransformHandle Get(const CKey& key, Create&& create) {
    std::lock_guard lock(m_mutex);
    for (auto entry = m_entries.begin(); entry != m_entries.end(); ++entry)
      if (entry->first == key) {
        m_entries.splice(m_entries.begin(), m_entries, entry);
        return entry->second;
      }
    CTransformHandle transform = create();
    if (!transform) return nullptr;
    m_entries.emplace_front(key, transform);
    if (m_entries.size() > kMaxEntries) m_entries.pop_back();
    return transform;
  }

private:
  static constexpr size_t kMaxEntries = 48;
  std::mutex m_mutex;
  std::list<std::pair<CKey, CTransformHandle>> m_entries;
};

class ClcmsTransform : public CColorTransform {
public:
  ClcmsTransform(CTransformHandle handle, bool hasAlpha) : m_handle(std::move(handle)), m_hasAlpha(hasAlpha) {}

  bool IsValid() const override { return m_handle != nullptr; }

  bool Transform(const unsigned char* source, unsigned char* target, int count) const override {
    if (!m_handle || !source || !target) return false;
    if (count <= 0) return true;
    cmsDoTransform(m_handle.get(), source, target, count);
    if (m_hasAlpha)
      for (int i = 0; i < count; ++i) target[4 * i + 3] = 255;
    return true;
  }

private:
  CTransformHandle m_handle;
  bool m_hasAlpha;
};

}  // namespace

ClcmsProfile::ClcmsProfile(BSE::IStream* stream) {
  constexpr size_t limit = 64 << 20;
  if (BSE::IsNull(stream) || !stream->IsValid() || !stream->Rewind()) return;
  int64_t length = stream->GetLength();
  if (length > int64_t(limit)) return;
  std::string bytes(length > 0 ? length : 8192, '\0');
  size_t size = 0;
  while (size_t read = stream->Read(reinterpret_cast<unsigned char*>(bytes.data()) + size, bytes.size() - size)) {
    size += read;
    if (size < bytes.size()) continue;
    if (length > 0 || size >= limit) break;
    bytes.resize(2 * size);
  }
  bytes.resize(size);
  bytes.shrink_to_fit();
  m_handle = Open(std::move(bytes));
}

ClcmsProfile::ClcmsProfile(const char* path) {
  std::unique_ptr<FILE, int (*)(FILE*)> file(path ? std::fopen(path, "rb") : nullptr, std::fclose);
  if (!file) return;
  std::string bytes;
  char buffer[8192];
  while (size_t read = std::fread(buffer, 1, sizeof buffer, file.get())) bytes.append(buffer, read);
  m_handle = Open(std::move(bytes));
}

bool ClcmsProfile::IsEqual(const CColorProfile* other) const {
  auto profile = dynamic_cast<const ClcmsProfile*>(other);
  if (!profile || !m_handle || !profile->m_handle) return false;
  if (m_handle == profile->m_handle) return true;
  return cmsGetColorSpace(m_handle->profile) == cmsGetColorSpace(profile->m_handle->profile) &&
         GetDescription() == profile->GetDescription();
}

int ClcmsProfile::GetNumberOfComponents() const {
  return m_handle ? static_cast<int>(cmsChannelsOf(cmsGetColorSpace(m_handle->profile))) : 0;
}

EProfileKind ClcmsProfile::GetColorSpace() const {
  if (!m_handle) return kProfileOther;
  switch (cmsGetColorSpace(m_handle->profile)) {
    case cmsSigGrayData:
      return kProfileGray;
    case cmsSigRgbData:
      return kProfileRGB;
    case cmsSigCmykData:
      return kProfileCMYK;
    case cmsSigXYZData:
      return kProfileXYZ;
    case cmsSigLabData:
      return kProfileLab;
    default:
      BSE::Trace("E", "CMS", "Color space unknown.");
      return kProfileOther;
  }
}

ESampleFormat ClcmsProfile::GetColorFormat() const {
  switch (GetColorSpace()) {
    case kProfileGray:
      return kFormatGray;
    case kProfileRGB:
      return kFormatRGB;
    case kProfileCMYK:
      return kFormatCMYK;
    case kProfileXYZ:
      return kFormatXYZ;
    case kProfileLab:
      return kFormatLab;
    default:
      BSE::Trace("E", "CMS", "Color format unknown.");
      return kFormatNone;
  }
}

bool ClcmsProfile::SaveToStream(BSE::IStream* stream) const {
  if (!m_handle || BSE::IsNull(stream)) return false;
  return stream->Rewind() &&
         stream->WriteAll(reinterpret_cast<const unsigned char*>(m_handle->bytes.data()), m_handle->bytes.size());
}

bool ClcmsProfile::SaveToFile(const char* path) const {
  if (!m_handle || !path) return false;
  FILE* file = std::fopen(path, "wb");
  if (!file) return false;
  bool written = std::fwrite(m_handle->bytes.data(), 1, m_handle->bytes.size(), file) == m_handle->bytes.size();
  return std::fclose(file) == 0 && written;
}

const std::string& ClcmsProfile::GetDescription() const {
  static const std::string none;
  if (!m_handle) return none;
  if (!m_handle->described) {
    char text[80] = {};
    cmsGetProfileInfoASCII(m_handle->profile, cmsInfoDescription, "en", "US", text, sizeof text);
    text[sizeof text - 1] = 0;
    m_handle->description = text;
    m_handle->described = true;
  }
  return m_handle->description;
}

uint32_t ClcmsProfile::GetVersion() const { return m_handle ? cmsGetEncodedICCversion(m_handle->profile) : 0; }
uint32_t ClcmsProfile::GetDeviceClass() const { return m_handle ? cmsGetDeviceClass(m_handle->profile) : 0; }

Clcms::Clcms(const char* rgbProfilePath, const char* cmykProfilePath) {
  if (rgbProfilePath && ClcmsProfile(rgbProfilePath).IsValid()) m_rgbPath = rgbProfilePath;
  if (cmykProfilePath && ClcmsProfile(cmykProfilePath).IsValid()) m_cmykPath = cmykProfilePath;
  m_gray = CreateGrayProfile();
  m_rgb = CreateRGBProfile();
  m_cmyk = CreateCMYKProfile();
  m_xyz = CreateXYZProfile();
}

std::unique_ptr<CColorProfile> Clcms::CreateRGBProfile() {
  if (m_rgbPath.empty()) return CreateSRGBProfile();
  return std::make_unique<ClcmsProfile>(m_rgbPath.c_str());
}

std::unique_ptr<CColorProfile> Clcms::CreateCMYKProfile() {
  if (m_cmykPath.empty()) return CreateBuiltInCMYKProfile();
  return std::make_unique<ClcmsProfile>(m_cmykPath.c_str());
}

// Building a profile takes longer than converting a small page, so the fixed ones are built once for the process.
std::unique_ptr<ClcmsProfile> Clcms::CreateSRGBProfile() {
  static const auto profile = Finish(cmsCreate_sRGBProfileTHR(Context()), "sRGB IEC61966-2.1");
  return profile ? std::make_unique<ClcmsProfile>(*profile) : nullptr;
}

std::unique_ptr<ClcmsProfile> Clcms::CreateGrayProfileImpl() {
  static const auto profile = []() -> std::unique_ptr<ClcmsProfile> {
    cmsCIExyY white;
    cmsWhitePointFromTemp(&white, 6504);
    const double parameters[5] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
    cmsToneCurve* curve = cmsBuildParametricToneCurve(Context(), 4, parameters);
    if (!curve) return nullptr;
    cmsHPROFILE gray = cmsCreateGrayProfileTHR(Context(), &white, curve);
    cmsFreeToneCurve(curve);
    return Finish(gray, "sGray IEC 61966-2.1");
  }();
  return profile ? std::make_unique<ClcmsProfile>(*profile) : nullptr;
}

std::unique_ptr<ClcmsProfile> Clcms::CreateXYZProfileImpl() {
  static const auto profile = Finish(cmsCreateXYZProfileTHR(Context()), nullptr, 4);
  return profile ? std::make_unique<ClcmsProfile>(*profile) : nullptr;
}

std::unique_ptr<ClcmsProfile> Clcms::CreateBuiltInCMYKProfile() {
  static const auto profile =
      CreateCMYKLutProfile(GetBuiltInCMYKToLab(), GetBuiltInLabToCMYK(), "CMYK built-in profile");
  return profile ? std::make_unique<ClcmsProfile>(*profile) : nullptr;
}

std::unique_ptr<CColorProfile> Clcms::CreateCalGrayProfile(const double whitePoint[3], double gamma) {
  cmsCIExyY white = ToxyY(whitePoint);
  cmsToneCurve* curve = cmsBuildGamma(Context(), gamma);
  if (!curve) return nullptr;
  cmsHPROFILE profile = cmsCreateGrayProfileTHR(Context(), &white, curve);
  cmsFreeToneCurve(curve);
  return Finish(profile, ("CalGray: WhitePoint " + Format(whitePoint, 3) + ", Gamma " + Format(gamma)).c_str());
}

std::unique_ptr<CColorProfile> Clcms::CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                          const double gamma[3]) {
  cmsHPROFILE profile = cmsCreateProfilePlaceholder(Context());
  if (!profile) return nullptr;
  cmsSetProfileVersion(profile, 4.3);
  cmsSetDeviceClass(profile, cmsSigDisplayClass);
  cmsSetColorSpace(profile, cmsSigRgbData);
  cmsSetPCS(profile, cmsSigXYZData);
  cmsSetHeaderRenderingIntent(profile, INTENT_RELATIVE_COLORIMETRIC);
  const cmsCIEXYZ* d50 = cmsD50_XYZ();
  cmsWriteTag(profile, cmsSigMediaWhitePointTag, d50);
  const double scale[3] = {whitePoint[0] > 0 ? d50->X / whitePoint[0] : 1,
                           whitePoint[1] > 0 ? d50->Y / whitePoint[1] : 1,
                           whitePoint[2] > 0 ? d50->Z / whitePoint[2] : 1};
  constexpr cmsTagSignature colorants[3] = {cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag};
  constexpr cmsTagSignature curves[3] = {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
  for (int i = 0; i < 3; ++i) {
    const double* column = matrix + 3 * i;
    cmsCIEXYZ colorant = {column[0] * scale[0], column[1] * scale[1], column[2] * scale[2]};
    cmsWriteTag(profile, colorants[i], &colorant);
    if (cmsToneCurve* curve = cmsBuildGamma(Context(), gamma[i])) {
      cmsWriteTag(profile, curves[i], curve);
      cmsFreeToneCurve(curve);
    }
  }
  return Finish(profile, ("CalRGB: Matrix " + Format(matrix, 9) + ", WhitePoint " + Format(whitePoint, 3) + ", Gamma " +
                          Format(gamma[0]))
                             .c_str());
}

std::unique_ptr<CColorProfile> Clcms::CreateCMYKNeugebauerProfile(const CNeugebauerTable& table) {
  return CreateCMYKLutProfile(CreateInksToLab(table, 7), CreateLabToInks(7), "CMYK neugebauer profile");
}

std::unique_ptr<CColorProfile> Clcms::CreateLabProfile(const double whitePoint[3]) {
  cmsCIExyY white = ToxyY(whitePoint);
  white.Y = 1.0;
  return Finish(cmsCreateLab2ProfileTHR(Context(), &white), ("Lab: WhitePoint " + Format(whitePoint, 3)).c_str());
}

std::unique_ptr<CColorProfile> Clcms::CreateICCProfile(BSE::IStream* stream) {
  auto profile = std::make_unique<ClcmsProfile>(stream);
  return profile->IsValid() ? std::move(profile) : nullptr;
}

std::unique_ptr<CColorTransform> Clcms::CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                        ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                        ERenderingIntent intent, bool blackPointCompensation,
                                                        bool optimise) {
  static CTransformCache cache;
  auto from = dynamic_cast<const ClcmsProfile*>(source);
  auto to = dynamic_cast<const ClcmsProfile*>(target);
  if (!from || !to || !from->m_handle || !to->m_handle) return nullptr;
  if (sourceFormat == kFormatProfile) sourceFormat = from->GetColorFormat();
  if (targetFormat == kFormatProfile) targetFormat = to->GetColorFormat();
  constexpr int intents[4] = {INTENT_ABSOLUTE_COLORIMETRIC, INTENT_RELATIVE_COLORIMETRIC, INTENT_SATURATION,
                              INTENT_PERCEPTUAL};
  cmsUInt32Number flags =
      (blackPointCompensation ? cmsFLAGS_BLACKPOINTCOMPENSATION : 0) | (optimise ? 0 : cmsFLAGS_NOOPTIMIZE);
  auto handle = cache.Get(
      {from->m_handle->id, to->m_handle->id, sourceFormat, targetFormat, intent, static_cast<int>(flags)}, [&] {
        cmsHTRANSFORM transform =
            cmsCreateTransformTHR(Context(), from->m_handle->profile, GetPixelType(sourceFormat), to->m_handle->profile,
                                  GetPixelType(targetFormat), intents[intent & 3], flags);
        return transform ? CTransformHandle(transform, cmsDeleteTransform) : nullptr;
      });
  return handle ? std::make_unique<ClcmsTransform>(std::move(handle), targetFormat == kFormatBGRA) : nullptr;
}

void GetWhitePointFromTemperature(double kelvin, double whitePoint[3]) {
  cmsCIExyY white = {0.3127, 0.3290, 1.0};
  cmsWhitePointFromTemp(&white, kelvin);
  whitePoint[0] = white.x / white.y;
  whitePoint[1] = 1.0;
  whitePoint[2] = (1 - white.x - white.y) / white.y;
}

}  // namespace DOC

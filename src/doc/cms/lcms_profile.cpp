/*
 * Reads, builds and saves ICC profiles through Little CMS in a context of our own. A profile from
 * bytes is opened at once, and one that cannot be opened has no data, which is how every method
 * recognises it. A profile of our own starts as a colour space, a description and a build
 * function; its bytes, handle and matrix are made on first need and kept in CData. The bytes come
 * from Build and Serialise, and for CMYK the handle is in turn opened from those bytes.
 */
#include "doc/cms/lcms_profile.h"

#include <lcms2.h>
#include <lcms2_plugin.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <optional>
#include <span>

#include "bse/big_endian.h"
#include "bse/file/file_stream.h"
#include "bse/heap.h"
#include "bse/memory_watch.h"
#include "bse/stream/read_at_most.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "doc/cms/icc_lut.h"
#include "doc/cms/matrix_transform.h"
#include "doc/fixed_text.h"

namespace DOC {
namespace {

using CHandle = std::unique_ptr<void, decltype([](cmsHPROFILE profile) { cmsCloseProfile(profile); })>;
using CCurve = std::unique_ptr<cmsToneCurve, decltype([](cmsToneCurve* curve) { cmsFreeToneCurve(curve); })>;

constexpr size_t MaxProfileSize = 64 << 20;
constexpr size_t DateOffset = 24;                                                        // in the header
// Six big-endian numbers of 16 bits, as the header of a profile stores its time. Their 12 bytes
// replace as many in Serialise, so the length must stay.
constexpr char Date[] = {2021 >> 8, char(2021 & 255), 0, 7, 0, 7, 0, 14, 0, 13, 0, 15};  // of our own profiles
// Gives 7^4 = 2401 nodes from inks to Lab and 7^3 = 343 on the way back.
constexpr int NeugebauerGrid = 7;
// Also the fallback where a white point is unusable.
constexpr cmsCIExyY Daylight = {0.3127, 0.3290, 1.0};
constexpr cmsTagSignature ColorantTags[] = {cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag};
constexpr cmsTagSignature CurveTags[] = {cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag};
// A profile with any of these tags may convert by tables, so ReadMatrixProfile does not reduce it
// to curves and a matrix.
constexpr cmsTagSignature TableTags[] = {cmsSigAToB0Tag, cmsSigAToB1Tag, cmsSigAToB2Tag, cmsSigBToA0Tag,
                                         cmsSigBToA1Tag, cmsSigBToA2Tag, cmsSigDToB1Tag, cmsSigBToD1Tag};

// Like Little CMS itself, which never takes more at once.
void* Resize(cmsContext, void* block, cmsUInt32Number size) {
  constexpr cmsUInt32Number Most = 512 << 20;
  return size > Most ? nullptr : BSE::Realloc(block, size);
}

// A context of our own: a host that uses the same library keeps its error handler and plug-ins. Its memory comes from
// the library's heap, which notes what it refuses; only the context itself must outlast that.
cmsContext Context() {
  // Made by the first caller and never deleted. If making it throws, the next call starts over.
  static const cmsContext context = [] {
    // Allocating is resizing a null block, so the limit in Resize holds for both. The null entries
    // at the end are optional functions that Little CMS derives from the three given ones.
    cmsPluginMemHandler memory = {
        {cmsPluginMagicNumber, 2060, cmsPluginMemHandlerSig, nullptr},
        [](cmsContext context, cmsUInt32Number size) { return Resize(context, nullptr, size); },
        [](cmsContext, void* block) { BSE::Free(block); },
        Resize,
        nullptr,
        nullptr,
        nullptr};
    // The handler is installed only after the context exists. Passed in here, it would have to
    // provide the memory of the context as well.
    cmsContext created = cmsCreateContext(nullptr, nullptr);
    if (!created || !cmsPluginTHR(created, &memory)) BSE::ThrowOutOfMemory();
    cmsSetLogErrorHandlerTHR(created, [](cmsContext, cmsUInt32Number code, const char* text) {
      BSE::Trace("D", "lcms", "Error %d: %s.", static_cast<int>(code), text);
    });
    return created;
  }();
  return context;
}

// Little CMS walks along all processing elements to add another one, which takes hours for a million of them.
bool HasTooManyElements(std::string_view profile) {
  constexpr size_t HeaderSize = 128, CountSize = 4, RecordSize = 12, ElementCountOffset = 12;
  constexpr uint32_t MostElements = 16;
  const auto read = [profile](size_t offset) {
    // Reads past the end give 0, so a truncated file or a wild offset matches no type and needs no
    // check below.
    return offset + 4 <= profile.size() ? BSE::GetUInt32(reinterpret_cast<const unsigned char*>(&profile[offset])) : 0;
  };
  // A count of 10 puts the end at 132 + 120 = 252, and a false count is cut to the size of the
  // file. A file shorter than 132 bytes has its end before the first record, and the loop does not
  // run.
  const size_t first = HeaderSize + CountSize, end = std::min(first + read(HeaderSize) * RecordSize, profile.size());
  for (size_t record = first; record < end; record += RecordSize) {
    // A record holds signature, offset and size, 4 bytes each.
    const size_t tag = read(record + 4);
    // The element count follows the type, 4 reserved bytes and two channel counts of 2 bytes: 4 +
    // 4 + 2 + 2 = 12.
    if (read(tag) == cmsSigMultiProcessElementType && read(tag + ElementCountOffset) > MostElements) return true;
  }
  return false;
}

CHandle Open(const std::string& bytes) {
  // The elements are checked before Little CMS sees the bytes, as the slow walk would happen
  // inside the library.
  const bool canOpen = !bytes.empty() && !HasTooManyElements(bytes) && CanUseLcms();
  return CHandle(canOpen ? cmsOpenProfileFromMemTHR(Context(), bytes.data(), bytes.size()) : nullptr);
}

std::string Save(const CHandle& profile) {
  cmsUInt32Number size = 0;
  // The first call only asks for the size, the second fills the buffer. Failure of either gives an
  // empty string, which callers take as no profile.
  if (!profile || !cmsSaveProfileToMem(profile.get(), nullptr, &size)) return {};
  std::string bytes(size, '\0');
  return cmsSaveProfileToMem(profile.get(), bytes.data(), &size) ? bytes : std::string();
}

std::string ReadDescription(cmsHPROFILE profile) {
  // The size that Little CMS reports includes the closing null; returning through c_str() cuts the
  // text there.
  std::string text(cmsGetProfileInfoASCII(profile, cmsInfoDescription, "en", "US", nullptr, 0), '\0');
  cmsGetProfileInfoASCII(profile, cmsInfoDescription, "en", "US", text.data(), text.size());
  return text.c_str();
}

void SetText(cmsHPROFILE profile, cmsTagSignature tag, const char* text) {
  cmsMLU* texts = cmsMLUalloc(Context(), 1);
  cmsMLUsetASCII(texts, "en", "US", text);
  // Writing a tag stores a copy, so the text is freed here.
  cmsWriteTag(profile, tag, texts);
  cmsMLUfree(texts);
}

// With a fixed date, so that files which embed the profile are the same on every run.
std::string Serialise(CHandle profile, const std::string& description) {
  if (!profile) return {};
  // Must come before the texts, because Little CMS chooses the type of a description tag by the
  // version of the profile.
  cmsSetProfileVersion(profile.get(), 2.2);
  // Without a description the profile keeps whatever texts its build function gave it.
  if (!description.empty()) {
    SetText(profile.get(), cmsSigProfileDescriptionTag, description.c_str());
    SetText(profile.get(), cmsSigCopyrightTag, "No copyright, use freely");
  }
  std::string bytes = Save(profile);
  // The date lies within the 128 bytes of the header, which any saved profile has.
  return bytes.empty() ? bytes : bytes.replace(DateOffset, sizeof Date, Date, sizeof Date);
}

std::string Format(double value) {
  std::string text;
  AppendFixed(text, value);
  return text;
}

std::string Format(std::span<const double> values) {
  std::string text;
  // The bracket stands before the first value only: three values become "[a, b, c]".
  for (double value : values) text += (text.empty() ? "[" : ", ") + Format(value);
  return text + "]";
}

cmsCIExyY GetChromaticity(const double white[3]) {
  const double sum = white[0] + white[1] + white[2];
  // For XYZ 0.9642, 1, 0.8249 the sum is 2.7891, so x is 0.3457 and y 0.3585. Zero, negative or
  // NaN values that fail the test give daylight instead of a division by zero.
  return sum > 0 && white[1] > 0 ? cmsCIExyY{white[0] / sum, white[1] / sum, white[1]} : Daylight;
}

// Returns a bare handle that the caller must close; CData::Build does so by putting it into a
// CHandle.
cmsHPROFILE BuildEmpty(cmsProfileClassSignature device, cmsColorSpaceSignature space, cmsColorSpaceSignature pcs) {
  cmsHPROFILE profile = cmsCreateProfilePlaceholder(Context());
  if (!profile) return nullptr;
  cmsSetProfileVersion(profile, 4.3);
  cmsSetDeviceClass(profile, device);
  cmsSetColorSpace(profile, space);
  cmsSetPCS(profile, pcs);
  cmsSetHeaderRenderingIntent(profile, INTENT_RELATIVE_COLORIMETRIC);
  // The connection space of ICC profiles is relative to D50, so that is the media white here,
  // whatever white the colours had.
  cmsWriteTag(profile, cmsSigMediaWhitePointTag, cmsD50_XYZ());
  return profile;
}

cmsHPROFILE BuildGray(const cmsCIExyY& white, CCurve curve) {
  // The profile takes a copy of the curve, which is freed on return. Null stands for a curve that
  // could not be built.
  return curve ? cmsCreateGrayProfileTHR(Context(), &white, curve.get()) : nullptr;
}

cmsHPROFILE BuildRGB(const CTriple& white, const CMatrix3& colorants, const CTriple& gamma) {
  cmsHPROFILE profile = BuildEmpty(cmsSigDisplayClass, cmsSigRgbData, cmsSigXYZData);
  if (!profile) return nullptr;
  // The colorants are given under the white point of the caller and must be adapted before they
  // can be ICC tags.
  const CMatrix3 toD50 = GetAdaptation(white, D50);
  for (int i = 0; i < 3; ++i) {
    // Each run of three numbers is the X, Y and Z of one component: entries 3 to 5 belong to
    // green.
    const CTriple xyz = Multiply(toD50, CTriple{colorants[3 * i], colorants[3 * i + 1], colorants[3 * i + 2]});
    const cmsCIEXYZ colorant = {xyz[0], xyz[1], xyz[2]};
    cmsWriteTag(profile, ColorantTags[i], &colorant);
    // If the curve cannot be built its tag stays out, and ReadMatrixProfile then finds the profile
    // incomplete.
    if (const CCurve curve{cmsBuildGamma(Context(), gamma[i])}) cmsWriteTag(profile, CurveTags[i], curve.get());
  }
  return profile;
}

cmsHPROFILE BuildCMYK(const std::string& toLab, const std::string& fromLab) {
  cmsHPROFILE profile = BuildEmpty(cmsSigOutputClass, cmsSigCmykData, cmsSigLabData);
  if (!profile) return nullptr;
  // The strings are complete tags, type signature included, and go in without being parsed.
  cmsWriteRawTag(profile, cmsSigAToB1Tag, toLab.data(), toLab.size());
  cmsWriteRawTag(profile, cmsSigBToA1Tag, fromLab.data(), fromLab.size());
  return profile;
}

std::unique_ptr<SMatrixProfile> ReadMatrixProfile(cmsHPROFILE profile) {
  if (!profile || cmsGetColorSpace(profile) != cmsSigRgbData ||
      std::ranges::any_of(TableTags, [profile](cmsTagSignature tag) { return cmsIsTag(profile, tag); }))
    return nullptr;
  SMatrixProfile result;
  for (int i = 0; i < 3; ++i) {
    // What cmsReadTag returns belongs to the profile and must not be freed.
    auto colorant = static_cast<const cmsCIEXYZ*>(cmsReadTag(profile, ColorantTags[i]));
    auto curve = static_cast<const cmsToneCurve*>(cmsReadTag(profile, CurveTags[i]));
    if (!colorant || !curve) return nullptr;
    // The matrix is stored by rows, so a colorant fills a column: green goes to entries 1, 4 and
    // 7.
    result.toXYZ[i] = colorant->X;
    result.toXYZ[3 + i] = colorant->Y;
    result.toXYZ[6 + i] = colorant->Z;
    auto& values = result.curves[i];
    for (size_t step = 0; step < values.size(); ++step) {
      values[step] = cmsEvalToneCurveFloat(curve, float(step) / SMatrixProfile::Steps);
      // Written as a negation so that NaN is refused too. A curve may overshoot 1 by less than a
      // hundredth.
      if (!(values[step] >= 0 && values[step] < 1.01f)) return nullptr;
    }
    // A curve can be run backwards only if it never falls, and black has to be black. Other
    // profiles give null, and CreateMatrix then declines them.
    if (values[0] > 1e-4f || !std::ranges::is_sorted(values)) return nullptr;
  }
  return std::make_unique<SMatrixProfile>(result);
}

// As near as the many profiles for sRGB are to each other: no byte of a colour differs by more than 1.
bool AreAlike(const SMatrixProfile& first, const SMatrixProfile& second) {
  // The tolerance grows with the light: 0.0001 at black, 0.0021 at 0.5.
  const auto isSameLight = [](float a, float b) { return std::abs(a - b) <= 1e-4f + 4e-3f * a; };
  for (int i = 0; i < 3; ++i)
    if (!std::ranges::equal(first.curves[i], second.curves[i], isSameLight)) return false;
  return std::ranges::equal(first.toXYZ, second.toXYZ, [](double a, double b) { return std::abs(a - b) <= 5e-4; });
}

EProfileKind GetKindOfSignature(uint32_t colorSpace) {
  switch (colorSpace) {
    case cmsSigGrayData:
      return ProfileGray;
    case cmsSigRgbData:
      return ProfileRGB;
    case cmsSigCmykData:
      return ProfileCMYK;
    case cmsSigXYZData:
      return ProfileXYZ;
    case cmsSigLabData:
      return ProfileLab;
    default:
      return ProfileOther;
  }
}

// A profile without its header, where dates and makers stand.
std::string_view GetTags(std::string_view bytes) {
  constexpr size_t HeaderSize = 128;
  // A position beyond the end would make substr throw, so fewer than 128 bytes give an empty view.
  return bytes.substr(std::min(bytes.size(), HeaderSize));
}

}  // namespace

bool CanUseLcms() {
  constexpr size_t UsualNeed = 4 << 20;
  // Asked before each opening, building and linking, so that Little CMS starts only with 4 MiB to
  // spare.
  return BSE::HasMemoryFor(UsualNeed);
}

struct ClcmsProfile::CData {
  uint32_t colorSpace;  // a signature, but files have any four bytes there
  std::string description;
  // Empty for a profile that was read, which is how IsPlainLab and IsEqual tell the two sorts
  // apart.
  std::function<cmsHPROFILE()> build;  // for a profile of our own

  BSE::CWorkLimit::CRoom room;  // for the bytes, of which Little CMS has a copy

  // Each made when it is first needed.
  std::string bytes;
  CHandle handle;
  // No value means not examined yet; a null pointer means examined and found not to be a matrix
  // profile.
  std::optional<std::unique_ptr<SMatrixProfile>> matrix;

  // Not reached for a profile that was read, since that has bytes and handle from the start;
  // calling its empty function would throw.
  CHandle Build() const { return CHandle(CanUseLcms() ? build() : nullptr); }
};

ClcmsProfile::ClcmsProfile(std::string bytes) {
  auto data = std::make_shared<CData>();
  // Reserves eight times the size, 8 MiB for a profile of 1 MiB, before anything is opened.
  CHandle handle = data->room.Take(8 * bytes.size()) ? Open(bytes) : nullptr;
  // Leaves m_data null, the mark of an invalid profile.
  if (!handle) return;
  m_data = std::move(data);
  m_data->colorSpace = cmsGetColorSpace(handle.get());
  m_data->description = ReadDescription(handle.get());
  // The string can be moved although the handle is open, because Little CMS reads from its own
  // copy.
  m_data->bytes = std::move(bytes);
  m_data->handle = std::move(handle);
}

template <class Build>
ClcmsProfile::ClcmsProfile(uint32_t colorSpace, std::string description, Build build)
    : m_data(std::make_shared<CData>()) {
  // Only the recipe is stored, so colour space and description are known without a call to Little
  // CMS.
  m_data->colorSpace = colorSpace;
  m_data->description = std::move(description);
  m_data->build = build;
}

// Takes ownership and closes the handle. The profile is opened again from its saved bytes, now in
// our context; a null handle gives an invalid profile.
ClcmsProfile ClcmsProfile::FromHandle(void* handle) { return ClcmsProfile(Save(CHandle(handle))); }

ClcmsProfile ClcmsProfile::FromFile(const char* path) {
  return ClcmsProfile(BSE::MakeObject<BSE::CFileStream>(path, BSE::CFileStream::ForReading).Get());
}

ClcmsProfile ClcmsProfile::CreateSRGB() {
  return {cmsSigRgbData, "sRGB IEC61966-2.1", [] { return cmsCreate_sRGBProfileTHR(Context()); }};
}

ClcmsProfile ClcmsProfile::CreateSGray() {
  return {cmsSigGrayData, "sGray IEC 61966-2.1", [] {
            // Exponent, factor, addend, slope and limit: from 0.04045 up the light is ((x + 0.055)
            // / 1.055)^2.4, below it x / 12.92. A value of 0.5 gives 0.214.
            constexpr double parameters[] = {2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045};
            cmsCIExyY white = Daylight;
            cmsWhitePointFromTemp(&white, 6504);
            return BuildGray(white, CCurve(cmsBuildParametricToneCurve(Context(), 4, parameters)));
          }};
}

ClcmsProfile ClcmsProfile::CreateBuiltInCMYK() {
  return {cmsSigCmykData, "CMYK built-in profile",
          [] { return BuildCMYK(GetBuiltInCMYKToLab(), GetBuiltInLabToCMYK()); }};
}

ClcmsProfile ClcmsProfile::CreateXYZ() {
  // With no description, IsEqual accepts such a profile only when both share the same data.
  return {cmsSigXYZData, "", [] { return cmsCreateXYZProfileTHR(Context()); }};
}

ClcmsProfile ClcmsProfile::CreateCalGray(const double whitePoint[3], double gamma) {
  // The braces make a span from pointer and length, not a list of two numbers.
  return {cmsSigGrayData, "CalGray: WhitePoint " + Format({whitePoint, 3}) + ", Gamma " + Format(gamma),
          [white = GetChromaticity(whitePoint), gamma] {
            return BuildGray(white, CCurve(cmsBuildGamma(Context(), gamma)));
          }};
}

ClcmsProfile ClcmsProfile::CreateCalRGB(const double whitePoint[3], const double matrix[9], const double gamma[3]) {
  // Copies the arrays, as the build function runs later, when the caller's pointers may be stale.
  const CTriple white = {whitePoint[0], whitePoint[1], whitePoint[2]}, gammas = {gamma[0], gamma[1], gamma[2]};
  CMatrix3 colorants;
  std::copy_n(matrix, 9, colorants.begin());
  return {cmsSigRgbData,
          "CalRGB: Matrix " + Format(colorants) + ", WhitePoint " + Format(white) + ", Gamma " + Format(gamma[0]),
          [=] { return BuildRGB(white, colorants, gammas); }};
}

ClcmsProfile ClcmsProfile::CreateLab(const double whitePoint[3]) {
  cmsCIExyY white = GetChromaticity(whitePoint);
  // Only the chromaticity of the given white counts; its luminance is set to 1.
  white.Y = 1.0;
  return {cmsSigLabData, "Lab: WhitePoint " + Format({whitePoint, 3}),
          [white] { return cmsCreateLab2ProfileTHR(Context(), &white); }};
}

ClcmsProfile ClcmsProfile::CreateNeugebauer(const SNeugebauerTable& table) {
  // The table is captured by value, and its grids are computed only when bytes or handle are first
  // needed.
  return {cmsSigCmykData, "CMYK neugebauer profile",
          [table] { return BuildCMYK(CreateInksToLab(table, NeugebauerGrid), CreateLabToInks(NeugebauerGrid)); }};
}

std::string ClcmsProfile::ReadBytes(BSE::IStream* stream) {
  if (!BSE::IsValidStream(stream) || !stream->Rewind()) return {};
  // One byte more than allowed tells a profile of exactly 64 MiB, which is accepted, from a longer
  // one, which is not.
  std::string bytes = BSE::ReadAtMost(*stream, MaxProfileSize + 1);
  if (bytes.size() > MaxProfileSize) return {};
  return bytes;
}

const std::string& ClcmsProfile::GetBytes() const {
  static const std::string none;
  if (!m_data) return none;
  // If building fails the bytes stay empty, and the next call tries again.
  if (m_data->bytes.empty()) m_data->bytes = Serialise(m_data->Build(), m_data->description);
  return m_data->bytes;
}

// The tables of our CMYK profiles are raw tags, which can be read only from a profile that has been a file.
void* ClcmsProfile::GetHandle() const {
  if (!m_data) return nullptr;
  if (!m_data->handle) m_data->handle = m_data->colorSpace == cmsSigCmykData ? Open(GetBytes()) : m_data->Build();
  return m_data->handle.get();
}

// A Lab profile from a file may carry tables of its own, so only one of ours counts.
bool ClcmsProfile::IsPlainLab() const { return m_data && m_data->build && m_data->colorSpace == cmsSigLabData; }

const SMatrixProfile* ClcmsProfile::GetMatrixProfile() const {
  // Tested first, so that other colour spaces do not build a handle for nothing.
  if (!m_data || m_data->colorSpace != cmsSigRgbData) return nullptr;
  // Returns before the matrix is noted, because a missing handle may be due to a passing lack of
  // memory.
  if (!GetHandle()) return nullptr;
  if (!m_data->matrix) m_data->matrix = ReadMatrixProfile(GetHandle());
  return m_data->matrix->get();
}

bool ClcmsProfile::IsEqual(const CColorProfile* other) const {
  auto profile = dynamic_cast<const ClcmsProfile*>(other);
  if (!profile || !m_data || !profile->m_data) return false;
  if (m_data == profile->m_data) return true;
  const CData &own = *m_data, &theirs = *profile->m_data;
  // These cheap tests come first, since the matrices and bytes below may have to be made.
  if (own.description.empty() || own.description != theirs.description || own.colorSpace != theirs.colorSpace)
    return false;
  // Anybody can write any description.
  const SMatrixProfile *matrix = GetMatrixProfile(), *otherMatrix = profile->GetMatrixProfile();
  // When only one of them is a matrix profile, they differ.
  if (matrix || otherMatrix) return matrix && otherMatrix && AreAlike(*matrix, *otherMatrix);
  // Files that differ only in their headers, for example in the date, count as equal.
  return (own.build && theirs.build) || GetTags(GetBytes()) == GetTags(profile->GetBytes());
}

int ClcmsProfile::GetNumberOfComponents() const {
  return m_data ? static_cast<int>(cmsChannelsOf(static_cast<cmsColorSpaceSignature>(m_data->colorSpace))) : 0;
}

EProfileKind ClcmsProfile::GetColorSpace() const {
  const EProfileKind kind = m_data ? GetKindOfSignature(m_data->colorSpace) : ProfileOther;
  if (m_data && kind == ProfileOther) BSE::Trace("E", "CMS", "Color space unknown.");
  return kind;
}

ESampleFormat ClcmsProfile::GetColorFormat() const {
  const ESampleFormat format = GetSampleFormat(m_data ? GetKindOfSignature(m_data->colorSpace) : ProfileOther);
  if (m_data && format == FormatNone) BSE::Trace("E", "CMS", "Color format unknown.");
  return format;
}

bool ClcmsProfile::SaveToStream(BSE::IStream* stream) const {
  const std::string& bytes = GetBytes();
  // The bytes are checked before the stream is touched, so a profile that cannot be made
  // overwrites nothing in it.
  return !bytes.empty() && BSE::IsValidStream(stream) && stream->Rewind() &&
         stream->WriteAll(reinterpret_cast<const unsigned char*>(bytes.data()), bytes.size());
}

bool ClcmsProfile::SaveToFile(const char* path) const {
  if (!m_data || !path) return false;
  const BSE::CObjectPtr<BSE::IStream> file = new BSE::CFileStream(path, BSE::CFileStream::ForWriting);
  // Counts as saved only if Finish succeeds too.
  return SaveToStream(file) && file->Finish();
}

const std::string& ClcmsProfile::GetDescription() const {
  static const std::string none;
  return m_data ? m_data->description : none;
}

// Makes the handle if need be; 0 means that there is none.
uint32_t ClcmsProfile::GetVersion() const { return GetHandle() ? cmsGetEncodedICCversion(GetHandle()) : 0; }
uint32_t ClcmsProfile::GetDeviceClass() const { return GetHandle() ? cmsGetDeviceClass(GetHandle()) : 0; }

void GetWhitePointFromTemperature(double kelvin, double whitePoint[3]) {
  cmsCIExyY white = Daylight;
  // Little CMS accepts 4000 to 25000 kelvin. Outside that range it leaves the variable alone, and
  // daylight remains.
  cmsWhitePointFromTemp(&white, kelvin);
  // Scales to a luminance of 1: x 0.3127 and y 0.3290 give X 0.9505 and Z 1.0891.
  whitePoint[0] = white.x / white.y;
  whitePoint[1] = 1.0;
  whitePoint[2] = (1 - white.x - white.y) / white.y;
}

}  // namespace DOC

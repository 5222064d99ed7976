/*
 * Converts pixels between grey, RGB, CMYK, Lab and XYZ without ICC profiles. CDefaultCMS builds
 * the profiles and pairs two of them into a CDefaultTransform, which takes the cheapest path that
 * fits: copying for equal colours, integer arithmetic when neither side is calibrated, and
 * otherwise a route through XYZ in doubles. On that route ReadPixel unpacks the bytes, the source
 * profile's ToXYZ and the target profile's FromXYZ do the colour work with the white point
 * adaptation between them, and WritePixel packs the result.
 */
#include "doc/cms/default_cms.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "doc/color.h"

namespace DOC {
namespace {

// Z is 0.8251 here and not the 0.8249 of D50 in colorimetry.h, so the two constants aren't
// interchangeable.
constexpr CTriple XYZWhite = {0.9642, 1.0, 0.8251};

// Gives samples in their natural units: 0..1 for most formats, but L in 0..100 and a and b from
// -128 to 127. Slots that a format doesn't use stay 0, and the alpha of BGRA is dropped.
CInks ReadPixel(const unsigned char* bytes, ESampleFormat format) {
  CInks pixel = {};
  switch (format) {
    case FormatBGRA:
      return {bytes[2] / 255.0, bytes[1] / 255.0, bytes[0] / 255.0};
    case FormatLab:
      return {bytes[0] * 100 / 255.0, bytes[1] - 128.0, bytes[2] - 128.0};
    case FormatXYZ:
      uint16_t xyz[3];
      // Copied rather than cast, since a pixel may start at an address that isn't aligned for
      // 16-bit access.
      std::memcpy(xyz, bytes, sizeof xyz);
      return {xyz[0] / 65535.0, xyz[1] / 65535.0, xyz[2] / 65535.0};
    default:
      for (int i = 0; i < GetPixelSize(format); ++i) pixel[i] = bytes[i] / 255.0;
      return pixel;
  }
}

void WritePixel(const CInks& pixel, ESampleFormat format, unsigned char* bytes) {
  // The test for more than 0 also turns NaN into 0, which a bare cast to a byte would leave
  // undefined.
  auto truncate = [](double value) { return static_cast<unsigned char>(value > 0 ? std::min(value, 255.0) : 0); };
  switch (format) {
    case FormatBGRA:
      for (int i = 0; i < 3; ++i) bytes[2 - i] = ToByte(pixel[i]);
      bytes[3] = 255;
      break;
    case FormatLab:
      bytes[0] = truncate(pixel[0] * 255 / 100);
      bytes[1] = truncate(pixel[1] + 128);
      bytes[2] = truncate(pixel[2] + 128);
      break;
    case FormatXYZ:
      uint16_t xyz[3];
      for (int i = 0; i < 3; ++i) xyz[i] = static_cast<uint16_t>(ToUnit(pixel[i]) * 65535);
      std::memcpy(bytes, xyz, sizeof xyz);
      break;
    default:
      for (int i = 0; i < GetPixelSize(format); ++i) bytes[i] = ToByte(pixel[i]);
  }
}

CInks Widen(const CTriple& values) { return {values[0], values[1], values[2]}; }

struct SPlainRGB {
  int r, g, b;
};

// Reads a pixel for the integer path. The last case is CMYK, where black dims what the other inks
// let through: 0, 0, 0, 155 leaves white = 100 and gives 255 * 100 / 255 = 100 in all channels.
SPlainRGB ReadPlain(const unsigned char* bytes, ESampleFormat format) {
  switch (format) {
    case FormatGray:
      return {bytes[0], bytes[0], bytes[0]};
    case FormatRGB:
      return {bytes[0], bytes[1], bytes[2]};
    case FormatBGRA:
      return {bytes[2], bytes[1], bytes[0]};
    default:
      const int white = 255 - bytes[3];
      return {(255 - bytes[0]) * white / 255, (255 - bytes[1]) * white / 255, (255 - bytes[2]) * white / 255};
  }
}

void WritePlain(SPlainRGB color, ESampleFormat format, unsigned char* bytes) {
  // Stores the samples from left to right; it moves only this function's own copy of the pointer.
  const auto put = [&bytes](auto... samples) { ((*bytes++ = static_cast<unsigned char>(samples)), ...); };
  switch (format) {
    case FormatGray:
      // The weights add up to 1023, not 1024, but the 512 for rounding makes up for it: white
      // gives (255 * 1023 + 512) >> 10 = 255.
      return put((306 * color.r + 601 * color.g + 116 * color.b + 512) >> 10);
    case FormatRGB:
      return put(color.r, color.g, color.b);
    case FormatBGRA:
      return put(color.b, color.g, color.r, 255);
    default:
      const int white = std::max({color.r, color.g, color.b});
      // Measures the ink against the brightest channel, which black already accounts for. Black
      // itself would divide by zero and gets full ink in all channels, unlike in SeparateBlack,
      // which leaves them empty.
      auto ink = [white](int light) { return white == 0 ? 255 : (white - light) * 255 / white; };
      return put(ink(color.r), ink(color.g), ink(color.b), 255 - white);
  }
}

}  // namespace

// Passing a white point is what marks a profile as calibrated, and that flag alone takes its
// transforms off the integer path.
CDefaultProfile::CDefaultProfile(EProfileKind kind, const double whitePoint[3])
    : m_kind(kind), m_calibrated(true), m_whitePoint{whitePoint[0], whitePoint[1], whitePoint[2]} {}

bool CDefaultProfile::HasColorsOf(const CDefaultProfile& other) const {
  if (m_kind != other.m_kind || m_calibrated != other.m_calibrated) return false;
  // Ink tables aren't compared, so a profile with one never counts as equal, not even to itself,
  // and its pixels take the full conversion.
  return !m_inks.IsSet() && m_whitePoint == other.m_whitePoint && m_gamma == other.m_gamma &&
         m_matrix == other.m_matrix;
}

// The result is relative to the profile's own white point; the transform adapts it afterwards. Lab
// and XYZ pixels use only the first three slots.
CTriple CDefaultProfile::ToXYZ(const CInks& pixel) const {
  const CTriple values = {pixel[0], pixel[1], pixel[2]};
  switch (m_kind) {
    case ProfileGray: {
      const double light = m_calibrated ? std::pow(pixel[0], m_gamma[0]) : DecodeSRGB(pixel[0]);
      return {m_whitePoint[0] * light, m_whitePoint[1] * light, m_whitePoint[2] * light};
    }
    case ProfileRGB:
      if (!m_calibrated) return SRGBToXYZ(values);
      return Multiply(m_matrix, CTriple{std::pow(pixel[0], m_gamma[0]), std::pow(pixel[1], m_gamma[1]),
                                        std::pow(pixel[2], m_gamma[2])});
    case ProfileCMYK: {
      // For CMYK, calibrated means that there is an ink table. The mixture is an encoded sRGB
      // colour, so it goes to XYZ the same way as a plain RGB pixel.
      if (m_calibrated) return SRGBToXYZ(MixInks(m_inks, pixel));
      const double white = 1 - pixel[3];
      return SRGBToXYZ({(1 - pixel[0]) * white, (1 - pixel[1]) * white, (1 - pixel[2]) * white});
    }
    case ProfileLab:
      return LabToXYZ(values, m_whitePoint);
    default:
      return values;
  }
}

CInks CDefaultProfile::FromXYZ(const CTriple& xyz) const {
  switch (m_kind) {
    case ProfileGray:
      // Grey keeps only the luminance Y. It is clamped first, because a negative base with a
      // fractional exponent gives NaN.
      return {m_calibrated ? std::pow(ToUnit(xyz[1]), 1 / m_gamma[0]) : EncodeSRGB(ToUnit(xyz[1]))};
    case ProfileRGB: {
      if (!m_calibrated) return Widen(XYZToSRGB(xyz));
      CTriple rgb = Multiply(XYZToLinearSRGB, xyz);
      for (int i = 0; i < 3; ++i) rgb[i] = std::pow(ToUnit(rgb[i]), 1 / m_gamma[i]);
      return Widen(rgb);
    }
    case ProfileCMYK:
      return SeparateBlack(XYZToSRGB(xyz));
    case ProfileLab:
      return Widen(XYZToLab(xyz, m_whitePoint));
    default:
      return Widen(xyz);
  }
}

CDefaultTransform::CDefaultTransform(const CDefaultProfile& source, const CDefaultProfile& target,
                                     ESampleFormat sourceFormat, ESampleFormat targetFormat)
    : m_source(source),
      m_target(target),
      m_from(sourceFormat),
      m_to(targetFormat),
      m_identical(source.HasColorsOf(target)),
      m_adaptation(GetAdaptation(source.m_whitePoint, target.m_whitePoint)) {}

// The constructor accepts any pair of formats, so this has to be asked before the first Transform.
// A format fits if it is the profile's own; BGRA is the one extra, for RGB profiles.
bool CDefaultTransform::IsValid() const {
  auto fits = [](const CDefaultProfile& profile, ESampleFormat format) {
    return format == profile.GetColorFormat() || (profile.m_kind == ProfileRGB && format == FormatBGRA);
  };
  return fits(m_source, m_from) && fits(m_target, m_to);
}

bool CDefaultTransform::Transform(const unsigned char* source, unsigned char* target, int count) const {
  if (!source || !target) return false;
  // The order of the tests matters. Equal profiles need no colour work even when calibrated, so
  // they come first, and the integer code at the end knows nothing of gamma, white points or ink
  // tables, so calibrated profiles must be caught before it.
  if (m_identical)
    CopyPixels(source, m_from, target, m_to, count);
  else if (m_source.m_calibrated || m_target.m_calibrated)
    TransformCalibrated(source, target, count);
  else if (m_from == FormatGray && m_to == FormatCMYK)
    GrayToBlackInk(source, target, count);
  else
    for (const int from = GetPixelSize(m_from), to = GetPixelSize(m_to); count > 0;
         --count, source += from, target += to)
      WritePlain(ReadPlain(source, m_from), m_to, target);
  return true;
}

void CDefaultTransform::TransformCalibrated(const unsigned char* source, unsigned char* target, int count) const {
  const int from = GetPixelSize(m_from), to = GetPixelSize(m_to);
  // MixInks already yields encoded sRGB, which is just what a plain RGB target wants, so the
  // detour through XYZ and back can be skipped.
  const bool inksGiveResult = m_source.m_inks.IsSet() && m_target.m_kind == ProfileRGB && !m_target.m_calibrated;
  unsigned char last[MaxPixelSize], result[MaxPixelSize];
  for (int i = 0; i < count; ++i, source += from, target += to) {
    // Neighbouring pixels are often equal, so the last result is reused while the source bytes
    // repeat. The first pixel has to be converted regardless, since nothing has been stored in
    // last yet.
    if (i == 0 || std::memcmp(source, last, from) != 0) {
      std::memcpy(last, source, from);
      const CInks pixel = ReadPixel(source, m_from);
      WritePixel(inksGiveResult ? Widen(MixInks(m_source.m_inks, pixel))
                                : m_target.FromXYZ(Multiply(m_adaptation, m_source.ToXYZ(pixel))),
                 m_to, result);
    }
    std::memcpy(target, result, to);
  }
}

// The table is stored before the body runs, because CreateCMYKProfile reads it to decide which
// kind of profile to make.
CDefaultCMS::CDefaultCMS(const SNeugebauerTable& inks) : m_inks(inks) {
  m_gray = CreateGrayProfile();
  m_rgb = CreateRGBProfile();
  m_cmyk = CreateCMYKProfile();
  m_xyz = CreateXYZProfile();
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateGrayProfile() {
  return std::make_unique<CDefaultProfile>(ProfileGray);
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateRGBProfile() { return std::make_unique<CDefaultProfile>(ProfileRGB); }

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCMYKProfile() {
  // Without a table, CMYK stays uncalibrated and can use the integer path.
  return m_inks.IsSet() ? CreateCMYKNeugebauerProfile(m_inks) : std::make_unique<CDefaultProfile>(ProfileCMYK);
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateXYZProfile() {
  // Having a white point makes this profile calibrated, so conversions to XYZ from another kind of
  // profile run in doubles and are adapted to this white.
  return std::make_unique<CDefaultProfile>(ProfileXYZ, XYZWhite.data());
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCalGrayProfile(const double whitePoint[3], double gamma) {
  auto profile = std::make_unique<CDefaultProfile>(ProfileGray, whitePoint);
  // Grey uses only the first gamma, but HasColorsOf compares all three, so they are filled alike.
  profile->m_gamma.fill(gamma);
  return profile;
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                                const double gamma[3]) {
  auto profile = std::make_unique<CDefaultProfile>(ProfileRGB, whitePoint);
  profile->m_gamma = {gamma[0], gamma[1], gamma[2]};
  // The matrix arrives as X, Y, Z of one primary after another, while Multiply wants rows, so it
  // is transposed. Entry 1, the Y of red, goes to 1 % 3 * 3 + 1 / 3 = 3, the start of the second
  // row.
  for (int i = 0; i < 9; ++i) profile->m_matrix[i % 3 * 3 + i / 3] = matrix[i];
  return profile;
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCMYKNeugebauerProfile(const SNeugebauerTable& table) {
  // D65 is the white that SRGBToXYZ works under, and the mixed inks go through it.
  auto profile = std::make_unique<CDefaultProfile>(ProfileCMYK, D65.data());
  profile->m_inks = table;
  return profile;
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateLabProfile(const double whitePoint[3]) {
  return std::make_unique<CDefaultProfile>(ProfileLab, whitePoint);
}

// The rendering intent and both flags have no effect in this engine.
std::unique_ptr<CColorTransform> CDefaultCMS::CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                              ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                              ERenderingIntent, bool, bool) {
  auto from = dynamic_cast<const CDefaultProfile*>(source);
  auto to = dynamic_cast<const CDefaultProfile*>(target);
  // The casts give null for a null pointer as well as for a profile of another engine, and either
  // one means no transform.
  if (!from || !to) return nullptr;
  // FormatProfile asks for the profile's own format. It must be replaced before the transform is
  // made, because IsValid compares real formats.
  if (sourceFormat == FormatProfile) sourceFormat = from->GetColorFormat();
  if (targetFormat == FormatProfile) targetFormat = to->GetColorFormat();
  auto transform = std::make_unique<CDefaultTransform>(*from, *to, sourceFormat, targetFormat);
  return transform->IsValid() ? std::move(transform) : nullptr;
}

}  // namespace DOC

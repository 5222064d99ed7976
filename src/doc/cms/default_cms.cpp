#include "doc/cms/default_cms.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstring>
#include <utility>

namespace DOC {

const CNeugebauerTable kOffsetInks = {{
    {1.0f, 1.0f, 1.0f},                 // paper
    {0.0f, 0.682353f, 0.937255f},       // C
    {0.925490f, 0.0f, 0.549020f},       // M
    {1.0f, 0.949020f, 0.0f},            // Y
    {0.137255f, 0.121569f, 0.125490f},  // K
    {0.180392f, 0.188235f, 0.572549f},  // C M
    {0.0f, 0.650980f, 0.313725f},       // C Y
    {0.0f, 0.054902f, 0.137255f},       // C K
    {0.929412f, 0.109804f, 0.141176f},  // M Y
    {0.137255f, 0.0f, 0.0f},            // M K
    {0.105882f, 0.098039f, 0.0f},       // Y K
    {0.211765f, 0.211765f, 0.223529f},  // C M Y
    {0.0f, 0.0f, 0.003922f},            // C M K
    {0.0f, 0.070588f, 0.0f},            // C Y K
    {0.133333f, 0.0f, 0.0f},            // M Y K
    {0.0f, 0.0f, 0.0f},                 // C M Y K
}};

namespace {

// Which inks are full in each row of a Neugebauer table: C 1, M 2, Y 4, K 8.
constexpr int kRowInks[16] = {0, 1, 2, 4, 8, 3, 5, 9, 6, 10, 12, 7, 11, 13, 14, 15};

constexpr double kSRGBToXYZ[9] = {0.4124, 0.3576, 0.1805, 0.2126, 0.7152, 0.0722, 0.0193, 0.1192, 0.9505};
constexpr double kXYZToSRGB[9] = {3.241, -1.5374, -0.4986, -0.9692, 1.876, 0.0416, 0.0556, -0.204, 1.057};
constexpr double kBradford[9] = {0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296};

double Unit(double value) { return value > 0.0 ? std::min(value, 1.0) : 0.0; }

void Multiply(const double matrix[9], const double vector[3], double result[3]) {
  double product[3];
  for (int i = 0; i < 3; ++i)
    product[i] = matrix[3 * i] * vector[0] + matrix[3 * i + 1] * vector[1] + matrix[3 * i + 2] * vector[2];
  std::copy(product, product + 3, result);
}

bool Invert(const double m[9], double inverse[9]) {
  double c[9];
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
      c[3 * column + row] = m[3 * r1 + c1] * m[3 * r2 + c2] - m[3 * r1 + c2] * m[3 * r2 + c1];
    }
  double determinant = m[0] * c[0] + m[1] * c[3] + m[2] * c[6];
  if (std::fabs(determinant) < 1e-8) return false;
  for (int i = 0; i < 9; ++i) inverse[i] = c[i] / determinant;
  return true;
}

// The Bradford transform between two white points.
void GetAdaptation(const double from[3], const double to[3], double result[9]) {
  constexpr double identity[9] = {1, 0, 0, 0, 1, 0, 0, 0, 1};
  std::copy(identity, identity + 9, result);
  if (std::equal(from, from + 3, to)) return;
  double coneFrom[3], coneTo[3], inverse[9], scaled[9];
  Multiply(kBradford, from, coneFrom);
  Multiply(kBradford, to, coneTo);
  if (!Invert(kBradford, inverse)) return;
  for (int i = 0; i < 3; ++i) {
    if (coneFrom[i] == 0.0) return;
    for (int j = 0; j < 3; ++j) scaled[3 * i + j] = kBradford[3 * i + j] * coneTo[i] / coneFrom[i];
  }
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      result[3 * i + j] =
          inverse[3 * i] * scaled[j] + inverse[3 * i + 1] * scaled[3 + j] + inverse[3 * i + 2] * scaled[6 + j];
}

int PixelSize(ESampleFormat format) {
  switch (format) {
    case kFormatGray:
      return 1;
    case kFormatRGB:
    case kFormatLab:
      return 3;
    case kFormatXYZ:
      return 6;
    default:
      return 4;
  }
}

void ReadPixel(const unsigned char* bytes, ESampleFormat format, double* pixel) {
  switch (format) {
    case kFormatBGRA:
      for (int i = 0; i < 3; ++i) pixel[i] = bytes[2 - i] / 255.0;
      break;
    case kFormatLab:
      pixel[0] = bytes[0] * 100 / 255.0;
      pixel[1] = bytes[1] - 128;
      pixel[2] = bytes[2] - 128;
      break;
    case kFormatXYZ:
      uint16_t xyz[3];
      std::memcpy(xyz, bytes, sizeof xyz);
      for (int i = 0; i < 3; ++i) pixel[i] = xyz[i] / 65535.0;
      break;
    default:
      for (int i = 0, n = PixelSize(format); i < n; ++i) pixel[i] = bytes[i] / 255.0;
  }
}

unsigned char Truncate(double value) { return static_cast<unsigned char>(std::clamp(value, 0.0, 255.0)); }

void WritePixel(const double* pixel, ESampleFormat format, unsigned char* bytes) {
  switch (format) {
    case kFormatBGRA:
      for (int i = 0; i < 3; ++i) bytes[2 - i] = Truncate(pixel[i] * 255);
      bytes[3] = 255;
      break;
    case kFormatLab:
      bytes[0] = Truncate(pixel[0] * 255 / 100);
      bytes[1] = Truncate(pixel[1] + 128);
      bytes[2] = Truncate(pixel[2] + 128);
      break;
    case kFormatXYZ:
      uint16_t xyz[3];
      for (int i = 0; i < 3; ++i) xyz[i] = static_cast<uint16_t>(std::clamp(pixel[i] * 65535, 0.0, 65535.0));
      std::memcpy(bytes, xyz, sizeof xyz);
      break;
    default:
      for (int i = 0, n = PixelSize(format); i < n; ++i) bytes[i] = Truncate(pixel[i] * 255);
  }
}

const std::array<double, 256>& DecodedBytes() {
  static const std::array<double, 256> table = [] {
    std::array<double, 256> values;
    for (int i = 0; i < 256; ++i) values[i] = DecodeSRGB(i / 255.0);
    return values;
  }();
  return table;
}

}  // namespace

double DecodeSRGB(double value) { return value < 0.03928 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); }

double EncodeSRGB(double value) { return value <= 0.00304 ? 12.92 * value : 1.055 * std::pow(value, 1 / 2.4) - 0.055; }

void LinearRGBToXYZ(const double rgb[3], double xyz[3]) { Multiply(kSRGBToXYZ, rgb, xyz); }
void XYZToLinearRGB(const double xyz[3], double rgb[3]) { Multiply(kXYZToSRGB, xyz, rgb); }

double LabForward(double t) {
  return t >= 0.008856451679035631 ? std::cbrt(t) : 7.787037037037037 * t + 0.13793103448275862;
}

double LabInverse(double u) {
  return u >= 0.20689655172413793 ? u * u * u : (u - 0.13793103448275862) * 0.12841854934601665;
}

void MixInks(const CNeugebauerTable& inks, const double cmyk[4], double rgb[3]) {
  double sum[3] = {};
  for (int row = 0; row < 16; ++row) {
    double weight = 1.0;
    for (int ink = 0; ink < 4; ++ink) weight *= kRowInks[row] >> ink & 1 ? cmyk[ink] : 1.0 - cmyk[ink];
    for (int i = 0; i < 3; ++i) sum[i] += weight * inks.rows[row][i];
  }
  for (int i = 0; i < 3; ++i) rgb[i] = Unit(sum[i]);
}

void SeparateBlack(const double rgb[3], double cmyk[4]) {
  double black = std::min({1.0 - rgb[0], 1.0 - rgb[1], 1.0 - rgb[2]});
  for (int i = 0; i < 3; ++i) cmyk[i] = black < 1.0 ? (1.0 - rgb[i] - black) / (1.0 - black) : 0.0;
  cmyk[3] = black;
}

int CDefaultProfile::GetNumberOfComponents() const {
  return m_kind == kProfileGray ? 1 : m_kind == kProfileCMYK ? 4 : 3;
}

ESampleFormat CDefaultProfile::GetColorFormat() const {
  switch (m_kind) {
    case kProfileGray:
      return kFormatGray;
    case kProfileCMYK:
      return kFormatCMYK;
    case kProfileXYZ:
      return kFormatXYZ;
    case kProfileLab:
      return kFormatLab;
    default:
      return kFormatRGB;
  }
}

CDefaultTransform::CDefaultTransform(const CDefaultProfile& source, const CDefaultProfile& target,
                                     ESampleFormat sourceFormat, ESampleFormat targetFormat)
    : m_source(source), m_target(target), m_from(sourceFormat), m_to(targetFormat) {
  const CDefaultProfile &a = m_source, &b = m_target;
  auto same = [](const auto& x, const auto& y) { return std::equal(std::begin(x), std::end(x), std::begin(y)); };
  m_identical = a.m_kind == b.m_kind && a.m_calibrated == b.m_calibrated;
  if (m_identical && a.m_calibrated) {
    switch (a.m_kind) {
      case kProfileGray:
        m_identical = a.m_gamma[0] == b.m_gamma[0] && same(a.m_whitePoint, b.m_whitePoint);
        break;
      case kProfileRGB:
        m_identical =
            same(a.m_gamma, b.m_gamma) && same(a.m_whitePoint, b.m_whitePoint) && same(a.m_matrix, b.m_matrix);
        break;
      case kProfileLab:
        m_identical = same(a.m_whitePoint, b.m_whitePoint);
        break;
      case kProfileXYZ:
        break;
      default:
        m_identical = false;
    }
  }
  GetAdaptation(a.m_whitePoint, b.m_whitePoint, m_adaptation);
}

bool CDefaultTransform::IsValid() const {
  auto fits = [](const CDefaultProfile& profile, ESampleFormat format) {
    return format == profile.GetColorFormat() || (profile.m_kind == kProfileRGB && format == kFormatBGRA);
  };
  return fits(m_source, m_from) && fits(m_target, m_to);
}

bool CDefaultTransform::Transform(const unsigned char* source, unsigned char* target, int count) const {
  if (!source || !target) return false;
  if (m_identical) {
    Copy(source, target, count);
  } else if (!m_source.m_calibrated && !m_target.m_calibrated) {
    TransformPlain(source, target, count);
  } else {
    const int from = PixelSize(m_from), to = PixelSize(m_to);
    unsigned char last[6], result[6];
    for (int i = 0; i < count; ++i, source += from, target += to) {
      if (i == 0 || std::memcmp(source, last, from) != 0) {
        std::memcpy(last, source, from);
        TransformPixel(last, result);
      }
      std::memcpy(target, result, to);
    }
  }
  return true;
}

void CDefaultTransform::Copy(const unsigned char* source, unsigned char* target, int count) const {
  if (m_from == m_to) {
    std::memmove(target, source, size_t(count) * PixelSize(m_from));
    return;
  }
  for (int i = 0; i < count; ++i) {
    if (m_from == kFormatBGRA) {
      unsigned char b = source[0], g = source[1], r = source[2];
      target[0] = r, target[1] = g, target[2] = b;
      source += 4, target += 3;
    } else {
      target[0] = source[2], target[1] = source[1], target[2] = source[0], target[3] = 255;
      source += 3, target += 4;
    }
  }
}

void CDefaultTransform::TransformPlain(const unsigned char* source, unsigned char* target, int count) const {
  auto gray = [](int r, int g, int b) { return static_cast<unsigned char>((306 * r + 601 * g + 116 * b + 512) >> 10); };
  auto putRGB = [&](int r, int g, int b) {
    bool swapped = m_to == kFormatBGRA;
    target[0] = swapped ? b : r, target[1] = g, target[2] = swapped ? r : b;
    if (swapped) target[3] = 255;
    target += swapped ? 4 : 3;
  };
  switch (m_source.m_kind) {
    case kProfileGray:
      for (; count > 0; --count, ++source) {
        if (m_to == kFormatCMYK) {
          target[0] = target[1] = target[2] = 0, target[3] = 255 - *source;
          target += 4;
        } else {
          putRGB(*source, *source, *source);
        }
      }
      break;
    case kProfileRGB:
      for (int step = PixelSize(m_from); count > 0; --count, source += step) {
        int r = source[m_from == kFormatBGRA ? 2 : 0], g = source[1], b = source[m_from == kFormatBGRA ? 0 : 2];
        if (m_to == kFormatGray) {
          *target++ = gray(r, g, b);
          continue;
        }
        int c = 255 - r, m = 255 - g, y = 255 - b, k = std::min({c, m, y});
        target[0] = k == 255 ? 255 : (c - k) * 255 / (255 - k);
        target[1] = k == 255 ? 255 : (m - k) * 255 / (255 - k);
        target[2] = k == 255 ? 255 : (y - k) * 255 / (255 - k);
        target[3] = k;
        target += 4;
      }
      break;
    default:
      for (; count > 0; --count, source += 4) {
        int white = 255 - source[3];
        int r = (255 - source[0]) * white / 255, g = (255 - source[1]) * white / 255,
            b = (255 - source[2]) * white / 255;
        if (m_to == kFormatGray)
          *target++ = gray(r, g, b);
        else
          putRGB(r, g, b);
      }
  }
}

void CDefaultTransform::TransformPixel(const unsigned char* source, unsigned char* target) const {
  double pixel[4], xyz[3];
  ReadPixel(source, m_from, pixel);
  if (ToXYZ(pixel, xyz)) {
    WritePixel(xyz, m_to, target);
    return;
  }
  Multiply(m_adaptation, xyz, xyz);
  FromXYZ(xyz, pixel);
  WritePixel(pixel, m_to, target);
}

bool CDefaultTransform::ToXYZ(const double* pixel, double* xyz) const {
  const CDefaultProfile& profile = m_source;
  double rgb[3];
  switch (profile.m_kind) {
    case kProfileGray: {
      double t = profile.m_calibrated ? std::pow(pixel[0], profile.m_gamma[0]) : DecodeSRGB(pixel[0]);
      for (int i = 0; i < 3; ++i) xyz[i] = profile.m_whitePoint[i] * t;
      return false;
    }
    case kProfileRGB:
      for (int i = 0; i < 3; ++i)
        rgb[i] = profile.m_calibrated ? std::pow(pixel[i], profile.m_gamma[i])
                                      : DecodedBytes()[static_cast<int>(pixel[i] * 255 + 0.5)];
      Multiply(profile.m_matrix, rgb, xyz);
      return false;
    case kProfileCMYK:
      if (profile.m_calibrated) {
        MixInks(profile.m_inks, pixel, rgb);
        if (m_target.m_kind == kProfileRGB && !m_target.m_calibrated) {
          std::copy(rgb, rgb + 3, xyz);
          return true;
        }
      } else {
        for (int i = 0; i < 3; ++i) rgb[i] = (1 - pixel[i]) * (1 - pixel[3]);
      }
      for (double& value : rgb) value = DecodeSRGB(value);
      LinearRGBToXYZ(rgb, xyz);
      return false;
    case kProfileLab: {
      double fy = (pixel[0] + 16) / 116, fx = fy + pixel[1] / 500, fz = fy - pixel[2] / 200;
      xyz[0] = profile.m_whitePoint[0] * LabInverse(fx);
      xyz[1] = profile.m_whitePoint[1] * LabInverse(fy);
      xyz[2] = profile.m_whitePoint[2] * LabInverse(fz);
      return false;
    }
    default:
      std::copy(pixel, pixel + 3, xyz);
      return false;
  }
}

void CDefaultTransform::FromXYZ(const double* xyz, double* pixel) const {
  const CDefaultProfile& profile = m_target;
  double rgb[3];
  switch (profile.m_kind) {
    case kProfileGray: {
      double y = Unit(xyz[1]);
      pixel[0] = profile.m_calibrated ? std::pow(y, 1 / profile.m_gamma[0]) : EncodeSRGB(y);
      break;
    }
    case kProfileRGB:
      XYZToLinearRGB(xyz, rgb);
      for (int i = 0; i < 3; ++i)
        pixel[i] = profile.m_calibrated ? std::pow(Unit(rgb[i]), 1 / profile.m_gamma[i]) : EncodeSRGB(Unit(rgb[i]));
      break;
    case kProfileCMYK:
      XYZToLinearRGB(xyz, rgb);
      for (double& value : rgb) value = EncodeSRGB(Unit(value));
      SeparateBlack(rgb, pixel);
      break;
    case kProfileLab: {
      double x = LabForward(xyz[0] / profile.m_whitePoint[0]), y = LabForward(xyz[1] / profile.m_whitePoint[1]),
             z = LabForward(xyz[2] / profile.m_whitePoint[2]);
      pixel[0] = std::clamp(116 * y - 16, 0.0, 100.0);
      pixel[1] = std::clamp(500 * (x - y), -128.0, 127.0);
      pixel[2] = std::clamp(200 * (y - z), -128.0, 127.0);
      break;
    }
    default:
      std::copy(xyz, xyz + 3, pixel);
  }
}

CDefaultCMS::CDefaultCMS(const CNeugebauerTable& inks) : m_inks(inks) {
  m_gray = CreateGrayProfile();
  m_rgb = CreateRGBProfile();
  m_cmyk = CreateCMYKProfile();
  m_xyz = CreateXYZProfile();
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateGrayProfile() {
  return std::make_unique<CDefaultProfile>(kProfileGray);
}
std::unique_ptr<CColorProfile> CDefaultCMS::CreateRGBProfile() {
  return std::make_unique<CDefaultProfile>(kProfileRGB);
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCMYKProfile() {
  return m_inks.IsSet() ? CreateCMYKNeugebauerProfile(m_inks) : std::make_unique<CDefaultProfile>(kProfileCMYK);
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateXYZProfile() {
  constexpr double d50[3] = {0.9642, 1.0, 0.8251};
  auto profile = std::make_unique<CDefaultProfile>(kProfileXYZ);
  profile->m_calibrated = true;
  std::copy(d50, d50 + 3, profile->m_whitePoint);
  return profile;
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCalGrayProfile(const double whitePoint[3], double gamma) {
  auto profile = std::make_unique<CDefaultProfile>(kProfileGray);
  profile->m_calibrated = true;
  std::copy(whitePoint, whitePoint + 3, profile->m_whitePoint);
  std::fill_n(profile->m_gamma, 3, gamma);
  return profile;
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCalRGBProfile(const double whitePoint[3], const double matrix[9],
                                                                const double gamma[3]) {
  auto profile = std::make_unique<CDefaultProfile>(kProfileRGB);
  profile->m_calibrated = true;
  std::copy(whitePoint, whitePoint + 3, profile->m_whitePoint);
  std::copy(gamma, gamma + 3, profile->m_gamma);
  for (int i = 0; i < 9; ++i) profile->m_matrix[i % 3 * 3 + i / 3] = matrix[i];
  return profile;
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateCMYKNeugebauerProfile(const CNeugebauerTable& table) {
  auto profile = std::make_unique<CDefaultProfile>(kProfileCMYK);
  profile->m_calibrated = true;
  profile->m_inks = table;
  return profile;
}

std::unique_ptr<CColorProfile> CDefaultCMS::CreateLabProfile(const double whitePoint[3]) {
  auto profile = std::make_unique<CDefaultProfile>(kProfileLab);
  profile->m_calibrated = true;
  std::copy(whitePoint, whitePoint + 3, profile->m_whitePoint);
  return profile;
}

std::unique_ptr<CColorTransform> CDefaultCMS::CreateTransform(const CColorProfile* source, const CColorProfile* target,
                                                              ESampleFormat sourceFormat, ESampleFormat targetFormat,
                                                              ERenderingIntent, bool, bool) {
  auto from = dynamic_cast<const CDefaultProfile*>(source);
  auto to = dynamic_cast<const CDefaultProfile*>(target);
  if (!from || !to) return nullptr;
  if (sourceFormat == kFormatProfile) sourceFormat = from->GetColorFormat();
  if (targetFormat == kFormatProfile) targetFormat = to->GetColorFormat();
  auto transform = std::make_unique<CDefaultTransform>(*from, *to, sourceFormat, targetFormat);
  return transform->IsValid() ? std::move(transform) : nullptr;
}

}  // namespace DOC

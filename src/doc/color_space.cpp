#include "doc/color_space.h"

#include <algorithm>
#include <cstring>

#include "bse/error.h"

namespace DOC {
namespace {

template <size_t N>
const char* Pick(const char* const (&names)[N], int index) {
  return index >= 0 && index < static_cast<int>(N) ? names[index] : nullptr;
}

double Unit(double value) { return value > 0.0 ? std::min(value, 1.0) : 0.0; }

}  // namespace

CColorSpace::~CColorSpace() = default;

void CColorSpace::GetWhitePoint(CColor&) const { BSE::Throw(0x8030FFFF); }
void CColorSpace::GetBlackPoint(CColor&) const { BSE::Throw(0x8030FFFF); }
void CColorSpace::GetGamma(CColor&) const { BSE::Throw(0x8030FFFF); }
void CColorSpace::GetMatrix(double*) const { BSE::Throw(0x8030FFFF); }

std::span<const double> CColorSpace::GetRanges() const {
  if (m_ranges.empty()) {
    m_ranges.assign(2 * std::max(GetNumberOfComponents(), 0), 0.0);
    for (size_t i = 1; i < m_ranges.size(); i += 2) m_ranges[i] = 1.0;
  }
  return m_ranges;
}

void CColorSpace::SetProfile(std::unique_ptr<CColorProfile> profile, ESampleFormat format) {
  m_profile = std::move(profile);
  m_sampleFormat = format;
}

bool CColorSpace::GetColor(const unsigned char* samples, CColor& color) const {
  auto ranges = GetRanges();
  color.SetCount(GetNumberOfComponents());
  for (int i = 0; i < color.GetCount(); ++i)
    color.Set(i, ranges[2 * i] + samples[i] * (ranges[2 * i + 1] - ranges[2 * i]) / 255);
  return true;
}

void CColorSpace::Quantise(const double* color, unsigned char* pixel) const {
  int fixed = m_sampleFormat == kFormatGray   ? 1
              : m_sampleFormat == kFormatRGB  ? 3
              : m_sampleFormat == kFormatCMYK ? 4
                                              : 0;
  for (int i = 0; i < fixed; ++i) pixel[i] = ToByte(color[i]);
  if (fixed) return;
  auto ranges = GetRanges();
  int count = std::min(GetNumberOfComponents(), CColor::kMaxComponents);
  for (int i = 0; i < count; ++i) {
    double min = ranges[2 * i], max = ranges[2 * i + 1];
    pixel[i] = max > min ? ToByte((color[i] - min) / (max - min)) : 0;
  }
}

bool CColorSpace::ToRGB(const double* color, double* rgb) {
  unsigned char pixel[CColor::kMaxComponents], bgra[4];
  Quantise(color, pixel);
  if (!SamplesToRGB(pixel, bgra, 1, kFormatBGRA)) return false;
  for (int i = 0; i < 3; ++i) rgb[i] = bgra[2 - i] / 255.0;
  return true;
}

bool CColorSpace::ToCMYK(const double* color, double* cmyk) {
  unsigned char pixel[CColor::kMaxComponents], inks[4];
  Quantise(color, pixel);
  if (!SamplesToCMYK(pixel, inks, 1)) return false;
  for (int i = 0; i < 4; ++i) cmyk[i] = inks[i] / 255.0;
  return true;
}

bool CColorSpace::ToGray(const double* color, double* gray) {
  unsigned char pixel[CColor::kMaxComponents], value;
  Quantise(color, pixel);
  if (!ConvertSamples(pixel, &value, 1, kFormatGray)) return false;
  *gray = value / 255.0;
  return true;
}

const CColorTransform* CColorSpace::GetTransform(ESampleFormat target) {
  auto& transform = m_transforms[target];
  if (!transform && m_cms && m_profile)
    transform = m_cms->CreateTransform(m_profile.get(), m_cms->GetDefaultProfile(target), m_sampleFormat, target,
                                       kRelativeColorimetric, m_cms->GetBlackPointCompensation(), true);
  return transform.get();
}

bool CColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) {
  const CColorTransform* transform = GetTransform(format);
  return transform && transform->Transform(source, target, count);
}

bool CColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  if (source != target) std::memmove(target, source, size_t(count) * GetNumberOfComponents());
  return true;
}

bool CColorSpace::SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) {
  return ConvertSamples(source, target, count, kFormatXYZ);
}
bool CColorSpace::SamplesToRGB(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) {
  return ConvertSamples(source, target, count, format);
}
bool CColorSpace::SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
  return ConvertSamples(source, target, count, kFormatCMYK);
}
bool CColorSpace::SamplesToGray(const unsigned char* source, unsigned char* target, int count) {
  return ConvertSamples(source, target, count, kFormatGray);
}

CDeviceGrayColorSpace::CDeviceGrayColorSpace(CCMS* cms) : CColorSpace(cms) {
  if (cms) SetProfile(cms->CreateGrayProfile(), kFormatGray);
}

const char* CDeviceGrayColorSpace::GetComponentName(int index) const { return index == 0 ? "Gray" : nullptr; }

bool CDeviceGrayColorSpace::ToRGB(const double* color, double* rgb) {
  rgb[0] = rgb[1] = rgb[2] = Unit(color[0]);
  return true;
}

bool CDeviceGrayColorSpace::ToCMYK(const double* color, double* cmyk) {
  cmyk[0] = cmyk[1] = cmyk[2] = 0.0;
  cmyk[3] = 1.0 - Unit(color[0]);
  return true;
}

bool CDeviceGrayColorSpace::ToGray(const double* color, double* gray) {
  *gray = Unit(color[0]);
  return true;
}

bool CDeviceGrayColorSpace::SamplesToRGB(const unsigned char* source, unsigned char* target, int count,
                                         ESampleFormat format) {
  if (format == kFormatRGB)
    for (int i = 0; i < count; ++i) target[3 * i] = target[3 * i + 1] = target[3 * i + 2] = source[i];
  else if (format == kFormatBGRA)
    for (int i = 0; i < count; ++i) {
      uint32_t pixel = source[i] * 0x010101u | 0xFF000000u;
      std::memcpy(target + 4 * i, &pixel, 4);
    }
  return true;
}

bool CDeviceGrayColorSpace::SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
  for (int i = 0; i < count; ++i) {
    uint32_t pixel = (255u - source[i]) << 24;
    std::memcpy(target + 4 * i, &pixel, 4);
  }
  return true;
}

bool CDeviceGrayColorSpace::SamplesToGray(const unsigned char* source, unsigned char* target, int count) {
  if (source != target) std::memmove(target, source, count);
  return true;
}

CDeviceRGBColorSpace::CDeviceRGBColorSpace(CCMS* cms) : CColorSpace(cms) {
  if (cms) SetProfile(cms->CreateRGBProfile(), kFormatRGB);
}

const char* CDeviceRGBColorSpace::GetComponentName(int index) const {
  static constexpr const char* names[] = {"Red", "Green", "Blue"};
  return Pick(names, index);
}

bool CDeviceRGBColorSpace::ToRGB(const double* color, double* rgb) {
  for (int i = 0; i < 3; ++i) rgb[i] = Unit(color[i]);
  return true;
}

bool CDeviceRGBColorSpace::SamplesToRGB(const unsigned char* source, unsigned char* target, int count,
                                        ESampleFormat format) {
  if (format == kFormatRGB) {
    if (source != target) std::memmove(target, source, 3 * size_t(count));
  } else if (format == kFormatBGRA) {
    for (int i = 0; i < count; ++i) {
      uint32_t pixel = source[3 * i + 2] | source[3 * i + 1] << 8 | source[3 * i] << 16 | 0xFF000000u;
      std::memcpy(target + 4 * i, &pixel, 4);
    }
  }
  return true;
}

CDeviceCMYKColorSpace::CDeviceCMYKColorSpace(CCMS* cms) : CColorSpace(cms) {
  if (cms) SetProfile(cms->CreateCMYKProfile(), kFormatCMYK);
}

const char* CDeviceCMYKColorSpace::GetComponentName(int index) const {
  static constexpr const char* names[] = {"Cyan", "Magenta", "Yellow", "Black"};
  return Pick(names, index);
}

bool CDeviceCMYKColorSpace::ToCMYK(const double* color, double* cmyk) {
  for (int i = 0; i < 4; ++i) cmyk[i] = Unit(color[i]);
  return true;
}

bool CDeviceCMYKColorSpace::SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
  if (source != target) std::memmove(target, source, 4 * size_t(count));
  return true;
}

CColorSpaceYCC::CColorSpaceYCC(CCMS* cms) : CColorSpace(cms) {
  constexpr double ranges[6] = {0.0, 1.0, -0.5, 0.5, -0.5, 0.5};
  SetRanges(ranges);
}

const char* CColorSpaceYCC::GetComponentName(int index) const {
  static constexpr const char* names[] = {"Y", "Cb", "Cr"};
  return Pick(names, index);
}

bool CColorSpaceYCC::SamplesToRGB(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) {
  if (format != kFormatRGB && format != kFormatBGRA) return true;
  const int step = format == kFormatRGB ? 3 : 4;
  for (int i = 0; i < count; ++i, source += 3, target += step) {
    double y = source[0] / 255.0, cb = source[1] / 255.0 - 0.5, cr = source[2] / 255.0 - 0.5;
    unsigned char r = ToByte(y + 1.402 * cr);
    unsigned char g = ToByte(y - 0.3441362862010222 * cb - 0.7141362862010222 * cr);
    unsigned char b = ToByte(y + 1.772 * cb);
    target[0] = format == kFormatRGB ? r : b;
    target[1] = g;
    target[2] = format == kFormatRGB ? b : r;
    if (format == kFormatBGRA) target[3] = 255;
  }
  return true;
}

void CColorSpaceYCC::RGBToYCbCr(const unsigned char* source, unsigned char* target, int count) {
  for (int i = 0; i < count; ++i, source += 3, target += 3) {
    double r = source[0] / 255.0, g = source[1] / 255.0, b = source[2] / 255.0, y = 0.299 * r + 0.587 * g + 0.114 * b;
    target[0] = ToByte(y);
    target[1] = ToByte(0.5 + (b - y) * 0.5643340857787811);
    target[2] = ToByte(0.5 + (r - y) * 0.7132667617689015);
  }
}

}  // namespace DOC

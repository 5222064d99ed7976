/*
 * Converts single colours and rows of samples from a colour space to an output format. The base
 * class scales components by the space's ranges to bytes and sends them through a transform built
 * from its profile; its ConvertColor is a row of one pixel. The device spaces answer with plain
 * arithmetic or a copy where the format allows and leave the rest to the base class, while YCC
 * converts by arithmetic alone. Ranges, transforms and the Lab table are made on first use and
 * kept without a lock, so one object must not serve two threads at once.
 */
#include "doc/color_space.h"

#include <algorithm>
#include <cstring>

#include "bse/error.h"
#include "bse/error_catalog.h"

namespace DOC {

CColorSpace::~CColorSpace() = default;

void CColorSpace::GetWhitePoint(CColor&) const { BSE::Throw(BSE::UnknownError); }
void CColorSpace::GetBlackPoint(CColor&) const { BSE::Throw(BSE::UnknownError); }
void CColorSpace::GetGamma(CColor&) const { BSE::Throw(BSE::UnknownError); }
void CColorSpace::GetMatrix(double*) const { BSE::Throw(BSE::UnknownError); }

std::span<const double> CColorSpace::GetRanges() const {
  // Empty means that no ranges were set: the default is 0 to 1, as pairs of minimum and maximum.
  // The span points into m_ranges and lasts until that changes.
  if (m_ranges.empty()) {
    m_ranges.assign(2 * std::max(GetNumberOfComponents(), 0), 0.0);
    for (size_t i = 1; i < m_ranges.size(); i += 2) m_ranges[i] = 1.0;
  }
  return m_ranges;
}

// Belongs before the first conversion, because GetTransform keeps the transforms it has made.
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

// Samples are cut off, but not by a mere rounding error: that would turn an index into the one before it. Lab samples
// are rounded, since they are mapped to the engine's bytes afterwards and would miss those by a whole unit.
void CColorSpace::GetSamples(const double* color, unsigned char* samples) const {
  const auto ranges = GetRanges();
  const double rounding = m_sampleFormat == FormatLab ? 0.5 / 255 : 1e-9;
  for (size_t i = 0; i < ranges.size() / 2; ++i) {
    const double min = ranges[2 * i], max = ranges[2 * i + 1];
    // An empty range would divide by zero, so it gives sample 0.
    samples[i] = max > min ? ToByte((color[i] - min) / (max - min) + rounding) : 0;
  }
}

// The result has passed through bytes, so it is a multiple of 1 / 255; overrides that compute
// directly keep the full precision.
bool CColorSpace::ConvertColor(const double* color, double* result, ESampleFormat format) {
  unsigned char samples[CColor::MaxComponents], pixel[MaxPixelSize];
  GetSamples(color, samples);
  if (!ConvertSamples(samples, pixel, 1, format)) return false;
  for (int i = 0; i < GetComponentCount(format); ++i) result[i] = pixel[i] / 255.0;
  return true;
}

const CColorTransform* CColorSpace::GetTransform(ESampleFormat target) {
  if (!m_cms || !m_profile) return nullptr;
  const bool compensates = m_cms->GetBlackPointCompensation();
  // Compensation is part of the key, so switching it in m_cms picks another transform instead of a
  // stale one. When none can be made, the slot stays null and the next call tries again.
  auto& transform = m_transforms[compensates][target];
  if (!transform)
    transform = m_cms->CreateTransform(m_profile.get(), m_cms->GetDefaultProfile(target), m_sampleFormat, target,
                                       RelativeColorimetric, compensates, true);
  return transform.get();
}

bool CColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count, ESampleFormat format) {
  const CColorTransform* transform = GetTransform(format);
  if (!transform) return false;
  return m_sampleFormat == FormatLab ? TransformLab(*transform, source, target, count, format)
                                     : transform->Transform(source, target, count);
}

// Samples cover the space's own ranges, the engine's bytes always 0..100 and -128..127.
bool CColorSpace::TransformLab(const CColorTransform& transform, const unsigned char* source, unsigned char* target,
                               int count, ESampleFormat format) {
  if (m_labBytes.empty()) {
    const auto ranges = GetRanges();
    for (int i = 0; i < 3; ++i)
      for (int sample = 0; sample < 256; ++sample) {
        const double value = ranges[2 * i] + sample * (ranges[2 * i + 1] - ranges[2 * i]) / 255;
        // The table has 256 entries for each component in turn. With a range of -100 to 100,
        // sample 0 is -100 and becomes byte 28, and sample 255 becomes 228; the added half rounds.
        m_labBytes.push_back(ToByte((i == 0 ? value / 100 : (value + 128) / 255) + 0.5 / 255));
      }
  }
  // In pieces, the rewritten samples fit a fixed buffer on the stack and the source stays
  // untouched; when a piece fails, those before it are already in the target.
  constexpr int Piece = 512;
  unsigned char bytes[3 * Piece];
  for (const unsigned char* table = m_labBytes.data(); count > 0; count -= Piece) {
    const int pixels = std::min(count, Piece);
    for (unsigned char* pixel = bytes; pixel < bytes + 3 * pixels; pixel += 3, source += 3) {
      pixel[0] = table[source[0]];
      pixel[1] = table[256 + source[1]];
      pixel[2] = table[512 + source[2]];
    }
    if (!transform.Transform(bytes, target, pixels)) return false;
    target += pixels * GetPixelSize(format);
  }
  return true;
}

bool CColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  // The rows may overlap, hence memmove; size_t keeps the product from overflowing an int.
  if (source != target) std::memmove(target, source, size_t(count) * GetNumberOfComponents());
  return true;
}

CDeviceGrayColorSpace::CDeviceGrayColorSpace(CCMS* cms) : CColorSpace(cms) {
  // Without an engine there is no profile, and then just the conversions done here by arithmetic
  // succeed.
  if (cms) SetProfile(cms->CreateGrayProfile(), FormatGray);
}

bool CDeviceGrayColorSpace::ConvertColor(const double* color, double* result, ESampleFormat format) {
  const double gray = ToUnit(color[0]);
  std::fill_n(result, GetComponentCount(format), format == FormatCMYK ? 0.0 : gray);
  if (format == FormatCMYK) result[3] = 1.0 - gray;
  return true;
}

bool CDeviceGrayColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                           ESampleFormat format) {
  if (format == FormatGray) return CopySamples(source, target, count);
  if (IsRGB(format))
    GrayToRGB(source, target, format, count);
  else if (format == FormatCMYK)
    GrayToBlackInk(source, target, count);
  else
    return CColorSpace::ConvertSamples(source, target, count, format);
  return true;
}

CDeviceRGBColorSpace::CDeviceRGBColorSpace(CCMS* cms) : CColorSpace(cms) {
  if (cms) SetProfile(cms->CreateRGBProfile(), FormatRGB);
}

bool CDeviceRGBColorSpace::ConvertColor(const double* color, double* result, ESampleFormat format) {
  if (format != FormatRGB) return CColorSpace::ConvertColor(color, result, format);
  std::transform(color, color + 3, result, ToUnit);
  return true;
}

bool CDeviceRGBColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                          ESampleFormat format) {
  if (!IsRGB(format)) return CColorSpace::ConvertSamples(source, target, count, format);
  CopyPixels(source, FormatRGB, target, format, count);
  return true;
}

CDeviceCMYKColorSpace::CDeviceCMYKColorSpace(CCMS* cms) : CColorSpace(cms) {
  if (cms) SetProfile(cms->CreateCMYKProfile(), FormatCMYK);
}

bool CDeviceCMYKColorSpace::ConvertColor(const double* color, double* result, ESampleFormat format) {
  if (format != FormatCMYK) return CColorSpace::ConvertColor(color, result, format);
  std::transform(color, color + 4, result, ToUnit);
  return true;
}

bool CDeviceCMYKColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                           ESampleFormat format) {
  // Copied, the inks stay as they were given; a trip through profiles could turn pure black into a
  // mixture.
  return format == FormatCMYK ? CopySamples(source, target, count)
                              : CColorSpace::ConvertSamples(source, target, count, format);
}

CColorSpaceYCC::CColorSpaceYCC(CCMS* cms) : CColorSpace(cms) {
  // Chroma is centred on 0, which GetSamples turns into byte 127, since 127.5 is cut off.
  constexpr double ranges[6] = {0.0, 1.0, -0.5, 0.5, -0.5, 0.5};
  SetRanges(ranges);
}

bool CColorSpaceYCC::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                    ESampleFormat format) {
  if (!IsRGB(format)) return false;
  for (; count > 0; --count, source += 3, target += GetPixelSize(format)) {
    const double y = source[0] / 255.0, cb = source[1] / 255.0 - 0.5, cr = source[2] / 255.0 - 0.5;
    // The sums can leave 0 to 1, and ToByte clamps them: y = 1 with cr = 0.5 gives red 1.701 and
    // so 255.
    const unsigned char rgb[] = {ToByte(y + 1.402 * cr), ToByte(y - 0.3441362862010222 * cb - 0.7141362862010222 * cr),
                                 ToByte(y + 1.772 * cb)};
    CopyPixels(rgb, FormatRGB, target, format, 1);
  }
  return true;
}

void CColorSpaceYCC::RGBToYCbCr(const unsigned char* source, unsigned char* target, int count) {
  for (int i = 0; i < count; ++i, source += 3, target += 3) {
    double r = source[0] / 255.0, g = source[1] / 255.0, b = source[2] / 255.0, y = 0.299 * r + 0.587 * g + 0.114 * b;
    target[0] = ToByte(y);
    // The factors are 1 / 1.772 and 1 / 1.402, the inverse of those in ConvertSamples. In a grey,
    // b and r do not differ from y, and both bytes are 127.
    target[1] = ToByte(0.5 + (b - y) * 0.5643340857787811);
    target[2] = ToByte(0.5 + (r - y) * 0.7132667617689015);
  }
}

}  // namespace DOC

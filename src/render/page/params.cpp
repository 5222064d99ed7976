#include "render/page/params.h"

#include <strings.h>
#include <algorithm>
#include <climits>
#include <cmath>

#include "bse/system/trace.h"
#include "render/page/renderer.h"

namespace PDF {

namespace {

constexpr double DefaultDPI = 150;
constexpr int StampsProperty = 0x7FFFFFFF;

// The bits that the two option words mirror. Some say the opposite in the one of what they say in the other.
struct SMirroredBit {
  int first, second;
  bool isInverted = false;
};
constexpr SMirroredBit MirroredBits[] = {{0x80, VORLUX_OPTION_NO_ANTI_ALIASING, true},
                                         {0x100, VORLUX_OPTION_NO_INTERPOLATION, true},
                                         {0x800000, VORLUX_OPTION_NO_BLACK_POINT},
                                         {0x10000000, VORLUX_OPTION_PRINT},
                                         {0x40000000, VORLUX_OPTION_NO_MASK_SMOOTHING}};
constexpr int FirstNoHinting = 0x800;  // is passed on to the second word, but never back

void SetBit(int& word, int bit, bool isSet) { word = isSet ? word | bit : word & ~bit; }

bool IsJPEG(int compression) { return compression == CCodec::JPEG || compression == CCodec::OldJPEG; }

// Pixels are rounded up, so that nothing of the page is cut off; but what the rounding of sizes in a file adds must not
// make a scan a pixel wider than it is. 0 when no bitmap can have that many.
int ToPixels(double value) {
  constexpr double Noise = 1e-3;
  const double pixels = value > 0 ? std::max(std::ceil(value - Noise), 1.0) : 0;
  return pixels >= 1 && pixels <= INT_MAX ? static_cast<int>(pixels) : 0;
}

}  // namespace

void CImageRendererParams::SetCompression(int code) {
  m_compression = code;
  if (CCodec::IsFax(code)) {
    m_bitsPerPixel = 1;
    m_colorSpace = CCodec::Gray;
  } else if (IsJPEG(code)) {
    if (m_bitsPerPixel < 9) {
      m_bitsPerPixel = 8;
      m_colorSpace = CCodec::Gray;
    } else if (m_bitsPerPixel == 32) {
      m_colorSpace = CCodec::CMYK;
    } else {
      m_bitsPerPixel = 24;
      m_colorSpace = CCodec::RGB;
    }
  }
}

void CImageRendererParams::SetColorSpace(int code) {
  switch (code) {
    case CCodec::Gray:
    case CCodec::Palette:
      m_bitsPerPixel = std::min(m_bitsPerPixel, 8);
      break;
    case CCodec::GrayAlpha:
      m_bitsPerPixel = 16;
      break;
    case CCodec::RGB:
      m_bitsPerPixel = 24;
      break;
    case CCodec::RGBAlpha:
    case CCodec::CMYK:
    case CCodec::BlackInk:
      m_bitsPerPixel = 32;
      break;
    default:
      return SetColorSpace(CCodec::RGB);
  }
  m_colorSpace = static_cast<CCodec::EColorSpace>(code);
}

void CImageRendererParams::SetBitsPerPixel(int bits) {
  bool stored = false;
  if (bits >= 1 && bits <= 8) {
    if (m_colorSpace == CCodec::RGB) m_colorSpace = CCodec::Palette;
    if (m_colorSpace != CCodec::Gray && m_colorSpace != CCodec::Palette) return;
    m_bitsPerPixel = bits;
  } else if (bits == 16) {
    stored = m_colorSpace == CCodec::GrayAlpha;
  } else if (bits == 24) {
    stored = m_colorSpace == CCodec::RGB;
  } else if (bits == 32) {
    stored = m_colorSpace == CCodec::RGB || m_colorSpace == CCodec::RGBAlpha || m_colorSpace == CCodec::CMYK ||
             m_colorSpace == CCodec::BlackInk;
  } else {
    return;
  }
  if (stored) m_bitsPerPixel = bits;

  // Fax compressions are bilevel, JPEG needs whole bytes.
  const bool spoilsFax = m_bitsPerPixel != 1, spoilsJPEG = (stored || m_bitsPerPixel != 8) && bits != 24;
  if ((spoilsFax && CCodec::IsFax(m_compression)) || (spoilsJPEG && IsJPEG(m_compression))) m_compression = CCodec::LZW;
}

void CImageRendererParams::SetOptions(int value) {
  for (const SMirroredBit& bit : MirroredBits)
    SetBit(m_options2, bit.second, bool(value & bit.first) != bit.isInverted);
  SetBit(m_options2, VORLUX_OPTION_NO_HINTING, value & FirstNoHinting);
  m_options = value;
}

void CImageRendererParams::SetOptions2(int value) {
  for (const SMirroredBit& bit : MirroredBits) SetBit(m_options, bit.first, bool(value & bit.second) != bit.isInverted);
  m_options2 = value;
}

bool CImageRendererParams::SetRenderingProperty(int property, const char* value) {
  if (property != StampsProperty) {
    BSE::Trace("E", "Rendering Properties", "Invalid property: %d", property);
    return false;
  }
  if (!value) return false;
  bool on = strcasecmp(value, "true") == 0;
  if (!on && strcasecmp(value, "false") != 0) {
    BSE::Trace("E", "Rendering Properties", "Invalid value for boolean: %s", value);
    return false;
  }
  m_hideStamps = on;
  return true;
}

// A page size of which one side is given gets the other from the box's proportions.
CImageRendererParams::SPageSize CImageRendererParams::CompletePageSize(double boxWidth, double boxHeight) const {
  double width = std::max(m_pageWidth, 0.0);
  double height = std::max(m_pageHeight, 0.0);
  if (width == 0) return {boxWidth * height / boxHeight, height};
  if (height == 0) return {width, boxHeight * width / boxWidth};
  return {width, height};
}

// So does a bitmap size, from the proportions of columns and rows. One that is given whole may have to shrink to them.
void CImageRendererParams::CompleteBitmapSize(double boxWidth, double boxHeight, int& width, int& height) const {
  const double columns = HasResolution() ? boxWidth * m_xDPI : boxWidth;
  const double rows = HasResolution() ? boxHeight * m_yDPI : boxHeight;
  width = m_bitmapWidth;
  height = m_bitmapHeight;
  if (width < 1) {
    width = ToPixels(height * columns / rows);
  } else if (height < 1) {
    height = ToPixels(width * rows / columns);
  } else if (m_preserveAspectRatio) {
    const bool asPage = !HasResolution() && m_pageWidth > 0 && m_pageHeight > 0;
    const double across = asPage ? m_pageWidth : columns, up = asPage ? m_pageHeight : rows;
    if (width / across < height / up)
      height = std::min(ToPixels(up * width / across), height);
    else
      width = std::min(ToPixels(across * height / up), width);
  }
}

bool CImageRendererParams::ComputeBitmapSize(const BSE::CRect& box, int& width, int& height) {
  const double boxWidth = std::fabs(box.x2 - box.x1);
  const double boxHeight = std::fabs(box.y2 - box.y1);
  if (!std::isfinite(boxWidth) || !std::isfinite(boxHeight) || boxWidth <= 0 || boxHeight <= 0) return false;

  const double xDPI = HasResolution() ? m_xDPI : DefaultDPI;
  const double yDPI = HasResolution() ? m_yDPI : DefaultDPI;
  SPageSize page{boxWidth, boxHeight};
  bool usesPageSize = HasPageSize();

  if (m_bitmapWidth < 1 && m_bitmapHeight < 1) {
    if (usesPageSize) page = CompletePageSize(boxWidth, boxHeight);
    width = ToPixels(xDPI * page.width / PointsPerInch);
    height = ToPixels(yDPI * page.height / PointsPerInch);
  } else {
    CompleteBitmapSize(boxWidth, boxHeight, width, height);
    if (HasResolution() || !usesPageSize) {
      usesPageSize = false;
      page = {PointsPerInch * width / xDPI, PointsPerInch * height / yDPI};
    } else {
      page = CompletePageSize(boxWidth, boxHeight);
    }
  }

  if (width < 1 || height < 1) return false;
  // An enlarged raster that were too large would cost the image its size.
  m_usedFilterRatio =
      std::clamp(CImageRenderer::LargestRaster / std::max(width, height), 1, std::max(m_filterRatio, 1));
  // Offsets belong to a page size; without one the page must not stay where an earlier page was moved to.
  m_usedXOffset = usesPageSize ? m_pageXOffset : 0;
  m_usedYOffset = usesPageSize ? m_pageYOffset : 0;
  m_usedPageWidth = page.width;
  m_usedPageHeight = page.height;
  m_usedXDPI = PointsPerInch * width / page.width;
  m_usedYDPI = PointsPerInch * height / page.height;
  m_usedBitmapWidth = width *= m_usedFilterRatio;
  m_usedBitmapHeight = height *= m_usedFilterRatio;
  return true;
}

bool CImageRendererParams::ComputePagePlacement(const BSE::CRect& box, int& width, int& height, BSE::CRect& target) {
  if (!ComputeBitmapSize(box, width, height)) return false;
  const double boxWidth = box.x2 - box.x1, boxHeight = box.y2 - box.y1;
  double across = m_usedPageWidth, up = m_usedPageHeight;
  double dx = m_usedXOffset, dy = m_usedYOffset;
  if (m_fitPage) {
    if (m_preserveAspectRatio) {
      across = boxWidth;
      up = boxHeight;
    } else {
      // The smallest window of the page size's proportions that holds the whole box.
      double scale = std::max(boxWidth / across, boxHeight / up);
      across *= scale;
      up *= scale;
    }
  }
  if (m_center) {
    dx = (boxWidth - across) / 2;
    dy = (boxHeight - up) / 2;
  }
  target = BSE::CRect(box.x1 + dx, box.y1 + dy, box.x1 + dx + across, box.y1 + dy + up);
  return target.x2 > target.x1 && target.y2 > target.y1;
}

}  // namespace PDF

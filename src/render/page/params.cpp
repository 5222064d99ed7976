#include "render/page/params.h"

#include <strings.h>
#include <algorithm>
#include <cmath>

#include "bse/trace.h"

namespace PDF {

namespace {

constexpr double kPointsPerInch = 72;
constexpr double kDefaultDPI = 150;
constexpr int kStampsProperty = 0x7FFFFFFF;

bool IsFax(int compression) { return compression >= 4 && compression <= 6; }
bool IsJPEG(int compression) { return compression == 1 || compression == 9; }

// Pixels are rounded up, so that nothing of the page is cut off. 0 when no bitmap can have that many.
int ToPixels(double value) {
  double pixels = std::ceil(value);
  return pixels >= 1 && pixels <= 0x7FFFFFFF ? static_cast<int>(pixels) : 0;
}

}  // namespace

void CImageRendererParams::SetCompression(int code) {
  m_compression = code;
  if (IsFax(code)) {
    m_bitsPerPixel = 1;
    m_colorSpace = eGray;
  } else if (IsJPEG(code)) {
    if (m_bitsPerPixel < 9) {
      m_bitsPerPixel = 8;
      m_colorSpace = eGray;
    } else if (m_bitsPerPixel == 32) {
      m_colorSpace = eCMYK;
    } else {
      m_bitsPerPixel = 24;
      m_colorSpace = eRGB;
    }
  }
}

void CImageRendererParams::SetColorSpace(int code) {
  m_colorSpace = code;
  switch (code) {
    case eGray:
    case ePalette:
      m_bitsPerPixel = std::min(m_bitsPerPixel, 8);
      break;
    case eGray16:
      m_bitsPerPixel = 16;
      break;
    case eRGB:
      m_bitsPerPixel = 24;
      break;
    case eRGB32:
    case eCMYK:
    case eCMYKBlackOnly:
      m_bitsPerPixel = 32;
      break;
    default:
      m_colorSpace = eRGB;
      m_bitsPerPixel = 24;
  }
}

void CImageRendererParams::SetBitsPerPixel(int bits) {
  bool stored = false;
  if (bits >= 1 && bits <= 8) {
    if (m_colorSpace == eRGB) m_colorSpace = ePalette;
    if (m_colorSpace != eGray && m_colorSpace != ePalette) return;
    m_bitsPerPixel = bits;
  } else if (bits == 16) {
    stored = m_colorSpace == eGray16;
  } else if (bits == 24) {
    stored = m_colorSpace == eRGB;
  } else if (bits == 32) {
    stored = m_colorSpace == eRGB || m_colorSpace == eRGB32 || m_colorSpace == eCMYK || m_colorSpace == eCMYKBlackOnly;
  } else {
    return;
  }
  if (stored) m_bitsPerPixel = bits;

  // Fax compressions are bilevel, JPEG needs whole bytes.
  if (m_bitsPerPixel != 1 && IsFax(m_compression)) {
    m_compression = 3;
  } else if ((stored || m_bitsPerPixel != 8) && bits != 24 && IsJPEG(m_compression)) {
    m_compression = 3;
  }
}

void CImageRendererParams::SetOptions(int value) {
  int second = (m_options2 & ~0x3C) | eNoAntiAliasing | eIgnoreInterpolate;
  if (value & 0x800) second |= eNoHinting;
  if (value & 0x80) second &= ~eNoAntiAliasing;
  if (value & 0x100) second &= ~eIgnoreInterpolate;
  if (value & 0x40000000) second |= eNoShapeReduction;
  if (value & 0x10000000) second |= ePrintVisibility;
  if (value & 0x800000) second |= eNoBlackPointCompensation;
  m_options2 = second;
  m_options = value;
}

void CImageRendererParams::SetOptions2(int value) {
  int first = (m_options | 0x80 | 0x100) & ~(0x40000000 | 0x10000000 | 0x800000);
  if (value & eNoAntiAliasing) first &= ~0x80;
  if (value & eIgnoreInterpolate) first &= ~0x100;
  if (value & eNoShapeReduction) first |= 0x40000000;
  if (value & ePrintVisibility) first |= 0x10000000;
  if (value & eNoBlackPointCompensation) first |= 0x800000;
  m_options = first;
  m_options2 = value;
}

bool CImageRendererParams::SetRenderingProperty(int property, const char* value) {
  if (property != kStampsProperty) {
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

bool CImageRendererParams::ComputeBitmapSize(const BSE::CRect& box, int& width, int& height) {
  const double boxWidth = std::fabs(box.x2 - box.x1);
  const double boxHeight = std::fabs(box.y2 - box.y1);
  if (!std::isfinite(boxWidth) || !std::isfinite(boxHeight) || boxWidth <= 0 || boxHeight <= 0) return false;

  const double xDPI = HasResolution() ? m_xDPI : kDefaultDPI;
  const double yDPI = HasResolution() ? m_yDPI : kDefaultDPI;
  const bool hasWidth = m_bitmapWidth >= 1, hasHeight = m_bitmapHeight >= 1;
  SPageSize page{boxWidth, boxHeight};
  bool usesPageSize = HasPageSize();

  if (!hasWidth && !hasHeight) {
    if (usesPageSize) page = CompletePageSize(boxWidth, boxHeight);
    width = ToPixels(xDPI * page.width / kPointsPerInch);
    height = ToPixels(yDPI * page.height / kPointsPerInch);
  } else {
    // Without a resolution both are the same, so only the proportions of the box count.
    const double columns = boxWidth * xDPI, rows = boxHeight * yDPI;
    width = m_bitmapWidth;
    height = m_bitmapHeight;
    if (!hasWidth) {
      width = ToPixels(height * columns / rows);
    } else if (!hasHeight) {
      height = ToPixels(width * rows / columns);
    } else if (m_preserveAspectRatio) {
      bool asPage = !HasResolution() && m_pageWidth > 0 && m_pageHeight > 0;
      double across = asPage ? m_pageWidth : columns, up = asPage ? m_pageHeight : rows;
      if (width / across < height / up) {
        height = ToPixels(up * (width / across));
      } else {
        width = ToPixels(across * (height / up));
      }
    }
    if (HasResolution() || !usesPageSize) {
      usesPageSize = false;
      page = {kPointsPerInch * width / xDPI, kPointsPerInch * height / yDPI};
    } else {
      page = CompletePageSize(boxWidth, boxHeight);
    }
  }

  const int64_t ratio = std::max(m_filterRatio, 1);
  if (width < 1 || height < 1 || width * ratio > 0x7FFFFFFF || height * ratio > 0x7FFFFFFF) return false;
  // Offsets belong to a page size; without one the page must not stay where an earlier page was moved to.
  m_usedXOffset = usesPageSize ? m_pageXOffset : 0;
  m_usedYOffset = usesPageSize ? m_pageYOffset : 0;
  m_usedPageWidth = page.width;
  m_usedPageHeight = page.height;
  m_usedXDPI = kPointsPerInch * width / page.width;
  m_usedYDPI = kPointsPerInch * height / page.height;
  m_usedBitmapWidth = width = static_cast<int>(width * ratio);
  m_usedBitmapHeight = height = static_cast<int>(height * ratio);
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

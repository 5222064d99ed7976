// Everything a caller can set about how a page becomes a raster image, and the values that were used for the last page.
// The numbers for boxes, rotation, dithering and options are those of vorlux.h, which says what each means.
#pragma once

#include "bse/geometry.h"
#include "image/codec/codec.h"
#include "vorlux.h"

namespace PDF {

// Colour space, bits per pixel and compression are kept consistent by their setters, in the order in which they are
// called. The page writer uses the same setters to fit them to the output format, so they may change with a page.
class CImageRendererParams {
public:
  virtual ~CImageRendererParams() = default;

  void SetCompression(int code);
  void SetColorSpace(int code);  // a CCodec::EColorSpace; those that no page is rendered in stand for RGB
  void SetBitsPerPixel(int bits);

  // The two option words mirror some of each other's bits.
  void SetOptions(int value);
  void SetOptions2(int value);

  // Property 0x7FFFFFFF ("true" or "false" in any case) hides the stamps registered in the document. False for any
  // other property or value. The text is UTF-8 and may be null.
  bool SetRenderingProperty(int property, const char* value);
  void ClearRenderingProperties() { m_hideStamps = false; }

  // The size of the bitmap for a page of the box's size (in points), the filter ratio included. Fills the "used"
  // values. False, with nothing changed, for a box without area or a size that no bitmap can have.
  bool ComputeBitmapSize(const BSE::CRect& box, int& width, int& height);

  // ComputeBitmapSize, and the part of the page's space that is mapped onto the whole bitmap.
  bool ComputePagePlacement(const BSE::CRect& box, int& width, int& height, BSE::CRect& target);

  // What the caller asked for. 0 or less means "not given" for resolutions and sizes.
  double m_xDPI = 0;
  double m_yDPI = 0;
  double m_pageXOffset = 0;
  double m_pageYOffset = 0;
  double m_pageWidth = 0;
  double m_pageHeight = 0;
  int m_bitmapWidth = 0;
  int m_bitmapHeight = 0;
  int m_rotateMode = VORLUX_ROTATE_AS_PAGE;
  int m_dithering = VORLUX_DITHER_FLOYD_STEINBERG;
  int m_compression = CCodec::LZW;
  CCodec::EColorSpace m_colorSpace = CCodec::RGB;
  int m_options = 0x1C0;
  int m_options2 = 0;
  int m_minHintingSize = 0;
  int m_additionalRotation = 0;
  int m_bitsPerPixel = 24;
  int m_filterRatio = 1;
  int m_imageQuality = 80;
  unsigned char m_bilevelThreshold = 181;
  bool m_center = false;
  bool m_fitPage = true;
  bool m_preserveAspectRatio = true;
  bool m_fillOrder2 = false;
  bool m_hideStamps = false;
  int m_pageBox = VORLUX_BOX_CROP;

  // What the last page was rendered with.
  double m_usedXDPI = 0;
  double m_usedYDPI = 0;
  double m_usedXOffset = 0;
  double m_usedYOffset = 0;
  double m_usedPageWidth = 0;
  double m_usedPageHeight = 0;
  int m_usedBitmapWidth = 0;
  int m_usedBitmapHeight = 0;
  int m_usedFilterRatio = 1;  // the largest up to the wanted one with which a raster can hold the page
  unsigned m_unsupportedFeatures = 0;

private:
  struct SPageSize {
    double width;
    double height;
  };
  bool HasResolution() const { return m_xDPI > 0 && m_yDPI > 0; }
  bool HasPageSize() const { return m_pageWidth > 0 || m_pageHeight > 0; }
  SPageSize CompletePageSize(double boxWidth, double boxHeight) const;
  void CompleteBitmapSize(double boxWidth, double boxHeight, int& width, int& height) const;
};

}  // namespace PDF

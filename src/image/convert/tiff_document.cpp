/*
 * Presents a PDF image through the interface of a TIFF page. The document holds the image; a page
 * copies size, depth, resolution and colours into TIFF fields when it is made, and hands out the
 * image's own streams without converting them. A page only refers to the document's image, so the
 * document has to outlive it.
 */
#include "image/convert/tiff_document.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "image/convert/image_filter.h"

namespace PDF {

namespace {

TIFF::EPhotometric GetPhotometricOfFamily(DOC::EColorFamily family) {
  switch (family) {
    case DOC::DeviceGray:
    case DOC::CalGray:
      return TIFF::BlackIsZero;
    case DOC::DeviceRGB:
    case DOC::CalRGB:
      return TIFF::RGB;
    case DOC::DeviceCMYK:
    case DOC::Separation:
    case DOC::DeviceN:
      return TIFF::Separated;
    case DOC::Indexed:
      return TIFF::Palette;
    default:
      BSE::Trace("I", "PDF Image", "No photometric interpretation for color space family %d; using BlackIsZero.",
                 int(family));
      return TIFF::BlackIsZero;
  }
}

// TIFF wants all reds, then all greens, then all blues, in 16 bits, while the palette has RGB
// triples. With 4 bits, byte 4, the green of entry 1, goes to 1 * 16 + 1 = 17. The factor turns
// 255 into 65535. Entries that the palette lacks stay 0.
std::vector<uint32_t> MakeColorMap(const CColorSpace& indexed, int bits) {
  constexpr uint32_t ByteToWord = 0x101;
  const std::vector<unsigned char> palette = GetPaletteAsRGB(indexed);
  const size_t entries = size_t(1) << bits;
  std::vector<uint32_t> map(3 * entries);
  for (size_t i = 0; i < std::min(palette.size(), map.size()); ++i)
    map[i % 3 * entries + i / 3] = palette[i] * ByteToWord;
  return map;
}

}  // namespace

CTiffDocument::CTiffDocument(const CImage& image) : TIFF::CDocument(nullptr, nullptr, ForReading), m_image(image) {
  // The stream may have been read before, and pages hand it out as it stands.
  if (BSE::IStream* samples = m_image.GetSampleStream()) samples->Rewind();
}

BSE::CObjectPtr<TIFF::CPage> CTiffDocument::GetPage(unsigned) { return IsValid() ? new CTiffPage(this) : nullptr; }

CTiffPage::CTiffPage(CTiffDocument* document)
    : TIFF::CPage(document), m_image(document->GetImage()), m_isValid(document->IsValid()) {
  const CColorSpace* space = m_image.GetColorSpace();
  const DOC::EColorFamily family = space ? GetPlainFamily(*space) : DOC::DeviceGray;
  if (family == DOC::DeviceRGB || family == DOC::CalRGB) SetColorKind(TIFF::EColorKind::RGB);
  TIFF::SFields fields = GetFields();
  fields.width = m_image.GetWidth();
  fields.height = m_image.GetHeight();
  fields.samplesPerPixel = space ? space->GetNumberOfComponents() : 1;
  fields.bitsPerSample = m_image.GetBitsPerComponent();
  fields.photometric = GetPhotometricOfFamily(family);
  // The map has 2 to the power of bits entries, so the clamp bounds both the shift and the
  // allocation.
  if (family == DOC::Indexed) fields.colorMap = MakeColorMap(*space, std::clamp<int>(fields.bitsPerSample, 1, 8));
  fields.xResolution = m_image.GetResolutionX();
  fields.yResolution = m_image.GetResolutionY();
  SetFields(std::move(fields));
}

}  // namespace PDF

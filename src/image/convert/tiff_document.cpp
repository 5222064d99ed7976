#include "image/convert/tiff_document.h"

#include "bse/system/trace.h"
#include "pdf/color/color_space.h"

namespace PDF {

namespace {

TIFF::EPhotometric GetPhotometricOfFamily(DOC::EColorFamily family) {
  if (family == DOC::DeviceRGB) return TIFF::RGB;
  if (family == DOC::DeviceCMYK || family == DOC::Separation) return TIFF::Separated;
  if (family != DOC::DeviceGray)
    BSE::Trace("I", "PDF Image", "No photometric interpretation for color space family %d; using BlackIsZero.",
               int(family));
  return TIFF::BlackIsZero;
}

}  // namespace

CTiffDocument::CTiffDocument(const CImage& image) : TIFF::CDocument(nullptr, nullptr, ForReading), m_image(image) {
  if (BSE::IStream* samples = m_image.GetSampleStream()) samples->Rewind();
}

BSE::CObjectPtr<TIFF::CPage> CTiffDocument::GetPage(unsigned) { return IsValid() ? new CTiffPage(this) : nullptr; }

CTiffPage::CTiffPage(CTiffDocument* document)
    : TIFF::CPage(document), m_image(document->GetImage()), m_isValid(document->IsValid()) {
  const CColorSpace* space = m_image.GetColorSpace();
  const DOC::EColorFamily family = space ? space->GetFamily() : DOC::DeviceGray;
  if (family == DOC::DeviceRGB || family == DOC::CalRGB) SetColorKind(TIFF::EColorKind::RGB);
  TIFF::SFields fields = GetFields();
  fields.width = m_image.GetWidth();
  fields.height = m_image.GetHeight();
  fields.samplesPerPixel = space ? space->GetNumberOfComponents() : 1;
  fields.bitsPerSample = m_image.GetBitsPerComponent();
  fields.photometric = GetPhotometricOfFamily(family);
  fields.xResolution = m_image.GetResolutionX();
  fields.yResolution = m_image.GetResolutionY();
  SetFields(std::move(fields));
}

}  // namespace PDF

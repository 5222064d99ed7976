// A PDF image as a TIFF document of one page, for code that takes its pages from there (TIFF::CImage::CopyFrom).
#pragma once

#include "image/pdf/image.h"
#include "image/tiff/image.h"

namespace PDF {

class CTiffDocument : public TIFF::CDocument {
public:
  explicit CTiffDocument(const CImage& image);

  bool IsValid() const override { return m_image.Get() && m_image->IsValid(); }
  unsigned GetPageCount() override { return 1; }
  BSE::CObjectPtr<TIFF::CPage> GetPage(unsigned number) override;  // whatever the number
  BSE::CObjectPtr<TIFF::CPage> CreatePage() override { return nullptr; }

  CImage& GetImage() { return m_image; }

private:
  CImage m_image;
};

// Lab and patterns count as gray.
class CTiffPage : public TIFF::CPage {
public:
  explicit CTiffPage(CTiffDocument* document);

  bool IsValid() const override { return m_isValid; }
  bool IsHighByteFirst() const override { return true; }
  CStreamPtr OpenSamples() override { return m_image.GetSampleStream(); }
  CStreamPtr OpenEncodedStream() override { return m_image->GetStream(); }  // under the filters of the PDF image

private:
  bool HasTIFFData() const override { return false; }

  PDF::CImage& m_image;  // the document's
  bool m_isValid;
};

}  // namespace PDF

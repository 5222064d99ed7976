// Writes each gray, RGB or CMYK page as a page of a new PDF document that shows it at its resolution. Never reads.
#pragma once

#include "image/codec/codec.h"
#include "pdf/object/object.h"

namespace PDF {

class CCreator;

class CCodecPDF : public CCodec {
public:
  explicit CCodecPDF(BSE::IErrorContext* errorContext);
  ~CCodecPDF() override;

  const char* GetFormatName() const override { return "PDF"; }

private:
  bool OnCreate() override;
  bool OnClose() override;
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;

  const char* GetColorSpaceName() const;
  int ChooseCompression() const;
  CObjectPtr MakeFilterParameters(int compression) const;
  CStreamPtr BeginPlainImage();
  CStreamPtr BeginEncodedImage();
  bool AddPage(const CObjectPtr& image);

  std::unique_ptr<CCreator> m_document;
  CObjectPtr m_image;  // of the page that is being written
  CStreamPtr m_rows;   // where its rows go
};

}  // namespace PDF

// TIFF files with any number of pages. MO:DCA and IOCA files are read too, after they were turned into TIFF in memory.
//
// Rows are compressed as they come, and the file is complete after each page. A compression that can't hold the page's
// samples gives way to LZW.
#pragma once

#include "image/codec/codec.h"
#include "image/tiff/image.h"

namespace PDF {

class CCodecTIFF : public CCodec {
public:
  explicit CCodecTIFF(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

  const char* GetFormatName() const override { return "TIFF"; }

private:
  // What happens to a row between the caller and the file.
  enum class ERows { Unchanged, Inverted, OnWhite, WithAlphaFromIndex };

  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override;
  BSE::CObjectPtr<BSE::IStream> OnGetEncodedStream() override;
  bool OnAdjustLevels() override;
  bool DescribeColors();
  void TakePalette(const std::vector<uint32_t>& colorMap);
  bool OpenEncodedData();
  bool OpenRows();

  bool OnCreate() override;
  bool OnClose() override;
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;
  void ChooseColors(TIFF::SFields& fields);
  void ChoosePalette(TIFF::SFields& fields);
  void ChooseCompression(TIFF::SFields& fields);

  BSE::CObjectPtr<TIFF::CDocument> m_document;
  BSE::CObjectPtr<TIFF::CPage> m_page;
  BSE::CObjectPtr<BSE::IStream> m_data;  // when reading: the rows, or the compressed data
  ERows m_rows = ERows::Unchanged;
  bool m_hasWhiteStart = false;  // the first run of each compressed row is a white one
  std::vector<unsigned char> m_row;
};

}  // namespace PDF

// CALS raster files of type 1 (MIL-R-28002): a header of text records, then one bilevel image in Group 4 fax code. That
// is handed through unless SetDecode(true) follows Open. Never writes.
#pragma once

#include "image/codec/codec.h"

namespace PDF {

class CCodecCALS : public CCodec {
public:
  explicit CCodecCALS(BSE::IErrorContext* errorContext);

  const char* GetFormatName() const override { return "CALS"; }

private:
  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override;
  BSE::CObjectPtr<BSE::IStream> OnGetEncodedStream() override;

  BSE::CObjectPtr<BSE::IStream> OpenData() const;

  BSE::CObjectPtr<BSE::IStream> m_decoder;  // once a row has been asked for
};

}  // namespace PDF

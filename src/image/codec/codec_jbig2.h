// JBIG2 files: any number of pages with one bit for each pixel.
#pragma once

#include <optional>

#include "bse/error_context.h"
#include "bse/filters/jbig2/decoder.h"
#include "bse/filters/jbig2/encoder.h"
#include "image/codec/codec.h"

namespace PDF {

class CCodecJBIG2 : public CCodec {
public:
  explicit CCodecJBIG2(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

  const char* GetFormatName() const override { return "JBIG2"; }
  SPixelFormat GetStorableFormat(SPixelFormat wanted) const override { return {Gray, 1}; }

private:
  // Puts the messages of the decoder into the trace.
  class CMessageTracer : public BSE::CBasicErrorContext {
  public:
    void Report(BSE::IError* error) override;
  };

  bool OnIsFormat(BSE::IStream* stream) override;
  bool OnOpen(BSE::IStream* stream) override;
  bool OnClose() override;
  bool OnReadPage(int page) override;
  bool OnReadLine(int row, unsigned char* buffer) override;
  bool OnBeginPage() override;
  bool OnWriteLine(int row, const unsigned char* bytes) override;
  bool OnEndPage() override;

  CMessageTracer m_tracer;
  std::optional<JBIG2::CDecoder> m_decoder;
  std::optional<JBIG2::CBitmap> m_page;

  std::optional<JBIG2::CPageEncoder> m_encoder;
  std::vector<JBIG2::SEncodedPage> m_finished;  // kept until the end, since a file begins with their number
};

}  // namespace PDF

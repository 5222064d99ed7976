/*
 * Reads and writes bilevel pages as JBIG2. For reading, OnOpen gives the encoded data to the
 * decoder, and OnReadPage decodes one page into m_page, from which OnReadLine copies. For writing,
 * each page has an encoder of its own from OnBeginPage to OnEndPage; the results gather in
 * m_finished, and the file is written only in OnClose.
 */
#include "image/codec/codec_jbig2.h"

#include "bse/filters/encoded_data.h"
#include "bse/filters/invert_filter.h"
#include "bse/stream/buffered_stream.h"
#include "bse/system/trace.h"

namespace PDF {

// Takes over the error and deletes it. Those without a "msg" property leave no trace.
void CCodecJBIG2::CMessageTracer::Report(BSE::IError* error) {
  const auto* described = dynamic_cast<const BSE::CContextError*>(error);
  if (const BSE::CErrorProperty* message = described ? described->GetProperties().Find("msg") : nullptr)
    BSE::Trace("E", "JBig2 Codec", "%S", message->GetText());
  BSE::DeleteError(error);
}

bool CCodecJBIG2::OnIsFormat(BSE::IStream* stream) {
  // The copy serves as a buffer of the right size, and its contents are overwritten.
  auto start = JBIG2::FileSignature;
  return stream->ReadBlock(start.data(), start.size()) == start.size() && start == JBIG2::FileSignature;
}

bool CCodecJBIG2::OnOpen(BSE::IStream* stream) {
  m_pageCount = m_decoder.emplace(nullptr, BSE::ReadEncodedData(*stream), &m_tracer).GetPageCount();
  return m_pageCount > 0;
}

bool CCodecJBIG2::OnClose() {
  if (m_output && !m_finished.empty()) JBIG2::WriteFile(m_finished, *m_output);
  m_finished.clear();
  m_encoder.reset();
  m_page.reset();
  m_decoder.reset();
  return true;
}

bool CCodecJBIG2::OnReadPage(int page) {
  ClearImage();
  // Pages count from 1 here and from 0 in the decoder.
  m_page = m_decoder->DecodePage(page - 1);
  if (!m_page) return false;
  const JBIG2::SPageFormat format = m_decoder->GetPageFormat(page - 1);
  m_width = m_page->GetWidth();
  m_height = m_page->GetHeight();
  // A resolution of 0 means that the file does not state one.
  m_resolutionX = format.resolutionX ? JBIG2::ToDotsPerInch(format.resolutionX) : m_defaultResolution;
  m_resolutionY = format.resolutionY ? JBIG2::ToDotsPerInch(format.resolutionY) : m_defaultResolution;
  m_bitsPerComponent = m_components = 1;
  return SetRowSize();
}

bool CCodecJBIG2::OnReadLine(int row, unsigned char* buffer) {
  if (!m_page) return false;
  // A set bit is black in JBIG2, whereas 0 is black in the rows handed out.
  BSE::InvertBytes(m_page->GetRow(row), buffer, m_page->GetRowSize());
  return true;
}

bool CCodecJBIG2::OnBeginPage() {
  if (m_bitsPerComponent != 1 || m_components != 1) return false;
  m_encoder.emplace(JBIG2::SPageFormat{static_cast<uint32_t>(m_width), static_cast<uint32_t>(m_height),
                                       JBIG2::ToPixelsPerMetre(m_resolutionX), JBIG2::ToPixelsPerMetre(m_resolutionY)});
  return true;
}

bool CCodecJBIG2::OnWriteLine(int row, const unsigned char* bytes) {
  m_encoder->AddRow(bytes);
  return true;
}

bool CCodecJBIG2::OnEndPage() {
  m_finished.push_back(m_encoder->Finish());
  m_encoder.reset();
  return true;
}

}  // namespace PDF

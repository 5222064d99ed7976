/*
 * Connects the JBIG2 decoder and encoder to the filter streams. The decode filter reads its whole
 * source at once and takes the size from the page format, but decodes the page only when the first
 * bytes are read, and then serves them from memory. The encode filter passes rows to a page
 * encoder and writes nothing of the page until it is finished.
 */
#include "bse/filters/jbig2_filter.h"

#include "bse/error_context.h"
#include "bse/filters/encoded_data.h"
#include "bse/filters/invert_filter.h"
#include "bse/filters/jbig2/decoder.h"
#include "bse/filters/jbig2/encoder.h"
#include "bse/filters/whole_rows.h"
#include "bse/shield.h"

namespace BSE {

void InitJBIG2Parameters(SJBIG2Parameters* parameters) { *parameters = {}; }

std::shared_ptr<JBIG2::CSegmentList> ReadJBIG2Globals(IStream& source, IErrorContext* errorContext) {
  return std::make_shared<JBIG2::CSegmentList>(ReadEncodedData(source), errorContext);
}

CJBIG2DecodeFilter::CJBIG2DecodeFilter(IStream* source, SJBIG2Parameters* parameters, IErrorContext* errorContext)
    : CDecodeFilter(source, errorContext) {
  // Each early return leaves m_rowSize at 0, which is what makes the filter invalid.
  if (!IsValidStream(source)) return;
  m_decoder = std::make_unique<JBIG2::CDecoder>(parameters ? parameters->globals : nullptr, ReadEncodedData(*source),
                                                errorContext);
  if (m_decoder->GetPageCount() == 0) {
    ReportError(errorContext, new CJBIG2Error(CJBIG2Error::Error, "The data holds no page."));
    return;
  }
  const JBIG2::SPageFormat format = m_decoder->GetPageFormat(0);
  // A width of 10 takes 2 bytes. The width is converted first so that the addition is done in
  // size_t.
  m_rowSize = (size_t(format.width) + 7) / 8;
  m_height = format.height;
  if (!parameters) return;
  parameters->width = format.width;
  parameters->height = format.height;
  parameters->resolutionX = JBIG2::ToDotsPerInch(format.resolutionX);
  parameters->resolutionY = JBIG2::ToDotsPerInch(format.resolutionY);
}

// Defined here because the header only declares the classes that the smart pointers delete.
CJBIG2DecodeFilter::~CJBIG2DecodeFilter() = default;

// The decoded page is kept, so reading again costs no second decoding.
bool CJBIG2DecodeFilter::Rewind() {
  m_endOfData = false;
  m_position = 0;
  return IsValid();
}

size_t CJBIG2DecodeFilter::GetBufferSize() { return GetWholeRowsSize(m_rowSize, m_height); }

void CJBIG2DecodeFilter::Decode() {
  if (std::optional<JBIG2::CBitmap> page = m_decoder->DecodePage(0))
    m_page = std::make_unique<JBIG2::CBitmap>(std::move(*page));
  // A null decoder also marks that decoding was tried. If it gave no page, later reads return 0
  // instead of trying again.
  m_decoder = nullptr;
}

size_t CJBIG2DecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !count || !IsValid()) return 0;
  if (m_decoder) Decode();
  const int64_t length = m_page ? GetLength() : 0;
  size_t done = 0;
  while (done < count && m_position < length) {
    // A read may begin and end within a row: with rows of 4 bytes, position 6 is column 2 of row
    // 1, and at most 2 bytes are taken before the next row.
    const size_t column = m_position % m_rowSize, part = std::min(m_rowSize - column, count - done);
    // The bitmap has 1 for black, the stream 0.
    InvertBytes(m_page->GetRow(static_cast<int>(m_position / m_rowSize)) + column, buffer + done, part);
    done += part;
    m_position += static_cast<int64_t>(part);
  }
  m_endOfData = m_position >= length;
  return done;
}

CJBIG2EncodeFilter::CJBIG2EncodeFilter(IStream* target, const SJBIG2Parameters* parameters, IErrorContext* errorContext)
    : CBufferedEncodeFilter(target, errorContext) {
  if (!parameters || !parameters->width || !parameters->height) return;
  m_height = parameters->height;
  m_encoder = std::make_unique<JBIG2::CPageEncoder>(
      JBIG2::SPageFormat{parameters->width, parameters->height, JBIG2::ToPixelsPerMetre(parameters->resolutionX),
                         JBIG2::ToPixelsPerMetre(parameters->resolutionY)});
}

CJBIG2EncodeFilter::~CJBIG2EncodeFilter() {
  // This can't be left to the base class: by the time its destructor runs, OnFinish() of this
  // class is out of reach. A failure has nobody to go to here.
  Shield([this] { (void)Finish(); });
}

size_t CJBIG2EncodeFilter::GetBufferSize() {
  return GetWholeRowsSize(m_encoder ? m_encoder->GetRowSize() : 0, m_height);
}

size_t CJBIG2EncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  const size_t rowSize = m_encoder->GetRowSize();
  size_t done = 0;
  // Bytes of an incomplete row are not taken: of 10 bytes with rows of 4, 8 are used and reported.
  // Nor are rows beyond the height.
  for (; count - done >= rowSize && m_encoder->GetRowsLeft(); done += rowSize) m_encoder->AddRow(buffer + done);
  m_position += static_cast<int64_t>(done);
  return done;
}

bool CJBIG2EncodeFilter::OnFinish() {
  // Checked before anything is written, so an incomplete page leaves no segments in the output.
  if (m_encoder->GetRowsLeft()) return false;
  JBIG2::WriteEmbeddedPage(m_encoder->Finish(), *m_output);
  return CBufferedEncodeFilter::OnFinish();
}

}  // namespace BSE

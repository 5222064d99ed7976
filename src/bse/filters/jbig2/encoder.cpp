/*
 * Compresses a bilevel page row by row into one arithmetic-coded generic region and wraps the
 * outcome in JBIG2 segments. The page encoder keeps the current row and the two above it, from
 * which the context of each pixel is formed, and Finish hands over the coded data with the page
 * format. The writer then puts it out either as a bare embedded page or as a complete file with a
 * header and end segments.
 */
#include "bse/filters/jbig2/encoder.h"

#include "bse/filters/invert_filter.h"
#include "bse/filters/jbig2/generic_template.h"
#include "bse/filters/jbig2/segment_list.h"
#include "bse/stream/buffered_stream.h"

namespace JBIG2 {

namespace {

constexpr int TemplateNumber = 0;
constexpr STemplate Template = Templates[TemplateNumber];

class CSegmentWriter {
public:
  explicit CSegmentWriter(BSE::CBufferedOutputStream& output) : m_output(output) {
    output.SetByteOrder(BSE::EByteOrder::BigEndian);
  }

  void WriteHeader(ESegmentType type, uint32_t page, size_t length) {
    constexpr uint8_t LongPageNumber = 0x40;
    const bool isLong = page > UINT8_MAX;
    // Numbers run on over the writer's life, so one writer must serve the whole output. In a file,
    // page 1 gets 0 to 2 and page 2 gets 3 to 5.
    m_output.WriteUInt32(m_number++);
    m_output.PutByte(static_cast<uint8_t>(type) | (isLong ? LongPageNumber : 0));
    m_output.PutByte(0);  // refers to no other
    if (isLong)
      m_output.WriteUInt32(page);
    else
      m_output.PutByte(static_cast<uint8_t>(page));
    m_output.WriteUInt32(static_cast<uint32_t>(length));
  }

  void WritePage(const SEncodedPage& page, uint32_t number) {
    // Four 32-bit fields, one byte of flags and two bytes for stripes: 16 + 1 + 2 = 19.
    constexpr size_t PageInformationSize = 19;
    constexpr uint8_t LosslessPage = 1;
    const SPageFormat& format = page.format;
    WriteHeader(ESegmentType::PageInformation, number, PageInformationSize);
    for (uint32_t field : {format.width, format.height, format.resolutionX, format.resolutionY})
      m_output.WriteUInt32(field);
    m_output.PutByte(LosslessPage);
    m_output.WriteUInt16(0);  // no stripes

    // The length must match exactly what is written below: region information, flags, two bytes
    // for each adaptive pixel, and the coded data.
    WriteHeader(ESegmentType::LosslessGenericRegion, number,
                RegionInformationSize + 1 + 2 * Template.adaptiveCount + page.data.size());
    for (uint32_t field : {format.width, format.height, 0u, 0u}) m_output.WriteUInt32(field);
    m_output.PutByte(static_cast<uint8_t>(ECombination::Or));
    // The template number belongs in bits 1 and 2. Bit 0 stays clear for arithmetic coding, bit 3
    // for no typical prediction.
    m_output.PutByte(TemplateNumber << 1);
    for (const auto& pixel : Template.adaptive) {
      m_output.PutByte(static_cast<uint8_t>(pixel.nominal.x));
      m_output.PutByte(static_cast<uint8_t>(pixel.nominal.y));
    }
    m_output.Write(page.data.data(), page.data.size());
  }

private:
  BSE::CBufferedOutputStream& m_output;
  uint32_t m_number = 0;
};

}  // namespace

CPageEncoder::CPageEncoder(const SPageFormat& format)
    : m_format(format),
      m_rowSize((size_t(format.width) + 7) / 8),
      m_rowsLeft(format.height),
      m_twoAbove(m_rowSize + 1),
      m_above(m_rowSize + 1),
      m_row(m_rowSize + 1),
      m_contexts(Template.GetContextCount()) {}

void CPageEncoder::AddRow(const uint8_t* row) {
  BSE::InvertBytes(row, m_row.data(), m_rowSize);
  // For a width of 16 this touches byte 2, behind the row's two bytes, which is one reason why the
  // buffers have a byte to spare.
  m_row[m_format.width / 8] &= 0xFF00 >> m_format.width % 8;
  EncodeRow();
  // The rows move up by swapping buffers. m_row ends up with the oldest one, which the next call
  // overwrites.
  m_twoAbove.swap(m_above);
  m_above.swap(m_row);
  --m_rowsLeft;
}

void CPageEncoder::EncodeRow() {
  CContextWindow<TemplateNumber> window(m_twoAbove.data(), m_above.data());
  EState* contexts = m_contexts.data();
  const uint8_t* row = m_row.data();
  for (size_t byte = 0; byte < m_rowSize; ++byte) {
    window.Enter(byte);
    const auto count = static_cast<unsigned>(std::min<size_t>(m_format.width - byte * 8, 8));
    const unsigned color = window.GetLastPixel();
    // Codes a whole byte at once if it continues the last color. PutRun must be the last
    // condition, as it writes when it succeeds; when it refuses, the coder is unchanged and the
    // loop below codes the same pixels singly. At a width of 20 the last byte has count 4, and a
    // black one is 0xF0, so it takes the loop.
    if (row[byte] == color * 0xFF && window.IsPlain() && m_coder.PutRun(contexts[window.GetContext(0)], color, count)) {
      window.AddPlainByte();
      continue;
    }
    for (unsigned pixel = 0; pixel < count; ++pixel) {
      const unsigned bit = CBitmap::GetBit(row + byte, pixel);
      m_coder.Encode(contexts[window.GetContext(static_cast<int>(pixel))], bit);
      window.AddPixel(bit);
    }
  }
}

// Uses up the coder, so it can be called just once, after the last row.
SEncodedPage CPageEncoder::Finish() { return {m_format, m_coder.Finish()}; }

void WriteEmbeddedPage(const SEncodedPage& page, BSE::CBufferedOutputStream& output) {
  CSegmentWriter(output).WritePage(page, 1);
}

void WriteFile(std::span<const SEncodedPage> pages, BSE::CBufferedOutputStream& output) {
  // Made before the header is written, because its constructor sets the byte order that the page
  // count needs.
  CSegmentWriter writer(output);
  output.Write(FileSignature.data(), FileSignature.size());
  output.PutByte(SequentialFile);
  output.WriteUInt32(static_cast<uint32_t>(pages.size()));
  uint32_t number = 0;
  for (const SEncodedPage& page : pages) {
    // Pages count from 1, since 0 marks segments that belong to no single page, such as the end of
    // the file.
    writer.WritePage(page, ++number);
    writer.WriteHeader(ESegmentType::EndOfPage, number, 0);
  }
  writer.WriteHeader(ESegmentType::EndOfFile, 0, 0);
}

}  // namespace JBIG2

// Writes JBIG2 data (ITU-T T.88) without loss: each page is one generic region, coded arithmetically.
#pragma once

#include <span>
#include <vector>

#include "bse/filters/jbig2/arithmetic_coder.h"
#include "bse/filters/jbig2/page_format.h"

namespace BSE {
class CBufferedOutputStream;
}

namespace JBIG2 {

struct SEncodedPage {
  SPageFormat format;
  std::vector<uint8_t> data;
};

// Codes each row as it comes and holds only the two before it.
class CPageEncoder {
public:
  explicit CPageEncoder(const SPageFormat& format);

  size_t GetRowSize() const { return m_rowSize; }
  uint32_t GetRowsLeft() const { return m_rowsLeft; }

  // With 0 for black. There must be rows left.
  void AddRow(const uint8_t* row);
  // After the last row. The encoder is used up.
  SEncodedPage Finish();

private:
  void EncodeRow();

  SPageFormat m_format;
  size_t m_rowSize;
  uint32_t m_rowsLeft;
  std::vector<uint8_t> m_twoAbove, m_above, m_row;  // with 1 for black, and a white byte behind each
  CContexts m_contexts;
  CArithmeticEncoder m_coder;
};

// Whether these have succeeded is told by the Finish() of the stream.
void WriteEmbeddedPage(const SEncodedPage& page, BSE::CBufferedOutputStream& output);  // as PDF files hold one
void WriteFile(std::span<const SEncodedPage> pages, BSE::CBufferedOutputStream& output);

}  // namespace JBIG2

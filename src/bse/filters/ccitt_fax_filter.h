// Bilevel images in the fax codes of ITU-T T.4 (Group 3) and T.6 (Group 4).
#pragma once

#include <memory>
#include <vector>

#include "bse/filters/bit_reader.h"
#include "bse/filters/whole_rows.h"
#include "bse/stream/filter.h"

namespace BSE {

class CCCITTLineDecoder;
namespace Fax {
struct SCode;
}

struct SCCITTFaxParameters {
  // Below 0: all lines two-dimensional. 0: none. Above 0: a bit before each line tells; from 1100 on the decoder also
  // reads data in which only the first two lines have that bit, and the width may be left to the data.
  int k = 0;
  int columns = 1728;
  int rows = 0;  // 0: unknown
  int damagedRowsBeforeError = 0;
  bool blackIs1 = false;
  bool encodedByteAlign = false;  // each line begins at a whole byte
  bool rowAlign = false;          // each line ends at a whole byte
  bool endOfLine = false;
  bool endOfBlock = true;
  bool lowBitFirst = false;
};

void InitCCITTFaxParameters(SCCITTFaxParameters* parameters);

// Delivers rows of (columns + 7) / 8 bytes, black as 0 unless blackIs1.
class CCCITTFaxDecodeFilter : public CBufferedDecodeFilter {
public:
  // parameters may be null for the defaults. Invalid without a width, and above 2^24 columns.
  CCCITTFaxDecodeFilter(IStream* source, const SCCITTFaxParameters* parameters, IErrorContext* errorContext);
  ~CCCITTFaxDecodeFilter() override;

  bool IsValid() const override;
  int64_t GetLength() override;
  bool Rewind() override;
  size_t GetBufferSize() override;
  bool SkipToEnd() override;
  // Whole rows that are left of the buffer at the end of the data are painted black.
  size_t Read(unsigned char* buffer, size_t count) override;
  int64_t GetSourceUsed() override { return CBufferedDecodeFilter::GetSourceUsed() - m_held.count / 8; }

private:
  bool MeasureWidth();
  int CountSoundRows(bool tagsAllRows);
  bool ExpectsRow() const { return !m_endOfData && (m_parameters.rows <= 0 || m_rowsDone < m_parameters.rows); }
  bool ExpectsTag() const { return m_parameters.k > 0 && (m_tagsAllRows || m_rowsDone < 2); }
  size_t ReadRows(unsigned char* rows, size_t count);
  bool DecodeRow(CBitReader& bits);
  bool BeginRow(CBitReader& bits);
  void TakeEndCodes(CBitReader& bits);

  SCCITTFaxParameters m_parameters;
  size_t m_rowSize = 0;
  std::unique_ptr<CCCITTLineDecoder> m_decoder;  // null when invalid
  CRowSplitter m_splitter;
  CStreamBitReader::SHeld m_held;
  int m_rowsDone = 0;
  bool m_tagsAllRows = true;
  bool m_hasEndCodes = false;  // each row begins with an end-of-line code
  int m_endCodes = 0;          // end-of-line codes taken one after another
};

// Takes whole rows. The data is complete after Finish().
class CCCITTFaxEncodeFilter : public CBufferedEncodeFilter {
public:
  CCCITTFaxEncodeFilter(IStream* target, const SCCITTFaxParameters* parameters, IErrorContext* errorContext);
  ~CCCITTFaxEncodeFilter() override;

  bool IsValid() const override;
  size_t GetBufferSize() override;
  size_t Write(const unsigned char* buffer, size_t count) override;

private:
  bool OnFinish() override;
  void PutBits(uint32_t bits, int length);
  void PutCode(Fax::SCode code);
  void PutRun(int length, bool black);
  void PutEndCodes();
  void Align();
  void FindChanges(const unsigned char* row);
  void EncodeOneDimensional();
  void EncodeTwoDimensional();

  SCCITTFaxParameters m_parameters;
  size_t m_rowSize = 0;
  std::vector<int> m_reference;  // columns at which the colour changes, ended as Fax::ListEnd says
  std::vector<int> m_coding;
  uint64_t m_bits = 0;
  int m_bitCount = 0;
  int64_t m_row = 0;
};

}  // namespace BSE

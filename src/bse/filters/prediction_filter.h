// Undoes the prediction that image and table data may have gone through before it was compressed.
#pragma once

#include <vector>

#include "bse/stream/filter.h"

namespace BSE {

struct SPredictionParameters {
  unsigned predictor = 1;  // 1 none, 2 differences within a row, 10 to 15 a filter chosen by the first byte of each row
  unsigned colors = 1;
  unsigned columns = 1;
  unsigned bitsPerComponent = 8;
};

void InitPredictionParameters(SPredictionParameters* parameters);

// Delivers whole rows. Rows above 32 MiB, or of no or more than 32 colours or bits, give no data.
class CPredictionDecodeFilter : public CBufferedDecodeFilter {
public:
  // parameters may be null for the defaults.
  CPredictionDecodeFilter(IStream* source, const SPredictionParameters* parameters);

  bool Rewind() override;
  // The largest number of whole rows within 8192 bytes, at least one row.
  size_t GetBufferSize() override;
  size_t Read(unsigned char* buffer, size_t count) override;

private:
  bool ReadTaggedRow(unsigned char* row, const unsigned char* previous);
  bool ReadDifferenceRow(unsigned char* row);
  bool ReadRow(unsigned char* row, const unsigned char* previous);

  SPredictionParameters m_parameters;
  size_t m_rowSize = 0;
  size_t m_pixelSize = 1;
  std::vector<unsigned char> m_row;       // the last decoded row, which the next one is predicted from
  std::vector<unsigned char> m_previous;  // spare row, swapped with m_row
  size_t m_pending = 0;                   // bytes at the end of m_row that are still to be delivered
};

}  // namespace BSE

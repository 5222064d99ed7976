/*
 * Decodes fax data into packed rows as they are asked for. Read passes requests through the row
 * splitter to ReadRows; there DecodeRow takes the end-of-line code and the tag bit, lets the line
 * decoder find the colour changes, and WriteRow paints them. Each ReadRows call makes its own bit
 * reader, so unused bits travel from one call to the next in m_held. Where the parameters leave
 * the width or the tagging open, the constructor tries the data out and rewinds before any row is
 * delivered.
 */
#include "bse/filters/ccitt_fax_filter.h"

#include <algorithm>
#include <cstring>
#include <functional>

#include "bse/filters/ccitt_codes.h"
#include "bse/filters/ccitt_line_decoder.h"
#include "bse/work_limit.h"

namespace BSE {

namespace {

constexpr int FirstRowsTagged = 1100;  // from this K on it may be that only two rows tell how they are coded

constexpr int64_t ChangeWork = 10;

constexpr int EndBits = Fax::EndOfLine.length;
constexpr uint32_t EndMask = (1 << EndBits) - 1;

// Any number of zeros may stand before an end-of-line code.
void SkipFill(CBitReader& bits) {
  while (bits.Has(EndBits) && !bits.Peek(EndBits)) bits.Skip(1);
}

}  // namespace

void InitCCITTFaxParameters(SCCITTFaxParameters* parameters) { *parameters = {}; }

CCCITTFaxDecodeFilter::CCCITTFaxDecodeFilter(IStream* source, const SCCITTFaxParameters* parameters,
                                             IErrorContext* errorContext)
    : CBufferedDecodeFilter(source, errorContext) {
  if (parameters) m_parameters = *parameters;
  if (m_parameters.k < 0) {
    m_parameters.endOfLine = m_parameters.rowAlign = false;
    m_parameters.damagedRowsBeforeError = 0;
  } else if (!m_parameters.endOfLine) {
    m_parameters.damagedRowsBeforeError = 0;  // there is no place to start afresh from
  }
  // The end codes mark the end here, so a given row count is dropped and GetLength answers -1.
  if (m_parameters.endOfBlock) m_parameters.rows = 0;
  // The width comes first because the row size and the trial readings below depend on it. An early
  // return leaves m_decoder null, which makes the filter invalid.
  if (!m_parameters.columns && m_parameters.k >= FirstRowsTagged && !MeasureWidth()) return;
  if (m_parameters.columns <= 0 || m_parameters.columns > Fax::LargestWidth) return;
  m_rowSize = (static_cast<size_t>(m_parameters.columns) + 7) / 8;
  // The reading that yields more sound rows wins, and a tie goes to tags on all rows. The
  // assignment also replaces the value that the trials left in m_tagsAllRows.
  if (m_parameters.k >= FirstRowsTagged && m_input) m_tagsAllRows = CountSoundRows(false) <= CountSoundRows(true);
  m_decoder =
      std::make_unique<CCCITTLineDecoder>(m_parameters.columns, m_parameters.damagedRowsBeforeError, errorContext);
}

CCCITTFaxDecodeFilter::~CCCITTFaxDecodeFilter() = default;

bool CCCITTFaxDecodeFilter::IsValid() const { return m_decoder != nullptr; }

bool CCCITTFaxDecodeFilter::MeasureWidth() {
  if (!m_input) return false;
  {
    CStreamBitReader bits(*m_input, {}, m_parameters.lowBitFirst);
    SkipFill(bits);
    if (bits.Peek(EndBits) == Fax::EndOfLine.bits) bits.Skip(EndBits);
    // A line can tell its width when it is coded in one dimension, which the tag bit 1 says.
    if (bits.Read(1)) m_parameters.columns = CCCITTLineDecoder::MeasureLine(bits);
  }
  m_input->Rewind();
  return m_parameters.columns > 0;
}

// How far the data makes sense when it is read in one of the two ways.
int CCCITTFaxDecodeFilter::CountSoundRows(bool tagsAllRows) {
  m_tagsAllRows = tagsAllRows;
  // The trial decoder has no error context, so a wrong guess reports nothing.
  m_decoder = std::make_unique<CCCITTLineDecoder>(m_parameters.columns, 0, nullptr);
  int count = 0;
  for (CStreamBitReader bits(*m_input, {}, m_parameters.lowBitFirst);
       ExpectsRow() && DecodeRow(bits) && m_decoder->IsLineSound();)
    ++count;
  // The next trial, or the real decoding, has to start again at the first row.
  Rewind();
  return count;
}

int64_t CCCITTFaxDecodeFilter::GetLength() {
  return m_parameters.rows > 0 ? m_parameters.rows * static_cast<int64_t>(m_rowSize) : -1;
}

size_t CCCITTFaxDecodeFilter::GetBufferSize() { return GetWholeRowsSize(m_rowSize, m_parameters.rows); }

bool CCCITTFaxDecodeFilter::Rewind() {
  m_splitter.Reset();
  // Held bits belong to the old place in the source and would otherwise be decoded ahead of the
  // first row.
  m_held = {};
  m_rowsDone = 0;
  m_endCodes = 0;
  if (m_decoder) m_decoder->Reset();
  return CBufferedDecodeFilter::Rewind();
}

// Takes the end-of-line code before a row, if there is one; false when the data has ended.
bool CCCITTFaxDecodeFilter::BeginRow(CBitReader& bits) {
  // Writers don't always announce their end-of-line codes, whose first zeros look like the filling of a byte.
  if (m_rowsDone == 0)
    m_hasEndCodes = m_parameters.endOfLine || (m_parameters.k >= 0 && bits.Peek(EndBits) <= Fax::EndOfLine.bits);
  // Before an end-of-line code, filling and the zeros of the code run into each other. Aligning
  // could cut into the code, so SkipFill deals with them instead.
  if (m_parameters.encodedByteAlign && !m_hasEndCodes) bits.Align();
  m_endCodes = 0;
  // Twelve bits with a value of 0 are filling, and a value of 1 is the code itself.
  if (bits.Peek(EndBits) <= Fax::EndOfLine.bits) {
    SkipFill(bits);
    if (!bits.Has(EndBits)) return false;
    bits.Skip(EndBits);
    ++m_endCodes;
    if (m_parameters.endOfLine && bits.Peek(EndBits) == Fax::EndOfLine.bits) return false;
  }
  // A last row may be shorter than an end-of-line code; zeros only fill the last byte.
  return bits.Has(EndBits) || (bits.Peek(EndBits) & (ExpectsTag() ? EndMask >> 1 : EndMask)) != 0;
}

bool CCCITTFaxDecodeFilter::DecodeRow(CBitReader& bits) {
  if (!BeginRow(bits)) return false;
  // Rows of mixed data that no longer carry a tag are two-dimensional as well.
  bool twoDimensional = m_parameters.k != 0;
  if (ExpectsTag()) {
    if (!bits.Has(1)) return false;
    twoDimensional = !bits.Read(1);
  }
  auto result = twoDimensional ? m_decoder->DecodeTwoDimensional(bits) : m_decoder->DecodeOneDimensional(bits);
  // A used-up work limit ends the data just as a missing row does. m_endCodes then keeps its
  // count, and TakeEndCodes goes on from there.
  if (result == CCCITTLineDecoder::None || !CWorkLimit::Spend(m_decoder->GetChangeCount() * ChangeWork)) return false;
  if (result == CCCITTLineDecoder::Last) m_endOfData = true;
  if (m_parameters.rowAlign && !m_parameters.endOfLine) bits.Align();
  m_endCodes = 0;
  ++m_rowsDone;
  return true;
}

size_t CCCITTFaxDecodeFilter::ReadRows(unsigned char* rows, size_t count) {
  if (!m_input || m_endOfData) return 0;
  size_t done = 0;
  CStreamBitReader bits(*m_input, m_held, m_parameters.lowBitFirst);
  while (done < count && ExpectsRow()) {
    if (DecodeRow(bits)) {
      m_decoder->WriteRow(rows + done++ * m_rowSize, m_parameters.blackIs1);
    } else {
      TakeEndCodes(bits);
      m_endOfData = true;
    }
  }
  m_held = bits.GetHeld();
  // Rows that could not be decoded are painted black but not counted in the result.
  std::memset(rows + done * m_rowSize, m_parameters.blackIs1 ? 0xFF : 0, (count - done) * m_rowSize);
  return done;
}

size_t CCCITTFaxDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer) return 0;
  const size_t done =
      m_splitter.Read(buffer, count, m_rowSize, std::bind_front(&CCCITTFaxDecodeFilter::ReadRows, this));
  m_position += static_cast<int64_t>(done);
  return done;
}

void CCCITTFaxDecodeFilter::TakeEndCodes(CBitReader& bits) {
  const int all = Fax::CountEndCodes(m_parameters.k);
  while (m_endCodes < all) {
    int fill = 0;
    while (fill < 32 - EndBits && !(bits.Peek(fill + EndBits) & EndMask) && bits.Has(fill + EndBits)) ++fill;
    // Nothing is skipped until a whole code has been found behind the filling, so data that
    // follows the image stays unread.
    if (!bits.Has(fill + EndBits) || (bits.Peek(fill + EndBits) & EndMask) != Fax::EndOfLine.bits) return;
    bits.Skip(fill + EndBits);
    if (m_parameters.k > 0 && bits.Has(1) && bits.Peek(1)) bits.Skip(1);
    ++m_endCodes;
  }
}

bool CCCITTFaxDecodeFilter::SkipToEnd() {
  // A caller that stops after the last row has not yet passed the end codes; they are taken here
  // so that the source stands behind them.
  if (!m_endOfData && m_input && m_parameters.endOfBlock) {
    CStreamBitReader bits(*m_input, m_held, m_parameters.lowBitFirst);
    TakeEndCodes(bits);
    m_held = bits.GetHeld();
  }
  m_endOfData = true;
  return true;
}

}  // namespace BSE

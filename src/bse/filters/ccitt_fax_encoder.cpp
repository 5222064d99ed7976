/*
 * Turns packed rows of pixels into fax codes. Write takes whole rows; for each one FindChanges
 * lists the columns where the colour changes, and one of the two Encode methods turns that list
 * into codes, the two-dimensional one by comparing it with the list of the row before. PutBits
 * gathers the codes into bytes, so up to 7 bits wait in m_bits between calls. They reach the
 * output when later codes complete the byte or when OnFinish fills it up.
 */
#include <algorithm>
#include <bit>
#include <cstdlib>
#include <cstring>

#include "bse/filters/ccitt_codes.h"
#include "bse/filters/ccitt_fax_filter.h"
#include "bse/shield.h"

namespace BSE {

CCCITTFaxEncodeFilter::CCCITTFaxEncodeFilter(IStream* target, const SCCITTFaxParameters* parameters,
                                             IErrorContext* errorContext)
    : CBufferedEncodeFilter(target, errorContext) {
  if (parameters) m_parameters = *parameters;
  if (m_parameters.k < 0) m_parameters.endOfLine = m_parameters.rowAlign = false;
  // Returning here leaves m_rowSize at 0, which IsValid, Write and OnFinish take as the sign of an
  // unusable width.
  if (m_parameters.columns <= 0 || m_parameters.columns > Fax::LargestWidth) return;
  m_rowSize = (static_cast<size_t>(m_parameters.columns) + 7) / 8;
  // A list of nothing but end entries stands for a white row, the one that the first row is
  // compared with.
  m_reference.assign(Fax::ListEnd, m_parameters.columns);
  m_coding = m_reference;
}

CCCITTFaxEncodeFilter::~CCCITTFaxEncodeFilter() {
  Shield([this] { (void)Finish(); });
}

bool CCCITTFaxEncodeFilter::IsValid() const { return m_rowSize != 0; }

size_t CCCITTFaxEncodeFilter::GetBufferSize() { return GetWholeRowsSize(m_rowSize, m_parameters.rows); }

void CCCITTFaxEncodeFilter::PutBits(uint32_t bits, int length) {
  // Bits already written may stay above m_bitCount; the cast to a byte drops them. With 3 bits
  // waiting, a 13-bit code makes 16, so two bytes go out and none wait.
  m_bits = m_bits << length | bits;
  m_bitCount += length;
  while (m_bitCount >= 8) {
    m_bitCount -= 8;
    auto byte = static_cast<unsigned char>(m_bits >> m_bitCount);
    m_output->PutByte(m_parameters.lowBitFirst ? MirrorBits(byte) : byte);
  }
}

void CCCITTFaxEncodeFilter::PutCode(Fax::SCode code) { PutBits(code.bits, code.length); }

void CCCITTFaxEncodeFilter::PutRun(int length, bool black) {
  for (; length >= Fax::LongestMakeUp; length -= Fax::LongestMakeUp) PutCode(Fax::LongMakeUp.back());
  if (length >= Fax::ShortestLongMakeUp) {
    PutCode(Fax::LongMakeUp[(length - Fax::ShortestLongMakeUp) / Fax::MakeUpStep]);
  } else if (length >= Fax::MakeUpStep) {
    PutCode((black ? Fax::BlackMakeUp : Fax::WhiteMakeUp)[length / Fax::MakeUpStep - 1]);
  }
  // A run ends with a terminating code even when nothing is left for it. With a step of 64, a run
  // of 200 takes make-up entry 200 / 64 - 1 = 2, which means 192, and then terminating code 8.
  PutCode((black ? Fax::BlackTerminating : Fax::WhiteTerminating)[length % Fax::MakeUpStep]);
}

void CCCITTFaxEncodeFilter::Align() {
  if (!m_parameters.encodedByteAlign && !m_parameters.rowAlign) return;
  // The 12 bits of an end-of-line code are to end at a whole byte.
  const int wanted = m_parameters.rowAlign && m_parameters.endOfLine ? 4 : 0;
  // With 6 bits waiting and 4 wanted, (4 - 6) & 7 gives 6 zeros: 4 bits then wait, and the 12 of
  // the end-of-line code complete two bytes.
  PutBits(0, (wanted - m_bitCount) & 7);
}

// Lists the columns of the row whose pixel differs from the one to the left; a white one stands before the first.
void CCCITTFaxEncodeFilter::FindChanges(const unsigned char* row) {
  // The list of the row before becomes the reference, so this has to run once for each row, also
  // for those coded in one dimension.
  m_reference.swap(m_coding);
  m_coding.clear();
  const uint64_t white = m_parameters.blackIs1 ? 0 : ~uint64_t(0);
  const int columns = m_parameters.columns;
  uint64_t left = 0;  // the last pixel of the word before
  for (size_t byte = 0; byte < m_rowSize; byte += 8) {
    uint64_t word = 0;
    size_t size = std::min<size_t>(8, m_rowSize - byte);
    std::memcpy(&word, row + byte, size);
    word = __builtin_bswap64(word) ^ white;
    // Each pixel is compared with its left neighbour, black being 1 by now. For 00111000 the
    // result is 00100100: changes at columns 2 and 5.
    uint64_t changes = word ^ (word >> 1 | left << 63);
    left = word & 1;
    while (changes) {
      int bit = std::countl_zero(changes);
      changes &= ~(uint64_t(1) << (63 - bit));
      int column = static_cast<int>(byte * 8) + bit;
      // Padding bits, and bytes that memcpy left unset in the last word, can look like changes;
      // they all lie behind the last column.
      if (column >= columns) break;
      m_coding.push_back(column);
    }
  }
  m_coding.insert(m_coding.end(), Fax::ListEnd, columns);
}

void CCCITTFaxEncodeFilter::EncodeOneDimensional() {
  int column = 0;
  bool black = false;
  // Runs alternate from white, so a row that begins black has its first change at 0 and starts
  // with a white run of 0. The end entry closes the last run.
  for (const int* change = m_coding.data(); column < m_parameters.columns; ++change) {
    PutRun(*change - column, black);
    column = *change;
    black = !black;
  }
}

void CCCITTFaxEncodeFilter::EncodeTwoDimensional() {
  const int columns = m_parameters.columns;
  const int* above = m_reference.data();
  const int* next = m_coding.data();
  int column = 0;
  bool black = false;
  while (column < columns) {
    // The next change above that goes to the other colour than the current one.
    if (column || next != m_coding.data()) {
      // Even entries begin black pixels and odd ones white, so the index takes its parity from the
      // current colour. At the start of a row this is skipped, because there a change at column 0
      // above still counts.
      above = m_reference.data() + (black ? 1 : 0) + ((above - m_reference.data()) & ~ptrdiff_t(1));
      while (above - m_reference.data() >= 2 && above[-2] > column) above -= 2;
      while (*above <= column && *above < columns) above += 2;
    }
    // Both changes above lie before the next one here, so the run goes on below them in the same
    // colour.
    if (above[1] < next[0]) {
      PutCode(Fax::Pass);
      column = above[1];
      continue;
    }
    const int distance = next[0] - above[0];
    if (std::abs(distance) <= Fax::VerticalReach) {
      PutCode(Fax::Vertical[distance + Fax::VerticalReach]);
      column = next[0];
      ++next;
      black = !black;
    } else {
      PutCode(Fax::Horizontal);
      PutRun(next[0] - column, black);
      PutRun(next[1] - next[0], !black);
      column = next[1];
      next += 2;
    }
  }
}

size_t CCCITTFaxEncodeFilter::Write(const unsigned char* buffer, size_t count) {
  if (!buffer || !m_rowSize || !m_output) return 0;
  size_t done = 0;
  while (count - done >= m_rowSize) {
    FindChanges(buffer + done);
    Align();
    if (m_parameters.endOfLine) PutCode(Fax::EndOfLine);
    bool oneDimensional = m_parameters.k == 0;
    if (m_parameters.k > 0) {
      // With a K of 4, rows 0, 4 and 8 are coded on their own, marked by a 1 bit.
      oneDimensional = m_row % m_parameters.k == 0;
      PutBits(oneDimensional, 1);
    }
    if (oneDimensional)
      EncodeOneDimensional();
    else
      EncodeTwoDimensional();
    ++m_row;
    done += m_rowSize;
  }
  m_position += static_cast<int64_t>(done);
  return done;
}

void CCCITTFaxEncodeFilter::PutEndCodes() {
  int codes = m_parameters.endOfBlock ? Fax::CountEndCodes(m_parameters.k) : m_parameters.endOfLine ? 1 : 0;
  for (; codes; --codes) {
    PutCode(Fax::EndOfLine);
    if (m_parameters.k > 0) PutBits(1, 1);
  }
}

bool CCCITTFaxEncodeFilter::OnFinish() {
  if (!m_output || !m_rowSize) return false;
  Align();
  PutEndCodes();
  // The last byte has to be filled after the end codes and before the base class finishes.
  if (m_bitCount) PutBits(0, 8 - m_bitCount);
  return CBufferedEncodeFilter::OnFinish();
}

}  // namespace BSE

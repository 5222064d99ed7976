/*
 * Decodes one line of fax codes at a time into a list of the columns where the colour changes.
 * BeginLine turns the line before into the reference, the decoding methods look codes up in tables
 * built at compile time and add changes through Change, and EndLine closes the list with entries
 * equal to the width. A line cut short by damage therefore keeps its last colour to the end.
 * WriteRow paints the list of the line decoded last, so it has to be called before the next line
 * is begun.
 */
#include "bse/filters/ccitt_line_decoder.h"

#include <algorithm>
#include <bit>
#include <cstring>

#include "bse/error.h"
#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/filters/ccitt_codes.h"
#include "bse/work_limit.h"

namespace BSE {

namespace {

// Each table is indexed by as many bits as its longest code has, so one lookup settles a code.
constexpr int WhiteBits = 12;
constexpr int BlackBits = 13;
constexpr int ModeBits = 7;

// Invalid is 0, so table entries that no code fills are invalid from the start.
enum EKind : uint8_t { Invalid, Terminating, MakeUp, LineEnd };

struct SEntry {
  int16_t run;
  uint8_t length;
  EKind kind;
};

template <int Bits>
struct STable {
  SEntry entries[1 << Bits]{};

  // A code fills all entries whose index begins with it. White 8 is 10011: in the table of 12 bits
  // it leaves 7 free and takes the 128 entries from 2432 to 2559.
  constexpr void Add(Fax::SCode code, int run, EKind kind) {
    int free = Bits - code.length;
    for (int i = 0; i < 1 << free; ++i)
      entries[(code.bits << free) + i] = {static_cast<int16_t>(run), code.length, kind};
  }
  constexpr void AddRuns(const std::array<Fax::SCode, 64>& terminating, const std::array<Fax::SCode, 27>& makeUp) {
    for (int i = 0; i < Fax::MakeUpStep; ++i) Add(terminating[i], i, Terminating);
    for (int i = 0; i < std::ssize(makeUp); ++i) Add(makeUp[i], Fax::MakeUpStep * (i + 1), MakeUp);
    for (int i = 0; i < std::ssize(Fax::LongMakeUp); ++i)
      Add(Fax::LongMakeUp[i], Fax::ShortestLongMakeUp + Fax::MakeUpStep * i, MakeUp);
    Add(Fax::EndOfLine, 0, LineEnd);
  }
};

constexpr STable<WhiteBits> WhiteTable = [] {
  STable<WhiteBits> table;
  table.AddRuns(Fax::WhiteTerminating, Fax::WhiteMakeUp);
  return table;
}();

constexpr STable<BlackBits> BlackTable = [] {
  STable<BlackBits> table;
  table.AddRuns(Fax::BlackTerminating, Fax::BlackMakeUp);
  return table;
}();

// The special modes lie above the vertical offsets, so one comparison with Fax::VerticalReach
// tells them apart. NoMode has length 0: nothing is skipped, and DecodeExtension still sees the
// unknown bits.
enum EMode : int8_t { PassMode = 10, HorizontalMode = 11, NoMode = 12 };  // else the offset of the vertical mode

struct SMode {
  int8_t mode = NoMode;
  uint8_t length = 0;
};

constexpr std::array<SMode, 1 << ModeBits> ModeTable = [] {
  std::array<SMode, 1 << ModeBits> table{};
  auto add = [&table](Fax::SCode code, int mode) {
    int free = ModeBits - code.length;
    for (int i = 0; i < 1 << free; ++i) table[(code.bits << free) + i] = {static_cast<int8_t>(mode), code.length};
  };
  for (int i = 0; i < std::ssize(Fax::Vertical); ++i) add(Fax::Vertical[i], i - Fax::VerticalReach);
  add(Fax::Pass, PassMode);
  add(Fax::Horizontal, HorizontalMode);
  return table;
}();

bool IsAt(CBitReader& bits, Fax::SCode code) { return bits.Peek(code.length) == code.bits; }
bool IsAtLineEnd(CBitReader& bits) { return !bits.Has(1) || IsAt(bits, Fax::EndOfLine); }

SEntry PeekRun(CBitReader& bits, bool black) {
  return black ? BlackTable.entries[bits.Peek(BlackBits)] : WhiteTable.entries[bits.Peek(WhiteBits)];
}

// Stops in front of the end-of-line code, which is left for the caller that begins the next row.
// If too few bits remain for a code, they are used up.
void SkipToEndOfLine(CBitReader& bits) {
  constexpr int Length = Fax::EndOfLine.length, BitWork = 4;
  int64_t skipped = 0;
  for (; bits.Has(Length) && !IsAt(bits, Fax::EndOfLine); ++skipped) bits.Skip(1);
  CWorkLimit::Spend(skipped * BitWork);
  if (!bits.Has(Length)) bits.Skip(Length);
}

// Inverts the pixels from one column to another.
void InvertPixels(unsigned char* row, int from, int to) {
  if (from >= to) return;
  unsigned char* first = row + from / 8;
  unsigned char* last = row + to / 8;
  // From column 3 to 13 the masks are 0x1F for the first byte and 0xF8 for the second. Within a
  // single byte both apply at once.
  const unsigned firstMask = 0xFFu >> (from & 7);
  const unsigned lastMask = 0xFF00u >> (to & 7) & 0xFF;
  if (first == last) {
    *first = static_cast<unsigned char>(*first ^ (firstMask & lastMask));
    return;
  }
  *first = static_cast<unsigned char>(*first ^ firstMask);
  for (unsigned char* p = first + 1; p < last; ++p) *p = static_cast<unsigned char>(~*p);
  // When the run ends at a whole byte the mask is 0, and last may point just behind the row, so it
  // must not be touched.
  if (lastMask) *last = static_cast<unsigned char>(*last ^ lastMask);
}

}  // namespace

CCCITTLineDecoder::CCCITTLineDecoder(int columns, int damagedRowsBeforeError, IErrorContext* errorContext)
    : m_columns(columns), m_damagedRowsBeforeError(damagedRowsBeforeError), m_errorContext(errorContext) {
  Reset();
}

void CCCITTLineDecoder::Reset() {
  // Both lists are filled with the width, so whichever one becomes the reference first stands for
  // a white line.
  m_reference.assign(8, m_columns);
  m_coding.assign(64, m_columns);
  m_count = 0;
  m_damagedRows = 0;
}

void CCCITTLineDecoder::Report(unsigned code) const { ReportError(m_errorContext, new CError(code)); }

void CCCITTLineDecoder::BeginLine() {
  m_reference.swap(m_coding);
  // The list keeps its size and old entries; m_count alone tells how many belong to the new line.
  m_count = 0;
  m_column = 0;
  m_black = false;
  m_any = m_isTooLong = false;
}

void CCCITTLineDecoder::EndLine() {
  // The end entries let the two-dimensional decoder look at the change after the current one, and
  // WriteRow close a last black run, without checking bounds.
  if (m_coding.size() < m_count + Fax::ListEnd) m_coding.resize(m_count + Fax::ListEnd);
  std::fill_n(m_coding.begin() + static_cast<ptrdiff_t>(m_count), Fax::ListEnd, m_columns);
}

void CCCITTLineDecoder::Change(int64_t column) {
  if (column > m_columns) {
    Report(Code::FaxLineTooLong);
    m_isTooLong = true;
    column = m_columns;
  }
  m_any = true;
  m_black = !m_black;
  m_column = static_cast<int>(column);
  // Taking the last change back keeps the parity right: m_count is odd just when the colour is
  // black. White 3, black 0, white 4 adds column 3, removes it again and then adds 7.
  if (m_count && m_coding[m_count - 1] == m_column) {  // the run between is empty: its neighbours are one
    --m_count;
    return;
  }
  if (m_count == m_coding.size()) m_coding.resize(2 * m_count);
  m_coding[m_count++] = m_column;
}

// Adds make-up codes until a terminating code ends the run: 192 and 8 give 200. A negative answer
// means there is no run. An end-of-line code and the code for uncompressed data are left unread,
// so that the callers can deal with them.
int CCCITTLineDecoder::DecodeRun(CBitReader& bits, bool black) {
  int64_t run = 0;
  while (true) {
    const SEntry entry = PeekRun(bits, black);
    if (entry.kind == Invalid) break;
    if (entry.kind == LineEnd) return AtEndOfLine;
    bits.Skip(entry.length);
    if (bits.IsOverrun()) return Damaged;
    // The limit keeps a long chain of make-up codes from overflowing; Change then cuts the run at
    // the width.
    run = std::min<int64_t>(run + entry.run, INT32_MAX);
    if (entry.kind == Terminating) return static_cast<int>(run);
  }
  if (IsAt(bits, Fax::Uncompressed1D)) return Uncompressed;
  // The equality makes this report once: with 2 damaged lines accepted, the third is reported and
  // later ones are not, as the count has moved on. Running out of data is not reported as an
  // invalid code.
  if (bits.Has(1) && m_damagedRows == m_damagedRowsBeforeError)
    Report(IsAt(bits, Fax::Extension1D) ? Code::FaxUnknownExtension1D : Code::FaxInvalid1D);
  ++m_damagedRows;
  SkipToEndOfLine(bits);
  return Damaged;
}

CCCITTLineDecoder::EResult CCCITTLineDecoder::DecodeOneDimensional(CBitReader& bits) {
  BeginLine();
  while (m_column < m_columns) {
    int run = DecodeRun(bits, m_black);
    if (run == Uncompressed) {
      bits.Skip(Fax::Uncompressed1D.length);
      DecodeUncompressed(bits, false);
      if (m_column >= m_columns || IsAtLineEnd(bits)) break;
      continue;
    }
    if (run < 0) break;
    Change(int64_t(m_column) + run);
  }
  EndLine();
  // A line without any run means that the data has ended; a partly decoded one still counts as
  // complete.
  return m_any ? Complete : None;
}

inline const int* CCCITTLineDecoder::Advance(const int* above) const {
  while (*above <= m_column && *above < m_columns) above += 2;
  return above;
}

inline bool CCCITTLineDecoder::DecodeHorizontal(CBitReader& bits) {
  for (int i = 0; i < 2; ++i) {
    // One run of each colour is read, so the colour afterwards is the one from before. If the
    // second run fails, the first stays in the line.
    const int run = DecodeRun(bits, m_black);
    if (run < 0) return false;
    Change(int64_t(m_column) + run);
  }
  return true;
}

bool CCCITTLineDecoder::DecodeExtension(CBitReader& bits) {
  if (IsAtLineEnd(bits)) return false;
  if (IsAt(bits, Fax::Uncompressed2D)) {
    bits.Skip(Fax::Uncompressed2D.length);
    DecodeUncompressed(bits, true);
    return m_column < m_columns && !IsAtLineEnd(bits);
  }
  const bool isExtension = IsAt(bits, Fax::Extension2D);
  Report(isExtension ? Code::FaxUnknownExtension2D : Code::FaxInvalid2D);
  if (!isExtension) SkipToEndOfLine(bits);
  return false;
}

CCCITTLineDecoder::EResult CCCITTLineDecoder::DecodeTwoDimensional(CBitReader& bits) {
  BeginLine();
  EResult result = Complete;
  // There is no Advance before the first code, so that a change at column 0 above can still be
  // used.
  const int* above = m_reference.data();  // the next change above that goes to the other colour than the current one
  while (m_column < m_columns && result == Complete) {
    const SMode mode = ModeTable[bits.Peek(ModeBits)];
    bits.Skip(mode.length);
    if (mode.mode <= Fax::VerticalReach) {
      const int64_t column = int64_t(*above) + mode.mode;
      if (bits.IsOverrun()) break;
      if (column < m_column) continue;  // damaged: a run cannot end before it begins
      // The colour switches, so above has to move by an odd step. With changes at 4, 10 and 12
      // above, using 12 with offset -3 puts this change at 9; the next one to refer to is then 10,
      // one step back, and not the one after 12.
      Change(column);
      // Changes to the left of the one just used may lie to the right of this one.
      above += mode.mode < 0 && above > m_reference.data() ? -1 : 1;
    } else if (mode.mode == PassMode) {
      if (above[1] <= m_column) continue;
      // The run goes on below the two changes above, so the column moves without a call of Change.
      m_column = above[1];
      m_any = true;
    } else if (mode.mode == HorizontalMode) {
      if (!DecodeHorizontal(bits)) result = Last;
    } else {
      if (!DecodeExtension(bits)) break;
      // Uncompressed pixels can leave any column and colour behind, so the search starts afresh at
      // the first change of the right parity.
      above = m_reference.data() + (m_black ? 1 : 0);
    }
    above = Advance(above);
  }
  EndLine();
  return m_any ? result : None;
}

void CCCITTLineDecoder::DecodeUncompressed(CBitReader& bits, bool twoDimensional) {
  // Adds pixels of one colour, joining them to the current run if that has the same colour.
  auto add = [this](int pixels, bool black) {
    if (!pixels) return;
    if (black != m_black) Change(m_column);
    m_column = std::min(m_column + pixels, m_columns);
    m_any = true;
  };
  while (m_column < m_columns && bits.Has(1)) {
    const uint32_t code = bits.Peek(12);
    // The 12 bits stand at the low end of a 32-bit word, hence the 20. For 001 the count is 2: two
    // white pixels and a black one, 3 bits in all.
    const int zeros = code ? std::countl_zero(code) - 20 : 12;
    if (zeros <= 4) {
      bits.Skip(zeros + 1);
      add(zeros, false);
      add(1, true);
    } else if (zeros == 5) {
      // Five zeros and a 1 are five white pixels with no black one after them.
      bits.Skip(6);
      add(5, false);
    } else if (zeros <= 10) {  // back to coded data; the last bit is the colour of the next run
      bits.Skip(zeros + 1);
      const bool black = bits.Read(1);
      // Of the zeros, 6 belong to the exit code and the rest are white pixels: 8 zeros add two.
      add(zeros - 6, false);
      if (black != m_black) Change(m_column);
      return;
    } else {
      if (twoDimensional) {
        bits.Skip(12);
        Report(Code::FaxUnknownExtension2D);
        // Moving to the last column makes the calling loop end the line.
        m_column = m_columns;
      } else if (zeros == 12) {
        SkipToEndOfLine(bits);
      }
      return;
    }
  }
}

void CCCITTLineDecoder::WriteRow(unsigned char* row, bool blackIs1) const {
  const size_t size = (static_cast<size_t>(m_columns) + 7) / 8;
  std::memset(row, blackIs1 ? 0 : 0xFF, size);
  // Entries at even places begin black runs and those after them end them. With an odd count, the
  // last partner is an end entry.
  for (size_t i = 0; i < m_count; i += 2) InvertPixels(row, m_coding[i], m_coding[i + 1]);
  // White padding bits would be 1 without blackIs1. For 12 columns the mask is 0xF0.
  if (m_columns & 7) row[size - 1] &= static_cast<unsigned char>(0xFF00u >> (m_columns & 7));
}

int CCCITTLineDecoder::MeasureLine(CBitReader& bits) {
  int64_t width = 0;
  bool black = false;
  while (width < INT32_MAX) {
    const SEntry entry = PeekRun(bits, black);
    // The first code that is not a run ends the line, so the sum so far is the width.
    if ((entry.kind != Terminating && entry.kind != MakeUp) || !bits.Has(entry.length)) return static_cast<int>(width);
    bits.Skip(entry.length);
    width += entry.run;
    if (entry.kind == Terminating) black = !black;
  }
  return 0;
}

}  // namespace BSE

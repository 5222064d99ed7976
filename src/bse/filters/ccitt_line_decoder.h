// Decodes single lines of fax data (ITU-T T.4 and T.6) into the places where their colour changes.
#pragma once

#include <vector>

#include "bse/filters/bit_reader.h"

namespace BSE {

class IErrorContext;

// The line decoded last is the one that the next two-dimensional line refers to; at first that is a white one.
class CCCITTLineDecoder {
public:
  // What happened at the end of a line.
  enum EResult {
    Complete,  // maybe cut short by damage and filled up with the colour it had reached
    Last,      // complete, but nothing after it can be decoded
    None,      // not one run: the data has ended
  };

  // damagedRowsBeforeError: so many damaged one-dimensional lines are accepted silently; the next is reported.
  CCCITTLineDecoder(int columns, int damagedRowsBeforeError, IErrorContext* errorContext);

  void Reset();
  EResult DecodeOneDimensional(CBitReader& bits);
  EResult DecodeTwoDimensional(CBitReader& bits);

  size_t GetChangeCount() const { return m_count; }
  bool IsLineSound() const { return m_column == m_columns && !m_isTooLong; }  // its runs fill it exactly

  // Writes the line, (columns + 7) / 8 bytes; the bits behind the last column are 0.
  void WriteRow(unsigned char* row, bool blackIs1) const;

  // The width up to which runs can be decoded, or 0. For data that does not tell its width.
  static int MeasureLine(CBitReader& bits);

private:
  // What a run decoder answers besides a length.
  enum : int { AtEndOfLine = -1, Damaged = -2, Uncompressed = -3 };

  int DecodeRun(CBitReader& bits, bool black);
  bool DecodeHorizontal(CBitReader& bits);  // false when the data is damaged
  bool DecodeExtension(CBitReader& bits);   // false when the line ends
  // From a change of the line above to the next one of its colour that lies behind the current column.
  const int* Advance(const int* above) const;
  void DecodeUncompressed(CBitReader& bits, bool twoDimensional);
  void Report(unsigned code) const;

  void BeginLine();
  void EndLine();
  // Ends the current run at a column and switches the colour.
  void Change(int64_t column);

  int m_columns;
  int m_damagedRowsBeforeError;
  int m_damagedRows = 0;
  IErrorContext* m_errorContext;

  // Columns at which the colour changes, beginning with the first black pixel; ended as Fax::ListEnd says.
  std::vector<int> m_reference;
  std::vector<int> m_coding;
  size_t m_count = 0;  // changes in the coding line so far
  int m_column = 0;
  bool m_black = false;
  bool m_isTooLong = false;
  bool m_any = false;  // the line has a run
};

}  // namespace BSE

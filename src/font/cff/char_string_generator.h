// Writes numbers and operators as DICT data, Type 1 or Type 2 glyph programs, each in its shortest form.
#pragma once

#include "font/cff/data.h"
#include "font/cff/operators.h"

namespace CFF {

class CCharStringGenerator {
public:
  enum EMode { Type1, Type2, Dict };

  // Replaces the content of the output, which gets its size with Finish. Use one output again and again: its memory
  // stays.
  CCharStringGenerator(CData& output, EMode mode);

  void PutByte(int byte) {
    if (m_position == m_end) Grow();
    *m_position++ = static_cast<unsigned char>(byte);
  }
  void PutOperator(int op) {
    if (op >= Escape(0)) PutByte(EscapeByte);
    PutByte(op & 0xFF);
  }
  // Numbers that the mode cannot hold (a Type 2 program has 16 bits before the point) are clamped.
  void PutOpnd(int value);
  void PutReal(double value);

  size_t GetSize() const { return m_position - m_output.GetData(); }
  void Finish() { m_output.SetSize(GetSize()); }
  void Reserve(size_t capacity);  // room for so many bytes in all
  CData Detach();                 // finishes the output and takes it away; what follows begins a new one

private:
  void Grow();
  void PutLong(int first, int32_t value);
  void PutText(double value);

  CData& m_output;
  unsigned char* m_position;
  unsigned char* m_end;
  EMode m_mode;
};

}  // namespace CFF

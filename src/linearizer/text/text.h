// A run of text with the width of each character and the spacing behind it. A character is a byte, or a UTF-16 unit
// with the high byte first; there is no byte order mark.
#pragma once

#include "linearizer/core/arrays.h"
#include "linearizer/core/string.h"

class PDText : public PDString {
public:
  PDText() = default;
  explicit PDText(const PDText& source) : PDString() { ConvertToWinAnsi(source); }  // only assignment copies exactly
  PDText(PDText&&) = default;
  PDText& operator=(const PDText&) = default;
  PDText& operator=(PDText&&) = default;
  virtual ~PDText() = default;

  void Reset(bool isTwoByte);
  void SetText(const PDString& text);  // two-byte when it has a byte order mark; without widths
  bool IsTwoByte() const { return m_isTwoByte; }

  // Outside the run these answer 0.
  int64_t CharCount() const { return m_isTwoByte ? GetLength() / 2 : GetLength(); }
  int CharAt(int64_t i) const;               // a single byte is signed
  const char* GlyphNameAt(int64_t i) const;  // null for none
  double WidthAt(int64_t i) const;
  double SpacingAt(int64_t i) const;  // the last one for a negative index
  // Widths of several characters include the spacings.
  double WidthOfFirst(int64_t count) const;
  double TotalWidth() const { return WidthOfFirst(m_advances.GetCount()); }

  // An empty run takes on the other's size of characters.
  void Append(const PDText& other);
  void AppendRange(const PDText& other, int64_t start, int64_t count);
  void AppendAdvance(double width, double spacing) { m_advances.Append({width, spacing}); }
  void ClearAdvances() { m_advances.clear(); }
  void AddToLastSpacing(double distance);
  void ScaleAdvances(double factor);

  // Characters that don't fit into a byte are numbered from 1 on; then the answer is false.
  bool ConvertToWinAnsi(const PDText& source);  // into this run; ligatures are spelled out
  bool ToSingleByte(PDString& bytes) const;

private:
  struct Advance {
    double width = 0, spacing = 0;
  };

  Advance AdvanceAt(int64_t i) const { return i >= 0 && i < m_advances.GetCount() ? m_advances[i] : Advance(); }
  void AppendLetters(std::string_view letters, Advance ofAll);

  PDArr<Advance> m_advances;
  bool m_isTwoByte = false;
};

/*
 * Keeps the characters of a run and their advances as two lists side by side: the string counts
 * bytes, the advances count characters. Advances may be missing or fewer than the characters, so
 * each method limits its index to the list that it reads. Conversions to single bytes build their
 * result apart and then move it in, so the source may be the target.
 */
#include "linearizer/text/text.h"

#include <algorithm>

#include "linearizer/text/glyph_list.h"

void PDText::Reset(bool isTwoByte) {
  clear();
  m_advances.clear();
  m_isTwoByte = isTwoByte;
}

void PDText::SetText(const PDString& text) {
  m_advances.clear();
  m_isTwoByte = text.IsWide();
  assign(text, m_isTwoByte ? ByteOrderMark.size() : 0);
}

int PDText::CharAt(int64_t i) const {
  auto byte = [&](int64_t at) -> uint8_t { return at >= 0 && at < GetLength() ? (*this)[at] : 0; };
  // The byte E9 alone gives -23, but the pair 00 E9 gives 233.
  return m_isTwoByte ? byte(2 * i) << 8 | byte(2 * i + 1) : static_cast<int8_t>(byte(i));
}

const char* PDText::GlyphNameAt(int64_t i) const { return PDUnicodeGlyphs().GetGlyphName(CharAt(i)); }

double PDText::WidthAt(int64_t i) const { return AdvanceAt(i).width; }

// Without advances the last index is -1, which gives 0.
double PDText::SpacingAt(int64_t i) const { return AdvanceAt(i < 0 ? m_advances.GetCount() - 1 : i).spacing; }

double PDText::WidthOfFirst(int64_t count) const {
  double sum = 0;
  for (int64_t i = 0; i < std::min(count, m_advances.GetCount()); ++i)
    sum += m_advances[i].width + m_advances[i].spacing;
  return sum;
}

void PDText::Append(const PDText& other) {
  // The count may be too large, and AppendRange cuts it down: three two-byte characters have 6
  // bytes, so 6 characters are asked for.
  AppendRange(other, 0, std::max(other.GetLength(), other.m_advances.GetCount()));
}

void PDText::AppendRange(const PDText& other, int64_t start, int64_t count) {
  // A run that has text keeps its size, and the bytes are added as they are, so both must then
  // agree.
  if (empty()) m_isTwoByte = other.m_isTwoByte;
  const int bytes = other.m_isTwoByte ? 2 : 1;
  append(other.Mid(start * bytes, count * bytes));
  const int64_t end = std::min(start + count, other.m_advances.GetCount());
  for (int64_t i = std::max<int64_t>(start, 0); i < end; ++i) m_advances.Append(other.m_advances[i]);
}

void PDText::AddToLastSpacing(double distance) {
  if (!m_advances.empty()) m_advances.back().spacing += distance;
}

void PDText::ScaleAdvances(double factor) {
  for (Advance& advance : m_advances) advance = {advance.width * factor, advance.spacing * factor};
}

// The sum stays the same: "fi" with width 500 and spacing 20 becomes 250 and 250, with the 20
// behind the i. The letters must not be empty.
void PDText::AppendLetters(std::string_view letters, Advance ofAll) {
  append(letters);
  m_advances.insert(m_advances.end(), letters.size(), {ofAll.width / letters.size(), 0});
  AddToLastSpacing(ofAll.spacing);
}

bool PDText::ConvertToWinAnsi(const PDText& source) {
  PDText result;
  int unknown = 0;
  if (!source.m_isTwoByte) result = source;
  for (int64_t i = 0; source.m_isTwoByte && i < source.CharCount(); ++i) {
    const int unit = source.CharAt(i);
    const char* name = unit > UINT8_MAX ? source.GlyphNameAt(i) : nullptr;
    // Units up to 255 pass unchanged; larger ones are looked up by glyph name.
    const int code = unit > UINT8_MAX ? PDWinAnsiGlyphs().GetCode(name) : unit;
    const char byte = static_cast<char>(code < 0 ? ++unknown : code);
    // A glyph with a code from 1 to 31 is written as the letters of its name.
    const bool isLigature = name && code > 0 && code < ' ';
    result.AppendLetters(isLigature ? std::string_view(name) : std::string_view(&byte, 1), source.AdvanceAt(i));
  }
  *this = std::move(result);
  return !unknown;
}

bool PDText::ToSingleByte(PDString& bytes) const {
  PDString result;
  int unknown = 0;
  // The units 0041 20AC 0042 become A, the byte 1 and B. The bytes are set even when the answer is
  // false.
  for (int64_t i = 0; i < CharCount(); ++i) result += static_cast<char>(CharAt(i) > UINT8_MAX ? ++unknown : CharAt(i));
  bytes = std::move(result);
  return !unknown;
}

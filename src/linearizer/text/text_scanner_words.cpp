// The scanner's text operators, and the words that they make.
#include <cmath>
#include <numbers>

#include "linearizer/core/value.h"
#include "linearizer/text/operator.h"
#include "linearizer/text/text_scanner.h"

namespace {

// Since atan covers just half a turn, a baseline with negative a gets 180 degrees added: a = -1, b
// = 0 gives 0 + 180. The case a == 0 has to be settled first, as it would divide by zero. The cast
// drops fractions, and -45 for a = 1, b = -1 is left for NormalizeDegrees to bring into range.
unsigned GetBaselineAngle(const BSE::CMatrix& matrix) {
  if (matrix.a == 0) return matrix.b < 0 ? 270 : 90;
  const double degrees = std::atan(matrix.b / matrix.a) * 180 / std::numbers::pi;
  return BSE::NormalizeDegrees((std::isnan(degrees) ? 0 : static_cast<int>(degrees)) + (matrix.a < 0 ? 180 : 0));
}

// For a font size of 1. It is 1 unless the font has a matrix or a box of its own, as those of Type 3 do.
double GetGlyphHeight(const PDFontData& font) {
  // A box that reaches further below the baseline than above it counts with its full height,
  // others from the baseline up: -200 and 900 give 900, but -900 and 100 give 1000. The lower
  // limit of 1 keeps the size from becoming zero through an empty box.
  const int bottom = font.GetBox()[1], top = font.GetBox()[3];
  return font.GetMatrix()[3] * std::max(bottom + top < 0 ? top - bottom : top, 1);
}

}  // namespace

bool PDTextScanner::OnTextObject(int code) {
  if (code == PDOperator::GetCode("BT")) {
    m_text.ResetMatrix();
    m_position = {};
  }
  return true;
}

bool PDTextScanner::OnTextOperator(int code) {
  switch (code) {
    case PDOperator::GetCode("Tc"):
      m_text.charSpacing = m_operands.TakeNumber();
      break;
    case PDOperator::GetCode("Tw"):
      m_text.wordSpacing = m_operands.TakeNumber();
      break;
    case PDOperator::GetCode("Tz"):
      m_text.horizontalScaling = m_operands.TakeNumber();
      break;
    case PDOperator::GetCode("TL"):
      m_text.leading = m_operands.TakeNumber();
      break;
    case PDOperator::GetCode("Tf"):
      // Operands come off the end of the list, so the size, written last, is taken before the
      // name. The same holds for y before x below.
      m_text.fontSize = m_operands.TakeNumber();
      SetFontName(PDValue::DecodeName(m_operands.TakeText()));
      break;
    case PDOperator::GetCode("Td"):
    case PDOperator::GetCode("TD"): {
      const double y = m_operands.TakeNumber(), x = m_operands.TakeNumber();
      // With "0 -14 TD" the leading becomes 14, and a later T* moves by -14 again.
      if (code == PDOperator::GetCode("TD")) m_text.leading = -y;
      MoveLine(x, y);
      break;
    }
    case PDOperator::GetCode("T*"):
      MoveLine(0, -m_text.leading);
      break;
    case PDOperator::GetCode("Tm"):
      m_text.matrix = TakeMatrix();
      // The zero move changes nothing in the matrix but copies its origin to m_position.
      MoveLine(0, 0);
      break;
    case PDOperator::GetCode("Tj"):
      ShowText(m_operands.TakeText());
      break;
    case PDOperator::GetCode("'"):
    case PDOperator::GetCode("\""): {
      // The string is written last and must be taken first, or the spacings would be read from the
      // wrong operands. It is shown only after they are set and the line is moved, because
      // ShowText uses both.
      const PDString text = m_operands.TakeText();
      if (code == PDOperator::GetCode("\"")) {
        m_text.charSpacing = m_operands.TakeNumber();
        m_text.wordSpacing = m_operands.TakeNumber();
      }
      MoveLine(0, -m_text.leading);
      ShowText(text);
      break;
    }
    case PDOperator::GetCode("TJ"):
      if (!m_operands.operands.empty()) ShowArray(*m_operands.Take());
      break;
  }
  return true;
}

// The matrix stays at the start of the line while m_position runs on with the text, so the next
// move counts from the line's start and not from where the text ended.
void PDTextScanner::MoveLine(double x, double y) {
  m_text.matrix.Translate(x, y);
  m_position = {m_text.matrix.e, m_text.matrix.f};
}

// The distance is in text space and follows the baseline, whatever its direction: with a = 0 and b
// = 2, a distance of 10 moves the point by (0, 20).
void PDTextScanner::MoveAlongLine(BSE::CPoint& point, double distance) const {
  point.x += m_text.matrix.a * distance;
  point.y += m_text.matrix.b * distance;
}

void PDTextScanner::SetFontName(const PDString& name) {
  if (name == m_text.fontName) return;
  m_text.fontName = name;
  // GetFont looks the new font up when it is next needed. A lookup that gives null is not
  // remembered and is tried again.
  m_text.record = nullptr;
}

const PDFontData* PDTextScanner::GetFont() {
  if (!m_text.record) m_text.record = GetFontData(m_text.fontName);
  return m_text.record;
}

// Numbers are thousandths of the font size and count backwards, hence the sign. Without character
// spacing, -600 is a gap of 0.6 and ends the word in MoveText, while -200 is 0.2 and stays inside
// it.
void PDTextScanner::ShowArray(const PDStreamToken& array) {
  if (array.operands.empty()) PDTrace::Printf("operator TJ has empty list\n");
  for (const PDStreamTokenPtr& element : array.operands) {
    if (element->kind == PDToken::String)
      ShowText(element->text);
    else if (element->kind == PDToken::Integer)
      MoveText(-PDValue::ParseReal(element->text) / 1000);
    else
      PDTrace::Printf("unexpected token in TJ list encountered: %s\n", element->text);
  }
}

void PDTextScanner::ShowText(const PDString& token) {
  // An open word is continued, so the strings of one TJ grow together until MoveText finds a wide
  // gap.
  if (!m_word) m_word.emplace();
  PDText run;
  if (const PDFontData* font = GetFont()) {
    m_baseFontName = font->GetName();
    font->Decode(PDValue::DecodeString(token, true), run, &m_text);
    MoveAlongLine(m_advance, run.TotalWidth());
  } else {
    // Without a font there are no widths, so the text is kept but m_advance does not grow.
    run.SetText(PDValue::DecodeString(token));
  }
  m_word->Append(run);
}

void PDTextScanner::MoveText(double distance) {
  constexpr double WidestGapInWord = 0.5;
  const double move = distance * m_text.fontSize * m_text.GetScale();
  // This must come before the move. Once the word is ended, the gap shifts m_position, where the
  // next word starts; otherwise it becomes part of the open word's advance and last spacing.
  if (std::fabs(distance + m_text.charSpacing) > WidestGapInWord) EndWord();
  MoveAlongLine(m_word ? m_advance : m_position, move);
  if (m_word) m_word->AddToLastSpacing(move);
}

void PDTextScanner::EndWord() {
  if (m_word) MakeWord(m_finishedWords.emplace_back());
}

// Font, size and scaling are read from m_text here, so a word has to be made before an operator
// changes them.
void PDTextScanner::MakeWord(PDTextWord& word) {
  constexpr double SpaceWithoutFont = 300;
  static_cast<PDText&>(word) = m_word ? std::move(*m_word) : PDText();
  m_word.reset();

  BSE::CMatrix start = m_text.matrix;
  start.e = m_position.x;
  start.f = m_position.y;
  word.matrix = start.Append(m_ctm);
  word.angle = GetBaselineAngle(word.matrix);
  // Advances go from text space to page lengths by the length of the transformed baseline, 5 for a
  // = 3, b = 4. The width below is summed from them and needs them scaled.
  word.ScaleAdvances(std::hypot(word.matrix.a, word.matrix.b));
  word.width = word.TotalWidth() - word.SpacingAt(-1);

  const PDFontData* font = m_text.record;
  const double size = m_text.fontSize * (font ? GetGlyphHeight(*font) : 1);
  word.size = size * std::hypot(word.matrix.c, word.matrix.d);
  word.spaceWidth = font ? size * m_text.GetScale() * font->GetWidth(' ') / 1000 : SpaceWithoutFont;
  word.fontName = m_baseFontName;
  word.isBold = font && font->IsBold();
  word.isItalic = font && font->IsItalic();

  // Both points are still in the space before m_ctm. The next word starts where this one's advance
  // ends, its last spacing included.
  m_position = {m_position.x + m_advance.x, m_position.y + m_advance.y};
  m_advance = {};
}

bool PDTextScanner::GetNextWord(PDTextWord& word) {
  ScanUntilWord();
  // One TJ can leave several finished words. They were shown before the word that is still open,
  // so they go first.
  if (m_finishedWords.empty()) {
    if (!m_word) return false;
    MakeWord(word);
  } else {
    word = std::move(m_finishedWords.front());
    m_finishedWords.pop_front();
  }
  return true;
}

// Text objects, the text position, and showing and measuring text.
#include <algorithm>
#include <cmath>
#include <numeric>

#include "font/pdf/compound_font.h"
#include "pdf/content/read/text_layout.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/content/write/text_encoder.h"
#include "pdf/object/direct_object.h"

namespace PDF {

namespace {

constexpr double GlyphUnitsPerEm = 1000;

std::span<const BSE::WChar> GetUnits(const BSE::WChar* text, int length) {
  // Null text is empty whatever the length, and a negative length means that the text ends at its
  // zero.
  return {text, !text ? 0 : length < 0 ? BSE::StrLen(text) : size_t(length)};
}

// Blanks, and ASCII outside of the symbol font, stay with their neighbours.
int ChooseCodePage(const CCompoundFont& fonts, BSE::WChar unit, int current) {
  // A current page of 0 means that none is chosen yet, and a negative one is the symbol font: a
  // blank stays in it, a letter such as "a" does not.
  if (current != 0 && (unit == ' ' || (unit < 0x80 && current > 0))) return current;
  return fonts.FindCodePage(unit);
}

}  // namespace

// The position.

void CContentGeneratorEx::BeginText() {
  PrepareObject();
  // BT sets both matrices to the identity, which m_written has to follow. After an interruption by
  // a matrix the requested position survives, and WriteTextPosition restores it in the new text
  // object.
  if (!m_isTextInterrupted) m_requested.textMatrix = m_requested.textLineMatrix = {};
  m_written.textMatrix = m_written.textLineMatrix = {};
  BeginTextObject();
}

const BSE::CMatrix& CContentGeneratorEx::GetTextLine() {
  // The text object has to begin before the line is read, because BeginText may reset it.
  if (!IsInText()) BeginText();
  return m_requested.textLineMatrix;
}

void CContentGeneratorEx::SetTextMatrix(const BSE::CMatrix& matrix) {
  if (!IsInText()) BeginText();
  m_requested.textMatrix = m_requested.textLineMatrix = matrix;
}

void CContentGeneratorEx::MoveText(double tx, double ty) {
  // Translates a copy, in the units of the text matrix: under 0 2 -2 0 a move by 3 4 shifts the
  // origin by -8 6. SetTextPosition and MoveTextPosition leave the axes out of account.
  SetTextMatrix(BSE::CMatrix(GetTextLine()).Translate(tx, ty));
}

void CContentGeneratorEx::SetTextPosition(double x, double y) {
  const BSE::CMatrix& line = GetTextLine();
  SetTextMatrix({line.a, line.b, line.c, line.d, x, y});
}

void CContentGeneratorEx::MoveTextPosition(double dx, double dy) {
  const BSE::CMatrix& line = GetTextLine();
  SetTextPosition(line.e + dx, line.f + dy);
}

void CContentGeneratorEx::Advance(double dx, double dy) {
  // Showing text moves the position in the stream as well, so both states follow. The start of the
  // line stays, and later moves count from it.
  m_written.textMatrix = m_requested.textMatrix.Translate(dx, dy);
}

// Codes.

void CContentGeneratorEx::AdvanceOver(const COperand* elements, int count) {
  const CGraphicsState& state = m_requested;
  // With an inherited font nobody knows how far the text goes; it is enough to know that it has left its place.
  if (!state.font) return Advance(state.fontSize, 0);
  // Only a font that waits to be cut down cares what is shown; the program of any other need not be read for it.
  const bool marks = state.font->GetObject()->IsLocked();
  CTextLayout layout(*state.font, {state.fontSize, state.charSpacing, state.wordSpacing, state.horizontalScaling});
  // The walk is needed even if no code is marked, since it adds up the distance that GetX and GetY
  // answer.
  layout.Walk(elements, count, [&](unsigned code, double, double) {
    if (marks) MarkCodeUsed(*state.font, code);
  });
  Advance(layout.GetX(), layout.GetY());
}

bool CContentGeneratorEx::ShowString(const CString& codes) {
  WriteGraphicsState(true);
  COperand string{TokString, uint32_t(codes.GetLength()), 0, {}};
  string.text = codes.GetView().data();
  AdvanceOver(&string, 1);
  return CContentGenerator::ShowString(codes);
}

bool CContentGeneratorEx::ShowStrings(const COperand* elements, int count) {
  WriteGraphicsState(true);
  WriteText("[");
  bool isAfterString = false;
  // Strings and numbers have to alternate, so a 0 goes between two strings and an empty string
  // before a number that follows none. The elements 5 (a) (b) 1 2 become [<>5(a)0(b)1<>2]. Other
  // kinds of operands are skipped.
  for (const COperand& element : std::span(elements, std::max(count, 0))) {
    if (element.IsString()) {
      if (std::exchange(isAfterString, true)) WriteText("0");
      WriteString(element.GetText());
    } else if (element.IsNumber()) {
      if (!std::exchange(isAfterString, false)) WriteString(CString());
      WriteNumber(element.real);
    }
  }
  WriteLine("] TJ");
  AdvanceOver(elements, count);
  return true;
}

// Characters.

// Calls run(units, index of the first) for each stretch that one font can show, with that font current.
template <class Run>
bool CContentGeneratorEx::ForEachRun(CUnits text, bool isUnicode, Run run) {
  // Empty text counts as shown; text without a font does not.
  if (text.empty() || !m_requested.font) return text.empty();
  CCompoundFont* fonts = isUnicode ? m_requested.font->GetCompoundFont() : nullptr;
  int codePage = m_requested.font->GetCodePage();
  bool isComplete = true;
  size_t start = 0;
  for (size_t i = 0; fonts && i < text.size(); ++i) {
    if (const int needed = ChooseCodePage(*fonts, text[i], codePage); needed != codePage) {
      // The stretch so far has to be shown before SetFont changes the font under it. If the first
      // character already needs another page, there is no stretch yet.
      if (i > start) isComplete &= run(text.subspan(start, i - start), start);
      if (CFont* member = fonts->GetFont(needed)) SetFont(member);
      // Taken over even if there is no font for the page, so that the following characters of that
      // page stay in one run.
      codePage = needed;
      start = i;
    }
  }
  // The call stands first, or an incomplete earlier stretch would keep the last one from being
  // shown.
  return run(text.subspan(start), start) && isComplete;
}

bool CContentGeneratorEx::ShowText(const BSE::WChar* text, const double* widths, int length, bool isUnicode) {
  return ForEachRun(GetUnits(text, length), isUnicode, [&](CUnits run, size_t first) {
    return ShowTextRun(run, widths ? widths + first : nullptr, isUnicode);
  });
}

bool CContentGeneratorEx::ShowTextRun(CUnits text, const double* widths, bool isUnicode) {
  // Has to be done for each run, as ForEachRun may just have changed the font.
  WriteGraphicsState(true);
  CTextEncoder encoder(m_requested, ForbidsMissingGlyph());
  std::vector<SEncodedCharacter> characters;
  characters.reserve(text.size());
  std::string bytes;
  double distance = 0;
  bool needsAdjustment = widths != nullptr;
  for (BSE::WChar unit : text) {
    const SEncodedCharacter& character = characters.emplace_back(encoder.Encode(unit, isUnicode));
    if (character.length > 0) MarkCodeUsed(*m_requested.font, character.code);
    bytes.append(character.bytes, character.bytes + character.length);
    distance += character.width;
    // Code 0 and characters without bytes need the numbers of a TJ array; otherwise a plain string
    // will do.
    needsAdjustment |= character.code == 0 || character.length == 0;
  }
  if (needsAdjustment)
    distance = WriteAdjustedText(characters, widths);
  else
    CContentGenerator::ShowString(std::string_view(bytes));
  m_requested.verticalWriting ? Advance(0, distance) : Advance(distance, 0);
  return !encoder.HasReplaced();
}

// Writes a "TJ" array and answers how far it moves. What rounding leaves over is made up by the next number.
double CContentGeneratorEx::WriteAdjustedText(std::span<const SEncodedCharacter> characters, const double* widths) {
  // Converts between distances and the thousandths of a TJ number. Horizontal scaling has no
  // effect on vertical writing.
  const double em = m_requested.fontSize * (m_requested.verticalWriting ? 1 : m_requested.horizontalScaling);
  double reached = 0, wanted = 0;
  std::string bytes;
  WriteText("[");
  for (size_t i = 0; i < characters.size(); ++i) {
    const SEncodedCharacter& character = characters[i];
    const bool isLeftOut = character.length == 0, isLast = i + 1 == characters.size();
    bytes.append(character.bytes, character.bytes + character.length);
    reached += isLeftOut ? 0 : character.width;
    wanted += widths ? widths[i] : character.width;
    // Neighbouring characters that are left out share one number, written after the last of them.
    // After a code 0 the difference is left to a later number, unless the text ends there.
    if (!isLast && (isLeftOut ? characters[i + 1].length == 0 : character.code == 0)) continue;
    // TJ numbers are subtracted from the position, so falling short of the wanted place gives a
    // negative one. An em of 0 would divide by zero.
    const int64_t adjustment = em == 0 ? 0 : CutToInteger(std::round((reached - wanted) / em * GlyphUnitsPerEm));
    if (adjustment == 0 && !isLeftOut) continue;
    bytes.empty() ? WriteText(" ") : WriteString(std::string_view(bytes));
    bytes.clear();
    WriteInteger(adjustment);
    // Counts what the rounded number really moves, not what was wanted, so the rest enters the
    // next difference.
    reached -= adjustment * em / GlyphUnitsPerEm;
  }
  if (!bytes.empty()) WriteString(std::string_view(bytes));
  WriteLine("] TJ");
  return reached;
}

bool CContentGeneratorEx::GetTextWidths(const BSE::WChar* text, double* widths, int length, bool isUnicode) {
  const CUnits units = GetUnits(text, length);
  // Without a font no run is made, and the widths stay 0.
  std::fill_n(widths, units.size(), 0);
  CFont* font = m_requested.font;
  const bool isComplete = ForEachRun(units, isUnicode, [&](CUnits run, size_t index) {
    CTextEncoder encoder(m_requested, ForbidsMissingGlyph());
    for (BSE::WChar unit : run) widths[index++] = encoder.Encode(unit, isUnicode).width;
    return !encoder.HasReplaced();
  });
  // ForEachRun may have switched to another member font. Measuring must not change the font of the
  // text that follows.
  if (font != m_requested.font) SetFont(font);
  return isComplete;
}

double CContentGeneratorEx::GetTextWidth(const BSE::WChar* text, int length, bool isUnicode) {
  m_widths.resize(GetUnits(text, length).size());
  GetTextWidths(text, m_widths.data(), static_cast<int>(m_widths.size()), isUnicode);
  return std::accumulate(m_widths.begin(), m_widths.end(), 0.0);
}

}  // namespace PDF

/*
 * Holds a run of text with the width and advance of each character, and works out where it lies on
 * the page. The run is filled either from string codes, which are measured while they are laid
 * out, or from plain text, which GetAdvance measures when first asked. Positions are derived from
 * the metrics and kept until the text or its metrics change. Text and metrics run in parallel, one
 * entry per character.
 */
#include "pdf/content/read/text.h"

#include <algorithm>
#include <numbers>

#include "font/encoding/unicode.h"
#include "font/pdf/font_descriptor.h"
#include "font/program/font_program.h"
#include "pdf/content/read/graphics_state.h"
#include "pdf/content/read/text_layout.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

// The glyph alone, without character or word spacing. Horizontal scaling applies only to
// horizontal writing.
double GetGlyphExtent(const CFont& font, uint32_t code, const STextSpacing& spacing, bool isVertical) {
  const double size = font.GetGlyphScale() * spacing.fontSize;
  return isVertical ? font.GetVerticalAdvance(code) * size : font.GetWidth(code) * size * spacing.horizontalScaling;
}

// Narrows the extents to the box of a font, if that is plausible and leaves something of them.
void ClampToFontBox(BSE::CRect& extents, const BSE::CRect& box, double scale) {
  constexpr double Limit = 32000;
  // A box that leaves out the origin or has an edge beyond the limit is taken as implausible and
  // ignored.
  if (!box.Contains({0, 0}) || std::max({-box.x1, -box.y1, box.x2, box.y2}) > Limit) return;
  // At size 10, extents from -2.5 to 10 and a box from -200 to 900 give -2 to 9.
  const BSE::CRect clamped = extents.Intersect({box.x1 * scale, box.y1 * scale, box.x2 * scale, box.y2 * scale});
  if (!clamped.IsEmpty()) extents = clamped;
}

}  // namespace

CText::CText(const CGraphicsState& state)
    : m_ctm(state.matrix),
      m_textMatrix(state.textMatrix),
      m_spacing{state.fontSize, state.charSpacing, state.wordSpacing, state.horizontalScaling},
      m_rise(state.textRise),
      m_leading(-state.negativeLeading),
      m_isVertical(state.verticalWriting),
      m_font(state.font) {}

// Filling.

void CText::Resize(size_t length) {
  m_positions.clear();
  m_text.resize(length);
  m_metrics.resize(length);
}

void CText::SetText(const BSE::WChar* text) {
  if (!text) return Clear();
  const CEncoding* encoding = m_font ? m_font->GetEncoding() : nullptr;
  // Without an encoding the former text stays, whereas a null text clears it.
  if (!encoding) return;
  m_isVertical = encoding->GetWMode() != 0;
  Clear();
  Resize(BSE::StrLen(text));
  std::copy_n(text, m_text.size(), m_text.begin());
}

// Appends codes to the run and moves the text matrix of the state behind them, so that the next
// string starts where this one ends.
void CText::AddCodes(CGraphicsState& state, std::string_view codes) {
  if (!state.font) return;
  const CFont& font = *state.font;
  const STextSpacing spacing{state.fontSize, state.charSpacing, state.wordSpacing, state.horizontalScaling};
  COperand string{TokString, static_cast<uint32_t>(codes.size()), 0, {}};
  string.text = codes.data();

  // The advance of a character is known when the layout has come to the next one.
  CTextLayout layout(font, spacing);
  const size_t first = m_text.size();
  double reached = 0;
  // Called at the start of each character, it closes the one before. With layout positions 0, 5
  // and 12 the advances become 5 and 7. On the first call there is nothing to close yet, and
  // characters of earlier calls must stay untouched.
  const auto endCharacter = [&] {
    const double before = std::exchange(reached, layout.GetX() + layout.GetY());
    if (m_text.size() > first) m_metrics.back().advance = reached - before;
  };
  layout.Walk(&string, 1, [&](uint32_t code, double, double) {
    endCharacter();
    BSE::WChar unit = 0;
    const bool isKnown = font.GetToUnicode() && font.GetToUnicode()->GetUnicode(code, &unit, 1) > 0;
    // Exactly one unit is stored per code, to keep text and metrics parallel. Half of a surrogate
    // pair would mean nothing alone, so the code itself stands in, as it does for unmapped codes.
    m_text.push_back(isKnown && !Unicode::IsSurrogate(unit) ? unit : static_cast<BSE::WChar>(code));
    m_metrics.push_back({GetGlyphExtent(font, code, spacing, state.verticalWriting)});
  });
  // No further character follows to close the last one.
  endCharacter();
  m_positions.clear();
  state.textMatrix.Translate(layout.GetX(), layout.GetY());
}

// Needs a font. Goes back from Unicode to character codes to find the widths.
void CText::MeasureText() {
  const IToUnicode* map = m_font->GetToUnicode();
  m_positions.clear();
  for (size_t i = 0; i < m_text.size(); ++i) {
    // Characters without a code are measured as code 0.
    const uint32_t found = map ? map->GetCode(m_text[i]) : NoCode, code = found == NoCode ? 0 : found;
    const double width = GetGlyphExtent(*m_font, code, m_spacing, m_isVertical);
    // Word spacing belongs to code 32 of simple fonts only.
    const double spacing = m_spacing.charSpacing + (code == ' ' && !m_font->IsComposite() ? m_spacing.wordSpacing : 0);
    // The width is already scaled, the spacing not yet: width 5, spacing 1 and scaling 0.5 give an
    // advance of 5.5.
    m_metrics[i] = {width, width + spacing * (m_isVertical ? 1 : m_spacing.horizontalScaling)};
  }
}

std::u16string_view CText::GetLowerText() {
  // Folds the stored text itself, so later readers get the folded letters too.
  std::ranges::transform(m_text, m_text.begin(), BSE::FoldCase);
  return GetText();
}

BSE::CWString CText::GetBaseFontName() const {
  return m_font ? RemoveSubsetTag(m_font->GetUnicodeName()) : BSE::CWString();
}

// Measuring.

BSE::CMatrix CText::GetDeviceMatrix() const { return BSE::CMatrix(m_ctm).Concat(m_textMatrix).Translate(0, m_rise); }

// Folds font size and horizontal scaling into the device matrix, so that one unit stands for the
// full font size.
BSE::CMatrix CText::GetTextMatrix() const {
  return GetDeviceMatrix().Scale(m_spacing.fontSize * m_spacing.horizontalScaling, m_spacing.fontSize);
}

// Transforms a distance, not a point: the translation, and with it the rise, is left out. Under a
// plain scale of 2, a font size of 12 measures 24.
double CText::GetDeviceLength(double x, double y) const {
  const BSE::CMatrix m = GetDeviceMatrix();
  return std::hypot(m.a * x + m.c * y, m.b * x + m.d * y);
}

double CText::GetFontSize() const { return GetDeviceLength(0, m_spacing.fontSize); }

double CText::GetAverageCharWidth() const {
  return m_font ? GetDeviceLength(m_font->GetAverageWidth() * m_spacing.fontSize / 1000, 0) : 0;
}

// Gives one point more than there are characters, beginning with the origin of the run. It takes
// the metrics as they stand and doesn't measure.
const std::vector<BSE::CPoint>& CText::GetPositions() {
  if (!m_positions.empty()) return m_positions;
  const BSE::CMatrix matrix = GetDeviceMatrix();
  double along = 0;
  m_positions.push_back(matrix.Transform(0, 0));
  for (const SMetrics& metrics : m_metrics) {
    // Spacing behind the last character doesn't count. Two characters of width 5 and advance 6 end
    // at 0, 6 and 11.
    along += &metrics == &m_metrics.back() ? metrics.width : metrics.advance;
    m_positions.push_back(m_isVertical ? matrix.Transform(0, along) : matrix.Transform(along, 0));
  }
  return m_positions;
}

BSE::CPoint CText::GetAdvance() {
  const auto isUnmeasured = [](const SMetrics& metrics) { return metrics.width == 0 && metrics.advance == 0; };
  // Metrics that are all zero mean that the text hasn't been measured. This has to come before
  // GetPositions, which would otherwise build its points from the zeros.
  if (m_font && std::ranges::all_of(m_metrics, isUnmeasured)) MeasureText();
  const BSE::CPoint start = GetPositions().front(), end = GetPositions().back();
  return {end.x - start.x, end.y - start.y};
}

double CText::GetRunWidth() {
  const auto [x, y] = GetAdvance();
  // The sign follows the device axis of the writing direction: a horizontal run with an advance of
  // (-3, 4) has the width -5.
  return (m_isVertical ? y : x) < 0 ? -std::hypot(x, y) : std::hypot(x, y);
}

double CText::GetAngle() {
  const auto [x, y] = GetAdvance();
  // A level run to the left always gives +pi; atan2 would give -pi for a negative zero. An empty
  // run gives 0.
  return y != 0 ? std::atan2(y, x) : x < 0 ? std::numbers::pi : 0;
}

// How far glyphs reach from their origin, in text space. Only the direction across the writing counts.
BSE::CRect CText::GetExtents() const {
  const double size = m_spacing.fontSize;
  // An estimate from the font size alone, for fonts without a usable box; vertical writing always
  // keeps it.
  BSE::CRect extents(-0.4 * size, -0.25 * size, 0.4 * size, size);
  if (m_font && m_font->GetFontType() == CFont::Type3) {
    BSE::CRect box;
    if (!m_font->GetFontBBox(box)) box = GetRect(m_font->Get("FontBBox"));
    // Type 3 glyphs have a coordinate system of their own, so the font matrix takes the place of
    // the usual thousandths.
    const double x = m_font->GetFontMatrix().a * size, y = m_font->GetFontMatrix().d * size;
    return {box.x1 * x, box.y1 * y, box.x2 * x, box.y2 * y};
  }
  if (!m_font || m_isVertical) return extents;
  // The boxes of the font program and of the descriptor narrow the extents one after the other, so
  // the tighter edge wins.
  if (double box[4]; m_font->GetFontProgram() && m_font->GetFontProgram()->GetFontBBox(box))
    ClampToFontBox(extents, {box[0], box[1], box[2], box[3]}, size / 1000);
  if (const CFontDescriptor* descriptor = m_font->GetFontDescriptor())
    ClampToFontBox(extents, descriptor->GetFontBBox(), size / 1000);
  return extents;
}

// A negative count means up to the end, and a range beyond the text is cut to it. With widths of 5
// and advances of 6, the second character alone reaches from 6 to 11.
BSE::CRect CText::GetBBox(int first, int count) const {
  const size_t begin = std::min<size_t>(std::max(first, 0), m_metrics.size());
  const size_t end = count < 0 ? m_metrics.size() : std::min(begin + count, m_metrics.size());
  double from = 0;
  for (size_t i = 0; i < begin; ++i) from += m_metrics[i].advance;
  double to = from;
  for (size_t i = begin; i < end; ++i) to += i + 1 < end ? m_metrics[i].advance : m_metrics[i].width;
  const BSE::CRect across = GetExtents();
  // The box is built upright in text space and transformed last, so rotation and rise are taken
  // in.
  BSE::CRect box =
      m_isVertical ? BSE::CRect(across.x1, from, across.x2, to) : BSE::CRect(from, across.y1, to, across.y2);
  GetDeviceMatrix().TransformRect(box);
  return box;
}

}  // namespace PDF

/*
 * Measures text, breaks it into lines, finds a font size where none is given and writes the result
 * as page content. DrawText needs a current font; it lays the text out, directly or through the
 * fitting methods, and DrawLines then places what the layout left in the members. Layouts work
 * from widths taken at size 1, so that several sizes can be tried without measuring again. Showing
 * and measuring both switch between the chosen fonts run by run, and both spend from the work
 * limit.
 */
#include "interactive/appearance/ap_generator.h"

#include <algorithm>
#include <numeric>

#include "bse/work_limit.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_builder.h"
#include "pdf/color/color_space.h"

namespace PDF {

namespace {

// In ems.
constexpr double LineDistance = 1.15, FirstAscent = 0.75;
constexpr double FirstFontSize = 12, SmallestFontSize = 4;

// It grows with the font size.
struct SMargin {
  double At(double size) const { return ems * size + points; }
  double ems, points;
};

constexpr SMargin SideMargin{0.025, 1.7};
// Of a single line, and of several.
constexpr SMargin TopMargins[] = {{0.32, 0.0005}, {0.4, 2}}, BottomMargins[] = {{-0.05, 0.0005}, {0.8, 6}};

// The size at which something that is `ems` long fills the length together with its margins.
double GetFittingSize(double length, double ems, const SMargin& first, const SMargin& second) {
  // Solves size * (ems + margin ems) + margin points = length. A width of 100 and a text of 5 ems
  // give (100 - 3.4) / 5.05 = 19.1. A very short length gives a result below 0, so the caller
  // needs a lower bound of its own.
  return (length - first.points - second.points) / (ems + first.ems + second.ems);
}

CColorSpace* Conform(CDocument* document, CColorSpace* space) {
  // Null and spaces of other families pass unchanged. The comparison relies on the device families
  // standing first in the enumeration.
  const bool isDevice = space && space->GetFamily() <= DOC::DeviceCMYK;
  return isDevice ? GetWritingColorSpace(document, space->GetFamily()) : space;
}

// From there to the end of its paragraph, at size 1.
double MeasureParagraph(CTextView text, std::span<const double> ems, size_t start) {
  double width = 0;
  for (size_t i = start; i < text.size() && text[i] != '\r' && text[i] != '\n'; ++i) width += ems[i];
  return width;
}

std::vector<BSE::WChar> GetPlainUnits(CTextView text) {
  std::vector<BSE::WChar> units(text.size());
  std::ranges::transform(text, units.begin(), GetPlainUnit);
  return units;
}

}  // namespace

CAPGenerator::CAPGenerator(const CFormBuilder& form, bool skipCreatorFonts)
    : CContentGeneratorEx(form.GetGeneratorDocument(), form.GetResources(), form.GetContent()),
      m_formDocument(form.GetDocument()),
      m_use(form.GetUse()),
      m_skipsCreatorFonts(skipCreatorFonts) {
  precision = AppearancePrecision;
}

void CAPGenerator::SetStrokeColorSpace(CColorSpace* space) {
  CContentGeneratorEx::SetStrokeColorSpace(Conform(&m_formDocument, space));
}

void CAPGenerator::SetFillColorSpace(CColorSpace* space) {
  CContentGeneratorEx::SetFillColorSpace(Conform(&m_formDocument, space));
}

void CAPGenerator::SetDeviceStroke(const DOC::CColor& color) {
  SetStroke(*this, GetWritingColorSpace(&m_formDocument, GetDeviceFamily(color)), color);
}

void CAPGenerator::SetDeviceFill(const DOC::CColor& color) {
  SetFill(*this, GetWritingColorSpace(&m_formDocument, GetDeviceFamily(color)), color);
}

// Showing and measuring.

bool CAPGenerator::TakesUnicode() const {
  const CFont* font = GetState().font;
  return !font || font->IsComposite() || !font->IsSymbolic();
}

// Each piece of the text that is in one font, while that is the current one.
template <class Run>
void CAPGenerator::ForEachRun(CTextView text, Run run) {
  if (m_fonts.size() < 2) return run(text);
  const auto has = [](const CFont* font, BSE::WChar unit) { return font->GetToUnicode()->GetCode(unit) != NoCode; };
  const auto choose = [&](BSE::WChar unit) {
    // The fonts are asked in their order, so the first is preferred. It also gets what none of
    // them has.
    const auto found = std::ranges::find_if(m_fonts, [&](const CFont* font) { return has(font, unit); });
    return found == m_fonts.end() ? m_fonts[0] : *found;
  };
  for (size_t start = 0, end = 0; start < text.size(); start = end) {
    CFont* font = choose(text[start]);
    while (end < text.size() && choose(text[end]) == font) ++end;
    SetFont(font);
    run(text.subspan(start, end - start));
  }
  SetFont(m_fonts[0]);
}

bool CAPGenerator::Show(CTextView text) {
  constexpr int64_t WorkForEach = 100;
  bool isComplete = BSE::CWorkLimit::Spend(text.size() * WorkForEach);
  std::vector<BSE::WChar> units = GetPlainUnits(isComplete ? text : CTextView());
  // Invisible units are dropped here, whereas Measure keeps them with width 0, because its callers
  // expect one width for each unit of their text.
  std::erase(units, 0);
  ForEachRun(units, [&](CTextView run) {
    isComplete &= ShowText(run.data(), nullptr, static_cast<int>(run.size()), TakesUnicode());
  });
  return isComplete;
}

void CAPGenerator::Measure(CTextView text, double* widths) {
  constexpr int64_t WorkForEach = 100;
  // The widths are left untouched when the limit is used up, so callers pass them in zeroed.
  if (!BSE::CWorkLimit::Spend(text.size() * WorkForEach)) return;
  ForEachRun(GetPlainUnits(text), [&](CTextView run) {
    GetTextWidths(run.data(), widths, static_cast<int>(run.size()), TakesUnicode());
    for (BSE::WChar unit : run) *widths++ *= unit != 0;
  });
}

bool CAPGenerator::IsVisible(double x, double y) const {
  const double reach = 2 * std::fabs(GetFontSize());
  return !m_visibleArea || (x - reach <= m_visibleArea->x2 && y + reach >= m_visibleArea->y1);
}

CTextView CAPGenerator::GetVisiblePart(CTextView line, double x, double y) {
  constexpr size_t Piece = 256;
  size_t length = 0;
  // A line of 600 units is checked at 0 and at 256; if the second piece begins outside, 256 units
  // are returned. The rest after the last full piece goes along unchecked, so a line of up to 256
  // units is never measured here.
  for (; length + Piece < line.size(); length += Piece) {
    if (!IsVisible(x, y)) return line.first(length);
    double widths[Piece] = {};
    Measure(line.subspan(length, Piece), widths);
    x = std::accumulate(widths, widths + Piece, x);
  }
  return line;
}

// The widths at size 1, which serve for every size.
std::vector<double> CAPGenerator::MeasureEms(CTextView text) {
  std::vector<double> ems(text.size());
  const double size = std::exchange(GetState().fontSize, 1);
  Measure(text, ems.data());
  SetFontSize(size);
  return ems;
}

// Layout.

void CAPGenerator::Layout(const BSE::CRect& rect, const CTextString& text, bool multiLine, bool compress) {
  LayOutMeasured(rect, GetUnits(text), MeasureEms(GetUnits(text)), multiLine, compress);
}

void CAPGenerator::LayOutMeasured(const BSE::CRect& rect, CTextView text, std::span<const double> ems, bool multiLine,
                                  bool compress) {
  const double size = GetFontSize();
  m_widestLine = m_boxWidth = 0;
  m_leading = LineDistance * size;
  m_lines.clear();
  if (text.empty()) return;
  const double height = rect.GetHeight() - TopMargins[multiLine].At(size);
  const double usual = multiLine ? rect.GetWidth() - 2 * SideMargin.At(size) : INFINITY;
  const double widest = multiLine && m_sideRoom ? rect.GetWidth() + 2 * *m_sideRoom : usual;
  BreakLines(text, ems, usual, widest);
  // Even set as close as the font size the lines are too high, so all of them may now use the side
  // room. If that saves no line, the first breaking is kept.
  if (widest > usual && height < m_lines.size() * size) {
    std::vector<SLine> lines = std::exchange(m_lines, {});
    BreakLines(text, ems, widest, widest);
    if (m_lines.size() == lines.size()) m_lines = std::move(lines);
  }
  const double gaps = m_lines.size() - 1.0;
  // The leading shrinks until the lines fit, but not below the font size: 5 lines of size 10 in a
  // height of 52 need 4 * 11.5 + 10 = 56, so it becomes (52 - 10) / 4 = 10.5.
  if (compress && gaps > 0 && height < gaps * m_leading + size) m_leading = std::max(size, (height - size) / gaps);
  for (const SLine& line : m_lines) m_widestLine = std::max(m_widestLine, line.width);
  m_boxWidth = m_widestLine + 2 * GetSideMargin(rect);
  UpdateHeights(multiLine);
}

// A full line ends at its last space; without one, within the word.
void CAPGenerator::BreakLines(CTextView text, std::span<const double> ems, double usual, double widest) {
  const double size = GetFontSize();
  double available = usual;
  const auto isAt = [text](size_t i, BSE::WChar unit) { return i < text.size() && text[i] == unit; };
  for (size_t start = 0; start < text.size();) {
    // The limit is chosen anew for each paragraph: one that fits whole into the wider measure gets
    // it, a longer one is broken at the usual width.
    if (start == 0 || text[start - 1] == '\r' || text[start - 1] == '\n')
      available = MeasureParagraph(text, ems, start) * size <= widest ? widest : usual;
    SLine line{start, 0, 0}, toLastSpace = line;
    size_t i = start;
    bool isFull = false;
    for (; i < text.size() && text[i] != '\r' && text[i] != '\n' && !isFull; ++i) {
      // Noted before the space is added, so the space is not part of the line. With "aa bb", units
      // 1 wide and room for 4, the fifth unit is too much; the line falls back to "aa" and the
      // next starts with "bb".
      if (text[i] == ' ') toLastSpace = line;
      const double width = line.width + ems[i] * size;
      isFull = width > available;
      // The first unit is taken even if it is too wide; otherwise the line would stay empty and
      // `start` would never move.
      if (!isFull || i == start) line = {start, line.length + 1, width};
    }
    if (isFull && toLastSpace.length > 0) {
      line = toLastSpace;
      i = start + line.length + 1;
    } else if (isFull) {
      i = start + line.length;
    }
    m_lines.push_back(line);
    // After a full line one more space is swallowed; otherwise the line end is, with "\r\n" as
    // one. At the end of the text this goes past it, which ends the loop.
    start = isFull ? i + isAt(i, ' ') : i + 1 + (isAt(i, '\r') && isAt(i + 1, '\n'));
  }
}

void CAPGenerator::UpdateHeights(bool multiLine) {
  m_textHeight = m_lines.size() * m_leading;
  m_boxHeight = TopMargins[multiLine].At(GetFontSize()) + m_textHeight + BottomMargins[multiLine].At(GetFontSize());
  SetLeading(m_leading);
}

void CAPGenerator::RescaleLayout(bool multiLine, double fontSize) {
  // The widths come first because GetFontSize must still give the old size, which must not be 0.
  // The lines are not broken anew.
  for (SLine& line : m_lines) line.width *= fontSize / GetFontSize();
  SetFontSize(fontSize);
  m_leading = LineDistance * fontSize;
  UpdateHeights(multiLine);
}

// The box grows in proportion to the size, so the size at which it fills the rectangle can be computed.
void CAPGenerator::FitSingleLine(const BSE::CRect& rect, const CTextString& text) {
  SetFontSize(FirstFontSize);
  Layout(rect, text, false, false);
  const double byWidth = GetFittingSize(rect.GetWidth(), m_widestLine / FirstFontSize, SideMargin, SideMargin);
  const double byHeight =
      GetFittingSize(rect.GetHeight(), m_textHeight / FirstFontSize, TopMargins[false], BottomMargins[false]);
  // In 100 by 20, a line of 5 ems could have size 19.1 by its width and 19.999 / 1.42 = 14.1 by
  // its height, so it gets 14.1.
  RescaleLayout(false, std::max(SmallestFontSize, std::min(byWidth, byHeight)));
}

// Wrapped text never grows; one that is too large is tried in ever finer steps.
void CAPGenerator::FitMultiLine(const BSE::CRect& rect, CTextView text) {
  constexpr int Steps = 9;
  const auto fits = [&] { return m_boxWidth <= rect.GetWidth() && m_boxHeight <= rect.GetHeight(); };
  const std::vector<double> ems = MeasureEms(text);
  SetFontSize(FirstFontSize);
  LayOutMeasured(rect, text, ems, true, false);
  if (fits()) return;
  for (int step = 1; step <= Steps && GetFontSize() != SmallestFontSize; ++step) {
    // Each step changes the size by half the share of the one before: 12 becomes 6, then 7.5 if 6
    // fits, then 6.5625 if 7.5 does not. Here fits() still judges the previous layout. The loop
    // may compare sizes exactly because max returns the constant itself.
    SetFontSize(std::max(SmallestFontSize, GetFontSize() * (1 + std::ldexp(fits() ? 1 : -1, -step))));
    LayOutMeasured(rect, text, ems, true, true);
  }
}

// Drawing.

bool CAPGenerator::DrawText(const BSE::CRect& rect, const CTextString& text, bool multiLine, int alignment) {
  if (!GetState().font) return false;
  if (GetFontSize() != 0)
    Layout(rect, text, multiLine, true);
  else if (multiLine)
    FitMultiLine(rect, GetUnits(text));
  else
    FitSingleLine(rect, text);
  return DrawLines(rect, text, multiLine, alignment);
}

double CAPGenerator::GetFirstBaseline(const BSE::CRect& rect, bool multiLine) const {
  const double size = GetFontSize(), height = rect.GetHeight();
  const double ascent = FirstAscent * size, margin = TopMargins[multiLine].At(size);
  // A single line that fits is centred by halving the height left over. The cases below serve
  // wrapped text and lower rectangles: first the usual margin, then equal space above and below
  // the ascent.
  if (!multiLine && height >= m_boxHeight) return rect.y2 - ascent - margin - (height - m_boxHeight) / 2;
  if (height > 2 * margin + ascent) return rect.y2 - ascent - margin;
  if (height > ascent) return rect.y2 - ascent - (height - ascent) / 2;
  return rect.y1 + 0.2898 * size + 0.25;
}

double CAPGenerator::GetSideMargin(const BSE::CRect& rect) const {
  const double usual = SideMargin.At(GetFontSize());  // below 0 in a mirrored font
  // In a rectangle 100 wide, a widest line of 104 with side room 5 gives (100 - 104) / 2 = -2, so
  // the text starts 2 to the left of it.
  return m_sideRoom ? std::min(std::max((rect.GetWidth() - m_widestLine) / 2, -*m_sideRoom), usual) : usual;
}

// Of a single line that is too long the beginning is shown.
double CAPGenerator::GetLineStart(const BSE::CRect& rect, double width, bool multiLine, int alignment) const {
  const double margin = GetSideMargin(rect), left = rect.x1 + margin;
  if (alignment != Centre && alignment != Right) return alignment == Left ? left : 0;
  const double x = alignment == Centre ? rect.x1 + (rect.GetWidth() - width) / 2 : rect.x2 - width - margin;
  return multiLine ? x : std::max(left, x);
}

bool CAPGenerator::DrawLines(const BSE::CRect& rect, const CTextString& text, bool multiLine, int alignment) {
  const CTextView all = GetUnits(text);
  bool isComplete = true;
  BeginText();
  double y = GetFirstBaseline(rect, multiLine);
  for (const SLine& line : m_lines) {
    // Lines are positions in the text, so `text` must be the one laid out last. They run
    // downwards: after the first that is out of sight the rest need no look.
    if (line.start + line.length > all.size() || !IsVisible(rect.x1, y)) break;
    CTextView units = all.subspan(line.start, line.length);
    while (!units.empty() && units.back() <= ' ') units = units.first(units.size() - 1);
    if (!units.empty()) {
      const double x = GetLineStart(rect, line.width, multiLine, alignment);
      SetTextPosition(x, y);
      isComplete &= Show(GetVisiblePart(units, x, y));
    }
    y -= m_leading;
  }
  EndText();
  return isComplete;
}

void CAPGenerator::DrawSymbol(const BSE::CRect& rect, BSE::WChar character) {
  constexpr double Width = 0.83, Height = 0.65;  // of a check mark, in ems
  if (!SelectFont(ZapfDingbats)) return;
  // In 20 by 20 the width allows 0.8 * 20 / 0.83 = 19.3 and the height 18, so the size becomes 18.
  if (GetFontSize() == 0) SetFontSize(std::min(0.8 * rect.GetWidth() / Width, 0.9 * rect.GetHeight()));
  BeginText();
  SetTextPosition(rect.x1 + (rect.GetWidth() - Width * GetFontSize()) / 2,
                  rect.y1 + (rect.GetHeight() - Height * GetFontSize()) / 2);
  // Values up to 255 go as codes of the font, larger ones as Unicode.
  ShowText(&character, nullptr, 1, character > UINT8_MAX);
  EndText();
}

}  // namespace PDF

/*
 * Writes the content of form fields through a generator that the caller owns, in coordinates that
 * start at the lower left corner of the box. Text goes through the default appearance, which sets
 * font, size and colours, so whatever is to differ from it is set afterwards. Values and lists are
 * enclosed in marked content, while captions and button marks are not.
 */
#include "interactive/appearance/field_painter.h"

#include <algorithm>

#include "bse/work_limit.h"
#include "interactive/appearance/da_parser.h"
#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"
#include "pdf/content/write/graphics_path.h"

namespace PDF {

namespace {

constexpr char FieldTextTag[] = "Tx";  // marks what a viewer replaces when the value changes
constexpr double LightGray = 0.75293, MiddleGray = 0.501953;
// At size 12 a row is 13.872 high, and its baseline lies 11.388 below its top.
constexpr double RowHeight = 1.156, RowAscent = 0.949;  // in ems
constexpr double UsualListFontSize = 12;

}  // namespace

CFieldPainter::CFieldPainter(CAPGenerator& generator, const BSE::CRect& box, const CString& defaultAppearance)
    : m_generator(generator), m_box(box), m_defaultAppearance(defaultAppearance) {
  ClipToRectangle(m_generator, m_box);
}

void CFieldPainter::DrawBackground(const DOC::CColor& background, const DOC::CColor& border) {
  if (!background.IsSet() && !border.IsSet()) return;
  if (background.IsSet()) m_generator.SetDeviceFill(background);
  if (border.IsSet()) m_generator.SetDeviceStroke(border);
  AddRectangle(m_generator, m_box);
  m_generator.PaintPath(background.IsSet(), border.IsSet());
}

// Text.

bool CFieldPainter::DrawValue(const CTextString& text, const STextLayout& layout) {
  m_generator.BeginMarkedContent(FieldTextTag);
  if (!m_generator.SetDefaultAppearance(m_defaultAppearance, GetUnits(text))) return false;
  // Has to follow the default appearance, which sets a fill colour of its own.
  if (layout.color.IsSet()) m_generator.SetDeviceFill(layout.color);
  if (layout.combCells > 0)
    DrawCombText(GetUnits(text), layout);
  else
    m_hasMissingCharacters |= !m_generator.DrawText(m_box, text, layout.multiLine, layout.alignment);
  m_generator.EndMarkedContent();
  return true;
}

void CFieldPainter::DrawCombText(CTextView all, const STextLayout& layout) {
  std::vector<BSE::WChar> text(all.begin(), all.end());
  // Units that come to nothing would otherwise take up a cell each.
  std::erase_if(text, [](BSE::WChar unit) { return GetPlainUnit(unit) == 0; });
  constexpr int64_t WorkForCell = 1000;
  const double cell = m_box.GetWidth() / layout.combCells;
  int64_t first = 0;
  // The free cells go in front: with 10 cells and 4 characters, an alignment of 1 starts at cell 3
  // and one of 2 at cell 6. A text longer than the comb has no free cells and starts at 0.
  if (layout.alignment == CAPGenerator::Centre || layout.alignment == CAPGenerator::Right)
    first = std::max<int64_t>(layout.combCells - std::ssize(text), 0) * layout.alignment / 2;
  // Size 0 asks for a fitting one. Cells 10 wide in a box 20 high give the smaller of 7 and 16.15,
  // so 7; the result is never below 4.
  if (m_generator.GetFontSize() == 0)
    m_generator.SetFontSize(std::max(std::min(0.7 * cell, 0.85 * (m_box.GetHeight() - 1)), 4.0));
  // Centres the characters vertically, taking 0.75 of the size as their height: 20 high at size 12
  // gives 5.5.
  const double y = (m_box.GetHeight() - 0.75 * m_generator.GetFontSize()) / 2;
  std::vector<double> widths(text.size());
  m_generator.Measure(text, widths.data());
  m_generator.BeginText();
  // Ends at the first character out of sight or when the work limit is used up, so a huge text
  // costs little. The limit is asked last and is charged only for visible characters.
  for (size_t i = 0;
       i < text.size() && m_generator.IsVisible((first + i) * cell, y) && BSE::CWorkLimit::Spend(WorkForCell); ++i) {
    // The middle of the cell less half the character's width: cell 3 of width 10 and a character 6
    // wide give 35 - 3 = 32.
    m_generator.SetTextPosition((first + i + 0.5) * cell - widths[i] / 2, y);
    m_generator.Show(CTextView(&text[i], 1));
  }
  m_generator.EndText();
}

bool CFieldPainter::DrawCaption(const CTextString& text) {
  if (!m_generator.SetDefaultAppearance(m_defaultAppearance, GetUnits(text))) return false;
  m_hasMissingCharacters |= !m_generator.DrawText(m_box, text, false, CAPGenerator::Centre);
  return true;
}

// Check boxes and radio buttons.

void CFieldPainter::DrawCheckBoxFrame(bool isDown) {
  m_generator.SetDeviceFill({isDown ? LightGray : 1});
  AddRectangle(m_generator, m_box);
  m_generator.Fill();
  // Half the width of a line of 1, so that the outline lies wholly within the box.
  AddRectangle(m_generator, Inset(m_box, 0.5, 0.5));
  m_generator.Stroke();
}

bool CFieldPainter::DrawCheckMark(BSE::WChar character) {
  ClipToRectangle(m_generator, Inset(m_box, 1, 1));
  // The default appearance gives size and colours but also selects its own font, so the symbol
  // font must be selected after it.
  if (!m_generator.SetDefaultAppearance(m_defaultAppearance) || !m_generator.SelectFont(ZapfDingbats)) return false;
  m_generator.DrawSymbol(m_box, character);
  return true;
}

// A face with an outline, and within that a dark and a light half of a circle.
void CFieldPainter::DrawRadioRing(bool isDown) {
  constexpr double Diagonal = 0.7071;
  const double x = m_box.GetWidth() / 2, y = m_box.GetHeight() / 2, radius = std::min(x, y);
  m_generator.SetDeviceFill(isDown ? DOC::CColor{0.749023, 0.250977, 0.250977} : DOC::CColor{1});
  m_generator.Save();
  m_generator.ConcatMatrix({1, 0, 0, 1, x, y});
  m_generator.Circle(0, 0, radius);
  m_generator.Fill();
  m_generator.Circle(0, 0, radius - 0.5);
  m_generator.ClosePath();
  m_generator.Stroke();
  m_generator.Restore();

  // When the button is down, the first half circle is drawn in the stroke colour that is already
  // set.
  if (!isDown) m_generator.SetDeviceStroke({MiddleGray});
  m_generator.Save();
  // Moves the origin to the centre and turns by 45 degrees, so the upper half circle comes to lie
  // at the upper left and the lower one at the lower right.
  m_generator.ConcatMatrix({Diagonal, Diagonal, -Diagonal, Diagonal, x, y});
  DrawHalfCircle(radius - 1.5);
  m_generator.SetDeviceStroke({isDown ? 1 : LightGray});
  DrawHalfCircle(1.5 - radius);
  m_generator.Restore();
}

// The upper half; for a negative radius the lower one.
void CFieldPainter::DrawHalfCircle(double r) {
  // The control distance takes the sign of the radius, which flips the whole curve: for -5 it runs
  // from (-5, 0) through (0, -5) to (5, 0).
  const double k = r * CircleControlDistance;
  m_generator.MoveTo(r, 0);
  m_generator.CurveTo(r, k, k, r, 0, r);
  m_generator.CurveTo(-k, r, -r, k, -r, 0);
  m_generator.Stroke();
}

void CFieldPainter::DrawRadioDot() {
  const double x = m_box.GetWidth() / 2, y = m_box.GetHeight() / 2;
  m_generator.SetDeviceFill({0});
  // The moved origin is not restored here, so anything drawn later in the same graphics state is
  // shifted too.
  m_generator.ConcatMatrix({1, 0, 0, 1, x, y});
  m_generator.Circle(0, 0, std::min(x, y) / 2 - 1);
  m_generator.Fill();
}

// Lists.

double CFieldPainter::GetListFontSize() const {
  // Reads the appearance by itself, so that rows can be counted before any font is selected. The
  // result is above 0, and CountVisibleRows can divide by it.
  CDAParser parser(&m_generator.GetFormDocument(), m_defaultAppearance);
  parser.Read();
  return parser.GetState().fontSize > 0 ? parser.GetState().fontSize : UsualListFontSize;
}

int CFieldPainter::CountVisibleRows(int rows) const {
  // With a height of 60 and size 12, 59 / 13.872 gives 4 whole rows: of 10 rows 5 are visible, of
  // 4 all 4. The comparison is made in floating point, so a quotient too large for an int is never
  // converted.
  const double whole = std::trunc((m_box.GetHeight() - 1) / (GetListFontSize() * RowHeight));
  return whole < rows ? static_cast<int>(std::max(whole + 1, 0.0)) : rows;
}

bool CFieldPainter::DrawList(std::span<const SListRow> rows) {
  const double size = GetListFontSize(), height = size * RowHeight, top = m_box.GetHeight() - 1;
  m_generator.BeginMarkedContent(FieldTextTag);
  // All selected rows go into one path with a single fill, before the text, which would otherwise
  // be covered.
  m_generator.SetDeviceFill({153 / 255.0, 193 / 255.0, 218 / 255.0});
  for (size_t i = 0; i < rows.size(); ++i)
    if (rows[i].isSelected) m_generator.Rectangle(1, top - (i + 1) * height, m_box.GetWidth() - 2, height);
  m_generator.Fill();

  std::vector<BSE::WChar> allText;  // the font must have all of it
  for (const SListRow& row : rows) std::ranges::copy(GetUnits(row.text), std::back_inserter(allText));
  if (!m_generator.SetDefaultAppearance(m_defaultAppearance, allText)) return false;
  // Replaces the size from the default appearance, which may be 0, by the one that the row height
  // was computed from.
  m_generator.SetFontSize(size);
  m_generator.BeginText();
  for (size_t i = 0; i < rows.size(); ++i) {
    // In a box 60 high at size 12 the first baseline is at 59 - 11.388 = 47.612, the next 13.872
    // lower.
    m_generator.SetTextPosition(2, top - size * RowAscent - i * height);
    m_generator.Show(GetUnits(rows[i].text));
  }
  m_generator.EndText();
  m_generator.EndMarkedContent();
  return true;
}

}  // namespace PDF

/*
 * Lays parsed rich text out in a rectangle and writes it, followed by the lines that decorate it.
 * Generate cuts the parser's runs into words, fills lines with them, writes those from the top
 * down and then draws the decorations collected on the way. Words point to the styles and text of
 * the parser's runs, and lines are spans of m_words, so neither list may change once BreakLines
 * has run. Words and decorations only pile up, which is why a generator serves for one text.
 */
#include "interactive/appearance/rich_text_generator.h"

#include <algorithm>

#include "bse/work_limit.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"
#include "interactive/appearance/rich_text_parser.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"

namespace PDF {

namespace {

constexpr double RichSideMargin = 2, RichTopMargin = 1.4;
constexpr double HalfLineGap = 0.14;  // in ems

// The family is the index into the table, so the order here has to follow that of EFamily. Courier
// stays regular even for bold or italic text.
EStandardFont ChooseStandardFont(const CRichTextStyle& style) {
  constexpr EStandardFont Families[] = {Helvetica, TimesRoman, Courier, Symbol, ZapfDingbats};
  const EStandardFont regular = Families[style.family];
  return regular == Courier ? regular : CStandardFontTable::GetStyle(regular, style.bold, style.italic);
}

DOC::CColor UnpackColor(uint32_t rgb) {
  DOC::CColor color;
  color.SetRGB(rgb);
  return color;
}

}  // namespace

double CRichTextAPGenerator::SWord::GetAscent() const {
  // Font metrics are in thousandths of an em. Half of the gap goes above the text and half below:
  // at size 10 that is 1.4 on either side.
  return (CStandardFontTable::Get(font).ascent / 1000 + HalfLineGap) * style->size;
}

double CRichTextAPGenerator::SWord::GetDescent() const {
  // Measured upwards from the baseline like the ascent, so a descent is negative and the gap is
  // subtracted to take it further down.
  return (CStandardFontTable::Get(font).descent / 1000 - HalfLineGap) * style->size;
}

bool CRichTextAPGenerator::Generate(const BSE::CRect& rect) {
  const double available = rect.GetWidth() - 2 * RichSideMargin;
  // Written as a negation so that a width that is not a number is refused too.
  if (!(available > 0)) return false;
  for (const CRichTextElement& run : m_parser->GetElements()) BuildWords(run);
  std::vector<SWordLine> lines = BreakLines(available);
  // FillSides may replace the lines, and their remaining widths then hold for the margin it
  // returns. The rectangle has to be inset by that same margin.
  const double margin = IsCutOff(lines, rect.GetHeight()) ? FillSides(lines, rect.GetWidth()) : RichSideMargin;
  WriteText(Inset(rect, margin, 0), lines);
  DrawDecorations();
  return true;
}

// Whether the last line stands below the rectangle.
bool CRichTextAPGenerator::IsCutOff(std::span<const SWordLine> lines, double height) {
  double baseline = RichTopMargin;
  // Adds up to the distance from the top edge to the last baseline, so the descent of the last
  // line is left out. Two lines with ascent 9 and descent -3 give 1.4 + 12 + 9 = 22.4.
  for (const SWordLine& line : lines) baseline += line.ascent - (&line == &lines.back() ? 0 : line.descent);
  return baseline > height;
}

// Takes the margins at the sides for the text when that saves a line, and answers what is left of them.
double CRichTextAPGenerator::FillSides(std::vector<SWordLine>& lines, double width) const {
  double margin = RichSideMargin;
  std::vector<SWordLine> wider = BreakLines(width);
  if (wider.size() >= lines.size()) return margin;
  // The fullest line decides what margin is left. A line whose first word is wider than the
  // rectangle has a negative remainder, which the clamp turns into no margin.
  for (const SWordLine& line : wider) margin = std::clamp(line.remaining / 2, 0.0, margin);
  // The remainders were counted for the full width, and WriteText needs them for the inset area.
  // With 1 left in the fullest line the margin is 0.5, and that line ends up with 0.
  for (SWordLine& line : wider) line.remaining -= 2 * margin;
  lines = std::move(wider);
  return margin;
}

// Words.

void CRichTextAPGenerator::BuildWords(const CRichTextElement& run) {
  const CTextView text(run.text.GetData(), run.text.GetLength());
  if (text.empty()) return;
  const SWord blank{&run.style, ChooseStandardFont(run.style)};
  // Measure is given neither font nor size, so both have to be set before the widths are taken.
  SelectFont(blank.font, text);
  SetFontSize(run.style.size);
  const std::vector<double> widths = MeasureWidths(text);
  // Line ends are not part of a word's text, so their units are added to get past them.
  // SegmentWord takes at least one unit from text that is not empty, which keeps this loop moving.
  for (size_t at = 0; at < text.size(); at += m_words.back().text.size() + m_words.back().breakCount) {
    // Adding a word may make the vector grow to about twice its size. Without room for that, the
    // text ends with the words made so far.
    if (!BSE::CWorkLimit::HasRoomFor(2 * m_words.size() * sizeof(SWord))) return;
    m_words.push_back(SegmentWord(blank, text.subspan(at), std::span(widths).subspan(at)));
  }
}

// Tabs and line ends have no width.
std::vector<double> CRichTextAPGenerator::MeasureWidths(CTextView text) {
  std::vector<double> widths(text.size());
  // Runs one past the last unit so that the final stretch is measured too. For "ab\tc" it measures
  // "ab" and "c", and the tab keeps the zero it was created with.
  for (size_t start = 0, end = 0; end <= text.size(); ++end) {
    if (end < text.size() && text[end] != '\t' && text[end] != '\r' && text[end] != '\n') continue;
    if (end > start) Measure(text.subspan(start, end - start), &widths[start]);
    start = end + 1;
  }
  return widths;
}

// A word also ends after a hyphen.
CRichTextAPGenerator::SWord CRichTextAPGenerator::SegmentWord(SWord word, CTextView text,
                                                              std::span<const double> widths) {
  size_t i = 0;
  const auto isAt = [&](size_t at, BSE::WChar unit) { return at < text.size() && text[at] == unit; };
  while (isAt(i, ' ')) word.leadWidth += widths[i++];
  // A tab does not end a word and stays inside it. All spaces after a word go to that word, so
  // leading ones are found only at the start of a run or after a line end.
  while (i < text.size() && text[i] != ' ' && text[i] != '\r' && text[i] != '\n') {
    word.wordWidth += widths[i];
    if (text[i++] == '-') break;
  }
  while (isAt(i, ' ')) word.trailWidth += widths[i++];
  word.text = text.first(i);
  // CR with LF counts as 2 units, either alone as 1. A line end with nothing before it makes a
  // word without text, which still gives the empty line its height.
  word.breakCount = isAt(i, '\r') ? 1 + isAt(i + 1, '\n') : isAt(i, '\n');
  return word;
}

// The first word of a line is taken however wide it is; the spaces after the last one do not count.
std::vector<CRichTextAPGenerator::SWordLine> CRichTextAPGenerator::BreakLines(double available) const {
  std::vector<SWordLine> lines;
  for (auto first = m_words.begin(); first != m_words.end();) {
    double used = first->GetInkEnd(), ascent = first->GetAscent(), descent = first->GetDescent();
    auto next = first + 1;
    for (; next != m_words.end() && next[-1].breakCount == 0 && used < available; ++next) {
      // The spaces after a word count only once another word follows. With 50 available, a word of
      // 20 with 3 of spaces and then one of 28 need 51, so the second begins a new line and 30
      // remain.
      const double wider = used + next[-1].trailWidth + next->GetInkEnd();
      if (wider > available) break;
      used = wider;
      ascent = std::max(ascent, next->GetAscent());
      descent = std::min(descent, next->GetDescent());
    }
    lines.push_back({{first, next}, ascent, descent, available - used});
    first = next;
  }
  return lines;
}

// Text.

void CRichTextAPGenerator::WriteText(const BSE::CRect& area, std::span<const SWordLine> lines) {
  const ERichTextAlignment alignment = m_parser->GetAlignment();
  // The part of the remaining width that goes to the left of the text. Justified lines start at
  // the left edge, as WriteWords spreads their remainder between the words.
  const double share = alignment == ERichTextAlignment::Right ? 1 : alignment == ERichTextAlignment::Center ? 0.5 : 0;
  double top = area.y2 - RichTopMargin;
  BeginText();
  for (const SWordLine& line : lines) {
    if (!IsVisible(area.x1, top)) break;
    WriteWords(line, area.x1 + share * line.remaining, top - line.ascent);
    top -= line.ascent - line.descent;
  }
  EndText();
}

void CRichTextAPGenerator::WriteWords(const SWordLine& line, double x, double y) {
  constexpr int64_t WorkForWord = 3000;
  // A line that ends with a line end keeps its natural width, and a single word has no gap to
  // widen, which also keeps the division below from being by zero.
  const bool isStretched = m_parser->GetAlignment() == ERichTextAlignment::Justify && line.words.size() > 1 &&
                           line.words.back().breakCount == 0;
  const double extra = isStretched ? line.remaining / (line.words.size() - 1) : 0;
  SetTextPosition(x, y);
  // Decorations do not run on from one line to the next, so whatever the previous line left open
  // is dropped here.
  m_openUnderline.clear();
  m_openLineThrough.reset();
  for (const SWord& word : line.words) {
    if (word.text.empty() || !BSE::CWorkLimit::Spend(WorkForWord)) continue;
    ShowWord(word);
    CollectDecorations(word, x, y);
    // Moves by the same amount as x, which keeps the decorations under the words they belong to.
    if (isStretched) MoveTextPosition(word.GetWidth() + extra, 0);
    x += word.GetWidth() + extra;
  }
}

void CRichTextAPGenerator::ShowWord(const SWord& word) {
  // The word only views the parser's text, so a copy is needed to take the tabs out.
  std::vector<BSE::WChar> units(word.text.begin(), word.text.end());
  std::erase(units, '\t');  // it has neither a width nor a glyph
  SelectFont(word.font, units);
  SetFontSize(word.style->size);
  SetDeviceFill(UnpackColor(word.style->color));
  if (Show(units)) return;
  const std::u16string font = XML::FromUtf8(CStandardFontTable::Get(word.font).name);
  ReportRichText(GetFormDocument().GetFile(), u"Missing glyphs in font '" + font + u"' for text",
                 std::u16string(word.text.begin(), word.text.end()));
}

// Decorations.

void CRichTextAPGenerator::CollectDecorations(const SWord& word, double x, double y) {
  using enum CRichTextStyle::EDecoration;
  const CRichTextStyle& style = *word.style;
  const double xHeight = CStandardFontTable::Get(word.font).xHeight * style.size / 1000;
  // Ends with the ink of the word, so spaces at the end of a line stay bare. Between words, the
  // next piece extends the line over them.
  SDecoration piece{style.decoration & ~LineThrough, style.color, style.size, xHeight, x, x + word.GetInkEnd(), y};
  if (!(style.decoration & Underline) || style.decoration & WordsOnly) m_openUnderline.clear();
  if (style.decoration & WordsOnly)
    m_decorations.emplace_back(piece).x1 += word.leadWidth;
  else if (style.decoration & Underline)
    CollectUnderline(piece);

  // The same extent serves again, now with a kind that DrawDecorations tells from an underline.
  piece.kind = LineThrough;
  if (style.decoration & LineThrough)
    CollectLineThrough(piece);
  else
    m_openLineThrough.reset();
}

// It runs on under the spaces, and is throughout as thick as its largest word asks for.
void CRichTextAPGenerator::CollectUnderline(const SDecoration& piece) {
  if (m_openUnderline.empty()) {
    m_openUnderline.push_back(m_decorations.size());
    m_decorations.push_back(piece);
  } else if (SDecoration last = m_decorations[m_openUnderline.back()]; last.color != piece.color) {
    // At a change of colour the old piece runs up to the new word. The new one is a copy of it,
    // taken before the vector can grow, and so keeps its kind, height and size.
    m_decorations[m_openUnderline.back()].x2 = last.x1 = piece.x1;
    last.color = piece.color;
    m_openUnderline.push_back(m_decorations.size());
    m_decorations.push_back(last);
  }
  SDecoration& last = m_decorations[m_openUnderline.back()];
  last.x2 = piece.x2;
  // The size sets both thickness and distance from the baseline, so all pieces have to share it to
  // stay level. A word of size 14 after two of size 10 raises the earlier pieces to 14 as well.
  if (piece.size > last.size)
    for (size_t index : m_openUnderline) m_decorations[index].size = piece.size;
}

void CRichTextAPGenerator::CollectLineThrough(const SDecoration& piece) {
  if (m_openLineThrough) {
    SDecoration& open = m_decorations[*m_openLineThrough];
    const bool goesOn = open.color == piece.color && open.size == piece.size && open.xHeight == piece.xHeight;
    // A line through that cannot go on, because colour, size or x-height differ, is drawn up to
    // the next word, where a new one begins.
    open.x2 = goesOn ? piece.x2 : piece.x1;
    if (goesOn) return;
  }
  m_openLineThrough = m_decorations.size();
  m_decorations.push_back(piece);
}

// Has to follow EndText, as PDF allows no paths inside a text object.
void CRichTextAPGenerator::DrawDecorations() {
  constexpr int SquareCap = 2, BevelJoin = 2;
  constexpr double Thickness = 0.035, DoubleThickness = 0.02, Drop = 0.065;  // in ems
  if (m_decorations.empty()) return;
  Save();
  SetLineCap(SquareCap);
  SetLineJoin(BevelJoin);
  for (const SDecoration& d : m_decorations) {
    const auto addLine = [&](double y) { AddPolygon(*this, {{d.x1, y}, {d.x2, y}}); };
    const bool isDouble = d.kind & CRichTextStyle::Double;
    SetDeviceStroke(UnpackColor(d.color));
    SetLineWidth((isDouble ? DoubleThickness : Thickness) * d.size);
    // At size 10 a single underline is 0.35 thick and 0.65 below the baseline. A double one has
    // lines of 0.2 at 0.65 and 1.3.
    addLine(d.kind & CRichTextStyle::LineThrough ? d.y + 0.6 * d.xHeight : d.y - Drop * d.size);
    if (isDouble) addLine(d.y - 2 * Drop * d.size);
    Stroke();
  }
  Restore();
}

}  // namespace PDF

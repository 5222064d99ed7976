/*
 * Keeps the entries of a text box on the page and turns them into a form that shows box and text.
 * Font, size and text colour count only while the text of the default appearance is empty, so the
 * setters go through the getters, which parse that text first. Generating works out the geometry
 * once, tries the rich text and falls back to the plain contents if that gives no form. New plain
 * contents discard the rich text, while new rich text rewrites the contents, which keeps the two
 * in step.
 */
#include "interactive/annotations/free_text_annotation.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "interactive/annotations/entries.h"
#include "interactive/appearance/da_parser.h"
#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"
#include "interactive/appearance/rich_text_generator.h"
#include "interactive/appearance/rich_text_parser.h"
#include "pdf/document/document.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"

namespace PDF {

void CFreeTextAnnotation::LoadEntries() {
  LoadMarkup();
  m_defaultAppearance = GetEntry("DA")->GetStringValue();
  // Text from the file takes over from the fields, and the empty font is the mark of that. Without
  // a "DA" the font stays set, and so the defaults remain in force.
  if (!m_defaultAppearance.IsEmpty()) m_font.reset();
}

// Its rich text is its own, also in a group.
bool CFreeTextAnnotation::SaveEntries() {
  // Read before SaveMarkup and written back after it, so that whatever the base class does to
  // "RC", this annotation's own text is what ends up stored.
  const CString rich = GetRichContents();
  if (!SaveMarkup()) return false;
  if (GetEntry("Q")) Write("Q", MakeInteger(GetQ()));
  BuildDA();
  Write("DA", Entry::String(m_defaultAppearance));
  if (GetRD() == std::array<double, 4>{}) Write("RD", nullptr);
  SaveRichContents(rich);
  return true;
}

void CFreeTextAnnotation::SaveRichContents(const CString& text) {
  // A stream that is already there stays as it is. Otherwise a long text may become one only from
  // PDF 1.5 on; without a document there is no file to create it in, and it is stored as a string.
  if (m_object["RC"]->IsStream()) return;
  CDocument* document = GetDocument();
  if (text.IsEmpty() || !document) return Write("RC", Entry::String(text));
  Write("RC", Entry::MakeLongText(text, *document->GetFile(), document->GetConformanceCode() >= CConformance::Pdf15));
}

// Texts.

void CFreeTextAnnotation::SetContents(const CTextString& text) {
  // GenerateAppearance prefers rich text, so an "RC" left behind would still be drawn in place of
  // the new contents. The default style goes with it, as it only serves the rich text.
  SetEntry("RC", nullptr);
  SetEntry("DS", nullptr);
  for (EAppearance kind : {Normal, Rollover, Down})
    if (GetAppearance(kind, nullptr)) RemoveAppearance(kind, nullptr);
  MarkForUpdate();
  CAnnotation::SetContents(text);
}

CTextString CFreeTextAnnotation::GetRichContents() const { return Entry::ReadText(GetEntry("RC")); }

void CFreeTextAnnotation::SetRichContents(const CTextString& text) {
  CMarkupAnnotation::SetRichContents(text);
  CRichTextParser parser;
  parser.SetText(text.GetUnicode());
  // The rich text is stored by now even if it cannot be parsed; in that case the contents are left
  // alone here. An empty text goes on regardless, so that the contents follow it.
  if (!parser.Parse(GetDocument() ? GetDocument()->GetFile() : nullptr) && !text.IsEmpty()) return;
  BSE::CWString plain;
  for (const CRichTextElement& run : parser.GetElements()) plain += run.text;
  // The base class is called on purpose: this class's own SetContents would remove the rich text
  // that was stored above.
  CAnnotation::SetContents(CTextString(plain));
}

CTextString CFreeTextAnnotation::GetStyledRichContents() const {
  constexpr std::string_view Attribute = "style=\"";
  const CTextString rich = GetRichContents(), style = GetDefaultStyle();
  if (rich.IsEmpty() || style.IsEmpty()) return rich;
  std::string text = rich.GetUtf8();
  const size_t body = text.find("<body"), end = text.find('>', body);
  if (end == text.npos) return rich;
  size_t at = text.find(Attribute, body);
  // This also holds when no attribute was found, as npos is greater than any position. For
  // "<body>" the end is 5; the insertion gives <body style="">, with the attribute starting at 6
  // and its value at 13.
  if (at > end) {
    text.insert(end, " style=\"\"");
    at = end + 1;
  }
  at += Attribute.size();
  // The default goes in front, since in CSS the later of two declarations wins and the body's own
  // style must prevail. With "color:red", an existing style="x" becomes style="color:red;x"; an
  // empty one gets no semicolon.
  text.insert(at, std::string(style.GetUtf8()) + (text[at] == '"' ? "" : ";"));
  return CTextString(text.c_str());
}

// The default appearance.

bool CFreeTextAnnotation::ParseDA() {
  if (m_defaultAppearance.IsEmpty()) return m_font.has_value();
  CDAParser parser(GetDocument(), m_defaultAppearance);
  parser.Read();
  m_font = parser.GetStandardFont();
  m_fontSize = parser.GetState().fontSize;
  m_textColor = parser.GetState().fillColor;
  // Clearing the text hands authority to the fields. If it stayed, the next getter would parse it
  // again and overwrite what a setter had changed meanwhile.
  m_defaultAppearance.Clear();
  return true;
}

bool CFreeTextAnnotation::BuildDA() {
  if (!m_font) return !m_defaultAppearance.IsEmpty();
  std::string text;
  // A colour outside the device spaces is left out of the text, which then holds just font and
  // size. Black, the single component 0, is written as "0.000000 " followed by its operator.
  if (IsDeviceColor(m_textColor))
    text = Entry::FormatComponents(m_textColor, ' ') +
           CContentGenerator::GetColorOperator(GetDeviceFamily(m_textColor), false) + ' ';
  text = text + '/' + CStandardFontTable::Get(*m_font).name + ' ' + Entry::FormatFixed(m_fontSize) + " Tf";
  m_defaultAppearance = CString(text);
  m_font.reset();
  return true;
}

EStandardFont CFreeTextAnnotation::GetFont() { return ParseDA() ? *m_font : Helvetica; }
double CFreeTextAnnotation::GetFontSize() {
  ParseDA();
  return m_fontSize;
}

const DOC::CColor& CFreeTextAnnotation::GetTextColor() {
  ParseDA();
  return m_textColor;
}

void CFreeTextAnnotation::SetFont(EStandardFont font) {
  // Besides comparing, GetFont parses any pending text, which also brings in size and colour.
  // Setting the font without that would be undone by the next parse. The setters for size and
  // colour rely on the same step.
  if (font == GetFont()) return;
  m_font = font;
  MarkModified();
}

bool CFreeTextAnnotation::SetFontByName(const BSE::WChar* name) {
  const int found = CStandardFontTable::Find(name);
  if (found < 0 && m_font) return false;
  SetFont(found < 0 ? Helvetica : EStandardFont(found));
  return true;
}

void CFreeTextAnnotation::SetFontSize(double size) {
  if (size == GetFontSize()) return;
  m_fontSize = size;
  MarkModified();
}

void CFreeTextAnnotation::SetTextColor(const DOC::CColor& color) {
  if (color == GetTextColor()) return;
  m_textColor = color;
  MarkModified();
}

// The box.

std::array<double, 4> CFreeTextAnnotation::GetRD() const { return Entry::ReadFour(GetEntry("RD")); }

void CFreeTextAnnotation::SetRD(const std::array<double, 4>& differences) {
  if (differences != GetRD()) Change("RD", MakeRealArray(differences));
}

int CFreeTextAnnotation::GetQ() const {
  // Values out of range are tolerated on reading: 7 counts as 2 and -1 as 0. SaveEntries writes
  // the clamped value back if the entry exists.
  return std::clamp<int>(GetInteger(GetEntry("Q")), CAPGenerator::Left, CAPGenerator::Right);
}

void CFreeTextAnnotation::SetQ(int alignment) { Change("Q", MakeInteger(alignment)); }

void CFreeTextAnnotation::SetRotation(int degrees) {
  if (degrees == m_rotation) return;
  BSE::Trace("D", AnnotationTrace, "Setting rotation %d", degrees);
  m_rotation = BSE::NormalizeDegrees(degrees);
  MarkForUpdate();
}

bool CFreeTextAnnotation::Resize(const BSE::CRect& rect) {
  if (rect == m_rect) return true;
  SetRect(rect);
  return !GetPage() || Redraw();
}

// The appearance.

bool CFreeTextAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) {
  if (!GetDocument()) return false;
  if (m_rect == BSE::CRect()) return RemoveAppearance(kind, state);
  BSE::CRect inner = Inset(m_rect, GetRD());
  // Differences larger than the rectangle turn its edges around; width and height must be positive
  // for what follows.
  inner.Normalize();
  const int rotation = BSE::NormalizeDegrees(GetPageRotation());
  BSE::CRect box(0, 0, inner.GetWidth(), inner.GetHeight());
  // The box is laid out as the reader sees it, so a quarter turn exchanges its sides: 80 by 30 on
  // the page becomes 30 by 80.
  if (rotation % 180 == 90) std::swap(box.x2, box.y2);
  const BSE::CMatrix turn = TurnLeft(rotation, box.GetWidth(), box.GetHeight());

  // The form reaches as far as the rectangle, or the box would be stretched over all of that.
  BSE::CRect whole(m_rect.x1 - inner.x1, m_rect.y1 - inner.y1, m_rect.x2 - inner.x1, m_rect.y2 - inner.y1);
  // The rectangle is still in page directions here, relative to the inner corner. For one of 100
  // by 50 with differences of 10 all round it is -10, -10, 90, 40. The inverse turn takes it into
  // the form's own coordinates, where the drawing happens.
  BSE::CMatrix back = turn;
  back.Invert();
  back.TransformRect(whole);

  bool isSound = false;
  const bool isRich = !GetRichContents().IsEmpty();
  CObjectPtr form = isRich ? DrawRichForm(box, whole, skipCreatorFonts, isSound) : nullptr;
  if (!form) {
    form = DrawPlainForm(box, whole, skipCreatorFonts, isSound);
    // The plain form is only a substitute if there was rich text, so the result is false even
    // though the form gets stored.
    isSound &= !isRich;
  }
  form->AddEntry("Matrix", CreateMatrixArray(turn));
  return StoreAppearance(kind, state, form) && isSound;
}

DOC::CColor CFreeTextAnnotation::GetInkColor() const {
  return IsDeviceColor(m_textColor) ? m_textColor : DOC::CColor{1};
}

// Answers the rectangle that the border runs along. Only the background has the opacity.
BSE::CRect CFreeTextAnnotation::DrawBox(CAPGenerator& generator, const BSE::CRect& box) const {
  const double width = std::max(GetBorder()->GetWidth(), 0.0);
  // A stroke is centred on its path, so half the width inwards keeps its outer edge on the box:
  // with a width of 2 the path lies 1 inside.
  const BSE::CRect outline = Inset(box, width / 2, width / 2);
  const bool isFilled = GetColorSpace(), isStroked = width > 0 && SetUpStroke(generator, GetInkColor());
  if (isFilled) generator.SetDeviceFill(GetColor());
  // PDF/A-1 allows no transparency, so there the background stays opaque.
  if (GetOpacity() != 1 && !IsPdfA1()) generator.SetFillAlpha(GetOpacity());
  AddRectangle(generator, outline);
  generator.PaintPath(isFilled, isStroked);
  generator.SetFillAlpha(1);
  return outline;
}

CObjectPtr CFreeTextAnnotation::DrawPlainForm(const BSE::CRect& box, const BSE::CRect& whole, bool skipCreatorFonts,
                                              bool& isSound) {
  const CTextString text = GetContents();
  CFormBuilder builder(*GetDocument(), GetFormUse());
  CAPGenerator generator(builder, skipCreatorFonts);
  if (IsPainting()) generator.SetVisibleArea(whole);
  generator.BeginMarkedContent("Tx");
  // GetFont has to come before m_fontSize and the ink colour are used, because it parses pending
  // text into those fields.
  generator.SelectFont(GetFont(), GetUnits(text));
  generator.SetFontSize(m_fontSize);
  DrawBox(generator, box);
  // Text is painted with the fill colour, which DrawBox may have set to the background, so it is
  // set again after the box.
  generator.SetDeviceFill(GetInkColor());
  constexpr double SideMargin = 2, TopMargin = 1;
  // Keeps the text clear of the border: with a width of 1 it starts 3 from the sides and 2 from
  // top and bottom.
  const BSE::CRect area = Inset(box, GetBorder()->GetWidth() + SideMargin, GetBorder()->GetWidth() + TopMargin);
  generator.SetSideRoom(SideMargin);
  isSound = text.IsEmpty() || generator.DrawText(area, text, true, GetQ());
  generator.EndMarkedContent();
  return builder.Finish(generator, whole);
}

CObjectPtr CFreeTextAnnotation::DrawRichForm(const BSE::CRect& box, const BSE::CRect& whole, bool skipCreatorFonts,
                                             bool& isSound) {
  const CTextString text = GetRichContents(), style = GetDefaultStyle();
  CRichTextParser parser;
  parser.SetText(text.GetUnicode());
  parser.SetDefaultStyle(style.GetUnicode());
  // Null tells GenerateAppearance to draw the plain contents instead. A mere style warning still
  // yields the form, but makes it unsound.
  if (!parser.Parse(GetDocument()->GetFile())) return nullptr;
  CFormBuilder builder(*GetDocument(), GetFormUse());
  CRichTextAPGenerator generator(builder, &parser, skipCreatorFonts);
  if (IsPainting()) generator.SetVisibleArea(whole);
  isSound = generator.Generate(DrawBox(generator, box)) && !parser.HasStyleWarning();
  return builder.Finish(generator, whole);
}

}  // namespace PDF

/*
 * Turns drawing calls into content stream operators and hands the finished content to a page or
 * form. A call refuses null input where it checks for it, writes the stroke and paints, then the
 * path, image or text, and registers what the content names in the shared resources. Strokes and
 * paints write what differs from the last-written record, so Save and Restore must move that
 * record together with the state in the content. EndPage, EndForm or, failing those, the
 * destructor takes the content, after which the generator has no stream left.
 */
#include "pdf/content/write/graphics.h"

#include "bse/error_codes.h"
#include "bse/shield.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "image/pdf/image.h"
#include "pdf/content/write/text_encoder.h"
#include "pdf/document/document.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/object/make.h"
#include "pdf/object/optional_entries.h"

namespace PDF {

namespace {

// The two tables run in parallel: DeviceRGB is found at 1 and becomes RGB. A space not in the
// table comes back unchanged.
CObjectPtr AbbreviateColorSpace(const CObjectPtr& space) {
  constexpr const char* Whole[] = {"DeviceGray", "DeviceRGB", "DeviceCMYK"};
  constexpr const char* Brief[] = {"G", "RGB", "CMYK"};
  const int found = FindName(space, Whole, -1);
  return found < 0 ? space : MakeName(Brief[found]);
}

CObjectPtr AbbreviateFilter(const CObjectPtr& name) {
  const char* brief = GetNameOfFilter(FindFilter(name->GetName()), true);
  return brief ? MakeName(brief) : name;
}

// The order of an array is kept, because decoding parameters are matched to filters by position.
CObjectPtr AbbreviateFilters(const CObjectPtr& filter) {
  if (!filter->IsArray()) return AbbreviateFilter(filter);
  CObjectPtr filters = MakeArray();
  for (int i = 0; i < filter->GetSize(); ++i) filters->Add(AbbreviateFilter(filter[i]));
  return filters;
}

// Runs before the base is built, so that the builder and the form share one dictionary and names
// added while drawing are the form's at once.
CObjectPtr GetOrCreateFormResources(CForm form) {
  if (!form.GetResources()) form.SetResources(MakeDictionary());
  return form.GetResources();
}

// Code 0 stands for what the font lacks.
std::string EncodeUnits(CFont& font, std::u16string_view text) {
  std::string codes;
  for (BSE::WChar unit : text) {
    const uint32_t found = font.GetToUnicode() ? font.GetToUnicode()->GetCode(unit) : NoCode;
    const uint32_t code = found == NoCode ? 0 : found;
    // A composite font takes two bytes per code, high byte first: 0x0123 gives 01 23. A simple
    // font gets the low byte alone.
    if (font.IsComposite()) codes += static_cast<char>(code >> 8);
    codes += static_cast<char>(code);
    MarkCodeUsed(font, code);
  }
  return codes;
}

}  // namespace

// Neither m_page nor m_form is set, so the destructor delivers nothing: content not placed by then
// is lost.
CGraphics::CGraphics(CDocument* document) : CGraphicsOutput(document, MakeDictionary()) {}

CGraphics::CGraphics(const CPage& page, CDocument* document)
    : CGraphicsOutput(document, CPage(page).GetOrCreateResources()), m_page(page) {}

CGraphics::CGraphics(const CForm& form, CDocument* document)
    : CGraphicsOutput(document, GetOrCreateFormResources(form)), m_form(form) {}

CGraphics::~CGraphics() {
  // TakeContent has closed the generator if the content was delivered earlier; without this test a
  // second delivery would be tried and reported as an error.
  if (!GetGenerator().GetStream()) return;
  BSE::Shield([this] {
    if ((m_page && !EndPage(&*m_page)) || (m_form && !EndForm(*m_form)))
      BSE::ReportError(GetDocument()->GetErrorContext(), new BSE::CError(BSE::Code::CannotWrite));
  });
}

std::unique_ptr<CGraphics> CPage::CreateGraphics(CDocument* document) const {
  return std::make_unique<CGraphics>(*this, document);
}

// Without a page it delivers nothing and just tells whether the content is still to be had.
bool CGraphics::EndPage(CPage* page) {
  if (!page) return GetGenerator().GetStream();
  const CStreamPtr content = TakeContent();
  if (!content || !page->AppendContents(content)) return false;
  // Inherited resources become the page's own entry, so that what is added reaches the file with the page.
  const CObjectPtr own = page->GetOrCreateResources(), mine = GetResources();
  // Setting what GetOrCreateResources gave makes it the page's direct entry, even if it was
  // inherited.
  page->SetResources(own);
  own->SetDirty(true);
  // A builder made from this page already writes into the same dictionary, so there is nothing to
  // merge. Otherwise each category, such as Font, is merged entry by entry into the page's
  // dictionary of that key.
  for (int i = mine->GetBegin(); own != mine && i != mine->GetEnd(); i = mine->GetNext(i))
    AddEntriesOf(ProvideDictionary(own, mine->GetKey(i)), mine->GetValue(i));
  return true;
}

// The graphics state.

bool CGraphics::Save() {
  constexpr size_t MaxSaved = 49;
  // The 50th nested Save writes nothing and answers false. It must not be paired with a Restore,
  // which would end the level outside it.
  if (m_saved.size() == MaxSaved) return false;
  m_saved.push_back(GetLastWritten());
  return GetGenerator().Save();
}

bool CGraphics::Restore() {
  if (m_saved.empty()) return false;
  // The record goes back along with the state. Take red, Save, blue, Restore, red: with the record
  // left at blue, red would be written again needlessly, and a further blue would be skipped
  // though red is in force.
  GetLastWritten() = m_saved.back();
  m_saved.pop_back();
  return GetGenerator().Restore();
}

bool CGraphics::Transform(const BSE::CMatrix& m) {
  GetGenerator().WriteOperator({m.a, m.b, m.c, m.d, m.e, m.f}, "cm");
  return true;
}

bool CGraphics::SetRenderingIntent(const char* name) {
  GetGenerator().WriteRenderingIntent(name);
  return name;
}

// Each call makes a new ExtGState dictionary holding the given entries, registers it and selects
// it by its resource name.
bool CGraphics::SetParameters(CEntries entries) {
  const CObjectPtr state = AddEntries(MakeDictionary({{"Type", MakeName("ExtGState")}}), entries);
  GetGenerator().WriteExtGState(GetResources().AddExtGState(GetDocument(), state).c_str());
  return true;
}

bool CGraphics::SetOverprint(bool stroke, bool fill, int mode) {
  return SetParameters({{"OP", MakeBoolean(stroke)}, {"op", MakeBoolean(fill)}, {"OPM", MakeInteger(mode)}});
}

// Paths.

// `closed` is the operator that also closes the path; null when there is none.
bool CGraphics::WritePath(CPath& path, bool clip, const char* open, const char* closed, bool hasRule) {
  // A close is folded into the painting operator if there is a closing variant and no clipping. A
  // closed triangle is then stroked with "s"; with clipping it ends in "h", "W", "S".
  const bool folds = closed && !clip, isEvenOdd = path.GetFillRule() == CPath::EvenOdd;
  path.Write(*this, folds);
  // The clipping operator must stand between the path and the operator that paints it; it takes
  // effect after the painting.
  if (clip) GetGenerator().WriteLine(isEvenOdd ? "W*" : "W");
  // The star goes last, on operators that have a fill rule: a closed even-odd path, filled and
  // stroked, ends in "b*".
  GetGenerator().WriteLine(std::string(folds && path.IsClosedAtEnd() ? closed : open) +
                           (hasRule && isEvenOdd ? "*" : ""));
  return true;
}

// Stroke and paint come before the path, since PDF allows no state operators between building a
// path and painting it. The null test comes first, so a refused call leaves the content untouched.
bool CGraphics::DrawStroke(CPath* path, CStroke* stroke, CPaint* paint, bool clip) {
  if (!path) return false;
  Use(stroke);
  UseForStroke(paint);
  return WritePath(*path, clip, "S", "s", false);
}

// There is no closing variant of "f", so a final close is written as "h".
bool CGraphics::DrawFill(CPath* path, CPaint* paint, bool clip) {
  if (!path) return false;
  UseForFill(paint);
  return WritePath(*path, clip, "f", nullptr, true);
}

bool CGraphics::DrawFillStroke(CPath* path, CStroke* stroke, CPaint* strokePaint, CPaint* fillPaint, bool clip) {
  if (!path) return false;
  Use(stroke);
  UseForStroke(strokePaint);
  UseForFill(fillPaint);
  return WritePath(*path, clip, "B", "b", true);
}

// "n" ends the path without painting, leaving just the clip.
bool CGraphics::Clip(CPath* path) { return path && WritePath(*path, true, "n", nullptr, false); }

// Objects.

bool CGraphics::DrawForm(const CObjectPtr& form, CStroke* stroke, CPaint* strokePaint, CPaint* fillPaint) {
  // Stroke and paints are set first because a form starts with the graphics state in force where
  // it is drawn.
  if (!form) return false;
  Use(stroke);
  UseForStroke(strokePaint);
  UseForFill(fillPaint);
  return GetGenerator().PaintXObject(GetResources().AddXObject(GetDocument(), form).c_str());
}

bool CGraphics::DrawShading(const CObjectPtr& shading) {
  return shading && GetGenerator().PaintShading(GetResources().AddShading(GetDocument(), shading).c_str());
}

bool CGraphics::DrawImage(const CObjectPtr& image, CPaint* paint) {
  if (!image) return false;
  // A mask has no colours of its own and is painted in the current fill colour; other images
  // ignore the paint.
  if (CImage(image).GetImageMask()) UseForFill(paint);
  return GetGenerator().PaintXObject(GetResources().AddXObject(GetDocument(), image).c_str());
}

bool CGraphics::DrawInlineImage(const CObjectPtr& object, CPaint* paint) {
  const CStreamPtr data = object->GetStream();
  if (!data || !CanStandInline(object)) return DrawImage(object, paint);
  const CImage image(object);
  if (image.GetImageMask()) UseForFill(paint);
  CObjectPtr space = AbbreviateColorSpace(GetImageEntry(object, "ColorSpace", "CS"));
  // Inline images can hold a colour space by name alone, so an array is put into the resources and
  // referred to by its name there.
  if (space && !space->IsName()) space = MakeName(GetResources().AddColorSpace(GetDocument(), space).c_str());
  GetGenerator().WriteInlineImage(MakeDictionary({{"W", MakeInteger(image.GetWidth())},
                                                  {"H", MakeInteger(image.GetHeight())},
                                                  {"BPC", MakeInteger(image.GetBitsPerComponent())},
                                                  {"CS", space},
                                                  {"IM", Entry::Flag(image.GetImageMask())},
                                                  {"I", Entry::Flag(image.GetInterpolate())},
                                                  {"Intent", object["Intent"]},
                                                  {"D", image.GetDecode()},
                                                  {"F", AbbreviateFilters(GetImageEntry(object, "Filter", "F"))},
                                                  {"DP", GetImageEntry(object, "DecodeParms", "DP")}}),
                                  data);
  return true;
}

// Text.

void CGraphics::WriteFont(CFont& font, double size) {
  GetGenerator().WriteFont(GetResources().AddFont(GetDocument(), font.GetObject()).c_str(), size);
}

// These settings outlast a text object, so those of an earlier placed text would else carry over
// into this one.
void CGraphics::WriteNoSpacing() {
  GetGenerator().WriteCharSpacing(0);
  GetGenerator().WriteWordSpacing(0);
  GetGenerator().WriteLeading(0);
}

bool CGraphics::EndText(std::string_view codes) {
  // Empty text shows nothing, but the text object is still closed.
  if (!codes.empty()) GetGenerator().ShowString(codes);
  return GetGenerator().EndText();
}

bool CGraphics::DrawLabel(const BSE::WChar* text, CFont* font, CPaint* paint) {
  if (!text || !font) return false;
  UseForFill(paint);
  GetGenerator().BeginTextObject();
  WriteFont(*font, 1);
  WriteNoSpacing();
  // Skips EncodeUnits: the font's Unicode map isn't consulted and no code is marked as used.
  return EndText(std::string(text, text + BSE::StrLen(text)));
}

bool CGraphics::DrawText(const BSE::WChar* text, CFont* font, CPaint* fillPaint, CPaint* strokePaint, CStroke* stroke,
                         double x, double y, double size) {
  if (!text || !font) return false;
  // With a stroke paint alone the text isn't filled; with no paint it is filled in the default
  // black.
  const bool fills = fillPaint || !strokePaint;
  if (fills) UseForFill(fillPaint);
  if (strokePaint) {
    UseForStroke(strokePaint);
    Use(stroke);
  }
  GetGenerator().BeginTextObject();
  GetGenerator().WriteRenderMode(CContentGenerator::GetRenderMode(fills, strokePaint, false));
  GetGenerator().WriteTextMove(x, y);
  WriteFont(*font, size);
  WriteNoSpacing();
  return EndText(EncodeUnits(*font, text));
}

// Here the stroke and stroke paint precede the fill paint, unlike in the other overload, and
// swapped paints would still compile. Both paints are written whatever the render mode, which is
// passed on as given.
bool CGraphics::DrawText(const SPlacedText& text, CFont* font, CStroke* stroke, CPaint* strokePaint, CPaint* fillPaint,
                         int renderMode) {
  if (!font) return false;
  UseForFill(fillPaint);
  UseForStroke(strokePaint);
  Use(stroke);
  CContentGenerator& generator = GetGenerator();
  generator.BeginTextObject();
  generator.WriteRenderMode(renderMode);
  generator.WriteCharSpacing(text.charSpacing);
  generator.WriteWordSpacing(text.wordSpacing);
  generator.WriteLeading(text.leading);
  generator.WriteRise(text.rise);
  generator.WriteHorizontalScaling(text.horizontalScaling);
  generator.WriteTextMove(text.x, text.y);
  WriteFont(*font, text.size);
  return EndText(EncodeUnits(*font, text.text));
}

}  // namespace PDF

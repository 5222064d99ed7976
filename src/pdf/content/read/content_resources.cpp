// What the operations of the content parser do to the graphics state, and how they follow the names of resources.
#include <algorithm>
#include <string_view>

#include "bse/stream/stream.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/content_parser.h"
#include "pdf/content/read/text_advance.h"
#include "pdf/document/document.h"
#include "pdf/object/values.h"

namespace PDF {

void CContentParser::OnSave() {
  constexpr size_t MaxSaved = 10000;  // far beyond real content; deeper levels are only counted
  if (m_saved.size() < MaxSaved)
    m_saved.push_back(m_state);
  else
    ++m_unsaved;
}

void CContentParser::OnRestore() {
  // Levels that were only counted are the innermost, so they are closed first: after 10002 saves,
  // two restores just lower the count and the third brings back a state. What was changed within
  // the counted levels is therefore not undone.
  if (m_unsaved > 0) {
    --m_unsaved;
    return;
  }
  if (m_saved.empty()) {
    Report(StateStackUnderflow);
    return;
  }
  // "Q" changes neither whether this is inside a text object, nor the place in it.
  CGraphicsState& saved = m_saved.back();
  saved.textObject = m_state.textObject;
  saved.textMatrix = m_state.textMatrix;
  saved.textLineMatrix = m_state.textLineMatrix;
  m_state = std::move(saved);
  m_saved.pop_back();
}

void CContentParser::OnSetDash(const double* values, int count, double phase) {
  // Entries beyond the fixed array are dropped. Those past dashCount are left over from earlier
  // patterns and mean nothing.
  m_state.dashCount = std::min(count, CGraphicsState::MaxDash);
  if (values) std::copy_n(values, m_state.dashCount, m_state.dash.begin());
  m_state.dashPhase = phase;
}

CObjectPtr CContentParser::FindResource(const char* category, const char* name, EContentError missing) const {
  CObjectPtr object = m_context ? m_context->resources.Lookup(category, name) : CObjectPtr();
  if (!object) Report(missing, "name", name);
  return object;
}

void CContentParser::OnSetStrokeColorSpaceName(const char* name) {
  // An unknown name leaves no color space at all, not the previous one.
  m_state.strokeSpace = m_context ? m_context->resources.GetColorSpace(m_document, name) : nullptr;
  if (!m_state.strokeSpace) Report(UnknownColorSpace, "name", name);
}

void CContentParser::OnSetFillColorSpaceName(const char* name) {
  m_state.fillSpace = m_context ? m_context->resources.GetColorSpace(m_document, name) : nullptr;
  if (!m_state.fillSpace) Report(UnknownColorSpace, "name", name);
}

void CContentParser::OnSetStrokeColor(const DOC::CColor& color, const char* pattern) {
  m_state.strokeColor = color;
  // A pattern that is not found leaves the same state as a color without a pattern, apart from the
  // report.
  m_state.strokePattern = pattern ? FindResource("Pattern", pattern, UnknownPattern) : CObjectPtr();
}

void CContentParser::OnSetFillColor(const DOC::CColor& color, const char* pattern) {
  m_state.fillColor = color;
  m_state.fillPattern = pattern ? FindResource("Pattern", pattern, UnknownPattern) : CObjectPtr();
}

void CContentParser::OnSetFont(const char* name, double size) {
  CFont* font = m_context ? m_context->resources.GetFont(m_document, name) : nullptr;
  // A CID font serves only as a descendant of a composite font, so it is refused like a missing
  // one. The document's default font steps in; if there is none either, the previous font and size
  // both stay.
  if (!font || !font->GetEncoding() || font->IsCIDFont()) {
    Report(UnknownFont, "name", name);
    font = m_document ? m_document->GetDefaultFont() : nullptr;
    if (!font) return;
  }
  if (font == m_state.font && size == m_state.fontSize) return;
  m_state.font = font;
  m_state.fontSize = size;
  m_state.multiByteFont = font->IsComposite();
  // The encoding is tested again because the default font has not been through the check above.
  m_state.verticalWriting = font->GetEncoding() && font->GetEncoding()->GetWMode() != 0;
  m_state.glyphScale = font->GetGlyphScale();
  // Both widths are in text space for this size: a glyph scale of 0.001, a width of 600 and size
  // 10 give 6. They hold only for this pair of font and size, so both are set together with it.
  m_state.averageWidth = m_state.glyphScale * font->GetAverageWidth() * size;
  m_state.spaceWidth = m_state.glyphScale * font->GetSpaceWidth() * size;
}

void CContentParser::OnSetExtGState(const char* name) {
  const CObjectPtr dictionary = m_context ? m_context->resources.GetExtGState(name) : CObjectPtr();
  if (!dictionary->IsDictionary()) {
    Report(UnknownExtGState, "name", name);
    return;
  }
  // Each entry is charged to the work limit; once that is used up, the remaining entries are not
  // applied.
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd() && BSE::CWorkLimit::Spend(FindingWork);
       i = dictionary->GetNext(i))
    SetParameter(FindStateKey(dictionary->GetKey(i)), dictionary->GetValue(i));
}

// Parameters that an operator can set too go through its operation.
void CContentParser::SetParameter(EStateKey key, const CObjectPtr& value) {
  switch (key) {
    case EStateKey::LW:
      return OnSetLineWidth(value->GetRealValue());
    case EStateKey::LC:
      // The range is checked on the full integer before the cast, which could otherwise turn
      // 4294967297 into a valid 1.
      if (IsLineStyle(value->GetIntegerValue())) OnSetLineCap(static_cast<int>(value->GetIntegerValue()));
      return;
    case EStateKey::LJ:
      if (IsLineStyle(value->GetIntegerValue())) OnSetLineJoin(static_cast<int>(value->GetIntegerValue()));
      return;
    case EStateKey::ML:
      return OnSetMiterLimit(value->GetRealValue());
    case EStateKey::D:
      return SetDashParameter(value);
    case EStateKey::RI:
      return OnSetRenderingIntent(value->GetName());
    case EStateKey::FL:
      return OnSetFlatness(value->GetRealValue());
    case EStateKey::SMask:
      return SetSoftMaskParameter(value);
    case EStateKey::Font:
      if (value->GetSize() != 2) return;
      // OnSetFont takes a resource name, so the font object is first entered among the resources
      // to get one. An empty name means there is nothing to set.
      if (const std::string font = m_context->resources.AddFont(m_document, value[0]); !font.empty())
        OnSetFont(font.c_str(), CheckNumber(value[1]->GetRealValue()));
      return;
    default:
      return m_state.SetPlainParameter(key, value);
  }
}

void CContentParser::SetDashParameter(const CObjectPtr& value) {
  // The value is a pair of array and phase: [[3 2] 1] sets two lengths and phase 1. If the first
  // part is no array, the dash in force stays.
  const CObjectPtr array = value[0];
  if (!array->IsArray()) return;
  double dash[CGraphicsState::MaxDash];
  const int count = std::min(array->GetSize(), CGraphicsState::MaxDash);
  for (int i = 0; i < count; ++i) dash[i] = array[i]->GetRealValue();
  OnSetDash(dash, count, value[1]->GetRealValue());
}

void CContentParser::SetSoftMaskParameter(const CObjectPtr& value) {
  // A dictionary sets the mask and any name removes it, though names other than None are traced; a
  // value of another type changes nothing.
  if (value->IsDictionary()) m_state.softMask = value;
  if (!value->IsName()) return;
  m_state.softMask = nullptr;
  if (!EqualsName(value, "None")) BSE::Trace("E", "PDF Content Parser", "GS: Soft mask %s.", value->GetName());
}

void CContentParser::OnXObject(const char* name) {
  const CObjectPtr object = FindResource("XObject", name, UnknownXObject);
  if (!object) return;
  if (!object->IsDictionary()) {
    Report(UnknownXObject, "name", name);
    return;
  }
  // A hidden layer is left out before the subtype is looked at, so neither OnForm nor OnImage is
  // called for it.
  if (const CObjectPtr layer = object["OC"]; layer && !m_ignoreOptionalContent && !m_document->IsContentVisible(layer))
    return;
  // If the subtype is missing or unknown, a BBox marks a form and a Width an image; with neither,
  // the object is passed over.
  const CObjectPtr subtype = object["Subtype"];
  if (EqualsName(subtype, "Form"))
    OnForm(name);
  else if (EqualsName(subtype, "Image"))
    OnImage(name);
  else if (object["BBox"])
    OnForm(name);
  else if (object["Width"])
    OnImage(name);
}

void CContentParser::OnForm(const char* name) {
  const CObjectPtr form = m_context->resources.GetXObject(name);
  // The lock lasts as long as the form is being read, so this also catches a form that returns
  // through another one. Using the same form twice in a row is fine, as the scope has ended by
  // then.
  if (form->IsLocked()) {
    Report(FormContainsItself, "name", name);
    return;
  }
  const CContentParserScope scope(form);
  if (!ParseForm(form)) Report(UnreadableXObject, "name", name);
}

std::unique_ptr<CContentParser> CContentParser::ParseForm(const CObjectPtr& form) {
  const CStreamPtr stream = form->OnGetDecodedStream();
  if (!BSE::IsValidStream<unsigned char>(stream.Get())) return nullptr;
  const CObjectPtr box = form["BBox"], resources = form["Resources"];
  // A form without a usable box gets the one of the surrounding content.
  auto parser = CreateParser(m_document, stream, box->GetSize() == 4 ? GetRect(box) : m_box, 0);
  auto context = CreateContext(m_document, resources ? resources : m_context->resources.GetObject());
  // The form works on a copy, so nothing it sets reaches the content around it. The matrix has to
  // be applied after this assignment, which would overwrite it.
  context->state = m_state;
  context->owner = form;
  if (const CObjectPtr matrix = form["Matrix"]) context->state.matrix.Concat(GetMatrix(matrix));
  parser->SetErrorContext(GetErrorContext());
  parser->m_ignoreOptionalContent = m_ignoreOptionalContent;
  // The structure keys are passed on before parsing, so that a subclass knows them when the
  // content begins.
  if (const CObjectPtr parents = form["StructParents"])
    parser->OnStructParents(parents->GetIntegerValue());
  else if (const CObjectPtr parent = form["StructParent"])
    parser->OnStructParent(parent->GetIntegerValue());
  parser->Parse(context.get(), false);
  m_hasPainted |= parser->m_hasPainted;
  // Only a form of which nothing was read counts as empty. One that has content but paints nothing
  // is still a success.
  const bool isEmpty = !parser->m_hasPainted && stream->Tell() == 0;
  return isEmpty ? nullptr : std::move(parser);
}

void CContentParser::OnImage(const char* name) {
  const CStreamPtr stream = m_context->resources.GetXObject(name)->OnGetDecodedStream();
  // Nothing is drawn here: an image counts as painted once its data can be opened.
  if (BSE::IsValidStream<unsigned char>(stream.Get()))
    m_hasPainted = true;
  else
    Report(UnreadableXObject, "name", name);
}

void CContentParser::OnBeginText() {
  m_state.textMatrix = m_state.textLineMatrix = BSE::CMatrix();
  // The sign tells whether this is inside a text object and the amount numbers the objects: from
  // 0, BT gives 1, ET -1, the next BT 2.
  m_state.textObject = std::abs(m_state.textObject) + 1;
}

// Taking the absolute value first keeps the number negative even if the text is ended twice.
void CContentParser::OnEndText() { m_state.textObject = -std::abs(m_state.textObject); }

void CContentParser::OnMoveText(double x, double y) {
  // The move starts from the beginning of the line, not from the end of the last string shown.
  m_state.textLineMatrix.Translate(x, y);
  m_state.textMatrix = m_state.textLineMatrix;
}

void CContentParser::MoveOver(const COperand& element) {
  // Without a font there are no widths to go by, so the text matrix stays where it is.
  if (!m_state.font) return;
  const STextSpacing spacing = {m_state.fontSize, m_state.charSpacing, m_state.wordSpacing, m_state.horizontalScaling};
  AdvanceText(m_state.textMatrix, *m_state.font, spacing, &element, 1);
}

void CContentParser::OnShowString(const COperand& string) { MoveOver(string); }

void CContentParser::OnTextAdjustment(double number) {
  // The number is wrapped as an operand so that strings and adjustments advance the matrix through
  // the same code. At size 10 and normal scaling, -500 moves it 5 to the right.
  COperand operand;
  operand.kind = TokReal;
  operand.real = number;
  MoveOver(operand);
}

void CContentParser::OnShowTextArray(const COperand* elements, int count) {
  for (int i = 0; i < count; ++i) {
    // Whatever is not a string is taken as a number; empty strings are skipped without a call.
    if (!elements[i].IsString())
      OnTextAdjustment(elements[i].real);
    else if (elements[i].length > 0)
      OnShowString(elements[i]);
  }
}

void CContentParser::OnBeginMarkedContent(const char* tag, const COperand* properties, int count) {
  // Only the tag OC with a single name refers to a layer here; other marked content never hides
  // anything by itself.
  const bool isLayer = tag == std::string_view("OC") && count == 1 && properties->IsName();
  const CObjectPtr layer =
      isLayer && m_context && !m_ignoreOptionalContent ? m_context->resources.GetProperties(properties->text) : nullptr;
  // Every sequence is entered, visible or not, so that each EMC closes the one it belongs to.
  m_marks.Begin(layer && !m_document->IsContentVisible(layer));
}

void CContentParser::OnEndMarkedContent() {
  // A surplus EMC is only traced, not reported to the error context.
  if (!m_marks.End()) BSE::Trace("E", "PDF Content Parser", "Marked content stack underflow.");
}

}  // namespace PDF

// What the operations of the content parser do to the graphics state, and how they follow the names of resources.
#include <algorithm>
#include <cstring>
#include <string_view>

#include "bse/stream/stream.h"
#include "bse/trace.h"
#include "font/encoding/encoding.h"
#include "font/font.h"
#include "pdf/color/color_space.h"
#include "pdf/content/content_parser.h"
#include "pdf/content/text_advance.h"
#include "pdf/document/document.h"
#include "pdf/object/values.h"

namespace PDF {

void CContentParser::OnSave() {
  constexpr size_t limit = 10000;  // far beyond real content; deeper levels are only counted
  if (m_saved.size() < limit)
    m_saved.push_back(m_state);
  else
    ++m_unsaved;
}

// Levels that OnSave only counted are the innermost, so they are undone first. After 10002 saves,
// two restores just lower m_unsaved and leave the state as it is; the third takes back the last
// copy. A restore without a save is reported and changes nothing.
void CContentParser::OnRestore() {
  if (m_unsaved > 0) {
    --m_unsaved;
    return;
  }
  if (m_saved.empty()) {
    Report(0x80410321);
    return;
  }
  // "Q" never changes whether this is inside a text object.
  const int textObject = m_state.textObject;
  m_state = std::move(m_saved.back());
  m_saved.pop_back();
  m_state.textObject = textObject;
}

// A longer pattern loses its end. Entries from dashCount on keep old values, so read no further
// than that.
void CContentParser::OnSetDash(const double* values, int count, double phase) {
  m_state.dashCount = std::min(count, CGraphicsState::kMaxDash);
  std::copy_n(values, m_state.dashCount, m_state.dash.begin());
  m_state.dashPhase = phase;
}

// `missing` is the error to report, as it differs by category. The answer is empty when the name
// is unknown or there is no context.
CObjectPtr CContentParser::FindResource(const char* category, const char* name, unsigned missing) const {
  CObjectPtr object = m_context ? m_context->resources.Lookup(category, name) : CObjectPtr();
  if (!object) Report(missing, "name", name);
  return object;
}

// An unknown name leaves the space null instead of keeping the one before.
void CContentParser::OnSetStrokeColorSpaceName(const char* name) {
  m_state.strokeSpace = m_context ? m_context->resources.GetColorSpace(m_document, name) : nullptr;
  if (!m_state.strokeSpace) Report(0x8041050C, "name", name);
}

void CContentParser::OnSetFillColorSpaceName(const char* name) {
  m_state.fillSpace = m_context ? m_context->resources.GetColorSpace(m_document, name) : nullptr;
  if (!m_state.fillSpace) Report(0x8041050C, "name", name);
}

void CContentParser::OnSetStrokeColor(const DOC::CColor& color, const char* pattern) {
  m_state.strokeColor = color;
  // Without a pattern name the old pattern is cleared, or it would outlive the change to a plain
  // color.
  m_state.strokePattern = pattern ? FindResource("Pattern", pattern, 0x8041050E) : CObjectPtr();
}

void CContentParser::OnSetFillColor(const DOC::CColor& color, const char* pattern) {
  m_state.fillColor = color;
  m_state.fillPattern = pattern ? FindResource("Pattern", pattern, 0x8041050E) : CObjectPtr();
}

// A font that is missing, has no encoding or is a bare CID font is reported and replaced by the
// document's default font. If there is none either, the font and size in force stay.
void CContentParser::OnSetFont(const char* name, double size) {
  CFont* font = m_context ? m_context->resources.GetFont(m_document, name) : nullptr;
  if (!font || !font->GetEncoding() || font->IsCIDFont()) {
    Report(0x8041050B, "name", name);
    font = m_document ? m_document->GetDefaultFont() : nullptr;
    if (!font) return;
  }
  // The values below depend only on font and size, so they still hold when neither changes.
  if (font == m_state.font && size == m_state.fontSize) return;
  m_state.font = font;
  m_state.fontSize = size;
  m_state.multiByteFont = font->IsComposite();
  // The default font has not passed the test for an encoding above, hence this second one.
  m_state.verticalWriting = font->GetEncoding() && font->GetEncoding()->GetWMode() != 0;
  m_state.glyphScale = font->GetGlyphScale();
  // Widths are kept for the current size: a glyph scale of 0.001, an average width of 500 and a
  // size of 12 give 6.
  m_state.averageWidth = m_state.glyphScale * font->GetAverageWidth() * size;
  m_state.spaceWidth = m_state.glyphScale * font->GetSpaceWidth() * size;
}

// Applies the entries in the order in which the dictionary yields them and passes over unknown
// keys. Line width, dash, font and the like go through their handlers, so the rules there hold
// here as well; the rest is written straight to the state.
void CContentParser::OnSetExtGState(const char* name) {
  const CObjectPtr dictionary = m_context ? m_context->resources.GetExtGState(name) : CObjectPtr();
  if (!dictionary->IsDictionary()) {
    Report(0x8041050D, "name", name);
    return;
  }
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i)) {
    const std::string_view key = dictionary->GetKey(i);
    const CObjectPtr value = dictionary->GetValue(i);
    if (key == "LW")
      OnSetLineWidth(value->GetRealValue());
    else if (key == "LC" || key == "LJ") {
      const int64_t style = value->GetIntegerValue();
      // Other styles are ignored and the current one stays.
      if (style < 0 || style > 2) continue;
      if (key == "LC")
        OnSetLineCap(static_cast<int>(style));
      else
        OnSetLineJoin(static_cast<int>(style));
    } else if (key == "ML")
      OnSetMiterLimit(value->GetRealValue());
    else if (key == "D") {
      // The value is a pair of dash array and phase: [[3 2] 1] sets dashes 3 and 2 with phase 1.
      // The array is cut here already because `dash` has only kMaxDash places.
      const CObjectPtr array = value[0];
      if (!array->IsArray()) continue;
      double dash[CGraphicsState::kMaxDash];
      const int count = std::min(array->GetSize(), CGraphicsState::kMaxDash);
      for (int j = 0; j < count; ++j) dash[j] = array[j]->GetRealValue();
      OnSetDash(dash, count, value[1]->GetRealValue());
    } else if (key == "RI")
      OnSetRenderingIntent(value->GetName());
    else if (key == "OP")
      m_state.strokeOverprint = value->GetBooleanValue();
    else if (key == "op")
      m_state.fillOverprint = value->GetBooleanValue();
    else if (key == "OPM")
      m_state.overprintMode = static_cast<int>(value->GetIntegerValue());
    else if (key == "Font") {
      if (value->GetSize() != 2) continue;
      // The entry holds the font itself but OnSetFont works by name, so the font is first added to
      // the resources. If that yields no name, the entry is dropped.
      if (const char* font = m_context->resources.AddFont(m_document, value[0]))
        OnSetFont(font, CheckNumber(value[1]->GetRealValue()));
    } else if (key == "BG")
      m_state.blackGeneration = value;
    else if (key == "BG2")
      m_state.blackGeneration2 = value;
    else if (key == "UCR")
      m_state.undercolorRemoval = value;
    else if (key == "UCR2")
      m_state.undercolorRemoval2 = value;
    else if (key == "TR")
      m_state.transfer = value;
    else if (key == "TR2")
      m_state.transfer2 = value;
    else if (key == "HT")
      m_state.halftone = value;
    else if (key == "FL")
      OnSetFlatness(value->GetRealValue());
    else if (key == "SM")
      m_state.smoothness = value->GetRealValue();
    else if (key == "SA")
      m_state.strokeAdjustment = value->GetBooleanValue();
    else if (key == "BM")
      m_state.SetBlendMode(value);
    else if (key == "SMask") {
      // A dictionary sets the mask and a name removes it, even one other than None, which is
      // merely traced. Values of other kinds leave the mask alone.
      if (value->IsDictionary())
        m_state.softMask = value;
      else if (value->IsName())
        m_state.softMask = nullptr;
      if (value->IsName() && !EqualsName(value, "None"))
        BSE::Trace("E", "PDF Content Parser", "GS: Soft mask %s.", value->GetName());
    } else if (key == "CA")
      m_state.strokeAlpha = value->GetRealValue();
    else if (key == "ca")
      m_state.fillAlpha = value->GetRealValue();
    else if (key == "AIS")
      m_state.alphaIsShape = value->GetBooleanValue();
    else if (key == "TK")
      m_state.textKnockout = value->GetBooleanValue();
  }
}

void CContentParser::OnXObject(const char* name) {
  const CObjectPtr object = FindResource("XObject", name, 0x8041050F);
  if (!object) return;
  if (!object->IsDictionary()) {
    Report(0x8041050F, "name", name);
    return;
  }
  if (const CObjectPtr layer = object["OC"]; layer && !m_ignoreOptionalContent && !m_document->IsContentVisible(layer))
    return;
  const CObjectPtr subtype = object["Subtype"];
  // If Subtype is missing or unknown, the entries decide: BBox makes it a form, Width an image.
  // With neither, the object is passed over without a report.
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
  if (form->IsLocked()) {
    Report(0x8041080E, "name", name);
    return;
  }
  // Held while the form runs, so that a form which draws itself, directly or through another,
  // meets the test above instead of recursing without end.
  const CObjectLock lock(form);
  if (!ParseForm(form)) Report(0x80410515, "name", name);
}

// Runs the form in a parser of its own and answers that parser, or null without a valid decoded
// stream. The form starts with a copy of the current state, so its changes do not come back;
// m_hasPainted does. A form without Resources uses those in force here, and one whose BBox does
// not have four entries gets m_box.
std::unique_ptr<CContentParser> CContentParser::ParseForm(const CObjectPtr& form) {
  const CStreamPtr stream = form->OnGetDecodedStream();
  if (!BSE::IsValidStream<unsigned char>(stream.Get())) return nullptr;
  const CObjectPtr box = form["BBox"], resources = form["Resources"];
  auto parser = CreateParser(m_document, stream, box->GetSize() == 4 ? GetRect(box) : m_box, 0);
  auto context = CreateContext(m_document, resources ? resources : m_context->resources.GetObject());
  context->state = m_state;
  context->owner = form;
  if (const CObjectPtr matrix = form["Matrix"]) context->state.matrix.Concat(GetMatrix(matrix));
  parser->SetErrorContext(GetErrorContext());
  parser->m_ignoreOptionalContent = m_ignoreOptionalContent;
  if (const CObjectPtr parents = form["StructParents"])
    parser->OnStructParents(parents->GetIntegerValue());
  else if (const CObjectPtr parent = form["StructParent"])
    parser->OnStructParent(parent->GetIntegerValue());
  parser->Parse(context.get(), false);
  m_hasPainted |= parser->m_hasPainted;
  return parser;
}

void CContentParser::OnImage(const char* name) {
  const CStreamPtr stream = m_context->resources.GetXObject(name)->OnGetDecodedStream();
  if (BSE::IsValidStream<unsigned char>(stream.Get()))
    m_hasPainted = true;
  else
    Report(0x80410515, "name", name);
}

void CContentParser::OnBeginText() {
  m_state.textMatrix = m_state.textLineMatrix = BSE::CMatrix();
  // The magnitude counts text objects and the sign tells whether one is open: from 0, a begin
  // gives 1, an end -1 and the next begin 2. If OnRestore brought back an older value, a number
  // could be given out twice.
  m_state.textObject = std::abs(m_state.textObject) + 1;
}

void CContentParser::OnEndText() { m_state.textObject = -std::abs(m_state.textObject); }

// Moves start from the beginning of the line, not from where the last string ended, so both
// matrices are equal afterwards.
void CContentParser::OnMoveText(double x, double y) {
  m_state.textLineMatrix.Translate(x, y);
  m_state.textMatrix = m_state.textLineMatrix;
}

// Only the text matrix advances; the line matrix stays for the next OnMoveText. Without a font the
// position does not change.
void CContentParser::OnShowString(const COperand& string) {
  if (!m_state.font) return;
  const CTextSpacing spacing = {m_state.fontSize, m_state.charSpacing, m_state.wordSpacing, m_state.horizontalScaling};
  AdvanceText(m_state.textMatrix, *m_state.font, spacing, &string, 1);
}

void CContentParser::OnTextAdjustment(double number) {
  COperand operand;
  operand.kind = kTokenReal;
  operand.real = number;
  OnShowString(operand);
}

void CContentParser::OnShowTextArray(const COperand* elements, int count) {
  for (int i = 0; i < count; ++i) {
    if (!elements[i].IsString())
      OnTextAdjustment(elements[i].real);
    else if (elements[i].length > 0)
      OnShowString(elements[i]);
  }
}

// Hidden layers hide everything inside them.
void CContentParser::OnBeginMarkedContent(const char* tag, const COperand* properties, int count) {
  // Counted even for hidden content, so that begins and ends stay paired.
  ++m_markedLevel;
  if (!IsVisible() || m_ignoreOptionalContent || std::strcmp(tag, "OC") || count != 1 || !properties->IsName()) return;
  const CObjectPtr layer = m_context ? m_context->resources.GetProperties(properties->text) : CObjectPtr();
  // The level that hides is remembered until its own end: with level 2 hidden, ending level 3
  // changes nothing and ending level 2 clears it. Levels start at 1, so 0 can stand for nothing
  // hidden.
  if (layer && !m_document->IsContentVisible(layer)) m_hiddenLevel = m_markedLevel;
}

void CContentParser::OnEndMarkedContent() {
  if (m_markedLevel == 0) {
    BSE::Trace("E", "PDF Content Parser", "Marked content stack underflow.");
    return;
  }
  if (m_hiddenLevel == m_markedLevel) m_hiddenLevel = 0;
  --m_markedLevel;
}

}  // namespace PDF

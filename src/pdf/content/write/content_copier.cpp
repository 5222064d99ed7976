/*
 * Replays the operators of a parsed content stream into a generator that writes for another
 * document. Most handlers let the inherited one update m_state first and then hand the same values
 * to the generator. Resources are copied when an operator first names them, whereas paths wait in
 * m_path until something paints them. Copy creates the generator and sets the target resources
 * that the handlers use, so none of them may run before it.
 */
#include "pdf/content/write/content_copier.h"

#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/object/copier.h"
#include "pdf/object/make.h"

namespace PDF {

CContentCopier::CContentCopier(CDocument* source, BSE::IStream* content, const BSE::CRect& box, int rotation,
                               CDocument* target, CObjectCopier* copier)
    : CContentParser(source, content, box, rotation), m_target(target), m_copier(copier) {
  SetCheckNumbers(true);
  SetIgnoreOptionalContent(true);
}

CContentCopier::~CContentCopier() = default;

// Each call makes a new generator and resets the path, the pending clip and the record of lost
// images, so one run leaves none of these to the next.
bool CContentCopier::Copy(CParserContext* context, CResources* targetResources, BSE::IStream* output,
                          bool compatibility) {
  if (!context || !targetResources) return false;
  m_targetResources = targetResources;
  m_generator = std::make_unique<CContentGeneratorEx>(m_target, targetResources, output);
  if (m_invalidates) m_generator->InvalidateGraphicsState(false);
  if (!ChecksNumbers()) m_generator->SetCheckNumberLimits(false);
  m_path.Clear();
  m_isClipPending = m_hasLostImage = false;
  // Device colours use these spaces without any operator naming them, so copying on demand would
  // miss them.
  for (const char* name : {"DefaultRGB", "DefaultCMYK", "DefaultGray"})
    if (const CObjectPtr space = context->resources.Lookup("ColorSpace", name))
      targetResources->AddNamedResource("ColorSpace", name, CopyDefaultColorSpace(name, space));

  OnBeginCopy();
  const bool isWhole = Parse(context, compatibility) && !HasEndedWithFault();
  // This also runs after a fault: each q that is still open gets its Q through OnRestore, which
  // keeps the state of the parser and that of the generator in step.
  SetContext(nullptr);
  while (m_generator->GetSaveDepth() > 0) OnRestore();
  // The hook comes after the last Q but before Close, so a subclass can still write here.
  OnEndCopy();
  // Close stands first in the chain because it has to finish the output even when the content was
  // not whole.
  return m_generator->Close() && isWhole && !m_hasLostImage;
}

// Resources.

CObjectPtr CContentCopier::CopyObject(const CObjectPtr& object) { return m_copier->Traverse(object); }

// The first copy under a name stays.
void CContentCopier::CopyResource(const char* category, const char* name, FCopy copy) {
  if (m_targetResources->Get(category)[name]) return;
  // A name that the source does not define adds nothing to the target; the operator that uses it
  // is written all the same.
  if (const CObjectPtr object = m_context->resources.Lookup(category, name))
    m_targetResources->AddNamedResource(category, name, (this->*copy)(object));
}

// The graphics state.

void CContentCopier::OnSave() {
  CContentParser::OnSave();
  m_generator->Save();
}

void CContentCopier::OnRestore() {
  // A Q without a q is dropped before either side sees it: "Q q q" comes out as "q q".
  if (m_generator->GetSaveDepth() == 0) return;
  CContentParser::OnRestore();
  m_generator->Restore();
}

void CContentCopier::OnConcatMatrix(const BSE::CMatrix& matrix) {
  CContentParser::OnConcatMatrix(matrix);
  m_generator->ConcatMatrix(matrix);
}

void CContentCopier::OnSetLineWidth(double width) {
  CContentParser::OnSetLineWidth(width);
  m_generator->SetLineWidth(width);
}

void CContentCopier::OnSetLineCap(int cap) {
  CContentParser::OnSetLineCap(cap);
  m_generator->SetLineCap(cap);
}

void CContentCopier::OnSetLineJoin(int join) {
  CContentParser::OnSetLineJoin(join);
  m_generator->SetLineJoin(join);
}

void CContentCopier::OnSetMiterLimit(double limit) {
  CContentParser::OnSetMiterLimit(limit);
  m_generator->SetMiterLimit(limit);
}

void CContentCopier::OnSetDash(const double* values, int count, double phase) {
  CContentParser::OnSetDash(values, count, phase);
  m_generator->SetDash(values, count, phase);
}

void CContentCopier::OnSetRenderingIntent(const char* name) {
  CContentParser::OnSetRenderingIntent(name);
  m_generator->SetRenderingIntent(name);
}

void CContentCopier::OnSetFlatness(double flatness) {
  CContentParser::OnSetFlatness(flatness);
  m_generator->SetFlatness(flatness);
}

void CContentCopier::OnSetExtGState(const char* name) {
  CContentParser::OnSetExtGState(name);
  CopyResource("ExtGState", name, &CContentCopier::CopyExtGState);
  m_generator->SetExtGState(name);
}

// Colours are written at once, as they come.

void CContentCopier::WriteColorSpace(const char* name, const CColorSpace* space, bool stroke) {
  CopyResource("ColorSpace", name, &CContentCopier::CopyColorSpace);
  // A name that the parser resolved to the standard pattern space is entered as the plain name
  // Pattern.
  if (space && space == m_document->GetStandardColorSpace(DOC::Pattern))
    m_targetResources->AddNamedResource("ColorSpace", name, MakeName("Pattern"));
  m_generator->WriteColorSpace(name, stroke);
}

void CContentCopier::WriteColor(const DOC::CColor& color, const char* pattern, const CColorSpace* space, bool stroke) {
  if (pattern) CopyResource("Pattern", pattern, &CContentCopier::CopyPattern);
  // The three device families keep their short operators, such as rg for DeviceRGB. Colours in
  // other spaces, and all patterns, take the general one: 1 SC in a CalGray space becomes 1 SCN.
  if (!pattern && space && space->GetFamily() <= DOC::DeviceCMYK)
    m_generator->WriteDeviceColor(space->GetFamily(), color.GetComponents(), stroke);
  else
    m_generator->WriteColor(color, pattern, stroke);
}

void CContentCopier::OnSetStrokeColorSpaceName(const char* name) {
  CContentParser::OnSetStrokeColorSpaceName(name);
  // The inherited handler has run by now, so this is the space in force after the operator, not
  // the one before.
  WriteColorSpace(name, m_state.strokeSpace, true);
}

void CContentCopier::OnSetFillColorSpaceName(const char* name) {
  CContentParser::OnSetFillColorSpaceName(name);
  WriteColorSpace(name, m_state.fillSpace, false);
}

void CContentCopier::OnSetStrokeColor(const DOC::CColor& color, const char* pattern) {
  CContentParser::OnSetStrokeColor(color, pattern);
  WriteColor(color, pattern, m_state.strokeSpace, true);
}

void CContentCopier::OnSetFillColor(const DOC::CColor& color, const char* pattern) {
  CContentParser::OnSetFillColor(color, pattern);
  WriteColor(color, pattern, m_state.fillSpace, false);
}

// Paths are collected, and written when they are painted.

void CContentCopier::OnLineTo(double x, double y) {
  // Without an m or re before it, a line has no point to start from and is dropped. Curves and
  // closings are treated the same way.
  if (!m_path.IsEmpty()) m_path.LineTo(x, y);
}

void CContentCopier::OnCurveTo(double x1, double y1, double x2, double y2, double x3, double y3) {
  if (!m_path.IsEmpty()) m_path.CurveTo(x1, y1, x2, y2, x3, y3);
}

void CContentCopier::OnClosePath() {
  if (!m_path.IsEmpty()) m_path.ClosePath();
}

// Writes the collected path and returns the generator, so that the caller can chain the painting
// operator. The clip has to come between the two, since W is only valid after the path and before
// the operator that ends it.
CContentGeneratorEx& CContentCopier::EmitPath() {
  if (m_path.IsEmpty()) return *m_generator;
  m_path.Emit(*m_generator);
  // Emptied here, so that the next painting operator does not write the same path again.
  m_path.Clear();
  if (std::exchange(m_isClipPending, false)) m_generator->Clip();
  return *m_generator;
}

// Objects.

void CContentCopier::OnShading(const char* name) {
  CopyResource("Shading", name, &CContentCopier::CopyShading);
  // A path that is still waiting goes out first, which keeps the order of the source.
  EmitPath().PaintShading(name);
}

void CContentCopier::OnXObject(const char* name) {
  // The inherited handler is not called for XObjects, so the flag is set here.
  m_hasPainted = true;
  // A form inherits the leading, which no other operator of the copy depends on.
  if (EqualsName(m_context->resources.GetXObject(name)["Subtype"], "Form")) {
    // The state holds the leading negated: 5 -9 TD leaves -9 there, and 9 TL is written ahead of
    // the form.
    m_generator->SetLeading(-m_state.negativeLeading);
    m_generator->WriteGraphicsState(false, true);
  }
  m_generator->PaintXObject(name);
}

void CContentCopier::OnInlineImage(const CObjectPtr& image) {
  // Only a space from the resources needs copying. For a device name such as RGB the lookup
  // normally finds nothing, and nothing is added.
  if (const char* space = image["CS"]->GetName()) CopyResource("ColorSpace", space, &CContentCopier::CopyColorSpace);
  const CObjectPtr dictionary = CopyObject(GetDirect(image));
  // PDF/A does not allow images to ask for interpolation. An inline image may spell the key short
  // or in full, so both go, and they go from the copy.
  if (m_target->GetVersion().IsPdfA())
    for (const char* key : {"I", "Interpolate"}) dictionary->DeleteEntry(key);
  // The rest of the content is still copied; Copy reports the loss at the end.
  if (!m_generator->PaintInlineImage(dictionary, image->GetStream())) m_hasLostImage = true;
}

// Text.

void CContentCopier::OnBeginText() {
  CContentParser::OnBeginText();
  m_generator->BeginText();
}

void CContentCopier::OnEndText() {
  CContentParser::OnEndText();
  m_generator->EndText();
}

// The generator ends its text object for what may not stand in one, such as "q"; the source's goes on.
void CContentCopier::ResumeText() {
  // The state's matrix already lies behind the text shown so far. After 5 5 Td and one Courier
  // character, 600 wide at size 10, the new text object starts at 5 + 6 = 11.
  if (!m_generator->IsInText()) m_generator->SetTextMatrix(m_state.textMatrix);
}

void CContentCopier::OnMoveText(double x, double y) {
  CContentParser::OnMoveText(x, y);
  // Moves are relative to the start of the line, and the inherited handler has added this one up.
  // The generator gets the absolute result, so it need not know the moves before.
  m_generator->SetTextMatrix(m_state.textLineMatrix);
}

void CContentCopier::OnSetTextMatrix(const BSE::CMatrix& matrix) {
  CContentParser::OnSetTextMatrix(matrix);
  m_generator->SetTextMatrix(matrix);
}

void CContentCopier::OnSetCharSpacing(double spacing) {
  CContentParser::OnSetCharSpacing(spacing);
  m_generator->SetCharSpacing(spacing);
}

void CContentCopier::OnSetWordSpacing(double spacing) {
  CContentParser::OnSetWordSpacing(spacing);
  m_generator->SetWordSpacing(spacing);
}

void CContentCopier::OnSetHorizontalScaling(double fraction) {
  CContentParser::OnSetHorizontalScaling(fraction);
  m_generator->SetHorizontalScaling(fraction);
}

void CContentCopier::OnSetTextLeading(double leading) {
  CContentParser::OnSetTextLeading(leading);
  m_generator->SetLeading(leading);
}

void CContentCopier::OnSetTextRenderingMode(int mode) {
  CContentParser::OnSetTextRenderingMode(mode);
  m_generator->SetRenderMode(mode);
}

void CContentCopier::OnSetTextRise(double rise) {
  CContentParser::OnSetTextRise(rise);
  m_generator->SetRise(rise);
}

// Text in a font that is missing is shown in the default one, as it is when the source is painted.
void CContentCopier::OnSetFont(const char* name, double size) {
  CContentParser::OnSetFont(name, size);
  CopyResource("Font", name, &CContentCopier::CopyFont);
  // The font is looked up in the target's resources, so it must have been copied there first.
  CFont* font = m_targetResources->GetFont(m_target, name);
  m_generator->SetFont(font ? font : m_target->GetDefaultFont());
  m_generator->SetFontSize(size);
}

void CContentCopier::OnShowText(const COperand& string) {
  // Here the inherited handler comes last, because it moves the text matrix over the string, and
  // ResumeText needs the matrix from before that.
  ResumeText();
  m_generator->ShowString(string.GetText());
  CContentParser::OnShowText(string);
}

void CContentCopier::OnShowTextArray(const COperand* elements, int count) {
  ResumeText();
  // The numbers between the strings go along with them, as the operands are passed on unchanged.
  m_generator->ShowStrings(elements, count);
  CContentParser::OnShowTextArray(elements, count);
}

// Marked content.

void CContentCopier::CopyPropertiesResource(const COperand* properties, int count) {
  // A single name, as in /OC /L BDC, refers to a resource. A dictionary written in place spans
  // several operands and is passed on with the operator, so it needs no entry.
  if (count == 1 && properties->IsName()) CopyResource("Properties", properties->text, &CContentCopier::CopyProperties);
}

void CContentCopier::OnBeginMarkedContent(const char* tag, const COperand* properties, int count) {
  CContentParser::OnBeginMarkedContent(tag, properties, count);
  CopyPropertiesResource(properties, count);
  m_generator->BeginMarkedContent(tag, properties, count);
}

void CContentCopier::OnMarkedContentPoint(const char* tag, const COperand* properties, int count) {
  CopyPropertiesResource(properties, count);
  m_generator->MarkedContentPoint(tag, properties, count);
}

void CContentCopier::OnEndMarkedContent() {
  CContentParser::OnEndMarkedContent();
  m_generator->EndMarkedContent();
}

}  // namespace PDF

// The interpreter's operators for XObjects, inline images, shadings and marked content.
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "image/pdf/image.h"
#include "pdf/content/read/inline_image.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "pdfdoc/interpreter/graphics_operators.h"

namespace PDFDOC {

// Content without a layer is visible, and AllOptionalContent shows every layer without asking the
// document.
bool CContentStreamParser::IsHidden(const PDF::CObjectPtr& layer) const {
  return layer && !(m_options & AllOptionalContent) && !m_document->IsContentVisible(layer);
}

int CContentStreamParser::PaintXObject(const char* name) {
  // In hidden content the name is not even looked up, so an unknown one goes unreported there.
  if (!IsVisible()) return 1;
  const PDF::CObjectPtr object = m_resources.GetXObject(name);
  if (IsHidden(object["OC"])) return 1;
  if (PDF::EqualsName(object["Subtype"], "Form")) {
    // Stops a form that paints itself, directly or through other forms, before the recursion
    // starts.
    if (object->IsLocked()) return FailWithName(PDF::FormContainsItself, name);
    PaintForm(object);
  } else if (PDF::EqualsName(object["Subtype"], "Image")) {
    PDF::CImage image(object);
    PaintImage(image, false);
  } else if (object->IsStream()) {
    Report(PDF::UnknownXObject, "name", name);  // such as PostScript for printers, which costs only itself
  } else {
    return FailWithName(PDF::UnknownXObject, name);
  }
  return 1;
}

void CContentStreamParser::PaintForm(const PDF::CObjectPtr& form) {
  // Must live until the painter returns: it marks the form as being read, which is what the
  // IsLocked() test in PaintXObject relies on.
  const PDF::CContentParserScope scope(form);
  // The form may read any parameter, so whatever this content has not set itself counts as a
  // dependency on its context.
  const CGraphicsState& state = m_state.MarkAllUsed();
  BSE::CWorkLimit::Spend(state.GetDashCount() * sizeof(double));  // the form gets copies
  // Any Group dictionary will do, whatever its subtype. Overprint, rendering parameters and fill
  // alpha are handed over separately for the group as a whole.
  if (form["Group"]->IsDictionary())
    m_painter->PaintTransparencyGroup(m_resources, form, state, m_state.GetFillOverprint(), m_state.GetRendering(),
                                      m_state.GetFillAlpha());
  else
    m_painter->PaintForm(m_resources, form, state);
}

void CContentStreamParser::PaintImage(PDF::CImage& image, bool inlineImage) {
  // A mask is painted with the current colour and so is allowed in uncolored content too. Other
  // images bring their own colours and are left out there with a trace.
  if (image.GetImageMask()) {
    const CPaintParameters& paint = GetPaint(false, true);
    m_painter->PaintImageMask(m_resources, image, paint, m_state.GetRendering(), inlineImage,
                              GetSmoothness(paint, GetPaint(true, false)));
  } else if (m_colored) {
    m_painter->PaintImage(m_resources, image, m_state.GetFillOverprint(), m_state.GetRendering(), inlineImage,
                          m_state.GetFillAlpha());
  } else {
    BSE::Trace("E", "doc pdf",
               inlineImage ? "Ignoring inline image in uncolored content stream."
                           : "Ignoring image paint operator in uncolored content stream.");
  }
}

int CContentStreamParser::PaintInlineImage() {
  using CReader = PDF::CInlineImageReader;
  CReader reader(m_scanner, m_document, &m_resources);
  // Read even when the content is hidden, because the scanner has to get past the image data
  // before the next operator.
  const CReader::EResult result = reader.Read(m_options & EncodedInlineImages ? CReader::ToCopy : CReader::ToPaint);
  if (result != CReader::Unreadable && IsVisible()) {
    ReportIfShort(reader);
    PDF::CImage image(reader.GetImage());
    if (reader.GetActualSize() > 0) PaintImage(image, true);
  }
  // Only a complete read succeeds. An image that was read in part may have been painted above, and
  // the operator still fails.
  return result == CReader::Done ? 0 : Fail(PDF::WrongOperandCount);
}

int CContentStreamParser::PaintShading(const char* name) {
  if (IsVisible())
    m_painter->PaintShading(m_resources, m_resources.GetShading(name), m_state.GetFillOverprint(),
                            m_state.GetRendering(), m_state.GetFillAlpha(), m_state.GetSmoothness());
  return 1;
}

// Operands are counted from the last one back, so the properties are operand 1 and the tag lies
// below them. In "/OC /Layer BDC" the tag is operand 2.
int CContentStreamParser::MarkContent(int op) {
  if (op == PDF::Op_EMC) {
    m_marks.End();
    return 0;
  }
  const bool hasProperties = op == PDF::Op_BDC || op == PDF::Op_DP;
  if (GetOperandCount() < (hasProperties ? 2 : 1)) return Fail(PDF::WrongOperandCount);
  const PDF::COperand& properties = GetOperand(1);
  int64_t tagDepth = 1;
  if (hasProperties) {
    if (properties.kind != PDF::TokDictEnd && !properties.IsName()) return Fail(PDF::DictionaryExpected);
    // An inline dictionary takes several operands, their number being in its closing one: if that
    // is 4, the tag is operand 5. The sum is checked against the operand count before it is
    // narrowed to int.
    tagDepth += properties.IsName() ? 1 : properties.integer;
    if (tagDepth > GetOperandCount()) return Fail(PDF::WrongOperandCount);
  }
  const PDF::COperand& tag = GetOperand(static_cast<int>(tagDepth));
  if (!tag.IsName()) return Fail(PDF::NameExpected);
  // BMC and BDC call Begin even when nothing is hidden, so that each EMC ends its own section. MP
  // and DP mark a mere point and open none. Only a tag OC with named properties can hide content.
  if (op == PDF::Op_BMC || op == PDF::Op_BDC)
    m_marks.Begin(hasProperties && properties.IsName() && tag.GetText() == "OC" &&
                  IsHidden(m_resources.GetProperties(properties.text)));
  return hasProperties ? 2 : 1;
}

}  // namespace PDFDOC

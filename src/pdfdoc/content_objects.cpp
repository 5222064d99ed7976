// The interpreter's operators for XObjects, inline images, shadings and marked content.
#include "bse/error.h"
#include "bse/error_context.h"
#include "bse/trace.h"
#include "image/image.h"
#include "pdf/content/inline_image.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdf/object/error.h"
#include "pdfdoc/content_stream_parser.h"
#include "pdfdoc/graphics_operators.h"

namespace PDFDOC {

int CContentStreamParser::PaintXObject() {
  const char* name = GetNameOperand();
  if (!name) return Fail(GetOperandCount() ? 0x80410507 : 0x80410503);
  // Hidden content stops before the lookup, so a missing or unknown XObject is an error only where
  // it would be painted.
  if (!IsVisible()) return 1;
  const PDF::CObjectPtr object = m_resources.GetXObject(name);
  if (!(m_options & kAllOptionalContent))
    if (const PDF::CObjectPtr layer = object["OC"]; layer && !m_document->IsContentVisible(layer)) return 1;

  if (PDF::EqualsName(object["Subtype"], "Form")) {
    // PaintForm holds a lock while a form is painted, so a form that paints itself, directly or
    // through another, ends here instead of recursing without end.
    if (object->IsLocked()) return FailWithName(0x8041080E, name);
    PaintForm(object);
  } else if (PDF::EqualsName(object["Subtype"], "Image")) {
    PDF::CImage image(object);
    PaintImage(image, false);
  } else {
    return FailWithName(0x8041050F, name);
  }
  return 1;
}

void CContentStreamParser::PaintForm(const PDF::CObjectPtr& form) {
  const PDF::CObjectLock lock(form);  // also marks the form as being inside of
  // The form inherits the whole state and may use any of it, so every parameter counts as used.
  const CGraphicsState& state = m_state.MarkAllUsed();
  if (form["Group"]->IsDictionary())
    m_painter->PaintTransparencyGroup(m_resources, form, state, m_state.GetFillOverprint(), m_state.GetRendering(),
                                      m_state.GetFillAlpha());
  else
    m_painter->PaintForm(m_resources, form, state);
}

void CContentStreamParser::PaintImage(PDF::CImage& image, bool inlineImage) {
  // Masks come first because they are painted in the current colour and so are allowed in
  // uncoloured content, where images with colours of their own are dropped.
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
  PDF::CInlineImageReader reader(m_scanner, m_document, m_resources);
  if (!reader.ReadDictionary([this](const PDF::COperand& token) { return ReadObject(token); })) return Fail(0x80410503);
  // Read even if hidden, or the scanner would go on in the middle of the image data.
  const auto result = reader.ReadData(true);
  if (result == PDF::CInlineImageReader::kUndecodable) return Fail(0x80410503);
  if (IsVisible()) {
    // Short data is reported but still painted: with 60 of 100 bytes l1 is 100 and l2 is 60. With
    // 0 bytes there is only the report.
    if (reader.GetActualSize() < reader.GetExpectedSize()) {
      auto error = new PDF::CError(0x80410218);
      error->SetProperty("l1", reader.GetExpectedSize());
      error->SetProperty("l2", reader.GetActualSize());
      BSE::ReportError(GetErrorContext(), error);
    }
    if (reader.GetActualSize() > 0) {
      PDF::CImage image(reader.GetImage());
      PaintImage(image, true);
    }
  }
  return result == PDF::CInlineImageReader::kDone ? 0 : Fail(0x80410503);
}

int CContentStreamParser::PaintShading() {
  const char* name = GetNameOperand();
  if (!name) return Fail(GetOperandCount() ? 0x80410507 : 0x80410503);
  if (IsVisible())
    m_painter->PaintShading(m_resources, m_resources.GetShading(name), m_state.GetFillOverprint(),
                            m_state.GetRendering(), m_state.GetFillAlpha(), m_state.GetSmoothness());
  return 1;
}

// Layers can hide what is inside them, and nothing further inside can show it again.
int CContentStreamParser::BeginMarkedContent(bool hasProperties, bool point) {
  const int count = GetOperandCount();
  if (count < 1) return Fail(0x80410503);
  const PDF::COperand& properties = GetOperand(1);
  // Operands are counted from the last, starting at 1. For /OC /L BDC the properties are 1 and the
  // tag is 2; an inline dictionary spanning 4 operands puts the tag at 5, and fewer than 5
  // operands fail.
  int64_t tagDepth = 1;
  if (hasProperties) {
    if (properties.kind != PDF::kTokenDictionaryEnd && !properties.IsName()) return Fail(0x80410509);
    tagDepth += properties.IsName() ? 1 : properties.integer;
    if (tagDepth > count) return Fail(0x80410503);
  }
  const PDF::COperand& tag = GetOperand(static_cast<int>(tagDepth));
  if (!tag.IsName()) return Fail(0x80410507);
  if (!point) {
    // Counted only after the checks, and not for points, which have no EMC to end them.
    ++m_markedLevel;
    // The IsVisible test keeps m_hiddenLevel at the outermost hidden level. With levels 1 and 2
    // both hidden it stays 1; if 2 replaced it, ending 2 would show the rest of 1.
    if (hasProperties && properties.IsName() && tag.GetText() == "OC" && IsVisible() &&
        !(m_options & kAllOptionalContent)) {
      const PDF::CObjectPtr layer = m_resources.GetProperties(properties.text);
      if (layer && !m_document->IsContentVisible(layer)) m_hiddenLevel = m_markedLevel;
    }
  }
  return hasProperties ? 2 : 1;
}

// An end without a beginning is ignored, so the level never goes below 0, the value that stands
// for nothing hidden in m_hiddenLevel.
void CContentStreamParser::EndMarkedContent() {
  if (m_markedLevel == 0) return;
  if (m_hiddenLevel == m_markedLevel) m_hiddenLevel = 0;
  --m_markedLevel;
}

}  // namespace PDFDOC

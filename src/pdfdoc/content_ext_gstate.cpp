// The interpreter's operator for graphics-state parameter dictionaries.
#include <cstring>
#include <string_view>

#include "bse/error.h"
#include "bse/trace.h"
#include "font/font.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/content_stream_parser.h"
#include "pdfdoc/graphics_operators.h"

namespace PDFDOC {

void CContentStreamParser::ReportUnsupported(const char* feature) { Report(0x80300050, "feature", feature); }

// Applies one parameter dictionary to m_state and returns the number of operands taken, here 1 for
// the name. A resource that is no dictionary changes nothing and isn't an error.
int CContentStreamParser::SetExtGState() {
  const char* name = GetNameOperand();
  if (!name) return Fail(GetOperandCount() ? 0x80410507 : 0x80410503);
  const PDF::CObjectPtr dictionary = m_resources.GetExtGState(name);
  if (!dictionary->IsDictionary()) return 1;

  // The newer form of a parameter wins over the older one, whatever their order.
  PDF::CObjectPtr transfer = dictionary["TR2"] ? dictionary["TR2"] : dictionary["TR"];
  PDF::CObjectPtr black = dictionary["BG2"] ? dictionary["BG2"] : dictionary["BG"];
  PDF::CObjectPtr undercolor = dictionary["UCR2"] ? dictionary["UCR2"] : dictionary["UCR"];

  // Keys are applied in the order of the dictionary. TR, BG, UCR, OP and op wait until after the
  // loop because their result can depend on two keys at once; unknown keys are passed over.
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i)) {
    const std::string_view key = dictionary->GetKey(i);
    const PDF::CObjectPtr value = dictionary->GetValue(i);
    if (key == "LW")
      m_state.SetLineWidth(value->GetRealValue());
    else if (key == "LC" || key == "LJ") {
      const int64_t style = value->GetIntegerValue();
      // Tested as 64 bits before the cast, which could turn 4294967297 into 1. A bad style keeps
      // the current one and goes on with the next key.
      if (style < 0 || style > 2) continue;
      if (key == "LC")
        m_state.SetLineCap(static_cast<int>(style));
      else
        m_state.SetLineJoin(static_cast<int>(style));
    } else if (key == "ML")
      m_state.SetMiterLimit(value->GetRealValue());
    else if (key == "D") {
      if (value->GetSize() != 2) continue;
      const PDF::CObjectPtr values = value[0];
      // SetDash returns the room for the lengths, which the loop fills: [[3 2] 0] calls SetDash(2,
      // 0), then writes 3 and 2. A first element that is no array gives -1, and a null result
      // skips the loop.
      double* dash = m_state.SetDash(values->IsArray() ? values->GetSize() : -1, value[1]->GetRealValue());
      for (int j = 0; dash && j < values->GetSize(); ++j) dash[j] = values[j]->GetRealValue();
    } else if (key == "RI")
      m_state.SetRenderingIntent(value->GetName());
    else if (key == "OPM")
      m_state.SetOverprintMode(static_cast<int>(value->GetIntegerValue()));
    else if (key == "Font") {
      // Ends the operator: parameters set so far stay, while later keys and those after the loop
      // aren't applied.
      if (!SetExtGStateFont(value)) return FailWithName(0x8041050B, name);
    } else if (key == "HT") {
      if (!PDF::EqualsName(value, "Default")) ReportUnsupported("half tone");
    } else if (key == "FL")
      m_state.SetFlatness(value->GetRealValue());
    else if (key == "SM")
      m_state.SetSmoothness(value->GetRealValue());
    else if (key == "SA")
      m_state.SetStrokeAdjustment(value->GetBooleanValue());
    else if (key == "BM")
      m_state.SetBlendMode(value);
    else if (key == "SMask")
      SetExtGStateSoftMask(value);
    else if (key == "CA")
      m_state.SetStrokeAlpha(value->GetRealValue());
    else if (key == "ca")
      m_state.SetFillAlpha(value->GetRealValue());
    else if (key == "AIS")
      m_state.SetAlphaIsShape(value->GetBooleanValue());
    else if (key == "TK")
      m_state.SetTextKnockout(value->GetBooleanValue());
  }

  const PDF::CObjectPtr stroke = dictionary["OP"], fill = dictionary["op"];
  if (stroke) m_state.SetStrokeOverprint(stroke->GetBooleanValue());
  // OP counts for fills too unless op is there: OP true alone sets both, OP true with op false
  // turns on only the stroke one, and op alone leaves strokes as they are.
  if (fill || stroke) m_state.SetFillOverprint((fill ? fill : stroke)->GetBooleanValue());
  if (black && !PDF::EqualsName(black, "Default")) ReportUnsupported("black generation");
  if (undercolor && !PDF::EqualsName(undercolor, "Default")) ReportUnsupported("undercolor removal");
  if (transfer) SetTransferFunction(transfer);
  return 1;
}

// False only if no font is found; a value that isn't an array is logged and otherwise ignored, so
// the operator goes on.
bool CContentStreamParser::SetExtGStateFont(const PDF::CObjectPtr& value) {
  if (!value->IsArray()) {
    BSE::Trace("E", "doc pdf", "Expected array");
    return true;
  }
  const PDF::CObjectPtr entry = value[0];
  PDF::CFont* font = PDF::CFont::Create(m_document, entry);
  if (!font && entry->GetName()) font = m_resources.GetFont(m_document, entry->GetName());
  if (font) m_state.SetFont(font, value[1]->GetRealValue());
  return font != nullptr;
}

void CContentStreamParser::SetExtGStateSoftMask(const PDF::CObjectPtr& value) {
  PDF::CObjectPtr mask;
  if (value->IsDictionary())
    mask = value;
  else if (!value->IsName())
    BSE::Trace("D", "doc pdf", "GS: Soft mask is not dictionary.");
  else if (!PDF::EqualsName(value, "None"))
    BSE::Trace("D", "doc pdf", "GS: Soft mask %s.", value->GetName());
  // The painter comes first: mask is moved away in the next line, and m_state still holds the
  // former mask here. A null mask, from None or an unusable value, means no mask.
  m_painter->SetSoftMask(m_resources, mask, m_state.MarkAllUsed());
  m_state.SetSoftMask(std::move(mask));
}

void CContentStreamParser::SetTransferFunction(const PDF::CObjectPtr& value) {
  if (PDF::EqualsName(value, "Identity") || PDF::EqualsName(value, "Default")) {
    m_state.SetTransferFunctions({});
  } else if (value->IsArray() && value->GetSize() == 4) {
    m_state.SetTransferFunctions({value[0], value[1], value[2], value[3]});
  } else if (value->IsDictionary()) {
    // The same pointer four times, which MakeTransferEntry recognises and turns into one function
    // again.
    m_state.SetTransferFunctions({value, value, value, value});
  } else {
    BSE::Trace("E", "doc pdf", "Invalid transfer function (TR/TR2) parameter");
    // An unusable value doesn't keep the former functions but clears them, as Identity does.
    m_state.SetTransferFunctions({});
  }
}

}  // namespace PDFDOC

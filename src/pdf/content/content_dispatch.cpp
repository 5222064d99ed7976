// From operators and operands to the operations of the content parser.
#include <algorithm>
#include <cmath>

#include "bse/error.h"
#include "bse/error_context.h"
#include "pdf/color/color_space.h"
#include "pdf/content/content_parser.h"
#include "pdf/content/inline_image.h"
#include "pdf/document/document.h"
#include "pdf/object/error.h"

namespace PDF {

int CContentParser::TooFewOperands() {
  Report(0x80410503);
  return kAllOperands;
}

double CContentParser::CheckNumber(double value) {
  if (!m_checkNumbers) return value;
  const bool small = m_document && m_document->GetVersion().GetPart() == 1;
  const double limit = small ? 32767.0 : 2147483647.0;
  if (std::fabs(value) <= limit + (small ? 1e-8 : value < 0 ? 1.0 : 0.0)) return value;
  if (IsReported(0x8000)) Report(small ? 0x0041831F : 0x00418320);
  return value > 0 ? limit : small ? -limit : -limit - 1;
}

bool CContentParser::ReadNumbers(double* values, int count) {
  if (!GetNumbers(values, count)) return false;
  if (m_checkNumbers)
    for (int i = 0; i < count; ++i) values[i] = CheckNumber(values[i]);
  return true;
}

int CContentParser::CallWithName(void (CContentParser::*operation)(const char*)) {
  if (GetOperandCount() < 1) return TooFewOperands();
  if (GetOperand(1).IsName())
    (this->*operation)(GetOperand(1).text);
  else
    Report(0x80410507);
  return 1;
}

int CContentParser::Dispatch(int op) {
  switch (GetOperatorClass(op)) {
    case kPathConstruction:
      return DispatchPath(op);
    case kPathPainting:
      return DispatchPainting(op);
    case kClipping:
      OnSetClipRule(op == kOpWStar);
      OnClip();
      return 0;
    case kTextObject:
      if (op == kOpBT)
        OnBeginText();
      else
        OnEndText();
      return 0;
    case kTextState:
    case kTextPositioning:
      return DispatchText(op);
    case kTextShowing:
      return DispatchShowing(op);
    case kColorOperator:
      return DispatchColor(op);
    case kShadingOperator:
      if (!IsVisible()) return 1;
      m_hasPainted = true;
      return CallWithName(&CContentParser::OnShading);
    case kXObject:
      return IsVisible() ? CallWithName(&CContentParser::OnXObject) : 1;
    case kInlineImage:
      if (op == kOpBI) return ReadInlineImage();
      Report(0x80410502);
      return 0;
    case kMarkedContent:
      return DispatchMarkedContent(op);
    case kCompatibility:
      m_compatibility = op == kOpBX && !(m_document && m_document->GetVersion().IsPdfA());
      return 0;
    default:
      return DispatchState(op);
  }
}

int CContentParser::DispatchPath(int op) {
  double v[6];
  switch (op) {
    case kOp_m:
    case kOp_l: {
      const bool complete = ReadNumbers(v, 2);
      if (complete) m_x = v[0], m_y = v[1];
      if (op == kOp_m)
        OnMoveTo(m_x, m_y);
      else
        OnLineTo(m_x, m_y);
      return complete ? 2 : TooFewOperands();
    }
    case kOp_re: {
      const bool complete = ReadNumbers(v, 4);
      if (complete) m_x = v[0], m_y = v[1];
      OnRectangle(m_x, m_y, complete ? v[2] : 0, complete ? v[3] : 0);
      return complete ? 4 : TooFewOperands();
    }
    case kOp_h:
      OnClosePath();
      return 0;
    default: {
      const int count = op == kOp_c ? 6 : 4;
      if (!ReadNumbers(v, count)) {
        OnCurveTo(m_x, m_y, m_x, m_y, m_x, m_y);
        return TooFewOperands();
      }
      const double x = v[count - 2], y = v[count - 1];
      if (op == kOp_c)
        OnCurveTo(v[0], v[1], v[2], v[3], x, y);
      else if (op == kOp_v)
        OnCurveTo(m_x, m_y, v[0], v[1], x, y);
      else
        OnCurveTo(v[0], v[1], x, y, x, y);
      m_x = x, m_y = y;
      return count;
    }
  }
}

void CContentParser::Paint(void (CContentParser::*paint)()) {
  if (!IsVisible())
    paint = &CContentParser::OnEndPath;
  else
    m_hasPainted = true;
  (this->*paint)();
}

int CContentParser::DispatchPainting(int op) {
  if (op == kOp_s || op == kOp_b || op == kOp_bStar) OnClosePath();
  switch (op) {
    case kOpS:
    case kOp_s:
      Paint(&CContentParser::OnStroke);
      break;
    case kOp_f:
    case kOpF:
    case kOp_fStar:
      OnSetFillRule(op == kOp_fStar);
      Paint(&CContentParser::OnFill);
      break;
    case kOp_n:
      OnEndPath();
      break;
    default:
      OnSetFillRule(op == kOpBStar || op == kOp_bStar);
      Paint(&CContentParser::OnFillStroke);
  }
  return 0;
}

int CContentParser::DispatchState(int op) {
  double v[6];
  switch (op) {
    case kOp_q:
      OnSave();
      return 0;
    case kOpQ:
      OnRestore();
      return 0;
    case kOp_cm:
      if (!ReadNumbers(v, 6)) return TooFewOperands();
      OnConcatMatrix({v[0], v[1], v[2], v[3], v[4], v[5]});
      return 6;
    case kOp_d0:
      if (!ReadNumbers(v, 2)) return TooFewOperands();
      OnSetCharWidth(v[0], v[1]);
      return 2;
    case kOp_d1:
      if (!ReadNumbers(v, 6)) return TooFewOperands();
      m_state.glyphMetricsFromD1 = true;
      OnSetCacheDevice(v[0], v[1], v[2], v[3], v[4], v[5]);
      return 6;
    case kOp_ri:
      return CallWithName(&CContentParser::OnSetRenderingIntent);
    case kOp_gs:
      return CallWithName(&CContentParser::OnSetExtGState);
    case kOpI:
    case kOp_rl:
      Report(0x80410502);
      return kAllOperands;
    default:
      break;
  }
  if (GetOperandCount() < 1) return TooFewOperands();
  const COperand& operand = GetOperand(1);
  double value = operand.real;
  const int64_t integer = operand.GetInteger();
  switch (op) {
    case kOp_w:
    case kOpM:
      value = CheckNumber(value);
      if (value < 0) {
        Report(0x8041050A, "value", value);
        value = 0;
      }
      if (op == kOp_w)
        OnSetLineWidth(value);
      else
        OnSetMiterLimit(value);
      return 1;
    case kOpJ:
    case kOp_j:
      if (integer < 0 || integer > 2)
        Report(0x8041050A, "value", integer);
      else if (op == kOpJ)
        OnSetLineCap(static_cast<int>(integer));
      else
        OnSetLineJoin(static_cast<int>(integer));
      return 1;
    case kOp_i:
      if (!(value >= 0 && value <= 100)) Report(0x8041050A, "value", value);
      OnSetFlatness(value > 0 ? std::min(value, 100.0) : 0.0);
      return 1;
    default:
      break;
  }
  // "d"
  if (GetOperandCount() == 1) {
    OnSetDash(nullptr, 0, value);
    return 1;
  }
  const COperand& end = GetOperand(2);
  if (end.kind != kTokenArrayEnd || end.integer >= GetOperandCount()) {
    Report(0x80410508);
  } else if (end.integer - 2 > CGraphicsState::kMaxDash) {
    Report(0x8041050A, "value", end.integer - 2);
  } else {
    const int count = static_cast<int>(end.integer) - 2;
    double dash[CGraphicsState::kMaxDash];
    for (int i = 0; i < count; ++i) dash[i] = CheckNumber(GetOperand(2 + count - i).real);
    OnSetDash(dash, count, CheckNumber(value));
  }
  return 2;
}

void CContentParser::SetDeviceColor(bool stroke, const char* space, const double* values, int count) {
  DOC::CColor color;
  for (int i = 0; i < count; ++i) color.Add(values[i]);
  if (stroke) {
    OnSetStrokeColorSpaceName(space);
    OnSetStrokeColor(color, nullptr);
  } else {
    OnSetFillColorSpaceName(space);
    OnSetFillColor(color, nullptr);
  }
}

int CContentParser::DispatchColor(int op) {
  double v[4];
  switch (op) {
    case kOpCS:
      return CallWithName(&CContentParser::OnSetStrokeColorSpaceName);
    case kOp_cs:
      return CallWithName(&CContentParser::OnSetFillColorSpaceName);
    case kOpG:
    case kOp_g:
      if (!ReadNumbers(v, 1)) return TooFewOperands();
      SetDeviceColor(op == kOpG, "DeviceGray", v, 1);
      return 1;
    case kOpRG:
    case kOp_rg:
      if (!ReadNumbers(v, 3)) return TooFewOperands();
      SetDeviceColor(op == kOpRG, "DeviceRGB", v, 3);
      return 3;
    case kOpK:
    case kOp_k:
      if (!ReadNumbers(v, 4)) return TooFewOperands();
      SetDeviceColor(op == kOpK, "DeviceCMYK", v, 4);
      return 4;
    default:
      break;
  }
  const bool stroke = op == kOpSC || op == kOpSCN;
  const CColorSpace* space = stroke ? m_state.strokeSpace : m_state.fillSpace;
  if (!space) return TooFewOperands();
  int count = space->GetNumberOfComponents();
  const char* pattern = nullptr;
  if ((op == kOpSCN || op == kOp_scn) && GetOperandCount() > 0 && GetOperand(1).IsName()) {
    pattern = GetOperand(1).text;
    if (!m_context || m_context->resources.GetPattern(pattern)["PaintType"]->GetIntegerValue() != 2) count = 0;
  }
  const int skip = pattern ? 1 : 0;
  if (GetOperandCount() < count + skip) return TooFewOperands();
  DOC::CColor color;
  for (int i = 0; i < count; ++i) color.Add(CheckNumber(GetOperand(count - i + skip).real));
  if (stroke)
    OnSetStrokeColor(color, pattern);
  else
    OnSetFillColor(color, pattern);
  return count + skip;
}

int CContentParser::DispatchText(int op) {
  double v[6];
  switch (op) {
    case kOpTStar:
      OnMoveText(0, m_state.negativeLeading);
      return 0;
    case kOpTd:
    case kOpTD:
      if (!ReadNumbers(v, 2)) return TooFewOperands();
      if (op == kOpTD) OnSetTextLeading(-v[1]);
      OnMoveText(v[0], v[1]);
      return 2;
    case kOpTm:
      if (!ReadNumbers(v, 6)) return TooFewOperands();
      OnSetTextMatrix({v[0], v[1], v[2], v[3], v[4], v[5]});
      return 6;
    case kOpTf:
      if (GetOperandCount() < 2) return TooFewOperands();
      if (GetOperand(2).IsName())
        OnSetFont(GetOperand(2).text, CheckNumber(GetOperand(1).real));
      else
        Report(0x80410507);
      return 2;
    default:
      break;
  }
  if (GetOperandCount() < 1) return TooFewOperands();
  if (op == kOpTr) {
    const int64_t mode = GetOperand(1).GetInteger();
    if (mode < 0 || mode > 7)
      Report(0x8041050A, "value", mode);
    else
      OnSetTextRenderingMode(static_cast<int>(mode));
    return 1;
  }
  const double value = CheckNumber(GetOperand(1).real);
  if (op == kOpTc)
    OnSetCharSpacing(value);
  else if (op == kOpTw)
    OnSetWordSpacing(value);
  else if (op == kOpTL)
    OnSetTextLeading(value);
  else if (op == kOpTs)
    OnSetTextRise(value);
  else
    OnSetHorizontalScaling(value / 100);
  return 1;
}

int CContentParser::DispatchShowing(int op) {
  const int operands = GetOperandCount(), needed = op == kOpNextLineShowSpaced ? 3 : 1;
  if (operands < needed) return TooFewOperands();
  const COperand& top = GetOperand(1);
  const bool shows = m_state.font && m_state.fontSize != 0 && IsVisible();
  if (op == kOpTJ) {
    if (top.kind != kTokenArrayEnd) {
      Report(0x80410508);
      return 1;
    }
    int64_t count = top.integer - 2;
    if (count >= operands) {
      Report(0x8041050A, "value", count);
      count = operands - 1;
    }
    if (count <= 0 || !shows) return 1;
    COperand* elements = &GetOperand(static_cast<int>(count) + 1);
    for (int i = 0; m_checkNumbers && i < count; ++i)
      if (elements[i].IsNumber()) elements[i].real = CheckNumber(elements[i].real);
    OnShowTextArray(elements, static_cast<int>(count));
    m_hasPainted = true;
    return 1;
  }
  if (!top.IsString()) {
    Report(0x80410506);
    return needed;
  }
  if (op == kOpNextLineShowSpaced) {
    OnSetWordSpacing(CheckNumber(GetOperand(3).real));
    OnSetCharSpacing(CheckNumber(GetOperand(2).real));
  }
  if (op != kOpTj) OnMoveText(0, m_state.negativeLeading);
  if (shows && top.length > 0) {
    OnShowText(top);
    m_hasPainted = true;
  }
  return needed;
}

int CContentParser::DispatchMarkedContent(int op) {
  if (op == kOpEMC) {
    OnEndMarkedContent();
    return 0;
  }
  const int operands = GetOperandCount();
  const bool point = op == kOpMP || op == kOpDP;
  auto call = [&](const COperand& tag, const COperand* properties, int count) {
    if (!tag.IsName())
      Report(0x80410507);
    else if (point)
      OnMarkedContentPoint(tag.text, properties, count);
    else
      OnBeginMarkedContent(tag.text, properties, count);
  };
  if (op == kOpMP || op == kOpBMC) {
    if (operands < 1) return TooFewOperands();
    call(GetOperand(1), nullptr, 0);
    return 1;
  }
  if (operands < 2) return TooFewOperands();
  const COperand& properties = GetOperand(1);
  if (properties.kind != kTokenDictionaryEnd && !properties.IsName()) {
    Report(0x80410509);
    return 2;
  }
  const int64_t count = properties.IsName() ? 1 : properties.integer;
  if (count < operands)
    call(GetOperand(static_cast<int>(count) + 1), &GetOperand(static_cast<int>(count)), static_cast<int>(count));
  return 2;
}

int CContentParser::ReadInlineImage() {
  CResources none;
  CInlineImageReader reader(m_scanner, m_document, m_context ? m_context->resources : none);
  if (!reader.ReadDictionary([this](const COperand& token) { return ReadObject(token); })) return 0;
  if (reader.ReadData(false) == CInlineImageReader::kUndecodable || !IsVisible()) return 0;
  if (reader.GetActualSize() < reader.GetExpectedSize()) {
    auto error = new CError(0x80410218);
    error->SetProperty("l1", reader.GetExpectedSize());
    error->SetProperty("l2", reader.GetActualSize());
    BSE::ReportError(GetErrorContext(), error);
  }
  if (reader.GetActualSize() > 0) {
    m_hasPainted = true;
    OnInlineImage(reader.GetImage());
  }
  return 0;
}

}  // namespace PDF

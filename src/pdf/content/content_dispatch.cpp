// From operators and operands to the operations of the content parser.
#include <algorithm>
#include <cmath>

#include "pdf/color/color_space.h"
#include "pdf/content/content_parser.h"
#include "pdf/content/inline_image.h"
#include "pdf/document/document.h"

namespace PDF {

// The result of this and of the dispatching methods tells how many operands the operator takes up.
// One that lacks operands takes all there are, so that the leftovers can't pass for operands of
// the next operator.
int CContentParser::TooFewOperands() {
  Report(kWrongOperandCount);
  return kAllOperands;
}

// Brings a number into the range allowed and reports it if it was outside. For PDF/A-1 the limits
// are -32767 and 32767, so 40000 becomes 32767; otherwise they are those of 32-bit integers. The
// slack lets rounding errors at the limit pass unreported.
double CContentParser::CheckNumber(double value) {
  if (!m_checkNumbers) return value;
  const bool small = m_document && m_document->GetVersion().GetPart() == 1;  // the limits of PDF/A-1
  const double max = small ? INT16_MAX : INT32_MAX, min = small ? -max : INT32_MIN, slack = small ? 1e-8 : 0.0;
  // Comparing for "inside" also catches a value that is not a number: it fails both tests and ends
  // up as the minimum.
  if (value >= min - slack && value <= max + slack) return value;
  Report(small ? kNumberAbove15Bits : kNumberAbove31Bits);
  return value > 0 ? max : min;
}

bool CContentParser::ReadNumbers(double* values, int count) {
  if (!GetNumbers(values, count)) return false;
  if (m_checkNumbers)
    for (int i = 0; i < count; ++i) values[i] = CheckNumber(values[i]);
  return true;
}

int CContentParser::CallWithName(void (CContentParser::*operation)(const char*)) {
  // GetOperand counts from the top of the stack, so 1 is the operand written last. A wrong type is
  // reported but still taken up, and the operation is left out.
  if (GetOperandCount() < 1) return TooFewOperands();
  if (GetOperand(1).IsName())
    (this->*operation)(GetOperand(1).text);
  else
    Report(kNameExpected);
  return 1;
}

int CContentParser::Dispatch(int op) {
  switch (GetOperatorClass(op)) {
    case kPathConstruction:
      return DispatchPath(op);
    case kPathPainting:
      return DispatchPainting(op);
    case kClipping:
      // The rule has to be known before OnClip; true stands for even-odd.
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
      // Hidden content skips the operation but still takes up its operand, just as XObjects do
      // below.
      if (!IsVisible()) return 1;
      m_hasPainted = true;
      return CallWithName(&CContentParser::OnShading);
    case kXObject:
      return IsVisible() ? CallWithName(&CContentParser::OnXObject) : 1;
    case kInlineImage:
      // BI reads the whole image, so the other operators of this class turn up here only when they
      // stand alone.
      if (op == kOpBI) return ReadInlineImage();
      Report(kInvalidOperator);
      return 0;
    case kMarkedContent:
      return DispatchMarkedContent(op);
    case kCompatibility:
      // BX has no effect in PDF/A files, and any EX ends the section, as nesting isn't counted.
      m_compatibility = op == kOpBX && !(m_document && m_document->GetVersion().IsPdfA());
      return 0;
    default:
      return DispatchState(op);
  }
}

int CContentParser::DispatchPath(int op) {
  double values[CPathPen::kMaxOperands];
  const int count = CPathPen::GetOperandCount(op);
  if (!ReadNumbers(values, count)) {
    // Without its operands the segment is still handed to the pen, which gets no numbers to draw
    // it with.
    m_pen.DrawInPlace(op, CPathCalls{*this});
    return TooFewOperands();
  }
  m_pen.Draw(op, values, CPathCalls{*this});
  return count;
}

void CContentParser::Paint(void (CContentParser::*paint)()) {
  // A hidden path must still be ended, or its segments would run into the next one. OnEndPath does
  // so without painting and leaves m_hasPainted alone.
  if (!IsVisible())
    paint = &CContentParser::OnEndPath;
  else
    m_hasPainted = true;
  (this->*paint)();
}

int CContentParser::DispatchPainting(int op) {
  // These three are the closing forms of S, B and B*, so the path is closed before anything is
  // painted.
  if (op == kOp_s || op == kOp_b || op == kOp_bStar) OnClosePath();
  switch (op) {
    case kOpS:
    case kOp_s:
      Paint(&CContentParser::OnStroke);
      break;
    case kOp_f:
    case kOpF:
    case kOp_fStar:
      // Set for each fill, so that the even-odd rule of an earlier f* can't carry over to a plain
      // f.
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
  // Room for the largest case, the six numbers of cm and d1.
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
      // Set before the call, so that OnSetCacheDevice already sees it in the state.
      m_state.glyphMetricsFromD1 = true;
      OnSetCacheDevice(v[0], v[1], v[2], v[3], v[4], v[5]);
      return 6;
    case kOp_ri:
      return CallWithName(&CContentParser::OnSetRenderingIntent);
    case kOp_gs:
      return CallWithName(&CContentParser::OnSetExtGState);
    case kOpI:
    case kOp_rl:
      Report(kInvalidOperator);
      return kAllOperands;
    default:
      // What remains are the line parameters, and each needs at least one operand.
      if (GetOperandCount() < 1) return TooFewOperands();
      return op == kOp_d ? DispatchDash() : DispatchLineParameter(op);
  }
}

int CContentParser::DispatchLineParameter(int op) {
  if (op == kOpJ || op == kOp_j) {
    // A style out of range is reported and leaves the current one as it is.
    if (const int64_t style = GetOperand(1).GetInteger(); !IsLineStyle(style))
      Report(kValueOutOfRange, "value", style);
    else if (op == kOpJ)
      OnSetLineCap(static_cast<int>(style));
    else
      OnSetLineJoin(static_cast<int>(style));
    return 1;
  }
  // Flatness skips the check of numbers, because the next line bounds it on both sides. Line width
  // and miter limit are bounded only from below there: a width of -2 is reported and becomes 0.
  const double value = op == kOp_i ? GetOperand(1).real : CheckNumber(GetOperand(1).real);
  const double allowed = std::max(op == kOp_i ? std::min(value, kMaxFlatness) : value, 0.0);
  if (allowed != value) Report(kValueOutOfRange, "value", value);
  if (op == kOp_i)
    OnSetFlatness(allowed);
  else if (op == kOp_w)
    OnSetLineWidth(allowed);
  else
    OnSetMiterLimit(allowed);
  return 1;
}

int CContentParser::DispatchDash() {
  const double phase = CheckNumber(GetOperand(1).real);
  // With the phase alone there is no array to read, and the line becomes solid.
  if (GetOperandCount() == 1) {
    OnSetDash(nullptr, 0, phase);
    return 1;
  }
  const auto array = GetArray(2);
  if (!array) {
    Report(kArrayExpected);
  } else if (array->size() > CGraphicsState::kMaxDash) {
    // The buffer below has kMaxDash places. A longer array is refused as a whole, and the dash in
    // force stays.
    Report(kValueOutOfRange, "value", int64_t(array->size()));
  } else {
    double dash[CGraphicsState::kMaxDash];
    std::ranges::transform(*array, dash, [this](const COperand& element) { return CheckNumber(element.real); });
    OnSetDash(dash, static_cast<int>(array->size()), phase);
  }
  return 2;
}

int CContentParser::DispatchColor(int op) {
  switch (op) {
    case kOpCS:
      return CallWithName(&CContentParser::OnSetStrokeColorSpaceName);
    case kOp_cs:
      return CallWithName(&CContentParser::OnSetFillColorSpaceName);
    case kOpG:
    case kOp_g:
      return DispatchDeviceColor(op == kOpG, "DeviceGray", 1);
    case kOpRG:
    case kOp_rg:
      return DispatchDeviceColor(op == kOpRG, "DeviceRGB", 3);
    case kOpK:
    case kOp_k:
      return DispatchDeviceColor(op == kOpK, "DeviceCMYK", 4);
    default:
      return DispatchColorInSpace(op == kOpSC || op == kOpSCN, op == kOpSCN || op == kOp_scn);
  }
}

int CContentParser::DispatchDeviceColor(bool stroke, const char* space, int count) {
  DOC::CColor color;
  color.SetCount(count);
  // The numbers are read before anything is set, so a lack of operands leaves both space and
  // colour untouched.
  if (!ReadNumbers(color.GetComponents(), count)) return TooFewOperands();
  if (stroke) {
    // The space comes first, since the colour that follows is understood in it.
    OnSetStrokeColorSpaceName(space);
    OnSetStrokeColor(color, nullptr);
  } else {
    OnSetFillColorSpaceName(space);
    OnSetFillColor(color, nullptr);
  }
  return count;
}

int CContentParser::DispatchColorInSpace(bool stroke, bool patterns) {
  const CColorSpace* space = stroke ? m_state.strokeSpace : m_state.fillSpace;
  // The space decides how many operands there are to read, so nothing can be read without one.
  if (!space) return TooFewOperands();
  // Only SCN and scn accept a pattern, whose name is written last and so lies on top of the stack.
  const char* pattern = patterns && GetOperandCount() > 0 && GetOperand(1).IsName() ? GetOperand(1).text : nullptr;
  // A coloured pattern stands alone; an uncoloured one has the components of its colour before the
  // name.
  const bool hasComponents = !pattern || (m_context && IsUncoloredPattern(m_context->resources.GetPattern(pattern)));
  const int count = hasComponents ? space->GetNumberOfComponents() : 0, items = count + (pattern ? 1 : 0);
  if (GetOperandCount() < items) return TooFewOperands();
  DOC::CColor color;
  // Operands are counted from the top but components from the bottom. Three components and a
  // pattern make 4 items, so i = 0, 1, 2 read operands 4, 3 and 2, and the name at 1 is left out.
  for (int i = 0; i < count; ++i) color.Add(CheckNumber(GetOperand(items - i).real));
  if (stroke)
    OnSetStrokeColor(color, pattern);
  else
    OnSetFillColor(color, pattern);
  return items;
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
      // TD also sets the leading, with the opposite sign: "0 -12 TD" sets it to 12 and moves down
      // by 12, and a later T* moves by the same amount.
      if (op == kOpTD) OnSetTextLeading(-v[1]);
      OnMoveText(v[0], v[1]);
      return 2;
    case kOpTm:
      if (!ReadNumbers(v, 6)) return TooFewOperands();
      OnSetTextMatrix({v[0], v[1], v[2], v[3], v[4], v[5]});
      return 6;
    case kOpTf:
      if (GetOperandCount() < 2) return TooFewOperands();
      // The size is written last, so it is operand 1 and the font's name is operand 2.
      if (GetOperand(2).IsName())
        OnSetFont(GetOperand(2).text, CheckNumber(GetOperand(1).real));
      else
        Report(kNameExpected);
      return 2;
    default:
      return GetOperandCount() < 1 ? TooFewOperands() : DispatchTextParameter(op);
  }
}

int CContentParser::DispatchTextParameter(int op) {
  if (op == kOpTr) {
    const int64_t mode = GetOperand(1).GetInteger();
    if (!IsTextRenderingMode(mode))
      Report(kValueOutOfRange, "value", mode);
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

int CContentParser::DispatchTextArray() {
  const auto elements = GetArray(1);
  if (!elements) {
    // An array whose end is on the stack but whose elements can't be had is reported by its size,
    // not as a missing array.
    if (GetOperand(1).kind == kTokenArrayEnd)
      Report(kValueOutOfRange, "value", GetOperand(1).integer - 2);
    else
      Report(kArrayExpected);
  } else if (!elements->empty() && ShowsText()) {
    for (COperand& element : *elements) element.real = CheckNumber(element.real);
    OnShowTextArray(elements->data(), static_cast<int>(elements->size()));
    m_hasPainted = true;
  }
  return 1;
}

int CContentParser::DispatchShowing(int op) {
  // The operator that sets spacing takes word spacing, character spacing and the string, which are
  // operands 3, 2 and 1.
  const int needed = op == kOpNextLineShowSpaced ? 3 : 1;
  if (GetOperandCount() < needed) return TooFewOperands();
  if (op == kOpTJ) return DispatchTextArray();
  const COperand& top = GetOperand(1);
  // Tested before anything changes, so a wrong operand leaves both the spacing and the line as
  // they were.
  if (!top.IsString()) {
    Report(kStringExpected);
    return needed;
  }
  if (op == kOpNextLineShowSpaced) {
    OnSetWordSpacing(CheckNumber(GetOperand(3).real));
    OnSetCharSpacing(CheckNumber(GetOperand(2).real));
  }
  // The move to the next line happens even if the text is hidden or empty, or the lines after it
  // would stand too high.
  if (op != kOpTj) OnMoveText(0, m_state.negativeLeading);
  if (ShowsText() && top.length > 0) {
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
  // The tag lies below its properties, and the pointer is to the first of count operands that
  // belong to them.
  auto call = [&](const COperand& tag, const COperand* properties, int count) {
    if (!tag.IsName())
      Report(kNameExpected);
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
    Report(kDictionaryExpected);
    return 2;
  }
  // The end of a dictionary holds the number of operands that the dictionary occupies. With a
  // count of 4 its first operand is number 4 and the tag number 5; a name occupies one, so the tag
  // is number 2.
  const int64_t count = properties.IsName() ? 1 : properties.integer;
  // The tag must lie within the stack, hence the strict comparison.
  if (count < operands)
    call(GetOperand(static_cast<int>(count) + 1), &GetOperand(static_cast<int>(count)), static_cast<int>(count));
  return 2;
}

int CContentParser::ReadInlineImage() {
  CInlineImageReader reader(m_scanner, m_document, m_context ? &m_context->resources : nullptr);
  // The image is read even where it is hidden, because the scanner has to get past its data to the
  // next operator.
  if (reader.Read(CInlineImageReader::kAsWritten) == CInlineImageReader::kUnreadable || !IsVisible()) return 0;
  ReportIfShort(reader);
  if (reader.GetActualSize() > 0) {
    m_hasPainted = true;
    OnInlineImage(reader.GetImage());
  }
  return 0;
}

}  // namespace PDF

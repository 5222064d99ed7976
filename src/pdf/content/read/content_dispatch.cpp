// From operators and operands to the operations of the content parser.
#include <algorithm>
#include <cmath>

#include "pdf/color/color_space.h"
#include "pdf/content/read/content_parser.h"
#include "pdf/content/read/inline_image.h"
#include "pdf/document/document.h"

namespace PDF {

// A Dispatch method answers how many operands its operator used, an array or a dictionary counting
// as one. After a wrong count all of them go, so that none is left over for the next operator.
int CContentParser::TooFewOperands() {
  Report(WrongOperandCount);
  return AllOperands;
}

// Clamps a number to the range of the format and reports it. For PDF/A-1 40000 becomes 32767, with
// NumberAbove15Bits; the slack lets a rounding error of up to 1e-8 pass unchanged. Without
// m_checkNumbers nothing is tested.
double CContentParser::CheckNumber(double value) {
  if (!m_checkNumbers) return value;
  const bool small = m_document && m_document->GetVersion().GetPart() == 1;  // the limits of PDF/A-1
  const double max = small ? INT16_MAX : INT32_MAX, min = small ? -max : INT32_MIN, slack = small ? 1e-8 : 0.0;
  if (value >= min - slack && value <= max + slack) return value;
  Report(small ? NumberAbove15Bits : NumberAbove31Bits);
  return value > 0 ? max : min;
}

bool CContentParser::ReadNumbers(double* values, int count) {
  if (!GetNumbers(values, count)) return false;
  if (m_checkNumbers)
    for (int i = 0; i < count; ++i) values[i] = CheckNumber(values[i]);
  return true;
}

// Operands count from the last one written: GetOperand(1) stands right before the operator. A
// wrong type is reported but still uses up the operand.
int CContentParser::CallWithName(void (CContentParser::*operation)(const char*)) {
  if (GetOperandCount() < 1) return TooFewOperands();
  if (GetOperand(1).IsName())
    (this->*operation)(GetOperand(1).text);
  else
    Report(NameExpected);
  return 1;
}

int CContentParser::Dispatch(int op) {
  switch (GetOperatorClass(op)) {
    case PathConstruction:
      return DispatchPath(op);
    case PathPainting:
      return DispatchPainting(op);
    case Clipping:
      OnSetClipRule(op == Op_WStar);
      OnClip();
      return 0;
    case TextObject:
      if (op == Op_BT)
        OnBeginText();
      else
        OnEndText();
      return 0;
    case TextState:
    case TextPositioning:
      return DispatchText(op);
    case TextShowing:
      return DispatchShowing(op);
    case ColorOperator:
      return DispatchColor(op);
    case ShadingOperator:
      // What is hidden is skipped, yet its name counts as used.
      if (!IsVisible()) return 1;
      m_hasPainted = true;
      return CallWithName(&CContentParser::OnShading);
    case XObject:
      return IsVisible() ? CallWithName(&CContentParser::OnXObject) : 1;
    case InlineImage:
      // ReadInlineImage takes in the whole image, so the other operators of this class have no
      // place of their own.
      if (op == Op_BI) return ReadInlineImage();
      Report(InvalidOperator);
      return 0;
    case MarkedContent:
      return DispatchMarkedContent(op);
    case Compatibility:
      return DelimitCompatibility(op);
    default:
      return DispatchState(op);
  }
}

int CContentParser::DispatchPath(int op) {
  double values[CPathPen::MaxOperands];
  const int count = CPathPen::GetOperandCount(op);
  if (!ReadNumbers(values, count)) {
    // PutInOrder has already marked the path as open, so the pen is given the operator even
    // without its numbers.
    m_pen.DrawInPlace(op, SPathCalls{*this});
    return TooFewOperands();
  }
  m_pen.Draw(op, values, SPathCalls{*this});
  return count;
}

void CContentParser::Paint(void (CContentParser::*paint)()) {
  // A hidden path must still be ended, or its segments would run into the next path. It does not
  // count as painted.
  if (!IsVisible())
    paint = &CContentParser::OnEndPath;
  else
    m_hasPainted = true;
  (this->*paint)();
}

int CContentParser::DispatchPainting(int op) {
  // Closing comes before painting, as a stroke would otherwise lack the last side.
  if (op == Op_s || op == Op_b || op == Op_bStar) OnClosePath();
  switch (op) {
    case Op_S:
    case Op_s:
      Paint(&CContentParser::OnStroke);
      break;
    case Op_f:
    case Op_F:
    case Op_fStar:
      OnSetFillRule(op == Op_fStar);
      Paint(&CContentParser::OnFill);
      break;
    case Op_n:
      OnEndPath();
      break;
    default:
      OnSetFillRule(op == Op_BStar || op == Op_bStar);
      Paint(&CContentParser::OnFillStroke);
  }
  return 0;
}

int CContentParser::DispatchState(int op) {
  double v[6];
  switch (op) {
    case Op_q:
      OnSave();
      return 0;
    case Op_Q:
      OnRestore();
      return 0;
    case Op_cm:
      if (!ReadNumbers(v, 6)) return TooFewOperands();
      OnConcatMatrix({v[0], v[1], v[2], v[3], v[4], v[5]});
      return 6;
    case Op_d0:
      if (!ReadNumbers(v, 2)) return TooFewOperands();
      OnSetCharWidth(v[0], v[1]);
      return 2;
    case Op_d1:
      if (!ReadNumbers(v, 6)) return TooFewOperands();
      // Set here and not in the handler, so it holds for classes that override OnSetCacheDevice as
      // well.
      m_state.glyphMetricsFromD1 = true;
      OnSetCacheDevice(v[0], v[1], v[2], v[3], v[4], v[5]);
      return 6;
    case Op_ri:
      return CallWithName(&CContentParser::OnSetRenderingIntent);
    case Op_gs:
      return CallWithName(&CContentParser::OnSetExtGState);
    case Op_I:
    case Op_rl:
      // In a compatibility section these are passed over in silence.
      if (m_compatibility == 0) Report(InvalidOperator);
      return AllOperands;
    default:
      if (GetOperandCount() < 1) return TooFewOperands();
      return op == Op_d ? DispatchDash() : DispatchLineParameter(op);
  }
}

int CContentParser::DispatchLineParameter(int op) {
  if (op == Op_J || op == Op_j) {
    // A wrong style is dropped and the old one stays, unlike the numbers below, which are moved to
    // the nearest allowed value.
    if (const int64_t style = GetOperand(1).GetInteger(); !IsLineStyle(style))
      Report(ValueOutOfRange, "value", style);
    else if (op == Op_J)
      OnSetLineCap(static_cast<int>(style));
    else
      OnSetLineJoin(static_cast<int>(style));
    return 1;
  }
  const double value = op == Op_i ? GetOperand(1).real : CheckNumber(GetOperand(1).real);
  // Flatness has both bounds, line width and miter limit just the lower one: a width of -2 is
  // reported and becomes 0.
  const double allowed = std::max(op == Op_i ? std::min(value, MaxFlatness) : value, 0.0);
  if (allowed != value) Report(ValueOutOfRange, "value", value);
  if (op == Op_i)
    OnSetFlatness(allowed);
  else if (op == Op_w)
    OnSetLineWidth(allowed);
  else
    OnSetMiterLimit(allowed);
  return 1;
}

int CContentParser::DispatchDash() {
  const double phase = CheckNumber(GetOperand(1).real);
  // A phase without an array gives a solid line.
  if (GetOperandCount() == 1) {
    OnSetDash(nullptr, 0, phase);
    return 1;
  }
  const auto array = GetArray(2);
  if (!array) {
    Report(ArrayExpected);
  } else if (array->size() > CGraphicsState::MaxDash) {
    // More elements than the state has room for would overrun the buffer below, so the old dash
    // stays.
    Report(ValueOutOfRange, "value", int64_t(array->size()));
  } else {
    double dash[CGraphicsState::MaxDash];
    std::ranges::transform(*array, dash, [this](const COperand& element) { return CheckNumber(element.real); });
    OnSetDash(dash, static_cast<int>(array->size()), phase);
  }
  return 2;
}

int CContentParser::DispatchColor(int op) {
  switch (op) {
    case Op_CS:
      return CallWithName(&CContentParser::OnSetStrokeColorSpaceName);
    case Op_cs:
      return CallWithName(&CContentParser::OnSetFillColorSpaceName);
    case Op_G:
    case Op_g:
      return DispatchDeviceColor(op == Op_G, "DeviceGray", 1);
    case Op_RG:
    case Op_rg:
      return DispatchDeviceColor(op == Op_RG, "DeviceRGB", 3);
    case Op_K:
    case Op_k:
      return DispatchDeviceColor(op == Op_K, "DeviceCMYK", 4);
    default:
      return DispatchColorInSpace(op == Op_SC || op == Op_SCN, op == Op_SCN || op == Op_scn);
  }
}

int CContentParser::DispatchDeviceColor(bool stroke, const char* space, int count) {
  DOC::CColor color;
  color.SetCount(count);
  // The numbers are read before anything is set, so with too few of them the old colour space
  // stays. The space then goes before the colour, which is given in it.
  if (!ReadNumbers(color.GetComponents(), count)) return TooFewOperands();
  if (stroke) {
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
  if (!space) return TooFewOperands();
  const char* pattern = patterns && GetOperandCount() > 0 && GetOperand(1).IsName() ? GetOperand(1).text : nullptr;
  // A pattern with colours of its own comes without components; an uncoloured one needs them
  // before its name. For "0.2 0.4 0.6 /P1 scn" in a space with three components, items is 4, and
  // the loop takes operands 4, 3 and 2, which puts 0.2 first.
  const bool hasComponents = !pattern || (m_context && IsUncoloredPattern(m_context->resources.GetPattern(pattern)));
  const int count = hasComponents ? space->GetNumberOfComponents() : 0, items = count + (pattern ? 1 : 0);
  if (GetOperandCount() < items) return TooFewOperands();
  DOC::CColor color;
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
    case Op_TStar:
      // The state keeps the leading negated, ready to serve as the vertical offset.
      OnMoveText(0, m_state.negativeLeading);
      return 0;
    case Op_Td:
    case Op_TD:
      if (!ReadNumbers(v, 2)) return TooFewOperands();
      // "0 -14 TD" sets a leading of 14, so that a following T* goes down by 14 again.
      if (op == Op_TD) OnSetTextLeading(-v[1]);
      OnMoveText(v[0], v[1]);
      return 2;
    case Op_Tm:
      if (!ReadNumbers(v, 6)) return TooFewOperands();
      OnSetTextMatrix({v[0], v[1], v[2], v[3], v[4], v[5]});
      return 6;
    case Op_Tf:
      if (GetOperandCount() < 2) return TooFewOperands();
      if (GetOperand(2).IsName())
        OnSetFont(GetOperand(2).text, CheckNumber(GetOperand(1).real));
      else
        Report(NameExpected);
      return 2;
    default:
      return GetOperandCount() < 1 ? TooFewOperands() : DispatchTextParameter(op);
  }
}

int CContentParser::DispatchTextParameter(int op) {
  if (op == Op_Tr) {
    const int64_t mode = GetOperand(1).GetInteger();
    if (!IsTextRenderingMode(mode))
      Report(ValueOutOfRange, "value", mode);
    else
      OnSetTextRenderingMode(static_cast<int>(mode));
    return 1;
  }
  // What is left for the last branch is Tz, given in percent: 80 becomes 0.8.
  const double value = CheckNumber(GetOperand(1).real);
  if (op == Op_Tc)
    OnSetCharSpacing(value);
  else if (op == Op_Tw)
    OnSetWordSpacing(value);
  else if (op == Op_TL)
    OnSetTextLeading(value);
  else if (op == Op_Ts)
    OnSetTextRise(value);
  else
    OnSetHorizontalScaling(value / 100);
  return 1;
}

int CContentParser::DispatchTextArray() {
  const auto elements = GetArray(1);
  if (!elements) {
    // The array is there but GetArray did not give its elements; the size reported leaves out the
    // two brackets.
    if (GetOperand(1).kind == TokArrayEnd)
      Report(ValueOutOfRange, "value", GetOperand(1).integer - 2);
    else
      Report(ArrayExpected);
  } else if (!elements->empty() && ShowsText()) {
    for (COperand& element : *elements) element.real = CheckNumber(element.real);
    OnShowTextArray(elements->data(), static_cast<int>(elements->size()));
    m_hasPainted = true;
  }
  return 1;
}

int CContentParser::DispatchShowing(int op) {
  const int needed = op == Op_DoubleQuote ? 3 : 1;
  if (GetOperandCount() < needed) return TooFewOperands();
  if (op == Op_TJ) return DispatchTextArray();
  const COperand& top = GetOperand(1);
  // Checked before the spacing is set and the line moved, so a wrong operand changes nothing.
  if (!top.IsString()) {
    Report(StringExpected);
    return needed;
  }
  if (op == Op_DoubleQuote) {
    // With 2 0.5 (a b) before the operator, word spacing becomes 2 and character spacing 0.5.
    OnSetWordSpacing(CheckNumber(GetOperand(3).real));
    OnSetCharSpacing(CheckNumber(GetOperand(2).real));
  }
  // Hidden or empty text still moves to the next line, or the lines after it would stand too high.
  if (op != Op_Tj) OnMoveText(0, m_state.negativeLeading);
  if (ShowsText() && top.length > 0) {
    OnShowText(top);
    m_hasPainted = true;
  }
  return needed;
}

int CContentParser::DispatchMarkedContent(int op) {
  if (op == Op_EMC) {
    OnEndMarkedContent();
    return 0;
  }
  const int operands = GetOperandCount();
  const bool point = op == Op_MP || op == Op_DP;
  auto call = [&](const COperand& tag, const COperand* properties, int count) {
    if (!tag.IsName())
      Report(NameExpected);
    else if (point)
      OnMarkedContentPoint(tag.text, properties, count);
    else
      OnBeginMarkedContent(tag.text, properties, count);
  };
  if (op == Op_MP || op == Op_BMC) {
    if (operands < 1) return TooFewOperands();
    call(GetOperand(1), nullptr, 0);
    return 1;
  }
  if (operands < 2) return TooFewOperands();
  const COperand& properties = GetOperand(1);
  if (properties.kind != TokDictEnd && !properties.IsName()) {
    Report(DictionaryExpected);
    return 2;
  }
  // The integer of a dictionary end counts the operands that the dictionary takes up, so the tag
  // lies one below them. With a count of 4 the tag is operand 5, and the properties point to
  // operand 4, the first of the dictionary.
  const int64_t count = properties.IsName() ? 1 : properties.integer;
  // Without an operand left for the tag nothing is called.
  if (count < operands)
    call(GetOperand(static_cast<int>(count) + 1), &GetOperand(static_cast<int>(count)), static_cast<int>(count));
  return 2;
}

int CContentParser::ReadInlineImage() {
  CInlineImageReader reader(m_scanner, m_document, m_context ? &m_context->resources : nullptr);
  // The image is read even when hidden, because the scanner has to get past its data. Thus Read
  // must stay first in the condition.
  if (reader.Read(CInlineImageReader::AsWritten) == CInlineImageReader::Unreadable || !IsVisible()) return 0;
  ReportIfShort(reader);
  if (reader.GetActualSize() > 0) {
    m_hasPainted = true;
    OnInlineImage(reader.GetImage());
  }
  return 0;
}

}  // namespace PDF

// The interpreter's operators for the graphics state, paths and colours.
#include <cmath>

#include "bse/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/content_stream_parser.h"
#include "pdfdoc/graphics_operators.h"

namespace PDFDOC {
namespace {

constexpr size_t kMaxLevels = 99;

bool IsShadingPattern(const CPaintParameters& paint) {
  return paint.pattern && paint.pattern["PatternType"]->GetIntegerValue() == 2;
}

}  // namespace

void CContentStreamParser::SaveState() {
  if (m_depth == kMaxLevels) {
    BSE::Trace("E", "doc pdf", "ERROR: Graphics state stack overflow");
    Report(0x80410511);
    return;
  }
  if (m_depth == m_saved.size())
    m_saved.push_back(std::make_unique<CGraphicsState>(m_state));
  else
    *m_saved[m_depth] = m_state;
  ++m_depth;
  m_painter->SaveGraphicsState();
}

bool CContentStreamParser::RestoreState() {
  if (m_depth == 0) return false;
  m_state = *m_saved[--m_depth];
  return true;
}

int CContentStreamParser::SetMatrix() {
  BSE::CMatrix matrix;
  if (!GetNumbers(&matrix.a, 6)) return Fail(0x80410503);
  if (!matrix.IsIdentity()) {
    m_state.ConcatSoftMaskMatrix(matrix);
    m_painter->ConcatMatrix(matrix);
  }
  return 6;
}

int CContentStreamParser::SetLineParameter(int op) {
  if (GetOperandCount() < 1) return Fail(0x80410503);
  const PDF::COperand& operand = GetOperand(1);
  const double value = operand.real;
  const int64_t integer = operand.GetInteger();
  switch (op) {
    case PDF::kOp_w:
      if (value < 0) return FailWithValue(value);
      m_state.SetLineWidth(value);
      break;
    case PDF::kOpM:
      if (value < 0) return FailWithValue(value);
      m_state.SetMiterLimit(value);
      break;
    case PDF::kOpJ:
    case PDF::kOp_j:
      if (integer < 0 || integer > 2) return FailWithValue(value);
      if (op == PDF::kOpJ)
        m_state.SetLineCap(static_cast<int>(integer));
      else
        m_state.SetLineJoin(static_cast<int>(integer));
      break;
    case PDF::kOp_i:
      if (!(value >= 0 && value <= 100)) return FailWithValue(value);
      m_state.SetFlatness(value);
      break;
    default:
      if (!operand.IsName()) return Fail(0x80410507);
      m_state.SetRenderingIntent(operand.text);
  }
  return 1;
}

int CContentStreamParser::SetDash() {
  const int count = GetOperandCount();
  if (count < 1) return Fail(0x80410503);
  const double phase = GetOperand(1).real;
  if (count == 1) {
    m_state.SetDash(0, phase);
    return 1;
  }
  const PDF::COperand& end = GetOperand(2);
  if (end.kind != PDF::kTokenArrayEnd || end.integer >= count) return Fail(0x80410508);
  const int values = static_cast<int>(end.integer) - 2;
  double* dash = m_state.SetDash(values, phase);
  for (int i = 0; i < values; ++i) dash[i] = GetOperand(2 + values - i).real;
  return 2;
}

int CContentStreamParser::ConstructPath(int op) {
  double v[6];
  if (m_path.IsEmpty() && op != PDF::kOp_m && op != PDF::kOp_re) {
    if (op == PDF::kOp_h) return 0;
    Report(0x80410514);
    m_path.MoveTo(0, 0);
    m_x = m_y = 0;
  }
  switch (op) {
    case PDF::kOp_m:
    case PDF::kOp_l: {
      const bool complete = GetNumbers(v, 2);
      if (complete) m_x = v[0], m_y = v[1];
      if (op == PDF::kOp_m)
        m_path.MoveTo(m_x, m_y);
      else
        m_path.LineTo(m_x, m_y);
      return complete ? 2 : Fail(0x80410503);
    }
    case PDF::kOp_h:
      m_path.ClosePath();
      return 0;
    case PDF::kOp_re: {
      const bool complete = GetNumbers(v, 4);
      if (complete) m_x = v[0], m_y = v[1];
      m_path.AddRect(m_x, m_y, complete ? v[2] : 0, complete ? v[3] : 0);
      return complete ? 4 : Fail(0x80410503);
    }
    default: {
      const int count = op == PDF::kOp_c ? 6 : 4;
      if (!GetNumbers(v, count)) {
        m_path.Bezier3To(m_x, m_y, m_x, m_y, m_x, m_y);
        return Fail(0x80410503);
      }
      const double x = v[count - 2], y = v[count - 1];
      if (op == PDF::kOp_c)
        m_path.Bezier3To(v[0], v[1], v[2], v[3], x, y);
      else if (op == PDF::kOp_v)
        m_path.Bezier3To(m_x, m_y, v[0], v[1], x, y);
      else
        m_path.Bezier3To(v[0], v[1], x, y, x, y);
      m_x = x, m_y = y;
      return count;
    }
  }
}

const CPaintParameters& CContentStreamParser::GetPaint(bool stroke, bool wanted) const {
  static const CPaintParameters none;
  if (!wanted) return none;
  if (!m_colored) return m_uncoloredPaint;
  return stroke ? m_state.GetStroke() : m_state.GetFill();
}

const CLineParameters& CContentStreamParser::GetLine(bool wanted) const {
  static const CLineParameters standard;
  return wanted ? m_state.GetLine() : standard;
}

double CContentStreamParser::GetSmoothness(const CPaintParameters& fill, const CPaintParameters& stroke) const {
  return IsShadingPattern(fill) || IsShadingPattern(stroke) ? m_state.GetSmoothness() : -1.0;
}

int CContentStreamParser::PaintPath(bool fill, bool stroke, bool evenOdd, bool close) {
  if (close) m_path.ClosePath();
  if (!IsVisible()) fill = stroke = false;  // the path still clips
  const CPaintParameters &fillPaint = GetPaint(false, fill), &strokePaint = GetPaint(true, stroke);
  m_painter->PaintPath(m_resources, m_path, fillPaint, evenOdd, strokePaint, m_state.GetFlatness(),
                       GetSmoothness(fillPaint, strokePaint), GetLine(stroke), m_clip, m_evenOddClip,
                       m_state.GetRendering());
  m_path.ClearVertices();
  m_clip = false;
  return 0;
}

int CContentStreamParser::SetColorSpace(bool stroke) {
  const char* name = GetNameOperand();
  if (!name) return Fail(GetOperandCount() ? 0x80410507 : 0x80410503);
  PDF::CColorSpace* space = m_resources.GetColorSpace(m_document, name);
  if (!space) return FailWithName(0x8041050C, name);
  if (stroke)
    m_state.SetStrokeColorSpace(space);
  else
    m_state.SetFillColorSpace(space);
  return 1;
}

int CContentStreamParser::SetDeviceColor(bool stroke, int kind, int count) {
  double components[4];
  if (!GetNumbers(components, count)) return Fail(0x80410503);
  m_state.SetColor(stroke, m_document->GetStandardColorSpace(kind), components, count);
  return count;
}

int CContentStreamParser::SetColor(bool stroke, bool patterns) {
  if (GetOperandCount() == 0) return Fail(0x80410503);
  PDF::CObjectPtr pattern;
  const char* name = patterns ? GetNameOperand() : nullptr;
  if (name) {
    pattern = m_resources.GetPattern(name);
    if (!pattern && !stroke) return FailWithName(0x8041050E, name);
  }
  const bool onlyName = name && pattern["PaintType"]->GetIntegerValue() != 2;
  DOC::CColor* color =
      stroke ? m_state.SetStrokePattern(std::move(pattern)) : m_state.SetFillPattern(std::move(pattern));
  if (!color) return Fail(0x80410503);
  if (onlyName) {
    color->Clear();
    return 1;
  }
  const int count = color->GetCount(), skip = name ? 1 : 0;
  if (GetOperandCount() < count + skip) return Fail(0x80410503);
  for (int i = 0; i < count; ++i) color->Set(i, GetOperand(count - i + skip).real);
  return count + skip;
}

}  // namespace PDFDOC

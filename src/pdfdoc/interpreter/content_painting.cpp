// The interpreter's operators for the graphics state, paths and colours.
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/interpreter/content_stream_parser.h"
#include "pdfdoc/interpreter/graphics_operators.h"

namespace PDFDOC {
namespace {

// More levels are a fault of the content, but are kept so that the page comes out right; the deepest are only counted.
constexpr size_t AllowedLevels = 99, SavedLevels = 2048;
constexpr int MaxVertices = 8'000'000;  // of one path; more are left out

}  // namespace

void CContentStreamParser::SaveState() {
  const size_t level = m_depth++;
  // Levels count from 0, so the hundredth open q has level 99. Testing for equality reports the
  // crossing once and not again for each deeper q.
  if (level == AllowedLevels) {
    BSE::Trace("E", "doc pdf", "ERROR: Graphics state stack overflow");
    Report(PDF::StateStackOverflow);
  }
  // Beyond this point the q is only counted and the painter hears nothing. RestoreState makes the
  // same comparison after counting down, so a Q that ends such a level is not passed on either:
  // from depth 2049 it goes to 2048, which is not below SavedLevels.
  if (level >= SavedLevels) return;
  // Each saved level holds its own copy of the dash, so a long dash under many q costs memory by
  // the product. A dash of 1000 entries takes 8000 bytes, and with ten levels open room for 80000
  // is asked. When there is none, the dash is dropped from the current state too, not just from
  // the copy.
  if (const size_t dashBytes = m_state.GetDashCount() * sizeof(double); dashBytes > 0) {
    BSE::CWorkLimit::Spend(dashBytes / 4);
    if (!BSE::CWorkLimit::HasRoomFor(dashBytes * m_depth)) m_state.SetDash(0, 0);
  }
  // Slots stay allocated after a Q, so m_saved may be longer than the depth but is never shorter
  // than the levels to be restored. A new slot is needed just when the level equals the size;
  // otherwise the old one is overwritten.
  if (level == m_saved.size())
    m_saved.push_back(std::make_unique<CGraphicsState>(m_state));
  else
    *m_saved[level] = m_state;
  m_painter->SaveGraphicsState();
}

void CContentStreamParser::RestoreState() {
  // A surplus Q is reported and otherwise ignored; the content goes on with the current state.
  if (m_depth == 0) {
    BSE::Trace("E", "doc pdf", "ERROR: Graphics stack underflow");
    Report(PDF::StateStackUnderflow);
  } else if (--m_depth < SavedLevels) {
    m_state.Restore(*m_saved[m_depth]);
    m_painter->RestoreGraphicsState();
  }
}

int CContentStreamParser::SetMatrix() {
  double v[6];
  if (!GetNumbers(v, 6)) return Fail(PDF::WrongOperandCount);
  // An identity matrix changes nothing, so neither the state nor the painter is troubled with it.
  // Any other one must reach both, or the soft mask's matrix would no longer agree with the
  // painter's.
  if (const BSE::CMatrix matrix{v[0], v[1], v[2], v[3], v[4], v[5]}; matrix != BSE::CMatrix()) {
    m_state.ConcatSoftMaskMatrix(matrix);
    m_painter->ConcatMatrix(matrix);
  }
  return 6;
}

// Needs at least one operand, which SetGeneralState has checked. Operands are numbered from the
// last one backwards, so 1 is the value just before the operator.
int CContentStreamParser::SetLineParameter(int op) {
  const double value = GetOperand(1).real;
  const int64_t style = GetOperand(1).GetInteger();
  const bool isStyle = op == PDF::Op_J || op == PDF::Op_j;
  // The conditional covers the whole rest of the line: J and j are judged by their integer alone,
  // the others must not be negative, and i has an upper limit as well. After a bad value the old
  // setting stays, except that w falls back to width 0.
  if (isStyle ? !PDF::IsLineStyle(style) : value < 0 || (op == PDF::Op_i && value > PDF::MaxFlatness)) {
    // How a line looks is not worth the rest of the page.
    Report(PDF::ValueOutOfRange, "value", value);
    if (op == PDF::Op_w) m_state.SetLineWidth(0);
  } else if (op == PDF::Op_w)
    m_state.SetLineWidth(value);
  else if (op == PDF::Op_M)
    m_state.SetMiterLimit(value);
  else if (op == PDF::Op_J)
    m_state.SetLineCap(static_cast<int>(style));
  else if (op == PDF::Op_j)
    m_state.SetLineJoin(static_cast<int>(style));
  else
    m_state.SetFlatness(value);
  return 1;
}

int CContentStreamParser::SetDash() {
  const double phase = GetOperand(1).real;
  // A lone operand is taken as the phase and the dash pattern becomes empty.
  if (GetOperandCount() == 1) {
    m_state.SetDash(0, phase);
    return 1;
  }
  const auto array = GetArray(2);
  if (!array) return Fail(PDF::ArrayExpected);
  // SetDash makes room for that many entries and answers where they go, so the loop must write
  // exactly as many as the array has.
  double* dash = m_state.SetDash(static_cast<int>(array->size()), phase);
  for (const PDF::COperand& element : *array) *dash++ = element.real;
  return 2;
}

int CContentStreamParser::SetRenderingIntent(const char* name) {
  m_state.SetRenderingIntent(name);
  return 1;
}

int CContentStreamParser::ConstructPath(int op) {
  // Only m and re can begin a path. A lone h has nothing to close and is passed over silently; any
  // other operator is reported and continues from the origin, so "1 1 l" gives the vertices 0,0
  // and 1,1.
  if (m_path.IsEmpty() && op != PDF::Op_m && op != PDF::Op_re) {
    if (op == PDF::Op_h) return 0;
    Report(PDF::MissingPathStart);
    m_pen.MoveToOrigin(m_path);
  }
  double values[PDF::CPathPen::MaxOperands];
  const int count = PDF::CPathPen::GetOperandCount(op);
  if (!GetNumbers(values, count)) return Fail(PDF::WrongOperandCount);
  // The operands of a segment left out are still checked and counted, so the operators after it
  // find theirs as usual. The size is looked at before drawing, so the last segment may go
  // slightly past the limit.
  if (m_path.GetVertexCount() < MaxVertices)
    m_pen.Draw(op, values, m_path);
  else
    BSE::CWorkLimit::NoteLoss();
  return count;
}

// Answers a reference into the state, so it holds only until the state changes. In uncoloured
// content fill and stroke share one paint, whatever colours the content has set.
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

// The smoothness matters to shadings only; -1 is passed when neither paint is a shading pattern.
double CContentStreamParser::GetSmoothness(const CPaintParameters& fill, const CPaintParameters& stroke) const {
  return PDF::IsShadingPattern(fill.pattern) || PDF::IsShadingPattern(stroke.pattern) ? m_state.GetSmoothness() : -1.0;
}

// A hidden path is not painted, but still clips.
int CContentStreamParser::PaintPath(int op) {
  using namespace PDF;
  const bool both = op == Op_B || op == Op_BStar || op == Op_b || op == Op_bStar;
  const bool fill = IsVisible() && (both || op == Op_f || op == Op_F || op == Op_fStar);
  const bool stroke = IsVisible() && (both || op == Op_S || op == Op_s);
  const bool evenOdd = op == Op_fStar || op == Op_BStar || op == Op_bStar;
  // These three close the path themselves, and must do so before the painter sees it so that the
  // closing edge is stroked.
  if (op == Op_s || op == Op_b || op == Op_bStar) m_path.ClosePath();
  const CPaintParameters &fillPaint = GetPaint(false, fill), &strokePaint = GetPaint(true, stroke);
  m_painter->PaintPath(m_resources, m_path, fillPaint, evenOdd, strokePaint, m_state.GetFlatness(),
                       GetSmoothness(fillPaint, strokePaint), GetLine(stroke), m_clip, m_evenOddClip,
                       m_state.GetRendering());
  // Path and pending clip belong to one painting operator. If m_clip stayed set, the next path
  // would clip as well, though no W stood before it.
  m_path.ClearVertices();
  m_clip = false;
  return 0;
}

int CContentStreamParser::SetColor(int op) {
  using namespace PDF;
  switch (op) {
    case Op_CS:
    case Op_cs:
      return SetColorSpace(op == Op_CS);
    case Op_G:
    case Op_g:
      return SetDeviceColor(op == Op_G, DOC::DeviceGray, 1);
    case Op_RG:
    case Op_rg:
      return SetDeviceColor(op == Op_RG, DOC::DeviceRGB, 3);
    case Op_K:
    case Op_k:
      return SetDeviceColor(op == Op_K, DOC::DeviceCMYK, 4);
    // SC, sc, SCN and scn end up here; only the latter two may name a pattern.
    default:
      return SetColorInSpace(op == Op_SC || op == Op_SCN, op == Op_SCN || op == Op_scn);
  }
}

int CContentStreamParser::SetColorSpace(bool stroke) {
  const char* name = GetNameOperand();
  if (!name) return Fail(GetOperandCount() ? PDF::NameExpected : PDF::WrongOperandCount);
  PDF::CColorSpace* space = m_resources.GetColorSpace(m_document, name);
  if (!space) return FailWithName(PDF::UnknownColorSpace, name);
  if (stroke)
    m_state.SetStrokeColorSpace(space);
  else
    m_state.SetFillColorSpace(space);
  return 1;
}

int CContentStreamParser::SetDeviceColor(bool stroke, int kind, int count) {
  // Four is enough for the largest device space, CMYK; a caller with a higher count would overrun
  // the array.
  double components[4];
  if (!GetNumbers(components, count)) return Fail(PDF::WrongOperandCount);
  m_state.SetColor(stroke, m_document->GetStandardColorSpace(kind), components, count);
  return count;
}

int CContentStreamParser::SetColorInSpace(bool stroke, bool patterns) {
  if (GetOperandCount() == 0) return Fail(PDF::WrongOperandCount);
  PDF::CObjectPtr pattern;
  const char* name = patterns ? GetNameOperand() : nullptr;
  if (name) {
    pattern = m_resources.GetPattern(name);
    // An unknown pattern ends the content when filling. When stroking, the null pattern is handed
    // on to the state and the content continues.
    if (!pattern && !stroke) return FailWithName(PDF::UnknownPattern, name);
  }
  // Must be found out before the pattern is moved into the state below, since the pointer is no
  // longer usable after that.
  const bool onlyName = name && !PDF::IsUncoloredPattern(pattern);
  DOC::CColor* color =
      stroke ? m_state.SetStrokePattern(std::move(pattern)) : m_state.SetFillPattern(std::move(pattern));
  if (!color) return Fail(PDF::WrongOperandCount);
  if (onlyName) {
    color->Clear();
    return 1;
  }
  const int count = color->GetCount(), skip = name ? 1 : 0;
  if (GetOperandCount() < count + skip) return Fail(PDF::WrongOperandCount);
  // Operands count from the end, and a pattern name takes place 1. For "1 0 1 /Stencil scn" with
  // three components, skip is 1 and the loop reads operands 4, 3 and 2, which puts them in the
  // order written.
  for (int i = 0; i < count; ++i) color->Set(i, GetOperand(count - i + skip).real);
  return count + skip;
}

}  // namespace PDFDOC

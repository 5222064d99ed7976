// The interpreter's operators for the graphics state, paths and colours.
#include "bse/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/content_stream_parser.h"
#include "pdfdoc/graphics_operators.h"

namespace PDFDOC {
namespace {

// More levels are a fault of the content, but are kept so that the page comes out right; the deepest are only counted.
constexpr size_t kAllowedLevels = 99, kSavedLevels = 2048;
constexpr int kMaxVertices = 8'000'000;  // of one path; more are left out

}  // namespace

// Level n is kept in m_saved[n], and m_depth counts the open levels. The slots stay allocated
// after a restore, so a later save at the same level assigns to the old object instead of making a
// new one.
void CContentStreamParser::SaveState() {
  const size_t level = m_depth++;
  // The test is for equality, so a climb through the levels reports once, at the 100th nested save
  // (level 99), and then goes on.
  if (level == kAllowedLevels) {
    BSE::Trace("E", "doc pdf", "ERROR: Graphics state stack overflow");
    Report(PDF::kStateStackOverflow);
  }
  // From level 2048 on, neither the state nor the painter is saved. RestoreState applies the same
  // limit after counting down, so the painter's saves and restores stay paired.
  if (level >= kSavedLevels) return;
  if (level == m_saved.size())
    m_saved.push_back(std::make_unique<CGraphicsState>(m_state));
  else
    *m_saved[level] = m_state;
  m_painter->SaveGraphicsState();
}

void CContentStreamParser::RestoreState() {
  // A restore without a save is reported and changes nothing; m_depth must not be counted down
  // from zero.
  if (m_depth == 0) {
    BSE::Trace("E", "doc pdf", "ERROR: Graphics stack underflow");
    Report(PDF::kStateStackUnderflow);
  } else if (--m_depth < kSavedLevels) {
    m_state.Restore(*m_saved[m_depth]);
    m_painter->RestoreGraphicsState();
  }
}

int CContentStreamParser::SetMatrix() {
  double v[6];
  if (!GetNumbers(v, 6)) return Fail(PDF::kWrongOperandCount);
  // An identity matrix changes nothing and is not passed on. Any other goes to both sides: the
  // state follows it for the soft mask, the painter for what is drawn.
  if (const BSE::CMatrix matrix{v[0], v[1], v[2], v[3], v[4], v[5]}; matrix != BSE::CMatrix()) {
    m_state.ConcatSoftMaskMatrix(matrix);
    m_painter->ConcatMatrix(matrix);
  }
  return 6;
}

int CContentStreamParser::SetLineParameter(int op) {
  const double value = GetOperand(1).real;
  const int64_t style = GetOperand(1).GetInteger();
  const bool isStyle = op == PDF::kOpJ || op == PDF::kOp_j;
  // Cap and join are checked as integers, the others as real numbers that may be zero but not
  // negative, with an upper limit for flatness. A value that fails is reported, and the state
  // keeps its old one.
  if (isStyle ? !PDF::IsLineStyle(style) : value < 0 || (op == PDF::kOp_i && value > PDF::kMaxFlatness))
    return FailWithValue(value);
  if (op == PDF::kOp_w)
    m_state.SetLineWidth(value);
  else if (op == PDF::kOpM)
    m_state.SetMiterLimit(value);
  else if (op == PDF::kOpJ)
    m_state.SetLineCap(static_cast<int>(style));
  else if (op == PDF::kOp_j)
    m_state.SetLineJoin(static_cast<int>(style));
  else
    m_state.SetFlatness(value);
  return 1;
}

int CContentStreamParser::SetDash() {
  const double phase = GetOperand(1).real;
  // A lone operand is taken as the phase of a dash without elements.
  if (GetOperandCount() == 1) {
    m_state.SetDash(0, phase);
    return 1;
  }
  const auto array = GetArray(2);
  if (!array) return Fail(PDF::kArrayExpected);
  // SetDash returns the place for the elements, which the loop fills in order, so the size passed
  // must be the number written. The array counts as one operand in the result.
  double* dash = m_state.SetDash(static_cast<int>(array->size()), phase);
  for (const PDF::COperand& element : *array) *dash++ = element.real;
  return 2;
}

int CContentStreamParser::SetRenderingIntent(const char* name) {
  m_state.SetRenderingIntent(name);
  return 1;
}

int CContentStreamParser::ConstructPath(int op) {
  // A path has to start with m or re. Closing an empty path does nothing; any other operator is
  // reported and then drawn as if the path had begun at the origin.
  if (m_path.IsEmpty() && op != PDF::kOp_m && op != PDF::kOp_re) {
    if (op == PDF::kOp_h) return 0;
    Report(PDF::kMissingPathStart);
    m_pen.MoveToOrigin(m_path);
  }
  double values[PDF::CPathPen::kMaxOperands];
  const int count = PDF::CPathPen::GetOperandCount(op);
  if (!GetNumbers(values, count)) return Fail(PDF::kWrongOperandCount);
  // Past the limit the operands are still checked and counted as used, but nothing is added. The
  // test comes before drawing, so the last operator accepted may take the path slightly over it.
  if (m_path.GetVertexCount() < kMaxVertices) m_pen.Draw(op, values, m_path);
  return count;
}

// Returns a reference, either to a shared default for a part that is not painted or into the
// parser's own state. In uncoloured content, fill and stroke both get m_uncoloredPaint, whatever
// the colour operators have set.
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

// Smoothness matters for shadings alone; -1 stands for "not needed" when neither paint has one.
double CContentStreamParser::GetSmoothness(const CPaintParameters& fill, const CPaintParameters& stroke) const {
  return PDF::IsShadingPattern(fill.pattern) || PDF::IsShadingPattern(stroke.pattern) ? m_state.GetSmoothness() : -1.0;
}

// A hidden path is not painted, but still clips.
int CContentStreamParser::PaintPath(int op) {
  using namespace PDF;
  // An operator that matches none of these tests, such as n, neither fills nor strokes. It still
  // reaches the painter below, because "W n" has to hand over its path for clipping.
  const bool both = op == kOpB || op == kOpBStar || op == kOp_b || op == kOp_bStar;
  const bool fill = IsVisible() && (both || op == kOp_f || op == kOpF || op == kOp_fStar);
  const bool stroke = IsVisible() && (both || op == kOpS || op == kOp_s);
  const bool evenOdd = op == kOp_fStar || op == kOpBStar || op == kOp_bStar;
  if (op == kOp_s || op == kOp_b || op == kOp_bStar) m_path.ClosePath();
  const CPaintParameters &fillPaint = GetPaint(false, fill), &strokePaint = GetPaint(true, stroke);
  m_painter->PaintPath(m_resources, m_path, fillPaint, evenOdd, strokePaint, m_state.GetFlatness(),
                       GetSmoothness(fillPaint, strokePaint), GetLine(stroke), m_clip, m_evenOddClip,
                       m_state.GetRendering());
  // The path and the request to clip last for one painting operator. Were m_clip left set, the
  // next path would clip as well; m_evenOddClip can stay, since it is set anew together with
  // m_clip.
  m_path.ClearVertices();
  m_clip = false;
  return 0;
}

int CContentStreamParser::SetColor(int op) {
  using namespace PDF;
  // The capital operators set the stroke colour, the small ones the fill colour. SC, SCN, sc and
  // scn come to the default, where the two ending in N may name a pattern.
  switch (op) {
    case kOpCS:
    case kOp_cs:
      return SetColorSpace(op == kOpCS);
    case kOpG:
    case kOp_g:
      return SetDeviceColor(op == kOpG, DOC::kDeviceGray, 1);
    case kOpRG:
    case kOp_rg:
      return SetDeviceColor(op == kOpRG, DOC::kDeviceRGB, 3);
    case kOpK:
    case kOp_k:
      return SetDeviceColor(op == kOpK, DOC::kDeviceCMYK, 4);
    default:
      return SetColorInSpace(op == kOpSC || op == kOpSCN, op == kOpSCN || op == kOp_scn);
  }
}

int CContentStreamParser::SetColorSpace(bool stroke) {
  const char* name = GetNameOperand();
  if (!name) return Fail(GetOperandCount() ? PDF::kNameExpected : PDF::kWrongOperandCount);
  PDF::CColorSpace* space = m_resources.GetColorSpace(m_document, name);
  if (!space) return FailWithName(PDF::kUnknownColorSpace, name);
  if (stroke)
    m_state.SetStrokeColorSpace(space);
  else
    m_state.SetFillColorSpace(space);
  return 1;
}

// Sets space and components in one step. The count must not exceed 4, the size of the buffer.
int CContentStreamParser::SetDeviceColor(bool stroke, int kind, int count) {
  double components[4];
  if (!GetNumbers(components, count)) return Fail(PDF::kWrongOperandCount);
  m_state.SetColor(stroke, m_document->GetStandardColorSpace(kind), components, count);
  return count;
}

int CContentStreamParser::SetColorInSpace(bool stroke, bool patterns) {
  if (GetOperandCount() == 0) return Fail(PDF::kWrongOperandCount);
  PDF::CObjectPtr pattern;
  const char* name = patterns ? GetNameOperand() : nullptr;
  if (name) {
    pattern = m_resources.GetPattern(name);
    if (!pattern && !stroke) return FailWithName(PDF::kUnknownPattern, name);
  }
  // A pattern that brings its own colours needs no components, so the name is the whole operand
  // list. An uncoloured one is painted with the components before its name.
  const bool onlyName = name && !PDF::IsUncoloredPattern(pattern);
  // This is also called without a pattern, for a plain colour. The colour returned is the one to
  // fill in, and its size gives the number of components expected.
  DOC::CColor* color =
      stroke ? m_state.SetStrokePattern(std::move(pattern)) : m_state.SetFillPattern(std::move(pattern));
  if (!color) return Fail(PDF::kWrongOperandCount);
  if (onlyName) {
    color->Clear();
    return 1;
  }
  const int count = color->GetCount(), skip = name ? 1 : 0;
  if (GetOperandCount() < count + skip) return Fail(PDF::kWrongOperandCount);
  // Operands count from the last one, which is 1. For "0.2 0.4 0.6 /P scn" with an uncoloured
  // pattern and three components, skip is 1: i = 0 reads operand 4 (0.2), i = 2 reads operand 2
  // (0.6), and 4 operands are used.
  for (int i = 0; i < count; ++i) color->Set(i, GetOperand(count - i + skip).real);
  return count + skip;
}

}  // namespace PDFDOC

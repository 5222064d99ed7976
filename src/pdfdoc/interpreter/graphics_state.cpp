/*
 * Changes the graphics state where more than a plain assignment is needed, and resets, merges and
 * compares whole records. The setters mark their groups in m_set, which keeps later reads of those
 * groups from being noted as inherited. Reset builds a default record and hands it to MergeFrom;
 * merging and comparing both walk the one list in ForEachParameter, which ties each parameter to
 * its group. Setters that return a pointer leave the values for the caller to fill in.
 */
#include "pdfdoc/interpreter/graphics_state.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/document/document.h"

namespace PDFDOC {
namespace {

// Without a colour space the paint stays as it was and the new pattern is dropped. Otherwise the
// result points into the record itself, and the caller writes the components there. Level 0 means
// that the pattern was selected in the present content; InheritPatterns counts up from it.
DOC::CColor* SetPattern(CPaintParameters& paint, PDF::CObjectPtr pattern) {
  if (!paint.colorSpace) return nullptr;
  paint.pattern = std::move(pattern);
  paint.patternLevel = 0;
  paint.color.SetCount(paint.colorSpace->GetNumberOfComponents());
  return &paint.color;
}

// The old pattern and colour belong to the old space, so both go with it. A null space gives an
// empty colour.
void SetSpace(CPaintParameters& paint, PDF::CColorSpace* space) {
  paint.pattern = nullptr;
  paint.colorSpace = space;
  paint.color = GetInitialColor(space);
}

}  // namespace

DOC::CColor GetInitialColor(const PDF::CColorSpace* space) {
  DOC::CColor color;
  if (!space) return color;
  const DOC::CColorSpace* basic = space;
  // The components beside a pattern belong to the space beneath it. A Pattern space without a base
  // has none, and the colour stays empty.
  if (space->GetFamily() == DOC::Pattern) basic = space->GetBaseColorSpace();
  if (!basic) return color;
  color.SetCount(basic->GetNumberOfComponents());
  switch (basic->GetFamily()) {
    case DOC::DeviceCMYK:
      // Component 3 is black, so painting starts in black as it does in DeviceGray.
      color.Set(3, 1.0);
      break;
    case DOC::Separation:
    case DOC::DeviceN:
      // These components are tints, where 1 is the full amount of a colorant.
      std::fill_n(color.GetComponents(), color.GetCount(), 1.0);
      break;
    default:
      break;
  }
  return color;
}

void CGraphicsState::Reset(PDF::CDocument* document, uint32_t groups) {
  CGraphicsState defaults;
  SetSpace(defaults.m_fill, document ? document->GetStandardColorSpace(DOC::DeviceGray) : nullptr);
  defaults.m_stroke = defaults.m_fill;
  // A colour that is reset without its space must suit the space that stays. With only FillColor
  // in the mask and a present DeviceCMYK, the default becomes four components with black at 1, not
  // the single one of DeviceGray.
  if (!(groups & FillColorSpace)) SetSpace(defaults.m_fill, m_fill.colorSpace);
  if (!(groups & StrokeColorSpace)) SetSpace(defaults.m_stroke, m_stroke.colorSpace);
  // MergeFrom copies just the groups marked here. SetSpace marks none, so the mask alone decides.
  defaults.Set(groups);
  MergeFrom(defaults);
}

void CGraphicsState::SetRenderingIntent(const char* name) {
  Set(Intent);
  const int intent = PDF::FindRenderingIntent(name);
  // A null name is replaced because "%s" must not be given a null pointer.
  if (intent < 0) BSE::Trace("E", "cnv graphics state", "Invalid rendering intent '%s'", name ? name : "(null)");
  m_rendering.intent = intent < 0 ? DOC::RelativeColorimetric : static_cast<DOC::ERenderingIntent>(intent);
}

bool CGraphicsState::SetBlendMode(const char* name) {
  const int mode = PDF::FindBlendMode(name);
  if (mode < 0) BSE::Trace("E", "cnv graphics state", "Invalid blend mode '%s'", name ? name : "(null)");
  SetBlendMode(mode < 0 ? Normal : static_cast<EBlendMode>(mode));
  return mode >= 0;
}

void CGraphicsState::SetBlendMode(const PDF::CObjectPtr& object) {
  if (!object->IsArray()) {
    SetBlendMode(object->GetName());
    return;
  }
  // Holds when the array is empty or the work limit ends the search. For an unknown name followed
  // by Multiply, the first call traces an error and leaves Normal, and the second succeeds and
  // ends the loop.
  SetBlendMode(Normal);
  for (int i = 0; i < object->GetSize() && BSE::CWorkLimit::Spend(PDF::FindingWork); ++i)
    if (SetBlendMode(object[i]->GetName())) return;
}

void CGraphicsState::SetOverprintMode(int mode) {
  // The group counts as set even when the value is refused and the present mode stays.
  Set(OverprintMode);
  if (mode == 0 || mode == 1)
    m_rendering.overprintMode = mode;
  else
    BSE::Trace("E", "cnv graphics state", "Invalid overprint mode '%d'", mode);
}

void CGraphicsState::SetSoftMask(PDF::CObjectPtr softMask) {
  Set(SoftMask);
  m_rendering.softMask = std::move(softMask);
  m_rendering.softMaskMatrix = BSE::CMatrix();
}

void CGraphicsState::ConcatSoftMaskMatrix(const BSE::CMatrix& matrix) {
  // Without a mask the matrix is left alone, so it does not gather transformations that a later
  // mask has no part in.
  if (m_rendering.softMask) m_rendering.softMaskMatrix.Concat(matrix);
}

void CGraphicsState::SetTransferFunctions(std::array<PDF::CObjectPtr, 4> functions) {
  Set(Transfer);
  m_rendering.transferFunctions = std::move(functions);
}

void CGraphicsState::SetFillColorSpace(PDF::CColorSpace* space) {
  // Choosing a space also replaces the colour, so both groups count as set.
  Set(FillColorSpace | FillColor);
  SetSpace(m_fill, space);
}

void CGraphicsState::SetStrokeColorSpace(PDF::CColorSpace* space) {
  Set(StrokeColorSpace | StrokeColor);
  SetSpace(m_stroke, space);
}

DOC::CColor* CGraphicsState::SetFillPattern(PDF::CObjectPtr pattern) {
  // The space is not marked: a pattern set in an inherited space still depends on that space, and
  // GetFill will note it as used.
  Set(FillColor);
  return SetPattern(m_fill, std::move(pattern));
}

DOC::CColor* CGraphicsState::SetStrokePattern(PDF::CObjectPtr pattern) {
  Set(StrokeColor);
  return SetPattern(m_stroke, std::move(pattern));
}

void CGraphicsState::SetColor(bool stroke, PDF::CColorSpace* space, const double* components, int count) {
  Set(stroke ? StrokeColorSpace | StrokeColor : FillColorSpace | FillColor);
  CPaintParameters& paint = stroke ? m_stroke : m_fill;
  paint.colorSpace = space;
  if (paint.pattern) paint.pattern = nullptr;
  paint.color.SetCount(count);
  // The count is the one the colour holds after SetCount, so the copy writes only components that
  // it has.
  std::copy_n(components, paint.color.GetCount(), paint.color.GetComponents());
}

double* CGraphicsState::SetDash(int count, double phase) {
  Set(Dash);
  m_line.dashPhase = phase;
  if (count < 0) return nullptr;
  // A count of 0 empties the array, which makes the line solid. The pointer returned is good only
  // until the dash array changes again.
  m_line.dash.assign(count, 0.0);
  return m_line.dash.data();
}

// State is const for comparing and not const for merging. A group may come up several times, as
// Dash does for array and phase. A new parameter has to be entered here, or Reset, MergeFrom and
// CompareGraphicsStates pass it by.
template <class State, class Visit>
void CGraphicsState::ForEachParameter(State& a, const CGraphicsState& b, Visit visit) {
  visit(Flatness, a.m_flatness, b.m_flatness);
  visit(Smoothness, a.m_smoothness, b.m_smoothness);
  visit(Intent, a.m_rendering.intent, b.m_rendering.intent);
  visit(BlendMode, a.m_rendering.blendMode, b.m_rendering.blendMode);
  visit(OverprintMode, a.m_rendering.overprintMode, b.m_rendering.overprintMode);
  visit(AlphaIsShape, a.m_rendering.alphaIsShape, b.m_rendering.alphaIsShape);
  visit(SoftMask, a.m_rendering.softMask, b.m_rendering.softMask);
  visit(SoftMask, a.m_rendering.softMaskMatrix, b.m_rendering.softMaskMatrix);
  visit(Transfer, a.m_rendering.transferFunctions, b.m_rendering.transferFunctions);
  visit(FillColorSpace, a.m_fill.colorSpace, b.m_fill.colorSpace);
  visit(FillColor, a.m_fill.color, b.m_fill.color);
  visit(FillColor, a.m_fill.pattern, b.m_fill.pattern);
  visit(FillAlpha, a.m_fill.alpha, b.m_fill.alpha);
  visit(FillOverprint, a.m_fill.overprint, b.m_fill.overprint);
  visit(StrokeColorSpace, a.m_stroke.colorSpace, b.m_stroke.colorSpace);
  visit(StrokeColor, a.m_stroke.color, b.m_stroke.color);
  visit(StrokeColor, a.m_stroke.pattern, b.m_stroke.pattern);
  visit(StrokeAlpha, a.m_stroke.alpha, b.m_stroke.alpha);
  visit(StrokeOverprint, a.m_stroke.overprint, b.m_stroke.overprint);
  visit(LineWidth, a.m_line.width, b.m_line.width);
  visit(LineCap, a.m_line.cap, b.m_line.cap);
  visit(LineJoin, a.m_line.join, b.m_line.join);
  visit(MiterLimit, a.m_line.miterLimit, b.m_line.miterLimit);
  visit(Dash, a.m_line.dash, b.m_line.dash);
  visit(Dash, a.m_line.dashPhase, b.m_line.dashPhase);
  visit(StrokeAdjustment, a.m_line.strokeAdjustment, b.m_line.strokeAdjustment);
  visit(CharSpacing, a.m_text.charSpacing, b.m_text.charSpacing);
  visit(WordSpacing, a.m_text.wordSpacing, b.m_text.wordSpacing);
  visit(HorizontalScaling, a.m_text.horizontalScaling, b.m_text.horizontalScaling);
  visit(Leading, a.m_leading, b.m_leading);
  visit(Font, a.m_text.font, b.m_text.font);
  visit(FontSize, a.m_text.fontSize, b.m_text.fontSize);
  visit(RenderMode, a.m_renderMode, b.m_renderMode);
  visit(TextRise, a.m_text.rise, b.m_text.rise);
  visit(TextKnockout, a.m_textKnockout, b.m_textKnockout);
}

void CGraphicsState::MergeFrom(const CGraphicsState& other) {
  // The set groups of both records add up, while m_used stays as it was. If the other has set only
  // Dash, its array and phase are copied and the line width here remains.
  Set(other.m_set);
  ForEachParameter(*this, other, [groups = other.m_set](uint32_t group, auto& mine, const auto& theirs) {
    if (groups & group) mine = theirs;
  });
}

uint32_t CompareGraphicsStates(const CGraphicsState& a, const CGraphicsState& b, uint32_t mask) {
  uint32_t differences = 0;
  CGraphicsState::ForEachParameter(a, b, [&](uint32_t group, const auto& first, const auto& second) {
    // One differing parameter is enough for its group. Colour spaces and fonts are compared as
    // pointers, so two separate objects differ even if they are alike inside.
    if (mask & group && !(first == second)) differences |= group;
  });
  return differences;
}

}  // namespace PDFDOC

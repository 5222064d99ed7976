#include "pdfdoc/interpreter/graphics_state.h"

#include <algorithm>

#include "bse/system/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/document/document.h"

namespace PDFDOC {
namespace {

DOC::CColor* SetPattern(CPaintParameters& paint, PDF::CObjectPtr pattern) {
  if (!paint.colorSpace) return nullptr;
  paint.pattern = std::move(pattern);
  paint.color.SetCount(paint.colorSpace->GetNumberOfComponents());
  return &paint.color;
}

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
  if (space->GetFamily() == DOC::Pattern) basic = space->GetBaseColorSpace();
  if (!basic) return color;
  color.SetCount(basic->GetNumberOfComponents());
  switch (basic->GetFamily()) {
    case DOC::DeviceCMYK:
      color.Set(3, 1.0);
      break;
    case DOC::Separation:
    case DOC::DeviceN:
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
  if (!(groups & FillColorSpace)) SetSpace(defaults.m_fill, m_fill.colorSpace);
  if (!(groups & StrokeColorSpace)) SetSpace(defaults.m_stroke, m_stroke.colorSpace);
  defaults.Set(groups);
  MergeFrom(defaults);
}

void CGraphicsState::SetRenderingIntent(const char* name) {
  Set(Intent);
  const int intent = PDF::FindRenderingIntent(name);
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
  SetBlendMode(Normal);
  for (int i = 0; i < object->GetSize(); ++i)
    if (SetBlendMode(object[i]->GetName())) return;
}

void CGraphicsState::SetOverprintMode(int mode) {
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
  if (m_rendering.softMask) m_rendering.softMaskMatrix.Concat(matrix);
}

void CGraphicsState::SetTransferFunctions(std::array<PDF::CObjectPtr, 4> functions) {
  Set(Transfer);
  m_rendering.transferFunctions = std::move(functions);
}

void CGraphicsState::SetFillColorSpace(PDF::CColorSpace* space) {
  Set(FillColorSpace | FillColor);
  SetSpace(m_fill, space);
}

void CGraphicsState::SetStrokeColorSpace(PDF::CColorSpace* space) {
  Set(StrokeColorSpace | StrokeColor);
  SetSpace(m_stroke, space);
}

DOC::CColor* CGraphicsState::SetFillPattern(PDF::CObjectPtr pattern) {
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
  std::copy_n(components, paint.color.GetCount(), paint.color.GetComponents());
}

double* CGraphicsState::SetDash(int count, double phase) {
  Set(Dash);
  m_line.dashPhase = phase;
  if (count < 0) return nullptr;
  m_line.dash.assign(count, 0.0);
  return m_line.dash.data();
}

void CGraphicsState::MergeFrom(const CGraphicsState& other) {
  const uint32_t groups = other.m_set;
  auto take = [groups](uint32_t group, auto& mine, const auto& theirs) {
    if (groups & group) mine = theirs;
  };
  Set(groups);
  take(Flatness, m_flatness, other.m_flatness);
  take(Smoothness, m_smoothness, other.m_smoothness);
  take(Intent, m_rendering.intent, other.m_rendering.intent);
  take(BlendMode, m_rendering.blendMode, other.m_rendering.blendMode);
  take(OverprintMode, m_rendering.overprintMode, other.m_rendering.overprintMode);
  take(AlphaIsShape, m_rendering.alphaIsShape, other.m_rendering.alphaIsShape);
  take(SoftMask, m_rendering.softMask, other.m_rendering.softMask);
  take(SoftMask, m_rendering.softMaskMatrix, other.m_rendering.softMaskMatrix);
  take(Transfer, m_rendering.transferFunctions, other.m_rendering.transferFunctions);
  take(FillColorSpace, m_fill.colorSpace, other.m_fill.colorSpace);
  take(FillColor, m_fill.color, other.m_fill.color);
  take(FillColor, m_fill.pattern, other.m_fill.pattern);
  take(FillAlpha, m_fill.alpha, other.m_fill.alpha);
  take(FillOverprint, m_fill.overprint, other.m_fill.overprint);
  take(StrokeColorSpace, m_stroke.colorSpace, other.m_stroke.colorSpace);
  take(StrokeColor, m_stroke.color, other.m_stroke.color);
  take(StrokeColor, m_stroke.pattern, other.m_stroke.pattern);
  take(StrokeAlpha, m_stroke.alpha, other.m_stroke.alpha);
  take(StrokeOverprint, m_stroke.overprint, other.m_stroke.overprint);
  take(LineWidth, m_line.width, other.m_line.width);
  take(LineCap, m_line.cap, other.m_line.cap);
  take(LineJoin, m_line.join, other.m_line.join);
  take(MiterLimit, m_line.miterLimit, other.m_line.miterLimit);
  take(Dash, m_line.dash, other.m_line.dash);
  take(Dash, m_line.dashPhase, other.m_line.dashPhase);
  take(StrokeAdjustment, m_line.strokeAdjustment, other.m_line.strokeAdjustment);
  take(CharSpacing, m_text.charSpacing, other.m_text.charSpacing);
  take(WordSpacing, m_text.wordSpacing, other.m_text.wordSpacing);
  take(HorizontalScaling, m_text.horizontalScaling, other.m_text.horizontalScaling);
  take(Leading, m_leading, other.m_leading);
  take(Font, m_text.font, other.m_text.font);
  take(FontSize, m_text.fontSize, other.m_text.fontSize);
  take(RenderMode, m_renderMode, other.m_renderMode);
  take(TextRise, m_text.rise, other.m_text.rise);
  take(TextKnockout, m_textKnockout, other.m_textKnockout);
}

}  // namespace PDFDOC

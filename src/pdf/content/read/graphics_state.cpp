#include "pdf/content/read/graphics_state.h"

#include <algorithm>
#include <cmath>

#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/document/document.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

bool IsSameSpace(const DOC::CColorSpace* a, const DOC::CColorSpace* b) {
  if (!a || !b) return a == b;
  if (a->GetFamily() != b->GetFamily()) return false;
  if (a->GetFamily() <= DOC::DeviceCMYK) return true;
  return a->GetFamily() == DOC::Pattern ? IsSameSpace(a->GetBaseColorSpace(), b->GetBaseColorSpace()) : a == b;
}

bool IsNear(const BSE::CMatrix& a, const BSE::CMatrix& b) {
  auto near = [](double x, double y) { return std::fabs(x - y) < 1e-5; };
  return near(a.a, b.a) && near(a.b, b.b) && near(a.c, b.c) && near(a.d, b.d) && near(a.e, b.e) && near(a.f, b.f);
}

}  // namespace

void CGraphicsState::Reset() {
  matrix = textMatrix = textLineMatrix = BSE::CMatrix();
  strokeSpace = fillSpace = document ? document->GetStandardColorSpace(DOC::DeviceGray) : nullptr;
  strokeColor = fillColor = {0.0};
  strokePattern = fillPattern = softMask = nullptr;
  textObject = 0;
  charSpacing = wordSpacing = negativeLeading = textRise = 0.0;
  horizontalScaling = fontSize = 1.0;
  textRenderingMode = 0;
  textKnockout = true;
  lineWidth = 1.0;
  lineCap = lineJoin = dashCount = 0;
  miterLimit = 10.0;
  dashPhase = 0.0;
  renderingIntent = DOC::RelativeColorimetric;
  strokeOverprint = fillOverprint = false;
  overprintMode = 0;
  font = nullptr;
  blackGeneration = blackGeneration2 = undercolorRemoval = undercolorRemoval2 = transfer = transfer2 = halftone =
      nullptr;
  flatness = smoothness = 1.0;
  strokeAdjustment = false;
  blendMode = 0;
  strokeAlpha = fillAlpha = 1.0;
  alphaIsShape = false;
  glyphScale = 0.001;
  averageWidth = spaceWidth = 0.2;
  multiByteFont = verticalWriting = glyphMetricsFromD1 = false;
}

void CGraphicsState::Invalidate(bool keepTransparency) {
  constexpr double Unlikely = 3.141e-10;
  strokeSpace = fillSpace = nullptr;
  strokePattern = fillPattern = nullptr;
  strokeColor.Clear();
  fillColor.Clear();
  charSpacing = wordSpacing = negativeLeading = textRise = Unlikely;
  horizontalScaling = 1.0000000003141;
  fontSize = 1.0;
  textRenderingMode = lineCap = lineJoin = dashCount = renderingIntent = overprintMode = -1;
  lineWidth = miterLimit = dashPhase = flatness = smoothness = -1.0;
  textKnockout = true;
  strokeOverprint = fillOverprint = strokeAdjustment = false;
  font = nullptr;
  blackGeneration = blackGeneration2 = undercolorRemoval = undercolorRemoval2 = transfer = transfer2 = halftone =
      nullptr;
  if (keepTransparency) return;
  blendMode = -1;
  softMask = nullptr;
  strokeAlpha = fillAlpha = -1.0;
  alphaIsShape = false;
}

void CGraphicsState::SetRenderingIntent(const char* name) {
  const int intent = FindRenderingIntent(name);
  renderingIntent = intent < 0 ? DOC::RelativeColorimetric : intent;
}

bool CGraphicsState::SetBlendMode(const char* name) {
  const int mode = FindBlendMode(name);
  blendMode = std::max(mode, 0);
  return mode >= 0;
}

bool CGraphicsState::SetBlendMode(const CObjectPtr& object) {
  if (!object->IsArray()) return SetBlendMode(object->GetName());
  blendMode = 0;
  for (int i = 0; i < object->GetSize(); ++i)
    if (SetBlendMode(object[i]->GetName())) return true;
  return false;
}

void CGraphicsState::SetPlainParameter(EStateKey key, const CObjectPtr& value) {
  using enum EStateKey;
  auto take = [key](EStateKey own, auto& field, const auto& given) {
    if (key == own) field = given;
  };
  take(BG, blackGeneration, value);
  take(BG2, blackGeneration2, value);
  take(UCR, undercolorRemoval, value);
  take(UCR2, undercolorRemoval2, value);
  take(TR, transfer, value);
  take(TR2, transfer2, value);
  take(HT, halftone, value);
  const bool flag = value->GetBooleanValue();
  take(OP, strokeOverprint, flag);
  take(op, fillOverprint, flag);
  take(SA, strokeAdjustment, flag);
  take(AIS, alphaIsShape, flag);
  take(TK, textKnockout, flag);
  const double number = value->GetRealValue();
  take(SM, smoothness, number);
  take(CA, strokeAlpha, number);
  take(ca, fillAlpha, number);
  take(OPM, overprintMode, GetInteger(value));
  if (key == BM) SetBlendMode(value);
}

bool CGraphicsState::operator==(const CGraphicsState& o) const {
  auto same = [](const CObjectPtr& a, const CObjectPtr& b) { return a.Get() == b.Get(); };
  return IsNear(matrix, o.matrix) && IsSameSpace(strokeSpace, o.strokeSpace) && IsSameSpace(fillSpace, o.fillSpace) &&
         strokeColor == o.strokeColor && fillColor == o.fillColor && same(strokePattern, o.strokePattern) &&
         same(fillPattern, o.fillPattern) && charSpacing == o.charSpacing && wordSpacing == o.wordSpacing &&
         horizontalScaling == o.horizontalScaling && negativeLeading == o.negativeLeading && fontSize == o.fontSize &&
         textRenderingMode == o.textRenderingMode && textRise == o.textRise && textKnockout == o.textKnockout &&
         textMatrix == o.textMatrix && textLineMatrix == o.textLineMatrix && lineWidth == o.lineWidth &&
         lineCap == o.lineCap && lineJoin == o.lineJoin && miterLimit == o.miterLimit && dashCount == o.dashCount &&
         std::equal(dash.begin(), dash.begin() + std::max(dashCount, 0), o.dash.begin()) && dashPhase == o.dashPhase &&
         renderingIntent == o.renderingIntent && strokeOverprint == o.strokeOverprint &&
         fillOverprint == o.fillOverprint && overprintMode == o.overprintMode && font == o.font &&
         same(blackGeneration, o.blackGeneration) && same(blackGeneration2, o.blackGeneration2) &&
         same(undercolorRemoval, o.undercolorRemoval) && same(undercolorRemoval2, o.undercolorRemoval2) &&
         same(transfer, o.transfer) && same(transfer2, o.transfer2) && same(halftone, o.halftone) &&
         flatness == o.flatness && smoothness == o.smoothness && strokeAdjustment == o.strokeAdjustment &&
         blendMode == o.blendMode && same(softMask, o.softMask) && strokeAlpha == o.strokeAlpha &&
         fillAlpha == o.fillAlpha && alphaIsShape == o.alphaIsShape && glyphScale == o.glyphScale &&
         averageWidth == o.averageWidth && spaceWidth == o.spaceWidth && multiByteFont == o.multiByteFont &&
         verticalWriting == o.verticalWriting && glyphMetricsFromD1 == o.glyphMetricsFromD1;
}

}  // namespace PDF

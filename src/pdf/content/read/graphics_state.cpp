/*
 * Sets, invalidates and compares graphics states. Names of rendering intents and blend modes are
 * turned into numbers with a fallback for unknown ones, and entries of an ExtGState dictionary are
 * converted and put into the field of their key. Comparison is exact for the plain parameters,
 * tolerant for the matrix, and for colour spaces depends on the family.
 */
#include "pdf/content/read/graphics_state.h"

#include <algorithm>
#include <cmath>

#include "bse/work_limit.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/document/document.h"
#include "pdf/object/values.h"

namespace PDF {
namespace {

bool IsSameSpace(const DOC::CColorSpace* a, const DOC::CColorSpace* b) {
  if (!a || !b) return a == b;
  if (a->GetFamily() != b->GetFamily()) return false;
  // Device spaces have no parameters, so the family says it all. Other spaces must be the same
  // object, except that patterns are compared by their base spaces, which may both be null.
  if (a->GetFamily() <= DOC::DeviceCMYK) return true;
  return a->GetFamily() == DOC::Pattern ? IsSameSpace(a->GetBaseColorSpace(), b->GetBaseColorSpace()) : a == b;
}

bool IsNear(const BSE::CMatrix& a, const BSE::CMatrix& b) {
  auto near = [](double x, double y) { return std::fabs(x - y) < 1e-5; };
  return near(a.a, b.a) && near(a.b, b.b) && near(a.c, b.c) && near(a.d, b.d) && near(a.e, b.e) && near(a.f, b.f);
}

}  // namespace

// fillSpace copies strokeSpace, which relies on strokeSpace being declared first in the class.
CGraphicsState::CGraphicsState(CDocument* document)
    : document(document),
      strokeSpace(document ? document->GetStandardColorSpace(DOC::DeviceGray) : nullptr),
      fillSpace(strokeSpace) {}

// The matrices, the dash lengths, the text-object counter and the values derived from the font
// stay as they are.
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
  // A flag has no spare value, so the flags get their defaults.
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
  // Holds for an empty array, and when the work limit ends the search before the first name.
  blendMode = 0;
  for (int i = 0; i < object->GetSize() && BSE::CWorkLimit::Spend(FindingWork); ++i)
    if (SetBlendMode(object[i]->GetName())) return true;
  return false;
}

void CGraphicsState::SetPlainParameter(EStateKey key, const CObjectPtr& value) {
  using enum EStateKey;
  // Sets the field only if the key is its own. The value is therefore converted to a flag and a
  // number below whatever the key is.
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
  // An unknown mode becomes Normal; the answer is of no use here.
  if (key == BM) SetBlendMode(value);
}

bool CGraphicsState::operator==(const CGraphicsState& o) const {
  // The dash lengths come last: by then both dashCounts are known to be equal, so one serves for
  // both arrays. The -1 that Invalidate sets counts as 0, and entries behind the count are
  // ignored.
  return IsNear(matrix, o.matrix) && IsSameSpace(strokeSpace, o.strokeSpace) && IsSameSpace(fillSpace, o.fillSpace) &&
         SStateParameters::operator==(o) &&
         std::equal(dash.begin(), dash.begin() + std::max(dashCount, 0), o.dash.begin());
}

}  // namespace PDF

// The graphics state in which content is painted: what the interpreter keeps, and what painters receive.
//
// The record also notes which parameters the content has set itself and which it has read without setting them; the
// latter are what the look of a form or glyph depends on from outside. Colour spaces and fonts are borrowed from the
// document, which keeps them until it is closed.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "bse/geometry.h"
#include "doc/cms/cms.h"
#include "doc/color.h"
#include "pdf/object/object.h"

namespace PDF {
class CColorSpace;
class CDocument;
class CFont;
}  // namespace PDF

namespace PDFDOC {

enum EBlendMode : int {
  kNormal,
  kMultiply,
  kScreen,
  kOverlay,
  kDarken,
  kLighten,
  kColorDodge,
  kColorBurn,
  kHardLight,
  kSoftLight,
  kDifference,
  kExclusion,
  kHue,
  kSaturationBlend,
  kColorBlend,
  kLuminosity,
};

struct CRenderingParameters {
  DOC::ERenderingIntent intent = DOC::kRelativeColorimetric;
  std::array<PDF::CObjectPtr, 4> transferFunctions;  // all null: identity
  int overprintMode = 0;
  EBlendMode blendMode = kNormal;
  bool alphaIsShape = false;
  PDF::CObjectPtr softMask;     // the soft-mask dictionary, or null
  BSE::CMatrix softMaskMatrix;  // from the mask's user space to the present one's parent
};

// What a fill or stroke is painted with. Without a colour space nothing is painted.
struct CPaintParameters {
  PDF::CColorSpace* colorSpace = nullptr;
  DOC::CColor color;
  PDF::CObjectPtr pattern;  // only in a Pattern space
  double alpha = 1.0;
  bool overprint = false;
};

struct CLineParameters {
  double width = 1.0;
  int cap = 0;
  int join = 0;
  double miterLimit = 10.0;
  std::vector<double> dash;
  double dashPhase = 0.0;
  bool strokeAdjustment = false;
};

struct CTextParameters {
  double charSpacing = 0.0;
  double wordSpacing = 0.0;
  double horizontalScaling = 1.0;  // a fraction: 1 for 100 percent
  double fontSize = 0.0;
  PDF::CFont* font = nullptr;
  double rise = 0.0;
};

class CGraphicsState {
public:
  // The groups in which parameters are set and read.
  enum EGroup : uint32_t {
    kFlatness = 1u << 0,
    kIntent = 1u << 1,
    kBlendMode = 1u << 2,
    kSmoothness = 1u << 3,
    kFillColorSpace = 1u << 5,
    kFillColor = 1u << 6,
    kFillAlpha = 1u << 7,
    kFillOverprint = 1u << 8,
    kStrokeColorSpace = 1u << 9,
    kStrokeColor = 1u << 10,
    kStrokeAlpha = 1u << 11,
    kStrokeOverprint = 1u << 12,
    kLineWidth = 1u << 13,
    kLineCap = 1u << 14,
    kLineJoin = 1u << 15,
    kMiterLimit = 1u << 16,
    kDash = 1u << 17,
    kStrokeAdjustment = 1u << 18,
    kCharSpacing = 1u << 19,
    kWordSpacing = 1u << 20,
    kHorizontalScaling = 1u << 21,
    kLeading = 1u << 22,
    kFont = 1u << 23,
    kFontSize = 1u << 24,
    kRenderMode = 1u << 25,
    kTextRise = 1u << 26,
    kTextKnockout = 1u << 27,
    kOverprintMode = 1u << 28,
    kAlphaIsShape = 1u << 29,
    kSoftMask = 1u << 30,
    kTransfer = 1u << 31,
    kAll = ~0u,
  };

  // A record with default values and no colour spaces, and one with the document's defaults (black in DeviceGray).
  CGraphicsState() = default;
  explicit CGraphicsState(PDF::CDocument* document) { Reset(document, kAll); }

  // Puts the groups of the mask back to their defaults; they count as set.
  void Reset(PDF::CDocument* document, uint32_t groups);

  // Reading. Each getter notes the groups it stands for as used unless the content has set them.
  double GetFlatness() const { return Use(kFlatness), m_flatness; }
  double GetSmoothness() const { return Use(kSmoothness), m_smoothness; }  // -1: not set
  const CRenderingParameters& GetRendering() const {
    return Use(kIntent | kBlendMode | kOverprintMode | kAlphaIsShape | kSoftMask | kTransfer), m_rendering;
  }
  const CPaintParameters& GetFill() const {
    return Use(kFillColorSpace | kFillColor | kFillAlpha | kFillOverprint), m_fill;
  }
  const CPaintParameters& GetStroke() const {
    return Use(kStrokeColorSpace | kStrokeColor | kStrokeAlpha | kStrokeOverprint), m_stroke;
  }
  double GetFillAlpha() const { return Use(kFillAlpha), m_fill.alpha; }
  bool GetFillOverprint() const { return Use(kFillOverprint), m_fill.overprint; }
  const CLineParameters& GetLine() const {
    return Use(kLineWidth | kLineCap | kLineJoin | kMiterLimit | kDash | kStrokeAdjustment), m_line;
  }
  // A font is set and its size is not 0.
  bool HasUsableFont() const { return Use(kFont | kFontSize), m_text.font && m_text.fontSize != 0.0; }
  const CTextParameters& GetText() const {
    return Use(kCharSpacing | kWordSpacing | kHorizontalScaling | kFont | kFontSize | kTextRise), m_text;
  }
  bool GetTextKnockout() const { return Use(kTextKnockout), m_textKnockout; }
  double GetLeading() const { return Use(kLeading), m_leading; }
  int GetRenderMode() const { return Use(kRenderMode), m_renderMode; }
  const CGraphicsState& MarkAllUsed() const { return Use(kAll), *this; }

  // Writing.
  void SetFlatness(double flatness) { Set(kFlatness), m_flatness = flatness; }
  void SetSmoothness(double smoothness) { Set(kSmoothness), m_smoothness = smoothness; }
  // By PDF name. An unknown intent leaves RelativeColorimetric; an unknown blend mode leaves Normal and answers false.
  void SetRenderingIntent(const char* name);
  bool SetBlendMode(const char* name);
  // A name, or an array of names of which the first known one holds.
  void SetBlendMode(const PDF::CObjectPtr& object);
  void SetBlendMode(EBlendMode mode) { Set(kBlendMode), m_rendering.blendMode = mode; }
  // 0 or 1; anything else keeps the present mode.
  void SetOverprintMode(int mode);
  void SetAlphaIsShape(bool on) { Set(kAlphaIsShape), m_rendering.alphaIsShape = on; }
  // Also makes the soft-mask matrix the identity.
  void SetSoftMask(PDF::CObjectPtr softMask);
  void ConcatSoftMaskMatrix(const BSE::CMatrix& matrix);
  void SetTransferFunctions(std::array<PDF::CObjectPtr, 4> functions);

  // A colour space comes with its initial colour and no pattern.
  void SetFillColorSpace(PDF::CColorSpace* space);
  void SetStrokeColorSpace(PDF::CColorSpace* space);
  // Sets the pattern (null for none) and gives the colour for the caller to fill in, its count already that of the
  // colour space. Null when there is no colour space yet.
  DOC::CColor* SetFillPattern(PDF::CObjectPtr pattern);
  DOC::CColor* SetStrokePattern(PDF::CObjectPtr pattern);
  // Colour space and colour in one step, without a pattern.
  void SetColor(bool stroke, PDF::CColorSpace* space, const double* components, int count);
  void SetFillAlpha(double alpha) { Set(kFillAlpha), m_fill.alpha = alpha; }
  void SetStrokeAlpha(double alpha) { Set(kStrokeAlpha), m_stroke.alpha = alpha; }
  void SetFillOverprint(bool on) { Set(kFillOverprint), m_fill.overprint = on; }
  void SetStrokeOverprint(bool on) { Set(kStrokeOverprint), m_stroke.overprint = on; }

  void SetLineWidth(double width) { Set(kLineWidth), m_line.width = width; }
  void SetLineCap(int cap) { Set(kLineCap), m_line.cap = cap; }
  void SetLineJoin(int join) { Set(kLineJoin), m_line.join = join; }
  void SetMiterLimit(double limit) { Set(kMiterLimit), m_line.miterLimit = limit; }
  // Gives room for count values to fill in. A count of -1 changes the phase only and gives null.
  double* SetDash(int count, double phase);
  void SetStrokeAdjustment(bool on) { Set(kStrokeAdjustment), m_line.strokeAdjustment = on; }

  void SetCharSpacing(double spacing) { Set(kCharSpacing), m_text.charSpacing = spacing; }
  void SetWordSpacing(double spacing) { Set(kWordSpacing), m_text.wordSpacing = spacing; }
  void SetHorizontalScaling(double fraction) { Set(kHorizontalScaling), m_text.horizontalScaling = fraction; }
  void SetLeading(double leading) { Set(kLeading), m_leading = leading; }
  void SetFont(PDF::CFont* font, double size) { Set(kFont | kFontSize), m_text.font = font, m_text.fontSize = size; }
  void SetRenderMode(int mode) { Set(kRenderMode), m_renderMode = mode; }
  void SetTextRise(double rise) { Set(kTextRise), m_text.rise = rise; }
  void SetTextKnockout(bool on) { Set(kTextKnockout), m_textKnockout = on; }

  uint32_t GetSetMask() const { return m_set; }
  uint32_t GetUsedMask() const { return m_used; }
  // Makes every parameter count as inherited again.
  void ClearSetMask() { m_set = 0; }
  // Goes back to a saved record; what has been used since stays noted.
  void Restore(const CGraphicsState& saved) {
    const uint32_t used = m_used;
    *this = saved;
    m_used |= used;
  }
  // Takes over the groups that the other record has set.
  void MergeFrom(const CGraphicsState& other);

private:
  void Set(uint32_t groups) { m_set |= groups; }
  void Use(uint32_t groups) const { m_used |= groups & ~m_set; }

  uint32_t m_set = 0;
  mutable uint32_t m_used = 0;
  CRenderingParameters m_rendering;
  double m_flatness = 1.0;
  double m_smoothness = -1.0;
  CPaintParameters m_fill;
  CPaintParameters m_stroke;
  CLineParameters m_line;
  CTextParameters m_text;
  bool m_textKnockout = true;
  double m_leading = 0.0;
  int m_renderMode = 0;
};

// The colour that a newly chosen colour space starts with.
DOC::CColor GetInitialColor(const PDF::CColorSpace* space);

}  // namespace PDFDOC

// The graphics state in which content is painted: what the interpreter keeps, and what painters receive.
//
// The record also notes which parameters the content has set itself and which it has read without setting them; the
// latter are what the look of a form or glyph depends on from outside. Colour spaces and fonts are borrowed from the
// document, which may drop them between pages; CKeptState is the record that holds them.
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
  Normal,
  Multiply,
  Screen,
  Overlay,
  Darken,
  Lighten,
  ColorDodge,
  ColorBurn,
  HardLight,
  SoftLight,
  Difference,
  Exclusion,
  Hue,
  SaturationBlend,
  ColorBlend,
  Luminosity,
};

struct CRenderingParameters {
  DOC::ERenderingIntent intent = DOC::RelativeColorimetric;
  std::array<PDF::CObjectPtr, 4> transferFunctions;  // all null: identity
  int overprintMode = 0;
  EBlendMode blendMode = Normal;
  bool alphaIsShape = false;
  PDF::CObjectPtr softMask;     // the soft-mask dictionary, or null
  BSE::CMatrix softMaskMatrix;  // from the mask's user space to the present one's parent
};

// What a fill or stroke is painted with. Without a colour space nothing is painted.
struct CPaintParameters {
  PDF::CColorSpace* colorSpace = nullptr;
  DOC::CColor color;
  PDF::CObjectPtr pattern;  // only in a Pattern space
  int patternLevel = 0;     // how many contents further out the pattern was selected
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
    Flatness = 1u << 0,
    Intent = 1u << 1,
    BlendMode = 1u << 2,
    Smoothness = 1u << 3,
    FillColorSpace = 1u << 5,
    FillColor = 1u << 6,
    FillAlpha = 1u << 7,
    FillOverprint = 1u << 8,
    StrokeColorSpace = 1u << 9,
    StrokeColor = 1u << 10,
    StrokeAlpha = 1u << 11,
    StrokeOverprint = 1u << 12,
    LineWidth = 1u << 13,
    LineCap = 1u << 14,
    LineJoin = 1u << 15,
    MiterLimit = 1u << 16,
    Dash = 1u << 17,
    StrokeAdjustment = 1u << 18,
    CharSpacing = 1u << 19,
    WordSpacing = 1u << 20,
    HorizontalScaling = 1u << 21,
    Leading = 1u << 22,
    Font = 1u << 23,
    FontSize = 1u << 24,
    RenderMode = 1u << 25,
    TextRise = 1u << 26,
    TextKnockout = 1u << 27,
    OverprintMode = 1u << 28,
    AlphaIsShape = 1u << 29,
    SoftMask = 1u << 30,
    Transfer = 1u << 31,
    All = ~0u,
  };

  // A record with default values and no colour spaces, and one with the document's defaults (black in DeviceGray).
  CGraphicsState() = default;
  explicit CGraphicsState(PDF::CDocument* document) { Reset(document, All); }

  // Puts the groups of the mask back to their defaults; they count as set.
  void Reset(PDF::CDocument* document, uint32_t groups);

  // Reading. Each getter notes the groups it stands for as used unless the content has set them.
  double GetFlatness() const { return Use(Flatness, m_flatness); }
  double GetSmoothness() const { return Use(Smoothness, m_smoothness); }  // -1: not set
  const CRenderingParameters& GetRendering() const {
    return Use(Intent | BlendMode | OverprintMode | AlphaIsShape | SoftMask | Transfer, m_rendering);
  }
  const CPaintParameters& GetFill() const {
    return Use(FillColorSpace | FillColor | FillAlpha | FillOverprint, m_fill);
  }
  const CPaintParameters& GetStroke() const {
    return Use(StrokeColorSpace | StrokeColor | StrokeAlpha | StrokeOverprint, m_stroke);
  }
  double GetFillAlpha() const { return Use(FillAlpha, m_fill.alpha); }
  bool GetFillOverprint() const { return Use(FillOverprint, m_fill.overprint); }
  const CLineParameters& GetLine() const {
    return Use(LineWidth | LineCap | LineJoin | MiterLimit | Dash | StrokeAdjustment, m_line);
  }
  // A font is set and its size is not 0.
  bool HasUsableFont() const { return Use(Font | FontSize, m_text).font && m_text.fontSize != 0.0; }
  const CTextParameters& GetText() const {
    return Use(CharSpacing | WordSpacing | HorizontalScaling | Font | FontSize | TextRise, m_text);
  }
  bool GetTextKnockout() const { return Use(TextKnockout, m_textKnockout); }
  double GetLeading() const { return Use(Leading, m_leading); }
  int GetRenderMode() const { return Use(RenderMode, m_renderMode); }
  const CGraphicsState& MarkAllUsed() const { return Use(All, *this); }

  // Writing.
  void SetFlatness(double flatness) { Set(Flatness, m_flatness, flatness); }
  void SetSmoothness(double smoothness) { Set(Smoothness, m_smoothness, smoothness); }
  // By PDF name. An unknown intent leaves RelativeColorimetric; an unknown blend mode leaves Normal and answers false.
  void SetRenderingIntent(const char* name);
  bool SetBlendMode(const char* name);
  // A name, or an array of names of which the first known one holds.
  void SetBlendMode(const PDF::CObjectPtr& object);
  void SetBlendMode(EBlendMode mode) { Set(BlendMode, m_rendering.blendMode, mode); }
  // 0 or 1; anything else keeps the present mode.
  void SetOverprintMode(int mode);
  void SetAlphaIsShape(bool on) { Set(AlphaIsShape, m_rendering.alphaIsShape, on); }
  // Sets the soft mask, and makes its matrix the identity.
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
  // The record passes to content within the present one.
  void InheritPatterns() {
    ++m_fill.patternLevel;
    ++m_stroke.patternLevel;
  }
  // Colour space and colour in one step, without a pattern.
  void SetColor(bool stroke, PDF::CColorSpace* space, const double* components, int count);
  void SetFillAlpha(double alpha) { Set(FillAlpha, m_fill.alpha, alpha); }
  void SetStrokeAlpha(double alpha) { Set(StrokeAlpha, m_stroke.alpha, alpha); }
  void SetFillOverprint(bool on) { Set(FillOverprint, m_fill.overprint, on); }
  void SetStrokeOverprint(bool on) { Set(StrokeOverprint, m_stroke.overprint, on); }

  void SetLineWidth(double width) { Set(LineWidth, m_line.width, width); }
  void SetLineCap(int cap) { Set(LineCap, m_line.cap, cap); }
  void SetLineJoin(int join) { Set(LineJoin, m_line.join, join); }
  void SetMiterLimit(double limit) { Set(MiterLimit, m_line.miterLimit, limit); }
  // Gives room for count values to fill in. A count of -1 changes the phase only and gives null.
  double* SetDash(int count, double phase);
  void SetStrokeAdjustment(bool on) { Set(StrokeAdjustment, m_line.strokeAdjustment, on); }

  void SetCharSpacing(double spacing) { Set(CharSpacing, m_text.charSpacing, spacing); }
  void SetWordSpacing(double spacing) { Set(WordSpacing, m_text.wordSpacing, spacing); }
  void SetHorizontalScaling(double fraction) { Set(HorizontalScaling, m_text.horizontalScaling, fraction); }
  void SetLeading(double leading) { Set(Leading, m_leading, leading); }
  void SetFont(PDF::CFont* font, double size) {
    Set(Font, m_text.font, font);
    Set(FontSize, m_text.fontSize, size);
  }
  void SetRenderMode(int mode) { Set(RenderMode, m_renderMode, mode); }
  void SetTextRise(double rise) { Set(TextRise, m_text.rise, rise); }
  void SetTextKnockout(bool on) { Set(TextKnockout, m_textKnockout, on); }

  size_t GetDashCount() const { return m_line.dash.size(); }  // notes no use
  uint32_t GetSetMask() const { return m_set; }
  uint32_t GetUsedMask() const { return m_used; }
  // Makes every parameter count as inherited again.
  void ClearSetMask() { m_set = 0; }
  void ClearUsedMask() { m_used = 0; }
  // Goes back to a saved record; what has been used since stays noted.
  void Restore(const CGraphicsState& saved) {
    const uint32_t used = m_used;
    *this = saved;
    m_used |= used;
  }
  // Takes over the groups that the other record has set.
  void MergeFrom(const CGraphicsState& other);

  // The groups of the mask in which two records differ. Neither notes anything as used.
  friend uint32_t CompareGraphicsStates(const CGraphicsState& a, const CGraphicsState& b, uint32_t mask);

private:
  // Calls visit(group, parameter of a, parameter of b) for every parameter.
  template <class State, class Visit>
  static void ForEachParameter(State& a, const CGraphicsState& b, Visit visit);
  void Set(uint32_t groups) { m_set |= groups; }
  template <class T>
  void Set(uint32_t groups, T& parameter, T value) {
    Set(groups);
    parameter = value;
  }
  template <class T>
  const T& Use(uint32_t groups, const T& parameter) const {
    m_used |= groups & ~m_set;
    return parameter;
  }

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

// The graphics state as the content parser keeps it, and as the content writer compares it.
//
// Colour spaces and fonts are borrowed from the document.
#pragma once

#include <array>

#include "bse/geometry.h"
#include "doc/color.h"
#include "pdf/object/object.h"

namespace PDF {

class CColorSpace;
class CDocument;
class CFont;
enum class EStateKey;

struct CGraphicsState {
  static constexpr int MaxDash = 16;

  // Defaults, with the document's DeviceGray for both colour spaces; without a document they are null.
  explicit CGraphicsState(CDocument* document = nullptr) : document(document) { Reset(); }
  void Reset();
  // Sets values that no real state has, so that a writer finds every parameter changed.
  void Invalidate(bool keepTransparency);

  // An unknown intent leaves RelativeColorimetric (1).
  void SetRenderingIntent(const char* name);
  // An unknown blend mode leaves Normal (0) and answers false.
  bool SetBlendMode(const char* name);
  // A name, or an array of names of which the first known one holds.
  bool SetBlendMode(const CObjectPtr& object);
  // An entry of an ExtGState dictionary that no operator stands for. The soft mask and all other keys are passed over.
  void SetPlainParameter(EStateKey key, const CObjectPtr& value);

  // The text-object counter does not count.
  bool operator==(const CGraphicsState& other) const;

  BSE::CMatrix matrix;
  CColorSpace* strokeSpace;
  CColorSpace* fillSpace;
  DOC::CColor strokeColor;
  DOC::CColor fillColor;
  CObjectPtr strokePattern;
  CObjectPtr fillPattern;

  int textObject;  // positive inside a text object, negative or 0 outside; counts the objects so far
  double charSpacing;
  double wordSpacing;
  double horizontalScaling;  // a fraction
  double negativeLeading;    // the parser stores minus the leading, the writer the leading itself: never mix the two
  double fontSize;
  int textRenderingMode;
  double textRise;
  bool textKnockout;
  BSE::CMatrix textMatrix;
  BSE::CMatrix textLineMatrix;

  double lineWidth;
  int lineCap;
  int lineJoin;
  double miterLimit;
  int dashCount;
  std::array<double, MaxDash> dash{};
  double dashPhase;
  int renderingIntent;
  bool strokeOverprint;
  bool fillOverprint;
  int overprintMode;

  CFont* font;
  CObjectPtr blackGeneration, blackGeneration2, undercolorRemoval, undercolorRemoval2, transfer, transfer2, halftone;
  double flatness;
  double smoothness;
  bool strokeAdjustment;
  int blendMode;
  CObjectPtr softMask;
  double strokeAlpha;
  double fillAlpha;
  bool alphaIsShape;

  // From the font and its size.
  double glyphScale;
  double averageWidth;
  double spaceWidth;
  bool multiByteFont;
  bool verticalWriting;
  bool glyphMetricsFromD1;

  CDocument* document;
};

}  // namespace PDF

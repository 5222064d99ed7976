// The graphics state as the content parser keeps it, and as the content writer compares it.
//
// Colour spaces and fonts are borrowed from the document.
#pragma once

#include <array>

#include "bse/geometry.h"
#include "doc/cms/cms.h"
#include "doc/color.h"
#include "pdf/object/object.h"

namespace PDF {

class CColorSpace;
class CDocument;
class CFont;
enum class EStateKey;

// What counts with its exact value when two states are compared.
struct SStateParameters {
  DOC::CColor strokeColor = {0.0};
  DOC::CColor fillColor = {0.0};
  CObjectPtr strokePattern;
  CObjectPtr fillPattern;

  double charSpacing = 0;
  double wordSpacing = 0;
  double horizontalScaling = 1;  // a fraction
  double negativeLeading = 0;  // the parser stores minus the leading, the writer the leading itself: never mix the two
  double fontSize = 1;
  int textRenderingMode = 0;
  double textRise = 0;
  bool textKnockout = true;
  BSE::CMatrix textMatrix;
  BSE::CMatrix textLineMatrix;

  double lineWidth = 1;
  int lineCap = 0;
  int lineJoin = 0;
  double miterLimit = 10;
  int dashCount = 0;
  double dashPhase = 0;
  int renderingIntent = DOC::RelativeColorimetric;
  bool strokeOverprint = false;
  bool fillOverprint = false;
  int overprintMode = 0;

  CFont* font = nullptr;
  CObjectPtr blackGeneration, blackGeneration2, undercolorRemoval, undercolorRemoval2, transfer, transfer2, halftone;
  double flatness = 1;
  double smoothness = 1;
  bool strokeAdjustment = false;
  int blendMode = 0;
  CObjectPtr softMask;
  double strokeAlpha = 1;
  double fillAlpha = 1;
  bool alphaIsShape = false;

  // From the font and its size.
  double glyphScale = 0.001;
  double averageWidth = 0.2;
  double spaceWidth = 0.2;
  bool multiByteFont = false;
  bool verticalWriting = false;
  bool glyphMetricsFromD1 = false;

  bool operator==(const SStateParameters&) const = default;
};

struct CGraphicsState : SStateParameters {
  static constexpr int MaxDash = 16;

  // Defaults, with the document's DeviceGray for both colour spaces; without a document they are null.
  explicit CGraphicsState(CDocument* document = nullptr);
  void Reset() { *this = CGraphicsState(document); }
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

  CDocument* document;
  BSE::CMatrix matrix;
  CColorSpace* strokeSpace;
  CColorSpace* fillSpace;
  std::array<double, MaxDash> dash{};  // as many as dashCount says
  int textObject = 0;  // positive inside a text object, negative or 0 outside; counts the objects so far
};

}  // namespace PDF

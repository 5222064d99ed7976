// Writes what differs between the requested state and the one that the stream is in.
#include <algorithm>
#include <cmath>

#include "font/pdf/font.h"
#include "pdf/color/color_space.h"
#include "pdf/content/read/content_errors.h"
#include "pdf/content/read/parameter_names.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/content/write/graphics_resources.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

constexpr double MatrixTolerance = 1e-6, TextTolerance = 1e-4;
constexpr double LargestPdfA1Number = 32767, LargestContentNumber = INT32_MAX;

bool HasSameAxes(const BSE::CMatrix& m, const BSE::CMatrix& n, double tolerance) {
  return std::max({std::fabs(m.a - n.a), std::fabs(m.b - n.b), std::fabs(m.c - n.c), std::fabs(m.d - n.d)}) < tolerance;
}

bool IsWithin(const BSE::CMatrix& m, const BSE::CMatrix& n, double tolerance) {
  return HasSameAxes(m, n, tolerance) && std::fabs(m.e - n.e) < tolerance && std::fabs(m.f - n.f) < tolerance;
}

// A text matrix that shrinks is magnified by some other: what can be neglected shrinks with it.
double GetTextTolerance(const BSE::CMatrix& m) {
  // A matrix of 0.01 0 0 0.01 gets 1e-4 * 0.01 = 1e-6, and larger scales stay at 1e-4. An all-zero
  // matrix takes the factor 1, because under a strict comparison a tolerance of 0 would reject
  // even equal matrices.
  const double scale = std::max({std::fabs(m.a), std::fabs(m.b), std::fabs(m.c), std::fabs(m.d)});
  return TextTolerance * (scale > 0 ? std::min(scale, 1.0) : 1);
}

// Makes `written` the same as `requested`; answers whether it differed.
template <class T>
bool Update(T& written, const T& requested) {
  if (written == requested) return false;
  written = requested;
  return true;
}

const CObjectPtr& GetTransfer(const CGraphicsState& state) {
  return state.transfer2 ? state.transfer2 : state.transfer;
}

// The function of each colorant; null for one that changes nothing.
std::array<const CObject*, 4> GetFunctions(const CObjectPtr& transfer) {
  // One function or name serves for all four entries, while an array gives one entry each:
  // [/Identity f g h] becomes null, f, g, h. A null transfer leaves all four null. Functions are
  // told apart by address, not by content.
  std::array<const CObject*, 4> functions = {};
  for (int i = 0; transfer && i < std::ssize(functions); ++i)
    if (const CObjectPtr function = transfer->IsArray() ? transfer[i] : transfer; !function->IsName())
      functions[i] = function.Get();
  return functions;
}

}  // namespace

// A soft mask takes the user space in force at its gs operator, so one pending matrix goes before
// WriteTransparency and the other after it. Matrices and text knockout belong outside a text
// object, so BT follows them. The text position comes last, as it needs the open text object.
void CContentGeneratorEx::WriteGraphicsState(bool textMode, bool withLeading) {
  if (!textMode) EndText();
  WritePendingClose();
  // With no mask left to write, nothing has to happen between the two matrices, and a single cm
  // will do. The exchange empties the second, or it would be applied twice.
  if (IsSoftMaskWritten()) m_matrixBeforeMask.Concat(std::exchange(m_matrixAfterMask, {}));
  WritePendingMatrix(m_matrixBeforeMask);
  WriteOverprint();
  WriteTransfer();
  WriteTransparency();
  WritePendingMatrix(m_matrixAfterMask);
  WriteLineState();
  WritePaint(true);
  WritePaint(false);
  if (!IsInText()) WriteTextKnockout();
  if (textMode && !IsInText()) BeginText();
  WriteTextState(withLeading);
  if (textMode) WriteTextPosition();
}

bool CContentGeneratorEx::IsSoftMaskWritten() const {
  if (m_requested.softMask != m_written.softMask) return false;
  return !m_requested.softMask || IsWithin(m_requestedMaskSpace, m_writtenMaskSpace, MatrixTolerance);
}

void CContentGeneratorEx::WritePendingMatrix(BSE::CMatrix& pending) {
  // A matrix close to the identity stays pending instead of being dropped, so that tiny changes
  // can add up until they are worth a cm.
  if (IsWithin(pending, {}, MatrixTolerance)) return;
  m_requested.matrix.Concat(pending);
  // The cm ends the text object, and the next BT resets the text matrices. The flag makes
  // BeginText keep the requested ones and WriteTextPosition write them with Tm.
  if (IsInText()) m_isTextInterrupted = true;
  CContentGenerator::ConcatMatrix(std::exchange(pending, {}));
}

void CContentGeneratorEx::WriteOverprint() {
  const CGraphicsState& r = m_requested;
  CGraphicsState& w = m_written;
  // The single | is needed: || would stop at the first difference and leave the other fields of
  // m_written stale, although the dictionary carries all three values.
  if (Update(w.fillOverprint, r.fillOverprint) | Update(w.strokeOverprint, r.strokeOverprint) |
      Update(w.overprintMode, r.overprintMode))
    WriteExtGState(
        m_resources->AddOverprintExtGState(m_document, r.fillOverprint, r.strokeOverprint, r.overprintMode).c_str());
}

void CContentGeneratorEx::WriteTransfer() {
  const CObjectPtr &requested = GetTransfer(m_requested), &written = GetTransfer(m_written);
  if (requested.Get() == written.Get() || m_version.IsPdfA()) return;
  const auto functions = GetFunctions(requested);
  if (functions != GetFunctions(written)) {
    std::string& name = m_transferNames[functions];
    // If no colorant has a function, the requested transfer may be null, yet the one in force must
    // be undone. The name Identity does that.
    const CObjectPtr value = functions == GetFunctions(nullptr) ? MakeName("Identity") : requested;
    if (name.empty()) name = m_resources->AddExtGState(m_document, MakeDictionary({{"TR", value}}));
    WriteExtGState(name.c_str());
  }
  m_written.transfer = m_requested.transfer;
  m_written.transfer2 = m_requested.transfer2;
}

void CContentGeneratorEx::WriteTransparency() {
  const CGraphicsState& r = m_requested;
  CGraphicsState& w = m_written;
  const bool isMaskWritten = IsSoftMaskWritten();
  const bool differs = Update(w.fillAlpha, r.fillAlpha) | Update(w.strokeAlpha, r.strokeAlpha) |
                       Update(w.alphaIsShape, r.alphaIsShape) | Update(w.blendMode, r.blendMode);
  if (isMaskWritten && !differs) return;
  // Naming a mask again would move it into the user space of now.
  const bool keepsMask = isMaskWritten && r.softMask;
  // The last argument tells whether the mask goes into the dictionary. It is false when just an
  // alpha changes under a mask in force, and true for a new mask, a moved one or none.
  WriteExtGState(m_resources
                     ->AddTransparencyExtGState(m_document, GetBlendModeName(r.blendMode), r.alphaIsShape, r.softMask,
                                                r.fillAlpha, r.strokeAlpha, !keepsMask)
                     .c_str());
  w.softMask = r.softMask;
  m_writtenMaskSpace = m_requestedMaskSpace;
}

void CContentGeneratorEx::WriteLineState() {
  const CGraphicsState& r = m_requested;
  CGraphicsState& w = m_written;
  if (Update(w.lineWidth, r.lineWidth)) WriteLineWidth(r.lineWidth);
  if (Update(w.lineCap, r.lineCap)) WriteLineCap(r.lineCap);
  if (Update(w.lineJoin, r.lineJoin)) WriteLineJoin(r.lineJoin);
  if (Update(w.miterLimit, r.miterLimit)) WriteMiterLimit(r.miterLimit);
  // Phase and count are both updated before || looks at the lengths. Entries beyond dashCount are
  // ignored, and the max keeps a negative count from giving a range that ends before it begins.
  if ((Update(w.dashPhase, r.dashPhase) | Update(w.dashCount, r.dashCount)) ||
      !std::equal(r.dash.begin(), r.dash.begin() + std::max(r.dashCount, 0), w.dash.begin())) {
    w.dash = r.dash;
    WriteDash(r.dash.data(), r.dashCount, r.dashPhase);
  }
  if (Update(w.renderingIntent, r.renderingIntent)) WriteRenderingIntent(GetRenderingIntentName(r.renderingIntent));
  if (Update(w.flatness, r.flatness)) WriteFlatness(r.flatness);
}

void CContentGeneratorEx::WritePaint(bool stroke) {
  const auto paintOf = [stroke](CGraphicsState& s) {
    return stroke ? std::tie(s.strokeSpace, s.strokeColor, s.strokePattern)
                  : std::tie(s.fillSpace, s.fillColor, s.fillPattern);
  };
  const auto [space, color, pattern] = paintOf(m_requested);
  const auto [writtenSpace, writtenColor, writtenPattern] = paintOf(m_written);
  const bool isNewSpace = Update(writtenSpace, space);
  if (!(isNewSpace | Update(writtenColor, color) | Update(writtenPattern, pattern))) return;

  // For these families one operator, such as rg, sets space and colour together. The test relies
  // on their place in the order of the enumeration.
  if (space && space->GetFamily() <= DOC::DeviceCMYK)
    return WriteDeviceColor(space->GetFamily(), color.GetComponents(), stroke);
  if (space && isNewSpace) {
    Hold(space);
    SelectColorSpace(*this, *m_resources, *space, stroke);
  }
  // A space begins with a colour of its own, so the operator may stay out where there is none to write.
  const bool isPatternSpace = space && space->GetFamily() == DOC::Pattern;
  // The colour goes along with the pattern unless a pattern space lacks a base space. An empty
  // colour then leaves just the name, as in "/P scn" against "0.5 /P scn".
  if (pattern && (isPatternSpace || !space))
    WriteColor(!space || space->GetBaseColorSpace() ? color : DOC::CColor(),
               m_resources->AddPattern(m_document, pattern).c_str(), stroke);
  else if (color.IsSet() && !isPatternSpace)
    WriteColor(color, nullptr, stroke);
}

void CContentGeneratorEx::WriteTextKnockout() {
  if (!Update(m_written.textKnockout, m_requested.textKnockout)) return;
  const CObjectPtr state = MakeDictionary({{"TK", MakeBoolean(m_requested.textKnockout)}});
  WriteExtGState(m_resources->AddExtGState(m_document, state).c_str());
}

void CContentGeneratorEx::WriteTextState(bool withLeading) {
  const CGraphicsState& r = m_requested;
  CGraphicsState& w = m_written;
  // Tf carries font and size together, so a change of either writes both. Without a font, a new
  // size stays pending.
  if (r.font && (Update(w.font, r.font) | Update(w.fontSize, r.fontSize))) {
    Hold(r.font);
    WriteFont(m_resources->AddFont(m_document, r.font->GetObject()).c_str(), r.fontSize);
  }
  if (Update(w.charSpacing, r.charSpacing)) WriteCharSpacing(r.charSpacing);
  if (Update(w.wordSpacing, r.wordSpacing)) WriteWordSpacing(r.wordSpacing);
  if (Update(w.horizontalScaling, r.horizontalScaling)) WriteHorizontalScaling(r.horizontalScaling);
  // If leading is not asked for, m_written keeps what the stream has, which WriteLineMove needs to
  // decide on T*.
  if (withLeading && std::fabs(std::exchange(w.negativeLeading, r.negativeLeading) - r.negativeLeading) > TextTolerance)
    WriteLeading(r.negativeLeading);
  if (Update(w.textRenderingMode, r.textRenderingMode)) WriteRenderMode(r.textRenderingMode);
  if (Update(w.textRise, r.textRise)) WriteRise(r.textRise);
}

// Writes nothing if the stream is in place already, a move if a line begins at the requested
// place, and a matrix otherwise. Moves count from the start of the line, not from the end of the
// shown text, so a new place within a line needs Tm.
void CContentGeneratorEx::WriteTextPosition() {
  const CGraphicsState& r = m_requested;
  CGraphicsState& w = m_written;
  const double tolerance = GetTextTolerance(r.textMatrix);
  const bool isInPlace = IsWithin(w.textMatrix, r.textMatrix, tolerance);
  const bool isLineStart = r.textMatrix == r.textLineMatrix;
  if (std::exchange(m_isTextInterrupted, false) || (!isLineStart && !isInPlace)) {
    WriteTextMatrixClamped(r.textMatrix);
  } else if (isLineStart && !IsWithin(w.textLineMatrix, r.textLineMatrix, tolerance)) {
    if (!HasSameAxes(w.textLineMatrix, r.textLineMatrix, tolerance) || !WriteLineMove())
      WriteTextMatrixClamped(r.textMatrix);
  } else if (!isInPlace) {
    WriteTextMove(0, 0);
  } else {
    return;
  }
  // Tm and the moves set the start of the line too. After a Tm to 6 0 within a line, a line
  // requested at 0 -9 is therefore reached by "-6 -9 Td".
  w.textMatrix = w.textLineMatrix = r.textMatrix;
}

// From the written start of the line to the requested one. False when only a matrix can get there.
bool CContentGeneratorEx::WriteLineMove() {
  const BSE::CMatrix &from = m_written.textLineMatrix, &to = m_requested.textLineMatrix;
  // Td counts in units of the text matrix, so the distance is taken back through its axes. With
  // axes 0 2 -2 0, an origin that moved by -8 6 gives 3 4.
  BSE::CMatrix toTextSpace(to.a, to.b, to.c, to.d, 0, 0);
  if (!toTextSpace.Invert()) return false;
  const auto [dx, dy] = toTextSpace.Transform(to.e - from.e, to.f - from.f);
  const double limit = m_version.GetPart() == 1 ? LargestPdfA1Number : LargestContentNumber;
  if (std::max(std::fabs(dx), std::fabs(dy)) > limit) return false;

  const bool isDown = std::fabs(dx) < TextTolerance && dy < -TextTolerance;
  // Despite its name the field holds a positive value for lines that go down: after "0 -14 TD" it
  // is 14, and 14 + -14 = 0 allows T* for the next line.
  if (isDown && std::fabs(m_written.negativeLeading + dy) < TextTolerance) {
    WriteLine("T*");
    return true;
  }
  // What rounding leaves over adds up from line to line.
  const int decimals = precision == DefaultPrecision ? 6 : std::min(precision, 6);
  WriteNumber(isDown ? 0 : dx, precision, decimals);
  WriteText(" ");
  WriteNumber(dy, precision, decimals);
  WriteLine(isDown ? " TD" : " Td");
  // TD sets the leading as well. Both states must take it over, or the next WriteTextState could
  // write the older leading back.
  if (isDown) m_requested.negativeLeading = m_written.negativeLeading = -dy;
  return true;
}

void CContentGeneratorEx::WriteTextMatrixClamped(BSE::CMatrix m) {
  const bool isPart1 = m_version.GetPart() == 1;
  const double highest = isPart1 ? LargestPdfA1Number : LargestContentNumber;
  const double lowest = isPart1 ? -highest : -highest - 1;
  for (double* value : {&m.a, &m.b, &m.c, &m.d, &m.e, &m.f}) {
    const double clamped = std::clamp(*value, lowest, highest);
    // The negated comparison also passes over a value that is not a number. Each value that is
    // clamped reports an error of its own, and without the check the matrix goes out unchanged.
    if (!m_checksNumberLimits || !(std::fabs(clamped - *value) > 1e-8)) continue;
    *value = clamped;
    BSE::ReportError(m_document ? m_document->GetErrorContext() : nullptr,
                     new BSE::CError(isPart1 ? NumberAbove15Bits : NumberAbove31Bits));
  }
  WriteTextMatrix(m);
}

}  // namespace PDF

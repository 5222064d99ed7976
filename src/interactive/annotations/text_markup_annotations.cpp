/*
 * Draws highlights, underlines, strikeouts and squiggles into one form, by the quads in the
 * annotation. GenerateAppearance reads the quads relative to the rectangle and branches on the
 * subtype. Highlights fill the quads as they are, while the lines first turn each quad to how it
 * is seen on the rotated page. Squiggles need a tiling pattern per quad and are charged to a work
 * limit before the first is drawn.
 */
#include "interactive/annotations/text_markup_annotations.h"

#include <numbers>

#include "bse/work_limit.h"
#include "interactive/appearance/device_color.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"
#include "interactive/appearance/quad.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

double GetPenWidth(const SQuad& quad) { return GetDistance(quad.topStart, quad.bottomStart) / 12; }
double GetBaselineAngle(const SQuad& quad) {
  return std::atan2(quad.bottomEnd.y - quad.bottomStart.y, quad.bottomEnd.x - quad.bottomStart.x);
}

// Each has a pattern of its own, which is compared with all before it when it gets its name.
int64_t GetSquiggleWork(int64_t count) { return count * (50000 + 20 * count); }

// One tooth of a zigzag, without a colour of its own.
constexpr double ToothWidth = 10, ToothHeight = 12, ToothStep = 13;

CObjectPtr CreateZigzag(CFile& file, EFormUse use, const BSE::CMatrix& matrix) {
  // The stroke rises from (0, 1) to (5, 11) and falls to (10, 1). It starts and ends at the same
  // height, so neighbouring tiles join into one zigzag.
  const CObjectPtr pattern = CreateAppearanceStream(file, use, "q 1 i 1 J 1 j 1 w [] 0 d 0 1 m 5 11 l 10 1 l S Q\n");
  // PaintType 2 means that the pattern has no colour, so whoever uses it must supply one with it.
  return AddEntries(pattern, {{"BBox", CreateRectArray({0, 0, ToothWidth, ToothHeight})},
                              {"PaintType", MakeInteger(2)},
                              {"PatternType", MakeInteger(1)},
                              {"TilingType", MakeInteger(3)},
                              {"Resources", MakeDictionary()},
                              {"Type", MakeName("Pattern")},
                              {"XStep", MakeReal(ToothWidth)},
                              {"YStep", MakeReal(ToothStep)},
                              {"Matrix", CreateMatrixArray(matrix)}});
}

}  // namespace

BSE::CRect CTextMarkupAnnotation::GetMarkedArea() const { return GetPointsBoundingBox(GetQuadPoints()); }

bool CTextMarkupAnnotation::SaveEntries() {
  Write("QuadPoints", MakeRealArray(GetQuadPoints()));
  return SaveMarkup();
}

bool CTextMarkupAnnotation::Resize(const BSE::CRect& rect) {
  if (rect == m_rect) return true;
  std::vector<double> values = GetQuadPoints();
  // Nothing has been stored yet, so a failure leaves points and rectangle as they were.
  if (!MapToRect(values, rect)) return false;
  SetQuadPoints(values);
  SetRect(rect);
  return Redraw();
}

// The colour of a pattern can't be found, but all that the marks show is known.
bool CTextMarkupAnnotation::RecolorAppearance(const CObjectPtr& form, const DOC::CColor& from, const DOC::CColor& to) {
  return CMarkupAnnotation::RecolorAppearance(form, from, to) || GenerateAppearance(Normal, GetAppearanceState(), true);
}

// The opacity is set within the form: a highlight in a group of its own would have nothing to be multiplied with.
bool CTextMarkupAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool) {
  bool isComplete = true;
  const CObjectPtr form = DrawForm(m_rect.GetWidth(), m_rect.GetHeight(), [&](CContentGeneratorEx& generator) {
    // Without a colour the form stays empty, but it is still stored and counts as complete.
    if (!GetColorSpace()) return;
    generator.SetFillAlpha(GetOpacity());
    generator.SetStrokeAlpha(GetOpacity());
    const std::vector<SQuad> quads = ReadQuads(GetQuadPoints(), m_rect);
    if (GetSubtypeId() == Highlight) return DrawHighlight(generator, quads);
    // When the limit refuses the work, the empty form is stored all the same and the result is
    // false.
    if (GetSubtypeId() == Squiggly && !(isComplete = BSE::CWorkLimit::Spend(GetSquiggleWork(quads.size())))) return;
    const int rotation = GetPageRotation();
    for (const SQuad& quad : quads) {
      if (GetSubtypeId() == Squiggly)
        isComplete &= DrawSquiggle(generator, quad.AsSeen(rotation));
      else
        DrawLine(generator, quad.AsSeen(rotation));
    }
  });
  return StoreAppearance(kind, state, form) && isComplete;
}

void CTextMarkupAnnotation::DrawHighlight(CContentGeneratorEx& generator, std::span<const SQuad> quads) const {
  const double w = m_rect.GetWidth(), h = m_rect.GetHeight();
  SetFill(generator, GetColorSpace(), GetColor());
  // Multiplying keeps dark text readable under the colour.
  generator.SetGraphicsStateParameter("BM", MakeName("Multiply"));
  // Without quads the whole rectangle is marked.
  if (quads.empty()) AddPolygon(generator, {{0, 0}, {w, 0}, {w, h}, {0, h}});
  for (const SQuad& quad : quads) AddPolygon(generator, {quad.topStart, quad.topEnd, quad.bottomEnd, quad.bottomStart});
  // One fill for all quads, so places where they overlap are not darkened twice.
  generator.Fill();
}

void CTextMarkupAnnotation::DrawLine(CContentGeneratorEx& generator, const SQuad& quad) const {
  const double width = GetPenWidth(quad), up = GetBaselineAngle(quad) + std::numbers::pi / 2;
  const auto place = [&](const BSE::CPoint& bottom, const BSE::CPoint& top) {
    // Raised from the bottom edge by 1.75 pen widths, along the quad's own upward direction.
    if (GetSubtypeId() == Underline) return Step(bottom, 1.75 * width, up);
    // Four ninths of the way up: with the bottom at 0 and the top at 9, the line lies at 4.
    return BSE::CPoint{(4 * top.x + 5 * bottom.x) / 9, (4 * top.y + 5 * bottom.y) / 9};
  };
  SetStroke(generator, GetColorSpace(), GetColor());
  generator.SetLineWidth(width);
  StrokeLine(generator, place(quad.bottomStart, quad.topStart), place(quad.bottomEnd, quad.topEnd));
}

// A band along the bottom edge, filled with a pattern that is turned and stretched to fit it.
bool CTextMarkupAnnotation::DrawSquiggle(CContentGeneratorEx& generator, const SQuad& quad) const {
  // One pattern step is three pen widths high. A quad 12 high has a pen width of 1, so yScale is
  // 3/13, about 0.23, and xScale about 0.40; a tooth is then about 4 wide.
  const double yScale = GetPenWidth(quad) * 3 / ToothStep, xScale = 1.75 * yScale;
  // A quad without height would give a matrix that can't be inverted and a division by zero below.
  // It counts as drawn.
  if (IsNegligible(yScale)) return true;
  BSE::CMatrix matrix(1, 0, 0, 1, quad.bottomStart.x, quad.bottomStart.y);
  matrix.Rotate(GetBaselineAngle(quad)).Scale(xScale, yScale);
  const CObjectPtr pattern = CreateZigzag(*GetDocument()->GetFile(), GetFormUse(), matrix);
  // A pattern without colour needs a space that names the underlying one, in which GetColor is
  // then read.
  CColorSpace* space =
      CColorSpace::Create(GetDocument(), MakeArray({MakeName("Pattern"), GetColorSpace()->GetObject()}));
  if (!pattern || !space) return false;
  generator.SetFillColorSpace(space);
  generator.SetFillColor(GetColor(), pattern);
  generator.Save();
  // A pattern's matrix applies to the form's own space, not to the current one, so both pattern
  // and rectangle get it. The rectangle is thus measured in pattern units: a length of 100 at a
  // scale of 0.40 is about 248 units, or 25 teeth.
  generator.ConcatMatrix(matrix);
  generator.Rectangle(0, 0, GetDistance(quad.bottomStart, quad.bottomEnd) / xScale, ToothHeight);
  generator.Fill();
  generator.Restore();
  return true;
}

}  // namespace PDF

#include "interactive/annotations/line_annotation.h"

#include <numbers>

#include "interactive/annotations/entries.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"

namespace PDF {

// In page space.
struct CLineAnnotation::SGeometry {
  // The point at a distance to the left of the line.
  BSE::CPoint Beside(const BSE::CPoint& point, double distance) const {
    return {point.x + distance * normal.x, point.y + distance * normal.y};
  }

  BSE::CPoint start, end, normal{0, 1};
  double angle = 0;
  double leaderStart = 0, shift = 0, leaderEnd = 0;  // distances along the normal; no leader lines without a shift
  BSE::CRect rect;
};

BSE::CPoint CLineAnnotation::GetStartPoint() const {
  const std::array line = Entry::ReadFour(GetEntry("L"));
  return {line[0], line[1]};
}

BSE::CPoint CLineAnnotation::GetEndPoint() const {
  const std::array line = Entry::ReadFour(GetEntry("L"));
  return {line[2], line[3]};
}

void CLineAnnotation::SetLine(double x1, double y1, double x2, double y2) {
  const std::array line{x1, y1, x2, y2};
  if (line == Entry::ReadFour(GetEntry("L"))) return;
  Change("L", MakeRealArray(line));
  UpdateGeometry();
}

void CLineAnnotation::SetLeaderValue(const char* key, double value) {
  if (value == GetEntry(key)->GetRealValue()) return;
  Change(key, Entry::Real(value));
  UpdateGeometry();
}

void CLineAnnotation::LoadEntries() {
  LoadMarkup();
  if (m_rect.IsEmpty()) UpdateGeometry();
}

// Unlike other shapes it keeps its interior colour in every kind of document.
bool CLineAnnotation::SaveEntries() {
  Write("L", MakeRealArray(Entry::ReadFour(GetEntry("L"))));
  Write("LE", GetLineEndings().Write());
  return SaveMarkup();
}

CLineAnnotation::SGeometry CLineAnnotation::GetGeometry() const {
  const double width = GetBorder()->GetWidth() != 0 ? GetBorder()->GetWidth() : 1;
  const SLineEndings endings = GetLineEndings();
  SGeometry g;
  g.start = GetStartPoint();
  g.end = GetEndPoint();
  const double dx = g.end.x - g.start.x, dy = g.end.y - g.start.y, length = std::hypot(dx, dy);
  const double margin = endings.IsSet() ? (1 + LineEndingSize) * width : width;
  g.rect = Inset({g.start.x, g.start.y, g.end.x, g.end.y}, -margin, -margin);
  g.angle = !IsNegligible(dy) ? std::atan2(dy, dx) : dx < 0 ? std::numbers::pi : 0;
  if (length > 0) {
    // The line stops short of an ending that it would stick out of.
    const auto coversEnd = [](ELineEnding e) { return e != ELineEnding::None && e <= ELineEnding::Diamond; };
    if (coversEnd(endings.start)) g.start = Step(g.start, width, g.angle);
    if (coversEnd(endings.end)) g.end = Step(g.end, -width, g.angle);
    g.normal = {-dy / length, dx / length};
  }
  if (const double leader = GetEntry("LL")->GetRealValue(); leader != 0) {
    const double sign = leader < 0 ? -1 : 1;
    g.leaderStart = sign * GetEntry("LLO")->GetRealValue();
    g.shift = g.leaderStart + leader;
    g.leaderEnd = g.shift + sign * GetEntry("LLE")->GetRealValue();
    const BSE::CPoint reach = g.Beside({}, g.leaderEnd);
    (reach.x < 0 ? g.rect.x1 : g.rect.x2) += reach.x;
    (reach.y < 0 ? g.rect.y1 : g.rect.y2) += reach.y;
  }
  return g;
}

bool CLineAnnotation::UpdateGeometry() {
  m_rect = GetGeometry().rect;
  return true;
}

bool CLineAnnotation::Resize(const BSE::CRect& rect) {
  constexpr double Tolerance = 1;
  if (rect == m_rect) return true;
  if (std::fabs(rect.GetWidth() - m_rect.GetWidth()) > Tolerance ||
      std::fabs(rect.GetHeight() - m_rect.GetHeight()) > Tolerance)
    return false;
  const double dx = rect.x1 - m_rect.x1, dy = rect.y1 - m_rect.y1;
  const BSE::CPoint start = GetStartPoint(), end = GetEndPoint();
  SetLine(start.x + dx, start.y + dy, end.x + dx, end.y + dy);
  SetRect(rect);
  return Redraw();
}

bool CLineAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool) {
  const SGeometry g = GetGeometry();
  m_rect = g.rect;
  const BSE::CPoint start{g.start.x - m_rect.x1, g.start.y - m_rect.y1}, end{g.end.x - m_rect.x1, g.end.y - m_rect.y1};
  const BSE::CPoint from = g.Beside(start, g.shift), to = g.Beside(end, g.shift);
  return DrawAppearance(kind, state, [&](CContentGeneratorEx& generator) {
    const bool isStroked = SetUpOpenLine(generator);
    if (isStroked && g.shift != 0) {
      StrokeLine(generator, g.Beside(start, g.leaderStart), g.Beside(start, g.leaderEnd));
      StrokeLine(generator, g.Beside(end, g.leaderEnd), g.Beside(end, g.leaderStart));
    }
    if (isStroked) StrokeLine(generator, from, to);
    const double width = GetBorder()->GetWidth();
    DrawLineEnding(generator, GetLineEndings().start, GetInteriorColor(), !isStroked, from, width, g.angle);
    DrawLineEnding(generator, GetLineEndings().end, GetInteriorColor(), !isStroked, to, width,
                   g.angle - std::numbers::pi);
  });
}

}  // namespace PDF

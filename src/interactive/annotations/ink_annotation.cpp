#include "interactive/annotations/ink_annotation.h"

#include "bse/work_limit.h"
#include "interactive/annotations/entries.h"
#include "interactive/appearance/form_geometry.h"
#include "interactive/appearance/polygon.h"

namespace PDF {

namespace {

using CInkCurve = std::vector<BSE::CPoint>;

// Points that lie close together only record how the hand trembled. The first and the last one stay.
std::vector<BSE::CPoint> ThinOut(std::span<const BSE::CPoint> points) {
  constexpr double Spacing = 3;
  std::vector<BSE::CPoint> kept{points[0]};
  for (size_t i = 1; i < points.size(); ++i)
    if (i + 1 == points.size() ||
        GetDistance(kept.back(), points[i - 1]) + GetDistance(points[i - 1], points[i]) >= Spacing)
      kept.push_back(points[i]);
  return kept;
}

// The control points before and after a point lie parallel to the line between its neighbours.
std::pair<BSE::CPoint, BSE::CPoint> GetHandles(const BSE::CPoint& before, const BSE::CPoint& at,
                                               const BSE::CPoint& after) {
  const double a = GetDistance(before, at), b = GetDistance(at, after), t = a + b > 0 ? 0.5 * a / (a + b) : 0.25;
  const double dx = after.x - before.x, dy = after.y - before.y;
  return {{at.x - t * dx, at.y - t * dy}, {at.x + (0.5 - t) * dx, at.y + (0.5 - t) * dy}};
}

// The ends and control points, in turn, of the curves that lead smoothly through the points.
CInkCurve SmoothOut(std::span<const BSE::CPoint> points) {
  CInkCurve curve{points[0]};
  if (points.size() == 2) curve.push_back(points[1]);
  if (points.size() < 3) return curve;
  BSE::CPoint leaving = points[0];
  for (size_t i = 1; i + 1 < points.size(); ++i) {
    const auto [in, out] = GetHandles(points[i - 1], points[i], points[i + 1]);
    curve.insert(curve.end(), {leaving, in, points[i]});
    leaving = out;
  }
  curve.insert(curve.end(), {points[points.size() - 2], leaving, points.back()});
  return curve;
}

void Draw(CContentGeneratorEx& generator, const CInkCurve& curve) {
  if (curve.size() == 2) return StrokeLine(generator, curve[0], curve[1]);
  generator.MoveTo(curve[0].x, curve[0].y);
  for (size_t i = 1; i + 2 < curve.size(); i += 3)
    generator.CurveTo(curve[i].x, curve[i].y, curve[i + 1].x, curve[i + 1].y, curve[i + 2].x, curve[i + 2].y);
  generator.Stroke();
}

}  // namespace

std::vector<std::vector<double>> CInkAnnotation::GetInkList() const {
  constexpr int64_t RoomForNumber = 100;  // with what is drawn for it
  const CObjectPtr list = GetEntry("InkList");
  std::vector<std::vector<double>> paths;
  BSE::CWorkLimit::CRoom room;  // one long array may stand for all strokes
  for (int i = 0; list->IsArray() && i < list->GetSize() && room.Take(RoomForNumber * list[i]->GetSize()); ++i)
    paths.push_back(Entry::ReadNumbers(list[i]));
  return paths;
}

void CInkAnnotation::AddInkPath(std::span<const double> coordinates) {
  GetArrayToChange("InkList")->Add(MakeRealArray(coordinates));
  MarkForUpdate();
}

BSE::CRect CInkAnnotation::GetMarkedArea() const {
  return GetEntry("InkList")[0]->GetSize() < 2 ? BSE::CRect() : GetInkBox();
}

BSE::CRect CInkAnnotation::GetInkBox() const {
  std::vector<double> all;
  for (const std::vector<double>& path : GetInkList())
    all.insert(all.end(), path.begin(), path.end() - path.size() % 2);
  return GetBoxAround(all, std::max(GetBorder()->GetWidth(), 1.0));
}

bool CInkAnnotation::Resize(const BSE::CRect& rect) {
  if (rect == m_rect) return true;
  if (!MapToRect({}, rect)) return false;
  std::vector<std::vector<double>> paths = GetInkList();
  SetEntry("InkList", nullptr);
  for (std::vector<double>& path : paths) {
    MapToRect(path, rect);
    AddInkPath(path);
  }
  SetRect(rect);
  return Redraw();
}

// Many writers leave no room for the width of the lines.
void CInkAnnotation::MakeRoomFor(std::span<const BSE::CPoint> points) {
  const double margin = std::max(GetBorder()->GetWidth(), 0.0) / 2;
  for (const BSE::CPoint& p : points) {
    const BSE::CRect inked(p.x - margin, p.y - margin, p.x + margin, p.y + margin);
    m_rect = m_rect == BSE::CRect() ? inked : m_rect.Union(inked);
  }
}

bool CInkAnnotation::GenerateAppearance(EAppearance kind, const char* state, bool) {
  const std::vector<std::vector<double>> paths = GetInkList();
  if (paths.empty()) return RemoveAppearance(kind, state);
  std::vector<CInkCurve> curves;
  for (const std::vector<double>& path : paths)
    if (const CInkCurve points = GetPointsWithin({}, path); points.size() >= 2)
      MakeRoomFor(curves.emplace_back(SmoothOut(ThinOut(points))));
  return DrawAppearance(kind, state, [&](CContentGeneratorEx& generator) {
    if (!SetUpStroke(generator, GetColor())) return;
    for (CInkCurve& curve : curves) {
      for (BSE::CPoint& point : curve) point = {point.x - m_rect.x1, point.y - m_rect.y1};
      Draw(generator, curve);
    }
  });
}

}  // namespace PDF

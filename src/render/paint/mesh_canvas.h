// Draws the triangles and patches of a mesh shading into a raster, without anti-aliasing, so that they meet without
// seams: each pixel belongs to the triangle in which its centre lies. Where a mesh is so thin that it passes between
// the centres, it gets the pixels that it touches.
#pragma once

#include <array>
#include <cstdint>
#include <vector>

#include "bse/geometry.h"
#include "render/paint/shading_generators.h"
#include "render/raster/transparent_surface.h"

namespace PDF {

class CMeshCanvas {
public:
  // What is interpolated, 0 to 255 each: the components of a colour, or in the first one an entry of the colour table.
  using CValues = std::array<float, REN::MostComponents>;

  // Points are in pixels of the raster and may be wild.
  struct SCorner {
    BSE::CPoint point;
    CValues values{};
  };
  struct SPatch {
    std::array<BSE::CPoint, 16> points;  // [4 * a + b]: b runs along the first side, a away from it
    std::array<CValues, 4> values{};     // at the points 0, 3, 15 and 12
  };

  // The bitmap must have alpha. Without a table the values are its colours. Both must outlive the canvas.
  CMeshCanvas(REN::CTransparentSurface& bitmap, const SColorTable* table);

  void DrawTriangle(const SCorner& a, const SCorner& b, const SCorner& c);
  // The triangles between two rows of equally many corners.
  void DrawStrip(const std::vector<SCorner>& one, const std::vector<SCorner>& other);
  void DrawPatch(const SPatch& patch);

  // To be called after the last triangle or patch, before the two below.
  void SettleThinParts();

  // Neighbouring patches may cut their common curve into different lines. Single pixels left between them take the
  // colour of a neighbour.
  void CloseCracks();

  // Gives a colour to all pixels that have none.
  void DrawBackground(const REN::SSolidBlock& color);

private:
  bool CanSee(const BSE::CPoint* points, int count) const;
  void DrawRow(int y, const SCorner& left, const SCorner& right);
  void SetPixel(REN::Byte* pixel, const CValues& values) const;
  void MarkThinTriangle(const SCorner& a, const SCorner& b, const SCorner& c);

  REN::CTransparentSurface& m_bitmap;
  const SColorTable* m_table;
  bool m_hasThinParts = false;
};

}  // namespace PDF

// Shadings whose colour is a function of the position: types 1 to 3.
#pragma once

#include <cmath>
#include <memory>
#include <optional>
#include <vector>

#include "bse/geometry.h"
#include "doc/color.h"
#include "render/raster/span_generator.h"
#include "render/raster/surface.h"

namespace PDF {

class CFunction;

enum EShadingType { FunctionBased = 1, Axial, Radial, FreeTriangles, LatticeTriangles, CoonsPatches, TensorPatches };

// The colours of an axial or radial shading at 256 steps of its domain, as pixels of the painted surface: made with
// REN::CColorTransform::ConvertColor.
struct SColorTable {
  static constexpr int Size = 256;
  unsigned char pixels[Size][REN::MostComponents] = {};
};

// What the three types share: pixels outside the shading show its background, or nothing.
class CSmoothShadingGenerator : public REN::ISpanGenerator {
protected:
  CSmoothShadingGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                          const BSE::CTransformMatrix& toShading, const DOC::CColor& background);

  // The centres of a span's pixels in shading space.
  struct SWalk {
    BSE::CPoint At(int i) const { return {start.x + i * step.x, start.y + i * step.y}; }
    BSE::CPoint start, step;
  };
  SWalk GetWalk(int x, int y) const;

  // The span of m_colors, of which those with an m_inside of 0 lie outside the shading.
  REN::SPixels AddBackground(int length);

  const int m_components;  // of the target
  CColorBuffer m_colors;
  CMaskBuffer m_inside;

private:
  BSE::CTransformMatrix m_toShading;
  std::optional<REN::SSolidBlock> m_background;
};

// Functions are slow, so one that is known to be smooth is asked on a grid of at least 64 steps across the domain.
// Between two pixels that are nearly alike the colour runs evenly; between others the function is asked again.
class CType1ShadingPatternGenerator : public CSmoothShadingGenerator {
public:
  // The domain is xmin xmax ymin ymax. Without a function nothing is painted.
  CType1ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* domain, std::unique_ptr<CFunction> function);
  ~CType1ShadingPatternGenerator() override;

  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;

private:
  struct SNode {
    int column = -1, row = -1;
    REN::Byte sample[DOC::CColor::MaxComponents] = {};
  };

  REN::Byte* GetSample(int pixel);
  void Evaluate(const BSE::CPoint& point, REN::Byte* sample);
  const REN::Byte* GetNode(int column, int row);
  bool FillFromNodes(int column, int y, REN::Byte* sample);
  void FillBetween(const SWalk& walk, int first, int last);

  BSE::CRect m_domain;
  std::unique_ptr<CFunction> m_function;
  REN::CColorTransform& m_transform;
  std::vector<double> m_values;
  std::vector<REN::Byte> m_samples;
  int m_stride = 1;            // pixels from one node of the grid to the next
  std::vector<SNode> m_nodes;  // those used last
};

// The axial and the radial generator find a parameter for each pixel and look its colour up.
class CTableShadingGenerator : public CSmoothShadingGenerator {
public:
  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;

protected:
  CTableShadingGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                         const BSE::CTransformMatrix& toShading, const DOC::CColor& background, const bool* extend,
                         const SColorTable& colors);

  // The parameters that have a colour: 0 to 1, and beyond where the shading is extended.
  struct SRange {
    double Admit(double t) const { return ((t >= low) & (t <= high)) ? t : NAN; }
    double low, high;
  };

  // For each pixel the entry of the table, and 255 where it has one, else 0.
  virtual void FindEntries(SWalk walk, SRange range, int length, REN::Byte* entries, REN::Byte* inside) const = 0;

private:
  void CutToBox(SWalk walk, int length, REN::SPixels& pixels);

  SRange m_range;
  BSE::CRect m_box;  // nothing outside is painted, unless it is empty
  SColorTable m_table;
};

class CType2ShadingPatternGenerator : public CTableShadingGenerator {
public:
  // The coordinates are x0 y0 x1 y1.
  CType2ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* coords, const bool* extend, const SColorTable& colors);

private:
  void FindEntries(SWalk walk, SRange range, int length, REN::Byte* entries, REN::Byte* inside) const override;

  double m_x, m_y, m_dx, m_dy;  // t = (u - x) dx + (v - y) dy
};

class CType3ShadingPatternGenerator : public CTableShadingGenerator {
public:
  // The coordinates are x0 y0 r0 x1 y1 r1.
  CType3ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* coords, const bool* extend, const SColorTable& colors);

private:
  void FindEntries(SWalk walk, SRange range, int length, REN::Byte* entries, REN::Byte* inside) const override;

  double m_x, m_y, m_r, m_dx, m_dy, m_dr;
};

}  // namespace PDF

// Shadings whose colour is a function of the position: types 1 to 3.
#pragma once

#include <memory>

#include "bse/geometry.h"
#include "render/raster/span_generator.h"
#include "render/raster/surface.h"

namespace PDF {

class CFunction;

// The colours of an axial or radial shading at 256 steps of its domain, as pixels of the painted surface: made with
// REN::CColorTransform::ConvertColor.
struct SColorTable {
  unsigned char pixels[256][4] = {};
};

// Pixels outside the shading: its background, or nothing.
struct SShadingBackground {
  SShadingBackground(const REN::ISurface& target, DOC::IColorSpace* colorSpace, const DOC::CColor& color);

  bool isSet;
  unsigned char pixel[4] = {};
};

class CType1ShadingPatternGenerator : public REN::ISpanGenerator {
public:
  // The domain is xmin xmax ymin ymax. Without a function nothing is painted.
  CType1ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* domain, std::unique_ptr<CFunction> function);
  ~CType1ShadingPatternGenerator() override;

  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;

private:
  BSE::CTransformMatrix m_toShading;
  double m_domain[4];
  std::unique_ptr<CFunction> m_function;
  SShadingBackground m_background;
  REN::CColorTransform* m_transform;
  int m_components;
  double m_low[32], m_scale[32];  // from values to bytes
  std::unique_ptr<unsigned char[]> m_samples;
  unsigned char m_colors[MaxLength * 4 + REN::kRowPadding];
  unsigned char m_alpha[MaxLength + REN::kRowPadding];
};

// What the axial and the radial generator share: both find a parameter for each pixel and look its colour up.
class CTableShadingGenerator : public REN::ISpanGenerator {
public:
  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;

protected:
  CTableShadingGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                         const BSE::CTransformMatrix& toShading, const DOC::CColor& background, const bool* extend,
                         const SColorTable& colors);

  static constexpr int kBackground = -1;

  // The table entry for parameter t of 0 to 1, or kBackground.
  int GetEntry(double t) const {
    if (t >= 0 && t <= 1) return static_cast<int>(t * 255 + 0.5);
    return t < 0 ? (m_extendStart ? 0 : kBackground) : t > 1 && m_extendEnd ? 255 : kBackground;
  }
  // Entries for points that start at (u, v) and move by (du, dv).
  virtual void FindEntries(double u, double v, double du, double dv, int length, int* entries) const = 0;

  bool m_extendStart, m_extendEnd;

private:
  template <int N>
  void Look(const int* entries, int length);

  BSE::CTransformMatrix m_toShading;
  BSE::CRect m_box;  // nothing outside is painted, unless it is empty
  SShadingBackground m_background;
  int m_components;
  SColorTable m_table;
  unsigned char m_colors[MaxLength * 4 + REN::kRowPadding];
  unsigned char m_alpha[MaxLength + REN::kRowPadding];
};

class CType2ShadingPatternGenerator : public CTableShadingGenerator {
public:
  // The coordinates are x0 y0 x1 y1.
  CType2ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* coords, const bool* extend, const SColorTable& colors);

private:
  void FindEntries(double u, double v, double du, double dv, int length, int* entries) const override;

  double m_x, m_y, m_dx, m_dy;  // t = (u - x) dx + (v - y) dy
};

class CType3ShadingPatternGenerator : public CTableShadingGenerator {
public:
  // The coordinates are x0 y0 r0 x1 y1 r1.
  CType3ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* coords, const bool* extend, const SColorTable& colors);

private:
  void FindEntries(double u, double v, double du, double dv, int length, int* entries) const override;

  double m_x, m_y, m_r, m_dx, m_dy, m_dr;
};

}  // namespace PDF

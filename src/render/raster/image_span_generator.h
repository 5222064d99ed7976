// Paints rasters: decoded images and masks, and the cells of tiling patterns.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "render/raster/span_generator.h"
#include "render/raster/surface.h"

namespace REN {

// Where a device pixel lies in a source raster: the matrix takes the pixel's corner (x, y) to the source position of
// its centre.
class CSpanInterpolator {
public:
  // For an image that fills the unit square under `image`.
  CSpanInterpolator(const ISurface& source, const BSE::CTransformMatrix& image);
  // For a raster drawn under `source` (some space to its pixels) and seen under `device` (the same space to the
  // device).
  CSpanInterpolator(const BSE::CTransformMatrix& source, const BSE::CTransformMatrix& device);

  const BSE::CTransformMatrix& GetMatrix() const { return m_matrix; }

private:
  BSE::CTransformMatrix m_matrix;
};

// The same for a cell that repeats.
struct SPatternMap {
  // `pattern` takes pattern space to pixels of the cell's raster, `device` takes it to the device.
  SPatternMap(const BSE::CTransformMatrix& pattern, const BSE::CTransformMatrix& device, const BSE::CRect& cell,
              double xStep, double yStep);

  BSE::CTransformMatrix toCell;    // device pixels to pattern space, seen from the cell's corner
  BSE::CTransformMatrix toPixels;  // from there to the raster
  double xStep, yStep;
  double width, height;  // of the cell
};

// Mode flags of image generators.
enum EImageMode : unsigned {
  ImageInterpolate = 1,  // enlarge with the bilinear filter
  ImageReduce = 2,       // a reduction filter may be used
  ImageReady = 4,        // QueryFlag answers true
  ImageNoClamp = 8,      // positions outside the raster are transparent; else its edge repeats
  ImageBox = 16          // box filter in place of the Gaussian one
};

class CImageSpanGenerator : public ISpanGenerator {
public:
  // Without a target it is a mask generator: it gives the raster's alpha, or its only component.
  CImageSpanGenerator(const ISurface* target, const ISurface* source, const CSpanInterpolator& map, unsigned mode);
  CImageSpanGenerator(const ISurface* target, const ISurface* source, const SPatternMap& map, unsigned mode);

  bool QueryFlag() const override { return m_ready; }
  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  enum class EFilter { Nearest, Bilinear, Window };

  // A source column or row for a device one: the pixel, and how far (of 256) the position lies towards the next one.
  struct SPosition {
    int32_t index;
    int32_t fraction;
  };
  // One byte of a source pixel after the other: its colours or its alpha.
  struct SPlane {
    const unsigned char* (*row)(const ISurface&, int y);
    int bytes;  // for each pixel
  };

  CImageSpanGenerator(const ISurface* target, const ISurface* source, const BSE::CTransformMatrix& scale,
                      unsigned mode);
  void ChooseFilter(const BSE::CTransformMatrix& map, unsigned mode);

  SPosition Locate(double position, int size, bool& outside) const;
  bool MapPoint(double x, double y, double& u, double& v) const;
  bool LocateSpan(int x, int y, int length);
  void ExtendColumns(int x, int length);

  void Sample(const SPlane& plane, int length, unsigned char* result) const;
  template <int N>
  void SampleRow(const SPlane& plane, int length, unsigned char* result) const;
  template <int N>
  void SamplePoints(const SPlane& plane, int length, unsigned char* result) const;
  void SampleWindow(const SPlane& plane, int length, unsigned char* result) const;

  BSE::CObjectPtr<ISurface> m_source;
  CColorTransform* m_transform = nullptr;  // null: no colours are asked for
  int m_targetComponents = 0;

  BSE::CTransformMatrix m_map;  // device to source, or to the cell for patterns
  bool m_isPattern = false;
  BSE::CTransformMatrix m_toPixels;
  double m_xStep = 0, m_yStep = 0, m_cellWidth = 0, m_cellHeight = 0;
  bool m_upright = false;  // a device row lies in one source row
  bool m_clamp = true;
  bool m_ready = false;
  EFilter m_filter = EFilter::Nearest;
  int m_radiusX = 0, m_radiusY = 0;
  int m_weightsX[15], m_weightsY[15];
  int m_divisor = 1;

  // Upright maps: the source column for each device column from m_firstColumn on, made once. -1 is outside.
  std::vector<SPosition> m_columns;
  int m_firstColumn = 0;
  const SPosition* m_spanColumns = nullptr;

  // The current span. m_rows is filled only for maps that are not upright.
  SPosition m_row{};
  std::vector<SPosition> m_points;
  std::vector<SPosition> m_rows;
  bool m_anyOutside = false;

  // The last span, for devices rows that show the same source row.
  int m_lastX = 0, m_lastLength = -1;
  SPosition m_lastRow{-1, 0};
  SPixels m_last;

  unsigned char m_samples[MaxLength * 4 + kRowPadding];
  std::vector<unsigned char> m_wideSamples;  // for sources of more than four components
  unsigned char m_colors[MaxLength * 4 + kRowPadding];
  unsigned char m_alpha[MaxLength + kRowPadding];
};

// A drawn group as paint, its first pixel at device pixel (x, y).
class CXObjectSpanGenerator : public ISpanGenerator {
public:
  CXObjectSpanGenerator(const ISurface& target, const ISurface* bitmap, int x, int y);

  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  BSE::CObjectPtr<ISurface> m_bitmap;
  CColorTransform* m_transform;
  int m_x, m_y;
  unsigned char m_colors[MaxLength * 4 + kRowPadding];
  unsigned char m_alpha[MaxLength + kRowPadding];
  unsigned char m_shape[MaxLength + kRowPadding];
};

}  // namespace REN

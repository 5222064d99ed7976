// Makes every kind of paint that the page renderer needs.
#pragma once

#include <memory>

#include "bse/geometry.h"
#include "bse/object.h"
#include "render/paint/image_span_generator.h"
#include "render/paint/shading_generators.h"
#include "render/raster/span_generator.h"

namespace EREI {

class CShadingStream;

// A paint: shared by reference, and good for all surfaces with the colour space of the one whose factory made it. It
// keeps the rasters that it paints alive.
class CColGen : public BSE::CObject {
public:
  explicit CColGen(REN::ISpanGenerator* generator) : m_generator(generator) {}

  // Whether it can paint by itself; false for a tiling pattern that must be drawn for each area.
  bool IsReady() const { return m_generator->QueryFlag(); }
  REN::ISpanGenerator& GetGenerator() const { return *m_generator; }

private:
  BSE::CObjectPtr<REN::ISpanGenerator> m_generator;
};

using CColGenPtr = BSE::CObjectPtr<CColGen>;
using SColorTable = PDF::SColorTable;

class CColGenFactory : public BSE::CObject {
public:
  explicit CColGenFactory(const REN::ISurface* target) : m_target(const_cast<REN::ISurface*>(target)) {}

  CColGenPtr CreateSolid(const DOC::CColor& color, DOC::IColorSpace* colorSpace);

  // Rasters as paint. `mode` holds REN::EImageMode flags.
  CColGenPtr CreateImage(const REN::ISurface* image, const REN::CSpanInterpolator& map, unsigned mode);
  CColGenPtr CreatePatternImage(const REN::ISurface* cell, const REN::SPatternMap& map, unsigned mode);

  // Rasters as masks: the samples of a one-component raster, or the alpha of a drawn one.
  CColGenPtr CreateUncoloredImage(const REN::ISurface* image, const REN::CSpanInterpolator& map, unsigned mode);
  CColGenPtr CreateUncoloredPatternImage(const REN::ISurface* cell, const REN::SPatternMap& map, unsigned mode);

  // A colour seen through a mask. Both do the same: alpha and shape are multiplied by the mask.
  CColGenPtr CreateMasked(CColGen* color, CColGen* mask);
  CColGenPtr CreateShaped(CColGen* color, CColGen* shape) { return CreateMasked(color, shape); }

  // Soft-mask values from a drawn group. `transfer` is used only during the call and may be null. The backdrop has the
  // group's components, 1 being light also for four of them.
  CColGenPtr CreateLuminosity(const REN::ISurface* group, const REN::CSpanInterpolator& map,
                              const PDF::CFunction* transfer, const double* backdrop);
  CColGenPtr CreateAlpha(const REN::ISurface* group, const REN::CSpanInterpolator& map, const PDF::CFunction* transfer);

  // A drawn group, its first pixel at device pixel (x, y).
  CColGenPtr CreateXObject(const REN::ISurface* bitmap, int x, int y);

  // A mask of one byte for each pixel at a device position (CTransparentSurface::FillMask paints glyphs faster).
  CColGenPtr CreateGlyph(const REN::ISurface* bitmap, double x, double y);

  // Shadings. `toShading` maps device pixels to shading space. A background without components is none.
  CColGenPtr CreateType1Shading(DOC::IColorSpace* colorSpace, const BSE::CTransformMatrix& toShading,
                                const DOC::CColor& background, const double* domain,
                                std::unique_ptr<PDF::CFunction> function);
  CColGenPtr CreateType2Shading(DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* coords, const bool* extend, const SColorTable& colors);
  CColGenPtr CreateType3Shading(DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* coords, const bool* extend, const SColorTable& colors);
  // Types 4 to 7. The mesh is drawn once, as far as it lies in `area` (shading space) and on the surface. `toDevice`
  // maps shading space to device pixels. Null when there is nothing to see.
  CColGenPtr CreateMeshShading(int type, DOC::IColorSpace* colorSpace, const BSE::CRect& area,
                               const BSE::CTransformMatrix& toDevice, const DOC::CColor& background,
                               CShadingStream& stream, int verticesPerRow = 0);

private:
  BSE::CObjectPtr<REN::ISurface> m_target;
};

}  // namespace EREI

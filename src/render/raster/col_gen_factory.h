// Makes every kind of paint that the page renderer needs.
#pragma once

#include "bse/geometry.h"
#include "bse/object.h"
#include "render/raster/image_span_generator.h"

namespace DOC {
class CColor;
class IColorSpace;
}
namespace PDF {
class CFunction;
}

namespace EREI {

class CShadingStream;

// A paint: shared by reference, and good for the surface whose factory made it and for all of the same colour space. It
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

// The colours of an axial or radial shading at 256 steps of its domain, as pixels of the target surface: made with
// REN::CColorTransform::ConvertColor.
struct SColorTable {
  unsigned char pixels[256][4] = {};
};

class CColGenFactory : public BSE::CObject {
public:
  // The factory of a drawing surface; the surface outlives it.
  explicit CColGenFactory(const REN::ISurface& target) : m_target(target) {}

  CColGenPtr CreateSolid(const DOC::CColor& color, DOC::IColorSpace* colorSpace);

  // Rasters as paint. `mode` holds REN::EImageMode flags.
  CColGenPtr CreateImage(const REN::ISurface* image, const REN::CSpanInterpolator& map, unsigned mode);
  CColGenPtr CreatePatternImage(const REN::ISurface* cell, const REN::SPatternMap& map, unsigned mode);

  // The same as masks: the samples of a one-component raster, or the alpha of a drawn one.
  CColGenPtr CreateUncoloredImage(const REN::ISurface* image, const REN::CSpanInterpolator& map, unsigned mode);
  CColGenPtr CreateUncoloredPatternImage(const REN::ISurface* cell, const REN::SPatternMap& map, unsigned mode);

  // A colour seen through a mask. Both names do the same: alpha and shape are multiplied by the mask.
  CColGenPtr CreateMasked(CColGen* color, CColGen* mask);
  CColGenPtr CreateShaped(CColGen* color, CColGen* shape) { return CreateMasked(color, shape); }

  // Soft-mask values from a drawn group. `transfer` is used only during the call and may be null.
  CColGenPtr CreateLuminosity(const REN::ISurface* group, const REN::CSpanInterpolator& map, PDF::CFunction* transfer, const double* backdrop);
  CColGenPtr CreateAlpha(const REN::ISurface* group, const REN::CSpanInterpolator& map, PDF::CFunction* transfer);

  // A drawn group, its first pixel at device pixel (x, y).
  CColGenPtr CreateXObject(const REN::ISurface* bitmap, int x, int y);

  // A mask of one byte for each pixel at a device position (CTransparentSurface::FillMask paints glyphs faster).
  CColGenPtr CreateGlyph(const REN::ISurface* bitmap, double x, double y);

  // Shadings. Matrices map device pixels to shading space for types 1 to 3, and shading space to the device for the meshes.
  // A background without components is none. The function passes to the generator.
  CColGenPtr CreateType1Shading(DOC::IColorSpace* colorSpace, const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                const double* domain, PDF::CFunction* function);
  CColGenPtr CreateType2Shading(DOC::IColorSpace* colorSpace, const BSE::CRect& box, const BSE::CTransformMatrix& toShading,
                                const DOC::CColor& background, const double* coords, const bool* extend, const SColorTable& colors);
  CColGenPtr CreateType3Shading(DOC::IColorSpace* colorSpace, const BSE::CRect& box, const BSE::CTransformMatrix& toShading,
                                const DOC::CColor& background, const double* coords, const bool* extend, const SColorTable& colors);
  // Types 4 to 7: the mesh is drawn once, within `area` (shading space), which should hold no more than can be seen.
  CColGenPtr CreateMeshShading(int type, DOC::IColorSpace* colorSpace, const BSE::CRect& area, const BSE::CTransformMatrix& toDevice,
                               const DOC::CColor& background, CShadingStream& stream, int verticesPerRow = 0);

private:
  const REN::ISurface& m_target;
};

}  // namespace EREI

/*
 * Builds the span generators behind the renderer's paints and wraps each in a shared CColGen.
 * Paints that yield colour receive the factory's target surface, which is why they fit only
 * surfaces with its colour space; the mask makers do without it. CreateMasked joins one paint of
 * each sort into a new one, and can be applied again to its own result.
 */
#include "render/paint/col_gen_factory.h"

#include "pdf/function/function.h"
#include "render/paint/mask_generators.h"
#include "render/paint/mesh_shading.h"

namespace EREI {

namespace {

// The CColGen takes the new generator into its own object pointer at once, so no caller has to
// release it.
template <class T, class... Args>
CColGenPtr Make(Args&&... args) {
  return CColGenPtr(new CColGen(new T(std::forward<Args>(args)...)));
}

}  // namespace

CColGenPtr CColGenFactory::CreateSolid(const DOC::CColor& color, DOC::IColorSpace* colorSpace) {
  return Make<REN::CSolidColorSpanGenerator>(*m_target, colorSpace, color);
}

CColGenPtr CColGenFactory::CreateImage(const REN::ISurface* image, const REN::CSpanInterpolator& map, unsigned mode) {
  return Make<REN::CImageSpanGenerator>(m_target.Get(), image, map, mode);
}

CColGenPtr CColGenFactory::CreatePatternImage(const REN::ISurface* cell, const REN::SPatternMap& map, unsigned mode) {
  return Make<REN::CImageSpanGenerator>(m_target.Get(), cell, map, mode);
}

// The null in place of the target is the only difference from CreateImage: there is no surface to
// match colours to, since the result serves as a mask.
CColGenPtr CColGenFactory::CreateUncoloredImage(const REN::ISurface* image, const REN::CSpanInterpolator& map,
                                                unsigned mode) {
  return Make<REN::CImageSpanGenerator>(nullptr, image, map, mode);
}

CColGenPtr CColGenFactory::CreateUncoloredPatternImage(const REN::ISurface* cell, const REN::SPatternMap& map,
                                                       unsigned mode) {
  return Make<REN::CImageSpanGenerator>(nullptr, cell, map, mode);
}

// A null on either side gives null and not the unmasked colour, so a caller can pass on the result
// of a failed creation and test once at the end. The new paint is built on the two generators, not
// on the CColGens around them.
CColGenPtr CColGenFactory::CreateMasked(CColGen* color, CColGen* mask) {
  if (!color || !mask) return nullptr;
  return Make<REN::CMaskedColorSpanGenerator>(&color->GetGenerator(), &mask->GetGenerator());
}

CColGenPtr CColGenFactory::CreateLuminosity(const REN::ISurface* group, const REN::CSpanInterpolator& map,
                                            const PDF::CFunction* transfer, const double* backdrop) {
  return Make<PDF::CLuminositySpanGenerator>(group, map, transfer, backdrop);
}

CColGenPtr CColGenFactory::CreateAlpha(const REN::ISurface* group, const REN::CSpanInterpolator& map,
                                       const PDF::CFunction* transfer) {
  return Make<PDF::CAlphaSpanGenerator>(group, map, transfer);
}

CColGenPtr CColGenFactory::CreateXObject(const REN::ISurface* bitmap, int x, int y) {
  return Make<PDF::CXObjectSpanGenerator>(*m_target, bitmap, x, y);
}

CColGenPtr CColGenFactory::CreateGlyph(const REN::ISurface* bitmap, double x, double y) {
  // Rounds the position to the nearest pixel, halves upwards: x = 3.4 gives a box from 3.9 to 4.4,
  // whose first pixel is 3, while x = 3.5 gives 4 to 4.5 and pixel 4. Only the low corner is used;
  // the high one just keeps the box from being empty.
  const BSE::CIntRect place = BSE::CIntRect::Around(BSE::CRect(x + 0.5, y + 0.5, x + 1, y + 1));
  return Make<PDF::CGlyphSpanGenerator>(bitmap, place.x1, place.y1);
}

// The function itself moves into the generator, whereas types 2 and 3 are given a ready table of
// colours.
CColGenPtr CColGenFactory::CreateType1Shading(DOC::IColorSpace* colorSpace, const BSE::CTransformMatrix& toShading,
                                              const DOC::CColor& background, const double* domain,
                                              std::unique_ptr<PDF::CFunction> function) {
  return Make<PDF::CType1ShadingPatternGenerator>(*m_target, colorSpace, toShading, background, domain,
                                                  std::move(function));
}

CColGenPtr CColGenFactory::CreateType2Shading(DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                              const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                              const double* coords, const bool* extend, const SColorTable& colors) {
  return Make<PDF::CType2ShadingPatternGenerator>(*m_target, colorSpace, box, toShading, background, coords, extend,
                                                  colors);
}

CColGenPtr CColGenFactory::CreateType3Shading(DOC::IColorSpace* colorSpace, const BSE::CRect& box,
                                              const BSE::CTransformMatrix& toShading, const DOC::CColor& background,
                                              const double* coords, const bool* extend, const SColorTable& colors) {
  return Make<PDF::CType3ShadingPatternGenerator>(*m_target, colorSpace, box, toShading, background, coords, extend,
                                                  colors);
}

CColGenPtr CColGenFactory::CreateMeshShading(int type, DOC::IColorSpace* colorSpace, const BSE::CRect& area,
                                             const BSE::CTransformMatrix& toDevice, const DOC::CColor& background,
                                             CShadingStream& stream, int verticesPerRow) {
  // Make does not fit here, as the class depends on the type number and there may be no generator
  // at all. A CColGen must not be made around null, because IsReady and GetGenerator use its
  // generator unchecked.
  auto generator =
      PDF::CreateMeshShadingGenerator(type, *m_target, colorSpace, area, toDevice, background, stream, verticesPerRow);
  return generator ? CColGenPtr(new CColGen(generator)) : nullptr;
}

}  // namespace EREI

// For tests and benchmarks: device colour spaces, and surfaces to draw on without a document.
#pragma once

#include <vector>

#include "doc/color_space.h"
#include "render/paint/drawing_surface.h"
#include "render/raster/color_transform.h"

namespace REN {

// Gives a raster test its colour spaces, canvases and images without a document. The canvases and
// images get the address of the device's transform cache, so the device has to outlive them.
// MakeCanvas wraps a new transparent surface, MakeImage computes plain bytes from a function, and
// the free functions read one pixel back or build a round path.
class CTestDevice {
public:
  // The device space with 1, 3 or 4 components.
  DOC::CColorSpace* GetSpace(int components) const {
    // Counts other than 1 and 3 get the CMYK space without a check.
    return components == 1 ? m_gray : components == 3 ? m_rgb : m_cmyk;
  }
  DOC::CCMS& GetCMS() const { return *m_cms; }
  CColorTransformCache& GetTransforms() { return m_transforms; }

  BSE::CObjectPtr<EREI::CTransparentSurface> MakeCanvas(int width, int height, SGroupKind kind = {.opaque = true},
                                                        int components = 3) {
    return new EREI::CTransparentSurface(
        new CTransparentSurface(&m_transforms, kind, GetSpace(components), width, height));
  }

  // The sample (x, y, component) tells the image.
  template <class Sample>
  BSE::CObjectPtr<CSurface> MakeImage(int width, int height, int components, Sample sample) {
    auto image = BSE::MakeObject<CSurface>(&m_transforms, GetSpace(components), width, height);
    // i counts bytes, not pixels: with 3 components, byte 7 is component 1 of pixel 2.
    for (int y = 0; y < height; ++y)
      for (int i = 0; i < width * components; ++i)
        image->GetRow(y)[i] = static_cast<Byte>(sample(i / components, y, i % components));
    return image;
  }

  // The colour is one of the device space with as many components.
  EREI::CColGenPtr MakeSolid(EREI::CTransparentSurface& canvas, const DOC::CColor& color) const {
    return canvas.GetFactory().CreateSolid(color, GetSpace(color.GetCount()));
  }

private:
  // Must stay above the spaces: members are initialised in the order of declaration, and each
  // space takes this pointer.
  std::unique_ptr<DOC::CCMS> m_cms = DOC::CCMS::Create("none", nullptr, nullptr);
  BSE::CObjectPtr<DOC::CColorSpace> m_gray = new DOC::CDeviceGrayColorSpace(m_cms.get());
  BSE::CObjectPtr<DOC::CColorSpace> m_rgb = new DOC::CDeviceRGBColorSpace(m_cms.get());
  BSE::CObjectPtr<DOC::CColorSpace> m_cmyk = new DOC::CDeviceCMYKColorSpace(m_cms.get());
  CColorTransformCache m_transforms;
};

inline std::vector<int> GetPixel(const ISurface& surface, int x, int y) {
  const Byte* pixel = surface.GetRow(y) + x * surface.GetComponentCount();
  return {pixel, pixel + surface.GetComponentCount()};
}

inline CPathStream MakeCircle(double x, double y, double radius) {
  // Each quarter is one cubic curve whose control points lie k from its ends along the tangents,
  // about 24.85 for a radius of 45.
  const double r = radius, k = 0.5523 * radius;
  CPathStream path;
  path.MoveTo(x + r, y);
  path.Bezier3To(x + r, y + k, x + k, y + r, x, y + r);
  path.Bezier3To(x - k, y + r, x - r, y + k, x - r, y);
  path.Bezier3To(x - r, y - k, x - k, y - r, x, y - r);
  path.Bezier3To(x + k, y - r, x + r, y - k, x + r, y);
  path.ClosePath();
  return path;
}

}  // namespace REN

// Colour generators: they supply the pixels of a span in the colours of the surface that is painted.
#pragma once

#include <vector>

#include "bse/object.h"
#include "render/raster/span.h"

namespace DOC {
class CColor;
class IColorSpace;
}

namespace REN {

class CColorTransform;
class ISurface;

class ISpanGenerator : public BSE::CObject {
public:
  // Whether it can paint by itself. A tiling pattern whose cell was not drawn answers false.
  virtual bool QueryFlag() const { return true; }

  // The pixels [x, x + length) of row y, valid until the next call; at most MaxLength at a time. Mask generators (stencils,
  // glyphs, soft masks) give only alpha. False when there is nothing to paint.
  static constexpr int MaxLength = 1024;
  virtual bool Generate(int x, int y, int length, SPixels& pixels) = 0;
};

class CSolidColorSpanGenerator : public ISpanGenerator {
public:
  CSolidColorSpanGenerator(const ISurface& target, DOC::IColorSpace* colorSpace, const DOC::CColor& color);

  void SetColor(const DOC::CColor& color);
  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  CColorTransform* m_transform;
  unsigned char m_pixel[32] = {};
};

// A colour where a mask lets it through: the alpha of both is multiplied.
class CMaskedColorSpanGenerator : public ISpanGenerator {
public:
  CMaskedColorSpanGenerator(ISpanGenerator* color, ISpanGenerator* mask) : m_color(color), m_mask(mask) {}

  bool QueryFlag() const override { return m_mask->QueryFlag(); }
  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  BSE::CObjectPtr<ISpanGenerator> m_color;
  BSE::CObjectPtr<ISpanGenerator> m_mask;
  unsigned char m_alpha[MaxLength];
  unsigned char m_shape[MaxLength];
};

}  // namespace REN

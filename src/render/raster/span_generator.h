// Colour generators: they supply the pixels of a span in the colours of the surface that is painted.
#pragma once

#include "bse/object.h"
#include "render/raster/composite.h"
#include "render/raster/span.h"

namespace DOC {
class CColor;
class IColorSpace;
}  // namespace DOC

namespace REN {

class CColorTransform;
class ISurface;

class ISpanGenerator : public BSE::CObject {
public:
  static constexpr int MaxLength = 1024;

  // Whether it can paint by itself. A tiling pattern whose cell was not drawn answers false.
  virtual bool QueryFlag() const { return true; }

  // The pixels [x, x + length) of row y, at most MaxLength, valid until the next call. Mask generators (stencils,
  // glyphs, soft masks) give only alpha. False when there is nothing to paint.
  virtual bool Generate(int x, int y, int length, SPixels& pixels) = 0;

  // For a paint that is one opaque colour everywhere: a block of it; else null.
  virtual const SSolidBlock* GetSolid() const { return nullptr; }
};

class CSolidColorSpanGenerator : public ISpanGenerator {
public:
  CSolidColorSpanGenerator(const ISurface& target, DOC::IColorSpace* colorSpace, const DOC::CColor& color);

  void SetColor(const DOC::CColor& color);
  bool Generate(int x, int y, int length, SPixels& pixels) override;
  const SSolidBlock* GetSolid() const override { return &m_block; }

private:
  CColorTransform* m_transform;
  int m_components;
  SSolidBlock m_block;
};

// A colour where a mask lets it through: alpha and shape of the colour are multiplied by the mask.
class CMaskedColorSpanGenerator : public ISpanGenerator {
public:
  CMaskedColorSpanGenerator(ISpanGenerator* color, ISpanGenerator* mask) : m_color(color), m_mask(mask) {}

  bool QueryFlag() const override { return m_mask->QueryFlag(); }
  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  BSE::CObjectPtr<ISpanGenerator> m_color;
  BSE::CObjectPtr<ISpanGenerator> m_mask;
  unsigned char m_alpha[MaxLength + kRowPadding];
  unsigned char m_shape[MaxLength + kRowPadding];
};

// A one-component raster as a mask, its first pixel at device pixel (x, y).
class CGlyphSpanGenerator : public ISpanGenerator {
public:
  CGlyphSpanGenerator(ISurface* bitmap, int x, int y);
  ~CGlyphSpanGenerator() override;

  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  BSE::CObjectPtr<ISurface> m_bitmap;
  int m_x, m_y;
  unsigned char m_alpha[MaxLength + kRowPadding];
};

}  // namespace REN

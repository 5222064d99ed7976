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
  static constexpr int MaxLength = 4096;

  // Whether it can paint by itself. A tiling pattern whose cell was not drawn answers false.
  virtual bool QueryFlag() const { return true; }

  // The pixels [x, x + length) of row y, at most MaxLength, valid until the next call. Mask generators (stencils,
  // glyphs, soft masks) give only alpha. False when there is nothing to paint.
  virtual bool Generate(int x, int y, int length, SPixels& pixels) = 0;

  // For a paint that is one opaque colour everywhere: a block of it; else null.
  virtual const SSolidBlock* GetSolid() const { return nullptr; }

protected:
  // Room for the longest span. Buffers are left uninitialised, so short spans touch little of them.
  using CColorBuffer = Byte[MaxLength * MostComponents + RowPadding];
  using CMaskBuffer = Byte[MaxLength + RowPadding];
};

class CSolidColorSpanGenerator : public ISpanGenerator {
public:
  CSolidColorSpanGenerator(const ISurface& target, DOC::IColorSpace* colorSpace, const DOC::CColor& color);

  bool Generate(int x, int y, int length, SPixels& pixels) override;
  const SSolidBlock* GetSolid() const override { return &m_block; }

private:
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
  CMaskBuffer m_alpha;
  CMaskBuffer m_shape;
};

// Another generator's pixels, transparent where each component lies between those of two colours.
class CColorKeySpanGenerator : public ISpanGenerator {
public:
  // The bounds are 8-bit samples of the colour space.
  CColorKeySpanGenerator(const ISurface& target, DOC::IColorSpace* colorSpace, ISpanGenerator* color, const Byte* least,
                         const Byte* highest);

  bool Generate(int x, int y, int length, SPixels& pixels) override;

private:
  BSE::CObjectPtr<ISpanGenerator> m_color;
  int m_components;
  Byte m_lower[MostComponents + RowPadding] = {}, m_upper[MostComponents + RowPadding] = {};
  CMaskBuffer m_alpha;
  CMaskBuffer m_shape;
};

// A raster that is painted pixel for pixel, its first one at device pixel (x, y).
class CBitmapSpanGenerator : public ISpanGenerator {
public:
  CBitmapSpanGenerator(const ISurface* bitmap, int x, int y);
  ~CBitmapSpanGenerator() override;

protected:
  // The part of a span that lies on the bitmap: pixels [first, last) of the span, which begins at `column` of `row`.
  struct SOverlap {
    int first, last, column, row;
  };
  bool FindOverlap(int x, int y, int length, SOverlap& overlap) const;

  // The values of a row of the bitmap (null: 255) for the whole span, with 0 outside the overlap.
  static const Byte* Extend(const Byte* row, const SOverlap& overlap, int length, Byte* buffer);

  BSE::CObjectPtr<ISurface> m_bitmap;
  CMaskBuffer m_alpha;

private:
  int m_x, m_y;
};

}  // namespace REN

namespace PDF {

// A raster of one component as a mask.
class CGlyphSpanGenerator : public REN::CBitmapSpanGenerator {
public:
  using CBitmapSpanGenerator::CBitmapSpanGenerator;
  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;
};

// A drawn group as paint.
class CXObjectSpanGenerator : public REN::CBitmapSpanGenerator {
public:
  CXObjectSpanGenerator(const REN::ISurface& target, const REN::ISurface* bitmap, int x, int y);
  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;

private:
  REN::CColorTransform* m_transform;
  CColorBuffer m_colors;
  CMaskBuffer m_shape;
};

}  // namespace PDF

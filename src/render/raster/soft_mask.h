// The soft mask of a graphics state: one byte of opacity for each device pixel of the surface that is painted.
#pragma once

#include <cassert>

#include "bse/geometry.h"
#include "bse/object.h"
#include "render/raster/pixel_memory.h"

namespace REN {

class IVertexSource;
class ISpanGenerator;

class CSoftMask : public BSE::CObject {
public:
  // The surface's size. Every pixel has the value `outside`; memory is used only for the area that Draw paints.
  CSoftMask(int width, int height, Byte outside) : m_width(width), m_height(height), m_outside(outside) {}

  // Takes the values within the path from a mask generator (luminosity or alpha of a group, a stencil), in place of
  // what was drawn before. Throws when there is no memory.
  void Draw(IVertexSource& path, bool evenOdd, ISpanGenerator& generator);

  // Multiplies the weights of the pixels [x, x + length) of row y by the mask.
  void Apply(int x, int y, int length, Byte* weights) const;

  int GetWidth() const { return m_width; }
  int GetHeight() const { return m_height; }

private:
  Byte* GetValues(int x, int y) const {
    assert(x >= m_area.x1 && x <= m_area.x2 && y >= m_area.y1 && y < m_area.y2);
    return m_values + size_t(y - m_area.y1) * m_area.GetWidth() + (x - m_area.x1);
  }

  int m_width;
  int m_height;
  Byte m_outside;
  BSE::CIntRect m_area{};  // rows and columns that m_values covers
  CPixelMemory m_memory;
  Byte* m_values = nullptr;
};

}  // namespace REN

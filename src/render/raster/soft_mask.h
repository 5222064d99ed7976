// The soft mask of a graphics state: one byte of opacity for each device pixel of the surface that is painted.
#pragma once

#include <vector>

#include "bse/geometry.h"
#include "bse/object.h"

namespace REN {

class IVertexSource;
class ISpanGenerator;

class CSoftMask : public BSE::CObject {
public:
  // The surface's size. Every pixel has the value `outside`; memory is used only for the area that Draw paints.
  CSoftMask(int width, int height, unsigned char outside) : m_width(width), m_height(height), m_outside(outside) {}

  // Replaces the values within the path by those of a mask generator (luminosity or alpha of a group, a stencil).
  void Draw(IVertexSource& path, bool evenOdd, ISpanGenerator& generator);

  // The values of pixels [x, x + length) of row y: a pointer into the mask, or null when all have the value `constant`.
  // `length` is shortened to where the answer holds.
  const unsigned char* GetValues(int x, int y, int& length, unsigned char& constant) const;

  int GetWidth() const { return m_width; }
  int GetHeight() const { return m_height; }

private:
  int m_width;
  int m_height;
  unsigned char m_outside;
  BSE::CIntRect m_area{};  // rows and columns that m_values covers
  std::vector<unsigned char> m_values;
};

}  // namespace REN

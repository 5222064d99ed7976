// Reads the vertices of a mesh shading (types 4 to 7): flags, points and colours packed as bits.
#pragma once

#include <memory>

#include "bse/geometry.h"
#include "bse/object.h"
#include "bse/stream/stream.h"

namespace DOC {
class CColor;
class IColorSpace;
}
namespace PDF {
class CFunction;
class CObject;
}

namespace EREI {

class CShadingStream {
public:
  // `data` is the decoded stream of the shading, `shading` its dictionary. Type 5 has no flags.
  CShadingStream(BSE::IStream* data, PDF::CObject* shading, DOC::IColorSpace* colorSpace, bool hasFlags);
  ~CShadingStream();

  // False when the entries make no sense: the area is then painted gray.
  bool IsValid() const { return m_valid; }

  // Each returns false at the end of the data. A colour has the components of the colour space, through the shading's function
  // if it has one.
  bool ReadFlag(unsigned& flag);
  bool ReadPoint(double& x, double& y);
  bool ReadColor(DOC::CColor& color);
  // In meshes each vertex of types 4 and 5 starts on a whole byte.
  void AlignToByte() { m_bitCount = 0; }

  int GetComponentCount() const { return m_components; }

private:
  bool ReadBits(int count, uint32_t& value);

  BSE::CObjectPtr<BSE::IStream> m_data;
  unsigned char m_buffer[8192];
  int m_filled = 0;
  int m_position = 0;
  uint64_t m_bits = 0;
  int m_bitCount = 0;

  bool m_valid = false;
  int m_bitsPerFlag = 8;
  int m_bitsPerCoordinate = 0;
  int m_bitsPerComponent = 0;
  int m_components = 0;
  double m_decode[4 + 64] = {};
  std::unique_ptr<PDF::CFunction> m_function;
};

}  // namespace EREI

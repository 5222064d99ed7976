// Reads the vertices of a mesh shading (types 4 to 7): flags, points and colours packed as bits.
#pragma once

#include <cstdint>
#include <memory>
#include <vector>

#include "bse/object.h"
#include "bse/stream/stream.h"
#include "pdf/object/object.h"

namespace DOC {
class CColor;
class IColorSpace;
}  // namespace DOC

namespace PDF {
class CFunction;
}

namespace EREI {

class CShadingStream {
public:
  // `data` is the decoded stream of the shading, `shading` the object itself. Type 5 has no flags.
  CShadingStream(BSE::IStream* data, const PDF::CObjectPtr& shading, DOC::IColorSpace* colorSpace, bool hasFlags);
  ~CShadingStream();

  // False when the entries make no sense: the area is then painted gray, and nothing may be read.
  bool IsValid() const { return m_valid; }

  // Each returns false at the end of the data.
  bool ReadFlag(unsigned& flag);
  bool ReadPoint(double& x, double& y);
  // With a function (HasFunction) the colour is its one input, to be interpolated before Evaluate makes a colour of it;
  // otherwise it has the components of the colour space.
  bool ReadColor(DOC::CColor& color);
  // Flags begin on whole bytes, and so does each vertex of a lattice.
  void AlignToByte() { m_bitCount -= m_bitCount % 8; }

  bool HasFunction() const { return m_function != nullptr; }
  void GetFunctionRange(double& low, double& high) const { low = m_colorRanges[0].low, high = m_colorRanges[0].high; }
  void Evaluate(double t, DOC::CColor& color) const;

private:
  // What the least and the greatest raw value stand for.
  struct SRange {
    double low = 0, high = 0;
  };

  bool ReadBits(int count, uint32_t& value);
  bool ReadValue(int bits, const SRange& range, double& value);

  BSE::CObjectPtr<BSE::IStream> m_data;
  unsigned char m_buffer[8192];
  size_t m_filled = 0;
  size_t m_position = 0;
  uint64_t m_bits = 0;  // the last m_bitCount bits are still to be read
  int m_bitCount = 0;

  bool m_valid = false;
  int m_bitsPerFlag = 8;
  int m_bitsPerCoordinate = 0;
  int m_bitsPerComponent = 0;
  int m_components = 0;
  SRange m_xRange, m_yRange;
  std::vector<SRange> m_colorRanges;
  std::unique_ptr<PDF::CFunction> m_function;
};

}  // namespace EREI

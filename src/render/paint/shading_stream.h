// Reads the vertices of a mesh shading (types 4 to 7): flags, points and colours packed as bits.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

#include "bse/filters/bit_reader.h"
#include "bse/object.h"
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
  // What the least and the greatest raw value stand for.
  struct SRange {
    double low = 0, high = 0;
  };

  // `data` is the decoded stream of the shading, `shading` the object itself. Type 5 has no flags.
  CShadingStream(BSE::IStream* data, const PDF::CObjectPtr& shading, DOC::IColorSpace* colorSpace, bool hasFlags);
  ~CShadingStream();

  // False when the entries make no sense: the area is then painted gray, and nothing may be read.
  bool IsValid() const { return m_bits.has_value(); }

  // Each returns false at the end of the data.
  bool ReadFlag(unsigned& flag);
  bool ReadPoint(double& x, double& y);
  // With a function (HasFunction) the colour is its one input, to be interpolated before Evaluate makes a colour of it;
  // otherwise it has the components of the colour space.
  bool ReadColor(DOC::CColor& color);
  // Flags begin on whole bytes, and so does each vertex of a lattice.
  void AlignToByte() { m_bits->Align(); }

  bool HasFunction() const { return m_function != nullptr; }
  SRange GetFunctionRange() const { return m_colorRanges[0]; }
  void Evaluate(double t, DOC::CColor& color) const;

private:
  bool ReadValue(int bits, const SRange& range, double& value);

  BSE::CObjectPtr<BSE::CBufferedInputStream> m_data;
  std::optional<BSE::CStreamBitReader> m_bits;  // none when the entries make no sense

  int m_bitsPerFlag = 8;
  int m_bitsPerCoordinate = 0;
  int m_bitsPerComponent = 0;
  int m_components = 0;
  SRange m_xRange, m_yRange;
  std::vector<SRange> m_colorRanges;
  std::unique_ptr<PDF::CFunction> m_function;
};

}  // namespace EREI

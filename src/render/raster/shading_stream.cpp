#include "render/raster/shading_stream.h"

#include <algorithm>

#include "doc/color_space.h"
#include "pdf/function/function.h"

namespace EREI {

CShadingStream::CShadingStream(BSE::IStream* data, const PDF::CObjectPtr& shading, DOC::IColorSpace* colorSpace,
                               bool hasFlags)
    : m_data(data), m_components(colorSpace ? colorSpace->GetNumberOfComponents() : 0) {
  if (hasFlags) m_bitsPerFlag = static_cast<int>(shading["BitsPerFlag"]->GetIntegerValue());
  m_bitsPerCoordinate = static_cast<int>(shading["BitsPerCoordinate"]->GetIntegerValue());
  m_bitsPerComponent = static_cast<int>(shading["BitsPerComponent"]->GetIntegerValue());
  m_function = PDF::CFunction::Create(shading["Function"]);
  if (m_function && m_function->GetInputCount() != 1) m_function.reset();
  PDF::CObjectPtr decode = shading["Decode"];
  int values = 4 + 2 * (m_function ? 1 : m_components);
  for (int i = 0; i < std::min(decode->GetSize(), 68); ++i) m_decode[i] = decode[i]->GetRealValue();
  auto isWidth = [](int bits) { return bits >= 1 && bits <= 32; };
  m_valid = BSE::IsValidStream(data) && isWidth(m_bitsPerFlag) && isWidth(m_bitsPerCoordinate) &&
            isWidth(m_bitsPerComponent) && m_components >= 1 && m_components <= 32 && decode->GetSize() >= values;
}

CShadingStream::~CShadingStream() = default;

bool CShadingStream::ReadBits(int count, uint32_t& value) {
  while (m_bitCount < count) {
    if (m_position == m_filled) {
      m_position = 0;
      m_filled = static_cast<int64_t>(m_data->Read(m_buffer, sizeof m_buffer));
      if (m_filled <= 0) {
        m_filled = 0;
        return false;
      }
    }
    m_bits = m_bits << 8 | m_buffer[m_position++];
    m_bitCount += 8;
  }
  m_bitCount -= count;
  value = static_cast<uint32_t>(m_bits >> m_bitCount & ((uint64_t(1) << count) - 1));
  return true;
}

bool CShadingStream::ReadFlag(unsigned& flag) {
  AlignToByte();
  uint32_t value;
  if (!ReadBits(m_bitsPerFlag, value)) return false;
  flag = value;
  return true;
}

bool CShadingStream::ReadPoint(double& x, double& y) {
  uint32_t rawX, rawY;
  if (!ReadBits(m_bitsPerCoordinate, rawX) || !ReadBits(m_bitsPerCoordinate, rawY)) return false;
  double most = double((uint64_t(1) << m_bitsPerCoordinate) - 1);
  x = m_decode[0] + rawX * (m_decode[1] - m_decode[0]) / most;
  y = m_decode[2] + rawY * (m_decode[3] - m_decode[2]) / most;
  return true;
}

bool CShadingStream::ReadColor(DOC::CColor& color) {
  double most = double((uint64_t(1) << m_bitsPerComponent) - 1);
  color.SetCount(m_function ? 1 : m_components);
  for (int i = 0; i < color.GetCount(); ++i) {
    uint32_t raw;
    if (!ReadBits(m_bitsPerComponent, raw)) return false;
    const double* range = m_decode + 4 + 2 * i;
    color.Set(i, range[0] + raw * (range[1] - range[0]) / most);
  }
  return true;
}

void CShadingStream::Evaluate(double t, DOC::CColor& color) const {
  color = DOC::CColor();
  if (m_function) m_function->Evaluate(&t, color.GetComponents());
  color.SetCount(m_components);
}

}  // namespace EREI

/*
 * Unpacks mesh vertices from a bit stream, with widths and ranges taken from the shading's
 * dictionary. Flags, coordinates and colours all pass through ReadBits and share one position, so
 * they must be read in the order in which they are stored.
 */
#include "render/raster/shading_stream.h"

#include "doc/color_space.h"
#include "pdf/function/function.h"

namespace EREI {

CShadingStream::CShadingStream(BSE::IStream* data, const PDF::CObjectPtr& shading, DOC::IColorSpace* colorSpace,
                               bool hasFlags)
    : m_data(data), m_components(colorSpace ? colorSpace->GetNumberOfComponents() : 0) {
  // A width outside 1 to 32 becomes 0, which makes the stream invalid below. ReadBits delivers at
  // most 32 bits.
  auto getWidth = [&](const char* key) {
    const int64_t bits = shading[key]->GetIntegerValue();
    return bits >= 1 && bits <= 32 ? static_cast<int>(bits) : 0;
  };
  // Without flags the default of 8 stays, so the check of the widths still passes.
  if (hasFlags) m_bitsPerFlag = getWidth("BitsPerFlag");
  m_bitsPerCoordinate = getWidth("BitsPerCoordinate");
  m_bitsPerComponent = getWidth("BitsPerComponent");
  m_function = PDF::CFunction::Create(shading["Function"]);
  if (m_function && m_function->GetInputCount() != 1) m_function.reset();

  const PDF::CObjectPtr decode = shading["Decode"];
  const int colorValues = m_function ? 1 : m_components;
  // Decode needs a pair for x, for y and for each colour value: 6 numbers with a function, 10 for
  // three components without one.
  m_valid = BSE::IsValidStream(data) && m_bitsPerFlag && m_bitsPerCoordinate && m_bitsPerComponent &&
            m_components >= 1 && m_components <= DOC::CColor::MaxComponents &&
            decode->GetSize() >= 2 * (2 + colorValues);
  auto getRange = [&](int i) { return SRange{decode[2 * i]->GetRealValue(), decode[2 * i + 1]->GetRealValue()}; };
  m_xRange = getRange(0);
  m_yRange = getRange(1);
  // Left empty when invalid, so GetFunctionRange may only be called on a valid stream.
  for (int i = 0; m_valid && i < colorValues; ++i) m_colorRanges.push_back(getRange(2 + i));
}

CShadingStream::~CShadingStream() = default;

bool CShadingStream::ReadBits(int count, uint32_t& value) {
  while (m_bitCount < count) {
    if (m_position == m_filled) {
      m_position = 0;
      m_filled = m_data->ReadBlock(m_buffer, sizeof m_buffer);
      if (m_filled == 0) return false;
    }
    m_bits = m_bits << 8 | m_buffer[m_position++];
    m_bitCount += 8;
  }
  m_bitCount -= count;
  // Takes the oldest unread bits: of 10110101, a count of 3 yields 101 and leaves 5 bits. The
  // 64-bit one keeps the mask right for a count of 32.
  value = static_cast<uint32_t>(m_bits >> m_bitCount & ((uint64_t(1) << count) - 1));
  return true;
}

bool CShadingStream::ReadValue(int bits, const SRange& range, double& value) {
  uint32_t raw;
  if (!ReadBits(bits, raw)) return false;
  // The greatest raw value gives exactly the high end: 8 bits over -100 to 100 turn 255 into 100
  // and 51 into -60.
  value = range.low + raw * (range.high - range.low) / double((uint64_t(1) << bits) - 1);
  return true;
}

bool CShadingStream::ReadFlag(unsigned& flag) {
  AlignToByte();
  return ReadBits(m_bitsPerFlag, flag);
}

bool CShadingStream::ReadPoint(double& x, double& y) {
  return ReadValue(m_bitsPerCoordinate, m_xRange, x) && ReadValue(m_bitsPerCoordinate, m_yRange, y);
}

bool CShadingStream::ReadColor(DOC::CColor& color) {
  color.SetCount(static_cast<int>(m_colorRanges.size()));
  for (int i = 0; i < color.GetCount(); ++i)
    if (!ReadValue(m_bitsPerComponent, m_colorRanges[i], color.GetComponents()[i])) return false;
  return true;
}

void CShadingStream::Evaluate(double t, DOC::CColor& color) const {
  color = DOC::CColor();
  if (m_function) m_function->Evaluate(&t, color.GetComponents());
  color.SetCount(m_components);
}

}  // namespace EREI

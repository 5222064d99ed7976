/*
 * Unpacks mesh vertices from a bit stream and scales the raw numbers to the ranges of the
 * shading's Decode array. The constructor checks the entries and creates the bit reader last, so a
 * reader that exists means that all checks passed. The read methods use it unchecked, so IsValid
 * must be asked first.
 */
#include "render/paint/shading_stream.h"

#include "doc/color_space.h"
#include "pdf/function/function.h"

namespace EREI {

CShadingStream::CShadingStream(BSE::IStream* data, const PDF::CObjectPtr& shading, DOC::IColorSpace* colorSpace,
                               bool hasFlags)
    : m_components(colorSpace ? colorSpace->GetNumberOfComponents() : 0) {
  auto getWidth = [&](const char* key) {
    const int64_t bits = shading[key]->GetIntegerValue();
    // A width of 0 stands for a missing or unusable entry and fails the check below.
    return bits >= 1 && bits <= 32 ? static_cast<int>(bits) : 0;
  };
  // Without flags the width keeps its default of 8, so hasWidths does not fail for it.
  if (hasFlags) m_bitsPerFlag = getWidth("BitsPerFlag");
  m_bitsPerCoordinate = getWidth("BitsPerCoordinate");
  m_bitsPerComponent = getWidth("BitsPerComponent");
  m_function = PDF::CFunction::Create(shading["Function"]);
  if (m_function && m_function->GetInputCount() != 1) m_function.reset();

  const PDF::CObjectPtr decode = shading["Decode"];
  const int colorValues = m_function ? 1 : m_components;
  const bool hasWidths = m_bitsPerFlag && m_bitsPerCoordinate && m_bitsPerComponent;
  const bool hasColors = m_components >= 1 && m_components <= DOC::CColor::MaxComponents;
  // Two limits each for x, y and the colour values: three components need 10 numbers, a function
  // 6.
  if (!BSE::IsValidStream(data) || !hasWidths || !hasColors || decode->GetSize() < 2 * (2 + colorValues)) return;

  auto getRange = [&](int i) { return SRange{decode[2 * i]->GetRealValue(), decode[2 * i + 1]->GetRealValue()}; };
  m_xRange = getRange(0);
  m_yRange = getRange(1);
  for (int i = 0; i < colorValues; ++i) m_colorRanges.push_back(getRange(2 + i));
  m_data = new BSE::CBufferedInputStream(data);
  m_bits.emplace(*m_data, BSE::CStreamBitReader::SHeld());
}

CShadingStream::~CShadingStream() = default;

bool CShadingStream::ReadValue(int bits, const SRange& range, double& value) {
  if (!m_bits->Has(bits)) return false;
  // The greatest raw value gives exactly high: with 8 bits and a range of 0 to 10, 51 gives 2. The
  // shift is done in 64 bits because a width may be 32.
  value = range.low + m_bits->Read(bits) * (range.high - range.low) / double((uint64_t(1) << bits) - 1);
  return true;
}

bool CShadingStream::ReadFlag(unsigned& flag) {
  AlignToByte();
  if (!m_bits->Has(m_bitsPerFlag)) return false;
  flag = m_bits->Read(m_bitsPerFlag);
  return true;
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

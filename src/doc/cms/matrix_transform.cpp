/*
 * Converts pixels by table: what the three source bytes add to the target's linear light is looked
 * up and summed, and the sum, as a level from 0 to Levels, indexes the table of target bytes. Lab
 * takes one step more, since its bytes add up to roots of X, Y and Z that must be cubed and
 * multiplied by columns first. The constructor fills the tables, and Transform then just reads
 * them.
 */
#include "doc/cms/matrix_transform.h"

#include <emmintrin.h>

#include <algorithm>
#include <cstdlib>

namespace DOC {

CMatrixTransform::CMatrixTransform(const SMatrixProfile* source, const SMatrixProfile& target,
                                   ESampleFormat sourceFormat, ESampleFormat targetFormat)
    : m_source(sourceFormat), m_target(targetFormat) {
  const std::optional<CMatrix3> fromXYZ = Invert(target.toXYZ);
  // Without an inverse the tables stay unfilled, so IsValid must be asked before Transform.
  if (!fromXYZ) return;
  m_isValid = true;
  SetTarget(target);
  if (source) {
    SetSource(*source, *fromXYZ);
    // Runs Transform on sample colours, so both tables must be filled first, and m_keepsColors
    // must still be false or the test would compare a plain copy with its source.
    m_keepsColors = KeepsColors();
  } else {
    SetLabSource(*fromXYZ);
  }
}

void CMatrixTransform::SetSource(const SMatrixProfile& source, const CMatrix3& fromXYZ) {
  const CMatrix3 m = Multiply(fromXYZ, source.toXYZ);
  for (int i = 0; i < 3; ++i) {
    const CVector column = {float(m[i]), float(m[3 + i]), float(m[6 + i]), 0};
    for (int byte = 0; byte < 256; ++byte) m_inputs[i][byte] = column * (source.curves[i][2 * byte] * Levels);
  }
}

void CMatrixTransform::SetLabSource(const CMatrix3& fromXYZ) {
  for (int i = 0; i < 3; ++i)
    m_columns[i] = CVector{float(fromXYZ[i]), float(fromXYZ[3 + i]), float(fromXYZ[6 + i]), 0} * float(D50[i] * Levels);
  for (int byte = 0; byte < 256; ++byte) {
    // L is byte * 100 / 255, so 255 gives the root 1 for X, Y and Z; a and b are 0 at byte 128 and
    // then shift nothing.
    const float root = (byte * 100 / 255.0f + 16) / 116;
    m_inputs[0][byte] = CVector{root, root, root, 0};
    m_inputs[1][byte] = CVector{(byte - 128) / 500.0f, 0, 0, 0};
    m_inputs[2][byte] = CVector{0, 0, (128 - byte) / 200.0f, 0};
  }
}

// A byte stands for all light up to the middle between it and the next one.
void CMatrixTransform::SetTarget(const SMatrixProfile& target) {
  for (int i = 0; i < 3; ++i) {
    int level = 0;
    for (int byte = 0; byte < 255; ++byte) {
      // The end is exclusive: a middle at 0.5 is level 8192, which still goes to this byte, and
      // the next one starts at 8193. Where the curve is flat, the end equals level and the byte
      // gets no entry.
      const int end = std::clamp(static_cast<int>(target.curves[i][2 * byte + 1] * Levels) + 1, level, Levels);
      std::fill(m_outputs[i] + level, m_outputs[i] + end, byte);
      level = end;
    }
    std::fill(m_outputs[i] + level, std::end(m_outputs[i]), 255);
  }
}

// Tries the greys, the primaries and their mixtures at every brightness.
bool CMatrixTransform::KeepsColors() const {
  const bool swapped = (m_source == FormatBGRA) != (m_target == FormatBGRA);
  for (int mixture = 1; mixture < 8; ++mixture)
    for (int byte = 0; byte < 256; byte += 3) {
      unsigned char source[4] = {}, target[4];
      for (int i = 0; i < 3; ++i) source[i] = static_cast<unsigned char>(mixture >> i & 1 ? byte : 0);
      Transform(source, target, 1);
      for (int i = 0; i < 3; ++i)
        if (std::abs(source[i] - target[swapped ? 2 - i : i]) > 1) return false;
    }
  return true;
}

template <ESampleFormat Source>
inline CMatrixTransform::CVector CMatrixTransform::GetLight(const unsigned char* pixel) const {
  constexpr int first = Source == FormatBGRA ? 2 : 0;
  const CVector sum = m_inputs[0][pixel[first]] + m_inputs[1][pixel[1]] + m_inputs[2][pixel[2 - first]];
  if constexpr (Source != FormatLab) return sum;
  // Each component picks its own branch: the cube from the knee up, the straight line of Lab below
  // it.
  const CVector xyz = sum >= float(LabKnee) ? sum * sum * sum : (sum - float(LabOffset)) * float(1 / LabSlope);
  return m_columns[0] * xyz[0] + m_columns[1] * xyz[1] + m_columns[2] * xyz[2];
}

template <ESampleFormat Source>
void CMatrixTransform::Convert(const unsigned char* source, unsigned char* target, int count) const {
  const bool bgra = m_target == FormatBGRA;
  const int red = bgra ? 2 : 0;
  for (; count > 0; --count, source += GetPixelSize(Source), target += 3 + bgra) {
    // In this order of the operands a NaN becomes 0.
    const __m128 light = _mm_min_ps(_mm_max_ps(GetLight<Source>(source), _mm_setzero_ps()), _mm_set1_ps(Levels));
    // After the clamp a level is at most 16384 and fits in 16 bits, so words 0, 2 and 4 hold the
    // three levels whole.
    const __m128i levels = _mm_cvtps_epi32(light);
    target[red] = m_outputs[0][_mm_extract_epi16(levels, 0)];
    target[1] = m_outputs[1][_mm_extract_epi16(levels, 2)];
    target[2 - red] = m_outputs[2][_mm_extract_epi16(levels, 4)];
    if (bgra) target[3] = 255;
  }
}

bool CMatrixTransform::Transform(const unsigned char* source, unsigned char* target, int count) const {
  if (!source || !target) return false;
  if (m_keepsColors)
    CopyPixels(source, m_source, target, m_target, count);
  else if (m_source == FormatLab)
    Convert<FormatLab>(source, target, count);
  else if (m_source == FormatBGRA)
    Convert<FormatBGRA>(source, target, count);
  else
    Convert<FormatRGB>(source, target, count);
  return true;
}

}  // namespace DOC

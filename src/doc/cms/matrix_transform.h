// Converts rows of RGB or Lab pixels to RGB where the profiles are nothing but three curves and a matrix, as nearly all
// RGB profiles are. Making one takes a few hundred evaluations of the curves.
#pragma once

#include <array>

#include "doc/cms/cms.h"
#include "doc/cms/colorimetry.h"

namespace DOC {

// An RGB profile of that kind.
struct SMatrixProfile {
  static constexpr int Steps = 2 * 255;    // of a curve: each byte, and each middle between two
  std::array<float, Steps + 1> curves[3];  // rising from 0 to 1
  CMatrix3 toXYZ;                          // from linear RGB to XYZ under D50
};

class CMatrixTransform : public CColorTransform {
public:
  // A null source is Lab. The target's format is RGB or BGRA.
  CMatrixTransform(const SMatrixProfile* source, const SMatrixProfile& target, ESampleFormat sourceFormat,
                   ESampleFormat targetFormat);

  // False when the target's matrix has no inverse.
  bool IsValid() const override { return m_isValid; }
  bool Transform(const unsigned char* source, unsigned char* target, int count) const override;

private:
  using CVector = float __attribute__((vector_size(16)));
  static constexpr int Levels = 1 << 14;  // of linear light; the steepest part of sRGB has five for each byte

  void SetSource(const SMatrixProfile& source, const CMatrix3& fromXYZ);
  void SetLabSource(const CMatrix3& fromXYZ);
  void SetTarget(const SMatrixProfile& target);
  bool KeepsColors() const;
  template <ESampleFormat Source>
  CVector GetLight(const unsigned char* pixel) const;
  template <ESampleFormat Source>
  void Convert(const unsigned char* source, unsigned char* target, int count) const;

  ESampleFormat m_source, m_target;
  bool m_isValid = false;
  bool m_keepsColors = false;  // the source is the target under another name, as the many profiles for sRGB are
  CVector m_inputs[3][256];    // what each byte adds: to the target's light, or for Lab to the roots of X, Y and Z
  CVector m_columns[3];        // for Lab: the target's light for X, Y and Z
  unsigned char m_outputs[3][Levels + 1];
};

}  // namespace DOC

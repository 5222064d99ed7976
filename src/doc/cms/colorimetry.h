// The formulas between sRGB, CIE XYZ, Lab and printed inks that both colour engines are built on.
#pragma once

#include <array>
#include <optional>

#include "doc/cms/cms.h"

namespace DOC {

using CTriple = std::array<double, 3>;
using CInks = std::array<double, 4>;     // C M Y K, each 0..1
using CMatrix3 = std::array<double, 9>;  // row by row; multiplies column vectors

inline constexpr CTriple D50 = {0.9642, 1.0, 0.8249};
inline constexpr CTriple D65 = {0.9505, 1.0, 1.089};
// From linear sRGB to XYZ under D65, and back.
inline constexpr CMatrix3 LinearSRGBToXYZ = {0.4124, 0.3576, 0.1805, 0.2126, 0.7152, 0.0722, 0.0193, 0.1192, 0.9505};
inline constexpr CMatrix3 XYZToLinearSRGB = {3.241, -1.5374, -0.4986, -0.9692, 1.876, 0.0416, 0.0556, -0.204, 1.057};

// The colours of offset inks on coated paper.
extern const SNeugebauerTable OffsetInks;

CTriple Multiply(const CMatrix3& matrix, const CTriple& vector);
CMatrix3 Multiply(const CMatrix3& left, const CMatrix3& right);
std::optional<CMatrix3> Invert(const CMatrix3& matrix);
// The Bradford transform of XYZ from one white point to another.
CMatrix3 GetAdaptation(const CTriple& from, const CTriple& to);

// Between encoded sRGB (0..1) and XYZ under D65; the way back clamps.
double DecodeSRGB(double value);
double EncodeSRGB(double value);
CTriple SRGBToXYZ(const CTriple& rgb);
CTriple XYZToSRGB(const CTriple& xyz);

// Lab is built on the cube roots of X, Y and Z; roots below the knee lie on a straight line instead.
inline constexpr double LabKnee = 6.0 / 29, LabOffset = 4.0 / 29, LabSlope = 841.0 / 108;
CTriple XYZToLab(const CTriple& xyz, const CTriple& white);
CTriple LabToXYZ(const CTriple& lab, const CTriple& white);

// The sRGB colour of an ink mixture after a table; clamped.
CTriple MixInks(const SNeugebauerTable& table, const CInks& inks);
// The inks for an sRGB colour, with what all three have in common taken out into the black.
CInks SeparateBlack(const CTriple& rgb);

}  // namespace DOC

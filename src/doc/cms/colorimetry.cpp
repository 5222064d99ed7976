/*
 * Converts colours between encoded sRGB, XYZ, Lab and ink amounts in plain double arithmetic. XYZ
 * is the hub: sRGB is decoded to linear light and multiplied into it, Lab is derived from it
 * relative to a white point, and GetAdaptation gives the matrix that moves it from one white to
 * another. Inks connect to sRGB instead, through MixInks in one direction and SeparateBlack in the
 * other. The functions keep no state; they share only constant tables.
 */
#include "doc/cms/colorimetry.h"

#include <algorithm>
#include <cmath>

#include "doc/color.h"

namespace DOC {

// Rows are ordered by the number of inks, not by bit pattern. RowInks below translates between the
// two, so the order can't change in one place alone.
const SNeugebauerTable OffsetInks = {{
    {1.0f, 1.0f, 1.0f},                 // paper
    {0.0f, 0.682353f, 0.937255f},       // C
    {0.925490f, 0.0f, 0.549020f},       // M
    {1.0f, 0.949020f, 0.0f},            // Y
    {0.137255f, 0.121569f, 0.125490f},  // K
    {0.180392f, 0.188235f, 0.572549f},  // C M
    {0.0f, 0.650980f, 0.313725f},       // C Y
    {0.0f, 0.054902f, 0.137255f},       // C K
    {0.929412f, 0.109804f, 0.141176f},  // M Y
    {0.137255f, 0.0f, 0.0f},            // M K
    {0.105882f, 0.098039f, 0.0f},       // Y K
    {0.211765f, 0.211765f, 0.223529f},  // C M Y
    {0.0f, 0.0f, 0.003922f},            // C M K
    {0.0f, 0.070588f, 0.0f},            // C Y K
    {0.133333f, 0.0f, 0.0f},            // M Y K
    {0.0f, 0.0f, 0.0f},                 // C M Y K
}};

namespace {

// Which inks are full in each row of a Neugebauer table: C 1, M 2, Y 4, K 8.
constexpr int RowInks[16] = {0, 1, 2, 4, 8, 3, 5, 9, 6, 10, 12, 7, 11, 13, 14, 15};

constexpr CMatrix3 Identity = {1, 0, 0, 0, 1, 0, 0, 0, 1};
constexpr CMatrix3 Bradford = {0.8951, 0.2664, -0.1614, -0.7502, 1.7135, 0.0367, 0.0389, -0.0685, 1.0296};

// The line meets the cube root at the knee: for (6/29)^3 both give 6/29, so there is no jump in
// dark colours.
double GetLabRoot(double value) {
  return value >= LabKnee * LabKnee * LabKnee ? std::cbrt(value) : LabSlope * value + LabOffset;
}

double GetLabCube(double root) { return root >= LabKnee ? root * root * root : (root - LabOffset) / LabSlope; }

}  // namespace

CTriple Multiply(const CMatrix3& matrix, const CTriple& vector) {
  CTriple product;
  for (int i = 0; i < 3; ++i)
    product[i] = matrix[3 * i] * vector[0] + matrix[3 * i + 1] * vector[1] + matrix[3 * i + 2] * vector[2];
  return product;
}

CMatrix3 Multiply(const CMatrix3& left, const CMatrix3& right) {
  CMatrix3 product;
  for (int i = 0; i < 3; ++i)
    for (int j = 0; j < 3; ++j)
      product[3 * i + j] = left[3 * i] * right[j] + left[3 * i + 1] * right[3 + j] + left[3 * i + 2] * right[6 + j];
  return product;
}

std::optional<CMatrix3> Invert(const CMatrix3& m) {
  CMatrix3 inverse;
  for (int row = 0; row < 3; ++row)
    for (int column = 0; column < 3; ++column) {
      // Wrapping the indices round gives the cofactors their signs without a separate step. They
      // are stored with row and column exchanged, as the inverse needs them.
      const int r1 = (row + 1) % 3, r2 = (row + 2) % 3, c1 = (column + 1) % 3, c2 = (column + 2) % 3;
      inverse[3 * column + row] = m[3 * r1 + c1] * m[3 * r2 + c2] - m[3 * r1 + c2] * m[3 * r2 + c1];
    }
  const double determinant = m[0] * inverse[0] + m[1] * inverse[3] + m[2] * inverse[6];
  // Written as a negation so that a NaN determinant is refused too.
  if (!(std::fabs(determinant) >= 1e-8)) return std::nullopt;
  for (double& value : inverse) value /= determinant;
  return inverse;
}

// Scales the three cone responses separately, so that the source white lands exactly on the target
// white. Equal whites return the identity and avoid rounding.
CMatrix3 GetAdaptation(const CTriple& from, const CTriple& to) {
  if (from == to) return Identity;
  const CTriple coneFrom = Multiply(Bradford, from), coneTo = Multiply(Bradford, to);
  CMatrix3 scale = {};
  for (int i = 0; i < 3; ++i) {
    // A white without any response in one cone can't be scaled, so colours are left as they are.
    if (coneFrom[i] == 0.0) return Identity;
    scale[4 * i] = coneTo[i] / coneFrom[i];
  }
  // Read from the right: to cone responses, scale, and back. Bradford is a constant with an
  // inverse, so the optional holds a value.
  return Multiply(*Invert(Bradford), Multiply(scale, Bradford));
}

double DecodeSRGB(double value) { return value < 0.03928 ? value / 12.92 : std::pow((value + 0.055) / 1.055, 2.4); }

double EncodeSRGB(double value) { return value <= 0.00304 ? 12.92 * value : 1.055 * std::pow(value, 1 / 2.4) - 0.055; }

CTriple SRGBToXYZ(const CTriple& rgb) {
  return Multiply(LinearSRGBToXYZ, CTriple{DecodeSRGB(rgb[0]), DecodeSRGB(rgb[1]), DecodeSRGB(rgb[2])});
}

CTriple XYZToSRGB(const CTriple& xyz) {
  CTriple rgb = Multiply(XYZToLinearSRGB, xyz);
  // Clamping comes first, because a colour outside sRGB has negative light here.
  for (double& value : rgb) value = EncodeSRGB(ToUnit(value));
  return rgb;
}

// The white itself has three roots of 1 and becomes L = 116 - 16 = 100 with a = b = 0. The
// components of the white must not be zero.
CTriple XYZToLab(const CTriple& xyz, const CTriple& white) {
  const double x = GetLabRoot(xyz[0] / white[0]), y = GetLabRoot(xyz[1] / white[1]), z = GetLabRoot(xyz[2] / white[2]);
  return {std::clamp(116 * y - 16, 0.0, 100.0), std::clamp(500 * (x - y), -128.0, 127.0),
          std::clamp(200 * (y - z), -128.0, 127.0)};
}

CTriple LabToXYZ(const CTriple& lab, const CTriple& white) {
  const double y = (lab[0] + 16) / 116;
  return {white[0] * GetLabCube(y + lab[1] / 500), white[1] * GetLabCube(y), white[2] * GetLabCube(y - lab[2] / 200)};
}

CTriple MixInks(const SNeugebauerTable& table, const CInks& inks) {
  double weights[16] = {1.0};  // by the inks that are full
  for (int ink = 0; ink < 4; ++ink)
    for (int others = 0; others < 1 << ink; ++others) {
      // The share with this ink is taken before the share without it is reduced; the other order
      // would use the reduced weight. The weights keep adding up to 1: half cyan and half magenta
      // give 0.25 each to paper, C, M and C M.
      weights[others | 1 << ink] = weights[others] * inks[ink];
      weights[others] *= 1.0 - inks[ink];
    }
  CTriple rgb = {};
  for (int row = 0; row < 16; ++row)
    for (int i = 0; i < 3; ++i) rgb[i] += weights[RowInks[row]] * table.rows[row][i];
  return {ToUnit(rgb[0]), ToUnit(rgb[1]), ToUnit(rgb[2])};
}

CInks SeparateBlack(const CTriple& rgb) {
  // For 0.8, 0.4, 0.2 black is 0.2, and the rest is measured against the remaining 0.8: C 0, M 0.4
  // / 0.8 = 0.5, Y 0.6 / 0.8 = 0.75.
  const double black = std::min({1.0 - rgb[0], 1.0 - rgb[1], 1.0 - rgb[2]});
  CInks inks = {0.0, 0.0, 0.0, black};
  // Pure black skips the loop, which would divide by zero, and keeps the other inks at 0.
  for (int i = 0; i < 3 && black < 1.0; ++i) inks[i] = (1.0 - rgb[i] - black) / (1.0 - black);
  return inks;
}

}  // namespace DOC

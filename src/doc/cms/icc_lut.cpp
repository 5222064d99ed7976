/*
 * Builds lut16 tags as strings: header, identity matrix, straight input curves, grid nodes,
 * straight output curves. The constructor of CLut writes all that stands before the nodes, Put16
 * then takes the nodes in order, and Finish closes the table. In the computed tables the last
 * input varies fastest.
 */
#include "doc/cms/icc_lut.h"

#include <cstdint>
#include <iterator>

#include "bse/big_endian.h"
#include "doc/cms/colorimetry.h"

namespace DOC {
namespace {

// What tools/make_cmyk_profile prints: 3 grid points for each ink, 7 for each Lab component.
constexpr uint16_t BuiltInToLab[] = {
#include "doc/cms/cmyk_to_lab_table.inc"
};
constexpr uint16_t BuiltInToInks[] = {
#include "doc/cms/lab_to_cmyk_table.inc"
};
// Three points for each of 4 inks make 81 nodes of 3 values; seven for each of 3 Lab components
// make 343 nodes of 4.
static_assert(std::size(BuiltInToLab) == 81 * 3 && std::size(BuiltInToInks) == 343 * 4);

constexpr CTriple EqualEnergy = {1, 1, 1};

class CLut {
public:
  // A table whose input and output curves are straight lines.
  CLut(int inputs, int outputs, int grid) : m_outputs(outputs) {
    m_bytes = "mft2";
    Put32(0);
    for (int count : {inputs, outputs, grid, 0}) m_bytes += static_cast<char>(count);
    // Entries 0, 4 and 8 are the diagonal of the 3 by 3 matrix, and 65536 is 1.0 in 16.16 fixed
    // point.
    for (int i = 0; i < 9; ++i) Put32(i % 4 == 0 ? 65536 : 0);
    Put16(2);
    Put16(2);
    PutLines(inputs);
  }

  void Put16(unsigned value) { BSE::AppendNumber(m_bytes, value, 2); }

  std::string Finish() {
    PutLines(m_outputs);
    Put32(0);
    // Gives the buffer away, so a table can be finished only once.
    return std::move(m_bytes);
  }

private:
  void Put32(uint32_t value) { BSE::AppendNumber(m_bytes, value, 4); }
  void PutLines(int count) {
    for (int i = 0; i < count; ++i) {
      Put16(0);
      Put16(65535);
    }
  }

  int m_outputs;
  std::string m_bytes;
};

std::string Wrap(int inputs, int outputs, int grid, const uint16_t* values, size_t count) {
  CLut lut(inputs, outputs, grid);
  for (size_t i = 0; i < count; ++i) lut.Put16(values[i]);
  return lut.Finish();
}

}  // namespace

std::string CreateInksToLab(const SNeugebauerTable& inks, int grid) {
  CLut lut(4, 3, grid);
  const int points = grid * grid * grid * grid;
  for (int point = 0; point < points; ++point) {
    CInks cmyk;
    // With grid 3, point 5 gives ink 3 the digit 2, which is 1.0, and ink 2 the digit 1, which is
    // 0.5. A grid below 2 would divide by zero.
    for (int ink = 3, rest = point; ink >= 0; --ink, rest /= grid) cmyk[ink] = double(rest % grid) / (grid - 1);
    const CTriple lab = XYZToLab(SRGBToXYZ(MixInks(inks, cmyk)), EqualEnergy);
    lut.Put16(static_cast<int>(lab[0]) * 65535 / 100);
    lut.Put16((static_cast<int>(lab[1]) + 128) * 257);
    lut.Put16((static_cast<int>(lab[2]) + 128) * 257);
  }
  return lut.Finish();
}

std::string CreateLabToInks(int grid) {
  CLut lut(3, 4, grid);
  for (int i = 0; i < grid; ++i)
    for (int j = 0; j < grid; ++j)
      for (int k = 0; k < grid; ++k) {
        // With 7 points, index 3 is 50 for L and -0.5 for a and b.
        const CTriple lab = {100.0 * i / (grid - 1), 255.0 * j / (grid - 1) - 128, 255.0 * k / (grid - 1) - 128};
        for (double ink : SeparateBlack(XYZToSRGB(LabToXYZ(lab, EqualEnergy))))
          lut.Put16(static_cast<unsigned>(ink * 65535));
      }
  return lut.Finish();
}

std::string GetBuiltInCMYKToLab() { return Wrap(4, 3, 3, BuiltInToLab, std::size(BuiltInToLab)); }
std::string GetBuiltInLabToCMYK() { return Wrap(3, 4, 7, BuiltInToInks, std::size(BuiltInToInks)); }

}  // namespace DOC

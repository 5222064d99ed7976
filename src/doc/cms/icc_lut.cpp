#include "doc/cms/icc_lut.h"

#include <algorithm>
#include <cstdint>
#include <iterator>

#include "doc/cms/default_cms.h"

namespace DOC {
namespace {

// What tools/make_cmyk_profile prints: 3 grid points for each ink, 7 for each Lab component.
constexpr uint16_t kBuiltInToLab[] = {
#include "doc/cms/cmyk_to_lab_table.inc"
};
constexpr uint16_t kBuiltInToInks[] = {
#include "doc/cms/lab_to_cmyk_table.inc"
};
static_assert(std::size(kBuiltInToLab) == 81 * 3 && std::size(kBuiltInToInks) == 343 * 4);

class CLut {
public:
  // A table whose input and output curves are straight lines.
  CLut(int inputs, int outputs, int grid) : m_outputs(outputs) {
    m_bytes = "mft2";
    Put32(0);
    for (int count : {inputs, outputs, grid, 0}) m_bytes += static_cast<char>(count);
    for (int i = 0; i < 9; ++i) Put32(i % 4 == 0 ? 65536 : 0);
    Put16(2);
    Put16(2);
    PutLines(inputs);
  }

  void Put16(unsigned value) {
    m_bytes += static_cast<char>(value >> 8);
    m_bytes += static_cast<char>(value);
  }

  std::string Finish() {
    PutLines(m_outputs);
    Put32(0);
    return std::move(m_bytes);
  }

private:
  void Put32(uint32_t value) {
    Put16(value >> 16);
    Put16(value & 0xFFFF);
  }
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

std::string CreateInksToLab(const CNeugebauerTable& inks, int grid) {
  CLut lut(4, 3, grid);
  const int points = grid * grid * grid * grid;
  for (int point = 0; point < points; ++point) {
    double cmyk[4], rgb[3], xyz[3];
    for (int ink = 3, rest = point; ink >= 0; --ink, rest /= grid) cmyk[ink] = double(rest % grid) / (grid - 1);
    MixInks(inks, cmyk, rgb);
    for (double& value : rgb) value = DecodeSRGB(value);
    LinearRGBToXYZ(rgb, xyz);
    for (double& value : xyz) value = LabForward(value);
    int l = std::clamp(static_cast<int>(116 * xyz[1] - 16), 0, 100);
    int a = std::clamp(static_cast<int>(500 * (xyz[0] - xyz[1])), -128, 127);
    int b = std::clamp(static_cast<int>(200 * (xyz[1] - xyz[2])), -128, 127);
    lut.Put16(l * 65535 / 100);
    lut.Put16((a + 128) * 257);
    lut.Put16((b + 128) * 257);
  }
  return lut.Finish();
}

std::string CreateLabToInks(int grid) {
  CLut lut(3, 4, grid);
  for (int i = 0; i < grid; ++i)
    for (int j = 0; j < grid; ++j)
      for (int k = 0; k < grid; ++k) {
        double l = 100.0 * i / (grid - 1), a = 255.0 * j / (grid - 1) - 128, b = 255.0 * k / (grid - 1) - 128;
        double fy = (l + 16) / 116;
        double xyz[3] = {LabInverse(fy + a / 500), LabInverse(fy), LabInverse(fy - b / 200)}, rgb[3], cmyk[4];
        XYZToLinearRGB(xyz, rgb);
        for (double& value : rgb) value = EncodeSRGB(std::clamp(value, 0.0, 1.0));
        SeparateBlack(rgb, cmyk);
        for (double ink : cmyk) lut.Put16(static_cast<unsigned>(std::clamp(ink, 0.0, 1.0) * 65535));
      }
  return lut.Finish();
}

std::string GetBuiltInCMYKToLab() { return Wrap(4, 3, 3, kBuiltInToLab, std::size(kBuiltInToLab)); }
std::string GetBuiltInLabToCMYK() { return Wrap(3, 4, 7, kBuiltInToInks, std::size(kBuiltInToInks)); }

}  // namespace DOC

/*
 * Packs colours into 32-bit words and unpacks them, a byte n standing for n / 255. The setters
 * empty the colour and then append components, so NoRGB leaves it unset; the getters truncate
 * through ToByte.
 */
#include "doc/color.h"

namespace DOC {

void CColor::SetRGB(uint32_t rgb) {
  m_count = 0;
  if (rgb == NoRGB) return;
  for (int shift = 0; shift < 24; shift += 8) Add((rgb >> shift & 0xFF) / 255.0);
}

void CColor::SetGrayFromRGB(uint32_t rgb) {
  m_count = 0;
  if (rgb == NoRGB) return;
  Add((0.299 * (rgb & 0xFF) + 0.587 * (rgb >> 8 & 0xFF) + 0.114 * (rgb >> 16 & 0xFF)) / 255.0);
}

void CColor::SetCMYK(uint32_t cmyk) { SetCMYK(cmyk >> 24, cmyk >> 16 & 0xFF, cmyk >> 8 & 0xFF, cmyk & 0xFF); }

void CColor::SetCMYK(int c, int m, int y, int k) {
  m_count = 0;
  for (int ink : {c, m, y, k}) Add(ink / 255.0);
}

uint32_t CColor::GetRGB() const {
  if (m_count == 1) return GetGrayAsRGB();
  if (m_count != 3) return 0;
  return ToByte(m_components[0]) | ToByte(m_components[1]) << 8 | ToByte(m_components[2]) << 16;
}

uint32_t CColor::GetGrayAsRGB() const { return ToByte(m_components[0]) * 0x010101u; }

uint32_t CColor::GetCMYK() const {
  // Grey is light and ink its opposite: 0.25 is byte 63 and gives 192 of black, in the lowest
  // byte.
  if (m_count == 1) return 255u - ToByte(m_components[0]);
  if (m_count != 4) return 0;
  uint32_t cmyk = 0;
  for (int i = 0; i < 4; ++i) cmyk = cmyk << 8 | ToByte(m_components[i]);
  return cmyk;
}

}  // namespace DOC

/*
 * Works out the layout of the output image and then makes its rows in order. The constructor
 * settles the colour space, sets up the colours and the dithering, and for a palette reads the
 * whole page once. NextRow then picks one way for each row by the layout, and returns either m_row
 * or the row of the colours itself.
 */
#include "render/output/page_rows.h"

#include <algorithm>

#include "render/output/dithering.h"
#include "render/page/params.h"
#include "render/raster/pixel.h"

namespace PDF {

namespace {

using REN::Byte;

// Rows from CPageColors go to the ditherer through GetSourceRow, so their padding must be enough
// for it.
static_assert(REN::RowPadding >= DitherPadding);

// Brings the colour space to one that an image can have, and tells how many components its colours have.
int SettleColorSpace(CImageRendererParams& params) {
  switch (params.m_colorSpace) {
    case CCodec::GrayAlpha:
      params.SetColorSpace(CCodec::Gray);
      return 1;
    case CCodec::Gray:
      return 1;
    case CCodec::RGB:
    case CCodec::Palette:
      return 3;
    case CCodec::CMYK:
    case CCodec::BlackInk:
      return 4;
    default:
      params.SetColorSpace(CCodec::RGB);
      params.SetBitsPerPixel(24);
      return 3;
  }
}

}  // namespace

// SettleColorSpace runs while m_colors is being initialised, so the body already reads the
// corrected parameters. For invalid colours the layout is left as it was.
CPageRows::CPageRows(const REN::ISurface& surface, CImageRendererParams& params, unsigned char bilevelThreshold,
                     DOC::CCMS& cms)
    : m_colors(surface, params.m_usedFilterRatio, SettleColorSpace(params), cms), m_dithering(params.m_dithering) {
  if (!IsValid()) return;
  m_layout.width = m_colors.GetWidth();
  m_layout.height = m_colors.GetHeight();
  m_layout.colorSpace = params.m_colorSpace;
  StartDithering({m_layout.width, m_layout.height, m_colors.GetComponents(), m_dithering, bilevelThreshold});
  const int bits = std::clamp(params.m_bitsPerPixel, 1, 8);
  if (m_layout.colorSpace == CCodec::Palette)
    ChoosePalette(1 << bits);
  else
    m_layout.bitsPerPixel = m_layout.colorSpace == CCodec::Gray ? bits : 8 * m_colors.GetComponents();
  // Rounded up to whole bytes: 11 pixels of 3 bits take 33 bits, hence 5 bytes.
  m_layout.stride = static_cast<int>((int64_t(m_layout.bitsPerPixel) * m_layout.width + 7) / 8);
  m_row.resize(m_layout.stride);
}

// The palette is chosen from the whole page before the first row is handed out.
void CPageRows::ChoosePalette(int colors) {
  // Each row is thus made twice, here and again in NextRow.
  for (int y = 0; y < m_layout.height; ++y) m_quantizer.AddRow(m_colors.GetRow(y), m_layout.width);
  m_quantizer.CreatePalette(colors, m_dithering != Threshold);
  m_layout.paletteSize = colors;
  m_layout.palette = m_quantizer.GetPalette();
}

const Byte* CPageRows::NextRow() {
  const int y = m_next++;
  if (m_layout.palette)
    MapToPalette(y);
  else if (m_layout.colorSpace == CCodec::BlackInk)
    MoveToBlack(y);
  else if (m_layout.bitsPerPixel == 1)
    PackBilevel(y, m_row.data());
  else if (m_layout.bitsPerPixel < 8)
    PackGray(m_colors.GetRow(y), m_layout.width, m_layout.bitsPerPixel, m_row.data());
  else
    return m_colors.GetRow(y);
  return m_row.data();
}

void CPageRows::MapToPalette(int y) {
  // An exact palette leaves no error to spread, so plain mapping is enough.
  if (m_dithering == Threshold || m_quantizer.IsExact())
    m_quantizer.MapRow(m_colors.GetRow(y), m_layout.width, m_row.data());
  else
    DiffuseToPalette(GetWindowRow(y), GetWindowRow(y + 1), m_layout.width, m_quantizer, m_row.data());
}

// The other three inks of m_row stay 0.
void CPageRows::MoveToBlack(int y) {
  const Byte* ink = m_colors.GetRow(y);
  Byte* row = m_row.data();
  for (int x = 0, width = m_layout.width; x < width; ++x, ink += 4) {
    // The light that an ink and the black together let through. Full cyan alone gives 0, 255, 255,
    // whose luma is 179, so 76 of black replaces it.
    auto light = [ink](int c) { return REN::Multiply(255 - ink[c], 255 - ink[3]); };
    row[4 * x + 3] = 255 - REN::Luma(light(0), light(1), light(2));
  }
}

}  // namespace PDF

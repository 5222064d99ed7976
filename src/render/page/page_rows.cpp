/*
 * Produces the rows of an output image from a painted surface, one for each call of NextRow. The
 * constructor settles the format, the colour transform and the palette; if one of its checks
 * fails, the object stays invalid. BaseRow then reduces and converts rows in rising order into a
 * window of four slots, where packing, dithering and palette mapping find them. Error diffusion
 * writes into window rows that are still to be handed out, so the steps depend on rows being taken
 * strictly from the top down.
 */
#include "render/page/page_rows.h"

#include <algorithm>
#include <cstring>

#include "doc/cms/cms.h"
#include "doc/color_space.h"
#include "render/page/params.h"
#include "render/raster/surface.h"

namespace PDF {

namespace {

// Divides by 255 with shifts, rounding down, for products up to 255 * 255: 254 gives 0, 255 gives
// 1 and 65025 gives 255.
int Divide255(int product) { return (product + 1 + (product >> 8)) >> 8; }
// The weights add up to 1023 and 512 rounds the result, so white still reaches (260865 + 512) >>
// 10 = 255.
int Luma(int r, int g, int b) { return (306 * r + 601 * g + 116 * b + 512) >> 10; }
unsigned char Clamp(int value) { return static_cast<unsigned char>(std::clamp(value, 0, 255)); }

// Light values of a CMYK surface: the black component darkens the other three.
int GrayOfCMYK(const unsigned char* c) { return Divide255(Luma(c[0], c[1], c[2]) * c[3]); }

// Both tables rank the 16 pixels of a 4 x 4 cell, row by row, with each of 0 to 15 once. A pixel
// is light when its rank is below the wanted level, so level 5 lights five pixels. The first table
// scatters them; the second winds outwards from the middle, so that they grow as one spot.
constexpr unsigned char kOrdered[16] = {0, 8, 2, 10, 12, 4, 14, 6, 3, 11, 1, 9, 15, 7, 13, 5};
constexpr unsigned char kClustered[16] = {6, 7, 8, 9, 5, 0, 1, 10, 4, 3, 2, 11, 15, 14, 13, 12};

// Where the alpha is not full, white shines through.
void LayOnWhite(const unsigned char* colors, const unsigned char* alpha, int components, int width, unsigned char* to) {
  // 255 stands for white in all components, also of a CMYK surface, which holds light. A sample of
  // 100 under alpha 128 gives (12800 + 127 * 255) / 255 = 177.
  for (int x = 0; x < width; ++x) {
    const int a = alpha[x];
    for (int c = 0; c < components; ++c, ++colors, ++to)
      *to = a == 255 ? *colors : static_cast<unsigned char>(Divide255(*colors * a + (255 - a) * 255));
  }
}

// Passes a pixel's error on to its neighbours, in sixteenths, so that none of it is lost.
struct SFloydSteinberg {
  // The order of these members matters: belowRight is initialised last, from the other three, and
  // takes what their truncated divisions leave. An error of 10 splits into 4, 1, 3 and 2.
  int right, belowLeft, below, belowRight;
  explicit SFloydSteinberg(int error)
      : right(7 * error / 16),
        belowLeft(3 * error / 16),
        below(5 * error / 16),
        belowRight(error - right - belowLeft - below) {}
};

}  // namespace

CPageRows::CPageRows(const REN::ISurface& surface, CImageRendererParams& params, unsigned char bilevelThreshold,
                     DOC::CCMS& cms)
    : m_surface(surface),
      m_ratio(std::max(params.m_filterRatio, 1)),
      m_dithering(params.m_dithering),
      m_threshold(bilevelThreshold) {
  // There is no 16-bit gray output, and unknown colour spaces become 24-bit RGB. The correction is
  // written into the caller's parameters, so code below must read the colour space after this
  // switch.
  switch (params.m_colorSpace) {
    case CImageRendererParams::eGray:
    case CImageRendererParams::eRGB:
    case CImageRendererParams::eCMYK:
    case CImageRendererParams::ePalette:
    case CImageRendererParams::eCMYKBlackOnly:
      break;
    case CImageRendererParams::eGray16:
      params.SetColorSpace(CImageRendererParams::eGray);
      break;
    default:
      params.SetColorSpace(CImageRendererParams::eRGB);
      params.SetBitsPerPixel(24);
  }
  const int code = params.m_colorSpace;
  m_output = code == CImageRendererParams::eGray                                            ? EOutput::eGray
             : code == CImageRendererParams::eRGB || code == CImageRendererParams::ePalette ? EOutput::eRGB
                                                                                            : EOutput::eCMYK;
  m_outputComponents = m_output == EOutput::eGray ? 1 : m_output == EOutput::eRGB ? 3 : 4;
  m_components = surface.GetComponentCount();
  // The division drops pixels that do not fill a whole block. A surface of 1003 x 1003 at ratio 4
  // gives 250 x 250, without the last three columns and the three uppermost rows.
  m_layout.width = surface.GetWidth() / m_ratio;
  m_layout.height = surface.GetHeight() / m_ratio;
  if (!surface.HasPixels() || m_layout.width < 1 || m_layout.height < 1) return;
  if (m_components != 1 && m_components != 3 && m_components != 4) return;
  // FindTransform reads m_components and m_output, so both must be set by now. Leaving early keeps
  // m_valid false.
  if (!FindTransform(surface, cms)) return;

  const size_t width = m_layout.width;
  m_window.resize(kWindow * width * m_outputComponents);
  m_layout.colorSpace = code;
  m_layout.bitsPerPixel = 8 * m_outputComponents;
  m_valid = true;

  if (code == CImageRendererParams::eGray) {
    m_bits = std::clamp(params.m_bitsPerPixel, 1, 8);
    m_layout.bitsPerPixel = m_bits;
  } else if (code == CImageRendererParams::ePalette) {
    // The palette is chosen from the whole page before the first row is handed out.
    m_bits = std::clamp(params.m_bitsPerPixel, 1, 8);
    // This pass over the page leaves just its last rows in the window. Setting m_extracted back to
    // 0 makes BaseRow extract the page once more from the top when the rows are handed out.
    for (int y = 0; y < m_layout.height; ++y) m_quantizer.AddRow(BaseRow(y), m_layout.width);
    m_extracted = 0;
    m_layout.paletteSize = 1 << m_bits;
    m_quantizer.CreatePalette(m_layout.paletteSize, m_dithering != 0);
    m_layout.palette = m_quantizer.GetPalette();
    // An index takes a whole byte, even where the palette has fewer than 256 colours.
    m_layout.bitsPerPixel = 8;
  }
  // Rounded up to whole bytes: five pixels of 3 bits are 15 bits and take 2 bytes. The product is
  // formed in 64 bits, as width times depth may exceed an int.
  m_layout.stride = static_cast<int>((int64_t(m_layout.bitsPerPixel) * m_layout.width + 7) / 8);
  m_packed.resize(m_layout.stride);
}

CPageRows::~CPageRows() = default;

// Between RGB and CMYK the colour engine converts; everything else is arithmetic.
bool CPageRows::FindTransform(const REN::ISurface& surface, DOC::CCMS& cms) {
  const bool toRGB = m_components == 4 && m_output == EOutput::eRGB;
  const bool toCMYK = m_components == 3 && m_output == EOutput::eCMYK;
  if (!toRGB && !toCMYK) return true;
  const auto* colorSpace = dynamic_cast<const DOC::CColorSpace*>(surface.GetColorSpace());
  const DOC::CColorProfile* from = colorSpace ? colorSpace->GetProfile() : nullptr;
  const DOC::CColorProfile* usual = toRGB ? cms.GetCMYKProfile() : cms.GetRGBProfile();
  // A surface whose profile differs from the usual one needs its own transform, which this object
  // owns. If the profiles are equal or one is absent, the colour engine's transform serves.
  // Without either the page cannot be converted and the rows are invalid.
  if (from && usual && !from->IsEqual(usual)) {
    m_ownTransform = cms.CreateTransform(
        from, toRGB ? cms.GetRGBProfile() : cms.GetCMYKProfile(), toRGB ? DOC::kFormatCMYK : DOC::kFormatRGB,
        toRGB ? DOC::kFormatRGB : DOC::kFormatCMYK, DOC::kRelativeColorimetric, cms.GetBlackPointCompensation(), true);
    m_transform = m_ownTransform.get();
  } else {
    m_transform = toRGB ? cms.GetCMYKToRGBTransform() : cms.GetRGBToCMYKTransform();
  }
  return m_transform != nullptr;
}

// A row of the surface as it looks on white paper.
const unsigned char* CPageRows::GetSourceRow(int y) {
  const unsigned char* colors = m_surface.GetRow(y);
  const unsigned char* alpha = m_surface.GetAlphaRow(y);
  if (!alpha) return colors;
  // The buffer is used again for the next row, so a caller must finish with one row before it asks
  // for another. Without alpha the surface's own row is returned instead.
  m_onWhite.resize(size_t(m_surface.GetWidth()) * m_components);
  LayOnWhite(colors, alpha, m_components, m_surface.GetWidth(), m_onWhite.data());
  return m_onWhite.data();
}

// A row in the surface's own components, averaged over blocks of the filter ratio.
const unsigned char* CPageRows::Reduce(int y) {
  // Surface rows run up the page.
  const int bottom = (m_layout.height - 1 - y) * m_ratio;
  // Output row 0 is the highest block: with 100 output rows and ratio 2 it averages surface rows
  // 198 and 199.
  if (m_ratio == 1) return GetSourceRow(bottom);
  const int width = m_layout.width, n = m_components;
  m_sums.assign(size_t(width) * n, 0);
  for (int row = 0; row < m_ratio; ++row) {
    const unsigned char* from = GetSourceRow(bottom + row);
    for (int x = 0; x < width; ++x)
      for (int i = 0; i < m_ratio; ++i, from += n)
        for (int c = 0; c < n; ++c) m_sums[x * n + c] += from[c];
  }
  const unsigned area = unsigned(m_ratio) * m_ratio;
  m_reduced.resize(m_sums.size());
  // The average is rounded down.
  for (size_t i = 0; i < m_sums.size(); ++i) m_reduced[i] = static_cast<unsigned char>(m_sums[i] / area);
  return m_reduced.data();
}

void CPageRows::Convert(const unsigned char* p, unsigned char* row) {
  const int width = m_layout.width;
  // The tens are the surface's components and the units those of the output: 34 is RGB to CMYK.
  // Gray to gray and RGB to RGB reach the default and are copied.
  switch (m_components * 10 + m_outputComponents) {
    case 31:
      for (int x = 0; x < width; ++x, p += 3) row[x] = static_cast<unsigned char>(Luma(p[0], p[1], p[2]));
      break;
    case 41:
      for (int x = 0; x < width; ++x, p += 4) row[x] = static_cast<unsigned char>(GrayOfCMYK(p));
      break;
    case 13:
      for (int x = 0; x < width; ++x, row += 3) row[0] = row[1] = row[2] = p[x];
      break;
    case 14:
      for (int x = 0; x < width; ++x, row += 4) {
        // Gray becomes black ink alone: a light value of 200 gives 55 of black.
        row[0] = row[1] = row[2] = 0;
        row[3] = 255 - p[x];
      }
      break;
    case 34:
      m_transform->Transform(p, row, width);
      break;
    case 43:
    case 44: {
      // The surface holds light, the outside counts ink.
      m_ink.resize(m_outputComponents == 3 ? width * 4 : 0);
      // For CMYK output the inverted samples are the result and go straight into the row. For RGB
      // they pass through m_ink, which the transform reads.
      unsigned char* ink = m_outputComponents == 4 ? row : m_ink.data();
      for (int i = 0; i < width * 4; ++i) ink[i] = 255 - p[i];
      if (m_outputComponents == 3) m_transform->Transform(ink, row, width);
      break;
    }
    default:
      std::memcpy(row, p, size_t(width) * m_components);
  }
}

void CPageRows::Extract(int y, unsigned char* row) { Convert(Reduce(y), row); }

unsigned char* CPageRows::BaseRow(int y) {
  const size_t size = size_t(m_layout.width) * m_outputComponents;
  // Each new row overwrites the one four before it, so y may run at most three rows ahead of the
  // oldest row still needed. A row that was extracted before is returned as it stands in its slot,
  // including the errors that were added to it meanwhile.
  for (; m_extracted <= y; ++m_extracted) Extract(m_extracted, &m_window[m_extracted % kWindow * size]);
  return &m_window[y % kWindow * size];
}

const unsigned char* CPageRows::NextRow() {
  const int y = m_next++;
  switch (m_layout.colorSpace) {
    case CImageRendererParams::eGray:
      if (m_bits == 8) return BaseRow(y);
      if (m_bits == 1) {
        PackBilevel(y);
      } else {
        PackGray(BaseRow(y));
      }
      return m_packed.data();
    case CImageRendererParams::ePalette:
      MapToPalette(y);
      return m_packed.data();
    case CImageRendererParams::eCMYKBlackOnly:
      // The row is changed within its slot. The second call finds it already extracted and returns
      // the same memory.
      MoveToBlack(BaseRow(y));
      return BaseRow(y);
    case CImageRendererParams::eRGB:
      // RGB from an RGB surface needs no conversion, so the window is passed by. The pointer may
      // then lead into the surface itself.
      return m_components == 3 ? Reduce(y) : BaseRow(y);
    default:
      return BaseRow(y);
  }
}

void CPageRows::MoveToBlack(unsigned char* row) {
  for (int x = 0; x < m_layout.width; ++x, row += 4) {
    const int light = 255 - row[3];
    // The inks are turned into light and dimmed by the black, and the luma of that goes back as
    // black ink. Black of 100 without other inks leaves a light of 155 and comes out as 100 again.
    const int gray =
        Luma(Divide255((255 - row[0]) * light), Divide255((255 - row[1]) * light), Divide255((255 - row[2]) * light));
    row[0] = row[1] = row[2] = 0;
    row[3] = static_cast<unsigned char>(255 - gray);
  }
}

void CPageRows::PackGray(const unsigned char* row) {
  std::fill(m_packed.begin(), m_packed.end(), 0);
  const int highest = (1 << m_bits) - 1;
  for (int x = 0; x < m_layout.width; ++x) {
    const int bit = x * m_bits;
    // The sample is placed in a 16-bit value whose high byte is the one where it starts. With 3
    // bits, pixel 2 starts at bit 6: 7 << 7 is 0x380, which puts two bits into this byte and one
    // into the next.
    const unsigned value = row[x] * highest / 255 << (16 - m_bits - bit % 8);
    m_packed[bit / 8] |= value >> 8;
    // The next byte is touched just when bits spill over, because at the end of a row there may be
    // none.
    if (value & 255) m_packed[bit / 8 + 1] |= value & 255;
  }
}

void CPageRows::PackBilevel(int y) {
  std::fill(m_packed.begin(), m_packed.end(), 0);
  auto pack = [&](auto&& isLight) {
    const unsigned char* row = BaseRow(y);
    for (int x = 0; x < m_layout.width; ++x)
      if (isLight(row[x], x)) m_packed[x / 8] |= 128 >> x % 8;
  };
  const int line = y % 4 * 4;
  switch (m_dithering) {
    case 1:
      DiffuseGray(y, false);
      break;
    case 2:
      HalftoneCells(y);
      break;
    case 3:
      // The level (p + 8) >> 4 runs from 0 to 16: samples below 8 light nothing, 128 lights 8 of
      // 16 pixels and 255 lights them all.
      pack([&](int p, int x) { return kOrdered[line + x % 4] < (p + 8) >> 4; });
      break;
    case 4:
    case 5:
      // Samples below 64 turn black and those from 191 on light. The cell pattern is left to the
      // values between, with levels 4 to 12.
      pack([&](int p, int x) { return p >= 64 && (p >= 191 || kClustered[line + x % 4] < (p + 8) >> 4); });
      break;
    case 6:
      DiffuseGray(y, true);
      break;
    default:
      pack([&](int p, int) { return p >= m_threshold; });
  }
}

void CPageRows::DiffuseGray(int y, bool atkinson) {
  const int width = m_layout.width;
  // The row already carries the errors of the rows above it. The rows below are fetched before the
  // loop, which extracts them first; errors added later stay in their slots until their turn
  // comes.
  unsigned char* row = BaseRow(y);
  unsigned char* below = y + 1 < m_layout.height ? BaseRow(y + 1) : nullptr;
  unsigned char* third = atkinson && y + 2 < m_layout.height ? BaseRow(y + 2) : nullptr;
  auto add = [width](unsigned char* line, int x, int part) {
    if (line && x >= 0 && x < width) line[x] = Clamp(line[x] + part);
  };
  for (int x = 0; x < width; ++x) {
    const bool light = row[x] >= 128;
    if (light) m_packed[x / 8] |= 128 >> x % 8;
    const int error = light ? row[x] - 255 : row[x];
    if (error == 0) continue;
    if (atkinson) {
      const int part = error / 8;
      add(row, x + 1, part);
      add(row, x + 2, part);
      add(below, x - 1, part);
      add(below, x, part);
      add(below, x + 1, part);
      // Six neighbours share three quarters of the error, and this last one evens out the
      // truncation. An error of 100 gives five parts of 12 and 75 - 60 = 15 here, 75 in all.
      add(third, x, 3 * error / 4 - 5 * part);
    } else {
      const SFloydSteinberg parts(error);
      add(row, x + 1, parts.right);
      add(below, x - 1, parts.belowLeft);
      add(below, x, parts.below);
      add(below, x + 1, parts.belowRight);
    }
  }
}

// Every cell of 4 x 4 pixels gets as many light pixels as its average asks for.
void CPageRows::HalftoneCells(int y) {
  // Cells begin at multiples of 4, so one cell's rows fill the window exactly and are all still
  // there when its lower rows are asked for. Cells at the bottom and right edges may be smaller.
  const int first = y / 4 * 4, rows = std::min(4, m_layout.height - first);
  const unsigned char* lines[4] = {};
  for (int i = 0; i < rows; ++i) lines[i] = BaseRow(first + i);
  for (int left = 0; left < m_layout.width; left += 4) {
    const int columns = std::min(4, m_layout.width - left);
    int sum = 0;
    for (int i = 0; i < rows; ++i)
      for (int x = left; x < left + columns; ++x) sum += lines[i][x] + 8;
    // The 8 added to each sample rounds the division by 16. A whole cell of 128 has the sum 16 *
    // 136 = 2176, and 2176 / 256 gives 8 light pixels.
    const int average = sum / (16 * rows * columns);
    for (int i = 0; i < columns; ++i)
      if (kOrdered[y % 4 * 4 + i] < average) m_packed[(left + i) / 8] |= 128 >> (left + i) % 8;
  }
}

void CPageRows::MapToPalette(int y) {
  const int width = m_layout.width;
  unsigned char* row = BaseRow(y);
  // Without dithering, or when the quantizer can map the colours exactly, there is no error to
  // pass on and the nearest index is enough.
  if (m_dithering == 0 || m_quantizer.CanMapExactly(m_layout.paletteSize)) {
    for (int x = 0; x < width; ++x, row += 3)
      m_packed[x] = static_cast<unsigned char>(m_quantizer.GetIndex(row[0], row[1], row[2]));
    return;
  }
  unsigned char* below = y + 1 < m_layout.height ? BaseRow(y + 1) : nullptr;
  for (int x = 0; x < width; ++x, row += 3) {
    // The index is looked up after the errors of earlier pixels have been added. What it misses is
    // spread for each component by itself, three bytes to a neighbour.
    const int index = m_quantizer.GetIndex(row[0], row[1], row[2]);
    m_packed[x] = static_cast<unsigned char>(index);
    for (int c = 0; c < 3; ++c) {
      const int error = row[c] - m_layout.palette[index * 3 + c];
      if (error == 0) continue;
      const SFloydSteinberg parts(error);
      if (x + 1 < width) row[c + 3] = Clamp(row[c + 3] + parts.right);
      if (!below) continue;
      unsigned char* under = below + x * 3 + c;
      if (x > 0) under[-3] = Clamp(under[-3] + parts.belowLeft);
      under[0] = Clamp(under[0] + parts.below);
      if (x + 1 < width) under[3] = Clamp(under[3] + parts.belowRight);
    }
  }
}

}  // namespace PDF

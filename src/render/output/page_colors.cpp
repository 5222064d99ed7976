/*
 * Produces the rows of a painted surface in the colours that an output wants. GetRow sends a row
 * through Reduce, which fetches surface rows on white and averages them in blocks, and then
 * through Convert. Each step that has work to do writes into a buffer of its own and otherwise
 * passes its input pointer on, so a result may point into the surface itself. Rows in which
 * nothing was painted are worked out once and then served from a copy.
 */
#include "render/output/page_colors.h"

#include <algorithm>

#include "bse/filters/invert_filter.h"
#include "doc/cms/cms.h"
#include "doc/color_space.h"
#include "render/raster/composite.h"
#include "render/raster/surface.h"

namespace PDF {

namespace {

using REN::Byte;

Byte* MakeRoom(std::vector<Byte>& row, int width, int components) {
  // New bytes are zero and old ones are kept when the size stays the same; Convert relies on both
  // for black ink.
  row.resize(size_t(width) * components + REN::RowPadding);
  return row.data();
}

REN_VECTORIZED void AddRow(unsigned* __restrict sums, const Byte* row, int count) {
  for (int i = 0; i < count; ++i) sums[i] += row[i];
}

// The means of blocks of ratio x ratio pixels, from the sums of their columns.
void Average(const unsigned* sums, int ratio, int width, int components, Byte* means) {
  const double share = 1 / (double(ratio) * ratio);
  REN::WithComponents(components, [=](auto n) mutable {
    for (int x = 0; x < width; ++x, means += n) {
      int64_t block[n] = {};
      for (int i = 0; i < ratio; ++i, sums += n)
        for (int c = 0; c < n; ++c) block[c] += sums[c];
      // Half a unit more keeps the quotient from falling just below a whole number.
      for (int c = 0; c < n; ++c) means[c] = static_cast<Byte>((double(block[c]) + 0.5) * share);
    }
  });
}

}  // namespace

// Division rounds down, so surplus columns on the right and surplus rows at the top are dropped: 7
// pixels at a ratio of 3 give 2. A ratio below 1 counts as 1.
CPageColors::CPageColors(const REN::ISurface& surface, int filterRatio, int components, DOC::CCMS& cms)
    : m_surface(surface),
      m_ratio(std::max(filterRatio, 1)),
      m_components(components),
      m_reducedComponents(components == 1 ? 1 : surface.GetComponentCount()),
      m_width(surface.GetWidth() / m_ratio),
      m_height(surface.GetHeight() / m_ratio) {
  m_isValid = m_width > 0 && m_height > 0 && FindTransform(cms);
}

// Defined here because the header only declares DOC::CColorTransform, and deleting it needs the
// complete type.
CPageColors::~CPageColors() = default;

// Between RGB and CMYK the colour engine converts; everything else is arithmetic.
bool CPageColors::FindTransform(DOC::CCMS& cms) {
  // Success without a transform: Convert then either has nothing to do or starts from gray.
  if (m_reducedComponents == 1 || m_reducedComponents == m_components) return true;
  const bool toRGB = m_components == 3;
  const DOC::ESampleFormat from = toRGB ? DOC::FormatCMYK : DOC::FormatRGB;
  const DOC::ESampleFormat to = toRGB ? DOC::FormatRGB : DOC::FormatCMYK;
  const auto* colorSpace = dynamic_cast<const DOC::CColorSpace*>(m_surface.GetColorSpace());
  const DOC::CColorProfile* profile = colorSpace ? colorSpace->GetProfile() : nullptr;
  // A surface with a profile other than the default needs a transform made for it, which this
  // object owns.
  if (profile && !profile->IsEqual(cms.GetDefaultProfile(from))) {
    m_ownTransform = cms.CreateTransform(profile, cms.GetDefaultProfile(to), from, to, DOC::RelativeColorimetric,
                                         cms.GetBlackPointCompensation(), true);
    m_transform = m_ownTransform.get();
  } else {
    m_transform = toRGB ? cms.GetCMYKToRGBTransform() : cms.GetRGBToCMYKTransform();
  }
  return m_transform != nullptr;
}

// Surface rows run up the page.
bool CPageColors::IsBlankRow(int y) const {
  // One output row covers m_ratio surface rows, and a single painted one is enough to make it not
  // blank. With a height of 2 and a ratio of 3, row 0 covers surface rows 3 to 5.
  for (int i = 0; i < m_ratio; ++i)
    if (!m_surface.IsBlankRow((m_height - 1 - y) * m_ratio + i)) return false;
  return true;
}

const Byte* CPageColors::GetRow(int y) {
  if (!IsBlankRow(y)) return Convert(Reduce(y));
  // The copy has its own buffer, because the next painted row overwrites those of the steps.
  if (m_blank.empty()) std::copy_n(Convert(Reduce(y)), GetRowSize(), MakeRoom(m_blank, m_width, m_components));
  return m_blank.data();
}

// As it looks on white paper, in m_reducedComponents.
const Byte* CPageColors::GetSurfaceRow(int y) {
  const int width = m_surface.GetWidth(), components = m_surface.GetComponentCount();
  const Byte* colors = m_surface.GetRow(y);
  if (const Byte* alpha = m_surface.GetAlphaRow(y)) {
    REN::LayOnWhite(colors, alpha, MakeRoom(m_onWhite, width, components), width, components);
    colors = m_onWhite.data();
  }
  if (components == m_reducedComponents) return colors;
  REN::ConvertToGray(colors, MakeRoom(m_gray, width, 1), width, components);
  return m_gray.data();
}

const Byte* CPageColors::Reduce(int y) {
  const int bottom = (m_height - 1 - y) * m_ratio;
  if (m_ratio == 1) return GetSurfaceRow(bottom);
  const int samples = m_width * m_ratio * m_reducedComponents;
  m_sums.assign(samples, 0);
  // Each row is added before the next is fetched, since GetSurfaceRow reuses its buffers.
  for (int i = 0; i < m_ratio; ++i) AddRow(m_sums.data(), GetSurfaceRow(bottom + i), samples);
  Average(m_sums.data(), m_ratio, m_width, m_reducedComponents, MakeRoom(m_reduced, m_width, m_reducedComponents));
  return m_reduced.data();
}

const Byte* CPageColors::Convert(const Byte* pixels) {
  // Must precede the transform, which expects ink: stored 0, 255, 200, 250 becomes 255, 0, 55, 5.
  if (m_reducedComponents == 4) {  // the surface holds light, the outside counts ink
    BSE::InvertBytes(pixels, MakeRoom(m_ink, m_width, 4), m_width * 4);
    pixels = m_ink.data();
  }
  if (m_reducedComponents == m_components) return pixels;
  Byte* row = MakeRoom(m_converted, m_width, m_components);
  if (m_transform) {
    m_transform->Transform(pixels, row, m_width);
  } else if (m_components == 3) {
    REN::ConvertGrayToRGB(pixels, row, m_width);
  } else {  // black ink alone: the other three stay 0
    // Gray 90 becomes 165 of black. The other inks are still zero from MakeRoom, as nothing else
    // writes to this buffer on this path.
    for (int x = 0; x < m_width; ++x) row[4 * x + 3] = 255 - pixels[x];
  }
  return row;
}

}  // namespace PDF

/*
 * Turns runs of pixels into shading colours, one Generate call per run. Pixel centres are mapped
 * into shading space; type 1 then evaluates its function at each point and converts the samples as
 * a block, while types 2 and 3 only find a table index in FindEntries and share the lookup and
 * masking of CTableShadingGenerator. Pixels the shading leaves out take the background, or get
 * alpha 0 when there is none. The results lie in buffers of the generator, so a run must be used
 * before the next Generate call and may not exceed MaxLength.
 */
#include "render/raster/shading_generators.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "doc/color_space.h"
#include "pdf/function/function.h"
#include "render/raster/color_transform.h"

namespace PDF {

using Byte = unsigned char;

// Converts the background once, to the pixel format of the surface. Without a background the pixel
// keeps its zeros, and isSet tells the generators to hide such pixels through alpha.
SShadingBackground::SShadingBackground(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                       const DOC::CColor& color)
    : isSet(color.IsSet()) {
  if (isSet)
    target.GetColorTransformCache()->GetTransform(colorSpace, target.GetColorSpace())->ConvertColor(color, pixel);
}

// Type 1
// --------------------------------------------------------------------------------------------------------------------

CType1ShadingPatternGenerator::CType1ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                                             const BSE::CTransformMatrix& toShading,
                                                             const DOC::CColor& background, const double* domain,
                                                             std::unique_ptr<CFunction> function)
    : m_toShading(toShading),
      m_function(std::move(function)),
      m_background(target, colorSpace, background),
      m_transform(target.GetColorTransformCache()->GetTransform(colorSpace, target.GetColorSpace())),
      m_components(std::min(m_transform->GetSourceComponents(), 32)),
      m_samples(new Byte[MaxLength * m_components + REN::kRowPadding]) {
  std::copy_n(domain, 4, m_domain);
  // A function of other than two inputs can't be called with a point. Dropping it makes Generate
  // return false.
  if (m_function && m_function->GetInputCount() != 2) m_function.reset();
  auto* space = dynamic_cast<DOC::CColorSpace*>(colorSpace);
  auto ranges = space ? space->GetRanges() : std::span<const double>();
  // Maps the range of each component to 0 to 1 for ToByte: with -100 to 100, low is -100 and the
  // scale 0.005, so 50 gives 0.75. Components without a range use 0 to 1, and an empty range gets
  // scale 0 instead of a division by zero.
  for (int i = 0; i < m_components; ++i) {
    double low = 0, high = 1;
    if (size_t(i) * 2 + 1 < ranges.size()) low = ranges[i * 2], high = ranges[i * 2 + 1];
    m_low[i] = low;
    m_scale[i] = high > low ? 1 / (high - low) : 0;
  }
}

// Defined here because the unique_ptr needs the complete CFunction to delete it, and the header
// only declares that class.
CType1ShadingPatternGenerator::~CType1ShadingPatternGenerator() = default;

bool CType1ShadingPatternGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  if (!m_function) return false;
  double values[CFunction::kMaxOutputs] = {};
  Byte* sample = m_samples.get();
  bool allInside = true;
  for (int i = 0; i < length; ++i, sample += m_components) {
    // Half a pixel is added because the colour is taken at the centre of the pixel.
    BSE::CPoint p = m_toShading.Transform(x + i + 0.5, y + 0.5);
    bool inside = p.x >= m_domain[0] && p.x <= m_domain[1] && p.y >= m_domain[2] && p.y <= m_domain[3];
    m_alpha[i] = inside ? 255 : 0;
    allInside &= inside;
    if (!inside) {
      // The whole run is converted below, so skipped samples need a defined value too. Their
      // colour is replaced by the background or hidden by alpha.
      memset(sample, 0, m_components);
      continue;
    }
    const double input[2] = {p.x, p.y};
    m_function->Evaluate(input, values);
    for (int c = 0; c < m_components; ++c) sample[c] = DOC::ToByte((values[c] - m_low[c]) * m_scale[c]);
  }
  m_transform->Convert(m_samples.get(), m_colors, length);
  pixels = {m_colors, nullptr, nullptr, false};
  // A run that lies wholly in the domain needs no mask, so alpha stays null.
  if (allInside) return true;
  // The background is already in surface format and is therefore copied after the conversion, over
  // the colours made from the zero samples. The run then has no holes and needs no alpha.
  if (m_background.isSet) {
    int n = m_transform->GetDestinationComponents();
    for (int i = 0; i < length; ++i)
      if (!m_alpha[i]) memcpy(m_colors + i * n, m_background.pixel, n);
  } else {
    pixels.alpha = m_alpha;
  }
  return true;
}

// Types 2 and 3
// -------------------------------------------------------------------------------------------------------------

CTableShadingGenerator::CTableShadingGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                               const BSE::CRect& box, const BSE::CTransformMatrix& toShading,
                                               const DOC::CColor& background, const bool* extend,
                                               const SColorTable& colors)
    : m_extendStart(extend[0]),
      m_extendEnd(extend[1]),
      m_toShading(toShading),
      m_box(box),
      m_background(target, colorSpace, background),
      m_components(target.GetComponentCount()),
      m_table(colors) {}

// N is the number of bytes per pixel, fixed at compile time so that the inner loop has a constant
// length. Negative entries take the background pixel, which is all zeros when none is set;
// Generate then masks them.
template <int N>
void CTableShadingGenerator::Look(const int* entries, int length) {
  Byte* pixel = m_colors;
  for (int i = 0; i < length; ++i, pixel += N) {
    const Byte* color = entries[i] < 0 ? m_background.pixel : m_table.pixels[entries[i]];
    for (int c = 0; c < N; ++c) pixel[c] = color[c];
  }
}

bool CTableShadingGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  int entries[MaxLength];
  BSE::CPoint p = m_toShading.Transform(x + 0.5, y + 0.5);
  // A step of one pixel to the right moves the point by (a, b) of the matrix, so one
  // transformation serves the whole run.
  FindEntries(p.x, p.y, m_toShading.a, m_toShading.b, length, entries);
  switch (m_components) {
    case 1:
      Look<1>(entries, length);
      break;
    case 3:
      Look<3>(entries, length);
      break;
    default:
      Look<4>(entries, length);
  }
  pixels = {m_colors, nullptr, nullptr, false};

  // Negative entries are gaps only without a background; otherwise Look has already coloured them.
  bool hasGaps = false;
  if (!m_background.isSet)
    for (int i = 0; i < length; ++i) hasGaps |= entries[i] < 0;
  bool hasBox = !m_box.IsEmpty();
  if (!hasGaps && !hasBox) return true;
  for (int i = 0; i < length; ++i) {
    bool visible = m_background.isSet || entries[i] >= 0;
    // The box limits the background as well: a pixel outside it is hidden even when a background
    // is set.
    if (hasBox) visible &= m_box.Contains({p.x + i * m_toShading.a, p.y + i * m_toShading.b});
    m_alpha[i] = visible ? 255 : 0;
  }
  pixels.alpha = m_alpha;
  return true;
}

CType2ShadingPatternGenerator::CType2ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                                             const BSE::CRect& box,
                                                             const BSE::CTransformMatrix& toShading,
                                                             const DOC::CColor& background, const double* coords,
                                                             const bool* extend, const SColorTable& colors)
    : CTableShadingGenerator(target, colorSpace, box, toShading, background, extend, colors),
      m_x(coords[0]),
      m_y(coords[1]) {
  // Dividing by the squared length makes t run from 0 at the first point to 1 at the second: from
  // (0, 0) to (10, 0), m_dx is 0.1 and u = 5 gives 0.5. If both points coincide, t is 0 everywhere
  // and each pixel gets entry 0.
  double dx = coords[2] - coords[0], dy = coords[3] - coords[1], square = dx * dx + dy * dy;
  m_dx = square > 0 ? dx / square : 0;
  m_dy = square > 0 ? dy / square : 0;
}

void CType2ShadingPatternGenerator::FindEntries(double u, double v, double du, double dv, int length,
                                                int* entries) const {
  double t = (u - m_x) * m_dx + (v - m_y) * m_dy, step = du * m_dx + dv * m_dy;
  // Clamped first, so that the common case needs no branches.
  for (int i = 0; i < length; ++i)
    entries[i] = static_cast<int>(std::min(std::max(t + i * step, 0.0), 1.0) * 255 + 0.5);
  // With both ends extended, clamping gives the same entries as GetEntry. Otherwise they are found
  // again, as t = 1.2 was clamped to 255 but must become kBackground when the end is not extended.
  if (m_extendStart && m_extendEnd) return;
  for (int i = 0; i < length; ++i) entries[i] = GetEntry(t + i * step);
}

CType3ShadingPatternGenerator::CType3ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                                             const BSE::CRect& box,
                                                             const BSE::CTransformMatrix& toShading,
                                                             const DOC::CColor& background, const double* coords,
                                                             const bool* extend, const SColorTable& colors)
    : CTableShadingGenerator(target, colorSpace, box, toShading, background, extend, colors),
      m_x(coords[0]),
      m_y(coords[1]),
      m_r(coords[2]),
      m_dx(coords[3] - coords[0]),
      m_dy(coords[4] - coords[1]),
      m_dr(coords[5] - coords[2]) {}

// A point lies on the circles whose t solves a t² - 2 b t + c = 0. The largest t with a radius that is not negative and
// a colour is on top.
void CType3ShadingPatternGenerator::FindEntries(double u, double v, double du, double dv, int length,
                                                int* entries) const {
  double a = m_dx * m_dx + m_dy * m_dy - m_dr * m_dr;
  // The tolerance is relative to the size of the terms, so it works at any scale of coordinates.
  // The tiny minimum keeps it above zero, so that two identical circles count as linear instead of
  // dividing by a = 0.
  double scale = std::max({m_dx * m_dx + m_dy * m_dy, m_dr * m_dr, 1e-300});
  bool linear = std::fabs(a) < 1e-12 * scale;
  auto entryAt = [&](double t) { return m_r + t * m_dr >= 0 ? GetEntry(t) : kBackground; };
  for (int i = 0; i < length; ++i) {
    double pu = u + i * du - m_x, pv = v + i * dv - m_y;
    double b = pu * m_dx + pv * m_dy + m_r * m_dr, c = pu * pu + pv * pv - m_r * m_r;
    entries[i] = kBackground;
    if (linear) {
      // Without the square term the equation leaves t = c / 2b. If b is 0 too, no single t follows
      // and the pixel stays background.
      if (b != 0) entries[i] = entryAt(c / (2 * b));
      continue;
    }
    // Dividing by a first makes h + root the larger solution even when a is negative. For
    // concentric circles of radius 0 and 10, a point at distance 5 has a = -100, b = 0 and c = 25,
    // hence t = 0.5 and entry 128.
    double h = b / a, root = h * h - c / a;
    // No circle of the family passes through this point.
    if (root < 0) continue;
    root = std::sqrt(root);
    entries[i] = entryAt(h + root);
    // The larger t may have a negative radius or lie beyond an end that isn't extended. With radii
    // 10 and 0 around one centre, distance 5 gives t = 1.5 with radius -5, which is refused, then
    // 0.5 with radius 5.
    if (entries[i] < 0) entries[i] = entryAt(h - root);
  }
}

}  // namespace PDF

/*
 * Colours spans of device pixels for function-based, axial and radial shadings. A span becomes a
 * walk of pixel centres in shading space, from which a generator fills m_colors and the mask
 * m_inside; AddBackground then settles the pixels outside. The function-based kind samples its
 * function sparsely and interpolates, while the other two compute a parameter per pixel and look
 * it up in a table. The next span overwrites these buffers, so a generator works on one span at a
 * time.
 */
#include "render/paint/shading_generators.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>

#include "bse/filters/invert_filter.h"
#include "doc/color.h"
#include "pdf/function/function.h"
#include "render/raster/color_transform.h"

namespace PDF {
namespace {

using REN::Byte;

constexpr double Endless = std::numeric_limits<double>::infinity();

// find(i) gives the parameter of a pixel, or NaN where it has no colour. Whole blocks are filled.
template <class Find>
REN_VECTORIZED void FillEntries(int length, Byte* __restrict entries, Byte* __restrict inside, Find find) {
  // Vectors of doubles and vectors of bytes do not go together in one loop.
  float parameters[REN::ISpanGenerator::MaxLength];
  // The loops also run for pixels past the span, so the buffers need room for a whole block and
  // find must bear an i beyond the length.
  length = REN::RoundUpToBlock(length);
  for (int i = 0; i < length; ++i) parameters[i] = static_cast<float>(find(i));
  for (int i = 0; i < length; ++i) {
    const float entry = parameters[i] * 255 + 0.5f;
    // The order of the arguments matters: std::min gives 255 for a NaN entry, so the conversion to
    // int is defined there too. A parameter of 0.5 gives 128, and those beyond 0 and 1 end at 0
    // and 255.
    entries[i] = static_cast<Byte>(static_cast<int>(std::max(0.0f, std::min(255.0f, entry))));
    inside[i] = std::isnan(entry) ? 0 : 255;
  }
}

bool AreAlike(const Byte* first, const Byte* second, int components) {
  constexpr int GentleStep = 8;
  return std::equal(first, first + components, second, [](int a, int b) { return std::abs(a - b) <= GentleStep; });
}

void Interpolate(const Byte* from, const Byte* to, float share, Byte* result, int components) {
  for (int c = 0; c < components; ++c) result[c] = static_cast<Byte>(from[c] + share * (to[c] - from[c]) + 0.5f);
}

}  // namespace

CSmoothShadingGenerator::CSmoothShadingGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                                 const BSE::CTransformMatrix& toShading, const DOC::CColor& background)
    : m_components(target.GetComponentCount()), m_toShading(toShading) {
  if (background.IsSet()) m_background = *REN::CSolidColorSpanGenerator(target, colorSpace, background).GetSolid();
}

CSmoothShadingGenerator::SWalk CSmoothShadingGenerator::GetWalk(int x, int y) const {
  return {m_toShading.Transform(x + 0.5, y + 0.5), {m_toShading.a, m_toShading.b}};
}

// Without gaps no alpha is needed. With gaps and no background the mask itself becomes the alpha;
// with a background the gaps are filled, and m_inside is left inverted.
REN::SPixels CSmoothShadingGenerator::AddBackground(int length) {
  if (!memchr(m_inside, 0, length)) return {.colors = m_colors};
  if (!m_background) return {.colors = m_colors, .alpha = m_inside};
  BSE::InvertBytes(m_inside, m_inside, length);
  REN::MixRow(m_colors, m_background->bytes, true, m_inside, length, m_components);
  return {.colors = m_colors};
}

CType1ShadingPatternGenerator::CType1ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                                             const BSE::CTransformMatrix& toShading,
                                                             const DOC::CColor& background, const double* domain,
                                                             std::unique_ptr<CFunction> function)
    : CSmoothShadingGenerator(target, colorSpace, toShading, background),
      m_domain(domain[0], domain[2], domain[1], domain[3]),
      m_function(std::move(function)),
      m_transform(REN::GetTransformTo(target, colorSpace)),
      m_values(CFunction::MaxOutputs) {
  constexpr double LeastNodes = 64, LongestStride = 16;
  const double width = m_domain.GetWidth(), height = m_domain.GetHeight();
  const double pixels = 1 / std::max(std::hypot(toShading.a / width, toShading.b / height),
                                     std::hypot(toShading.c / width, toShading.d / height));
  const double step = std::max(std::hypot(toShading.a, toShading.b), std::hypot(toShading.c, toShading.d));
  const double detail = m_function ? m_function->GetFinestDetail() / step : 0;  // in pixels
  // Both limits exceed 1 here, so the stride is at least 1. If a unit domain is 800 pixels wide
  // and high, 800 / 64 is 12.5; a finest detail of 0.05 spans 40 pixels, and the stride becomes
  // 12. A detail of 0 leaves it at 1, and then each pixel inside is evaluated.
  if (pixels > LeastNodes && detail > 1)
    m_stride = static_cast<int>(std::min({pixels / LeastNodes, detail, LongestStride}));
}

CType1ShadingPatternGenerator::~CType1ShadingPatternGenerator() = default;

bool CType1ShadingPatternGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  if (!m_function || m_function->GetInputCount() != 2) return false;
  const SWalk walk = GetWalk(x, y);
  m_samples.resize(length * m_transform.GetSourceComponents() + REN::RowPadding);
  for (int i = 0; i < length; ++i) m_inside[i] = m_domain.Contains(walk.At(i)) ? 255 : 0;
  // The domain is convex, so only the ends of a span can lie outside.
  int first = 0, last = length - 1;
  while (first <= last && !m_inside[first]) ++first;
  while (first < last && !m_inside[last]) --last;
  if (first <= last) Evaluate(walk.At(first), GetSample(first));
  for (int next; first < last; first = next) {
    // Columns count from device x 0, not from the span, so neighbouring rows meet the same nodes.
    // With a stride of 12 and x = 100, the first column is 9 at x = 108, which is pixel 8 of the
    // span.
    const int column = (x + first) / m_stride + 1;
    next = std::min(column * m_stride - x, last);
    // The last pixel need not lie on a column, so it is evaluated itself, like one whose nodes
    // fail.
    if (next == last || !FillFromNodes(column, y, GetSample(next))) Evaluate(walk.At(next), GetSample(next));
    FillBetween(walk, first, next);
  }
  // Samples outside the domain may be left over from earlier spans; the mask hides them or the
  // background replaces them.
  m_transform.Convert(m_samples.data(), m_colors, length);
  pixels = AddBackground(length);
  return true;
}

Byte* CType1ShadingPatternGenerator::GetSample(int pixel) {
  return &m_samples[pixel * m_transform.GetSourceComponents()];
}

void CType1ShadingPatternGenerator::Evaluate(const BSE::CPoint& point, Byte* sample) {
  const double input[2] = {point.x, point.y};
  m_function->Evaluate(input, m_values.data());
  m_transform.Quantize(m_values.data(), sample);
}

// Null outside the domain. It stays valid while the node above or below is fetched.
const Byte* CType1ShadingPatternGenerator::GetNode(int column, int row) {
  constexpr size_t KeptNodes = 512;
  m_nodes.resize(KeptNodes);
  // Column 9 uses slot 18 in even rows and 19 in odd ones. A newer node takes the slot over, and
  // columns 256 apart share it.
  SNode& node = m_nodes[(2 * size_t(column) + row % 2) % KeptNodes];
  if (node.column == column && node.row == row) return node.sample;
  const BSE::CPoint point = GetWalk(column * m_stride, row * m_stride).start;
  if (!m_domain.Contains(point)) return nullptr;
  node = {column, row};
  Evaluate(point, node.sample);
  return node.sample;
}

// For the pixel of row y in a column of the grid. False when the nodes above and below it are not alike.
bool CType1ShadingPatternGenerator::FillFromNodes(int column, int y, Byte* sample) {
  if (m_stride == 1 || y < 0) return false;
  const int n = m_transform.GetSourceComponents();
  // With a stride of 12, y = 50 lies between rows 4 and 5, at a share of 2 / 12.
  const Byte *from = GetNode(column, y / m_stride), *to = GetNode(column, y / m_stride + 1);
  if (!from || !to || !AreAlike(from, to, n)) return false;
  Interpolate(from, to, float(y % m_stride) / m_stride, sample, n);
  return true;
}

// Both ends must already hold samples. Only these are compared, so a change that comes and goes
// between them is not noticed; the stride, kept within the function's finest detail, limits that.
// A gap is at most 16 pixels, so halving ends after four levels.
void CType1ShadingPatternGenerator::FillBetween(const SWalk& walk, int first, int last) {
  const int distance = last - first, n = m_transform.GetSourceComponents();
  if (distance < 2) return;
  Byte* const from = GetSample(first);
  const Byte* const to = GetSample(last);
  if (AreAlike(from, to, n)) {
    const float step = 1.0f / distance;
    for (int i = 1; i < distance; ++i) Interpolate(from, to, i * step, from + i * n, n);
    return;
  }
  const int middle = first + distance / 2;
  Evaluate(walk.At(middle), GetSample(middle));
  FillBetween(walk, first, middle);
  FillBetween(walk, middle, last);
}

CTableShadingGenerator::CTableShadingGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                               const BSE::CRect& box, const BSE::CTransformMatrix& toShading,
                                               const DOC::CColor& background, const bool* extend,
                                               const SColorTable& colors)
    : CSmoothShadingGenerator(target, colorSpace, toShading, background),
      m_range{extend[0] ? -Endless : 0, extend[1] ? Endless : 1},
      m_box(box),
      m_table(colors) {}

bool CTableShadingGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  const SWalk walk = GetWalk(x, y);
  CMaskBuffer entries;
  FindEntries(walk, m_range, length, entries, m_inside);
  REN::LookUpColors(m_table.pixels, entries, m_colors, length, m_components);
  pixels = AddBackground(length);
  // The box is cut last, so it takes away the background as well.
  if (!m_box.IsEmpty()) CutToBox(walk, length, pixels);
  return true;
}

// The box is convex, so only the ends of a span can lie outside.
void CTableShadingGenerator::CutToBox(SWalk walk, int length, REN::SPixels& pixels) {
  // Here last is one past the end. When no pixel is in the box, first and last meet at the length,
  // and the whole span is cleared.
  int first = 0, last = length;
  while (first < last && !m_box.Contains(walk.At(first))) ++first;
  while (first < last && !m_box.Contains(walk.At(last - 1))) --last;
  if (last - first == length) return;
  // Without alpha, m_inside may still be the inverted mask from AddBackground, so it is set anew.
  if (!pixels.alpha) memset(m_inside, 255, length);
  memset(m_inside, 0, first);
  memset(m_inside + last, 0, length - last);
  pixels.alpha = m_inside;
}

CType2ShadingPatternGenerator::CType2ShadingPatternGenerator(const REN::ISurface& target, DOC::IColorSpace* colorSpace,
                                                             const BSE::CRect& box,
                                                             const BSE::CTransformMatrix& toShading,
                                                             const DOC::CColor& background, const double* coords,
                                                             const bool* extend, const SColorTable& colors)
    : CTableShadingGenerator(target, colorSpace, box, toShading, background, extend, colors),
      m_x(coords[0]),
      m_y(coords[1]) {
  // Dividing by the squared length makes t 0 at the first point and 1 at the second: from (0, 0)
  // to (10, 0) m_dx is 0.1, and x = 5 gives 0.5. When the points coincide t is 0 everywhere, so
  // the first colour fills all.
  const double dx = coords[2] - coords[0], dy = coords[3] - coords[1], square = dx * dx + dy * dy;
  m_dx = square > 0 ? dx / square : 0;
  m_dy = square > 0 ? dy / square : 0;
}

void CType2ShadingPatternGenerator::FindEntries(SWalk walk, SRange range, int length, Byte* entries,
                                                Byte* inside) const {
  const double start = (walk.start.x - m_x) * m_dx + (walk.start.y - m_y) * m_dy;
  const double step = walk.step.x * m_dx + walk.step.y * m_dy;
  FillEntries(length, entries, inside, [=](int i) { return range.Admit(start + i * step); });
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

// A point lies on the circles whose t solves a t² - 2 b t + c = 0, where b and c depend on the point. The largest t
// with a colour and a radius that is not negative is on top.
void CType3ShadingPatternGenerator::FindEntries(SWalk walk, SRange range, int length, Byte* entries,
                                                Byte* inside) const {
  // The radius r + t dr is not negative from t = -r / dr on when the circles grow, and up to there
  // when they shrink. With radii 10 and 5 the range ends at 2 at the latest, where the circle is a
  // point.
  if (m_dr > 0) range.low = std::max(range.low, -m_r / m_dr);
  if (m_dr < 0) range.high = std::min(range.high, -m_r / m_dr);
  walk.start = {walk.start.x - m_x, walk.start.y - m_y};
  const double a = m_dx * m_dx + m_dy * m_dy - m_dr * m_dr;
  const double startB = walk.start.x * m_dx + walk.start.y * m_dy + m_r * m_dr;
  const double stepB = walk.step.x * m_dx + walk.step.y * m_dy;
  auto getC = [walk, r = m_r](int i) { return walk.At(i).x * walk.At(i).x + walk.At(i).y * walk.At(i).y - r * r; };

  // The square term vanishes here, which leaves t = c / (2 b). For two equal circles b is 0
  // throughout, so they give no colour.
  if (std::fabs(a) <= 1e-12 * m_dr * m_dr) {  // one circle touches the other from within
    return FillEntries(length, entries, inside, [=](int i) {
      const double b = startB + i * stepB;
      return b != 0 ? range.Admit(getC(i) / (2 * b)) : NAN;
    });
  }
  FillEntries(length, entries, inside, [=, inverse = 1 / a](int i) {
    const double middle = (startB + i * stepB) * inverse;
    const double root = std::sqrt(middle * middle - getC(i) * inverse);  // NaN where no circle passes
    // If the larger root is below the range, so is the smaller; hence the choice needs a test
    // against high alone. Circles of radius 1 from (0, 0) to (4, 0) pass (2, 0) at 0.25 and 0.75,
    // and 0.75 is taken. At (4.5, 0) the roots are 0.875 and 1.375, so without extension 0.875 is.
    return range.Admit(middle + (middle + root <= range.high ? root : -root));
  });
}

}  // namespace PDF

/*
 * Turns the pixels of a drawn group into mask bytes, a span at a time. A sampler fetches the
 * group's pixels under the map, the subclass reduces them to one byte per pixel, and Transfer
 * passes these through a table computed once at construction. Results may lie in buffers of the
 * generator, which the next span overwrites.
 */
#include "render/paint/mask_generators.h"

#include <cstring>
#include <numeric>

#include "doc/color.h"
#include "pdf/function/function.h"
#include "render/raster/color.h"

namespace PDF {

bool TabulateTransfer(const CFunction* function, REN::Byte values[256]) {
  // The identity comes first, so the table is usable even when the answer is false.
  std::iota(values, values + 256, 0);
  if (!function || function->GetInputCount() != 1) return false;
  for (int i = 0; i < 256; ++i) {
    // A function may have several outputs; there is room for them all, but only the first counts.
    double input = i / 255.0, output[CFunction::MaxOutputs] = {};
    function->Evaluate(&input, output);
    values[i] = DOC::ToByte(output[0]);
  }
  return true;
}

CMaskValueSpanGenerator::CMaskValueSpanGenerator(const REN::ISurface* group, const REN::CSpanInterpolator& map,
                                                 const CFunction* transfer)
    : m_sampler(group, group, map, REN::ImageReduce), m_hasTransfer(TabulateTransfer(transfer, m_transfer)) {}

REN::SPixels CMaskValueSpanGenerator::Transfer(const REN::Byte* values, int length) {
  if (!m_hasTransfer) return {.alpha = values};
  // Works in place too, as when `values` is m_values: an entry is read before it is overwritten.
  for (int i = 0; i < length; ++i) m_values[i] = m_transfer[values[i]];
  return {.alpha = m_values};
}

bool CAlphaSpanGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  REN::SPixels group;
  if (!m_sampler.Generate(x, y, length, group)) return false;
  // A group without alpha is opaque throughout.
  if (!group.alpha) memset(m_values, 255, length);
  pixels = Transfer(group.alpha ? group.alpha : m_values, length);
  return true;
}

CLuminositySpanGenerator::CLuminositySpanGenerator(const REN::ISurface* group, const REN::CSpanInterpolator& map,
                                                   const CFunction* transfer, const double* backdrop)
    : CMaskValueSpanGenerator(group, map, transfer),
      m_components(group->GetComponentCount()),
      m_backdrop(REN::SColor(backdrop, m_components).value, m_components) {}

bool CLuminositySpanGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  REN::SPixels group;
  if (!m_sampler.Generate(x, y, length, group)) return false;
  if (group.alpha) {
    // The backdrop replaces what the last span left, then the group is laid over it: 200 at alpha
    // 128 over 0 gives about 100.
    REN::MixRow(m_colors, m_backdrop.bytes, true, 255u, length, m_components);
    REN::MixRow(m_colors, group.colors, false, group.alpha, length, m_components);
  }
  REN::ConvertToGray(group.alpha ? m_colors : group.colors, m_values, length, m_components);
  pixels = Transfer(m_values, length);
  return true;
}

}  // namespace PDF

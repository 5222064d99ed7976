/*
 * Turns spans of a painted group into mask bytes, taken either from the group's alpha or from the
 * luminosity of its colours over a backdrop. The transfer function is evaluated once for the 256
 * byte values, so Generate only looks results up. The spans handed out point to m_values, which
 * the next Generate on the same object overwrites.
 */
#include "render/raster/mask_generators.h"

#include <algorithm>

#include "doc/color.h"
#include "pdf/function/function.h"

namespace PDF {

using Byte = unsigned char;

CMaskValueSpanGenerator::CMaskValueSpanGenerator(const REN::ISurface* group, const REN::CSpanInterpolator& map,
                                                 const CFunction* transfer)
    : m_sampler(group, group, map, REN::ImageReduce) {
  for (int i = 0; i < 256; ++i) {
    m_transfer[i] = static_cast<Byte>(i);
    // Without a function of exactly one input the table stays the identity.
    if (!transfer || transfer->GetInputCount() != 1) continue;
    double input = i / 255.0, output[CFunction::kMaxOutputs] = {};
    transfer->Evaluate(&input, output);
    m_transfer[i] = DOC::ToByte(output[0]);
  }
}

bool CAlphaSpanGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  REN::SPixels group;
  if (!m_sampler.Generate(x, y, length, group)) return false;
  for (int i = 0; i < length; ++i) m_values[i] = m_transfer[group.alpha ? group.alpha[i] : 255];
  pixels = {nullptr, m_values, nullptr, false};
  return true;
}

CLuminositySpanGenerator::CLuminositySpanGenerator(const REN::ISurface* group, const REN::CSpanInterpolator& map,
                                                   const CFunction* transfer, const double* backdrop)
    : CMaskValueSpanGenerator(group, map, transfer), m_components(group->GetComponentCount()) {
  for (int i = 0; i < std::min(m_components, 4); ++i) m_backdrop[i] = DOC::ToByte(backdrop[i] + 0.5 / 255);
}

bool CLuminositySpanGenerator::Generate(int x, int y, int length, REN::SPixels& pixels) {
  REN::SPixels group;
  if (!m_sampler.Generate(x, y, length, group)) return false;
  const Byte* pixel = group.colors;
  for (int i = 0; i < length; ++i, pixel += m_components) {
    unsigned alpha = group.alpha ? group.alpha[i] : 255;
    // Full alpha shows the pixel, none the backdrop: backdrop 255 under pixel 0 with alpha 51
    // gives 255 * 204 / 255 = 204.
    auto value = [&](int c) { return REN::Div255(m_backdrop[c] * (255 - alpha) + pixel[c] * alpha); };
    unsigned light = value(0);
    // The weights add up to 1023, so white gives (255 * 1023 + 512) >> 10 = 255 and stays within
    // the table.
    if (m_components >= 3) light = (306 * light + 601 * value(1) + 116 * value(2) + 512) >> 10;
    if (m_components == 4) light = REN::Multiply(light, value(3));
    m_values[i] = m_transfer[light];
  }
  pixels = {nullptr, m_values, nullptr, false};
  return true;
}

}  // namespace PDF

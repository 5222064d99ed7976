// Soft-mask values from a drawn group: its alpha, or the luminosity of its colours over a backdrop.
#pragma once

#include "render/paint/image_span_generator.h"

namespace PDF {

class CFunction;

// What a transfer function makes of each byte. Anything that is no function of one value, and null, changes nothing:
// the answer is then false.
bool TabulateTransfer(const CFunction* function, REN::Byte values[256]);

class CMaskValueSpanGenerator : public REN::ISpanGenerator {
public:
  // `transfer` is used only here and may be null.
  CMaskValueSpanGenerator(const REN::ISurface* group, const REN::CSpanInterpolator& map, const CFunction* transfer);

protected:
  // The values after the transfer function; they may lie in m_values.
  REN::SPixels Transfer(const REN::Byte* values, int length);

  REN::CImageSpanGenerator m_sampler;
  CMaskBuffer m_values;

private:
  REN::Byte m_transfer[256];
  bool m_hasTransfer;
};

class CAlphaSpanGenerator : public CMaskValueSpanGenerator {
public:
  using CMaskValueSpanGenerator::CMaskValueSpanGenerator;
  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;
};

class CLuminositySpanGenerator : public CMaskValueSpanGenerator {
public:
  // The backdrop has the group's components, 0 to 1 each, 1 being light (also for four components).
  CLuminositySpanGenerator(const REN::ISurface* group, const REN::CSpanInterpolator& map, const CFunction* transfer,
                           const double* backdrop);
  bool Generate(int x, int y, int length, REN::SPixels& pixels) override;

private:
  int m_components;
  REN::SSolidBlock m_backdrop;
  CColorBuffer m_colors;
};

}  // namespace PDF

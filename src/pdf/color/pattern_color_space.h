// The space in which patterns are chosen. An uncoloured pattern takes its colour from the space below.
#pragma once

#include "pdf/color/color_space.h"

namespace PDF {

class CPatternColorSpace : public CColorSpace {
public:
  // A null object gives the space for coloured patterns.
  CPatternColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::kPattern; }
  const char* GetName() const override { return "Pattern"; }
  CColorSpace* GetBaseColorSpace() const override { return m_base; }

  // Everything else is what the space below answers, or nothing.
  int GetNumberOfComponents() const override { return m_base ? m_base->GetNumberOfComponents() : 0; }
  const char* GetComponentName(int index) const override { return m_base ? m_base->GetComponentName(index) : nullptr; }
  bool IsGray() const override { return m_base && m_base->IsGray(); }
  bool IsColor() const override { return m_base && m_base->IsColor(); }
  bool ToRGB(const double* color, double* rgb) override { return m_base && m_base->ToRGB(color, rgb); }
  bool ToCMYK(const double* color, double* cmyk) override { return m_base && m_base->ToCMYK(color, cmyk); }
  bool ToGray(const double* color, double* gray) override { return m_base && m_base->ToGray(color, gray); }
  bool SamplesToRGB(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format) override {
    return m_base && m_base->SamplesToRGB(source, target, count, format);
  }
  bool SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) override {
    return m_base && m_base->SamplesToCMYK(source, target, count);
  }
  bool SamplesToGray(const unsigned char* source, unsigned char* target, int count) override {
    return m_base && m_base->SamplesToGray(source, target, count);
  }

private:
  CColorSpace* m_base = nullptr;
};

}  // namespace PDF

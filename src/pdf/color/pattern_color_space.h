// The space in which patterns are chosen. An uncoloured pattern takes its colour from the space below.
#pragma once

#include "pdf/color/color_space.h"

namespace PDF {

class CPatternColorSpace : public CColorSpace {
public:
  // A null object gives the space for coloured patterns.
  CPatternColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::Pattern; }
  const char* GetName() const override { return "Pattern"; }
  CColorSpace* GetBaseColorSpace() const override { return m_base; }

  // Everything else is what the space below answers, or nothing.
  int GetNumberOfComponents() const override { return m_base ? m_base->GetNumberOfComponents() : 0; }
  const char* GetComponentName(int index) const override { return m_base ? m_base->GetComponentName(index) : nullptr; }
  bool IsGray() const override { return m_base && m_base->IsGray(); }
  bool IsColor() const override { return m_base && m_base->IsColor(); }
  bool ConvertColor(const double* color, double* result, DOC::ESampleFormat format) override {
    return m_base && m_base->ConvertColor(color, result, format);
  }
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                      DOC::ESampleFormat format) override {
    return m_base && m_base->ConvertSamples(source, target, count, format);
  }

private:
  CColorSpacePtr m_base;
};

}  // namespace PDF

// A space with an ICC profile of its own. Where the profile can't be used, the alternate space converts in its place.
#pragma once

#include "pdf/color/color_space.h"

namespace PDF {

class CICCBasedColorSpace : public CColorSpace, public virtual DOC::IICCBasedColorSpace {
public:
  CICCBasedColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::ICCBased; }
  const char* GetName() const override { return "ICCBased"; }
  int GetNumberOfComponents() const override { return m_components; }
  const char* GetComponentName(int index) const override {
    return m_alternate ? m_alternate->GetComponentName(index) : nullptr;
  }
  bool IsGray() const override { return m_components == 1; }
  bool IsColor() const override { return m_components > 1; }

  const DOC::CColorProfile* GetProfile() const override;
  BSE::CObjectPtr<BSE::IStream> GetProfileStream() const override;
  CColorSpace* GetAlternateColorSpace() const override { return m_alternate; }
  // One with another number of components is refused.
  void SetAlternateColorSpace(CColorSpace* space);

  bool ConvertColor(const double* color, double* result, DOC::ESampleFormat format) override;
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                      DOC::ESampleFormat format) override;

private:
  void ReadProfile(const CObjectPtr& stream);
  void ChooseRanges(const CObjectPtr& stream);
  bool CanConvertTo(DOC::ESampleFormat format);
  // The space that converts to the format in place of this one; null when the profile does it.
  CColorSpace* GetStandIn(DOC::ESampleFormat format);

  int m_components = 0;
  CColorSpacePtr m_alternate;
  CColorSpace* m_device = nullptr;  // the device space that has the very same profile
};

}  // namespace PDF

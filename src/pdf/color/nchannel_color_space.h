// DeviceN colorants that are described one by one (subtype NChannel). The tint transform of the array isn't used: every
// colorant has a space of its own, and the inks are mixed here.
#pragma once

#include <memory>
#include <string>
#include <vector>

#include "pdf/color/tint_color_space.h"

namespace PDF {

class CNChannelColorSpace : public CColorSpace, public virtual DOC::INChannelColorSpace {
public:
  CNChannelColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::kDeviceN; }
  const char* GetName() const override { return "DeviceN"; }
  int GetNumberOfComponents() const override { return static_cast<int>(m_names.size()); }
  const char* GetComponentName(int index) const override { return GetColorantName(index); }
  bool IsGray() const override { return m_alternate && m_alternate->IsGray(); }
  bool IsColor() const override { return m_alternate && m_alternate->IsColor(); }
  CColorSpace* GetAlternateColorSpace() const override { return m_alternate; }

  const char* GetColorantName(int index) const override;
  DOC::IFunction* GetTintTransform() const override { return m_tintTransform; }
  void SetTintTransform(DOC::IFunction* function) { m_tintTransform = function; }
  BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>>> CreateColorantExtractor() override;
  CColorSpace* GetProcessColorSpace() const override { return m_process; }
  void SetProcessColorSpace(CColorSpace* space) { m_process = space; }
  const char* GetProcessComponentName(int index) const override;
  void AddColorant(DOC::ISeparationColorSpace* separation) override;

  bool ToRGB(const double* color, double* rgb) override;
  bool ToCMYK(const double* color, double* cmyk) override;
  bool ToGray(const double* color, double* gray) override;
  bool CopySamples(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToRGB(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format) override;
  bool SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToGray(const unsigned char* source, unsigned char* target, int count) override;

private:
  struct CColorant {
    int component = -1;               // of the process space, or
    CColorSpace* space = nullptr;     // the spot colour; null: contributes nothing
    std::vector<unsigned char> inks;  // CMYK of each tint, once it is asked for
    std::vector<uint16_t> light;      // XYZ of each tint
  };

  void ReadColorants(const CObjectPtr& colorants, const CObjectPtr& components);
  // The process colorants of a row, as samples of the process space; null when there are none.
  const unsigned char* GetProcessRow(const unsigned char* source, int count);
  bool MixLight(const unsigned char* source, unsigned char* target, int count);
  // A row of CMYK; null when a colorant can't be converted.
  const unsigned char* GetInkRow(const unsigned char* source, int count);

  std::vector<std::string> m_names;
  std::vector<CColorant> m_colorants;
  CColorSpace* m_alternate = nullptr;
  CColorSpace* m_process = nullptr;
  bool m_hasProcess = false;  // some colorant is a process component
  bool m_mixesInks;           // the alternate is CMYK; otherwise light is mixed
  CColorantMap m_spots;
  std::unique_ptr<DOC::CColorTransform> m_lightToAlternate;
  std::vector<unsigned char> m_row, m_processRow;
  DOC::IFunction* m_tintTransform = nullptr;
};

}  // namespace PDF

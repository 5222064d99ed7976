// DeviceN colorants that are described one by one (subtype NChannel). The tint transform of the array isn't used: the
// process colorants go through their space together, and the spot colours are printed over that.
#pragma once

#include <vector>

#include "pdf/color/tint_color_space.h"

namespace PDF {

class CNChannelColorSpace : public CDeviceNColorSpace {
public:
  CNChannelColorSpace(CDocument* document, const CObjectPtr& object);

  CColorSpace* GetProcessColorSpace() const override { return m_namedProcess; }
  const char* GetProcessComponentName(int index) const override;
  void ReplaceParts(const std::function<CColorSpace*(CColorSpace*)>& replace) override;

  bool ConvertColor(const double* color, double* result, DOC::ESampleFormat format) override;
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                      DOC::ESampleFormat format) override;
  bool CopySamples(const unsigned char* source, unsigned char* target, int count) override;

private:
  // Colorants that are neither contribute nothing.
  struct SProcessColorant {
    int index, component;
  };
  struct SSpotColorant {
    int index;
    CColorSpacePtr space;
  };

  void SortColorants(const CObjectPtr& attributes);
  double GetUnprinted() const;
  bool ConvertProcess(const double* color, double* result, DOC::ESampleFormat format);
  bool ConvertProcess(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format);
  bool ConvertSpot(const SSpotColorant& spot, const unsigned char* source, unsigned char* target, int count,
                   DOC::ESampleFormat format);
  bool MixInks(const unsigned char* source, unsigned char* target, int count);
  bool MixLight(const unsigned char* source, unsigned char* target, int count);

  CColorSpacePtr m_namedProcess;  // as the attributes name it
  CColorSpacePtr m_process;       // that, or else the alternate; DeviceCMYK when no colorant belongs to it
  std::vector<SProcessColorant> m_processColorants;
  std::vector<SSpotColorant> m_spots;
  std::unique_ptr<DOC::CColorTransform> m_lightToAlternate;
};

}  // namespace PDF

// Colorants that a screen can't show: Separation (one) and DeviceN (up to 32). A tint transform turns their tints into
// a colour of the alternate space, which converts it further.
#pragma once

#include <functional>
#include <map>
#include <memory>
#include <string>
#include <vector>

#include "doc/extractor.h"
#include "doc/function.h"
#include "pdf/color/color_space.h"
#include "pdf/color/sample_tables.h"

namespace PDF {

class CFunction;

// What both have in common.
class CTintColorSpace : public CColorSpace, public virtual DOC::ITintColorSpace {
public:
  ~CTintColorSpace() override;

  int GetNumberOfComponents() const override { return static_cast<int>(m_names.size()); }
  const char* GetComponentName(int index) const override;
  bool IsGray() const override { return m_alternate && m_alternate->IsGray(); }
  bool IsColor() const override { return m_alternate && m_alternate->IsColor(); }
  CColorSpace* GetAlternateColorSpace() const override { return m_alternate; }
  DOC::IFunction* GetTintTransform() const override { return m_tintTransform; }
  void SetTintTransform(DOC::IFunction* function) { m_tintTransform = function; }

  // Without a tint transform every colour is the alternate's zero.
  bool ConvertColor(const double* color, double* result, DOC::ESampleFormat format) override;
  bool ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                      DOC::ESampleFormat format) override;
  bool CopySamples(const unsigned char* source, unsigned char* target, int count) override;

protected:
  CTintColorSpace(CDocument* document, const CObjectPtr& object, std::vector<std::string> names);

  // Keeps the transform only if it has the inputs of this space and the outputs of its alternate.
  bool SetTransform(std::unique_ptr<CFunction> transform);

  CColorSpacePtr m_alternate;

private:
  bool ConvertThroughAlternate(const unsigned char* source, unsigned char* target, int count,
                               DOC::ESampleFormat format);

  std::vector<std::string> m_names;
  std::unique_ptr<CFunction> m_transform;
  BSE::CObjectPtr<DOC::IFunction> m_tintTransform;
  std::vector<unsigned char> m_row;  // in samples of the alternate
  CSampleTables m_converted;         // for a single colorant
};

class CSeparationColorSpace : public CTintColorSpace, public virtual DOC::ISeparationColorSpace {
public:
  // Without a tint transform that fits, the space has no alternate and converts nothing.
  CSeparationColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::Separation; }
  const char* GetName() const override { return "Separation"; }
  const char* GetColorantName() const override { return GetComponentName(0); }
  CColorSpace* GetTintTransformSpace() override;

private:
  bool IsAllOrNone() const;

  CColorSpacePtr m_writtenAlternate;  // of All and None, once it has been asked for
};

class CDeviceNColorSpace : public CTintColorSpace, public virtual DOC::INChannelColorSpace {
public:
  static constexpr int Attributes = 4;  // their place in the array

  CDeviceNColorSpace(CDocument* document, const CObjectPtr& object) : CDeviceNColorSpace(document, object, object[3]) {}

  DOC::EColorFamily GetFamily() const override { return DOC::DeviceN; }
  const char* GetName() const override { return "DeviceN"; }
  const char* GetColorantName(int index) const override { return GetComponentName(index); }
  // The space must outlive the result.
  BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>>> CreateColorantExtractor() override;
  CColorSpace* GetProcessColorSpace() const override { return nullptr; }
  const char* GetProcessComponentName(int) const override { return nullptr; }
  void AddColorant(DOC::ISeparationColorSpace* separation) override;
  // Puts what the function answers in the place of the process space and of each colorant's; the object stays as it is.
  virtual void ReplaceParts(const std::function<CColorSpace*(CColorSpace*)>& replace);

protected:
  CDeviceNColorSpace(CDocument* document, const CObjectPtr& object, const CObjectPtr& transform);

private:
  std::map<std::string, BSE::CObjectPtr<CSeparationColorSpace>> m_colorants;
};

}  // namespace PDF

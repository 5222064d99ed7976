// Colorants that a screen can't show: Separation (one) and DeviceN (up to 32). A tint transform turns their tints into
// a colour of the alternate space, which converts it further.
#pragma once

#include <map>
#include <memory>
#include <string>
#include <vector>

#include "doc/extractor.h"
#include "pdf/color/color_space.h"

namespace PDF {

class CFunction;

// What both have in common.
class CTintColorSpace : public CColorSpace {
public:
  ~CTintColorSpace() override;

  bool IsGray() const override { return m_alternate && m_alternate->IsGray(); }
  bool IsColor() const override { return m_alternate && m_alternate->IsColor(); }
  CColorSpace* GetAlternateColorSpace() const override { return m_alternate; }
  bool ToRGB(const double* color, double* rgb) override;
  bool ToCMYK(const double* color, double* cmyk) override;
  bool ToGray(const double* color, double* gray) override;
  bool CopySamples(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToRGB(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format) override;
  bool SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) override;
  bool SamplesToGray(const unsigned char* source, unsigned char* target, int count) override;

protected:
  CTintColorSpace(CDocument* document, const CObjectPtr& object);

  // Keeps the transform if it has the inputs of this space and the outputs of its alternate.
  void SetTransform(std::unique_ptr<CFunction> transform, int inputs);
  bool HasTransform() const { return m_transform != nullptr; }

  CColorSpace* m_alternate = nullptr;

private:
  DOC::CColor GetAlternateColor(const double* color) const;
  bool Convert(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format, int size);
  // A row in samples of the alternate space, all zero without a transform.
  const unsigned char* GetAlternateRow(const unsigned char* source, int count);
  bool ConvertAlternate(const unsigned char* row, unsigned char* target, int count, DOC::ESampleFormat format);

  std::unique_ptr<CFunction> m_transform;
  std::vector<unsigned char> m_row;
  std::vector<unsigned char> m_converted[DOC::kFormatCount];  // for one colorant: the result of each tint
};

class CSeparationColorSpace : public CTintColorSpace, public virtual DOC::ISeparationColorSpace {
public:
  CSeparationColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::kSeparation; }
  const char* GetName() const override { return "Separation"; }
  int GetNumberOfComponents() const override { return 1; }
  const char* GetComponentName(int index) const override { return index == 0 ? m_name.c_str() : nullptr; }
  bool IsGray() const override { return HasTransform() && CTintColorSpace::IsGray(); }
  bool IsColor() const override { return HasTransform() && CTintColorSpace::IsColor(); }
  const char* GetColorantName() const override { return m_name.c_str(); }
  CColorSpace* GetAlternateColorSpace() const override { return m_alternate; }
  DOC::IFunction* GetTintTransform() const override { return m_tintTransform; }
  void SetTintTransform(DOC::IFunction* function) { m_tintTransform = function; }

private:
  std::string m_name;
  DOC::IFunction* m_tintTransform = nullptr;  // kept by the document adapter that set it
};

using CColorantMap = std::map<std::string, BSE::CObjectPtr<CSeparationColorSpace>>;

class CDeviceNColorSpace : public CTintColorSpace, public virtual DOC::INChannelColorSpace {
public:
  CDeviceNColorSpace(CDocument* document, const CObjectPtr& object);

  DOC::EColorFamily GetFamily() const override { return DOC::kDeviceN; }
  const char* GetName() const override { return "DeviceN"; }
  int GetNumberOfComponents() const override { return static_cast<int>(m_names.size()); }
  const char* GetComponentName(int index) const override { return GetColorantName(index); }
  const char* GetColorantName(int index) const override;
  CColorSpace* GetAlternateColorSpace() const override { return m_alternate; }
  DOC::IFunction* GetTintTransform() const override { return m_tintTransform; }
  void SetTintTransform(DOC::IFunction* function) { m_tintTransform = function; }
  BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>>> CreateColorantExtractor() override;
  DOC::IColorSpace* GetProcessColorSpace() const override { return nullptr; }
  const char* GetProcessComponentName(int) const override { return nullptr; }
  void AddColorant(DOC::ISeparationColorSpace* separation) override;

private:
  std::vector<std::string> m_names;
  CColorantMap m_colorants;
  DOC::IFunction* m_tintTransform = nullptr;
};

// Goes through the colorants of a space, which must outlive it.
class CSpotColorantExtractor : public BSE::CObject,
                               public DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>> {
public:
  explicit CSpotColorantExtractor(const CColorantMap& colorants) : m_colorants(colorants), m_next(colorants.begin()) {}
  void Reset() override { m_next = m_colorants.begin(); }
  BSE::CObjectPtr<DOC::ISeparationColorSpace> GetNext() override;

private:
  const CColorantMap& m_colorants;
  CColorantMap::const_iterator m_next;
};

// Names of colorants; more than a colour can hold give none.
std::vector<std::string> ReadColorantNames(const CObjectPtr& names);
// The Separation spaces of a "Colorants" dictionary.
CColorantMap ReadColorants(CDocument* document, const CObjectPtr& colorants);

}  // namespace PDF

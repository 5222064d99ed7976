#include "pdf/color/tint_color_space.h"

#include <algorithm>

#include "pdf/color/lookup.h"
#include "pdf/document/document.h"
#include "pdf/function/function.h"
#include "pdf/object/direct_object.h"

namespace PDF {
namespace {

// All colorants at once, or none: black ink, or nothing.
class CSpecialTint : public CFunction {
public:
  explicit CSpecialTint(double black) : CFunction(1, 4), m_black(black) {}
  void Evaluate(const double* input, double* output) const override {
    std::fill(output, output + 3, 0.0);
    output[3] = m_black * std::clamp(input[0], 0.0, 1.0);
  }

private:
  double m_black;
};

}  // namespace

CTintColorSpace::CTintColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()), CColorSpace(document, object) {}

CTintColorSpace::~CTintColorSpace() = default;

void CTintColorSpace::SetTransform(std::unique_ptr<CFunction> transform, int inputs) {
  if (transform && m_alternate && transform->GetInputCount() == inputs &&
      transform->GetOutputCount() == m_alternate->GetNumberOfComponents())
    m_transform = std::move(transform);
}

DOC::CColor CTintColorSpace::GetAlternateColor(const double* color) const {
  DOC::CColor alternate;
  alternate.SetCount(m_alternate->GetNumberOfComponents());
  if (m_transform) m_transform->Evaluate(color, alternate.GetComponents());
  return alternate;
}

bool CTintColorSpace::ToRGB(const double* color, double* rgb) {
  return m_alternate && m_alternate->ToRGB(GetAlternateColor(color).GetComponents(), rgb);
}
bool CTintColorSpace::ToCMYK(const double* color, double* cmyk) {
  return m_alternate && m_alternate->ToCMYK(GetAlternateColor(color).GetComponents(), cmyk);
}
bool CTintColorSpace::ToGray(const double* color, double* gray) {
  return m_alternate && m_alternate->ToGray(GetAlternateColor(color).GetComponents(), gray);
}

bool CTintColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  if (!m_alternate || !m_transform) return false;
  m_transform->EvaluateSamples(source, GetRanges(), target, m_alternate->GetRanges(), count);
  return true;
}

const unsigned char* CTintColorSpace::GetAlternateRow(const unsigned char* source, int count) {
  m_row.assign(size_t(count) * m_alternate->GetNumberOfComponents(), 0);
  CopySamples(source, m_row.data(), count);
  return m_row.data();
}

bool CTintColorSpace::ConvertAlternate(const unsigned char* row, unsigned char* target, int count,
                                       DOC::ESampleFormat format) {
  switch (format) {
    case DOC::kFormatXYZ:
      return m_alternate->SamplesToXYZ(row, target, count);
    case DOC::kFormatCMYK:
      return m_alternate->SamplesToCMYK(row, target, count);
    case DOC::kFormatGray:
      return m_alternate->SamplesToGray(row, target, count);
    default:
      return m_alternate->SamplesToRGB(row, target, count, format);
  }
}

bool CTintColorSpace::Convert(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format,
                              int size) {
  if (!m_alternate) return false;
  if (GetNumberOfComponents() != 1) return ConvertAlternate(GetAlternateRow(source, count), target, count, format);
  auto& table = m_converted[format];
  if (table.empty()) {
    if (count < 16) return ConvertAlternate(GetAlternateRow(source, count), target, count, format);
    unsigned char tints[256];
    for (int i = 0; i < 256; ++i) tints[i] = static_cast<unsigned char>(i);
    std::vector<unsigned char> converted(256 * size);
    if (!ConvertAlternate(GetAlternateRow(tints, 256), converted.data(), 256, format)) return false;
    table = std::move(converted);
  }
  LookUp(table.data(), size, source, target, count);
  return true;
}

bool CTintColorSpace::SamplesToXYZ(const unsigned char* source, unsigned char* target, int count) {
  return Convert(source, target, count, DOC::kFormatXYZ, 6);
}
bool CTintColorSpace::SamplesToRGB(const unsigned char* source, unsigned char* target, int count,
                                   DOC::ESampleFormat format) {
  return Convert(source, target, count, format, format == DOC::kFormatRGB ? 3 : 4);
}
bool CTintColorSpace::SamplesToCMYK(const unsigned char* source, unsigned char* target, int count) {
  return Convert(source, target, count, DOC::kFormatCMYK, 4);
}
bool CTintColorSpace::SamplesToGray(const unsigned char* source, unsigned char* target, int count) {
  return Convert(source, target, count, DOC::kFormatGray, 1);
}

CSeparationColorSpace::CSeparationColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()), CTintColorSpace(document, object) {
  if (const char* name = object[1]->GetName()) m_name = name;
  if (m_name == "All" || m_name == "None") {
    m_alternate = document->GetStandardColorSpace(DOC::kDeviceCMYK);
    SetTransform(std::make_unique<CSpecialTint>(m_name == "All" ? 1.0 : 0.0), 1);
    return;
  }
  m_alternate = Create(document, object[2]);
  auto transform = CFunction::Create(object[3]);
  if (!m_alternate && transform) {
    int outputs = transform->GetOutputCount();
    m_alternate = GetDeviceColorSpace(document, outputs == 1   ? "G"
                                                : outputs == 3 ? "RGB"
                                                : outputs == 4 ? "CMYK"
                                                               : nullptr);
  }
  SetTransform(std::move(transform), 1);
  if (!HasTransform()) m_alternate = nullptr;  // nothing can be converted
}

CDeviceNColorSpace::CDeviceNColorSpace(CDocument* document, const CObjectPtr& object)
    : DOC::CColorSpace(document->GetColorManagement()),
      CTintColorSpace(document, object),
      m_names(ReadColorantNames(object[1])) {
  m_alternate = Create(document, object[2]);
  SetTransform(CFunction::Create(object[3]), GetNumberOfComponents());
  m_colorants = ReadColorants(document, object[4]["Colorants"]);
}

const char* CDeviceNColorSpace::GetColorantName(int index) const {
  return index >= 0 && index < GetNumberOfComponents() ? m_names[index].c_str() : nullptr;
}

BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>>>
CDeviceNColorSpace::CreateColorantExtractor() {
  return new CSpotColorantExtractor(m_colorants);
}

void CDeviceNColorSpace::AddColorant(DOC::ISeparationColorSpace* separation) {
  auto space = dynamic_cast<CSeparationColorSpace*>(separation);
  if (!space) return;
  m_colorants[space->GetColorantName()] = space;
  if (!m_object->IsArray()) return;
  CObjectPtr attributes = m_object[4];
  if (!attributes->IsDictionary()) {
    attributes = new CDictionaryObject;
    attributes->AddEntry("Subtype", new CNameObject("DeviceN"));
    m_object->SetSize(5);
    m_object->SetAt(4, attributes);
  }
  CObjectPtr colorants = attributes["Colorants"];
  if (!colorants->IsDictionary()) {
    colorants = new CDictionaryObject;
    attributes->AddEntry("Colorants", colorants);
  }
  colorants->AddEntry(space->GetColorantName(), space->GetObject());
}

BSE::CObjectPtr<DOC::ISeparationColorSpace> CSpotColorantExtractor::GetNext() {
  if (m_next == m_colorants.end()) return nullptr;
  return (m_next++)->second.Get();
}

std::vector<std::string> ReadColorantNames(const CObjectPtr& names) {
  std::vector<std::string> result;
  if (names->GetSize() > DOC::CColor::kMaxComponents) return result;
  for (int i = 0; i < names->GetSize(); ++i) {
    const char* name = names[i]->GetName();
    result.emplace_back(name ? name : "");
  }
  return result;
}

CColorantMap ReadColorants(CDocument* document, const CObjectPtr& colorants) {
  CColorantMap result;
  if (!colorants->IsDictionary()) return result;
  for (int i = colorants->GetBegin(); i != colorants->GetEnd(); i = colorants->GetNext(i))
    if (auto space = dynamic_cast<CSeparationColorSpace*>(CColorSpace::Create(document, colorants->GetValue(i))))
      result[colorants->GetKey(i)] = space;
  return result;
}

}  // namespace PDF

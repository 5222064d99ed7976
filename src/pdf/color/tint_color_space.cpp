/*
 * Turns tints of colorants into colours of an alternate space, which converts them further. The
 * constructors set up the alternate first and the tint function second, because the function is
 * checked against the alternate. Single colours go through the function one by one and rows go
 * through a scratch row, while spaces of one component look their pixels up in a table of all 256
 * tints. DeviceN also keeps a map of separations, which extractors walk and AddColorant extends
 * together with the object.
 */
#include "pdf/color/tint_color_space.h"

#include <algorithm>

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
    // The tint scales black alone: for All a tint of 0.4 gives 0, 0, 0, 0.4. For None m_black is
    // 0, so no tint leaves any ink.
    output[3] = m_black * DOC::ToUnit(input[0]);
  }

private:
  double m_black;
};

class CSpotColorantExtractor : public BSE::CObject,
                               public DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>> {
public:
  using CColorants = std::map<std::string, BSE::CObjectPtr<CSeparationColorSpace>>;

  // The map is held by reference, and erasing the entry that m_next stands on would break the next
  // call. Null from GetNext marks the end, which is why the map must not hold null spaces.
  explicit CSpotColorantExtractor(const CColorants& colorants) : m_colorants(colorants), m_next(colorants.begin()) {}
  void Reset() override { m_next = m_colorants.begin(); }
  BSE::CObjectPtr<DOC::ISeparationColorSpace> GetNext() override {
    return m_next == m_colorants.end() ? nullptr : (m_next++)->second.Get();
  }

private:
  const CColorants& m_colorants;
  CColorants::const_iterator m_next;
};

// GetName can answer null, from which no string may be built. Anything but a name becomes an empty
// one, so that it still counts as a component.
std::string ReadName(const CObjectPtr& name) { return name->IsName() ? name->GetName() : ""; }

// More than a colour can hold give none.
std::vector<std::string> ReadNames(const CObjectPtr& array) {
  std::vector<std::string> names;
  if (array->GetSize() > DOC::CColor::MaxComponents) return names;
  for (int i = 0; i < array->GetSize(); ++i) names.push_back(ReadName(array[i]));
  return names;
}

}  // namespace

CTintColorSpace::CTintColorSpace(CDocument* document, const CObjectPtr& object, std::vector<std::string> names)
    : CColorSpace(document, object), m_names(std::move(names)) {}

CTintColorSpace::~CTintColorSpace() = default;

const char* CTintColorSpace::GetComponentName(int index) const {
  // The cast turns a negative index into a huge one, so that one comparison refuses both ends: -1
  // gives null just like an index past the last name.
  return static_cast<size_t>(index) < m_names.size() ? m_names[index].c_str() : nullptr;
}

bool CTintColorSpace::SetTransform(std::unique_ptr<CFunction> transform) {
  // m_alternate has to be set before this. A refused function leaves an earlier one in place, and
  // the result tells whether the space has a function at all, not whether this one was taken.
  if (transform && m_alternate && transform->GetInputCount() == GetNumberOfComponents() &&
      transform->GetOutputCount() == m_alternate->GetNumberOfComponents())
    m_transform = std::move(transform);
  return m_transform != nullptr;
}

bool CTintColorSpace::ConvertColor(const double* color, double* result, DOC::ESampleFormat format) {
  double alternate[DOC::CColor::MaxComponents] = {};
  if (m_transform) m_transform->Evaluate(color, alternate);
  return m_alternate && m_alternate->ConvertColor(alternate, result, format);
}

bool CTintColorSpace::CopySamples(const unsigned char* source, unsigned char* target, int count) {
  // SetTransform keeps a function only when there is an alternate, so m_alternate needs no test of
  // its own here. The target must have room for count times the alternate's components.
  if (m_transform) m_transform->EvaluateSamples(source, GetRanges(), target, m_alternate->GetRanges(), count);
  return m_transform != nullptr;
}

bool CTintColorSpace::ConvertThroughAlternate(const unsigned char* source, unsigned char* target, int count,
                                              DOC::ESampleFormat format) {
  // One byte for each component of the alternate: 100 pixels over a CMYK alternate need 400.
  m_row.resize(size_t(count) * m_alternate->GetNumberOfComponents());
  CopySamples(source, m_row.data(), count);
  return m_alternate->ConvertSamples(m_row.data(), target, count, format);
}

bool CTintColorSpace::ConvertSamples(const unsigned char* source, unsigned char* target, int count,
                                     DOC::ESampleFormat format) {
  if (!m_alternate) return false;
  // A table works only where one byte is the whole pixel; two components would already need 65536
  // entries. A lone pixel is converted directly, since filling 256 entries for it would cost more.
  if (GetNumberOfComponents() > 1 || count == 1) return ConvertThroughAlternate(source, target, count, format);
  return m_converted.Convert(source, target, count, format, [&](const unsigned char* tints, unsigned char* table) {
    return ConvertThroughAlternate(tints, table, CSampleTables::Entries, format);
  });
}

CSeparationColorSpace::CSeparationColorSpace(CDocument* document, const CObjectPtr& object)
    : CTintColorSpace(document, object, {ReadName(object[1])}) {
  if (IsAllOrNone()) {
    m_alternate = document->GetStandardColorSpace(DOC::DeviceCMYK);
    SetTransform(std::make_unique<CSpecialTint>(EqualsName(object[1], "All") ? 1.0 : 0.0));
    return;
  }
  m_alternate = CreateAlternate(object[2]);
  auto transform = CFunction::Create(object[3]);
  // The number of outputs picks a device space when the alternate can't be made. It has to be read
  // here, before the function is moved away.
  if (!m_alternate && transform) m_alternate = GetDeviceColorSpace(document, transform->GetOutputCount());
  if (!SetTransform(std::move(transform))) m_alternate = nullptr;
}

bool CSeparationColorSpace::IsAllOrNone() const {
  return EqualsName(m_object[1], "All") || EqualsName(m_object[1], "None");
}

CColorSpace* CSeparationColorSpace::GetTintTransformSpace() {
  if (!IsAllOrNone()) return m_alternate;
  // Conversion of All and None uses DeviceCMYK, but the function written in the object gives
  // colours of the written alternate, so that one is made on demand.
  if (!m_writtenAlternate) m_writtenAlternate = CreateAlternate(m_object[2]);
  return m_writtenAlternate;
}

CDeviceNColorSpace::CDeviceNColorSpace(CDocument* document, const CObjectPtr& object, const CObjectPtr& transform)
    : CTintColorSpace(document, object, ReadNames(object[1])) {
  m_alternate = CreateAlternate(object[2]);
  SetTransform(CFunction::Create(transform));
  const CObjectPtr colorants = object[Attributes]["Colorants"];
  // Entries that don't become a separation are left out, so no null gets into the map.
  for (int i = colorants->GetBegin(); i != colorants->GetEnd(); i = colorants->GetNext(i))
    if (auto space = dynamic_cast<CSeparationColorSpace*>(Create(document, colorants->GetValue(i))))
      m_colorants[colorants->GetKey(i)] = space;
}

BSE::CObjectPtr<DOC::IExtractor<BSE::CObjectPtr<DOC::ISeparationColorSpace>>>
CDeviceNColorSpace::CreateColorantExtractor() {
  return new CSpotColorantExtractor(m_colorants);
}

void CDeviceNColorSpace::ReplaceParts(const std::function<CColorSpace*(CColorSpace*)>& replace) {
  for (auto& [name, space] : m_colorants) space = dynamic_cast<CSeparationColorSpace*>(replace(space));
  // Answers that are null or no separation have become null above. They are erased afterwards, as
  // erasing inside the loop would invalidate its iterator.
  std::erase_if(m_colorants, [](const auto& colorant) { return !colorant.second; });
}

void CDeviceNColorSpace::AddColorant(DOC::ISeparationColorSpace* separation) {
  auto space = dynamic_cast<CSeparationColorSpace*>(separation);
  if (!space) return;
  m_colorants[space->GetColorantName()] = space;
  // The attributes are optional: an array of 4 entries grows to 5 to make room for index 4.
  if (!m_object[Attributes]->IsDictionary()) {
    m_object->SetSize(Attributes + 1);
    m_object->SetAt(Attributes, new CDictionaryObject);
    m_object[Attributes]->AddEntry("Subtype", new CNameObject("DeviceN"));
  }
  const CObjectPtr attributes = m_object[Attributes];
  if (!attributes["Colorants"]->IsDictionary()) attributes->AddEntry("Colorants", new CDictionaryObject);
  attributes["Colorants"]->AddEntry(space->GetColorantName(), space->GetObject());
  m_object->SetDirty(true);
}

}  // namespace PDF

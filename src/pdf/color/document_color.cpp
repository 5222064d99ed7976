// What a document keeps for its colours: the engine and the spaces that everybody uses.
#include "doc/cms/cms.h"
#include "pdf/color/calibrated_color_space.h"
#include "pdf/color/pattern_color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdf/library.h"

namespace PDF {
namespace {

// Gives an engine the form of a BSE::CObject, in which SetColorManagement can pass it to Hold.
struct SRetiredEngine : BSE::CObject {
  explicit SRetiredEngine(std::unique_ptr<DOC::CCMS> engine) : engine(std::move(engine)) {}
  std::unique_ptr<DOC::CCMS> engine;
};

// Lab and Pattern are made from a null object here, without a definition from a file. Families
// that aren't listed, such as Indexed and ICCBased, give null.
BSE::CObjectPtr<CColorSpace> CreateStandardColorSpace(CDocument* document, int kind) {
  switch (kind) {
    case DOC::DeviceGray:
      return new CDeviceGrayColorSpace(document);
    case DOC::DeviceRGB:
      return new CDeviceRGBColorSpace(document);
    case DOC::DeviceCMYK:
      return new CDeviceCMYKColorSpace(document);
    case DOC::Lab:
      return new CLabColorSpace(document, nullptr);
    case DOC::Pattern:
      return new CPatternColorSpace(document, nullptr);
    default:
      return nullptr;
  }
}

}  // namespace

// A space is made on the first request and then comes from its slot, so later calls return the
// same pointer. A kind outside the array gives null.
CColorSpace* CDocument::GetStandardColorSpace(int kind) {
  if (kind < 0 || kind >= static_cast<int>(m_standardColorSpaces.size())) return nullptr;
  CColorSpace*& space = m_standardColorSpaces[kind];
  if (!space) {
    auto created = CreateStandardColorSpace(this, kind);
    // The slot is a plain pointer, and created gives up its reference at the end of this block;
    // Hold is what keeps the space alive after that.
    if (created) Hold(static_cast<DOC::CColorSpace*>(created.Get()));
    space = created;
  }
  return space;
}

// With detach the caller becomes the owner and has to delete the engine. The member is null
// afterwards, so the next call makes a new one.
DOC::CCMS* CDocument::GetColorManagement(bool detach) {
  if (!m_colorManagement) m_colorManagement = CLibrary::GetInstance().CreateColorManagement(nullptr, true);
  return detach ? m_colorManagement.release() : m_colorManagement.get();
}

// The spaces made so far go on with the old engine.
void CDocument::SetColorManagement(std::unique_ptr<DOC::CCMS> engine) {
  // This has to come before the assignment, which would destroy the old engine while spaces still
  // use it.
  if (m_colorManagement) Hold(new SRetiredEngine(std::move(m_colorManagement)));
  m_colorManagement = std::move(engine);
}

void CDocument::RecreateColorManagement(const char* engine) {
  // Read before SetColorManagement, which moves the old engine away.
  bool compensation = m_colorManagement && m_colorManagement->GetBlackPointCompensation();
  SetColorManagement(CLibrary::GetInstance().CreateColorManagement(engine, compensation));
}

CColorSpace* CResources::GetColorSpace(CDocument* document, const char* name) {
  if (!name) return nullptr;
  auto known = m_colorSpaces.find(name);
  if (known != m_colorSpaces.end()) return known->second.object;
  CColorSpace* space = nullptr;
  const std::string_view text = name;
  // The device names skip the lookup, so an entry of the same name in the resources can't redefine
  // them here.
  if (text != "DeviceGray" && text != "DeviceRGB" && text != "DeviceCMYK")
    space = CColorSpace::Create(document, Lookup("ColorSpace", name));
  if (!space) space = CColorSpace::GetDeviceColorSpace(document, name);
  // Only a space that was found is remembered; a name that gave null is looked up again next time.
  if (space) m_colorSpaces.emplace(name, SHeld<CColorSpace>{space, space});
  return space;
}

}  // namespace PDF

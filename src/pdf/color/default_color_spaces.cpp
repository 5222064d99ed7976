/*
 * Collects the spaces that resources define in place of the device spaces, and swaps between the
 * two. The constructor fills a slot for each usable definition; Replace finds the substitute by
 * family, and Restore goes back by looking for the pointer among the slots. With no slot filled,
 * both return what they were given.
 */
#include "pdf/color/default_color_spaces.h"

#include <algorithm>

#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"

namespace PDF {

namespace {

// The number of components alone isn't enough: Lab has three like DeviceRGB, and Indexed has one
// like DeviceGray, but their operands have other ranges.
bool CanStandFor(const CColorSpace& space, const CColorSpace& device) {
  const DOC::EColorFamily family = space.GetFamily();
  return family != DOC::Lab && family != DOC::Indexed && family != DOC::Pattern &&
         space.GetNumberOfComponents() == device.GetNumberOfComponents();
}

}  // namespace

CDefaultColorSpaces::CDefaultColorSpaces(CDocument* document, const CResources& resources) {
  for (const char* name : {"DeviceGray", "DeviceRGB", "DeviceCMYK"}) {
    const CObjectPtr definition = resources.Lookup("ColorSpace", CResources::GetDefaultColorSpaceName(name));
    CColorSpace* space = definition ? CColorSpace::Create(document, definition) : nullptr;
    if (!space) continue;
    const CColorSpace& device = *CColorSpace::GetDeviceColorSpace(document, name);
    if (!CanStandFor(*space, device)) continue;
    m_document = document;
    m_spaces.at(device.GetFamily()) = space;
  }
}

CColorSpace* CDefaultColorSpaces::Replace(CColorSpace* space) const {
  const size_t family = space ? size_t(space->GetFamily()) : m_spaces.size();
  return family < m_spaces.size() && m_spaces[family] ? m_spaces[family] : space;
}

CColorSpace* CDefaultColorSpaces::Restore(CColorSpace* space) const {
  // An empty slot equals a null space, so null can be found here too; the test of space below
  // keeps it from becoming a device space.
  const size_t family = std::ranges::find(m_spaces, space) - m_spaces.begin();
  return space && family < m_spaces.size() ? m_document->GetStandardColorSpace(int(family)) : space;
}

}  // namespace PDF

// The colour spaces that some content wants in place of the device spaces: "DefaultGray", "DefaultRGB" and
// "DefaultCMYK" of its resources.
#pragma once

#include <array>
#include <compare>

namespace PDF {

class CColorSpace;
class CDocument;
class CResources;

class CDefaultColorSpaces {
public:
  CDefaultColorSpaces() = default;
  // The spaces belong to the document. One that could not take the device's components is passed over.
  CDefaultColorSpaces(CDocument* document, const CResources& resources);

  // What stands for a device space; any other space, and null, as it is.
  CColorSpace* Replace(CColorSpace* space) const;
  // The device space that the given one stands for; any other space, and null, as it is.
  CColorSpace* Restore(CColorSpace* space) const;

  auto operator<=>(const CDefaultColorSpaces&) const = default;

private:
  CDocument* m_document = nullptr;         // null without any
  std::array<CColorSpace*, 3> m_spaces{};  // by the family that they replace
};

}  // namespace PDF

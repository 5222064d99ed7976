// PDF colour spaces show the abstract interfaces themselves. What is left to do here is to give them adapters for their
// tint transforms, and to make new ones.
#include "pdf/color/calibrated_color_space.h"
#include "pdf/color/icc_based_color_space.h"
#include "pdf/color/indexed_color_space.h"
#include "pdf/color/nchannel_color_space.h"
#include "pdf/file/file.h"
#include "pdfdoc/adapter/document.h"
#include "pdfdoc/adapter/function.h"

namespace PDFDOC {
namespace {

// Counted from 0, after the family, the names and the alternate space; `CreateTintColorSpace`
// builds its array in the same order.
constexpr int TintTransformIndex = 3;  // in the array of a Separation or DeviceN space

// Null for a list of another length.
const double* GetExactly(size_t count, std::span<const double> values) {
  // The creators take bare pointers and can't check a length, so a list that is too short must not
  // reach them. An empty list, or a black point of two numbers, is passed as null.
  return values.size() == count ? values.data() : nullptr;
}

// Keeps the order and any duplicates, as the position of a name tells which component it belongs
// to. A null name becomes `None`.
PDF::CObjectPtr MakeNameArray(std::span<const char* const> names) {
  PDF::CObjectPtr array = PDF::MakeArray();
  for (const char* name : names) array->Add(PDF::MakeName(name ? name : "None"));
  return array;
}

}  // namespace

// Reading.

PDF::CColorSpace* CResources::GetColorSpace(PDF::CColorSpace* space, CContext context) {
  // Relies on the order of the families: those before `ICCBased` need no adapters and skip the
  // cache.
  if (!space || space->GetFamily() < DOC::ICCBased) return space;
  if (const auto known = m_spaces.find(space); known != m_spaces.end()) return known->second.result;
  // While the space is being prepared, its entry has a null result. A colorant that leads back
  // here finds that null instead of recursing without end.
  m_spaces[space] = {space, nullptr, nullptr};  // a colorant may lead back to it
  PDF::CColorSpace* result = PrepareColorSpace(space, context);
  // Looked up anew, because the preparation may have added entries for other spaces. A null result
  // is kept as well, so a space that can't be prepared isn't tried again until the cache is
  // emptied.
  m_spaces[space] = {space, result, result};
  return result;
}

// A default space takes the place of the one named by the content. When there is none, or it can't
// be prepared, the space itself is used.
PDF::CColorSpace* CResources::GetColorSpace(PDF::CColorSpace* space, CContext context, const CDefaults& defaults) {
  PDF::CColorSpace* standIn = defaults.Replace(space);
  PDF::CColorSpace* prepared = standIn == space ? nullptr : GetColorSpace(standIn, context);
  return prepared ? prepared : GetColorSpace(space, context);
}

// Brings the spaces inside this one through `GetColorSpace`, so that they share its cache and its
// protection against rings. The answer may be another space than the one given, or null when it
// can't be used.
PDF::CColorSpace* CResources::PrepareColorSpace(PDF::CColorSpace* space, CContext context) {
  if (auto* icc = dynamic_cast<PDF::CICCBasedColorSpace*>(space)) {
    PDF::CColorSpace* alternate = GetColorSpace(icc->GetAlternateColorSpace(), context);
    // Without a profile there is nothing to convert with, so the alternate stands for the whole
    // space.
    if (!icc->GetProfileStream()) return alternate;
    if (alternate != icc->GetAlternateColorSpace()) icc->SetAlternateColorSpace(alternate);
  } else if (auto* indexed = dynamic_cast<PDF::CIndexedColorSpace*>(space)) {
    PDF::CColorSpace* base = GetColorSpace(indexed->GetBaseColorSpace(), context);
    if (base != indexed->GetBaseColorSpace()) indexed->SetBaseColorSpace(base);
  } else if (auto* tint = dynamic_cast<PDF::CTintColorSpace*>(space)) {
    // Spaces made by `CreateTintColorSpace` already have their transform. Others get it from their
    // array, and without one the space is given up.
    if (!tint->GetTintTransform()) tint->SetTintTransform(GetFunction(space->GetObject()[TintTransformIndex], context));
    if (!tint->GetTintTransform()) return nullptr;
    // Only DeviceN spaces have further parts to replace here; each goes through the same
    // preparation and cache.
    if (auto* deviceN = dynamic_cast<PDF::CDeviceNColorSpace*>(space))
      deviceN->ReplaceParts([&](PDF::CColorSpace* part) { return GetColorSpace(part, context); });
  }
  return space;
}

// Creating.

BSE::CObjectPtr<DOC::IDeviceColorSpace> CDocument::GetDeviceColorSpace(DOC::EColorFamily family) {
  // Null when the standard space of the family is not a device space.
  return dynamic_cast<DOC::IDeviceColorSpace*>(GetStandardColorSpace(family));
}

BSE::CObjectPtr<DOC::IColorSpace> CDocument::CreateIccBasedColorSpace(BSE::IStream* profile,
                                                                      DOC::IColorSpace* alternate, CNumbers ranges) {
  // Without a profile the caller gets the alternate as it is, in line with what is done on
  // reading.
  PDF::CColorSpace* own = GetOwnColorSpace(alternate);
  return profile ? CreateICCBasedColorSpace(profile, own, ranges) : own;
}

BSE::CObjectPtr<DOC::IColorSpace> CDocument::CreateCalGrayColorSpace(CNumbers whitePoint, CNumbers blackPoint,
                                                                     double gamma) {
  // The white point is required, and a wrong length fails the whole space. A black point of a
  // wrong length is merely left out.
  if (whitePoint.size() != 3) return nullptr;
  return CCreator::CreateCalGrayColorSpace(whitePoint.data(), GetExactly(3, blackPoint), gamma);
}

BSE::CObjectPtr<DOC::IColorSpace> CDocument::CreateCalRgbColorSpace(CNumbers whitePoint, CNumbers blackPoint,
                                                                    CNumbers gamma, CNumbers matrix) {
  // Three gammas and a matrix of nine numbers are as necessary here as the white point, since they
  // go on as bare pointers without a length.
  if (whitePoint.size() != 3 || gamma.size() != 3 || matrix.size() != 9) return nullptr;
  return CreateCalRGBColorSpace(matrix.data(), whitePoint.data(), GetExactly(3, blackPoint), gamma.data());
}

BSE::CObjectPtr<DOC::IColorSpace> CDocument::CreateLabColorSpace(CNumbers whitePoint, CNumbers blackPoint,
                                                                 CNumbers range) {
  if (whitePoint.size() != 3) return nullptr;
  // The range is optional too: either all four numbers are passed on or none.
  return CCreator::CreateLabColorSpace(whitePoint.data(), GetExactly(3, blackPoint), GetExactly(4, range));
}

BSE::CObjectPtr<DOC::IColorSpace> CDocument::CreateIndexedColorSpace(std::span<const unsigned char> lookup,
                                                                     DOC::IColorSpace* base) {
  PDF::CColorSpace* own = GetOwnColorSpace(base);
  // The number of components is the divisor below, so it must not be 0.
  if (!own || own->GetNumberOfComponents() < 1) return nullptr;
  // Counts whole entries only: 7 bytes over a base of 3 components make 2 entries, and the last
  // byte is not counted.
  return CCreator::CreateIndexedColorSpace(lookup.size() / own->GetNumberOfComponents(), lookup.data(), own);
}

// Shared by Separation and DeviceN, which differ in the family, the names (one name or an array)
// and the attributes. Both the alternate space and the transform need a PDF object; otherwise
// nothing is created.
PDF::CColorSpace* CDocument::CreateTintColorSpace(const char* family, const PDF::CObjectPtr& names,
                                                  DOC::IColorSpace* alternate, DOC::IFunction* tintTransform,
                                                  const PDF::CObjectPtr& attributes) {
  const PDF::CObjectPtr space = GetObjectOf(alternate), transform = GetObjectOf(tintTransform);
  if (!space || !transform) return nullptr;
  const PDF::CObjectPtr array =
      PDF::MakeNumbered(*GetFile(), PDF::MakeArray({PDF::MakeName(family), names, space, transform}));
  if (attributes) array->Add(attributes);
  // Unshared, so that a colorant added later changes this space alone, even if another was made
  // from equal arguments.
  auto* created = dynamic_cast<PDF::CTintColorSpace*>(PDF::CColorSpace::CreateUnshared(this, array));
  // The space uses the very function that the caller gave, and `PrepareColorSpace` then has no
  // need to look for it in the array.
  if (created) created->SetTintTransform(tintTransform);
  return created;
}

BSE::CObjectPtr<DOC::ISeparationColorSpace> CDocument::CreateSeparationColorSpace(const char* colorant,
                                                                                  DOC::IColorSpace* alternate,
                                                                                  DOC::IFunction* tintTransform) {
  return dynamic_cast<DOC::ISeparationColorSpace*>(
      CreateTintColorSpace("Separation", PDF::MakeName(colorant), alternate, tintTransform, nullptr));
}

BSE::CObjectPtr<DOC::INChannelColorSpace> CDocument::CreateDeviceNColorSpace(CNames colorants,
                                                                             DOC::IColorSpace* alternate,
                                                                             DOC::IFunction* tintTransform,
                                                                             DOC::IColorSpace* process,
                                                                             CNames processComponents) {
  // Stays null without a process space; the array then ends with the transform, and
  // `processComponents` is not used.
  PDF::CObjectPtr attributes;
  if (const PDF::CObjectPtr space = GetObjectOf(process))
    attributes = PDF::MakeDictionary(
        {{"Subtype", PDF::MakeName("NChannel")},
         {"Process", PDF::MakeDictionary({{"ColorSpace", space}, {"Components", MakeNameArray(processComponents)}})}});
  return dynamic_cast<DOC::INChannelColorSpace*>(
      CreateTintColorSpace("DeviceN", MakeNameArray(colorants), alternate, tintTransform, attributes));
}

}  // namespace PDFDOC

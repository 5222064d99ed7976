/*
 * Builds colour space definitions as PDF arrays and has CColorSpace::Create turn them into objects
 * of the document. Device spaces go through GetDeviceColorSpace, which decides by PDF/A version
 * and output intent and keeps its choice until Close; both should therefore be settled before the
 * first request. GetDefinition goes the other way, from a space to what is written in the file, so
 * that one space can be the base or alternate of another. MakeColorSpaceConformant applies the
 * same choice to definitions that exist already.
 */
#include <algorithm>

#include "bse/stream/memory_stream.h"
#include "doc/cms/lcms_profile.h"
#include "edit/creator/creator.h"
#include "pdf/color/calibrated_color_space.h"
#include "pdf/color/icc_based_color_space.h"
#include "pdf/color/indexed_color_space.h"
#include "pdf/color/tint_color_space.h"
#include "pdf/library.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// X, Y and Z; PDF requires Y to be 1 in a white point.
constexpr double DaylightWhite[] = {0.9505, 1.0, 1.089};
constexpr double DisplayGamma = 2.2;

template <class Space>
Space* CreateAs(CDocument* document, const CObjectPtr& definition) {
  // Null also when the definition yields a space of another class.
  return dynamic_cast<Space*>(CColorSpace::Create(document, definition));
}

CObjectPtr MakeTriple(const double* values) { return MakeRealArray({values, 3}); }

// Null unless at least `least` of its components differ from 0.
CObjectPtr MakeBlackPoint(const double* point, int least) {
  // A point of {0, 0.1, 0} has one component that differs from 0: it is kept for a `least` of 1
  // and dropped for 3. Without the entry PDF takes black as 0 0 0.
  return point && 3 - std::count(point, point + 3, 0.0) >= least ? MakeTriple(point) : nullptr;
}

// Tests for 0 1 0 1 and so on, the lower bounds being at even places. No ranges at all count as
// unit ranges.
bool AreUnitRanges(std::span<const double> ranges) {
  for (size_t i = 0; i < ranges.size(); ++i)
    if (ranges[i] != i % 2) return false;
  return true;
}

// The standard space that stands in for a profile; -1 for none.
int GetFamilyOfProfile(const DOC::ClcmsProfile& profile) {
  if (!profile.IsValid()) return -1;
  switch (profile.GetColorSpace()) {
    case DOC::ProfileGray:
      return DOC::DeviceGray;
    case DOC::ProfileRGB:
      return DOC::DeviceRGB;
    case DOC::ProfileCMYK:
      return DOC::DeviceCMYK;
    default:
      return -1;
  }
}

}  // namespace

CObjectPtr CCreator::GetDefinition(const CColorSpace* space) {
  // Null lets a caller leave the space out, as for a group without a CS entry.
  if (!space) return nullptr;
  if (space->GetObject()) return space->GetObject();
  if (space->GetFamily() != DOC::Lab) return MakeName(space->GetName());
  DOC::CColor white;  // no name stands for a Lab space
  space->GetWhitePoint(white);
  // The ranges hold a pair for each component, but the Range of a Lab space covers a* and b*
  // alone. Skipping two numbers drops the pair of L*: 0 100 -100 100 -100 100 becomes -100 100
  // -100 100.
  return MakeArray({MakeName("Lab"), MakeDictionary({{"WhitePoint", MakeTriple(white.GetComponents())},
                                                     {"Range", MakeRealArray(space->GetRanges().subspan(2))}})});
}

CColorSpace* CCreator::GetDeviceColorSpace(int kind) {
  // The kind is also the index into m_deviceColorSpaces, so others must be turned away here.
  if (kind < DOC::DeviceGray || kind > DOC::DeviceCMYK) return nullptr;
  // A choice that failed stays null and is tried again at the next call.
  if (!m_deviceColorSpaces[kind]) m_deviceColorSpaces[kind] = ChooseDeviceColorSpace(kind);
  return m_deviceColorSpaces[kind];
}

// Under PDF/A, gray is fine with any output intent, while RGB and CMYK need one of their own kind.
// With an RGB intent, gray and RGB stay device spaces and CMYK becomes an ICC-based one; with no
// intent, all three are replaced.
CColorSpace* CCreator::ChooseDeviceColorSpace(int kind) {
  if (GetVersion().IsPdfA()) {
    const int intent = GetOutputIntentKind();
    if (kind == DOC::DeviceGray && intent == NoIntent) return CreateDefaultCalGrayColorSpace();
    if (kind == DOC::DeviceRGB && intent != RGBIntent) return CreateDefaultCalRGBColorSpace();
    if (kind == DOC::DeviceCMYK && intent != CMYKIntent) {
      const CStreamPtr profile = new BSE::CMemoryStream;
      return CLibrary::GetInstance().WriteCMYKProfile(profile) ? CreateICCBasedColorSpace(profile) : nullptr;
    }
  }
  return GetStandardColorSpace(kind);
}

CColorSpace* CCreator::GetColorSpaceByName(const char* family) {
  return CColorSpace::GetDeviceColorSpace(this, family);
}

CCalGrayColorSpace* CCreator::CreateCalGrayColorSpace(const double* whitePoint, const double* blackPoint,
                                                      double gamma) {
  // The white point is read without a test and must not be null.
  const CObjectPtr parameters = MakeDictionary({{"WhitePoint", MakeTriple(whitePoint)},
                                                {"BlackPoint", MakeBlackPoint(blackPoint, 3)},
                                                {"Gamma", MakeReal(gamma)}});
  return CreateAs<CCalGrayColorSpace>(this, AddElements(CreateObject(), {MakeName("CalGray"), parameters}));
}

CCalGrayColorSpace* CCreator::CreateDefaultCalGrayColorSpace() {
  return CreateCalGrayColorSpace(DaylightWhite, nullptr, DisplayGamma);
}

CCalRGBColorSpace* CCreator::CreateCalRGBColorSpace(const double* matrix, const double* whitePoint,
                                                    const double* blackPoint, const double* gamma) {
  const CObjectPtr parameters = MakeDictionary({{"WhitePoint", MakeTriple(whitePoint)},
                                                {"BlackPoint", MakeBlackPoint(blackPoint, 1)},
                                                {"Matrix", MakeRealArray({matrix, 9})},
                                                {"Gamma", MakeTriple(gamma)}});
  return CreateAs<CCalRGBColorSpace>(this, AddElements(CreateObject(), {MakeName("CalRGB"), parameters}));
}

CCalRGBColorSpace* CCreator::CreateDefaultCalRGBColorSpace() {
  // X, Y and Z of red, then green, then blue. They add up to DaylightWhite: 0.4124 + 0.3576 +
  // 0.1805 is 0.9505 for X, and Y and Z give 1 and 1.089. Change them together, or equal amounts
  // of the three no longer give white.
  constexpr double Primaries[] = {0.4124, 0.2126, 0.0193, 0.3576, 0.7152, 0.1192, 0.1805, 0.0722, 0.9505};
  constexpr double Gammas[] = {DisplayGamma, DisplayGamma, DisplayGamma};
  return CreateCalRGBColorSpace(Primaries, DaylightWhite, nullptr, Gammas);
}

CLabColorSpace* CCreator::CreateLabColorSpace(const double* whitePoint, const double* blackPoint, const double* range) {
  constexpr double UsualRange[] = {-100, 100, -100, 100};
  // The usual range is the default in PDF and need not be written. The comparison is exact.
  const bool hasOwnRange = range && !std::equal(range, range + 4, UsualRange);
  const CObjectPtr parameters = MakeDictionary({{"WhitePoint", MakeTriple(whitePoint)},
                                                {"BlackPoint", MakeBlackPoint(blackPoint, 1)},
                                                {"Range", hasOwnRange ? MakeRealArray({range, 4}) : nullptr}});
  return CreateAs<CLabColorSpace>(this, AddElements(CreateObject(), {MakeName("Lab"), parameters}));
}

CICCBasedColorSpace* CCreator::CreateICCBasedColorSpace(BSE::IStream* profile, CColorSpace* alternate,
                                                        std::span<const double> ranges) {
  if (!BSE::IsValidStream(profile)) return nullptr;
  // This must be the standard space. GetDeviceColorSpace would come back here for CMYK under
  // PDF/A, before its choice is stored, and never end.
  if (!alternate) alternate = GetStandardColorSpace(GetFamilyOfProfile(DOC::ClcmsProfile(profile)));
  if (!alternate) return nullptr;
  if (ranges.empty()) ranges = alternate->GetRanges();
  // N is taken from the alternate and not from the profile, so a caller's alternate must have as
  // many components as the profile. Ranges of 0 to 1 are the default and are left out.
  const CObjectPtr stream = CreateStream({{"N", MakeInteger(alternate->GetNumberOfComponents())},
                                          {"Alternate", GetDefinition(alternate)},
                                          {"Range", AreUnitRanges(ranges) ? nullptr : MakeRealArray(ranges)}},
                                         profile);
  if (!stream) return nullptr;
  return CreateAs<CICCBasedColorSpace>(this, AddElements(CreateObject(), {MakeName("ICCBased"), stream}));
}

CIndexedColorSpace* CCreator::CreateIndexedColorSpace(unsigned count, const unsigned char* table, CColorSpace* base) {
  if (!base || !table || count < 1 || count > 256) return nullptr;
  const CObjectPtr lookup =
      CreateStream({}, BSE::MakeObject<BSE::CMemoryStream>(table, size_t(count) * base->GetNumberOfComponents()));
  if (!lookup) return nullptr;
  // PDF stores the highest index and not the count: 256 entries give 255.
  return CreateAs<CIndexedColorSpace>(
      this, MakeArray({MakeName("Indexed"), GetDefinition(base), MakeInteger(count - 1), lookup}));
}

CSeparationColorSpace* CCreator::CreateSeparationColorSpace(const BSE::WChar* colorant, CColorSpace* alternate,
                                                            const CObjectPtr& tintTransform) {
  if (!colorant || !alternate) return nullptr;
  return CreateAs<CSeparationColorSpace>(this, AddElements(CreateObject(), {MakeName("Separation"), MakeName(colorant),
                                                                            GetDefinition(alternate), tintTransform}));
}

CSeparationColorSpace* CCreator::CreateSeparationFromCMYK(const BSE::WChar* colorant, const DOC::CColor& color) {
  if (color.GetCount() != 4) return nullptr;
  // An exponential function with exponent 1, which is a straight line from no ink to the colour.
  // For a colour of 0 1 0.5 0, a tint of 0.5 gives 0 0.5 0.25 0.
  const CObjectPtr tint = MakeDictionary({{"FunctionType", MakeInteger(2)},
                                          {"Domain", MakeIntegerArray({0, 1})},
                                          {"Range", MakeIntegerArray({0, 1, 0, 1, 0, 1, 0, 1})},
                                          {"C0", MakeIntegerArray({0, 0, 0, 0})},
                                          {"C1", MakeRealArray({color.GetComponents(), 4})},
                                          {"N", MakeInteger(1)}});
  // Under PDF/A the plain device space is allowed only with a fitting output intent.
  return CreateSeparationColorSpace(colorant, GetDeviceColorSpace(DOC::DeviceCMYK), tint);
}

CColorSpace* CCreator::CreateDeviceNColorSpace(int count, const BSE::WChar* const* colorants, CColorSpace* alternate,
                                               const CObjectPtr& tintTransform) {
  if (count < 1 || !alternate) return nullptr;
  const CObjectPtr names = MakeArray();
  for (int i = 0; i < count; ++i) names->Add(MakeName(colorants[i]));
  return CColorSpace::Create(
      this, AddElements(CreateObject(), {MakeName("DeviceN"), names, GetDefinition(alternate), tintTransform}));
}

// Calls itself for the spaces inside a space. The caller must store the result, since a name, or
// an array holding just a device name, is answered with another object.
CObjectPtr CCreator::MakeColorSpaceConformant(const CObjectPtr& space) {
  if (space->IsName()) {
    const CColorSpace* named = CColorSpace::Create(this, space);
    // Null for a name that is no device space, such as Pattern, which then stays as it is.
    const CColorSpace* conformant = named ? GetDeviceColorSpace(named->GetFamily()) : nullptr;
    return conformant ? conformant->GetObject() : space;
  }
  const char* name = space->IsArray() ? space[0]->GetName() : nullptr;
  if (!name || space->IsLocked()) return space;  // a locked one contains itself
  const std::string_view family = name;
  // Held until the return, so that the test above stops the recursion when an array leads back to
  // itself.
  const CObjectLock visit(space);
  const auto conformAt = [&](int index) {
    const CObjectPtr part = space[index], conformant = MakeColorSpaceConformant(part);
    // A missing part stays missing: a plain [Pattern] is not made longer.
    if (part) space->SetAt(index, conformant);
  };
  if (family == "Indexed" || family == "I" || family == "Pattern") {
    conformAt(1);
  } else if (family == "Separation" || family == "DeviceN") {
    // The alternate space follows the colorant names.
    conformAt(2);
    if (const CObjectPtr colorants = space[4]["Colorants"]) {
      // The Colorants may be direct and thus be written as part of this dictionary.
      space[4]->SetDirty(true);
      for (int i = colorants->GetBegin(); i != colorants->GetEnd(); i = colorants->GetNext(i))
        colorants->AddEntry(colorants->GetKey(i), MakeColorSpaceConformant(colorants->GetValue(i)));
    }
  } else if (!family.starts_with("Cal") && family != "Lab" && family != "ICCBased") {
    // An array such as [DeviceRGB] is treated as its name. The calibrated, Lab and ICC-based
    // families excluded above do not depend on a device.
    return MakeColorSpaceConformant(space[0]);
  }
  return space;
}

}  // namespace PDF

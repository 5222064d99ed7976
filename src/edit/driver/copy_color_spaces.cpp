// The driver's copies of colour spaces.
#include "edit/driver/document_driver.h"

namespace DOC {
namespace {

// White and black point are read together, since each of the calibrated spaces below needs both.
struct SCalibration {
  explicit SCalibration(const ICalibratedColorSpace* space) {
    space->GetWhitePoint(white);
    space->GetBlackPoint(black);
  }
  CColor white, black;
};

// The span only points into the colour, so the colour has to live until the call that takes the
// span is over.
std::span<const double> GetValues(const CColor& color) { return {color.GetComponents(), size_t(color.GetCount())}; }

}  // namespace

// Picks the copy function by the interface that the space offers. The device, calibrated and Lab
// spaces refer to no other objects and so need just the target; the others also pass the source on
// for the spaces and functions that they refer to. A type that none of the tests knows is reported
// as unsupported.
BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyColorSpace(IColorSpace* space, CContainer source, CContainer target) {
  return Complete([&]() -> CPtr<IColorSpace> {
    if (auto* device = dynamic_cast<IDeviceColorSpace*>(space)) return CopyDeviceColorSpace(device, target);
    if (auto* gray = dynamic_cast<ICalGrayColorSpace*>(space)) return CopyCalGrayColorSpace(gray, target);
    if (auto* rgb = dynamic_cast<ICalRGBColorSpace*>(space)) return CopyCalRGBColorSpace(rgb, target);
    if (auto* lab = dynamic_cast<ILabColorSpace*>(space)) return CopyLabColorSpace(lab, target);
    if (auto* icc = dynamic_cast<IICCBasedColorSpace*>(space)) return CopyICCBasedColorSpace(icc, source, target);
    if (auto* indexed = dynamic_cast<IIndexedColorSpace*>(space)) return CopyIndexedColorSpace(indexed, source, target);
    if (auto* spot = dynamic_cast<ISeparationColorSpace*>(space)) return CopySeparationColorSpace(spot, source, target);
    if (auto* spots = dynamic_cast<INChannelColorSpace*>(space)) return CopyNChannelColorSpace(spots, source, target);
    return ReportUnsupported("unknown color space type");
  });
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyDeviceColorSpace(IDeviceColorSpace* space, CContainer target) {
  // Device spaces have no data to copy; their family is enough to get the one of the target.
  return target->GetDeviceColorSpace(space->GetDeviceFamily());
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyCalGrayColorSpace(ICalGrayColorSpace* space, CContainer target) {
  const SCalibration points(space);
  CColor gamma;
  space->GetGamma(gamma);
  // Gray has a single gamma, which is the first component of the colour.
  return target->CreateCalGrayColorSpace(GetValues(points.white), GetValues(points.black), gamma[0]);
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyCalRGBColorSpace(ICalRGBColorSpace* space, CContainer target) {
  const SCalibration points(space);
  CColor gamma;
  space->GetGamma(gamma);
  // The nine numbers are passed on in the order in which the source gives them.
  double matrix[9];
  space->GetMatrix(matrix);
  return target->CreateCalRgbColorSpace(GetValues(points.white), GetValues(points.black), GetValues(gamma), matrix);
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyLabColorSpace(ILabColorSpace* space, CContainer target) {
  const SCalibration points(space);
  const std::span<const double> ranges = space->GetRanges();  // that of the lightness comes first, and is fixed
  // With six numbers, two for each of L, a and b, the last four are the limits of a and b. The
  // minimum keeps a shorter list from being overrun.
  return target->CreateLabColorSpace(GetValues(points.white), GetValues(points.black),
                                     ranges.last(std::min<size_t>(ranges.size(), 4)));
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyICCBasedColorSpace(IICCBasedColorSpace* space, CContainer source,
                                                                     CContainer target) {
  // The alternate is optional, so the copy is made even when there is none.
  const auto alternate = CopyOptional(space->GetAlternateColorSpace(), source, target);
  const auto* ranged = dynamic_cast<const CColorSpace*>(space);
  // The ranges can be asked only of a CColorSpace. For another implementation an empty span is
  // passed.
  return target->CreateIccBasedColorSpace(space->GetProfileStream(), alternate,
                                          ranged ? ranged->GetRanges() : std::span<const double>());
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyIndexedColorSpace(IIndexedColorSpace* space, CContainer source,
                                                                    CContainer target) {
  const auto base = CopyAs(space->GetBaseColorSpace(), source, target);
  // The indices mean nothing without their base, so a base that cannot be copied gives null.
  return base ? target->CreateIndexedColorSpace(space->GetLookupTable(), base) : nullptr;
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopySeparationColorSpace(ISeparationColorSpace* space, CContainer source,
                                                                       CContainer target) {
  const auto alternate = CopyAs(space->GetTintTransformSpace(), source, target);
  // The transform leads into the alternate space, so it is copied only once that exists. If either
  // is missing, the result is null.
  const auto transform = alternate ? CopyAs(space->GetTintTransform(), source, target) : nullptr;
  return transform ? target->CreateSeparationColorSpace(space->GetColorantName(), alternate, transform) : nullptr;
}

BSE::CObjectPtr<IColorSpace> CDocumentDriver::CopyNChannelColorSpace(INChannelColorSpace* space, CContainer source,
                                                                     CContainer target) {
  // Alternate and tint transform are required here as well, and nothing else is copied until both
  // are there.
  const auto alternate = CopyAs(space->GetTintTransformSpace(), source, target);
  const auto transform = alternate ? CopyAs(space->GetTintTransform(), source, target) : nullptr;
  if (!transform) return nullptr;

  IColorSpace* process = space->GetProcessColorSpace();
  // A process space is optional, and null is passed on when there is none.
  const auto processCopy = CopyOptional(process, source, target);
  // Both lists hold pointers to names that the source space gave out, not copies of them, so they
  // are for use while it lives.
  std::vector<const char*> colorants, components;
  for (int i = 0; i < space->GetNumberOfComponents(); ++i) colorants.push_back(space->GetColorantName(i));
  // The names of process components are counted by the process space of the source. Without one
  // the list stays empty. A CMYK process space, for example, gives four names.
  for (int i = 0; process && i < process->GetNumberOfComponents(); ++i)
    components.push_back(space->GetProcessComponentName(i));
  const auto copy = target->CreateDeviceNColorSpace(colorants, alternate, transform, processCopy, components);
  if (!copy) return nullptr;

  const auto separations = space->CreateColorantExtractor();
  // The spaces of single colorants are added once the copy exists. One that cannot be copied is
  // skipped, and the rest of the space is still good. The extractor ends the loop with null.
  while (const CPtr<ISeparationColorSpace> separation = separations->GetNext())
    if (const auto colorant = CopyAs(separation.Get(), source, target)) copy->AddColorant(colorant);
  return copy;
}

}  // namespace DOC

/*
 * Creates the decoding and encoding stages for JPEG 2000 and translates between the description
 * inside the data and the image's dictionary. When decoding, the filter is built first; if it is
 * valid, the findings about the data are reported and then the two sides are made to agree, either
 * by adding entries to the dictionary or by telling the decoder how to deliver its samples. When
 * encoding, the dictionary comes first: its sizes, depth and colour space fill the description
 * that is handed to the encoder.
 */
#include "pdf/filters/jpx_stage.h"

#include "bse/filters/jpx_filter.h"
#include "bse/system/trace.h"
#include "pdf/file/error_codes.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/object/direct_object.h"
#include "pdf/object/error.h"

namespace PDF {

namespace {

using CDescription = BSE::CJPXParameters;

// The highest index of an Indexed space is at most 255, so a larger palette cannot be written as
// one.
constexpr unsigned MostIndexes = 256;

bool IsDeviceChannelCount(unsigned count) { return count == 1 || count == 3 || count == 4; }

// With a palette the stored channel holds indexes, so the colours are counted after the lookup:
// one channel with a palette of three counts as 3.
unsigned CountColors(const CDescription& data) {
  return data.paletteEntries ? data.paletteChannels : data.colorChannels;
}

// From part 2 of PDF/A on, the failed checks have codes of their own, and several may be reported
// for one image. Otherwise unequal depths, invalid depths and bad opacity share a single
// JPXDataError.
void ReportFindings(const CDescription& data, const CObjectPtr& image) {
  auto reportIf = [&](bool isFound, unsigned code) {
    if (isFound) BSE::ReportError(image, new CError(code));
  };
  // A check that was passed has its bit set, so a cleared bit is the failure. The Found bits
  // further down work the other way round: set means found.
  auto failed = [&](unsigned check) { return !(data.checks & check); };
  // Opacity in the data matters only if the image uses it, which a nonzero SMaskInData says.
  const bool hasBadOpacity = failed(CDescription::CheckOpacity) && GetInteger(image["SMaskInData"], 0) != 0;
  if (GetPdfAPart(image) >= 2) {
    if (!IsDeviceChannelCount(CountColors(data)))
      BSE::ReportError(image, new BSE::CError(Code::JPXWrongChannelCount, "n", CountColors(data)));
    reportIf(failed(CDescription::CheckColorSpecification), Code::JPXAmbiguousColorSpace);
    reportIf(failed(CDescription::CheckMethod), Code::JPXInvalidMethod);
    reportIf(failed(CDescription::CheckEqualDepths), Code::JPXUnequalDepths);
    reportIf(failed(CDescription::CheckDepths), Code::JPXInvalidDepth);
    // A colour space in the dictionary takes the place of the one in the data, so the latter is
    // objected to only if there is no such entry.
    reportIf(failed(CDescription::CheckEnumeratedSpace) && !GetImageEntry(image, "ColorSpace", "CS"),
             Code::JPXProhibitedColorSpace);
    reportIf(hasBadOpacity, Code::JPXInvalidOpacity);
  } else {
    reportIf(failed(CDescription::CheckEqualDepths) || failed(CDescription::CheckDepths) || hasBadOpacity,
             Code::JPXDataError);
  }
  reportIf(data.checks & CDescription::FoundError, Code::JPXDataError);
  reportIf(data.checks & CDescription::FoundUnspecifiedChannel, Code::JPXDataWarning);
}

struct SDeviceSpace {
  const char* name;
  unsigned components;
};

// What stands for the colour space of the data, which is not Lab.
SDeviceSpace GetDeviceSpace(const CDescription& data) {
  // Indexed by colorSpace, so the order must be that of the enumerators up to CMYK.
  constexpr SDeviceSpace Spaces[] = {{"DeviceGray", 1}, {"DeviceRGB", 3}, {"DeviceCMYK", 4}};
  // A stated space is believed only if the data has enough colours for it. CMYK stated for 3
  // colours needs 4 and is replaced by a guess from the count; RGB stated for 4 colours stays.
  const bool isStated =
      data.colorSpace <= CDescription::CMYK && Spaces[data.colorSpace].components <= CountColors(data);
  return Spaces[isStated ? data.colorSpace : CDescription::GuessColorSpace(CountColors(data))];
}

// Null for Lab.
CObjectPtr MakeColorSpace(BSE::CJPXDecodeFilter& decoder) {
  const CDescription& data = decoder.GetParameters();
  if (data.colorSpace == CDescription::Lab) return nullptr;
  const SDeviceSpace device = GetDeviceSpace(data);
  // The palette can stay a palette only if an Indexed space over the device space can express it.
  // Otherwise the decoder looks the colours up itself and the image gets a plain device space.
  if (data.paletteEntries > MostIndexes || data.paletteChannels != device.components || data.isStoredAsYCC)
    decoder.ApplyPalette();
  // GetDeviceSpace is asked again instead of using device, which was worked out before the palette
  // was applied.
  if (!data.paletteEntries) return new CNameObject(GetDeviceSpace(data).name);
  CObjectPtr indexed = new CArrayObject;
  indexed->Add(new CNameObject("Indexed"));
  indexed->Add(new CNameObject(device.name));
  // The entry holds the highest index, not the count: 256 entries give 255.
  indexed->Add(new CIntegerObject(static_cast<int>(data.paletteEntries) - 1));
  indexed->Add(new CStringObject(data.palette.data(), static_cast<int>(data.palette.size())));
  return indexed;
}

// Settles the colours before the depth, as the depth is that of the samples finally delivered. If
// the dictionary has a colour space, the decoder adapts to it; if not, the dictionary gets one
// from the data, except for Lab, where it stays without.
void AgreeOnSamples(BSE::CJPXDecodeFilter& decoder, const CObjectPtr& image) {
  const bool isStencil = GetImageEntry(image, "ImageMask", "IM")->GetBooleanValue();
  const CObjectPtr space = GetImageEntry(image, "ColorSpace", "CS");
  if (!space) {
    if (const CObjectPtr own = MakeColorSpace(decoder)) image->AddEntry("ColorSpace", own);
  } else if (space->IsArray() && (EqualsName(space[0], "Indexed") || EqualsName(space[0], "I"))) {
    // The dictionary brings its own lookup table, so the samples must arrive as indexes and not as
    // colours.
    decoder.TreatAsIndexes();
  } else {
    decoder.ApplyPalette();
  }
  const int bits = GetInteger(GetImageEntry(image, "BitsPerComponent", "BPC"), 0);
  // A stencil mask has 1 bit whatever its entry says, and 0 stands for a missing depth. If the
  // decoder does not accept the request, the dictionary takes over the depth that the decoder has.
  if (decoder.SetBitsPerComponent(isStencil ? 1 : bits)) return;
  image->AddEntry("BitsPerComponent", new CIntegerObject(static_cast<int>(decoder.GetParameters().bitsPerComponent)));
}

CDescription::EColorSpace ChooseColorSpace(const DOC::CColorSpace* space) {
  const int components = space ? space->GetNumberOfComponents() : 1;
  // A null space counts as one component and returns here, so the trace below can use space. Other
  // counts, such as 2, are traced and described as gray.
  if (IsDeviceChannelCount(components)) return CDescription::GuessColorSpace(components);
  BSE::Trace("E", "PDF Filter", "Unsupported color space for JXP filter: Type=%d, nComponents=%d.",
             static_cast<int>(space->GetFamily()), components);
  return CDescription::Gray;
}

void DescribeColors(const CColorSpace* space, CDescription& data) {
  const CColorSpace* base = space && space->GetFamily() == DOC::Indexed ? space->GetBaseColorSpace() : nullptr;
  if (base) {
    const std::span<const unsigned char> table = space->GetLookupTable();
    data.palette.assign(table.begin(), table.end());
    data.paletteChannels = base->GetNumberOfComponents();
    // The table holds the channels of each entry in a row: 768 bytes with 3 channels are 256
    // entries. The lower bound of 1 keeps a base without components from dividing by zero.
    data.paletteEntries = static_cast<unsigned>(table.size()) / std::max(data.paletteChannels, 1u);
    data.colorSpace = ChooseColorSpace(base);
  } else if (space && space->GetFamily() == DOC::Lab) {
    data.colorSpace = CDescription::Lab;
    // The Lab array holds its dictionary at index 1. Range lists the limits as a minimum, a
    // maximum, b minimum, b maximum, which the loop below follows; a missing limit keeps its
    // default.
    const CObjectPtr range = space->GetObject()[1]["Range"];
    int index = 0;
    for (int* limit : {&data.aRange[0], &data.aRange[1], &data.bRange[0], &data.bRange[1]})
      *limit = GetInteger(range[index++], *limit);
  } else {
    data.colorSpace = ChooseColorSpace(space);
  }
}

}  // namespace

CStreamPtr CreateJPXDecoder(BSE::IStream* source, const CObjectPtr& image) {
  CDescription data;
  data.checks = CDescription::CheckAll;
  const auto decoder = BSE::MakeObject<BSE::CJPXDecodeFilter>(source, &data, image);
  // An invalid decoder is returned as well, but nothing is reported here and the dictionary stays
  // as it was.
  if (decoder->IsValid()) {
    ReportFindings(data, image);
    AgreeOnSamples(*decoder, image);
  }
  return decoder.Get();
}

CStreamPtr CreateJPXEncoder(BSE::IStream* target, const CObjectPtr& image, const CObjectPtr& parameters) {
  // Must outlive the call of DescribeColors, because it may own the document that the colour space
  // belongs to.
  const SImageFormat format(image);
  CDescription data;
  data.width = format.width;
  data.height = format.height;
  data.bitsPerComponent = format.bitsPerComponent;
  data.components = format.components;
  data.quality = GetInteger(parameters["Quality"], data.quality);
  DescribeColors(format.space.Get(), data);
  return new BSE::CJPXEncodeFilter(target, &data, image);
}

}  // namespace PDF

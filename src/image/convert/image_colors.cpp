// Changes the colour space or the depth of an image.
#include <algorithm>

#include "bse/filters/invert_filter.h"
#include "image/convert/color_filters.h"
#include "image/pdf/image.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

enum class EBitonalPalette { BlackWhite, WhiteBlack, Other };

// Looks at entries 0 and 1 only, and counts a failed conversion as Other. The bounds are
// exclusive, hence -1 and 2 to let exact 0 and 1 pass. A component of 2/255 is still black, 3/255
// is not.
EBitonalPalette ClassifyPalette(CColorSpace& indexed) {
  const auto isAll = [&](double index, double least, double most) {
    double rgb[3];
    return indexed.ToRGB(&index, rgb) && std::ranges::all_of(rgb, [=](double v) { return v > least && v < most; });
  };
  const auto isBlack = [&](int index) { return isAll(index, -1, 0.01); };
  const auto isWhite = [&](int index) { return isAll(index, 0.99, 2); };
  if (isBlack(0) && isWhite(1)) return EBitonalPalette::BlackWhite;
  return isWhite(0) && isBlack(1) ? EBitonalPalette::WhiteBlack : EBitonalPalette::Other;
}

}  // namespace

bool CImage::Invert() {
  // These pointers hold the spaces, because InvertPalette replaces the entry in the image while
  // the matte still needs its ranges.
  const CColorSpacePtr space = *this ? GetColorSpace() : nullptr;
  const CColorSpacePtr base = space && space->GetFamily() == DOC::Indexed ? space->GetBaseColorSpace() : nullptr;
  // With a palette the samples stay and the entries change; inverted indexes would pick unrelated
  // entries. The matte follows only once this has worked.
  if (!(base ? InvertPalette(*space, *base) : InvertSamples())) return false;
  if (space) InvertMatte(base ? *base : *space);
  return true;
}

bool CImage::InvertPalette(const CColorSpace& indexed, const CColorSpace& base) {
  const std::span<const unsigned char> table = indexed.GetLookupTable();
  std::vector<unsigned char> inverted(table.size());
  BSE::InvertBytes(table.data(), inverted.data(), table.size());
  // The array wants the highest index and not the count: 15 for 16 entries.
  SetColorSpace(MakeArray({MakeName("Indexed"), base.GetObject(), MakeInteger(GetPaletteSize(indexed) - 1),
                           MakeString(CString(inverted.data(), inverted.size()))}));
  return true;
}

bool CImage::InvertSamples() {
  CImageParams params;
  const CStreamPtr samples = OpenSamples(params);
  if (!samples) return false;
  std::vector<double> pairs;
  // Without a Decode array to apply, the samples themselves are rewritten. Otherwise they stay and
  // the array is mirrored.
  if (!GetDecodeToApply(pairs)) return Replace(new BSE::CInvertDecodeFilter(samples), params);
  const std::vector<double> ranges = GetDefaultDecode();
  // The index i ^ 1 is the other end of the same range, so both ends of a pair are taken from the
  // same sum: in a range of 0 to 1, the pair 0.2 0.8 becomes 0.8 0.2.
  for (size_t i = 0; i < pairs.size(); ++i) pairs[i] = ranges[i] + ranges[i ^ 1] - pairs[i];
  SetEntry("Decode", MakeRealArray(pairs));
  m_samples = nullptr;
  return true;
}

// The negative of colours that were blended with a matte has the negative of the matte.
void CImage::InvertMatte(const CColorSpace& space) {
  DOC::CColor matte;
  if (!GetSMask().GetMatte(matte)) return;
  const std::span<const double> ranges = space.GetRanges();
  // Stops at the shorter of the two, so a matte with too many components can't read past the
  // ranges. In a range of 0 to 1, 0.25 becomes 0.75.
  for (int i = 0; i < std::min<int>(matte.GetCount(), ranges.size() / 2); ++i)
    matte.Set(i, ranges[2 * i] + ranges[2 * i + 1] - matte[i]);
  ReplaceMatte(matte);
}

bool CImage::HasDeviceBytes(int components) {
  const CColorSpace* space = *this ? GetColorSpace() : nullptr;
  return space && IsDeviceSpace(*space) && space->GetNumberOfComponents() == components && GetBitsPerComponent() == 8;
}

// Null when the colours can't be converted.
CStreamPtr CImage::OpenAsDeviceBytes(CImageParams& params, int components) {
  CStreamPtr samples = OpenColors(params);
  if (!samples) return nullptr;
  CColorSpace* target = CColorSpace::GetDeviceColorSpace(params.colorSpace->GetDocument(), components);
  // Another family needs a conversion, which also gives 8 bits; the same family at most needs its
  // depth changed. Samples of more than 8 bits in another family are refused by the filter and so
  // end as null.
  if (params.colorSpace->GetFamily() != target->GetFamily())
    samples = new CConvertColorsFilter(samples, params, GetDeviceFormat(components));
  else if (params.bitsPerComponent != 8)
    samples = new CConvertTo8BPCFilter(samples, params);
  // The parameters may change only now, as the filters above had to be built with those of their
  // source.
  params.colorSpace = target;
  params.bitsPerComponent = 8;
  return samples->IsValid() ? samples : nullptr;
}

bool CImage::ConvertToDevice(int components) {
  if (HasDeviceBytes(components)) return true;
  CImageParams params;
  const CStreamPtr samples = OpenAsDeviceBytes(params, components);
  if (!samples || !Replace(samples, params, MakeName(params.colorSpace->GetName()))) return false;
  if (components == 1) return true;  // a stencil may be on its way back to one bit
  // The entry may stand under its full or its short name, and a device image of several components
  // can't be a stencil.
  for (const char* key : {"ImageMask", "IM"}) (*this)->DeleteEntry(key);
  return true;
}

bool CImage::ConvertToBitonal(int algorithm) {
  CColorSpace* space = *this ? GetColorSpace() : nullptr;
  if (!space) return false;
  if (IsBitonal()) {
    // Where index 0 is black and 1 is white, the bits mean the same in DeviceGray, so the palette
    // can go without touching them. Other bitonal images stay as they are and count as done.
    if (space->GetFamily() == DOC::Indexed && ClassifyPalette(*space) == EBitonalPalette::BlackWhite)
      SetColorSpace(MakeName("DeviceGray"));
    return true;
  }
  CImageParams params;
  CStreamPtr samples = OpenAsDeviceBytes(params, 1);
  samples = new CConvertToBitonalFilter(samples, params, algorithm);
  // Must follow the filter, which takes 8-bit gray and would announce no output for one bit.
  params.bitsPerComponent = 1;
  if (!Replace(samples, params, MakeName("DeviceGray"))) return false;
  if (GetImageMask()) SetImageMask(true);
  return true;
}

bool CImage::ConvertIndexedToBase() {
  const CColorSpacePtr space = *this ? GetColorSpace() : nullptr;
  if (!space || space->GetFamily() != DOC::Indexed) return space;
  const EBitonalPalette palette = IsBitonal() ? ClassifyPalette(*space) : EBitonalPalette::Other;
  if (palette != EBitonalPalette::Other) {
    // Once the bits are inverted, 0 is black as DeviceGray has it, and the image keeps its single
    // bit.
    if (palette == EBitonalPalette::WhiteBlack && !InvertSamples()) return false;
    SetColorSpace(MakeName("DeviceGray"));
    return true;
  }
  const CColorSpace* base = space->GetBaseColorSpace();
  if (!base || !IsDeviceSpace(*base)) return false;
  const int components = base->GetNumberOfComponents();
  // If the components are equal within the entries, one byte of each says everything, and the
  // result takes a single component.
  const bool isGray = components > 1 && HasEqualComponents(space->GetLookupTable(), components);
  CImageParams params;
  CStreamPtr samples = OpenColors(params);
  samples = new CConvertToBaseCSFilter(samples, params, isGray);
  // Equal amounts of ink grow darker with higher values, while gray grows lighter: no ink, 0, has
  // to become 255.
  if (isGray && base->GetFamily() == DOC::DeviceCMYK) samples = new BSE::CInvertDecodeFilter(samples);
  params.bitsPerComponent = 8;
  return Replace(samples, params, MakeName(isGray ? "DeviceGray" : base->GetName()));
}

bool CImage::ConvertPalette(int components) {
  const CColorSpace* space = *this ? GetColorSpace() : nullptr;
  CColorSpace* base = space && space->GetFamily() == DOC::Indexed ? space->GetBaseColorSpace() : nullptr;
  if (!base) return false;
  const CColorSpace* target = CColorSpace::GetDeviceColorSpace(space->GetDocument(), components);
  // The palette is in the wanted space already, so nothing is to be done.
  if (base->GetFamily() == target->GetFamily()) return true;
  const int entries = GetPaletteSize(*space);
  // Only the palette is converted, and the samples stay: 256 entries for RGB take 768 bytes. If
  // the conversion fails, the image has not been touched.
  std::vector<unsigned char> table(entries * components);
  if (!base->ConvertSamples(space->GetLookupTable().data(), table.data(), entries, GetDeviceFormat(components)))
    return false;
  SetColorSpace(MakeArray({MakeName("Indexed"), MakeName(target->GetName()), MakeInteger(entries - 1),
                           MakeString(CString(table.data(), table.size()))}));
  return true;
}

}  // namespace PDF

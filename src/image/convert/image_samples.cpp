// What all conversions of an image share: taking its samples, and putting others in their place.
#include <climits>

#include "bse/error_codes.h"
#include "bse/work_limit.h"
#include "image/convert/color_filters.h"
#include "image/convert/mask_filters.h"
#include "image/convert/new_image.h"
#include "pdf/color/color_array.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

// A mask of 1 bit is a stencil, which has no colour space; any other depth makes a gray image. The
// samples are left to the caller, and the image needs its size before.
CImage CreateMaskImage(const CImage& image, int bits) {
  CImage mask(image->GetFile()->CreateObject());
  mask.SetXObjectImageType();
  mask.SetWidth(image.GetWidth());
  mask.SetHeight(image.GetHeight());
  mask.SetBitsPerComponent(bits);
  if (bits == 1)
    mask.SetImageMask(true);
  else
    mask.SetColorSpace(MakeName("DeviceGray"));
  return mask;
}

// Missing data is made up for, so a few bytes could ask for samples that fill the disk.
static bool IsInProportion(const CImage& image, const CImageParams& params) {
  constexpr double WorkForEachByte = 8;
  const CStreamPtr data = image->GetStream();
  // Spend is static and counts against the limit that this object sets up, so the object has to be
  // alive when it is called.
  const BSE::CWorkLimit limit(data ? std::max<int64_t>(data->GetLength(), 0) : 0);
  const double work = WorkForEachByte * params.GetRowSize() * params.height;
  // The cap keeps the cast within 64 bits: 2000000000 x 2000000000 gray bytes, times 8, would be
  // 3.2e19.
  if (BSE::CWorkLimit::Spend(static_cast<int64_t>(std::min(work, 1e18)))) return true;
  BSE::ReportError(image.Get(), new BSE::CError(BSE::Code::TaskFailed, "name", "Read image", "message",
                                                "its size is out of all proportion to its data"));
  return false;
}

CStreamPtr CImage::OpenSamples(CImageParams& params) {
  if (!*this) return nullptr;
  AllowReduction(INT_MAX, INT_MAX);  // none, but compressed data knows its size better than the dictionary
  const CStreamPtr samples = GetSampleStream();
  params = {GetColorSpace(), GetBitsPerComponent(), GetWidth(), GetHeight()};
  // A height of 0, which CImageParams allows for an open end, is refused here. Callers can
  // therefore divide and subtract with a real size.
  const bool isSound = BSE::IsValidStream(samples.Get()) && params.GetRowSize() && params.height > 0;
  return isSound && IsInProportion(*this, params) && samples->Rewind() ? samples : nullptr;
}

CStreamPtr CImage::OpenColors(CImageParams& params) {
  CStreamPtr samples = OpenSamples(params);
  if (std::vector<double> pairs; samples && GetDecodeToApply(pairs)) {
    // The filter applies the array and delivers bytes, so params has to say 8 bits from here on.
    samples = new CApplyDecodeFilter(samples, params, pairs);
    params.bitsPerComponent = 8;
  }
  return samples;
}

// For a reversed Decode array the sample stream ends in a filter that inverts, and the stream
// beneath it gives the samples as they are stored. Whoever writes them back has to keep the array,
// as ReplaceStoredSamples does.
CStreamPtr CImage::OpenStoredSamples(CImageParams& params) {
  const CStreamPtr samples = OpenSamples(params);
  std::vector<double> pairs;
  return samples && ClassifyDecode(pairs) == Reversed ? static_cast<BSE::CFilter&>(*samples).GetStream()
                                                      : samples.Get();
}

bool CImage::ReplaceStoredSamples(const CStreamPtr& samples, const CImageParams& params, const char* filter,
                                  const CObjectPtr& parameters) {
  if (!BSE::IsValidStream(samples.Get())) return false;
  const CObjectPtr decode = GetDecode();
  // Opacity is decoded from the present data, so it has to be taken out before SetData replaces
  // that.
  if (!DetachOpacity()) return false;
  SetData(samples, filter, parameters);
  if (decode) SetEntry("Decode", decode);
  SetWidth(params.width);
  SetHeight(params.height);
  SetBitsPerComponent(params.bitsPerComponent);
  return true;
}

bool CImage::Replace(const CStreamPtr& samples, const CImageParams& params, const CObjectPtr& space) {
  if (!BSE::IsValidStream(samples.Get())) return false;
  std::vector<double> pairs;
  // Samples from OpenSamples have a reversed array applied already, so the entry must go or it
  // would count twice. An array that GetDecodeToApply reports is still due, unless the samples
  // come with a new colour space.
  const bool keepsDecode = !space && GetDecodeToApply(pairs);
  if (!DetachColorKey() || !DetachOpacity()) return false;
  // Converts from the present colour space, so this has to come before SetColorSpace.
  if (space) ConvertMatte(space);
  ReplaceStoredSamples(samples, params, nullptr, nullptr);
  if (!keepsDecode) (*this)->DeleteEntry("Decode");
  if (space) SetColorSpace(space);
  return true;
}

// A colour key means nothing once the samples have changed.
bool CImage::DetachColorKey() {
  if (!GetMask()->IsArray()) return true;
  CImageParams params;
  // The key holds ranges of stored samples, before any Decode array. Opening them also fills
  // params, which the next statement needs.
  const CStreamPtr keyed = new CColorKeyFilter(*this, OpenStoredSamples(params), GetMask());
  const CImageParams gray{CColorSpace::GetDeviceColorSpace(params.colorSpace->GetDocument(), 1), 8, params.width,
                          params.height};
  const CImage mask = CreateMaskImage(*this, 1);
  if (!StoreDeflated(mask, *BSE::MakeObject<CConvertToBitonalFilter>(keyed, gray, CDitherer::Threshold))) return false;
  SetMask(mask);
  return true;
}

// Only JPEG 2000 data has opacity among its channels.
bool CImage::DetachOpacity() {
  CStreamPtr color, alpha;
  // A soft mask in the dictionary goes first; opacity within the data is then left alone.
  if (Get("SMask") || !GetSMaskInData(color, alpha)) return true;
  constexpr int Premultiplied = 2;
  CImage mask = CreateMaskImage(*this, 8);
  if (!StoreDeflated(mask, *alpha)) return false;
  if (Get("SMaskInData")->GetIntegerValue() == Premultiplied)
    mask.SetMatte(Get("Matte") ? Get("Matte") : CreateBlackMatte(GetComponentCount()));
  SetSMask(mask);
  for (const char* key : {"SMaskInData", "Matte"}) (*this)->DeleteEntry(key);
  return true;
}

CObjectPtr CreateBlackMatte(int components) {
  const CObjectPtr matte = MakeArray();
  while (matte->GetSize() < components) matte->Add(MakeInteger(0));
  return matte;
}

void CImage::ConvertMatte(const CObjectPtr& space) {
  DOC::CColor matte, converted;
  const CColorSpace* target =
      GetSMask().GetMatte(matte) ? CColorSpace::Create(GetColorSpace()->GetDocument(), space) : nullptr;
  if (!target) return;
  converted.SetCount(target->GetNumberOfComponents());
  // When the matte can't be converted, the soft mask stays as it is.
  if (GetColorSpace()->ConvertColor(matte.GetComponents(), converted.GetComponents(),
                                    GetDeviceFormat(converted.GetCount())))
    ReplaceMatte(converted);
}

// Other images may have the same soft mask, so the new matte gets one of its own.
void CImage::ReplaceMatte(const DOC::CColor& matte) {
  const CImage mask = GetSMask();
  CImage copy((*this)->GetFile()->CreateObject());
  const CStreamPtr stored = mask->GetStream();
  // Encoded data is copied as it is and needs the filter entries of the old mask. Decoded data
  // must lose them again once AddEntriesOf has copied them. SetMatte comes last so that it
  // replaces the copied matte.
  copy->Encode(stored ? stored : mask->OnGetDecodedStream(), nullptr, nullptr);
  AddEntriesOf(copy, mask);
  if (!stored)
    for (const char* key : {"Filter", "DecodeParms"}) copy->DeleteEntry(key);
  copy.SetMatte(CreateColorArray(matte));
  SetSMask(copy);
}

}  // namespace PDF

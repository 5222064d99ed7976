// What all conversions of an image share: taking its samples, and putting others in their place.
#include <climits>

#include "bse/stream/copy_in_blocks.h"
#include "image/convert/color_filters.h"
#include "image/convert/mask_filters.h"
#include "image/convert/new_image.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"

namespace PDF {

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

bool StoreDeflated(const CObjectPtr& object, BSE::IStream& data) {
  const CStreamPtr encoder = object->OnGetEncodeFilter("FlateDecode", nullptr);
  return encoder && data.Rewind() && BSE::CopyInBlocks(data, *encoder) && encoder->Finish();
}

CStreamPtr CImage::OpenSamples(CImageParams& params) {
  if (!*this) return nullptr;
  AllowReduction(INT_MAX, INT_MAX);  // none, but compressed data knows its size better than the dictionary
  const CStreamPtr samples = GetSampleStream();
  params = {GetColorSpace(), GetBitsPerComponent(), GetWidth(), GetHeight()};
  const bool isSound = BSE::IsValidStream(samples.Get()) && params.GetRowSize() && params.height > 0;
  return isSound && samples->Rewind() ? samples : nullptr;
}

CStreamPtr CImage::OpenColors(CImageParams& params) {
  CStreamPtr samples = OpenSamples(params);
  if (std::vector<double> pairs; samples && GetDecodeToApply(pairs)) {
    samples = new CApplyDecodeFilter(samples, params, pairs);
    params.bitsPerComponent = 8;
  }
  return samples;
}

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
  DetachOpacity();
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
  const bool keepsDecode = !space && GetDecodeToApply(pairs);
  DetachColorKey();
  if (space) ConvertMatte(space);
  ReplaceStoredSamples(samples, params, nullptr, nullptr);
  if (!keepsDecode) (*this)->DeleteEntry("Decode");
  if (space) SetColorSpace(space);
  return true;
}

// A colour key means nothing once the samples have changed.
void CImage::DetachColorKey() {
  if (!GetMask()->IsArray()) return;
  CImageParams params;
  const CStreamPtr keyed = new CColorKeyFilter(*this, OpenStoredSamples(params), GetMask());
  const CImageParams gray{CColorSpace::GetDeviceColorSpace(params.colorSpace->GetDocument(), 1), 8, params.width,
                          params.height};
  const CImage mask = CreateMaskImage(*this, 1);
  if (StoreDeflated(mask, *BSE::MakeObject<CConvertToBitonalFilter>(keyed, gray, CDitherer::Threshold))) SetMask(mask);
}

// Only JPEG 2000 data has opacity among its channels.
void CImage::DetachOpacity() {
  CStreamPtr color, alpha;
  if (Get("SMask") || !GetSMaskInData(color, alpha)) return;
  constexpr int Premultiplied = 2;
  CImage mask = CreateMaskImage(*this, 8);
  if (!StoreDeflated(mask, *alpha)) return;
  if (Get("SMaskInData")->GetIntegerValue() == Premultiplied)
    mask.SetMatte(Get("Matte") ? Get("Matte") : CreateBlackMatte(GetComponentCount()));
  SetSMask(mask);
  for (const char* key : {"SMaskInData", "Matte"}) (*this)->DeleteEntry(key);
}

CObjectPtr CreateBlackMatte(int components) {
  const CObjectPtr matte = MakeArray();
  while (matte->GetSize() < components) matte->Add(MakeInteger(0));
  return matte;
}

// Other images may have the same soft mask, so the new matte gets one of its own.
void CImage::ConvertMatte(const CObjectPtr& space) {
  DetachOpacity();
  const CImage mask = GetSMask();
  DOC::CColor matte, converted;
  const CColorSpace* target =
      mask.GetMatte(matte) ? CColorSpace::Create(GetColorSpace()->GetDocument(), space) : nullptr;
  if (!target) return;
  converted.SetCount(target->GetNumberOfComponents());
  if (!GetColorSpace()->ConvertColor(matte.GetComponents(), converted.GetComponents(),
                                     GetDeviceFormat(converted.GetCount())))
    return;
  CImage copy((*this)->GetFile()->CreateObject());
  const CStreamPtr stored = mask->GetStream();
  copy->Encode(stored ? stored : mask->OnGetDecodedStream(), nullptr, nullptr);
  AddEntriesOf(copy, mask);
  if (!stored)
    for (const char* key : {"Filter", "DecodeParms"}) copy->DeleteEntry(key);
  copy.SetMatte(MakeRealArray({converted.GetComponents(), size_t(converted.GetCount())}));
  SetSMask(copy);
}

}  // namespace PDF

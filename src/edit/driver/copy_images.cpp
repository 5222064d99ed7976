// The driver's copies of images, image masks and their compressions.
#include "edit/driver/document_driver.h"

namespace DOC {

// What CopyImageData hands to CopyImage and CopyImageMask, which pass it straight on to the
// target.
struct CDocumentDriver::SImageData {
  // Null when the source has no compression, and also when its copy failed.
  CPtr<IImageCompression> compression;
  CPtr<BSE::IStream> encoded, samples;  // one of them
  // Whether the source knows a resource key for the image.
  bool isShareable = false;
};

// Opening the samples may mean decoding the whole image: that is only done when the data can't go over as they are.
CDocumentDriver::SImageData CDocumentDriver::CopyImageData(IImageBase* image, CContainer source, CContainer target) {
  SImageData data;
  data.compression = CopyOptional(image->GetCompression(), source, target);
  // Encoded data are of use only along with the compression that they were made with. They go over
  // if that was copied or if there was none; if its copy failed, they are left and the samples are
  // taken instead.
  if (data.compression || !image->GetCompression()) data.encoded = image->GetDataStream();
  // Also the way out when the image gives no data stream. The compression may then be set together
  // with samples.
  if (!data.encoded) data.samples = image->GetSampleStream();
  std::u16string key;
  // Only the answer counts; the key itself is not used.
  data.isShareable = source->GetResourceKey(image, key);
  return data;
}

// Stencil and soft masks are images of their own and go through CopyAs, so one that several images
// use is copied once. A colour key is just numbers and is copied by value.
BSE::CObjectPtr<CMask> CDocumentDriver::CopyMask(const CMask* mask, CContainer source, CContainer target) {
  if (!mask) return nullptr;
  if (mask->kind == CMask::Stencil || mask->kind == CMask::Soft)
    return new CMask(mask->kind, CopyAs(mask->image.Get(), source, target));
  if (mask->kind != CMask::ColorKey) return nullptr;
  std::vector<uint32_t> minimums = mask->minimums, maximums = mask->maximums;
  // Cuts both lists to the shorter one, so that each minimum has its maximum: with 3 minimums and
  // 4 maximums, the fourth maximum is dropped.
  minimums.resize(std::min(minimums.size(), maximums.size()));
  maximums.resize(minimums.size());
  return new CMask(std::move(minimums), std::move(maximums));
}

// Sets only what the source states, so that the target's defaults stand for the rest. It must run
// before the copy is finalized.
static void CopyImageAttributes(const IImage& image, IImage& copy) {
  if (image.GetInterpolate()) copy.SetInterpolate(true);
  if (CColor minimums, maximums; image.GetDecode(minimums, maximums)) copy.SetDecode(minimums, maximums);
  if (ERenderingIntent intent; image.GetRenderingIntent(intent)) copy.SetRenderingIntent(intent);
  if (const int kind = image.GetSoftMaskInData()) copy.SetSoftMaskInData(kind);
}

BSE::CObjectPtr<IImage> CDocumentDriver::CopyImage(IImage* image, CContainer source, CContainer target) {
  return Complete([&] {
    // Null is passed on, whether there was no space or its copy failed. JPEG 2000 data, for one,
    // can do without, as they may carry their own.
    const auto space = CopyOptional(image->GetColorSpace(), source, target);
    const auto mask = CopyMask(image->GetMask(), source, target);
    CColor matte;
    // The matte is the colour that the samples were blended with beforehand, which means something
    // only with a soft mask. It is therefore asked for only once such a mask has been copied.
    const bool hasMatte = mask && mask->kind == CMask::Soft && image->GetMatte(matte);
    const SImageData data = CopyImageData(image, source, target);
    auto copy = target->CreateImage(image->GetWidth(), image->GetHeight(), image->GetBitsPerComponent(), space,
                                    data.compression, data.encoded, data.samples, mask, hasMatte ? &matte : nullptr,
                                    data.isShareable);
    if (copy) CopyImageAttributes(*image, *copy);
    return copy;
  });
}

BSE::CObjectPtr<IImageMask> CDocumentDriver::CopyImageMask(IImageMask* mask, CContainer source, CContainer target) {
  return Complete([&] {
    const SImageData data = CopyImageData(mask, source, target);
    // A mask has neither a colour space nor a mask of its own; its polarity goes over as a flag.
    auto copy = target->CreateImageMask(mask->GetWidth(), mask->GetHeight(), data.compression, data.encoded,
                                        data.samples, mask->IsInverted(), data.isShareable);
    if (copy && mask->GetInterpolate()) copy->SetInterpolate(true);
    return copy;
  });
}

// The copiers below carry over parameters only. The data that they describe are moved by
// CopyImageData.
BSE::CObjectPtr<IImageCompression> CDocumentDriver::CopyImageCompression(IImageCompression* compression, CContainer,
                                                                         CContainer target) {
  return Complete([&]() -> CPtr<IImageCompression> {
    if (auto* jpeg = dynamic_cast<IJpegCompression*>(compression)) return CopyJpegCompression(jpeg, target);
    if (auto* generic = dynamic_cast<IGenericDataCompression*>(compression))
      return CopyGenericDataCompression(generic, target);
    if (auto* fax = dynamic_cast<ICcittFaxCompression*>(compression)) return CopyCcittFaxCompression(fax, target);
    if (auto* jbig2 = dynamic_cast<IJbig2Compression*>(compression)) return CopyJbig2Compression(jbig2, target);
    // The type is all there is to copy, so the cast serves only as a test.
    if (dynamic_cast<IJpeg2000Compression*>(compression)) return CopyJpeg2000Compression(target);
    return ReportUnsupported("unknown image compression type");
  });
}

BSE::CObjectPtr<IImageCompression> CDocumentDriver::CopyJpegCompression(IJpegCompression* jpeg, CContainer target) {
  return target->CreateJpegCompression(jpeg->GetColorTransform());
}

BSE::CObjectPtr<IImageCompression> CDocumentDriver::CopyGenericDataCompression(IGenericDataCompression* generic,
                                                                               CContainer target) {
  // The encoded bytes may go over unchanged, so each parameter that their decoding depends on has
  // to arrive unchanged too. A wrong predictor or column count would garble the rows.
  return target->CreateGenericDataCompression(generic->GetKind(), generic->GetPredictor(), generic->GetColors(),
                                              generic->GetBitsPerComponent(), generic->GetColumns(),
                                              generic->GetEarlyChange());
}

BSE::CObjectPtr<IImageCompression> CDocumentDriver::CopyCcittFaxCompression(ICcittFaxCompression* fax,
                                                                            CContainer target) {
  // As above: the rows can't be decoded without the same K, flags and width.
  return target->CreateCcittFaxCompression(fax->GetK(), fax->GetFlags(), fax->GetColumns());
}

BSE::CObjectPtr<IImageCompression> CDocumentDriver::CopyJbig2Compression(IJbig2Compression* jbig2, CContainer target) {
  // The globals are segments that the image's own data refer to, so they have to go along.
  return target->CreateJbig2Compression(jbig2->GetGlobalsStream());
}

BSE::CObjectPtr<IImageCompression> CDocumentDriver::CopyJpeg2000Compression(CContainer target) {
  return target->CreateJpeg2000Compression();
}

}  // namespace DOC

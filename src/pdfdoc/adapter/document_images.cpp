// New images and image masks in a document's file.
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "pdf/color/color_space.h"
#include "pdf/file/file.h"
#include "pdf/object/indirect_object.h"
#include "pdf/object/stream_object.h"
#include "pdfdoc/adapter/document.h"
#include "pdfdoc/adapter/image.h"
#include "pdfdoc/adapter/image_compression.h"

namespace PDFDOC {
namespace {

bool IsSmallEnoughForContent(BSE::IStream* data) {
  constexpr int64_t MostBytes = 255;
  // 255 bytes pass and 256 don't. A negative length is refused too, so that it doesn't count as
  // small.
  return data && data->GetLength() >= 0 && data->GetLength() <= MostBytes;
}

PDF::CObjectPtr MakeColorKey(const DOC::CMask& mask, size_t components) {
  if (mask.minimums.size() < components || mask.maximums.size() < components) {
    BSE::Trace("E", TraceComponent, "Color key mask is invalid.");
    return nullptr;
  }
  PDF::CObjectPtr array = PDF::MakeArray();
  // Gives a minimum and a maximum for each component in turn: minimums 10, 20 and maximums 15, 25
  // with two components become 10 15 20 25. Limits beyond the number of components are ignored.
  for (size_t i = 0; i < components; ++i)
    for (uint32_t limit : {mask.minimums[i], mask.maximums[i]}) array->Add(PDF::MakeInteger(limit));
  return array;
}

}  // namespace

// An image on its way into the file. Set writes the short key for an inline image and the full one
// otherwise, and skips null values, so callers can pass optional entries without a test. isInline
// has to be settled before the first Set.
struct CDocument::SNewImage {
  void Set(const char* key, const char* abbreviation, const PDF::CObjectPtr& value) const {
    if (value) object->AddEntry(isInline ? abbreviation : key, value);
  }

  PDF::CObjectPtr object;  // null when there are no data
  bool isInline = false;
  CImageCompression* compression = nullptr;
};

// The object with its size and data.
CDocument::SNewImage CDocument::CreateImageObject(int width, int height, DOC::IImageCompression* compression,
                                                  BSE::IStream* encoded, BSE::IStream* samples, bool mayBeInline) {
  SNewImage image;
  image.compression = dynamic_cast<CImageCompression*>(compression);
  if (compression && !image.compression) encoded = nullptr;  // nobody could tell how they are encoded
  if (!encoded && !samples) return image;
  // Samples alone never make an inline image, since the size test fails on null encoded data.
  image.isInline =
      mayBeInline && IsSmallEnoughForContent(encoded) && (!image.compression || image.compression->IsAllowedInline());
  image.object = image.isInline ? PDF::CObjectPtr(new PDF::CIndirectObject(PDF::CIndirectObject::InlineImage, GetFile(),
                                                                           PDF::CIndirectObject::InMemory))
                                : NewObject({{"Type", PDF::MakeName("XObject")}, {"Subtype", PDF::MakeName("Image")}});
  image.Set("Width", "W", PDF::MakeInteger(width));
  image.Set("Height", "H", PDF::MakeInteger(height));

  // Asked after isInline is decided, because the name depends on it.
  const char* filter = image.compression ? image.compression->GetFilterName(image.isInline) : nullptr;
  const PDF::CObjectPtr parameters = image.compression ? image.compression->GetObject() : nullptr;
  if (!encoded) {
    // SetData takes the filter and parameters along with the samples, so the entries below are
    // needed only for data that come encoded.
    PDF::CImage(image.object).SetData(samples, filter, parameters);
    return image;
  }
  image.object->SetStreamObject(new PDF::CStreamObject(encoded));
  image.Set("Filter", "F", filter ? PDF::MakeName(filter) : nullptr);
  image.Set("DecodeParms", "DP", parameters);
  return image;
}

void CDocument::WriteMask(const PDF::CObjectPtr& image, const DOC::CMask& mask, int components,
                          const DOC::CColor* matte) {
  // Null for a mask image of another document, and then a stencil or soft mask is left out. A
  // colour key has no need of it.
  const PDF::CObjectPtr object = GetObjectOf(mask.image);
  auto* sampled = dynamic_cast<CImage*>(mask.image.Get());
  if (mask.kind == DOC::CMask::ColorKey) {
    PDF::AddEntries(image, {{"Mask", MakeColorKey(mask, components)}});
  } else if (object && mask.kind == DOC::CMask::Stencil) {
    // Here and below, a mismatch between the kind of mask and the kind of image is traced, and the
    // mask is written all the same.
    if (sampled) BSE::Trace("E", TraceComponent, "ImageMask entry of image mask not sets.");
    image->AddEntry("Mask", object);
  } else if (object && mask.kind == DOC::CMask::Soft) {
    if (!sampled) BSE::Trace("E", TraceComponent, "ImageMask entry of soft-mask image set.");
    PDF::AddEntries(image, {{"SMask", sampled ? sampled->GetSoftMaskObject(matte) : object}});
  }
}

BSE::CObjectPtr<DOC::IImage> CDocument::CreateImage(int width, int height, int bitsPerComponent,
                                                    DOC::IColorSpace* space, DOC::IImageCompression* compression,
                                                    BSE::IStream* encoded, BSE::IStream* samples, DOC::CMask* mask,
                                                    const DOC::CColor* matte, bool neverInline) {
  const PDF::CColorSpace* own = GetOwnColorSpace(space);
  if (!own) {
    BSE::Trace("E", TraceComponent, "Color space was not copied");
    return nullptr;
  }
  // An image with a mask is never inline, since the format has no mask entries for inline images.
  const SNewImage image = CreateImageObject(width, height, compression, encoded, samples, !neverInline && !mask);
  if (!image.object) return nullptr;
  image.Set("BitsPerComponent", "BPC", PDF::MakeInteger(bitsPerComponent));
  image.Set("ColorSpace", "CS", own->GetObject());
  // Sixteen bits per component came with PDF 1.5; up to eight, no version is asked for.
  if (bitsPerComponent > 8) RequirePdfVersion(1, 5);
  if (mask) WriteMask(image.object, *mask, own->GetNumberOfComponents(), matte);

  // A grey image may become a soft mask after it has been written; only then is its matte known.
  PDF::CObjectPtr pendingMatte;
  // The family test relies on the order of the enumerators. The placeholder is a separate object,
  // locked so that it isn't written before its value is known; the image merely refers to it and
  // need not wait.
  if (!image.isInline && !mask && own->GetNumberOfComponents() == 1 && own->GetFamily() <= DOC::ICCBased) {
    pendingMatte = GetFile()->CreateObject();
    pendingMatte->Lock();
    image.object->AddEntry("Matte", pendingMatte);
  }
  return new CImage(image.object, image.isInline, image.compression, space, mask, pendingMatte);
}

BSE::CObjectPtr<DOC::IImageMask> CDocument::CreateImageMask(int width, int height, DOC::IImageCompression* compression,
                                                            BSE::IStream* encoded, BSE::IStream* samples, bool inverted,
                                                            bool neverInline) {
  const SNewImage image = CreateImageObject(width, height, compression, encoded, samples, !neverInline);
  if (!image.object) return nullptr;
  image.Set("ImageMask", "IM", PDF::MakeBoolean(true));
  // Without inversion the null is skipped by Set, and the format's default of 0 and 1 applies.
  image.Set("Decode", "D", inverted ? PDF::MakeIntegerArray({1, 0}) : nullptr);
  return new CImageMask(image.object, image.isInline, image.compression);
}

}  // namespace PDFDOC

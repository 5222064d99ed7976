// Tells and chooses the compression of an image.
#include "bse/system/trace.h"
#include "image/codec/codec.h"
#include "image/convert/image_filter.h"
#include "image/convert/image_size_filter.h"
#include "image/convert/new_image.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

struct SImageCoding {
  CCodec::ECompression compression;
  const char* filter;
};

// Read in both directions, from compression to filter and back. Group 3 is left out because it
// shares its filter with Group 4 and is told apart by K, so GetFilterName has no name for it.
constexpr SImageCoding ImageCodings[] = {
    {CCodec::JPEG, "DCTDecode"},        {CCodec::Flate, "FlateDecode"}, {CCodec::LZW, "LZWDecode"},
    {CCodec::Group4, "CCITTFaxDecode"}, {CCodec::JBIG2, "JBIG2Decode"}, {CCodec::JPEG2000, "JPXDecode"},
};

// The one filter that compresses, and its parameters.
std::pair<EFilter, CObjectPtr> FindCompression(const CObjectPtr& image) {
  const CObjectPtr filter = image["Filter"], parameters = image["DecodeParms"];
  const bool isText = filter->IsArray() && filter->GetSize() == 2 && EqualsName(filter[0], "ASCII85Decode");
  if (isText) BSE::Trace("E", "PDF Image", "TODO: fix GetCompressionType semantics");
  // Two filters are taken only if the first is ASCII85Decode, and then the second one counts.
  // Other chains, and an empty array, have no single answer.
  if (filter->IsArray() && filter->GetSize() != 1 && !isText) return {EFilter::Unknown, nullptr};
  // Filter and parameters may each be an array or a lone entry. In arrays the same position
  // belongs together.
  const auto pick = [at = int(isText)](const CObjectPtr& entry) { return entry->IsArray() ? entry[at] : entry; };
  return {FindFilter(pick(filter)->GetName()), pick(parameters)};
}

}  // namespace

const char* GetFilterName(int compression) {
  for (const SImageCoding& coding : ImageCodings)
    if (coding.compression == compression) return coding.filter;
  return nullptr;
}

// The sign of K tells the scheme: -1 for Group 4, 0 for rows coded one by one, above 0 for the
// mixed form. Null for compressions other than fax.
CObjectPtr CreateFaxParameters(int compression, int width) {
  if (!CCodec::IsFax(compression)) return nullptr;
  if (compression == CCodec::Group4) return MakeDictionary({{"K", MakeInteger(-1)}, {"Columns", MakeInteger(width)}});
  const int k = compression == CCodec::Group3 ? 0 : 2;
  return MakeDictionary({{"K", MakeInteger(k)}, {"Columns", MakeInteger(width)}, {"EndOfLine", MakeBoolean(true)}});
}

int CImage::GetCompressionType() const {
  if (!Get("Filter")) return CCodec::None;
  const auto [filter, parameters] = FindCompression(*this);
  // Group 3 has to be found before the table is searched. A negative K falls through to it, where
  // the fax filter stands for Group 4.
  if (const CObjectPtr k = parameters["K"];
      filter == EFilter::CCITTFax && (!k || k->IsInteger()) && k->GetIntegerValue() >= 0)
    return k->GetIntegerValue() == 0 ? CCodec::Group3 : CCodec::Group3TwoDimensional;
  for (const SImageCoding& coding : ImageCodings)
    if (FindFilter(coding.filter) == filter) return coding.compression;
  return CCodec::OtherCompression;
}

bool CImage::GetBlackIs1() const {
  const auto [filter, parameters] = FindCompression(*this);
  return filter == EFilter::CCITTFax && parameters["BlackIs1"]->GetBooleanValue();
}

bool CImage::CompressSamples(bool onlyDeflate) {
  constexpr int LeastJPEGSide = 16;
  // Data that has a filter stays as it is and counts as done.
  if (Get("Filter")) return true;
  CImageParams params;
  const CStreamPtr samples = OpenStoredSamples(params);
  if (!samples) return false;
  // A colour key needs its samples as they are.
  const bool fitsJPEG = params.bitsPerComponent == 8 && !params.HasIndexes() && !GetMask()->IsArray() &&
                        GetDeviceFormat(params.GetComponents()) != DOC::FormatNone &&
                        std::min(params.width, params.height) >= LeastJPEGSide &&
                        std::max(params.width, params.height) <= CCodec::LargestJPEGSide;
  // The order matters: the caller's wish comes first, then one bit, then JPEG. An 8-bit RGB image
  // of 640 by 480 becomes JPEG, but one of 15 by 400 is deflated, as its shorter side is below 16.
  const int compression = onlyDeflate   ? CCodec::Flate
                          : IsBitonal() ? CCodec::Group4
                          : fitsJPEG    ? CCodec::JPEG
                                        : CCodec::Flate;
  // Encoders take neither fewer rows nor more.
  return ReplaceStoredSamples(new CImageSizeFilter(samples, Get(), GetDataSize(), params.colorSpace), params,
                              GetFilterName(compression), CreateFaxParameters(compression, params.width));
}

bool CImage::Compress() {
  // The results are joined with &=, which unlike && still runs the later calls, so the masks are
  // tried even if the image itself failed.
  bool isDone = CompressSamples(false);
  if (GetMask()->IsStream()) isDone &= CImage(GetMask()).CompressSamples(false);
  // Opacity is deflated only, because JPEG would alter its values.
  if (Get("SMask")->IsStream()) isDone &= GetSMask().CompressSamples(true);
  return isDone;
}

}  // namespace PDF

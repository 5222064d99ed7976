// Makes the stages that decode the data of streams.
#include <cmath>

#include "bse/filters/ascii_filters.h"
#include "bse/filters/ccitt_fax_filter.h"
#include "bse/filters/dct_filter.h"
#include "bse/filters/encoded_data.h"
#include "bse/filters/flate_filter.h"
#include "bse/filters/jbig2_filter.h"
#include "bse/filters/lzw_filter.h"
#include "bse/filters/prediction_filter.h"
#include "bse/filters/run_length_filter.h"
#include "bse/stream/cached_stream.h"
#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "image/tiff/jpeg_extractor.h"
#include "pdf/crypt/crypt_filter.h"
#include "pdf/document/document.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/filters/jpx_stage.h"
#include "pdf/object/error.h"
#include "pdf/object/filter_chain.h"

namespace PDF {

namespace {

// Puts the stage that undoes the prediction on top of the decoder, which it reads from. A missing
// Predictor counts as 1, and for 1 or less the decoder is returned as it is. Missing sizes count
// as 8 bits, one color and one column.
CStreamPtr AddPredictor(const CStreamPtr& decoder, const CObjectPtr& parameters) {
  BSE::SPredictionParameters prediction;
  const int predictor = GetInteger(parameters["Predictor"], 1);
  if (predictor <= 1) return decoder;
  prediction.predictor = static_cast<unsigned>(predictor);
  prediction.bitsPerComponent = static_cast<unsigned>(GetInteger(parameters["BitsPerComponent"], 8));
  prediction.colors = static_cast<unsigned>(GetInteger(parameters["Colors"], 1));
  prediction.columns = static_cast<unsigned>(GetInteger(parameters["Columns"], 1));
  return new BSE::CPredictionDecodeFilter(decoder, &prediction);
}

CStreamPtr CreateLZWDecoder(BSE::IStream* source, const CObjectPtr& stream, const CObjectPtr& parameters) {
  BSE::SLZWParameters lzw;
  // Without the entry the default of the structure stays in force.
  lzw.earlyChange = GetInteger(parameters["EarlyChange"], lzw.earlyChange);
  return new BSE::CLZWDecodeFilter(source, &lzw, stream);
}

CStreamPtr CreateFaxDecoder(BSE::IStream* source, const CObjectPtr& stream, const CObjectPtr& parameters) {
  BSE::SCCITTFaxParameters fax = GetFaxParameters(parameters);
  // Without an end of block in the data only the number of rows tells where to stop, so the height
  // of the image stands in when the parameters give none.
  if (fax.rows == 0 && !fax.endOfBlock) fax.rows = GetInteger(GetImageEntry(stream, "Height", "H"), 0);
  return new BSE::CCCITTFaxDecodeFilter(source, &fax, stream);
}

// Without decode parameters, images of three components count as YCbCr and all others as stored plainly.
int GetColorTransform(const CObjectPtr& stream, const CObjectPtr& parameters) {
  // Parameters that lack the entry give -1, not the guess from the color space below.
  if (parameters) return GetInteger(parameters["ColorTransform"], -1);
  const CObjectPtr definition = GetImageEntry(stream, "ColorSpace", "CS");
  // A color space that refers back to the image itself would lead in a circle, so it is reported
  // before anything tries to resolve it.
  if (definition->IsIndirect() && definition->GetObjNumber() == stream->GetObjNumber()) {
    BSE::ReportError(stream, new CError(Code::InvalidColorSpace));
    return 0;
  }
  const CImageColorSpace space(stream);
  // The truth value becomes the number: 1 for three components and also when no color space can be
  // made, 0 for one or four.
  return !space || space->GetNumberOfComponents() == 3;
}

// What PDF/A asks of JPEG data. It is read to its end.
void CheckDCTSegments(BSE::IStream& source, const CObjectPtr& stream) {
  using Scan = TIFF::CJPEGExtractor;
  constexpr unsigned Required = Scan::Complete | Scan::HasEnd;
  const auto data = BSE::MakeObject<BSE::CBufferStream>(BSE::ReadEncodedData(source));
  unsigned findings;
  // When the scan itself fails, nothing is reported here.
  if (!Scan::ScanJPEG(data, 0, data->GetLength(), findings)) return;
  // Both bits must be set. If either or both are missing, there is one report.
  if ((findings & Required) != Required) BSE::ReportError(stream, new CError(Code::MissingJPEGSegment));
  if (findings & Scan::HasArithmeticFrame) BSE::ReportError(stream, new CError(Code::InvalidJPEGSegment));
  if (findings & Scan::HasDamage && stream->GetFile()->IsValidating())
    BSE::ReportError(stream, new CError(Code::EmptyJPEGSegment));
}

CStreamPtr CreateDCTDecoder(CStreamPtr source, const CObjectPtr& stream, const CObjectPtr& parameters) {
  BSE::SDCTParameters dct;
  dct.colorTransform = GetColorTransform(stream, parameters);
  dct.height = GetInteger(GetImageEntry(stream, "Height", "H"), 0);
  dct.additionalWarnings = stream->GetFile() && stream->GetFile()->IsValidating();
  // The data of an inline image has no end that could be read to.
  const bool isChecked = GetPdfAPart(stream) != 0 && stream->GetObjNumber() > 0;
  // The check needs the data from its start although the decoder was put on the source first. A
  // source that cannot seek is therefore wrapped in a cache that can go back.
  if (isChecked && !source->IsSeekable()) source = new BSE::CCachedInputStream(source);
  CStreamPtr decoder(new BSE::CDCTDecodeFilter(source, &dct, stream));
  // The check only reports. Whatever it finds, and also when the source cannot be rewound, the
  // decoder is returned.
  if (isChecked && decoder->IsValid() && source->Rewind()) CheckDCTSegments(*source, stream);
  return decoder;
}

// The global segments that were used last in a document. A scanned book often has the letters of all its pages there.
struct SRecentGlobals : BSE::CObject {
  static constexpr const char* Key = "JBIG2Globals";

  int objectNumber = 0;
  std::shared_ptr<JBIG2::CSegmentList> segments;
};

bool HasImageFilter(const CObjectPtr& stream) {
  const CObjectPtr filter = GetImageEntry(stream, "Filter", "F");
  return HasFilter(filter, EFilter::JBIG2) || HasFilter(filter, EFilter::JPX) || HasFilter(filter, EFilter::DCT);
}

// Returns the segments shared by the images of a document, or null when there are none to use. One
// set is kept per document, under a fixed key, and its object number tells whether it belongs to
// the globals asked for.
std::shared_ptr<JBIG2::CSegmentList> GetGlobals(const CObjectPtr& globals, const CObjectPtr& image) {
  if (!globals->IsStream()) return nullptr;
  // Globals are plain segments. If they had an image filter, decoding them could ask for globals
  // again, even for themselves, and never end.
  if (HasImageFilter(globals)) {
    BSE::ReportError(image, new BSE::CError(Code::ProhibitedValue, "key", "Filter", "val",
                                            "/JBIG2Decode, /JPXDecode, or /DCTDecode"));
    return nullptr;
  }
  // Changed globals neither read nor fill the cache, since segments kept under the same object
  // number may come from the earlier data.
  CDocument* document = globals->IsDirty() ? nullptr : GetDocument(globals);
  auto* recent =
      document ? document->FindCached<SRecentGlobals>(CDocument::CachedOthers, SRecentGlobals::Key) : nullptr;
  if (recent && recent->objectNumber == globals->GetObjNumber()) return recent->segments;

  const CStreamPtr data = globals->OnGetDecodedStream();
  if (!data) return nullptr;
  const auto fresh = BSE::MakeObject<SRecentGlobals>();
  fresh->objectNumber = globals->GetObjNumber();
  // Errors in the globals are reported for the image that uses them.
  fresh->segments = BSE::ReadJBIG2Globals(*data, image);
  if (document) document->Cache(CDocument::CachedOthers, SRecentGlobals::Key, fresh);
  return fresh->segments;
}

CStreamPtr CreateJBIG2Decoder(BSE::IStream* source, const CObjectPtr& stream, const CObjectPtr& parameters) {
  BSE::SJBIG2Parameters jbig2;
  jbig2.globals = GetGlobals(parameters["JBIG2Globals"], stream);
  CStreamPtr decoder(new BSE::CJBIG2DecodeFilter(source, &jbig2, stream));
  // A few bytes can describe a blank page of any size: a huge one must be announced by the dictionary too.
  constexpr double HarmlessPixels = 1 << 26;
  const double announced = stream["Width"]->GetRealValue() * stream["Height"]->GetRealValue();
  // The filter has filled in the size of the page by now, so this test must follow its
  // construction. Without an announced size, 49152 x 49152 = 2415919104 pixels exceed the limit of
  // 67108864 and are refused. An announced 10000 x 10000 raises the limit to 267108864. The
  // products are taken as doubles so that they cannot overflow.
  if (double(jbig2.width) * jbig2.height <= HarmlessPixels + 2 * std::abs(announced)) return decoder;
  BSE::ReportError(stream, new BSE::CJBIG2Error(BSE::CJBIG2Error::Error, JBIG2::TooLarge));
  return nullptr;
}

// The crypt filter "Identity" undoes the decryption that all streams of the file get.
CStreamPtr SkipDecryption(BSE::IStream* source, const CObjectPtr& parameters) {
  // A missing name counts as Identity. Any other name gives no stage at all, so the data is not
  // passed on in a form that nobody can read.
  if (const CObjectPtr name = parameters["Name"]; name && !EqualsName(name, "Identity")) {
    BSE::Trace("D", "PDF Filter", "Crypt filter not supported.");
    return nullptr;
  }
  // Decryption is bypassed by going on with the stream below it. This works only when it is the
  // stage directly under this one; any other source is returned unchanged.
  auto* decryption = dynamic_cast<CDecryptFilter*>(source);
  return decryption ? decryption->GetStream() : source;
}

}  // namespace

// Makes the stage for one filter on top of the source, so a list of filters takes one call for
// each, every call getting the result of the one before. Null means an invalid source, an unknown
// filter or a stage that was refused.
CStreamPtr CreateDecodeFilterChain(BSE::IStream* source, const char* name, const CObjectPtr& streamObject,
                                   const CObjectPtr& parameters) {
  if (!BSE::IsValidStream(source)) return nullptr;
  switch (FindFilter(name)) {
    case EFilter::ASCIIHex:
      return new BSE::CASCIIHexDecodeFilter(source, streamObject);
    case EFilter::ASCII85:
      return new BSE::CASCII85DecodeFilter(source, streamObject);
    case EFilter::RunLength:
      return new BSE::CRunLengthDecodeFilter(source, streamObject);
    case EFilter::LZW:
      return AddPredictor(CreateLZWDecoder(source, streamObject, parameters), parameters);
    case EFilter::Flate:
      return AddPredictor(new BSE::CFlateDecodeFilter(source, streamObject), parameters);
    case EFilter::CCITTFax:
      return CreateFaxDecoder(source, streamObject, parameters);
    case EFilter::DCT:
      return CreateDCTDecoder(source, streamObject, parameters);
    case EFilter::JBIG2:
      return CreateJBIG2Decoder(source, streamObject, parameters);
    case EFilter::JPX:
      return CreateJPXDecoder(source, streamObject);
    case EFilter::Crypt:
      return SkipDecryption(source, parameters);
    default:
      return nullptr;
  }
}

}  // namespace PDF

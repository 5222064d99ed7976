// Makes the stages that encode the data of streams.
#include "bse/filters/ascii_filters.h"
#include "bse/filters/ccitt_fax_filter.h"
#include "bse/filters/dct_filter.h"
#include "bse/filters/flate_filter.h"
#include "bse/filters/jbig2_filter.h"
#include "bse/filters/lzw_filter.h"
#include "bse/filters/run_length_filter.h"
#include "bse/system/trace.h"
#include "pdf/filters/filter_stage.h"
#include "pdf/filters/jpx_stage.h"
#include "pdf/object/filter_chain.h"

namespace PDF {

namespace {

// Fills in the height whenever the parameters lack the rows, while the decoder does so only for
// data without an end of block.
CStreamPtr CreateFaxEncoder(BSE::IStream* target, const CObjectPtr& stream, const CObjectPtr& parameters) {
  BSE::SCCITTFaxParameters fax = GetFaxParameters(parameters);
  if (fax.rows == 0) fax.rows = GetInteger(GetImageEntry(stream, "Height", "H"), 0);
  return new BSE::CCCITTFaxEncodeFilter(target, &fax, stream);
}

// Takes the format from the image dictionary and only the quality from the parameters. Null, with
// a trace, for anything but 8 bits and 1, 3 or 4 components.
CStreamPtr CreateDCTEncoder(BSE::IStream* target, const CObjectPtr& stream, const CObjectPtr& parameters) {
  const SImageFormat image(stream);
  if (image.bitsPerComponent != 8) {
    BSE::Trace("E", "PDF Filter", "DCT filter does not support %d bits per component.", image.bitsPerComponent);
    return nullptr;
  }
  BSE::SDCTParameters dct;
  dct.width = image.width;
  dct.height = image.height;
  dct.components = image.components;
  dct.quality = GetInteger(parameters["Quality"], dct.quality);
  if (image.components == 1) {
    dct.colorSpace = BSE::SDCTParameters::Gray;
  } else if (image.components == 3) {
    dct.colorSpace = BSE::SDCTParameters::RGB;
    // Set for RGB alone; gray and CMYK keep the default of the structure.
    dct.colorTransform = 1;
  } else if (image.components == 4) {
    dct.colorSpace = BSE::SDCTParameters::CMYK;
  } else {
    BSE::Trace("E", "PDF Filter", "DCT filter does not support %d components.", image.components);
    return nullptr;
  }
  CStreamPtr encoder(new BSE::CDCTEncodeFilter(target, &dct, stream));
  // An encoder that could not be set up becomes null, so that callers have a single sign of
  // failure to test.
  return encoder->IsValid() ? encoder : nullptr;
}

CStreamPtr CreateJBIG2Encoder(BSE::IStream* target, const CObjectPtr& stream) {
  constexpr double ImageResolution = 72;  // a dictionary has none of its own
  const SImageFormat image(stream);
  // Negative sizes are refused here because they would turn into huge ones in the unsigned fields
  // of the parameters. Zero passes.
  if (image.bitsPerComponent != 1 || image.components != 1 || image.width < 0 || image.height < 0) return nullptr;
  BSE::SJBIG2Parameters jbig2;
  jbig2.width = image.width;
  jbig2.height = image.height;
  jbig2.resolutionX = jbig2.resolutionY = ImageResolution;
  return new BSE::CJBIG2EncodeFilter(target, &jbig2, stream);
}

CStreamPtr CreateEncoder(EFilter filter, BSE::IStream* target, const CObjectPtr& stream, const CObjectPtr& parameters) {
  switch (filter) {
    case EFilter::ASCIIHex:
      return new BSE::CASCIIHexEncodeFilter(target);
    case EFilter::ASCII85:
      return new BSE::CASCII85EncodeFilter(target);
    case EFilter::RunLength:
      return new BSE::CRunLengthEncodeFilter(target);
    case EFilter::LZW:
      return new BSE::CLZWEncodeFilter(target, nullptr);
    case EFilter::Flate:
      // The quality counts as 100 when the parameters do not give it.
      return new BSE::CFlateEncodeFilter(target, stream, false,
                                         BSE::IsHastyQuality(GetInteger(parameters["Quality"], 100)));
    case EFilter::CCITTFax:
      return CreateFaxEncoder(target, stream, parameters);
    case EFilter::DCT:
      return CreateDCTEncoder(target, stream, parameters);
    case EFilter::JBIG2:
      return CreateJBIG2Encoder(target, stream);
    case EFilter::JPX:
      return CreateJPXEncoder(target, stream, parameters);
    // Crypt ends here too, as it has no encoder.
    default:
      return nullptr;
  }
}

}  // namespace

// Makes the encoder and leaves in the parameters what a later decoder needs. They are cleared on
// success for the other filters: LZW and Flate are written without prediction, so a Predictor left
// in place would make the decoder undo one that was never applied.
CStreamPtr CreateEncodeFilter(BSE::IStream* target, const char* name, const CObjectPtr& streamObject,
                              CObjectPtr& parameters) {
  const EFilter filter = FindFilter(name);
  // This must come before the clearing, since the encoders read their settings from the
  // parameters. When it fails the parameters stay as they were.
  CStreamPtr encoder = CreateEncoder(filter, target, streamObject, parameters);
  const bool keepsParameters = filter == EFilter::CCITTFax || filter == EFilter::DCT || filter == EFilter::JPX;
  if (encoder && !keepsParameters) parameters = nullptr;
  return encoder;
}

}  // namespace PDF

// The data of an image that was read: decoded, or as it is.
#include "bse/filters/ccitt_fax_filter.h"
#include "bse/filters/dct_filter.h"
#include "bse/filters/flate_filter.h"
#include "bse/filters/jbig2_filter.h"
#include "bse/filters/jpx_filter.h"
#include "bse/filters/lzw_filter.h"
#include "bse/limits.h"
#include "bse/stream/memory_stream.h"
#include "image/samples/samples.h"
#include "image/samples/trial_decoding.h"
#include "image/tiff/image.h"
#include "image/tiff/jpeg_copier.h"
#include "image/tiff/jpeg_extractor.h"
#include "image/tiff/pack_bits_filter.h"
#include "image/tiff/sample_filters.h"
#include "image/tiff/sample_streams.h"

namespace TIFF {

namespace {

// How many times larger than the file the samples may be before OpenSamples refuses them. LZW,
// Deflate and JPEG share the last limit.
int64_t GetExpansion(ECompression compression) {
  if (compression == Uncompressed || compression == PackBits) return PDF::RunExpansion;
  if (IsFax(compression) || compression == JBIG2 || compression == JPEG2000) return PDF::AnyExpansion;
  return PDF::DictionaryExpansion;
}

// Null when the data is not of the plain kind that other formats can embed.
CImage::CStreamPtr OpenPlainJPEG2000(BSE::IStream* data, BSE::IErrorContext* errorContext) {
  using Parameters = BSE::CJPXParameters;
  constexpr unsigned Wanted = Parameters::CheckColorSpecification | Parameters::CheckMethod |
                              Parameters::CheckEqualDepths | Parameters::CheckDepths;
  constexpr unsigned Unwanted = Parameters::FoundError | Parameters::FoundUnspecifiedChannel;
  Parameters parameters;
  parameters.checks = Wanted;
  CImage::CStreamPtr decoder = new BSE::CJPXDecodeFilter(data, &parameters, errorContext);
  // The decoder reports its findings in the same flags that asked for the checks, so they are read
  // after it is constructed. All four wanted flags must be set and neither of the unwanted ones.
  return (parameters.checks & (Wanted | Unwanted)) == Wanted ? decoder : nullptr;
}

}  // namespace

// The decoder turns YCbCr into RGB itself, which is why IsStoredAsYCbCr leaves JPEG out. Tables
// shared by several strips or tiles come from their own tag; without it the stream is null.
CImage::CStreamPtr CImage::CreateJPEGDecoder(BSE::IStream* data) const {
  BSE::SDCTParameters parameters;
  parameters.colorTransform = m_fields.photometric == YCbCr;
  return new BSE::CDCTDecodeFilter(data, &parameters, m_document->GetErrorContext(), GetTagStream(ETag::JPEGTables));
}

CImage::CStreamPtr CImage::CreateDecompressor(BSE::IStream* data) const {
  BSE::IErrorContext* errorContext = m_document->GetErrorContext();
  switch (m_fields.compression) {
    case Uncompressed:
      return data;
    case ModifiedHuffman:
    case Group3:
    case Group4: {
      const BSE::SCCITTFaxParameters parameters = GetFaxParameters();
      return new BSE::CCCITTFaxDecodeFilter(data, &parameters, errorContext);
    }
    case LZW:
      return new BSE::CLZWDecodeFilter(data, nullptr, errorContext);
    case Deflate:
    case OldDeflate:
      return new BSE::CFlateDecodeFilter(data, errorContext);
    case PackBits:
      return new CPackBitsDecodeFilter(data);
    case NewJPEG:
      return CreateJPEGDecoder(data);
    case JPEG2000:
      return new BSE::CJPXDecodeFilter(data, nullptr, errorContext);
    case JBIG2:
      return new BSE::CJBIG2DecodeFilter(data, nullptr, errorContext);
    default:
      // Old-style JPEG ends here too: its pieces are decoded as a whole by OpenSamples and not
      // block by block.
      return nullptr;
  }
}

// Undoes the writer's steps in reverse: first the bit order within bytes, then the compression,
// then the differences between neighbouring pixels.
CImage::CStreamPtr CImage::CreateDecodeFilter(CStreamPtr data) {
  if (m_fields.fillOrder == LowBitFirst) data = new CSwapBitsFilter(data);
  data = CreateDecompressor(data);
  const ECompression compression = m_fields.compression;
  // A predictor tag beside any other compression is ignored. This also keeps the predictor away
  // from the null of an unknown compression.
  const bool mayPredict = compression == LZW || compression == Deflate || compression == OldDeflate;
  if (mayPredict && m_fields.predictor == HorizontalDifferencing) data = new CPredictorDecodeFilter(data, this);
  return data;
}

CImage::CStreamPtr CImage::OpenSamples() {
  if (!IsValid() || !m_document->GetInput()) return nullptr;
  // Tiles may be larger than the image.
  const int64_t size = BSE::CheckedMultiply({std::max(GetRowBytes(), GetBandBytes(GetBlockWidth())),
                                             std::max(m_fields.height, m_blockHeight)})
                           .value_or(INT64_MAX);
  // Done before any decoder is created, so that a small file can't claim an enormous image.
  if (!PDF::CanHoldImage(m_document->GetInput()->GetLength(), GetExpansion(m_fields.compression), size)) return nullptr;
  if (m_fields.compression == OldJPEG) {
    // The extractor joins the scattered pieces into one JPEG stream, so the steps for planes and
    // YCbCr below don't apply.
    const CStreamPtr data = CJPEGExtractor(this).GetStream();
    return data ? CreateJPEGDecoder(data) : nullptr;
  }
  CStreamPtr samples = GetPlaneCount() > 1 ? CStreamPtr(new CPlanarStream(this)) : OpenPlane(this, m_blocks);
  // Follows the joining of planes, because the conversion needs Y, Cb and Cr of a pixel together.
  if (samples->IsValid() && IsStoredAsYCbCr()) samples = new CYCbCrDecodeFilter(samples, this);
  return samples->IsValid() ? samples : nullptr;
}

CImage::CStreamPtr CImage::CreateIntegerSampleStream(BSE::IStream* samples) const {
  return new CIntegerSampleStream(samples, this);
}

// Gives data that can leave the file without its directory, or null. Old-style JPEG is rebuilt in
// memory; other data must be a single block.
CImage::CStreamPtr CImage::FindEncodedData() {
  const ECompression compression = m_fields.compression;
  if (compression == OldJPEG) {
    const CStreamPtr pieces = m_fields.fillOrder == LowBitFirst ? nullptr : CJPEGExtractor(this).GetStream();
    const CStreamPtr whole = new BSE::CMemoryStream;
    const auto output = BSE::MakeObject<COutput>(whole);
    // Finish has to succeed before the memory stream is used, as the buffered output may still
    // hold bytes back.
    return pieces && CJPEGCopier().Copy(output, *pieces) && output->Finish() ? whole : nullptr;
  }
  // JPEG data with a separate tables tag is incomplete by itself. LZW, Deflate and the like don't
  // stand alone either.
  const bool standsAlone = compression == Group4 || compression == JPEG2000 || compression == JBIG2 ||
                           (compression == NewJPEG && !m_directory.Find(ETag::JPEGTables));
  // An exact match is needed: a tile 256 wide for an image 200 wide would bring its padding along
  // as picture.
  const bool coversImage = GetBlockWidth() == m_fields.width && m_blockHeight == m_fields.height;
  if (!standsAlone || m_blocks.size() != 1 || !coversImage) return nullptr;
  const CStreamPtr data = OpenBlock(m_blocks[0]);
  return m_fields.fillOrder == LowBitFirst ? new CSwapBitsFilter(data) : data;
}

// Errors go to the trial and not to the document's error context, so a failed attempt isn't
// reported there. The size to expect is that of all rows of the image.
bool CImage::DecodesCleanly(BSE::IStream* data) const {
  PDF::CTrialDecoding trial;
  CStreamPtr decoder;
  if (m_fields.compression == Group4) {
    const BSE::SCCITTFaxParameters parameters = GetFaxParameters();
    decoder = new BSE::CCCITTFaxDecodeFilter(data, &parameters, &trial);
  } else if (m_fields.compression == JBIG2) {
    decoder = new BSE::CJBIG2DecodeFilter(data, nullptr, &trial);
  } else if (m_fields.compression == JPEG2000) {
    decoder = OpenPlainJPEG2000(data, &trial);
  } else {
    // Only the two JPEG compressions are left here, as FindEncodedData gives nothing for the
    // others.
    decoder = new BSE::CDCTDecodeFilter(data, nullptr, &trial);
  }
  return decoder && trial.Passes(*decoder, GetRowBytes() * m_fields.height);
}

CImage::CStreamPtr CImage::OpenEncodedStream() {
  if (!IsValid() || !m_document->GetInput() || !m_fields.extraSamples.empty()) return nullptr;
  const CStreamPtr data = FindEncodedData();
  // The first rewind is needed because rebuilt data was just written to its stream, the second
  // because the trial has read it. The caller gets the stream at its start.
  return data && data->Rewind() && DecodesCleanly(data) && data->Rewind() ? data : nullptr;
}

}  // namespace TIFF

// The data of an image on its way into the file.
#include "bse/filters/ccitt_fax_filter.h"
#include "bse/filters/dct_filter.h"
#include "bse/filters/flate_filter.h"
#include "bse/filters/jbig2_filter.h"
#include "bse/filters/jpx_filter.h"
#include "bse/filters/lzw_filter.h"
#include "bse/stream/memory_stream.h"
#include "image/tiff/image.h"
#include "image/tiff/jpeg_copier.h"
#include "image/tiff/pack_bits_filter.h"
#include "image/tiff/sample_filters.h"

namespace TIFF {

// Prefers the source's data as it stands in its file, so nothing is decoded and encoded again.
// Decoded samples are the fallback, used when decoding is forced, the source has no TIFF data or
// its encoded stream can't be had. Nothing is written here; the data waits in m_data until Save.
// Quality and page number stay those of this image, while the bit order and the position of the
// source are dropped.
bool CImage::CopyFrom(CImage& source, bool forceDecoding) {
  SFields fields = source.m_fields;
  fields.quality = m_fields.quality;
  fields.pageNumber = m_fields.pageNumber;
  fields.fillOrder = 0;
  fields.xPosition = fields.yPosition = 0;
  CStreamPtr data = forceDecoding || !source.HasTIFFData() ? nullptr : source.OpenEncodedStream();
  // Taken from the outcome and not from forceDecoding, because OpenEncodedStream may give nothing
  // as well.
  const bool isSamples = !data;
  if (isSamples) {
    data = source.OpenSamples();
    if (!data) return false;
    // These two describe how the source had laid out its encoded data and no longer hold for
    // decoded samples. The photometric value follows suit: samples of a YCbCr source are labelled
    // RGB.
    fields.predictor = fields.planarConfiguration = 0;
    if (fields.photometric == YCbCr) fields.photometric = RGB;
    if (fields.compression == 0) fields.compression = Uncompressed;
    // WriteRow expects the high byte first, so samples of more than one byte that come in the
    // other order are turned here.
    if (source.GetSampleBytes() > 1 && !source.IsHighByteFirst()) data = new CSwapBytesFilter(data, &source);
  }
  SetFields(std::move(fields));
  SetData(data, isSamples);
  return true;
}

// Just keeps the stream. Save passes it to WriteStrip, and isSamples decides there between
// encoding rows and copying bytes.
void CImage::SetData(BSE::IStream* data, bool isSamples) {
  m_data = data;
  m_dataIsSamples = isSamples;
}

// JPEG data holds neither indexes nor negatives.
void CImage::AdaptDataToJPEG() {
  // The fields have to change together with the data: BeginStrip, which runs later, takes the size
  // of a row and the settings of the encoder from them. A palette image of one sample per pixel
  // thus goes on as RGB with three.
  if (m_fields.photometric == Palette && m_fields.extraSamples.empty()) {
    m_data = new CIndexDecodeFilter(m_data, this);
    m_fields.photometric = RGB;
    m_fields.samplesPerPixel = 3;
  } else if (m_fields.photometric == WhiteIsZero) {
    m_data = new CInvertFilter(m_data);
    m_fields.photometric = BlackIsZero;
  }
}

// Writes the whole image as one strip. Encoded data is copied byte for byte; samples are read row
// by row until the height is reached. A source that ends early makes it fail, and what it holds
// beyond the last row is not read.
bool CImage::WriteStrip(BSE::IStream* source, bool isSamples) {
  if (!source->Rewind() || !BeginStrip(isSamples)) return false;
  if (!isSamples) return m_target->CopyFrom(source, BSE::CopyAll);
  // Sized after BeginStrip, which has checked the fields that the size of a row depends on.
  std::vector<unsigned char> row(GetRowBytes());
  while (m_rowsMissing > 0)
    if (source->ReadBlock(row.data(), row.size()) != row.size() || !WriteRow(row.data())) return false;
  return true;
}

// Opens the one strip an image gets. It refuses when a strip is open already or has been finished,
// which m_target and m_blocks tell. For samples it sets up the chain that WriteRow feeds:
// predictor, then encoder, then target.
bool CImage::BeginStrip(bool isSamples) {
  COutput* output = m_document->GetOutput();
  if (!output || m_target || !m_blocks.empty() || !HasValidFields()) return false;
  m_blockHeight = m_fields.height;
  m_stripStart = AlignOutput(*output);
  // JPEG data goes to memory first, since CopyJPEG has to take it apart before it reaches the
  // file. Other data goes straight to the output, from m_stripStart on.
  m_target = IsJPEG(m_fields.compression) ? CStreamPtr(new BSE::CMemoryStream) : CStreamPtr(output);
  m_dataIsSamples = isSamples;
  // Encoded data needs neither encoder nor row count. Its predictor field stays as it is, because
  // the directory must still tell how the data was made.
  if (!isSamples) return true;
  m_rowsMissing = m_fields.height;
  m_encoder = CreateEncoder(m_target);
  // Differences are taken just for LZW with 8 bits per sample. In the other cases the field is
  // cleared, or the directory would announce a predictor that the rows haven't been through.
  if (m_fields.predictor == HorizontalDifferencing && m_fields.compression == LZW && m_fields.bitsPerSample == 8)
    m_predictor = new CPredictorEncodeFilter(m_encoder, GetRowBytes(), m_fields.samplesPerPixel);
  else
    m_fields.predictor = 0;
  return !m_encoder || m_encoder->IsValid();
}

// Takes one row of GetRowBytes() bytes, high byte first, and refuses rows beyond the height.
bool CImage::WriteRow(const unsigned char* row) {
  if (m_rowsMissing == 0) return false;
  const size_t size = GetRowBytes();
  // The swap is done in m_row, as the row belongs to the caller. A 16-bit sample 0x1234 comes in
  // as 12 34 and is stored as 34 12. The JPEG 2000 encoder gets the row unswapped.
  if (GetSampleBytes() > 1 && m_fields.compression != JPEG2000) {
    m_row.assign(row, row + size);
    SwapBytes(m_row, GetSampleBytes());
    row = m_row.data();
  }
  // Enters the chain at its first link that exists, and with neither predictor nor encoder writes
  // to the target itself.
  if (!(m_predictor ? m_predictor : m_encoder ? m_encoder : m_target)->WriteAll(row, size)) return false;
  --m_rowsMissing;
  return true;
}

// Closes the strip that BeginStrip opened and notes where it lies. It fails while rows are
// missing, so a picture that is cut short gets no directory.
bool CImage::EndStrip() {
  if (!m_target || m_rowsMissing > 0 || (m_encoder && !m_encoder->Finish())) return false;
  if (IsJPEG(m_fields.compression)) return CopyJPEG();
  // A file that outgrows these numbers fails when its directory is linked.
  m_blocks = {{uint32_t(m_stripStart), uint32_t(m_document->GetOutput()->Tell() - m_stripStart)}};
  return true;
}

// Moves the JPEG data from memory into the file and corrects the fields by what its frame says.
// This has to come before the directory is filled, which takes width, height, samples and bits
// from these fields.
bool CImage::CopyJPEG() {
  CJPEGCopier jpeg;
  if (!m_target->Rewind() || !jpeg.Copy(m_document->GetOutput(), *m_target) || jpeg.strips.empty() ||
      jpeg.components.empty())
    return false;
  m_fields.width = jpeg.width;
  m_fields.height = jpeg.height;
  m_fields.samplesPerPixel = jpeg.components.size();
  m_fields.bitsPerSample = jpeg.precision;
  // Copied data is labelled by its number of components: 1 is gray, 3 is YCbCr unless the fields
  // say RGB, and other numbers count as separated. For samples CreateJPEGEncoder has settled the
  // label already.
  if (!m_dataIsSamples) {
    const size_t colors = jpeg.components.size();
    if (colors != 3 || m_fields.photometric != RGB)
      m_fields.photometric = colors == 1 ? BlackIsZero : colors == 3 ? YCbCr : Separated;
  }
  if (m_fields.compression == OldJPEG)
    AddOldJPEGEntries(jpeg);
  else
    AddNewJPEGEntries(jpeg);
  return true;
}

// Null where the samples are written as they are.
CImage::CStreamPtr CImage::CreateEncoder(BSE::IStream* target) {
  BSE::IErrorContext* errorContext = m_document->GetErrorContext();
  switch (m_fields.compression) {
    case ModifiedHuffman:
    case Group3:
    case Group4: {
      BSE::SCCITTFaxParameters parameters = GetFaxParameters();
      // Modified Huffman data is written without the closing code that the other two fax kinds
      // get.
      parameters.endOfBlock = m_fields.compression != ModifiedHuffman;
      // AddDataEntries writes the same field as FillOrder, so the tag and the bits agree.
      parameters.lowBitFirst = m_fields.fillOrder == LowBitFirst;
      return new BSE::CCCITTFaxEncodeFilter(target, &parameters, errorContext);
    }
    case LZW:
      return new BSE::CLZWEncodeFilter(target, nullptr);
    case Deflate:
    case OldDeflate:
      return new BSE::CFlateEncodeFilter(target, errorContext, false, BSE::IsHastyQuality(m_fields.quality));
    case PackBits:
      return new CPackBitsEncodeFilter(target, GetRowBytes());
    case OldJPEG:
    case NewJPEG:
      return CreateJPEGEncoder(target);
    case JPEG2000:
      return CreateJPEG2000Encoder(target);
    case JBIG2: {
      BSE::SJBIG2Parameters parameters;
      parameters.width = m_fields.width;
      parameters.height = m_fields.height;
      parameters.resolutionX = m_fields.xResolution;
      parameters.resolutionY = m_fields.yResolution;
      return new BSE::CJBIG2EncodeFilter(target, &parameters, errorContext);
    }
    default:
      return nullptr;
  }
}

// RGB is stored as YCbCr, and the image says so from then on.
CImage::CStreamPtr CImage::CreateJPEGEncoder(BSE::IStream* target) {
  using Parameters = BSE::SDCTParameters;
  Parameters parameters;
  parameters.width = m_fields.width;
  parameters.height = m_fields.height;
  parameters.components = m_fields.samplesPerPixel;
  parameters.quality = m_fields.quality;
  if (parameters.components == 1) parameters.colorSpace = Parameters::Gray;
  // This test must stay ahead of the next one, which changes the photometric value to YCbCr. The
  // other way round, RGB samples would match both and be announced to the encoder as YCbCr.
  if (parameters.components == 3 && m_fields.photometric == YCbCr) parameters.colorSpace = Parameters::YCbCr;
  if (parameters.components == 3 && m_fields.photometric == RGB) {
    parameters.colorSpace = Parameters::RGB;
    parameters.colorTransform = 1;
    // AddNewJPEGEntries looks at this value to decide whether coefficients and subsampling belong
    // in the directory.
    m_fields.photometric = YCbCr;
  }
  return new BSE::CDCTEncodeFilter(target, &parameters, m_document->GetErrorContext());
}

CImage::CStreamPtr CImage::CreateJPEG2000Encoder(BSE::IStream* target) const {
  using Parameters = BSE::CJPXParameters;
  Parameters parameters;
  parameters.width = m_fields.width;
  parameters.height = m_fields.height;
  parameters.bitsPerComponent = m_fields.bitsPerSample;
  parameters.components = m_fields.samplesPerPixel;
  parameters.resolutionX = m_fields.xResolution;
  parameters.resolutionY = m_fields.yResolution;
  parameters.quality = m_fields.quality;
  // Photometric values other than the four named here are passed on as gray.
  parameters.colorSpace = m_fields.photometric == RGB         ? Parameters::RGB
                          : m_fields.photometric == Separated ? Parameters::CMYK
                          : m_fields.photometric == YCbCr     ? Parameters::YCC
                          : m_fields.photometric == CIELab    ? Parameters::Lab
                                                              : Parameters::Gray;
  return new BSE::CJPXEncodeFilter(target, &parameters, m_document->GetErrorContext());
}

}  // namespace TIFF

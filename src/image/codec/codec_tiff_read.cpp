/*
 * Opens a TIFF document and hands out one page at a time, as decoded rows or as compressed data.
 * OnReadPage copies the page's fields into the codec's members, DescribeColors settles the color
 * space and whether rows are inverted, and then OpenEncodedData or OpenRows sets m_data. Whether
 * m_data holds rows or compressed data is told by m_compression, which is None for rows.
 * OnReadLine therefore serves the one kind and OnGetEncodedStream the other.
 */
#include <algorithm>

#include "bse/filters/invert_filter.h"
#include "bse/stream/memory_stream.h"
#include "image/codec/codec_heif.h"
#include "image/codec/codec_tiff.h"
#include "image/codec/modca.h"
#include "image/tiff/sample_filters.h"

namespace PDF {

namespace {

bool Contains(const std::string& text, const char* part) { return text.find(part) != std::string::npos; }

}  // namespace

// The signature is tried first because the other test converts the whole input. Its result is
// dropped here, and OnOpen converts again.
bool CCodecTIFF::OnIsFormat(BSE::IStream* stream) {
  if (TIFF::CDocument::ReadSignature(*BSE::MakeObject<TIFF::CInput>(stream))) return true;
  // Those begin with a 0, like some MO:DCA files.
  return !CCodecHEIF::HasFileTypeBox(*stream) && ConvertMODCAToTIFF(*stream, m_errorContext);
}

bool CCodecTIFF::OnOpen(BSE::IStream* stream) {
  const BSE::CObjectPtr<BSE::IStream> converted = ConvertMODCAToTIFF(*stream, m_errorContext);
  m_document = new TIFF::CDocument(converted ? converted.Get() : stream, m_errorContext, TIFF::CDocument::ForReading);
  m_pageCount = m_document->GetPageCount();
  return m_document->IsValid();
}

bool CCodecTIFF::OnReadPage(int page) {
  constexpr double HighestResolution = 4800;
  ClearImage();
  m_data = nullptr;
  m_page = m_document->GetPage(page);
  if (!m_page || !m_page->IsValid()) return false;
  const TIFF::SFields& fields = m_page->GetFields();
  m_width = fields.width;
  m_height = fields.height;
  m_components = fields.samplesPerPixel;
  // Depths from 9 bits up are delivered as 16, so 12 and 32 bits both become 16; OpenRows adds the
  // stream that does it.
  m_bitsPerComponent = fields.bitsPerSample > 8 ? 16 : fields.bitsPerSample;
  m_orientation = std::clamp(fields.orientation, 1u, 8u);
  SetFileResolution(fields.xResolution, fields.yResolution, HighestResolution);
  m_isCMYKInverted = false;
  // The order matters. DescribeColors may turn m_decode on, which OpenEncodedData obeys, and
  // OpenRows may change components and depth, from which the row size follows. False from
  // OpenEncodedData is no error but means that rows are to be opened.
  return DescribeColors() && (OpenEncodedData() || OpenRows()) && SetRowSize();
}

bool CCodecTIFF::DescribeColors() {
  const TIFF::SFields& fields = m_page->GetFields();
  const bool hasAlpha = fields.extraSamples.size() == 1 && fields.extraSamples[0] != TIFF::UnspecifiedSample;
  m_isPremultiplied = hasAlpha && fields.extraSamples[0] == TIFF::AssociatedAlpha;
  m_rows = ERows::Unchanged;
  switch (fields.photometric) {
    case TIFF::WhiteIsZero:
    case TIFF::TransparencyMask:
      m_rows = ERows::Inverted;
      [[fallthrough]];
    case TIFF::BlackIsZero:
      m_colorSpace = hasAlpha ? GrayAlpha : Gray;
      if (TIFF::IsFax(fields.compression)) m_decode = true;
      return true;
    case TIFF::RGB:
    case TIFF::YCbCr:
      // The count of samples decides here, so a fourth one is taken as alpha even if the file
      // leaves its kind unspecified.
      m_colorSpace = m_components == 4 ? RGBAlpha : RGB;
      return true;
    case TIFF::Separated:
      m_colorSpace = hasAlpha ? CMYKAlpha : CMYK;
      return true;
    case TIFF::CIELab:
      m_colorSpace = Lab;
      return true;
    case TIFF::Palette:
      // An index with alpha, or one of more than 8 bits, doesn't fit a palette image. OpenRows
      // looks up the colors of such pixels instead.
      m_colorSpace = hasAlpha ? RGBAlpha : fields.bitsPerSample > 8 ? RGB : Palette;
      if (m_colorSpace == Palette) TakePalette(fields.colorMap);
      return !hasAlpha || fields.bitsPerSample == 8;
  }
  return false;
}

// The map holds all reds, then all greens, then all blues, as 16-bit words. With 2 entries, color
// 1 is made of words 1, 3 and 5, and the upper byte of each is kept: FFFF becomes FF.
void CCodecTIFF::TakePalette(const std::vector<uint32_t>& colorMap) {
  m_paletteSize = colorMap.size() / 3;
  for (int index = 0; index < m_paletteSize; ++index)
    for (int color = 0; color < 3; ++color) m_palette.push_back(colorMap[color * m_paletteSize + index] >> 8);
}

// Only where the caller would rather have it.
bool CCodecTIFF::OpenEncodedData() {
  const bool isJPEG = TIFF::IsJPEG(m_page->GetCompression());
  if (!m_decode && (isJPEG || m_page->GetCompression() == TIFF::Group4)) m_data = m_page->OpenEncodedStream();
  // Records what was really done: if the page has no compressed data to give, decoding is on again
  // and rows follow.
  m_decode = !m_data;
  if (m_decode) return false;
  m_compression = isJPEG ? JPEG : Group4;
  m_colorTransform = isJPEG && m_page->GetPhotometric() == TIFF::YCbCr;
  return true;
}

bool CCodecTIFF::OpenRows() {
  m_data = m_page->OpenSamples();
  if (!m_data) return false;
  if (m_page->GetPhotometric() == TIFF::Palette && m_colorSpace != Palette) {
    m_data = new TIFF::CIndexDecodeFilter(m_data, m_page);
    m_components = m_colorSpace == RGBAlpha ? 4 : 3;
  } else if (m_bitsPerComponent > 8) {
    m_data = m_page->CreateIntegerSampleStream(m_data);
  } else if (m_bitsPerComponent < 8 && HasAlpha()) {
    // One byte per sample is what lets OnReadLine invert gray and leave alpha alone.
    m_data = new TIFF::CUnpackStream(m_data, m_page);
    m_bitsPerComponent = 8;
  }
  return true;
}

bool CCodecTIFF::OnReadLine(int row, unsigned char* buffer) {
  const size_t size = m_bytesPerRow;
  // The row number matters just for the rewind at row 0. Otherwise the next row of the stream is
  // read, so rows have to be asked for in order.
  if (!m_data || m_compression != None || (row == 0 && !m_data->Rewind())) return false;
  if (m_data->ReadBlock(buffer, size) != size) return false;
  if (m_rows != ERows::Inverted) return true;
  if (!HasAlpha()) {
    BSE::InvertBytes(buffer, buffer, size);
  } else {
    // Alpha keeps its value: with 16 bits, bytes 0 and 1 of each four are inverted, 2 and 3 are
    // not.
    const size_t sampleSize = m_bitsPerComponent / 8;
    for (size_t gray = 0; gray < size; gray += 2 * sampleSize)
      BSE::InvertBytes(buffer + gray, buffer + gray, sampleSize);
  }
  return true;
}

BSE::CObjectPtr<BSE::IStream> CCodecTIFF::OnGetEncodedStream() {
  return m_compression != None && m_data && m_data->Rewind() ? m_data : nullptr;
}

bool CCodecTIFF::OnAdjustLevels() {
  if (!m_page || !m_data) return false;
  // X-ray pictures are as they should be.
  if (Contains(m_page->GetString(TIFF::ETag::ImageDescription), "DENTAL,DUERR") ||
      Contains(m_page->GetString(TIFF::ETag::Artist), "Ajat Image") || (m_components == 1 && m_bitsPerComponent == 16))
    return true;
  // This comes after the X-ray test, so an X-ray page passes even when it is a JPEG.
  if (TIFF::IsJPEG(m_page->GetCompression()) || m_page->GetCompression() == TIFF::JPEG2000) return false;
  return (m_colorSpace == Gray || m_colorSpace == RGB) && AutoLevelsIfGray();
}

}  // namespace PDF

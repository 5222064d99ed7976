/*
 * Writes pages into a TIFF document row by row. OnBeginPage fills the fields of a page from the
 * codec's members; ChooseColors and then ChooseCompression adjust them and leave in m_rows what
 * OnWriteLine has to do to each row. Colors go first, because the compression depends on the
 * depth, sample count and photometric value they settle. OnEndPage saves the page and lets go of
 * it, so each page needs its own OnBeginPage.
 */
#include <algorithm>

#include "bse/filters/invert_filter.h"
#include "image/codec/codec_tiff.h"
#include "image/samples/samples.h"

namespace PDF {

namespace {

// By the codec's compression code.
constexpr TIFF::ECompression Compressions[] = {
    TIFF::Uncompressed, TIFF::NewJPEG, TIFF::Deflate, TIFF::LZW,     TIFF::ModifiedHuffman, TIFF::Group3,
    TIFF::Group4,       TIFF::Group4,  TIFF::NewJPEG, TIFF::OldJPEG, TIFF::Uncompressed,    TIFF::LZW,
};

TIFF::EPhotometric GetPhotometric(CCodec::EColorSpace colorSpace) {
  switch (colorSpace) {
    case CCodec::RGB:
    case CCodec::RGBAlpha:
      return TIFF::RGB;
    case CCodec::CMYK:
    case CCodec::BlackInk:
    case CCodec::CMYKAlpha:
      return TIFF::Separated;
    case CCodec::YCbCr:
      return TIFF::YCbCr;
    case CCodec::Lab:
      return TIFF::CIELab;
    default:
      // Gray with or without alpha. Palette images get here too, but ChoosePalette then replaces
      // the value.
      return TIFF::BlackIsZero;
  }
}

// Whether a row whose first run has to be white has more runs than pixels: it begins black (1) and changes with each.
bool HasMoreRunsThanPixels(std::span<const unsigned char> row, int width) {
  // The bits 10101010. For a width of 10, the row AA 80 matches: 80 ^ AA is 2A, and shifted right
  // by 6 it leaves 0, so the 6 padding bits don't count.
  constexpr unsigned char Alternating = 0xAA;
  const size_t wholeBytes = width / 8;
  const int rest = width % 8;
  return std::ranges::all_of(row.first(wholeBytes), [](unsigned char byte) { return byte == Alternating; }) &&
         (rest == 0 || (row[wholeBytes] ^ Alternating) >> (8 - rest) == 0);
}

}  // namespace

bool CCodecTIFF::OnCreate() {
  m_document = new TIFF::CDocument(m_output, m_errorContext, TIFF::CDocument::ForWriting);
  return m_document->IsValid();
}

bool CCodecTIFF::OnClose() {
  m_data = nullptr;
  m_page = nullptr;
  m_document = nullptr;
  return true;
}

bool CCodecTIFF::OnBeginPage() {
  constexpr uint32_t UnknownPageCount = 0;
  TIFF::SFields fields;
  fields.newSubfileType = TIFF::PageOfDocument;
  fields.pageNumber = {static_cast<uint32_t>(m_pageCount), UnknownPageCount};
  fields.width = m_width;
  fields.height = m_height;
  fields.orientation = m_orientation;
  fields.planarConfiguration = TIFF::Chunky;
  if (m_resolutionX > 0 && m_resolutionY > 0) {
    fields.xResolution = m_resolutionX;
    fields.yResolution = m_resolutionY;
  }
  fields.fillOrder = m_isLowBitFirst ? TIFF::LowBitFirst : TIFF::HighBitFirst;
  fields.quality = m_quality;
  // The page before may have left another value here.
  m_rows = ERows::Unchanged;
  ChooseColors(fields);
  ChooseCompression(fields);

  m_page = m_document->CreatePage();
  m_page->SetFields(std::move(fields));
  // The size comes from the page, not from the caller's rows: an 8-bit index with a transparent
  // color grows from 1 byte to 4.
  m_row.resize(m_page->GetRowBytes());
  if (m_compression == None) ReserveOutput(int64_t(m_row.size()) * m_height);
  return m_page->BeginSamples();
}

void CCodecTIFF::ChooseColors(TIFF::SFields& fields) {
  fields.photometric = GetPhotometric(m_colorSpace);
  fields.samplesPerPixel = m_components;
  fields.bitsPerSample = m_bitsPerComponent;
  if (m_colorSpace == Palette) return ChoosePalette(fields);
  if (!HasAlpha()) return;
  // The alpha is dropped by blending with white, so that JPEG stays possible: black with opacity
  // 80 becomes 7F. CMYK with alpha keeps its five samples and ends up as LZW.
  if (m_compression == JPEG && m_colorSpace != CMYKAlpha && m_bitsPerComponent == 8) {
    m_rows = ERows::OnWhite;
    --fields.samplesPerPixel;
  } else {
    fields.extraSamples = {m_isPremultiplied ? TIFF::AssociatedAlpha : TIFF::UnassociatedAlpha};
  }
}

void CCodecTIFF::ChoosePalette(TIFF::SFields& fields) {
  constexpr unsigned char BlackWhite[] = {0, 0, 0, 255, 255, 255}, WhiteBlack[] = {255, 255, 255, 0, 0, 0};
  constexpr uint32_t ByteToWord = 0x101;
  const std::span<const unsigned char> palette(m_palette.data(), 3 * size_t(m_paletteSize));
  if (m_transparentIndex >= 0) {
    m_rows = ERows::WithAlphaFromIndex;
    fields.photometric = TIFF::RGB;
    fields.bitsPerSample = 8;
    fields.samplesPerPixel = 4;
    fields.extraSamples = {TIFF::UnassociatedAlpha};
  } else if (m_bitsPerComponent == 1 && std::ranges::equal(palette, BlackWhite)) {
    // Treating these two palettes as plain black and white is what allows fax compression for
    // them.
    fields.photometric = TIFF::BlackIsZero;
  } else if (m_bitsPerComponent == 1 && std::ranges::equal(palette, WhiteBlack)) {
    fields.photometric = TIFF::WhiteIsZero;
  } else {
    fields.photometric = TIFF::Palette;
    // The map needs all 2^bits entries even if the palette is shorter, first every red, then
    // green, then blue. Times 0x101 a byte fills the word evenly: 80 becomes 8080, and FF becomes
    // FFFF.
    for (int color = 0; color < 3; ++color)
      for (unsigned index = 0; index < 1u << m_bitsPerComponent; ++index)
        fields.colorMap.push_back(GetPaletteEntry(index)[color] * ByteToWord);
  }
}

void CCodecTIFF::ChooseCompression(TIFF::SFields& fields) {
  const bool isKnown = m_compression >= 0 && m_compression < std::ssize(Compressions);
  const TIFF::ECompression wanted = isKnown ? Compressions[m_compression] : TIFF::Uncompressed;
  // The last comparison admits just WhiteIsZero and BlackIsZero, the values 0 and 1.
  const bool isBilevel =
      fields.bitsPerSample == 1 && fields.samplesPerPixel == 1 && fields.photometric <= TIFF::BlackIsZero;
  const bool fitsJPEG = fields.bitsPerSample == 8 && fields.samplesPerPixel <= 4 && fields.photometric != TIFF::Palette;
  fields.compression = (TIFF::IsFax(wanted) && !isBilevel) || (TIFF::IsJPEG(wanted) && !fitsJPEG) ? TIFF::LZW : wanted;
  // Other software reads the old style with one or three samples only.
  if (fields.compression == TIFF::OldJPEG && fields.samplesPerPixel != 1 && fields.samplesPerPixel != 3)
    fields.compression = TIFF::NewJPEG;
  if (fields.compression == TIFF::Group3) fields.t4Options = TIFF::TwoDimensional;
  // Fax pages are stored with 0 as white, so rows with 0 as black are inverted. Setting m_rows
  // loses nothing, since blending and alpha from an index occur with 8 bits per sample, never with
  // one.
  if (TIFF::IsFax(fields.compression) && fields.photometric == TIFF::BlackIsZero) {
    fields.photometric = TIFF::WhiteIsZero;
    m_rows = ERows::Inverted;
  }
  m_hasWhiteStart = fields.compression == TIFF::ModifiedHuffman || fields.compression == TIFF::Group3;
}

bool CCodecTIFF::OnWriteLine(int, const unsigned char* bytes) {
  switch (m_rows) {
    case ERows::Unchanged:
      // The caller's row goes straight to the page if nothing can change it. Otherwise it is
      // copied to m_row, because the step at the end may clear a bit.
      if (!m_hasWhiteStart) return m_page->WriteRow(bytes);
      std::copy_n(bytes, m_row.size(), m_row.data());
      break;
    case ERows::Inverted:
      BSE::InvertBytes(bytes, m_row.data(), m_row.size());
      break;
    case ERows::OnWhite:
      LayOnWhite(bytes, m_width, m_components - 1, m_row.data());
      break;
    case ERows::WithAlphaFromIndex:
      // Each index becomes three color bytes and an alpha of 0 or FF. std::copy_n returns the
      // place after the third byte, which is where the alpha goes.
      for (size_t x = 0; x < size_t(m_width); ++x) {
        const int index = GetSample(bytes, x, m_bitsPerComponent);
        *std::copy_n(GetPaletteEntry(index), 3, &m_row[4 * x]) = index == m_transparentIndex ? 0 : UINT8_MAX;
      }
      break;
  }
  // Most software refuses such a row. In a narrow image a pixel counts more than that.
  constexpr int LeastWidth = 32;
  // Makes the first pixel white, so AA becomes 2A. At a width of 32 this turns 33 runs, counting
  // the empty white one at the start, into 31.
  if (m_hasWhiteStart && m_width >= LeastWidth && HasMoreRunsThanPixels(m_row, m_width)) m_row[0] &= 0x7F;
  return m_page->WriteRow(m_row.data());
}

// m_page is empty before Save runs, so the page is released whether or not saving succeeds.
bool CCodecTIFF::OnEndPage() { return std::exchange(m_page, nullptr)->Save(); }

}  // namespace PDF

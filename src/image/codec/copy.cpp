// Copies a page from one codec to another, changing its size and colours on the way.
#include <algorithm>

#include "bse/error_context.h"
#include "doc/cms/cms.h"
#include "image/codec/copy_parameters.h"
#include "image/samples/samples.h"

namespace PDF {

namespace {

using Row = std::vector<unsigned char>;

constexpr unsigned InvalidCompression = 0x0A178004;
constexpr double InchesPerMillimetre = 0.03937007874015748;

// One resolution stands for both axes; DescribeCopy fills it with the horizontal one.
struct SSize {
  int width, height;
  double resolution;
};

// 0, which no page can have, for what is out of range.
int ToPixels(double value) { return value >= 1 && value <= INT32_MAX ? static_cast<int>(value) : 0; }

// Pixels win over lengths. A length fixes the number of pixels if the resolution is given or kept,
// and otherwise changes the resolution. A side that is out of range becomes 0 and makes the other
// 0 as well.
SSize FitSize(const SSize& source, const CCodecCopyParameters& wanted) {
  const double inchesAcross = wanted.widthInMillimetres * InchesPerMillimetre;
  const double inchesDown = wanted.heightInMillimetres * InchesPerMillimetre;
  SSize size = source;
  // The proportion is taken from the side already cut to whole pixels: 100 mm at 101 dpi are
  // 397.6, so 397 across, and 600 x 300 gives 198 down.
  auto setWidth = [&](double width) {
    size.width = ToPixels(width);
    size.height = ToPixels(double(size.width) / source.width * source.height);
  };
  auto setHeight = [&](double height) {
    size.height = ToPixels(height);
    size.width = ToPixels(double(size.height) / source.height * source.width);
  };

  if (wanted.resolution != 0) size.resolution = wanted.resolution;
  const bool hasPixels = wanted.width != 0 || wanted.height != 0, hasLength = inchesAcross != 0 || inchesDown != 0;
  if (hasPixels) {
    if (wanted.width != 0)
      setWidth(wanted.width);
    else
      setHeight(wanted.height);
    // Scaling the resolution with the pixels keeps the printed size: 600 pixels at 300 dpi cut to
    // 150 become 75 dpi. A given length overrides this below.
    if (wanted.resolution == 0)
      size.resolution *= wanted.width != 0 ? double(size.width) / source.width : double(size.height) / source.height;
  } else if (hasLength && (wanted.resolution != 0 || wanted.keepResolution)) {
    if (inchesAcross != 0)
      setWidth(inchesAcross * size.resolution);
    else
      setHeight(inchesDown * size.resolution);
    // Going on would divide the truncated pixels by the length and so shift the resolution that
    // was to be held.
    return size;
  } else if (wanted.resolution != 0 && wanted.keepResolution) {
    size.width = ToPixels(source.width * wanted.resolution / source.resolution);
    size.height = ToPixels(source.height * wanted.resolution / source.resolution);
  }
  // 600 pixels over 127 mm, which are 5 inches, make 120 dpi.
  if (hasLength) size.resolution = inchesAcross != 0 ? size.width / inchesAcross : size.height / inchesDown;
  return size;
}

// Makes the rows of the target's size from those of the source: each pixel is the mean of a box of source pixels, which
// is a single one when the image grows or its samples are indexes.
class CRowScaler {
public:
  CRowScaler(const CCodec& source, const CCodec& target) : m_source(source), m_target(target) {}

  // read(y, row) is called with rising y, or not at all while the last row still serves.
  template <class Read>
  const Row& MakeRow(int y, Read&& read) {
    // Going from 300 rows to 100, row 1 is the mean of source rows 3 to 5. Going from 100 to 200,
    // rows 0 and 1 both use source row 0, which is read once.
    const auto [top, bottom] = GetSpan(y, m_source.GetHeight(), m_target.GetHeight());
    const bool isSameSize = m_source.GetWidth() == m_target.GetWidth() && m_source.GetHeight() == m_target.GetHeight();
    if (!isSameSize) m_sums.assign(size_t(m_target.GetWidth()) * m_target.GetComponents(), 0);
    // Rows that no box needs, as when indexes are scaled down, are still read and dropped, so the
    // source is read without gaps.
    for (int64_t from = top; from < bottom; ++from) {
      while (m_nextRow <= from) read(m_nextRow++, m_sourceRow);
      // The reference points into the scaler and holds until the next call.
      if (isSameSize) return m_sourceRow;
      AddSourceRow();
    }
    PackMeans(bottom - top);
    return m_row;
  }

private:
  // Half-open. Boxes meet without gaps when shrinking; when growing, the box may come out empty (0
  // * 2 / 4 to 1 * 2 / 4) and is widened to one pixel.
  std::pair<int64_t, int64_t> GetSpan(int64_t index, int64_t sourceSize, int64_t targetSize) const {
    const int64_t first = index * sourceSize / targetSize, end = (index + 1) * sourceSize / targetSize;
    return {first, m_target.GetColorSpace() == CCodec::Palette ? first + 1 : std::max(end, first + 1)};
  }

  // The row already has the target's components and depth, because ReadConvertedRow has converted
  // it, but still the source's width.
  void AddSourceRow() {
    const int components = m_target.GetComponents();
    for (int64_t x = 0; x < m_target.GetWidth(); ++x) {
      const auto [left, right] = GetSpan(x, m_source.GetWidth(), m_target.GetWidth());
      for (int64_t i = left * components; i < right * components; ++i)
        m_sums[x * components + i % components] += GetSample(m_sourceRow.data(), i, m_target.GetBitsPerComponent());
    }
  }

  void PackMeans(int64_t rows) {
    const int bits = m_target.GetBitsPerComponent();
    m_row.assign(m_target.GetBytesPerRow(), 0);
    for (size_t i = 0; i < m_sums.size(); ++i) {
      const auto [left, right] = GetSpan(i / m_target.GetComponents(), m_source.GetWidth(), m_target.GetWidth());
      const int64_t count = (right - left) * rows;
      // Below 8 bits the mean is rounded, since truncating would darken visibly: bits 1, 1, 0, 0
      // give (2 + 2) / 4 = 1. From 8 bits on it is cut: 0, 3, 0, 0 give 0.
      PutSample(m_row.data(), i, bits, (m_sums[i] + (bits < 8 ? count / 2 : 0)) / count);
    }
  }

  const CCodec& m_source;
  const CCodec& m_target;
  // The source row to read next; m_sourceRow holds the one before it.
  int m_nextRow = 0;
  Row m_sourceRow, m_row;
  std::vector<int64_t> m_sums;
};

bool IsJPEG(int compression) { return compression == CCodec::JPEG || compression == CCodec::OldJPEG; }

}  // namespace

// The parameters are checked before the source, so a bad compression is reported even when the
// source is null. The page must be described before BeginPage, and the scaler takes its sizes from
// that description.
bool CCodec::CopyFrom(CCodec* source, const CCodecCopyParameters& parameters) {
  if (!parameters.IsValid()) {
    BSE::ReportError(m_errorContext, new BSE::CError(InvalidCompression));
    return false;
  }
  if (!source || source->m_currentPage <= 0) return false;
  source->SetDecode(true);
  DescribeCopy(*source, parameters);
  if (!BeginPage()) return false;
  // DescribeCopy changes the colour space to nothing but RGB, so a difference means that rows need
  // converting.
  const bool asRGB = m_colorSpace != source->m_colorSpace;
  bool isWhole = true;
  // The &= doesn't short-circuit, so rows are still read after one has failed; the failure shows
  // in the result at the end.
  auto read = [&](int y, Row& row) { isWhole &= source->ReadConvertedRow(y, parameters.colorConverter, asRGB, row); };
  CRowScaler scaler(*source, *this);
  for (int y = 0; y < m_height; ++y)
    if (!WriteLine(y, scaler.MakeRow(y, read).data())) break;
  // EndPage stands first so that the page is closed even when rows were missing.
  return EndPage() && isWhole;
}

void CCodec::DescribeCopy(const CCodec& source, const CCodecCopyParameters& parameters) {
  ClearImage();
  const SSize size = FitSize({source.m_width, source.m_height, source.m_resolutionX}, parameters);
  // Source resolutions of 300 x 150 survive only if no size or resolution is asked for; FitSize
  // knows one value, which then goes to both axes.
  const bool isAsItWas = parameters.width == 0 && parameters.height == 0 && parameters.widthInMillimetres == 0 &&
                         parameters.heightInMillimetres == 0 && parameters.resolution == 0;
  m_width = size.width;
  m_height = size.height;
  m_resolutionX = size.resolution;
  m_resolutionY = isAsItWas ? source.m_resolutionY : size.resolution;
  m_isPremultiplied = source.m_isPremultiplied;
  m_orientation = source.m_orientation;
  m_quality = parameters.quality;

  const bool hasPalette = source.m_colorSpace == Palette;
  const bool isBilevel = source.m_bitsPerComponent == 1 && source.m_components == 1;
  // JPEG can't hold indexes. A bilevel image is exempt because bilevelCompression applies to it
  // instead.
  const bool expands =
      hasPalette && (parameters.expandPalette || (!isBilevel && IsJPEG(parameters.paletteCompression)));
  // The conversion works on four bytes per pixel; other CMYK images, or those without a converter,
  // stay as they are.
  const bool converts = parameters.convertCMYK && parameters.colorConverter && source.m_colorSpace == CMYK &&
                        source.m_bitsPerComponent == 8 && source.m_components == 4;
  m_colorSpace = expands || converts ? RGB : source.m_colorSpace;
  m_components = expands || converts ? 3 : source.m_components;
  m_bitsPerComponent = expands ? 8 : source.m_bitsPerComponent;
  if (m_colorSpace == Palette) {
    m_palette = source.m_palette;
    m_paletteSize = source.m_paletteSize;
    m_transparentIndex = source.m_transparentIndex;
  }

  // Chosen by what the source was: an expanded 4-bit palette image still takes paletteCompression.
  m_compression = isBilevel    ? parameters.bilevelCompression
                  : hasPalette ? parameters.paletteCompression
                               : parameters.compression;
  if (m_compression == OldJPEG && m_components != 1 && m_components != 3) m_compression = LZW;
}

// asRGB: indexes are looked up, and inks converted. False for a row that can't be read, which is white.
bool CCodec::ReadConvertedRow(int y, const DOC::CColorTransform* cmykToBGRA, bool asRGB, Row& row) {
  // Runs on the source codec. The row may come back from the last call with RGB size, so it is
  // sized anew.
  row.resize(m_bytesPerRow);
  const bool isRead = ReadLineOrWhite(y, row.data());
  if (!asRGB) return isRead;
  Row rgb(3 * size_t(m_width));
  if (m_colorSpace == Palette) {
    ExpandPalette(row.data(), rgb.data());
  } else {
    // Converted in place, as inks and BGRA both take four bytes. Reversing the first three gives
    // RGB and drops alpha.
    cmykToBGRA->Transform(row.data(), row.data(), m_width);
    for (size_t x = 0; x < size_t(m_width); ++x) std::reverse_copy(&row[4 * x], &row[4 * x + 3], &rgb[3 * x]);
  }
  row.swap(rgb);
  return isRead;
}

}  // namespace PDF

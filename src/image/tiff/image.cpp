// What the fields of an image mean, and its other tags.
#include "image/tiff/image.h"

#include <algorithm>

#include "bse/filters/ccitt_fax_filter.h"
#include "bse/limits.h"
#include "bse/stream/embedded_stream.h"
#include "bse/stream/memory_stream.h"

namespace TIFF {

namespace {

struct SColorKind {
  EColorKind kind;
  EPhotometric photometric;
  uint32_t bits;
  uint32_t samples;
};

// SetColorKind searches by kind and GetColorKind by photometric, taking the first match. The
// repeated bilevel rows don't disturb the latter, which settles WhiteIsZero and BlackIsZero before
// it searches.
constexpr SColorKind ColorKinds[] = {
    {EColorKind::Bilevel, WhiteIsZero, 1, 1},
    {EColorKind::BilevelToo, WhiteIsZero, 1, 1},
    {EColorKind::BilevelAgain, WhiteIsZero, 1, 1},
    {EColorKind::Gray, BlackIsZero, 8, 1},
    {EColorKind::Lab, CIELab, 8, 3},
    {EColorKind::Palette, Palette, 8, 3},
    {EColorKind::RGB, RGB, 8, 3},
    {EColorKind::CMYK, Separated, 8, 4},
    {EColorKind::YCbCr, YCbCr, 8, 3},
};

bool FitsPhotometric(const SFields& fields) {
  // Signed, so that more extra samples than samples give a negative number that fits nothing. RGB
  // with one extra sample has 4 - 1 = 3 colors.
  const int64_t colors = int64_t(fields.samplesPerPixel) - std::ssize(fields.extraSamples);
  switch (fields.photometric) {
    case WhiteIsZero:
    case BlackIsZero:
      return colors == 1;
    case Palette:
      // Three colors for each of 2^bits entries: 8 bits need 3 << 8 = 768 values. The limit of 16
      // bits is tested first and keeps the shift in range.
      return colors == 1 && fields.bitsPerSample <= 16 && fields.colorMap.size() == size_t(3) << fields.bitsPerSample;
    case RGB:
      return colors == 3;
    case TransparencyMask:
      return fields.samplesPerPixel == 1 && fields.bitsPerSample == 1;
    case Separated:
      return colors >= 1;
    case YCbCr:
    case CIELab:
      return colors == 3 && fields.bitsPerSample == 8;
  }
  // Reached by values from a file that are none of the above.
  return false;
}

bool FitsCompression(const SFields& fields) {
  switch (fields.compression) {
    case ModifiedHuffman:
    case Group3:
    case Group4:
    case JBIG2:
      return fields.bitsPerSample == 1;
    case OldJPEG:
    case NewJPEG:
      return fields.bitsPerSample == 8;
    case Uncompressed:
    case LZW:
    case Deflate:
    case OldDeflate:
    case PackBits:
    case JPEG2000:
      return true;
  }
  return false;
}

// For values from 0 and divisors from 1: 5 by 2 gives 3.
int64_t DivideUp(int64_t value, int64_t divisor) { return (value + divisor - 1) / divisor; }

}  // namespace

// The document must not be null, as its error context is fetched here.
CImage::CImage(CDocument* document) : m_document(document), m_directory(document->GetErrorContext()) {}

// The subsampling factors are checked because the band sizes divide by them. The upper limit on
// sizes lets them fit into a signed 32-bit integer.
bool CImage::HasValidFields() const {
  constexpr uint32_t MostBits = 64;
  auto isSize = [](uint32_t size) { return size >= 1 && size <= INT32_MAX; };
  auto isFactor = [](uint32_t factor) { return factor == 1 || factor == 2 || factor == 4; };
  return isSize(m_fields.width) && isSize(m_fields.height) && isSize(GetBlockWidth()) && GetRowBytes() > 0 &&
         m_fields.samplesPerPixel <= UINT16_MAX && m_fields.bitsPerSample <= MostBits &&
         isFactor(m_subsampling.across) && isFactor(m_subsampling.down) && FitsPhotometric(m_fields) &&
         FitsCompression(m_fields);
}

int64_t CImage::GetRowBytes() const {
  return BSE::RowBytes(m_fields.width, m_fields.samplesPerPixel, m_fields.bitsPerSample).value_or(0);
}

// A subsampled band is made of units that hold all Y samples of a pixel group and one Cb and one
// Cr. With 2 across and 2 down, a width of 5 gives 3 units of 4 + 2 bytes, so 18 bytes for two
// rows. Otherwise planes reduce the samples of a row to one per pixel.
int64_t CImage::GetBandBytes(uint32_t width) const {
  constexpr int ChromaSamples = 2;
  const int64_t shared = int64_t(m_subsampling.across) * m_subsampling.down;
  if (shared > 1) return DivideUp(width, m_subsampling.across) * (shared + ChromaSamples);
  return BSE::RowBytes(width, m_fields.samplesPerPixel / GetPlaneCount(), m_fields.bitsPerSample).value_or(0);
}

int64_t CImage::GetBandCount(uint32_t rows) const { return DivideUp(rows, m_subsampling.down); }

// Needs an input, so it is for images that are read. JPEG 2000 samples count as high byte first
// whatever the order of the file.
bool CImage::IsHighByteFirst() const {
  return m_fields.compression == JPEG2000 || m_document->GetInput()->GetByteOrder() == BSE::EByteOrder::BigEndian;
}

size_t CImage::GetSampleBytes() const {
  // 16 bits give 2 and 12 bits give 1; the maximum turns a depth of 0 into 1 as well.
  return m_fields.bitsPerSample % 8 == 0 ? std::max(m_fields.bitsPerSample / 8, 1u) : 1;
}

// Leaves samplesPerPixel alone, which has to include these samples for the fields to fit together.
void CImage::SetExtraSamples(std::span<const uint32_t> values) {
  values = values.first(std::min(values.size(), MostExtraSamples));
  m_fields.extraSamples = std::vector(values.begin(), values.end());
}

EColorKind CImage::GetColorKind() const {
  if (m_fields.photometric == TransparencyMask) return EColorKind::Bilevel;
  // Relies on WhiteIsZero and BlackIsZero being the two lowest values. Gray covers every other
  // depth, such as 4 or 16 bits.
  if (m_fields.photometric <= BlackIsZero) return m_fields.bitsPerSample == 1 ? EColorKind::Bilevel : EColorKind::Gray;
  const SColorKind* found = std::ranges::find(ColorKinds, m_fields.photometric, &SColorKind::photometric);
  return found == std::end(ColorKinds) ? EColorKind::Unknown : found->kind;
}

void CImage::SetColorKind(EColorKind kind) {
  const SColorKind* found = std::ranges::find(ColorKinds, kind, &SColorKind::kind);
  // A kind without a row, such as Unknown, changes nothing.
  if (found == std::end(ColorKinds)) return;
  m_fields.photometric = found->photometric;
  m_fields.compression = found->bits == 1 ? Group4 : LZW;
  m_fields.bitsPerSample = found->bits;
  m_fields.samplesPerPixel = found->samples;
}

// Describes one strip or tile and not the whole image, since each is coded on its own.
BSE::SCCITTFaxParameters CImage::GetFaxParameters() const {
  constexpr double StandardLinesPerInch = 150;  // at most; there every second line stands alone, above every fourth
  const bool isGroup3 = m_fields.compression == Group3;
  BSE::SCCITTFaxParameters parameters;
  // A negative k stands for purely two-dimensional coding, a positive one for a mix of one- and
  // two-dimensional lines.
  if (m_fields.compression == Group4) parameters.k = -1;
  if (isGroup3 && m_fields.t4Options & TwoDimensional)
    parameters.k = m_fields.yResolution > StandardLinesPerInch ? 4 : 2;
  parameters.columns = GetBlockWidth();
  parameters.rows = m_blockHeight;
  parameters.blackIs1 = true;
  parameters.endOfLine = isGroup3;
  // The number of rows ends the data, so no end marker is expected.
  parameters.endOfBlock = false;
  parameters.rowAlign = m_fields.compression == ModifiedHuffman || (isGroup3 && m_fields.t4Options & FillBits);
  return parameters;
}

// Empty also while writing, when there is no input to fetch values from. The other tag getters
// follow the same rule.
std::vector<uint32_t> CImage::GetValues(ETag tag, size_t most) const {
  const CDictionary::SEntry* entry = m_directory.Find(tag);
  if (!entry || !m_document->GetInput()) return {};
  return entry->GetValues(*m_document->GetInput(), most);
}

uint32_t CImage::GetValue(ETag tag) const {
  const std::vector<uint32_t> values = GetValues(tag, 1);
  // A missing tag can't be told from one that holds 0; use GetValues where that matters.
  return values.empty() ? 0 : values[0];
}

std::vector<double> CImage::GetRationals(ETag tag, size_t most) const {
  const CDictionary::SEntry* entry = m_directory.Find(tag);
  if (!entry || !m_document->GetInput()) return {};
  return entry->GetRationals(*m_document->GetInput(), most);
}

std::string CImage::GetString(ETag tag) const {
  const CDictionary::SEntry* entry = m_directory.Find(tag);
  if (!entry || !m_document->GetInput()) return {};
  return entry->GetString(*m_document->GetInput()).value_or("");
}

// The count is taken as the size in bytes, which holds for types of one byte. Larger data is
// opened in place in the file; up to 4 bytes sit in the entry itself and are unpacked one value to
// a byte.
CImage::CStreamPtr CImage::GetTagStream(ETag tag) const {
  const CDictionary::SEntry* entry = m_directory.Find(tag);
  if (!entry || !m_document->GetInput()) return nullptr;
  if (!entry->IsInline()) return OpenBlock({entry->value, entry->count});
  const std::vector<uint32_t> values = GetValues(tag);
  const std::vector<unsigned char> bytes(values.begin(), values.end());
  return new BSE::CBufferStream(bytes.data(), bytes.size());
}

CImage::CStreamPtr CImage::OpenBlock(const SBlock& block) const {
  return new BSE::CEmbeddedStream(m_document->GetInput(), block.offset, block.size);
}

}  // namespace TIFF

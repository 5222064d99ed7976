/*
 * Counts the bytes of image rows, looks into palettes, and turns reads of any size into requests
 * for whole rows. Read lets the splitter hand out the rows that MakeRow of a derived filter
 * writes, and MakeRow can pull its input through ReadRow or ReadBytes. The constructor leaves the
 * row size at 0, so a derived filter has to call SetOutput before anything can be read.
 */
#include "image/convert/image_filter.h"

#include "bse/limits.h"
#include "image/samples/bilevel.h"
#include "image/samples/samples.h"

namespace PDF {

size_t CImageParams::GetRowSize() const {
  constexpr int MostBits = 16;
  // A row must also be countable at 8 bits, even if its own depth is lower, because ReadBytes
  // widens it to a byte for each sample.
  const bool isSound = bitsPerComponent <= MostBits && height >= 0 && BSE::RowBytes(width, GetComponents(), 8);
  return isSound ? BSE::RowBytes(width, GetComponents(), bitsPerComponent).value_or(0) : 0;
}

DOC::EColorFamily GetPlainFamily(const CColorSpace& space) {
  const CColorSpace* alternate = space.GetFamily() == DOC::ICCBased ? space.GetAlternateColorSpace() : nullptr;
  return alternate ? GetPlainFamily(*alternate) : space.GetFamily();
}

DOC::ESampleFormat GetDeviceFormat(int components) {
  return components == 1   ? DOC::FormatGray
         : components == 3 ? DOC::FormatRGB
         : components == 4 ? DOC::FormatCMYK
                           : DOC::FormatNone;
}

int GetPaletteSize(const CColorSpace& space) {
  const CColorSpace* base = space.GetBaseColorSpace();
  // A last entry that is cut short does not count: 7 bytes of RGB make 2 entries. The lower bound
  // of 1 avoids a division by zero.
  return base ? space.GetLookupTable().size() / std::max(base->GetNumberOfComponents(), 1) : 0;
}

std::vector<unsigned char> GetPaletteAsRGB(const CColorSpace& space) {
  const int entries = GetPaletteSize(space);
  std::vector<unsigned char> palette(3 * entries);
  CColorSpace* base = space.GetBaseColorSpace();
  const bool isConverted =
      base && base->SamplesToRGB(space.GetLookupTable().data(), palette.data(), entries, DOC::FormatRGB);
  return isConverted ? palette : std::vector<unsigned char>();
}

bool HasEqualComponents(std::span<const unsigned char> table, size_t components) {
  for (size_t i = 0; i < table.size(); ++i)
    if (table[i] != table[i - i % components]) return false;
  return true;
}

CImageFilter::CImageFilter(BSE::IStream* source, const CImageParams& params)
    : CDecodeFilter(source, nullptr), m_params(params) {}

void CImageFilter::SetOutput(int64_t rowSize, int rowCount) {
  m_rowSize = m_params.GetRowSize() ? rowSize : 0;
  m_rowCount = rowCount;
}

bool CImageFilter::Rewind() {
  m_nextRow = 0;
  m_splitter.Reset();
  return CDecodeFilter::Rewind();
}

size_t CImageFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer || !IsValid()) return 0;
  const size_t read = m_splitter.Read(buffer, count, m_rowSize, [this](unsigned char* rows, size_t wanted) {
    for (size_t done = 0; done < wanted; ++done, ++m_nextRow) {
      const bool isBelow = m_rowCount > 0 && m_nextRow >= m_rowCount;
      // Once set, m_endOfData keeps MakeRow from being called again, and a row that failed is not
      // counted. A row count of 0 leaves the end to MakeRow.
      m_endOfData = m_endOfData || isBelow || !MakeRow(m_nextRow, rows + done * m_rowSize);
      if (m_endOfData) return done;
    }
    return wanted;
  });
  m_position += read;
  return read;
}

const unsigned char* CImageFilter::ReadRow() {
  const size_t size = m_params.GetRowSize();
  m_sourceRow.resize(size + DitherPadding);
  return m_stream->ReadBlock(m_sourceRow.data(), size) == size ? m_sourceRow.data() : nullptr;
}

const unsigned char* CImageFilter::ReadBytes(bool stretch) {
  const unsigned char* row = ReadRow();
  // Rows of 8 bits are handed out without a copy. Either result lies in a buffer that the next
  // call overwrites.
  if (!row || m_params.bitsPerComponent == 8) return row;
  m_sourceBytes.resize(m_params.GetRowSamples());
  (stretch ? SamplesToBytes : IndexesToBytes)(row, m_sourceBytes.size(), m_params.bitsPerComponent,
                                              m_sourceBytes.data());
  return m_sourceBytes.data();
}

}  // namespace PDF

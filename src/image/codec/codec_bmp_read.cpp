/*
 * Reads BMP files into m_pixels, which keeps the rows in the order of the file, and hands them out
 * from there. OnReadPage goes back to the beginning of the file; ReadHeader fills m_layout,
 * DescribePixels derives colour space, components and depth from it and refuses combinations it
 * does not know, and then come the colour table and the pixels. Run-length data goes through
 * ReadRuns, all else through ReadRows. The direction of the rows matters only in OnReadLine.
 */
#include <algorithm>

#include "bse/stream/buffered_stream.h"
#include "image/codec/codec_bmp.h"
#include "image/samples/samples.h"

namespace PDF {

namespace {

// What is missing at the end of a file reads as all ones.
unsigned ReadByte(BSE::CBufferedInputStream& input) { return static_cast<unsigned char>(input.GetByte()); }

// Pixel number `index` of a run of 4 or 8 bits, whose byte is given.
unsigned GetRunPixel(unsigned char byte, unsigned index, int bits) {
  // The index wraps at the end of the byte: with 4 bits, pixel 5 of a run takes sample 1, and with
  // 8 bits it is sample 0 throughout.
  return GetSample(&byte, index % (8 / bits), bits);
}

}  // namespace

bool CCodecBMP::OnIsFormat(BSE::IStream* stream) {
  unsigned char magic[2];
  return stream->ReadBlock(magic, sizeof magic) == sizeof magic && magic[0] == 'B' && magic[1] == 'M';
}

// Looks at the signature alone; size and colours are not known before OnReadPage.
bool CCodecBMP::OnOpen(BSE::IStream* stream) {
  m_pageCount = 1;
  return OnIsFormat(stream);
}

bool CCodecBMP::OnReadPage(int) {
  ClearImage();
  m_pixels.clear();
  if (!m_input->Rewind()) return false;
  BSE::CBufferedInputStream input(m_input);
  if (!ReadHeader(input) || !DescribePixels()) return false;
  const bool hasRuns = m_layout.storage == RunsOfBytes || m_layout.storage == RunsOfNibbles;
  if (!SetImageSize(m_input->GetLength(), RunExpansion)) return false;
  ReadColorTable(input);
  // An offset that points back into what has been read, or beyond the end, is ignored, and the
  // pixels are then expected right behind the colour table.
  if (m_layout.start > input.Tell() && m_layout.start < m_input->GetLength()) input.Seek(m_layout.start);
  // The vector was cleared above, so all bytes become 0 here, which ReadRuns relies on for pixels
  // that it skips.
  m_pixels.resize(m_imageSize);
  if (hasRuns)
    ReadRuns(input);
  else
    ReadRows(input);
  return true;
}

bool CCodecBMP::ReadHeader(BSE::CBufferedInputStream& input) {
  constexpr int PixelOffsetField = 10;
  m_layout = {};
  input.Seek(PixelOffsetField);
  m_layout.start = input.ReadUInt32();
  const uint32_t headerSize = input.ReadUInt32();
  m_width = input.ReadUInt32();
  const int32_t height = input.ReadUInt32();
  input.GetUInt16();  // planes
  m_layout.bitCount = input.GetUInt16();
  m_layout.storage = input.ReadUInt32();
  input.ReadUInt32();  // size of the pixels
  const int32_t perMetreX = input.ReadUInt32(), perMetreY = input.ReadUInt32();
  m_layout.tableEntries = input.ReadUInt32();
  input.ReadUInt32();  // important colours
  // INT32_MIN has no positive counterpart for std::abs, and a shorter header would make the
  // unsigned subtraction below wrap around.
  if (headerSize < InfoHeaderSize || height == INT32_MIN) return false;

  m_height = std::abs(height);
  m_layout.isTopDown = height < 0;
  SetFileResolution(perMetreX / InchesPerMetre, perMetreY / InchesPerMetre);
  // Longer headers contain the masks, while one of 40 bytes with BitFields has three of them
  // behind it. A header of 108 bytes has room for 17 more values, of which the first four are
  // taken.
  const size_t masksInHeader = std::min((headerSize - InfoHeaderSize) / sizeof(uint32_t), m_layout.masks.size());
  const size_t masks = std::max<size_t>(masksInHeader, m_layout.storage == BitFields ? 3 : 0);
  for (size_t i = 0; i < masks; ++i) m_layout.masks[i] = input.ReadUInt32();
  // The colour table follows the header or the masks, whichever ends later. With a header of 40
  // bytes and three masks that is 66 rather than 54.
  input.Seek(std::max(input.Tell(), int64_t(FileHeaderSize) + headerSize));
  return true;
}

bool CCodecBMP::DescribePixels() {
  constexpr std::array<uint32_t, 4> FiveBitMasks = {0x7C00, 0x03E0, 0x001F, 0};
  const int bits = m_layout.bitCount;
  const uint32_t storage = m_layout.storage;
  if (bits >= 1 && bits <= 8) {
    m_colorSpace = Palette;
    m_components = 1;
    m_bitsPerComponent = bits;
    // A count of 0 stands for a full table, so 16 entries at 4 bits.
    if (m_layout.tableEntries == 0) m_layout.tableEntries = 1 << bits;
    return storage == Plain || (storage == RunsOfBytes && bits == 8) || (storage == RunsOfNibbles && bits == 4);
  }
  // Has to look at the masks of the file before the defaults replace them below, or those would
  // decide whether there is alpha.
  m_isPremultiplied = bits == 32 && m_layout.masks[3] != 0;
  m_colorSpace = m_isPremultiplied ? RGBAlpha : RGB;
  m_components = m_isPremultiplied ? 4 : 3;
  m_bitsPerComponent = 8;
  if (storage == Plain) m_layout.masks = bits == 16 ? FiveBitMasks : ByteMasks;
  return (bits == 16 || bits == 24 || bits == 32) && (storage == Plain || storage == BitFields);
}

// Entries that no pixel can name are passed over.
void CCodecBMP::ReadColorTable(BSE::CBufferedInputStream& input) {
  constexpr int64_t EntrySize = 4;
  // The file may announce more entries than the depth can address: of 20 at 4 bits, 16 are kept
  // and the last four skipped, 16 bytes in all.
  if (m_colorSpace == Palette) m_paletteSize = std::min(m_layout.tableEntries, 1u << m_layout.bitCount);
  for (int i = 0; i < m_paletteSize; ++i) {
    const uint32_t color = input.ReadUInt32();
    // An entry lies in the file as blue, green, red and a spare byte; the palette takes red first.
    m_palette.insert(m_palette.end(), {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)});
  }
  input.Skip((m_layout.tableEntries - m_paletteSize) * EntrySize);
}

void CCodecBMP::ReadRows(BSE::CBufferedInputStream& input) {
  m_row.resize(GetFileRowSize());
  bool hasEnded = false;  // from then on the file is asked no more, however many rows are left
  for (int y = 0; y < m_height; ++y) {
    const size_t size = hasEnded ? 0 : input.Read(m_row.data(), m_row.size());
    hasEnded = size < m_row.size();
    // Also covers a row that breaks off in the middle, whose first bytes are kept.
    std::fill(m_row.begin() + size, m_row.end(), UINT8_MAX);
    unsigned char* row = &m_pixels[y * m_bytesPerRow];
    // m_row includes the padding at the end of a file row, which is left behind here.
    if (m_colorSpace == Palette)
      std::copy_n(m_row.begin(), m_bytesPerRow, row);
    else
      UnpackFields(m_row.data(), row);
  }
}

// A component without a mask is 0.
void CCodecBMP::UnpackFields(const unsigned char* from, unsigned char* to) const {
  for (int x = 0; x < m_width; ++x) {
    uint32_t pixel = 0;
    for (int shift = 0; shift < m_layout.bitCount; shift += 8) pixel |= uint32_t(*from++) << shift;
    for (int c = 0; c < m_components; ++c) {
      // Scales the field to 0..255 without shifting it down first: 0x4000 under the mask 0x7C00 is
      // 16 of 31 and gives 131. The product needs 64 bits when the mask reaches into the top byte.
      const uint64_t mask = m_layout.masks[c];
      *to++ = mask == 0 ? 0 : (pixel & mask) * UINT8_MAX / mask;
    }
  }
}

// Pixels that no run reaches are 0; those beyond the width are dropped.
void CCodecBMP::ReadRuns(BSE::CBufferedInputStream& input) {
  // The meaning of the second byte when the first is 0; from 3 on it is a number of literal
  // pixels.
  enum EEscape { EndOfLine, EndOfBitmap, Move };
  const int bits = m_layout.bitCount;
  int64_t x = 0, y = 0;
  // Counts x on even beyond the width, so that a later Move starts from the right place. It does
  // not check y, which the loop does before each code.
  auto put = [&](unsigned value) {
    if (x < m_width) PutSample(&m_pixels[y * m_bytesPerRow], x, bits, value);
    ++x;
  };
  while (y < m_height && input.PeekByte() >= 0) {
    const unsigned count = ReadByte(input), value = ReadByte(input);
    if (count > 0) {
      for (unsigned i = 0; i < count; ++i) put(GetRunPixel(value, i, bits));
    } else if (value == EndOfLine) {
      x = 0;
      ++y;
    } else if (value == EndOfBitmap) {
      return;
    } else if (value == Move) {
      x += ReadByte(input);
      y += ReadByte(input);
    } else {
      unsigned char literal[UINT8_MAX + 1];
      // Five pixels of 4 bits need 3 bytes and take up 4. The largest case, 255 pixels of 8 bits,
      // takes 256 bytes and just fits into the array.
      const size_t size = (value * bits + 15) / 16 * 2;  // padded to pairs of bytes
      std::generate_n(literal, size, [&] { return ReadByte(input); });
      for (unsigned i = 0; i < value; ++i) put(GetSample(literal, i, bits));
    }
  }
}

// Rows are asked for from the top. In a file of 10 rows that is stored bottom up, row 0 is the
// stored row 9.
bool CCodecBMP::OnReadLine(int row, unsigned char* buffer) {
  return CopyRow(m_pixels, m_layout.isTopDown ? row : m_height - 1 - row, buffer);
}

}  // namespace PDF

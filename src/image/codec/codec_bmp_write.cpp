/*
 * Writes one page as BMP, whose rows are stored from the bottom although they arrive from the top.
 * OnBeginPage settles depth and storage in m_layout, on which the sizes in the header depend, then
 * writes header and colour table and makes m_pixels a band of rows. OnWriteLine packs each row
 * into the band and, when that is full, writes it at its place, working back from the end of the
 * pixels. Output that cannot seek gets a band as high as the image, which goes out in one piece.
 */
#include <algorithm>

#include "bse/stream/buffered_stream.h"
#include "bse/system/trace.h"
#include "doc/cms/cms.h"
#include "image/codec/codec_bmp.h"
#include "image/samples/samples.h"
#include "pdf/library.h"

namespace PDF {

namespace {

// The buffers must not overlap, which __restrict promises to the compiler.
void SwapRedAndBlue(const unsigned char* __restrict from, unsigned char* __restrict to, size_t pixels) {
  for (; pixels > 0; --pixels, from += 3, to += 3) {
    to[0] = from[2];
    to[1] = from[1];
    to[2] = from[0];
  }
}

}  // namespace

CCodecBMP::CCodecBMP(BSE::IErrorContext* errorContext, EForm form) : CCodec(errorContext), m_form(form) {}

CCodecBMP::~CCodecBMP() = default;

bool CCodecBMP::OnClose() {
  m_pixels = {};
  return true;
}

bool CCodecBMP::OnBeginPage() {
  constexpr int64_t BandSize = 256 << 10;
  if (m_pageCount != 0 || !ChooseLayout() || (IsInk() && !PrepareInkConversion()) || !WriteHeader()) return false;
  WriteColorTable();
  m_layout.start = m_output->Tell();
  ReserveOutput(int64_t(GetFileRowSize()) * m_height);
  // A row of 3000 bytes gives a band of 87 rows. One that is longer than BandSize still gets a
  // band of one row.
  const int64_t rows =
      m_output->IsSeekable() ? std::clamp<int64_t>(BandSize / GetFileRowSize(), 1, m_height) : m_height;
  // The zeros also serve as padding at the ends of the rows, which is not set when a row is copied
  // as it is.
  m_pixels.assign(rows * GetFileRowSize(), 0);
  return true;
}

// Samples above 8 bits are cut to that, and depths that the format lacks take the next one that it has.
bool CCodecBMP::ChooseLayout() {
  m_layout = {};
  const int bits = std::min(m_bitsPerComponent, 8);
  switch (m_colorSpace) {
    case Gray:
    case GrayToo:
    case Palette:
      // Gray of 2 bits is stored with 4, but its table has just the 4 entries that can occur.
      m_layout.bitCount = bits == 1 ? 1 : bits <= 4 ? 4 : 8;
      m_layout.tableEntries = m_colorSpace == Palette ? std::min(m_paletteSize, 1 << bits) : 1 << bits;
      return m_components == 1;
    case RGB:
      m_layout.bitCount = 24;
      return m_components == 3;
    case GrayAlpha:
    case RGBAlpha:
    case CMYK:
    case BlackInk:
      m_layout.bitCount = 32;
      m_layout.storage = BitFields;
      return m_components == (m_colorSpace == GrayAlpha ? 2 : 4);
    default:
      return false;
  }
}

// Makes sure before anything is written that there is a transform, since PackColors uses it
// without asking again.
bool CCodecBMP::PrepareInkConversion() {
  BSE::Trace("I", "BMP Module", "Convert CMYK to RGB, choose another color space or set the transform option.");
  if (!m_colorManagement) m_colorManagement = CLibrary::GetInstance().CreateColorManagement(nullptr, true);
  return m_colorManagement->GetCMYKToBGRATransform() != nullptr;
}

// False for an image that is too large for the format.
bool CCodecBMP::WriteHeader() {
  constexpr uint32_t Planes = 1, AllColors = 0, SRGBSpace = 0x73524742, CalibrationFields = 12;
  const uint32_t headerSize = m_layout.storage == BitFields ? V4HeaderSize : InfoHeaderSize;
  const uint32_t start = FileHeaderSize + headerSize + sizeof(uint32_t) * m_layout.tableEntries;
  const int64_t pixelsSize = GetFileRowSize() * m_height;
  // The header holds these sizes in 32 bits, so the sum is formed in 64 and checked before the
  // first byte goes out.
  if (start + pixelsSize > UINT32_MAX) return false;

  auto write = [this](std::initializer_list<uint32_t> fields) {
    for (uint32_t field : fields) m_output->WriteUInt32(field);
  };
  // Adding 0.5 rounds to the nearest whole number: 72 dpi become 2835 pixels per metre.
  auto perMetre = [](double dpi) { return uint32_t(std::clamp<double>(dpi * InchesPerMetre + 0.5, 0, INT32_MAX)); };
  // Without the file header the output begins with the next one. OnBeginPage takes the start of
  // the pixels from the position of the output, so it fits both forms.
  if (m_form == FileForm) {
    m_output->WriteString("BM");
    write({uint32_t(start + pixelsSize), 0, start});
  }
  // The positive height tells readers that the bottom row comes first.
  write({headerSize, uint32_t(m_width), uint32_t(m_height)});
  m_output->WriteUInt16(Planes);
  m_output->WriteUInt16(m_layout.bitCount);
  // A full table is announced as 0. The shift is done in 64 bits because bitCount can be 32.
  const bool isTableFull = m_layout.tableEntries == uint64_t(1) << m_layout.bitCount;
  write({m_layout.storage, uint32_t(pixelsSize), perMetre(m_resolutionX), perMetre(m_resolutionY),
         isTableFull ? AllColors : m_layout.tableEntries, AllColors});
  if (headerSize == V4HeaderSize) {
    write({ByteMasks[0], ByteMasks[1], ByteMasks[2], ByteMasks[3], SRGBSpace});
    for (uint32_t i = 0; i < CalibrationFields; ++i) write({0});
  }
  return true;
}

void CCodecBMP::WriteColorTable() {
  for (uint32_t index = 0; index < m_layout.tableEntries; ++index) {
    // Blue comes first in the file. Without a palette the entries are spread evenly over the
    // grays: four of them become 0, 85, 170 and 255. Such a table has at least two entries, so the
    // divisor is not 0.
    for (int color = 2; color >= 0; --color)
      m_output->PutByte(m_colorSpace == Palette ? GetPaletteEntry(index)[color]
                                                : index * UINT8_MAX / (m_layout.tableEntries - 1));
    m_output->PutByte(0);
  }
}

// A band fills from its end.
bool CCodecBMP::OnWriteLine(int row, const unsigned char* bytes) {
  // Rows have to come in order from 0. With 10 rows and a band of 4, row 3 completes the first
  // band, which is written 6 rows behind the start; rows 8 and 9 fill only the last two places of
  // the band and go to the start itself.
  const int64_t rowSize = GetFileRowSize(), bandRows = m_pixels.size() / rowSize, filled = row % bandRows + 1;
  unsigned char* const place = &m_pixels[(bandRows - filled) * rowSize];
  if (m_layout.bitCount <= 8)
    PackIndexes(bytes, place);
  else
    PackColors(bytes, place);
  if (filled < bandRows && row < m_height - 1) return true;
  const int64_t position = m_layout.start + (m_height - 1 - row) * rowSize;
  // For a band of the whole height the position is where the output already stands, so Seek is not
  // called on output that cannot do it.
  return (position == m_output->Tell() || m_output->Seek(position)) && m_output->WriteAll(place, filled * rowSize);
}

void CCodecBMP::PackIndexes(const unsigned char* from, unsigned char* to) const {
  if (m_bitsPerComponent == m_layout.bitCount) {
    std::copy_n(from, m_bytesPerRow, to);
  } else if (m_bitsPerComponent > 8 && m_colorSpace != Palette) {
    SamplesToBytes(from, m_width, m_bitsPerComponent, to);
  } else {
    // The place may still hold a row of the previous band.
    std::fill_n(to, GetFileRowSize(), 0);
    for (int x = 0; x < m_width; ++x)
      PutSample(to, x, m_layout.bitCount, std::min(GetSample(from, x, m_bitsPerComponent), m_layout.tableEntries - 1));
  }
}

void CCodecBMP::PackColors(const unsigned char* from, unsigned char* to) {
  if (m_bitsPerComponent != 8) {
    m_row.resize(size_t(m_width) * m_components);
    // The exchange passes the old pointer on as the source and leaves from pointing at the
    // converted samples, which the code below reads.
    SamplesToBytes(std::exchange(from, m_row.data()), m_row.size(), m_bitsPerComponent, m_row.data());
  }
  if (m_colorSpace == RGB) return SwapRedAndBlue(from, to, m_width);
  if (IsInk()) {
    m_colorManagement->GetCMYKToBGRATransform()->Transform(from, to, m_width);
    return;
  }
  for (int x = 0; x < m_width; ++x, from += m_components) {
    const unsigned alpha = from[m_components - 1];
    // Colours of RGBAlpha that are not yet multiplied by their alpha are multiplied here: 200 with
    // an alpha of 128 is stored as 100.
    const unsigned factor = m_colorSpace == GrayAlpha || m_isPremultiplied ? UINT8_MAX : alpha;
    for (int color = 2; color >= 0; --color) *to++ = from[m_colorSpace == GrayAlpha ? 0 : color] * factor / UINT8_MAX;
    *to++ = alpha;
  }
}

}  // namespace PDF

/*
 * Reads portable bitmap files in text or binary form and writes the binary ones. The header is
 * taken token by token, and then all rows are unpacked into m_pixels, from which they are copied
 * on request. ReadRow takes rows over in one piece if their samples already have the right form,
 * and otherwise goes sample by sample through ReadSample. Bilevel data is inverted in both
 * directions, because a 1 is black in the file and white in the image.
 */
#include "image/codec/codec_pbm.h"

#include <algorithm>
#include <bit>
#include <charconv>
#include <string>

#include "bse/filters/invert_filter.h"
#include "bse/maker.h"
#include "bse/stream/buffered_stream.h"
#include "image/samples/samples.h"

namespace PDF {

namespace {

// The number after the "P".
enum EVariant { NoVariant, TextBits, TextGray, TextRGB, BinaryBits, BinaryGray, BinaryRGB };

constexpr int MaxSample = 65535;

bool IsBilevel(int variant) { return variant == TextBits || variant == BinaryBits; }

// The first byte behind blanks and comments, or -1.
int ReadTokenStart(BSE::CBufferedInputStream& input) {
  for (;;) {
    int c = input.GetByte();
    if (c == '#') {
      while (c >= ' ') c = input.GetByte();
    }
    // Control characters count as blanks too. The negative value at the end of the data is
    // returned, so the loop can't run on past it.
    if (c < 0 || c > ' ') return c;
  }
}

// Takes the one blank behind the token too. Empty at the end of the data.
std::string ReadToken(BSE::CBufferedInputStream& input) {
  constexpr size_t MaxLength = 19;
  std::string token;
  // Characters beyond the limit are read but dropped. Just one blank may be taken behind the
  // token, since binary samples start there and can look like blanks themselves.
  for (int c = ReadTokenStart(input); c > ' '; c = input.GetByte())
    if (token.size() < MaxLength) token += static_cast<char>(c);
  return token;
}

// -1 for what does not begin with a number.
int ToNumber(std::string_view text) {
  int number = -1;
  // The number stays -1 when there are no digits or when it overflows an int. Text behind the
  // digits is ignored: "12ab" gives 12.
  std::from_chars(text.data(), text.data() + text.size(), number);
  return number;
}

int ReadNumber(BSE::CBufferedInputStream& input) { return ToNumber(ReadToken(input)); }

int ReadVariant(BSE::CBufferedInputStream& input) {
  const std::string token = ReadToken(input);
  const int variant = token.starts_with('P') ? ToNumber(token.substr(1)) : NoVariant;
  return variant >= TextBits && variant <= BinaryRGB ? variant : NoVariant;
}

// Below 0 when it is missing. In bilevel files 1 is black, and their digits need no blanks between them.
int ReadSample(BSE::CBufferedInputStream& input, int variant, int highest) {
  if (variant == TextBits) {
    const int digit = ReadTokenStart(input);
    // Every digit has its own sample; a 0 becomes 1, which is white, and anything else becomes 0.
    return digit < 0 ? -1 : digit == '0';
  }
  if (variant < BinaryBits) return ReadNumber(input);
  return highest > UINT8_MAX ? input.GetUInt16() : input.GetByte();
}

}  // namespace

bool CCodecPBM::OnIsFormat(BSE::IStream* stream) {
  BSE::CBufferedInputStream input(stream);
  return ReadVariant(input) != NoVariant;
}

bool CCodecPBM::OnOpen(BSE::IStream* stream) {
  m_pageCount = 1;
  return OnIsFormat(stream);
}

bool CCodecPBM::OnClose() {
  m_pixels = {};
  return true;
}

bool CCodecPBM::OnReadPage(int) {
  ClearImage();
  m_pixels.clear();
  if (!m_input->Rewind()) return false;
  BSE::CBufferedInputStream input(m_input);
  // Samples of two bytes have their high byte first.
  input.SetByteOrder(BSE::EByteOrder::BigEndian);
  const int variant = ReadVariant(input);
  m_width = ReadNumber(input);
  m_height = ReadNumber(input);
  // Bilevel files do not state a highest value; asking for one would eat into their pixels.
  const int highest = IsBilevel(variant) ? 1 : ReadNumber(input);
  if (variant == NoVariant || highest < 1 || highest > MaxSample) return false;

  const bool isRGB = variant == TextRGB || variant == BinaryRGB;
  m_colorSpace = isRGB ? RGB : Gray;
  m_components = isRGB ? 3 : 1;
  // The depth is the next power of two that holds the highest value: 5 needs 3 bits and gets 4,
  // 100 needs 7 and gets 8, 1000 needs 10 and gets 16.
  m_bitsPerComponent = std::bit_ceil<unsigned>(std::bit_width<unsigned>(highest));
  m_resolutionX = m_resolutionY = m_defaultResolution;
  if (!SetImageSize(m_input->GetLength(), NoExpansion)) return false;
  // Filled apart from the member, so that a file that ends too early leaves m_pixels empty.
  std::vector<unsigned char> pixels(m_imageSize);
  for (int y = 0; y < m_height; ++y)
    if (!ReadRow(input, variant, highest, &pixels[y * m_bytesPerRow])) return false;
  m_pixels = std::move(pixels);
  return true;
}

// Samples are stretched when their highest value is not that of the depth.
bool CCodecPBM::ReadRow(BSE::CBufferedInputStream& input, int variant, int highest, unsigned char* row) const {
  const size_t size = m_bytesPerRow;
  // Only full 8-bit or 16-bit ranges and packed bits can be copied directly.
  if (variant == BinaryBits || (variant > BinaryBits && (highest == UINT8_MAX || highest == MaxSample))) {
    if (input.Read(row, size) != size) return false;
    if (variant == BinaryBits) BSE::InvertBytes(row, row, size);
    return true;
  }
  const unsigned top = (1u << m_bitsPerComponent) - 1;
  for (size_t i = 0, count = size_t(m_width) * m_components; i < count; ++i) {
    const int sample = ReadSample(input, variant, highest);
    if (sample < 0) return false;
    // Rounds to the nearest: with a highest value of 100, a sample of 50 becomes (50 * 255 + 50) /
    // 100 = 128, and 120 is first limited to 100. Even 65535 * 65535 + 32767 still fits into 32
    // unsigned bits.
    PutSample(row, i, m_bitsPerComponent, (std::min(sample, highest) * top + highest / 2) / highest);
  }
  return true;
}

bool CCodecPBM::OnBeginPage() {
  const bool isGray = m_colorSpace == Gray && m_components == 1, isRGB = m_colorSpace == RGB && m_components == 3;
  // Other depths, 16-bit gray among them, and images with opacity have no variant and are refused.
  const int variant = isGray && m_bitsPerComponent == 1   ? BinaryBits
                      : isGray && m_bitsPerComponent == 8 ? BinaryGray
                      : isRGB && m_bitsPerComponent == 8  ? BinaryRGB
                                                          : NoVariant;
  if (m_pageCount > 0 || variant == NoVariant) return false;
  m_output->Printf("P%d\n# %s\n%d %d\n", variant, MakerAddress, m_width, m_height);
  if (variant != BinaryBits) m_output->Printf("%d\n", UINT8_MAX);
  ReserveOutput(m_imageSize);
  return true;
}

bool CCodecPBM::OnWriteLine(int, const unsigned char* bytes) {
  if (m_bitsPerComponent == 1) {
    // The caller's row is constant, so the inverted one goes into a buffer of our own.
    m_pixels.resize(m_bytesPerRow);
    BSE::InvertBytes(bytes, m_pixels.data(), m_pixels.size());
    bytes = m_pixels.data();
  }
  return m_output->WriteAll(bytes, m_bytesPerRow);
}

}  // namespace PDF

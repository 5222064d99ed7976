/*
 * Reads and writes PNG files with libpng. Errors of the library leave it by a long jump, so the
 * steps that move image data run inside Guard, which turns a jump into false. Reading sets up a
 * new libpng state for each page read, takes the header, sizes the image and then decodes all rows
 * into m_pixels. Writing creates its state in OnCreate, puts out the header in OnBeginPage and
 * passes on one row at a time. OnClose tells the two kinds of state apart by m_output.
 */
#include "image/codec/codec_png.h"

#include <png.h>
#include <zlib.h>

#include <algorithm>

#include "bse/error_context.h"
#include "bse/maker.h"
#include "bse/stream/buffered_stream.h"
#include "bse/system/trace.h"
#include "image/samples/samples.h"

namespace PDF {

namespace {

constexpr unsigned LibraryError = 0x8A0F0000;
constexpr unsigned LibraryWarning = 0x0A0F8000;
constexpr double MetresPerInch = 0.0254;

// Pairs a colour space with a PNG colour type. Reading looks it up by colorType, writing by
// colorSpace.
struct SColorType {
  CCodec::EColorSpace colorSpace;
  int colorType;
  int components;
};

constexpr SColorType ColorTypes[] = {
    {CCodec::Gray, PNG_COLOR_TYPE_GRAY, 1},       {CCodec::GrayAlpha, PNG_COLOR_TYPE_GRAY_ALPHA, 2},
    {CCodec::RGB, PNG_COLOR_TYPE_RGB, 3},         {CCodec::RGBAlpha, PNG_COLOR_TYPE_RGB_ALPHA, 4},
    {CCodec::Palette, PNG_COLOR_TYPE_PALETTE, 1},
};

void Report(png_structp png, unsigned code, const char* message) {
  BSE::ReportError(static_cast<BSE::IErrorContext*>(png_get_error_ptr(png)), new BSE::CError(code, "msg", message));
}

// An error handler must not return to libpng, so it ends in a jump to the Guard that is running.
void OnError(png_structp png, const char* message) {
  Report(png, LibraryError, message);
  png_longjmp(png, 1);
}

void OnWarning(png_structp png, const char* message) { Report(png, LibraryWarning, message); }

BSE::IStream* GetStream(png_structp png) { return static_cast<BSE::IStream*>(png_get_io_ptr(png)); }

void ReadData(png_structp png, unsigned char* data, size_t size) {
  // png_error goes through OnError, which reports the message and then jumps.
  if (GetStream(png)->ReadBlock(data, size) != size) png_error(png, "Read Error");
}

// The stream has reported why it failed, and that says more than an error of ours would.
void WriteData(png_structp png, unsigned char* data, size_t size) {
  if (!GetStream(png)->WriteAll(data, size)) png_longjmp(png, 1);
}

void FlushData(png_structp png) {
  if (!GetStream(png)->Finish()) png_longjmp(png, 1);
}

}  // namespace

// Runs a step and gives false if libpng jumped out of it. The jump target holds only while this
// call is active, so each step needs its own Guard. A jump runs no destructors, so a step should
// have only plain local values.
template <class Step>
bool CCodecPNG::Guard(Step&& step) {
  if (setjmp(png_jmpbuf(m_png))) return false;
  step();
  return true;
}

bool CCodecPNG::OnIsFormat(BSE::IStream* stream) {
  unsigned char start[4];
  return stream->ReadBlock(start, sizeof start) == sizeof start && png_sig_cmp(start, 0, sizeof start) == 0;
}

bool CCodecPNG::OnOpen(BSE::IStream* stream) {
  m_pageCount = 1;
  return OnIsFormat(stream);
}

bool CCodecPNG::OnClose() {
  // Both calls set the pointers to null and accept null pointers, so closing twice does no harm.
  if (m_output)
    png_destroy_write_struct(&m_png, &m_info);
  else
    png_destroy_read_struct(&m_png, &m_info, nullptr);
  m_pixels = {};
  return true;
}

bool CCodecPNG::StartReading() {
  // Drops what an earlier page read has left, since libpng goes through a file only once.
  OnClose();
  m_png = png_create_read_struct(PNG_LIBPNG_VER_STRING, m_errorContext, OnError, OnWarning);
  m_info = png_create_info_struct(m_png);
  // Covers both calls above: without a png structure there is no info structure either.
  if (!m_info) return false;
  png_set_read_fn(m_png, m_input.Get(), ReadData);
  // A wrong checksum is only a warning: critical chunks are used all the same, others are
  // discarded.
  png_set_crc_action(m_png, PNG_CRC_WARN_USE, PNG_CRC_WARN_DISCARD);
  // Texts, profiles and the like are skipped: libpng would take as much memory as their chunks claim to be long.
  const bool skips = Guard([this] {
    png_set_keep_unknown_chunks(m_png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
    // Has to follow the line above, which turns off pHYs along with the rest; ReadResolution needs
    // it. Palette and transparency are not affected by either call.
    png_set_keep_unknown_chunks(m_png, PNG_HANDLE_CHUNK_AS_DEFAULT, reinterpret_cast<png_const_bytep>("pHYs"), 1);
  });
  // OnOpen has already read the start of the signature, and libpng wants to see all of it.
  return skips && m_input->Rewind();
}

bool CCodecPNG::OnReadPage(int) {
  ClearImage();
  if (!StartReading() || !Guard([this] { ReadHeader(); })) return false;
  // Needs the header, and must succeed before memory is taken for the pixels.
  if (!SetImageSize(m_input->GetLength(), AnyExpansion)) return false;
  m_pixels.resize(m_imageSize);
  if (Guard([this] { ReadRows(); })) return true;
  m_pixels = {};
  return false;
}

// Only plain gray keeps 16 bits, and every kind of transparency becomes a channel.
void CCodecPNG::ReadHeader() {
  png_read_info(m_png, m_info);
  const bool hasTransparency = png_get_valid(m_png, m_info, PNG_INFO_tRNS);
  if (hasTransparency) png_set_tRNS_to_alpha(m_png);
  if (hasTransparency || png_get_color_type(m_png, m_info) != PNG_COLOR_TYPE_GRAY) png_set_strip_16(m_png);
  png_set_interlace_handling(m_png);
  // The conversions must be set before this call, and the values below be asked for after it, as
  // they then describe the converted rows. A 4-bit palette with transparency, for example, comes
  // out as RGBAlpha with 8 bits and 4 components.
  png_read_update_info(m_png, m_info);

  m_width = png_get_image_width(m_png, m_info);
  m_height = png_get_image_height(m_png, m_info);
  m_bitsPerComponent = png_get_bit_depth(m_png, m_info);
  m_components = png_get_channels(m_png, m_info);
  // The table has all five colour types of PNG, so the search finds an entry.
  m_colorSpace = std::ranges::find(ColorTypes, png_get_color_type(m_png, m_info), &SColorType::colorType)->colorSpace;
  png_colorp palette = nullptr;
  if (m_colorSpace == Palette && png_get_PLTE(m_png, m_info, &palette, &m_paletteSize))
    for (int i = 0; i < m_paletteSize; ++i)
      m_palette.insert(m_palette.end(), {palette[i].red, palette[i].green, palette[i].blue});
  ReadResolution();
}

void CCodecPNG::ReadResolution() {
  // The zeros stay when the file has no density.
  png_uint_32 x = 0, y = 0;
  int unit = PNG_RESOLUTION_UNKNOWN;
  png_get_pHYs(m_png, m_info, &x, &y, &unit);
  // 11811 pixels per metre give 299.9994 dpi. Without a unit both values become 0.
  const double scale = unit == PNG_RESOLUTION_METER ? MetresPerInch : 0;
  SetFileResolution(x * scale, y * scale);
}

void CCodecPNG::ReadRows() {
  const bool isInterlaced = png_get_interlace_type(m_png, m_info) != PNG_INTERLACE_NONE;
  // Each pass of an interlaced image adds pixels to the rows of the passes before, so all of them
  // run over the same buffer.
  for (int pass = isInterlaced ? PNG_INTERLACE_ADAM7_PASSES : 1; pass > 0; --pass)
    for (int y = 0; y < m_height; ++y) png_read_row(m_png, &m_pixels[y * m_bytesPerRow], nullptr);
}

bool CCodecPNG::OnCreate() {
  m_png = png_create_write_struct(PNG_LIBPNG_VER_STRING, m_errorContext, OnError, OnWarning);
  m_info = png_create_info_struct(m_png);
  if (!m_info) return false;
  // The cast makes sure that the untyped pointer is the very one GetStream turns back into an
  // IStream.
  png_set_write_fn(m_png, static_cast<BSE::IStream*>(m_output.Get()), WriteData, FlushData);
  // The default limits of libpng would refuse very wide or high images.
  png_set_user_limits(m_png, PNG_UINT_31_MAX, PNG_UINT_31_MAX);
  return true;
}

bool CCodecPNG::OnBeginPage() {
  if (m_pageCount != 0) return false;
  const SColorType* type = std::ranges::find(ColorTypes, m_colorSpace, &SColorType::colorSpace);
  // The number of components has to agree too: Gray with 3 components is refused, and CMYK has no
  // entry at all.
  if (type == std::end(ColorTypes) || type->components != m_components) {
    BSE::Trace("E", "PNG Codec", "Invalid colorspace.");
    return false;
  }
  return Guard([&] { WriteHeader(type->colorType); });
}

// The calls that set something only fill m_info; png_write_info at the end puts it out, so
// everything has to be set before that.
void CCodecPNG::WriteHeader(int colorType) {
  png_set_IHDR(m_png, m_info, m_width, m_height, m_bitsPerComponent, colorType, PNG_INTERLACE_NONE,
               PNG_COMPRESSION_TYPE_DEFAULT, PNG_FILTER_TYPE_DEFAULT);
  if (colorType == PNG_COLOR_TYPE_PALETTE) WritePalette();
  WriteTexts();
  if (m_resolutionX > 0 && m_resolutionY > 0) {
    auto perMetre = [](double dpi) {
      // The fraction is cut off, so 300 dpi become 11811, and the result is kept within the 31
      // bits of a PNG number.
      return static_cast<png_uint_32>(std::min<double>(dpi / MetresPerInch, INT32_MAX));
    };
    png_set_pHYs(m_png, m_info, perMetre(m_resolutionX), perMetre(m_resolutionY), PNG_RESOLUTION_METER);
  }
  ChooseCompression();
  png_write_info(m_png, m_info);
}

void CCodecPNG::WritePalette() {
  static_assert(sizeof(png_color) == 3);
  // The transparent index may have no colour.
  const int entries = std::min(std::max(m_paletteSize, m_transparentIndex + 1), 1 << m_bitsPerComponent);
  // New entries are black. With 4 colours, transparent index 5 and 4 bits, there are 6 entries and
  // the palette grows from 12 to 18 bytes.
  m_palette.resize(std::max<size_t>(m_palette.size(), 3 * entries));
  png_set_PLTE(m_png, m_info, reinterpret_cast<const png_color*>(m_palette.data()), entries);
  if (m_transparentIndex < 0 || m_transparentIndex >= entries) return;
  unsigned char opacity[PNG_MAX_PALETTE_LENGTH];
  // Entries behind the end of the opacity table count as opaque, so it can stop at the transparent
  // index.
  std::fill_n(opacity, m_transparentIndex, UINT8_MAX);
  opacity[m_transparentIndex] = 0;
  png_set_tRNS(m_png, m_info, opacity, m_transparentIndex + 1, nullptr);
}

void CCodecPNG::WriteTexts() {
  auto add = [this](const char* key, const char* value, int compression) {
    png_text text{};
    text.compression = compression;
    // The fields of libpng are not constant, but png_set_text copies both strings.
    text.key = const_cast<char*>(key);
    text.text = const_cast<char*>(value);
    png_set_text(m_png, m_info, &text, 1);
  };
  add("Title", ProductTitle, PNG_TEXT_COMPRESSION_NONE);
  add("Author", MakerName, PNG_TEXT_COMPRESSION_NONE);
  add("Description", MakerAddress, PNG_TEXT_COMPRESSION_zTXt);
}

// Trying all filters on each row and searching thoroughly takes four times as long, and saves little on most pages.
void CCodecPNG::ChooseCompression() {
  const bool hasShades = m_colorSpace != Palette && m_bitsPerComponent >= 8;
  // Shades often resemble those in the row above, which the filter makes use of; indexes and
  // packed bits are left as they are.
  png_set_filter(m_png, PNG_FILTER_TYPE_BASE, hasShades ? PNG_FILTER_UP : PNG_FILTER_NONE);
  png_set_compression_level(m_png, Z_BEST_SPEED);
}

bool CCodecPNG::OnWriteLine(int, const unsigned char* bytes) {
  return Guard([&] { png_write_row(m_png, bytes); });
}

bool CCodecPNG::OnEndPage() {
  return Guard([this] { png_write_end(m_png, m_info); });
}

}  // namespace PDF

/*
 * Decodes the primary image of a HEIF file with libheif, whose functions are called through the
 * table that SHEIFLibrary::Load returns. OnOpen does everything at once: Decode goes from context
 * to handle to image, and Describe takes size, depth and the address of the pixels from the
 * result. OnReadLine then only copies from memory that belongs to m_image. What was created before
 * a failure stays in the members until OnClose releases it.
 */
#include "image/codec/codec_heif.h"

#include <cstring>
#include <string_view>

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/stream/stream.h"
#include "bse/system/trace.h"
#include "image/codec/heif_library.h"

namespace PDF {

namespace {

constexpr unsigned CorruptImageFile = 0x80410113;

BSE::IStream& ToStream(void* user) { return *static_cast<BSE::IStream*>(user); }

// Lets libheif read from a stream, which it passes back to each function as user. For read and
// seek 0 means success, hence the negated conditions.
constexpr heif_reader MakeStreamReader() {
  heif_reader reader{};
  reader.reader_api_version = 1;
  reader.get_position = [](void* user) { return ToStream(user).Tell(); };
  reader.read = [](void* data, size_t size, void* user) -> int {
    return ToStream(user).ReadBlock(static_cast<unsigned char*>(data), size) != size;
  };
  reader.seek = [](int64_t position, void* user) -> int { return position < 0 || !ToStream(user).Seek(position); };
  // The stream has its full length from the start, so there is nothing to wait for: a size is
  // either reached or beyond the end.
  reader.wait_for_file_size = [](int64_t size, void* user) {
    return size > ToStream(user).GetLength() ? heif_reader_grow_status_size_beyond_eof
                                             : heif_reader_grow_status_size_reached;
  };
  return reader;
}

}  // namespace

bool CCodecHEIF::HasFileTypeBox(BSE::IStream& stream) {
  // The name normally follows a length of four bytes and so ends at byte 8. A shorter file is
  // searched as far as it goes.
  unsigned char start[9];
  const size_t size = stream.Rewind() ? stream.ReadBlock(start, sizeof start) : 0;
  return std::string_view(reinterpret_cast<const char*>(start), size).find("ftyp") != std::string_view::npos;
}

bool CCodecHEIF::Fail(unsigned code, const char* text) {
  BSE::Trace("E", SHEIFLibrary::TraceComponent, "%s", text);
  BSE::ReportError(m_errorContext, new BSE::CError(code));
  return false;
}

// The format must take a %d and then a %s, for the code and the message of the error.
bool CCodecHEIF::Fail(unsigned code, const char* format, const heif_error& error) {
  BSE::Trace("E", SHEIFLibrary::TraceComponent, format, int(error.code), error.message);
  BSE::ReportError(m_errorContext, new BSE::CError(code));
  return false;
}

bool CCodecHEIF::OnOpen(BSE::IStream* stream) {
  m_library = SHEIFLibrary::Load();
  if (!m_library) return Fail(BSE::UnknownError, "Failed to load libheif library");
  return Decode(stream) && Describe();
}

bool CCodecHEIF::Decode(BSE::IStream* stream) {
  static constexpr heif_reader Reader = MakeStreamReader();
  m_context = m_library->heif_context_alloc();
  if (!m_context) return Fail(BSE::Code::OutOfMemory, "Unable to allocate heif context");
  heif_error error = m_library->heif_context_read_from_reader(m_context, &Reader, stream, nullptr);
  if (error.code) return Fail(BSE::Code::CannotRead, "Unable to read from reader, error %d: %s", error);
  error = m_library->heif_context_get_primary_image_handle(m_context, &m_handle);
  if (error.code) return Fail(CorruptImageFile, "Unable to get primary image handle, error %d: %s", error);
  error = m_library->heif_decode_image(m_handle, &m_image, heif_colorspace_RGB, heif_chroma_interleaved_RGB, nullptr);
  // A missing image counts as a failure even when no error code is set.
  return (!error.code && m_image) || Fail(CorruptImageFile, "Unable to decode image, error %d: %s", error);
}

bool CCodecHEIF::Describe() {
  m_width = m_library->heif_image_get_width(m_image, heif_channel_interleaved);
  m_height = m_library->heif_image_get_height(m_image, heif_channel_interleaved);
  m_colorSpace = RGB;
  m_components = 3;
  // All three components lie in one plane, so 24 bits per pixel make 8 per component.
  m_bitsPerComponent = m_library->heif_image_get_bits_per_pixel(m_image, heif_channel_interleaved) / m_components;
  m_resolutionX = m_resolutionY = m_defaultResolution;
  m_pixels = m_library->heif_image_get_plane_readonly(m_image, heif_channel_interleaved, &m_stride);
  m_pageCount = 1;
  // Rows may be padded, so the stride can exceed the row, but a smaller one would make OnReadLine
  // read past the end of a row.
  return m_pixels && SetRowSize() && m_stride >= m_bytesPerRow;
}

// Releases in the reverse order of creation. Each pointer is set to null on the way, so a second
// call does nothing; m_pixels goes too, as it pointed into the image.
bool CCodecHEIF::OnClose() {
  if (m_image) m_library->heif_image_release(std::exchange(m_image, nullptr));
  if (m_handle) m_library->heif_image_handle_release(std::exchange(m_handle, nullptr));
  if (m_context) m_library->heif_context_free(std::exchange(m_context, nullptr));
  m_pixels = nullptr;
  return true;
}

bool CCodecHEIF::OnReadLine(int row, unsigned char* buffer) {
  // The product is formed in 64 bits, since a large image can exceed the range of int.
  std::memcpy(buffer, m_pixels + int64_t(row) * m_stride, m_bytesPerRow);
  return true;
}

}  // namespace PDF

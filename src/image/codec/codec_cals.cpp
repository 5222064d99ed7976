/*
 * Reads CALS files by taking size, density and orientation from the text header and leaving the
 * fax data behind it untouched until someone asks for it. OnOpen does all the work on the header,
 * and OnReadPage only announces whether rows will be decoded. The data leaves either whole through
 * OnGetEncodedStream or row by row through OnReadLine, which creates the decoder on its first call
 * and keeps it until OnClose.
 */
#include "image/codec/codec_cals.h"

#include <algorithm>
#include <charconv>
#include <string_view>

#include "bse/filters/ccitt_fax_filter.h"
#include "bse/stream/embedded_stream.h"
#include "image/samples/samples.h"

namespace PDF {

namespace {

// The header as 16 records of 128 characters, each found by its number, counted from 0, and
// checked by the name it starts with.
class CCALSHeader {
public:
  static constexpr size_t RecordSize = 128, Size = 16 * RecordSize;
  enum ERecord { Orientation = 7, PelCount, Density };

  // After reading just the first record, as OnIsFormat does, GetNumbers must not be called, since
  // the other records are not filled.
  bool Read(BSE::IStream& stream, size_t size) {
    return stream.ReadBlock(reinterpret_cast<unsigned char*>(m_text), size) == size &&
           std::string_view(m_text, size).starts_with("srcdocid:");
  }

  // The one or two numbers behind the name; -1 for those that are missing.
  template <class Number>
  std::array<Number, 2> GetNumbers(ERecord record, std::string_view name) const {
    std::array<Number, 2> numbers{-1, -1};
    const std::string_view text(m_text + record * RecordSize, RecordSize);
    if (!text.starts_with(name)) return numbers;
    const char *at = text.data() + name.size(), *const end = text.data() + text.size();
    for (Number& number : numbers) {
      // from_chars does not skip blanks itself, and leaves the -1 in place if it finds no number.
      // "rpelcnt:002550,003300" gives 2550 and 3300.
      at = std::from_chars(std::find_if(at, end, [](char c) { return c != ' '; }), end, number).ptr;
      if (at == end || *at++ != ',') break;
    }
    return numbers;
  }

  // As in TIFF files, from the direction of a row and that in which rows follow each other.
  int GetOrientation() const {
    constexpr int Turned[] = {1, 6, 3, 8}, Mirrored[] = {2, 7, 4, 5};
    const auto [path, progression] = GetNumbers<int>(Orientation, "rorient:");
    // A missing or odd angle counts as 0. "rorient:090,270" is one quarter and not mirrored, which
    // makes 6.
    const int quarters = path > 0 && path < 360 && path % 90 == 0 ? path / 90 : 0;
    return (progression == 90 ? Mirrored : Turned)[quarters];
  }

private:
  char m_text[Size];
};

}  // namespace

CCodecCALS::CCodecCALS(BSE::IErrorContext* errorContext) : CCodec(errorContext) {}

bool CCodecCALS::OnIsFormat(BSE::IStream* stream) { return CCALSHeader().Read(*stream, CCALSHeader::RecordSize); }

bool CCodecCALS::OnOpen(BSE::IStream* stream) {
  CCALSHeader header;
  if (!header.Read(*stream, CCALSHeader::Size)) return false;
  const auto [width, height] = header.GetNumbers<int>(CCALSHeader::PelCount, "rpelcnt:");
  const double density = header.GetNumbers<double>(CCALSHeader::Density, "rdensty:")[0];
  m_width = width;
  m_height = height;
  SetFileResolution(density, density, INT32_MAX);
  m_orientation = header.GetOrientation();
  m_bitsPerComponent = m_components = m_pageCount = 1;
  m_compression = Group4;
  m_decode = false;
  return SetImageSize(stream->GetLength(), AnyExpansion);
}

bool CCodecCALS::OnClose() {
  m_decoder = nullptr;
  return true;
}

bool CCodecCALS::OnReadPage(int) {
  m_samples = nullptr;
  m_compression = m_decode ? None : Group4;
  return true;
}

BSE::CObjectPtr<BSE::IStream> CCodecCALS::OpenData() const {
  return new BSE::CEmbeddedStream(m_input, CCALSHeader::Size, 0);
}

// The data is still encoded here even if OnReadPage has announced decoded rows, so the compression
// is set again.
BSE::CObjectPtr<BSE::IStream> CCodecCALS::OnGetEncodedStream() {
  m_compression = Group4;
  return OpenData();
}

bool CCodecCALS::OnReadLine(int row, unsigned char* buffer) {
  // A negative k selects Group 4.
  const BSE::SCCITTFaxParameters fax{.k = -1, .columns = m_width, .rows = m_height};
  if (!m_decoder) m_decoder = new BSE::CCCITTFaxDecodeFilter(OpenData(), &fax, m_errorContext);
  // The position counts decoded bytes, not those of the file.
  return m_decoder->IsValid() && m_decoder->Seek(row * m_bytesPerRow) &&
         m_decoder->ReadBlock(buffer, m_bytesPerRow) == size_t(m_bytesPerRow);
}

}  // namespace PDF

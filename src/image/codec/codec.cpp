/*
 * Keeps the state that all image formats share and calls the format's own On... methods only when
 * that state allows it. A stream is attached by Open or Create and let go by Close. When reading,
 * m_currentPage is positive while a page can be used; when writing, m_nextRow is the row that is
 * due, or -1 between pages. A failure in a row or at the end of a page is remembered in
 * m_hasFailed and blocks further pages until Close.
 */
#include "image/codec/codec.h"

#include <algorithm>
#include <cstring>

#include "bse/file/file_stream.h"
#include "bse/limits.h"
#include "bse/stream/buffered_stream.h"
#include "bse/stream/memory_stream.h"
#include "image/samples/samples.h"

namespace PDF {

CCodec::CCodec(BSE::IErrorContext* errorContext) : m_errorContext(errorContext) {}

CCodec::~CCodec() = default;

bool CCodec::IsAttached() const { return m_input || m_output; }

// Runs after each finished page as well as in Close, so a writer has to set the description anew
// for every page. The decode switch and the default resolution are kept.
void CCodec::ClearImage() {
  m_samples = m_mask = m_alpha = nullptr;
  m_palette.clear();
  m_width = m_height = m_paletteSize = m_bitsPerComponent = m_components = 0;
  m_compression = None;
  m_colorSpace = Gray;
  m_imageSize = m_bytesPerRow = 0;
  m_resolutionX = m_resolutionY = 0;
  m_orientation = 1;
  m_transparentIndex = -1;
  m_quality = 75;
  m_isPremultiplied = m_isLowBitFirst = false;
  m_colorTransform = 0;
  m_isCMYKInverted = true;
  m_hasHistogram = false;
}

bool CCodec::IsFormat(BSE::IStream* stream) {
  return BSE::IsValidStream(stream) && stream->Rewind() && OnIsFormat(stream);
}

bool CCodec::Open(BSE::IStream* stream) {
  (void)Close();
  if (!BSE::IsValidStream(stream) || !stream->Rewind()) return false;
  // Attached before OnOpen, because Close does nothing without a stream and OnClose has to run
  // after a failed OnOpen too.
  m_input = stream;
  if (OnOpen(stream)) return true;
  (void)Close();
  return false;
}

bool CCodec::Create(BSE::IStream* stream) {
  (void)Close();
  if (!BSE::IsValidStream(stream)) return false;
  // Large enough to make system calls rare, small enough to stay in the processor's cache.
  constexpr size_t BufferSize = 256 << 10;
  m_output = new BSE::CBufferedOutputStream(stream, BufferSize);
  if (m_output->IsValid() && OnCreate()) return true;
  (void)Close();
  return false;
}

bool CCodec::Close() {
  if (!IsAttached()) return false;
  // OnClose comes first in the condition so that it runs even after a failure. A page that was
  // begun but not ended also makes the file incomplete.
  bool isComplete = OnClose() && !m_hasFailed && m_nextRow < 0;
  if (m_output && !m_output->Finish()) isComplete = false;
  m_input = nullptr;
  m_output = nullptr;
  m_currentPage = -1;
  m_pageCount = 0;
  m_nextRow = -1;
  m_hasFailed = false;
  ClearImage();
  return isComplete;
}

bool CCodec::ReadPage(int page) {
  if (!m_input || page < 1 || page > m_pageCount) return false;
  m_hasHistogram = false;
  if (page == m_currentPage) return true;
  bool isRead = OnReadPage(page);
  // After a failure the page is 0, which ReadLine and GetSamples refuse, and a new request for the
  // same page tries again.
  m_currentPage = isRead ? page : 0;
  return isRead;
}

bool CCodec::ReadLine(int row, unsigned char* buffer) {
  return m_currentPage > 0 && buffer && row >= 0 && row < m_height && OnReadLine(row, buffer);
}

bool CCodec::BeginPage() {
  constexpr int MostBits = 16;
  if (!m_output || m_hasFailed || m_nextRow >= 0) return false;
  if (m_colorSpace == Palette && (m_palette.empty() || m_paletteSize <= 0)) return false;
  if (m_paletteSize > 0 && !m_palette.empty())  // entries that the caller forgot are black
    m_palette.resize(std::max(m_palette.size(), static_cast<size_t>(m_paletteSize) * 3));
  // The row size has to be known before OnBeginPage, which may use it. A refusal here leaves
  // m_nextRow at -1 and m_hasFailed unset, so the caller can correct the description and begin
  // again.
  if (m_bitsPerComponent > MostBits || !SetRowSize() || !OnBeginPage()) return false;
  m_nextRow = 0;
  return true;
}

bool CCodec::WriteLine(int row, const unsigned char* bytes) {
  // Between pages m_nextRow is -1, so without the test for negative rows a row of -1 would pass as
  // the one that is due.
  if (m_hasFailed || !bytes || row < 0 || row != m_nextRow || row >= m_height) return false;
  m_hasFailed = !OnWriteLine(m_nextRow++, bytes);
  return !m_hasFailed;
}

bool CCodec::EndPage() {
  if (m_nextRow < 0) return false;
  // The page counts as ended whatever follows, so a second EndPage returns false. OnEndPage is
  // skipped when a row failed or is missing.
  const bool hasAllRows = std::exchange(m_nextRow, -1) == m_height;
  m_hasFailed = m_hasFailed || !hasAllRows || !OnEndPage() || !m_output->Finish();
  if (m_hasFailed) return false;
  ClearImage();
  ++m_pageCount;
  return true;
}

BSE::CObjectPtr<BSE::IStream> CCodec::OnGetEncodedStream() { return nullptr; }

BSE::CObjectPtr<BSE::IStream> CCodec::GetEncodedStream() { return m_input ? OnGetEncodedStream() : nullptr; }

void CCodec::SetDecode(bool decode) {
  if (m_decode == decode) return;
  m_decode = decode;
  if (m_currentPage <= 0) return;
  int page = m_currentPage;
  // ReadPage returns at once for the page that is current, so that page has to be forgotten before
  // it is read again.
  m_currentPage = -1;
  ReadPage(page);
}

bool CCodec::SetRowSize() {
  auto row = BSE::RowBytes(m_width, m_components, m_bitsPerComponent);
  auto image = row ? BSE::CheckedMultiply({*row, m_height}) : std::nullopt;
  // An overflow gives no value and an empty image gives 0; both are refused, and the old sizes
  // stay as they were.
  if (!image || !*image) return false;
  m_bytesPerRow = *row;
  m_imageSize = *image;
  return true;
}

void CCodec::ReserveOutput(int64_t count) {
  if (auto* file = dynamic_cast<BSE::CFileStream*>(m_output->GetStream())) file->Reserve(m_output->Tell(), count);
}

bool CCodec::SetImageSize(int64_t dataSize, int64_t expansion) {
  return SetRowSize() && CanHoldImage(dataSize, expansion, m_imageSize);
}

const char* CCodec::GetDeviceSpaceName(EColorSpace colorSpace) {
  if (colorSpace == Gray || colorSpace == GrayAlpha) return "DeviceGray";
  if (colorSpace == RGB || colorSpace == RGBAlpha) return "DeviceRGB";
  return colorSpace == CMYK || colorSpace == CMYKAlpha ? "DeviceCMYK" : nullptr;
}

// For example, 300 pixels without a resolution are taken at the default of 96, which gives 300 *
// 72 / 96 = 225 points.
double CCodec::ToPoints(int pixels, double resolution) const {
  return pixels * PointsPerInch / (resolution > 0 ? resolution : m_defaultResolution);
}

void CCodec::SetFileResolution(double x, double y, double highest) {
  constexpr double Lowest = 12;
  m_resolutionX = x >= Lowest && x <= highest ? x : m_defaultResolution;
  m_resolutionY = y >= Lowest && y <= highest ? y : m_defaultResolution;
}

const unsigned char* CCodec::GetPaletteEntry(unsigned index) const {
  static constexpr unsigned char Black[3] = {};
  if (m_palette.size() < 3) return Black;
  // The last entry is limited both by the bytes that exist and by the declared size. With 30 bytes
  // and a size of 4, it is min(10, 4) - 1 = 3, so index 200 gives the colour at byte 9. A size of
  // 0 still allows the first entry.
  const size_t last = std::min(m_palette.size() / 3, static_cast<size_t>(std::max(m_paletteSize, 1))) - 1;
  return m_palette.data() + 3 * std::min<size_t>(index, last);
}

void CCodec::ExpandPalette(const unsigned char* row, unsigned char* rgb) const {
  for (int x = 0; x < m_width; ++x) rgb = std::copy_n(GetPaletteEntry(GetSample(row, x, m_bitsPerComponent)), 3, rgb);
}

bool CCodec::CopyRow(const std::vector<unsigned char>& pixels, int row, unsigned char* buffer) const {
  if (pixels.empty()) return false;
  std::memcpy(buffer, &pixels[row * m_bytesPerRow], m_bytesPerRow);
  return true;
}

// The result is kept until the image is cleared. Encoded data is tried only when decoding is
// switched off; if the format has none, the rows are decoded after all.
BSE::IStream* CCodec::GetSamples() {
  if (m_samples || !m_input || m_currentPage <= 0) return m_samples;
  if (!m_decode) m_samples = OnGetEncodedStream();
  if (!m_samples) CollectSamples();
  return m_samples;
}

void CCodec::CollectSamples() {
  const bool hasAlpha = HasAlpha() && m_bitsPerComponent >= 8, hasMask = !hasAlpha && m_transparentIndex >= 0;
  const BSE::CObjectPtr<BSE::IStream> samples = new BSE::CMemoryStream(m_bytesPerRow * m_height);
  const BSE::CObjectPtr<BSE::IStream> opacity = new BSE::CMemoryStream;
  std::vector<unsigned char> row(m_bytesPerRow);
  // Opacity takes one component's share of the row: 10 RGBA pixels of 8 bits have 40 bytes, 40 / 4
  // = 10 of them opacity. A mask of 10 pixels takes 17 / 8 = 2 bytes.
  std::vector<unsigned char> opacityRow(hasAlpha ? m_bytesPerRow / m_components : hasMask ? (m_width + 7LL) / 8 : 0);
  m_compression = None;
  m_missingRows = 0;
  bool isOpaque = true;
  for (int y = 0; y < m_height; ++y) {
    // A row that can be read sets the count back to 0, so only the gap at the end counts: if rows
    // 3, 8 and 9 of 10 fail, the result is 2.
    m_missingRows = ReadLineOrWhite(y, row.data()) ? 0 : m_missingRows + 1;
    if (hasAlpha) {
      SplitAlpha(row.data(), opacityRow.data());
      isOpaque = isOpaque && std::ranges::all_of(opacityRow, [](unsigned char alpha) { return alpha == UINT8_MAX; });
    }
    if (hasMask) MaskTransparentIndex(row.data(), opacityRow.data());
    samples->Write(row.data(), row.size() - (hasAlpha ? opacityRow.size() : 0));
    opacity->Write(opacityRow.data(), opacityRow.size());
  }
  samples->Rewind();
  opacity->Rewind();
  m_samples = samples;
  if (!isOpaque) m_alpha = opacity;
  if (hasMask) m_mask = opacity;
}

bool CCodec::ReadLineOrWhite(int row, unsigned char* buffer) {
  if (ReadLine(row, buffer)) return true;
  // White is no ink at all, but full light in the other colour spaces.
  std::memset(buffer, IsInk() ? 0 : UINT8_MAX, m_bytesPerRow);
  return false;
}

BSE::IStream* CCodec::GetMask() {
  GetSamples();
  return m_mask;
}

BSE::IStream* CCodec::GetAlpha() {
  GetSamples();
  return m_alpha;
}

void CCodec::SplitAlpha(unsigned char* row, unsigned char* alpha) const {
  const size_t sampleSize = m_bitsPerComponent / 8, colorSize = (m_components - 1) * sampleSize;
  for (size_t x = 0; x < size_t(m_width); ++x) {
    const unsigned char* pixel = row + x * (colorSize + sampleSize);
    std::memcpy(alpha + x * sampleSize, pixel + colorSize, sampleSize);
    // Colours move towards the front within the same row, and source and target can overlap: with
    // 8-bit RGBA, pixel 1 goes from byte 4 to byte 3. Going from left to right never overwrites a
    // pixel that is still to be read.
    std::memmove(row + x * colorSize, pixel, colorSize);
  }
}

void CCodec::MaskTransparentIndex(const unsigned char* row, unsigned char* mask) const {
  // Clears the unused bits of the last byte too, which the loop doesn't reach.
  std::memset(mask, 0, (m_width + 7LL) / 8);
  for (int x = 0; x < m_width; ++x)
    PutSample(mask, x, 1, int(GetSample(row, x, m_bitsPerComponent)) == m_transparentIndex);
}

}  // namespace PDF

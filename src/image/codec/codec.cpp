#include "image/codec/codec.h"

#include <algorithm>
#include <cstring>

#include "bse/limits.h"
#include "bse/stream/buffered_stream.h"
#include "bse/stream/memory_stream.h"

namespace PDF {

CCodec::CCodec(BSE::IErrorContext* errorContext) : m_errorContext(errorContext) {}

CCodec::~CCodec() = default;

bool CCodec::IsAttached() const { return m_input || m_output; }

void CCodec::ResetDescription() {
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

void CCodec::ClearImage() {
  m_samples = m_mask = m_alpha = nullptr;
  ResetDescription();
}

bool CCodec::IsFormat(BSE::IStream* stream) {
  return BSE::IsValidStream(stream) && stream->Rewind() && OnIsFormat(stream);
}

bool CCodec::Open(BSE::IStream* stream) {
  Close();
  if (!BSE::IsValidStream(stream) || !stream->Rewind()) return false;
  m_input = stream;
  if (OnOpen(stream)) return true;
  Close();
  return false;
}

bool CCodec::Create(BSE::IStream* stream) {
  Close();
  if (!BSE::IsValidStream(stream)) return false;
  // Large enough to make system calls rare, small enough to stay in the processor's cache.
  constexpr size_t BufferSize = 128 << 10;
  m_output = new BSE::CBufferedOutputStream(stream, BufferSize);
  if (OnCreate()) return true;
  Close();
  return false;
}

bool CCodec::Close() {
  if (!IsAttached()) return false;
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
  m_currentPage = isRead ? page : 0;
  return isRead;
}

bool CCodec::ReadLine(int row, unsigned char* buffer) {
  return m_input && buffer && row >= 0 && row < m_height && OnReadLine(row, buffer);
}

bool CCodec::BeginPage() {
  if (!m_output || m_hasFailed || m_nextRow >= 0) return false;
  if (m_colorSpace == Palette && (m_palette.empty() || m_paletteSize <= 0)) return false;
  if (m_paletteSize > 0 && !m_palette.empty())  // entries that the caller forgot are black
    m_palette.resize(std::max(m_palette.size(), static_cast<size_t>(m_paletteSize) * 3));
  if (!SetRowSize() || !OnBeginPage()) return false;
  m_nextRow = 0;
  return true;
}

bool CCodec::WriteLine(int row, const unsigned char* bytes) {
  if (m_hasFailed || !bytes || row < 0 || row != m_nextRow || row >= m_height) return false;
  m_hasFailed = !OnWriteLine(m_nextRow++, bytes);
  return !m_hasFailed;
}

bool CCodec::EndPage() {
  if (m_nextRow < 0) return false;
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
  m_currentPage = -1;
  ReadPage(page);
}

bool CCodec::SetRowSize() {
  auto row = BSE::RowBytes(m_width, m_components, m_bitsPerComponent);
  auto image = row ? BSE::CheckedMultiply({*row, m_height}) : std::nullopt;
  if (!image || !*image) return false;
  m_bytesPerRow = *row;
  m_imageSize = *image;
  return true;
}

bool CCodec::SetImageSize(int64_t dataSize, int64_t expansion) {
  // Below this size an image is worth no suspicion.
  constexpr int64_t Harmless = int64_t(64) << 20;
  if (!SetRowSize()) return false;
  if (m_imageSize <= Harmless || dataSize < 0) return true;
  auto most = BSE::CheckedMultiply({dataSize, expansion});
  return !most || m_imageSize <= *most;
}

void CCodec::SetFileResolution(double x, double y, double highest) {
  constexpr double Lowest = 12;
  m_resolutionX = x >= Lowest && x <= highest ? x : m_defaultResolution;
  m_resolutionY = y >= Lowest && y <= highest ? y : m_defaultResolution;
}

const unsigned char* CCodec::GetPaletteEntry(unsigned index) const {
  static constexpr unsigned char Black[3] = {};
  if (m_palette.size() < 3) return Black;
  const size_t last = std::min(m_palette.size() / 3, static_cast<size_t>(std::max(m_paletteSize, 1))) - 1;
  return m_palette.data() + 3 * std::min<size_t>(index, last);
}

BSE::IStream* CCodec::GetSamples() {
  if (m_samples) return m_samples;
  if (!m_input) return nullptr;
  if (!m_decode) {
    m_samples = OnGetEncodedStream();
    if (m_samples) return m_samples;
  }
  m_imageSize = m_bytesPerRow * m_height;
  const bool hasAlpha = m_colorSpace == GrayAlpha || m_colorSpace == RGBAlpha || m_colorSpace == CMYKAlpha;
  const int sampleSize = std::max(m_bitsPerComponent / 8, 1);
  BSE::CObjectPtr<BSE::CMemoryStream> samples(new BSE::CMemoryStream(static_cast<size_t>(m_imageSize)));
  BSE::CObjectPtr<BSE::CMemoryStream> second;  // opacity or mask
  std::vector<unsigned char> row(static_cast<size_t>(m_bytesPerRow));
  std::vector<unsigned char> secondRow;
  if (hasAlpha) {
    secondRow.resize(static_cast<size_t>(m_width) * static_cast<size_t>(sampleSize));
  } else if (m_transparentIndex >= 0) {
    secondRow.resize((static_cast<size_t>(m_width) + 7) / 8);
  }
  if (!secondRow.empty()) second = new BSE::CMemoryStream;

  bool isOpaque = true;
  for (int y = 0; y < m_height; ++y) {
    if (!ReadLine(y, row.data())) std::fill(row.begin(), row.end(), 0xFF);  // what can't be read is white
    size_t size = row.size();
    if (hasAlpha) {
      size = SplitAlpha(row.data(), secondRow.data(), sampleSize);
      isOpaque = isOpaque && std::all_of(secondRow.begin(), secondRow.end(), [](unsigned char a) { return a == 255; });
    } else if (second) {
      MaskTransparentIndex(row.data(), secondRow.data());
    }
    samples->Write(row.data(), size);
    if (second) second->Write(secondRow.data(), secondRow.size());
  }
  samples->Rewind();
  if (second) second->Rewind();
  m_samples = samples.Get();
  if (hasAlpha && !isOpaque) m_alpha = second.Get();
  if (!hasAlpha && second) m_mask = second.Get();
  m_compression = None;
  return m_samples;
}

BSE::IStream* CCodec::GetMask() {
  GetSamples();
  return m_mask;
}

BSE::IStream* CCodec::GetAlpha() {
  GetSamples();
  return m_alpha;
}

size_t CCodec::SplitAlpha(unsigned char* row, unsigned char* alpha, int sampleSize) const {
  const size_t colorSize = static_cast<size_t>((m_components - 1) * sampleSize);
  const unsigned char* in = row;
  unsigned char* out = row;
  for (int x = 0; x < m_width; ++x) {
    std::memmove(out, in, colorSize);
    std::memcpy(alpha, in + colorSize, static_cast<size_t>(sampleSize));
    out += colorSize;
    alpha += sampleSize;
    in += colorSize + static_cast<size_t>(sampleSize);
  }
  return static_cast<size_t>(out - row);
}

void CCodec::MaskTransparentIndex(const unsigned char* row, unsigned char* mask) const {
  std::memset(mask, 0, (static_cast<size_t>(m_width) + 7) / 8);
  const int pixels = static_cast<int>(std::min<int64_t>(m_width, m_bytesPerRow));
  for (int x = 0; x < pixels; ++x)
    if (row[x] == m_transparentIndex) mask[x / 8] |= static_cast<unsigned char>(0x80 >> x % 8);
}

}  // namespace PDF

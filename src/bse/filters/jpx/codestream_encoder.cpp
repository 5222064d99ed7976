/*
 * Cuts incoming rows into tiles and has the library compress them into a vector. The constructor
 * sets up image, stream and codec through Start(); Write() collects rows until a row of tiles is
 * full, EncodeTile() sorts the interleaved samples of each tile by component, and Append()
 * receives what the library puts out. Finish() closes the codestream once no rows are due.
 * m_isGood joins these steps: after a failure it stays false and the library gets no more work.
 */
#include "bse/filters/jpx/codestream_encoder.h"

#include "bse/filters/jpx/library.h"
#include "bse/memory_watch.h"
#include "bse/packed_samples.h"

namespace JPX {

namespace {

constexpr uint32_t TileSize = 1024;

// The ratio of signal to noise that a quality stands for, in decibels.
float GetSignalToNoise(int quality) { return 22 + 0.28f * static_cast<float>(std::max(quality, 1)); }

opj_cparameters_t MakeParameters(const SCoding& coding) {
  opj_cparameters_t parameters;
  Library().opj_set_default_encoder_parameters(&parameters);
  parameters.tile_size_on = OPJ_TRUE;
  parameters.cp_tdx = parameters.cp_tdy = TileSize;
  parameters.tcp_numlayers = 1;
  parameters.tcp_mct = coding.isRGB;
  // One resolution means no wavelet step at all.
  if (!coding.isSmooth) parameters.numresolution = 1;
  if (coding.isSmooth && coding.quality < SCoding::Lossless) {
    parameters.irreversible = 1;
    parameters.cp_fixed_quality = 1;
    // The single layer aims at this ratio: quality 50 gives 22 + 14 = 36 decibels.
    parameters.tcp_distoratio[0] = GetSignalToNoise(coding.quality);
  } else {
    // The rate of the layer keeps its default of 0, which means no loss. Images that are not
    // smooth come here whatever their quality.
    parameters.cp_disto_alloc = 1;
  }
  return parameters;
}

// Samples of more than 8 bits take two bytes.
int GetStoredBits(int bits) { return bits > 8 ? 16 : bits; }

// Images that the encoder takes fail for want of memory, and our heap does not see what the library is refused.
bool IsDone(OPJ_BOOL isDone) {
  if (!isDone) BSE::CMemoryWatch::NoteRefusal();
  return isDone;
}

// Exceptions must not pass through the library.
OPJ_SIZE_T Append(void* buffer, OPJ_SIZE_T count, void* user) try {
  auto& codestream = *static_cast<std::vector<uint8_t>*>(user);
  codestream.insert(codestream.end(), static_cast<uint8_t*>(buffer), static_cast<uint8_t*>(buffer) + count);
  return count;
} catch (...) {
  // The library's sign for a failed write.
  return static_cast<OPJ_SIZE_T>(-1);
}

}  // namespace

// Rows are padded to whole bytes: 10 bilevel pixels take 2 bytes, and 100 pixels of 3 components
// with 12 bits take 600, as 16 bits are stored for each sample. m_isGood must stay the last
// member, because Start() uses the others.
CCodestreamEncoder::CCodestreamEncoder(const SImageHeader& image, const SCoding& coding)
    : m_image(image),
      m_rowSize((size_t(image.width) * image.components * GetStoredBits(image.depth.bits) + 7) / 8),
      m_library(std::make_unique<SLibraryObjects>()),
      m_isGood(Start(coding)) {}

CCodestreamEncoder::~CCodestreamEncoder() = default;

bool CCodestreamEncoder::Start(const SCoding& coding) {
  opj_image_cmptparm_t component{};
  component.dx = component.dy = 1;
  component.w = m_image.width;
  component.h = m_image.height;
  component.prec = m_image.depth.bits;
  std::vector components(m_image.components, component);
  opj_image_t* image = Library().opj_image_tile_create(m_image.components, components.data(), OPJ_CLRSPC_UNSPECIFIED);
  m_library->image.reset(SLibraryObjects::Made(image));
  // An image made for tiles gets neither sample memory nor an extent from the library, so the
  // extent is set here, before the encoder is set up with it.
  image->x1 = m_image.width;
  image->y1 = m_image.height;

  m_library->stream.reset(SLibraryObjects::Made(Library().opj_stream_create(LibraryBufferSize, OPJ_STREAM_WRITE)));
  Library().opj_stream_set_user_data(m_library->stream.get(), &m_codestream, nullptr);
  Library().opj_stream_set_write_function(m_library->stream.get(), Append);

  m_library->codec.reset(SLibraryObjects::Made(Library().opj_create_compress(OPJ_CODEC_J2K)));
  opj_cparameters_t parameters = MakeParameters(coding);
  if (!IsDone(Library().opj_setup_encoder(m_library->codec.get(), &parameters, image))) return false;
  Library().opj_codec_set_threads(m_library->codec.get(), 0);
  return IsDone(Library().opj_start_compress(m_library->codec.get(), image, m_library->stream.get()));
}

// The library takes one component after the other.
template <class Sample>
bool CCodestreamEncoder::EncodeTile(uint32_t left, uint32_t width, uint32_t height) {
  const unsigned components = m_image.components;
  const int bits = GetStoredBits(m_image.depth.bits);
  // Drops what a 16-bit sample holds above its depth: with 12 bits the mask is 4095, and 0xF123
  // becomes 0x0123.
  const unsigned highest = (1u << m_image.depth.bits) - 1;
  std::vector<Sample> tile(size_t(width) * height * components);
  Sample* next = tile.data();
  for (unsigned component = 0; component < components; ++component) {
    for (uint32_t y = 0; y < height; ++y) {
      const uint8_t* row = &m_rows[y * m_rowSize];
      for (size_t x = left; x < left + width; ++x)
        *next++ = static_cast<Sample>(BSE::GetSample(row, x * components + component, bits) & highest);
    }
  }
  // Tiles are numbered from left to right and then downwards, so the count runs on from one row of
  // tiles to the next.
  return IsDone(Library().opj_write_tile(m_library->codec.get(), m_tilesDone++,
                                         reinterpret_cast<OPJ_BYTE*>(tile.data()),
                                         static_cast<uint32_t>(tile.size() * sizeof(Sample)), m_library->stream.get()));
}

bool CCodestreamEncoder::EncodeRowOfTiles() {
  const auto height = static_cast<uint32_t>(m_rows.size() / m_rowSize);
  for (uint32_t left = 0; left < m_image.width; left += TileSize) {
    // A width of 2500 makes tiles of 1024, 1024 and 452.
    const uint32_t width = std::min(TileSize, m_image.width - left);
    if (!(m_image.depth.bits > 8 ? EncodeTile<uint16_t>(left, width, height)
                                 : EncodeTile<uint8_t>(left, width, height)))
      return false;
  }
  // Both change together, as GetMissing() counts encoded and waiting rows.
  m_rowsDone += height;
  m_rows.clear();
  return true;
}

bool CCodestreamEncoder::Write(CBytes bytes) {
  for (BSE::CByteReader input(bytes); m_isGood && input.GetLeft() && GetMissing();) {
    // The last row of tiles may be lower, and is full with the rows that the image has left.
    // Callers may split the data anywhere, even within a sample.
    const size_t full = std::min(TileSize, m_image.height - m_rowsDone) * m_rowSize;
    const CBytes part = input.TakeBytes(full - m_rows.size());
    // Clearing keeps the capacity, so the buffer is allocated for the first row of tiles and then
    // reused.
    m_rows.reserve(full);
    m_rows.insert(m_rows.end(), part.begin(), part.end());
    if (m_rows.size() == full) m_isGood = EncodeRowOfTiles();
  }
  return m_isGood;
}

CBytes CCodestreamEncoder::Finish() {
  m_isGood =
      m_isGood && !GetMissing() && IsDone(Library().opj_end_compress(m_library->codec.get(), m_library->stream.get()));
  return m_isGood ? CBytes(m_codestream) : CBytes();
}

}  // namespace JPX

/*
 * Turns a row number into decoded samples. Load() finds the band that holds the row, DecodeBand()
 * charges its cost, opens the codestream through callbacks that read from memory and has the area
 * decoded, and GetSamples() then reads either the bytes of m_bytes or the planes still held by the
 * library. m_firstRow and m_endRow say which rows are there, so Load() must succeed for a row
 * before GetSamples() is asked for it. When decoding fails, Load() falls back to other ways and
 * stays with them for later bands.
 */
#include "bse/filters/jpx/codestream_decoder.h"

#include <cstring>
#include <utility>

#include "bse/filters/jpx/library.h"
#include "bse/memory_watch.h"
#include "bse/work_limit.h"

namespace JPX {

namespace {

// The library takes twice the time and memory for each sample of a tile that is cut, so only huge ones are; and the
// blocks along a cut are decoded twice, so those bands are larger.
constexpr int64_t SamplesOfWholeTiles = 40 << 20, SamplesOfCutBand = 16 << 20, SamplesOfTiledBand = 4 << 20;
constexpr int64_t SamplesOfSalvagedBand = 128 << 20;
constexpr int64_t CutAlignment = 128;
constexpr int64_t SampleWork = 14;
// The library sets up all tiles, and all code blocks and packets of one, before it looks for their data.
constexpr double TileBytes = 9000, TileComponentBytes = 1100;
constexpr double BlockWork = 2000, BlockBytes = 450;
constexpr double PacketBytes = 4;

// A tile size may reach far beyond the image, so the height is cut at the image's end.
int64_t GetTileHeight(const SCodestreamHeader& header) {
  return std::min(header.y.tileSize, header.y.end - header.y.tileOrigin);
}

// The code blocks of a band.
double CountBlocks(const SCodestreamHeader& header, const SExtent& band) {
  // The header counts the blocks of one tile, so a band of 512 rows counts as a quarter of a row
  // of tiles that are 2048 high.
  auto tiles = [](const SExtent& image, const SExtent& part) {
    return static_cast<double>(part.end - part.begin) / std::min(image.tileSize, image.end - image.begin);
  };
  return header.blocks * tiles(header.x, header.x) * tiles(header.y, band);
}

double CountSetupBytes(const SCodestreamHeader& header) {
  const double tiles = header.x.GetTileCount() * header.y.GetTileCount();
  return tiles * (TileBytes + header.components.size() * TileComponentBytes) + header.blocks * BlockBytes +
         header.packets * PacketBytes;
}

// Returns rows of the reference grid. For 2000 pixels by 3 components and tiles 256 high, 4194304
// / 6000 gives 699 rows, so a band takes 2 rows of tiles. For 10000 pixels and tiles 8192 high,
// more than the 1398 rows allowed for whole tiles, 16777216 / 30000 gives 559 rows, which the
// alignment brings down to 512.
int64_t ChooseBandSize(const SCodestreamHeader& header, int halvings) {
  const int64_t rowSamples = std::max<int64_t>(header.x.GetSize(halvings), 1) * std::ssize(header.components);
  auto rowsFor = [&](int64_t samples) { return std::max<int64_t>(samples / rowSamples, 1); };
  const int64_t tileSize = GetTileHeight(header);
  if (tileSize >> halvings <= rowsFor(SamplesOfWholeTiles))
    return std::max<int64_t>((rowsFor(SamplesOfTiledBand) << halvings) / tileSize, 1) * tileSize;
  const int64_t rows = rowsFor(SamplesOfCutBand);
  return (rows > CutAlignment ? rows - rows % CutAlignment : rows) << halvings;
}

}  // namespace

// m_takesTiles is worked out from m_bandSize, so the two must stay declared in this order. An
// image of one tile goes through opj_decode() instead.
CCodestreamDecoder::CCodestreamDecoder(CBytes codestream, const SCodestreamHeader& header, int halvings)
    : m_codestream(codestream),
      m_header(header),
      m_halvings(halvings),
      m_bandSize(ChooseBandSize(header, halvings)),
      m_takesTiles(m_bandSize >= GetTileHeight(header) && header.x.GetTileCount() * header.y.GetTileCount() > 1 &&
                   CByteBand::Suits(header)) {}

CCodestreamDecoder::~CCodestreamDecoder() = default;

// The stream keeps a pointer to this decoder and reads from m_input, which must be set before.
void CCodestreamDecoder::OpenInput() {
  opj_stream_t* stream = SLibraryObjects::Made(Library().opj_stream_create(LibraryBufferSize, OPJ_STREAM_READ));
  m_library->stream.reset(stream);
  m_position = 0;
  Library().opj_stream_set_user_data(stream, this, nullptr);
  Library().opj_stream_set_user_data_length(stream, m_input.size());
  Library().opj_stream_set_read_function(stream, [](void* buffer, OPJ_SIZE_T count, void* user) {
    auto& self = *static_cast<CCodestreamDecoder*>(user);
    // Skipping and seeking set the position without a check, so it may lie beyond the end. -1
    // tells the library that the input is over.
    if (self.m_position >= self.m_input.size()) return static_cast<OPJ_SIZE_T>(-1);
    count = std::min(count, self.m_input.size() - self.m_position);
    std::memcpy(buffer, &self.m_input[self.m_position], count);
    self.m_position += count;
    return count;
  });
  Library().opj_stream_set_skip_function(stream, [](OPJ_OFF_T count, void* user) {
    static_cast<CCodestreamDecoder*>(user)->m_position += count;
    return count;
  });
  Library().opj_stream_set_seek_function(stream, [](OPJ_OFF_T position, void* user) {
    static_cast<CCodestreamDecoder*>(user)->m_position = position;
    return OPJ_TRUE;
  });
}

bool CCodestreamDecoder::Open(int64_t bandBegin) {
  m_input = m_codestream;
  if (m_isSalvaging) {  // damage further on must not spoil this row of tiles
    const auto left = m_header.leftAfterTileRow.find((bandBegin - m_header.y.tileOrigin) / m_header.y.tileSize);
    if (left == m_header.leftAfterTileRow.end()) return false;
    // With 1000 bytes, of which 400 follow the last part of this row of tiles, the library gets
    // the first 600.
    m_input = m_input.first(m_input.size() - left->second);
  }
  m_library = std::make_unique<SLibraryObjects>();
  m_library->codec.reset(SLibraryObjects::Made(Library().opj_create_decompress(OPJ_CODEC_J2K)));
  opj_codec_t* codec = m_library->codec.get();
  OpenInput();
  opj_dparameters_t parameters;
  Library().opj_set_default_decoder_parameters(&parameters);
  parameters.cp_reduce = GetDecodedHalvings();
  if (!Library().opj_setup_decoder(codec, &parameters)) return false;
  Library().opj_decoder_set_strict_mode(codec, !m_isSalvaging);
  Library().opj_codec_set_threads(codec, 0);
  opj_image_t* image = nullptr;
  const bool isRead = Library().opj_read_header(m_library->stream.get(), codec, &image);
  // The image is taken over even when reading has failed. The pointer may then be null, so isRead
  // is tested first.
  m_library->image.reset(image);
  return isRead && image->numcomps == m_header.components.size();
}

bool CCodestreamDecoder::DecodeArea(const SExtent& band) {
  opj_codec_t* const codec = m_library->codec.get();
  opj_image_t* const image = m_library->image.get();
  if (!Library().opj_set_decode_area(codec, image, static_cast<int>(m_header.x.begin), static_cast<int>(band.begin),
                                     static_cast<int>(m_header.x.end), static_cast<int>(band.end)))
    return false;
  // Frees the previous band before the library needs memory for the next one.
  m_bytes.reset();
  if (m_takesTiles) return m_bytes.emplace(m_header, band, m_halvings).DecodeTiles(*m_library);
  if (!Library().opj_decode(codec, m_library->stream.get(), image)) return false;
  // Salvaged planes have their full size, not that of the halved band, so they stay with the
  // library and GetSamples() picks from them.
  const bool canTake = !m_isSalvaging && CByteBand::Suits(m_header);
  if (canTake && !m_bytes.emplace(m_header, band, m_halvings).TakeImage(*m_library)) m_bytes.reset();
  return true;
}

bool CCodestreamDecoder::DecodeBand(int64_t row) {
  const SExtent &x = m_header.x, &y = m_header.y;
  // Halved once, with origins of 0 and bands of 512: row 700 stands at 1400, and 1400 % 512 is
  // 376, so the band runs from 1024 to 1536 and holds the rows 512 to 767.
  const int64_t top = y.GetBegin(m_halvings), place = (top + row) << m_halvings;
  const int64_t bandBegin = place - (place - y.tileOrigin) % m_bandSize;
  const SExtent band{std::max(bandBegin, y.begin), std::min(bandBegin + m_bandSize, y.end)};
  // Cleared first, so that after a failure no row counts as loaded.
  m_firstRow = m_endRow = 0;
  const double samples =
      double(x.GetSize(GetDecodedHalvings())) * band.GetSize(GetDecodedHalvings()) * m_header.components.size();
  const double setupBytes = CountSetupBytes(m_header);
  if (!BSE::CWorkLimit::HasRoomFor(setupBytes) ||
      !BSE::CWorkLimit::Spend(std::min<double>(samples, INT32_MAX) * SampleWork +
                              CountBlocks(m_header, band) * BlockWork))
    return false;
  // A codec outlives its band only in an image of one tile with rows still to come below.
  // Otherwise just the image is kept, for GetSamples(), and the next band opens the codestream
  // anew.
  const bool isOpen = m_library && m_library->codec;
  if ((!isOpen && !Open(bandBegin)) || !DecodeArea(band)) {
    m_bytes.reset();
    m_library = nullptr;
    // The library does not say whether it had too little memory. That is noted if so.
    (void)BSE::HasMemoryFor(std::min<double>(samples, INT32_MAX) * 2 * sizeof(int32_t) + setupBytes);
    return false;
  }
  // The library can go on to another area only in an image of one tile.
  if (band.end == y.end || x.GetTileCount() * y.GetTileCount() > 1) m_library->codec = nullptr;
  m_firstRow = band.GetBegin(m_halvings) - top;
  m_endRow = m_firstRow + band.GetSize(m_halvings);
  return true;
}

bool CCodestreamDecoder::Load(int64_t row) {
  if ((row >= m_firstRow && row < m_endRow) || DecodeBand(row)) return true;
  // Tiles one by one are given up for good, and the same band is tried once more with
  // opj_decode().
  if (std::exchange(m_takesTiles, false) && DecodeBand(row)) return true;
  const int64_t samples = m_header.x.GetSize(0) * std::min(m_header.y.tileSize, m_header.y.GetSize(0));
  // Salvaging decodes a whole row of tiles at full size, so its samples are limited: with 3
  // components, to 44739242 pixels. A band that fails while salvaging has no further way left.
  if (m_isSalvaging || samples > SamplesOfSalvagedBand / std::ssize(m_header.components)) return false;
  m_isSalvaging = true;
  // A band must now be exactly one row of tiles, since Open() cuts the input behind such a row.
  m_bandSize = m_header.y.tileSize;
  return DecodeBand(row);
}

void CCodestreamDecoder::GetSamples(unsigned component, int64_t row, std::span<int32_t> samples) const {
  if (m_bytes) {
    std::ranges::copy(m_bytes->GetRow(component, row - m_firstRow), samples.begin());
    return;
  }
  const opj_image_comp_t& plane = m_library->image->comps[component];
  if (!plane.data || !plane.w || !plane.h) {
    std::ranges::fill(samples, 0);
    return;
  }
  // The sample of the plane that stands for a pixel.
  auto find = [this, decoded = GetDecodedHalvings()](int64_t pixel, int64_t step, int64_t origin, int64_t size) {
    // The pixel is brought to the scale of the plane, and the plane's own origin is taken off.
    // With a step of 2 and origin 0, pixel 101 finds sample 50; salvaged for one halving, it
    // stands for 202 and finds 101. The clamp keeps pixels at the edges within the plane.
    return std::clamp<int64_t>((pixel << (m_halvings - decoded)) / step - DivideUp(origin, int64_t(1) << decoded), 0,
                               size - 1);
  };
  const int32_t* line = plane.data + find(m_header.y.GetBegin(m_halvings) + row, plane.dy, plane.y0, plane.h) * plane.w;
  if (plane.dx == 1 && plane.w == samples.size()) {
    std::copy_n(line, samples.size(), samples.begin());
    return;
  }
  int64_t pixel = m_header.x.GetBegin(m_halvings);
  for (int32_t& sample : samples) sample = line[find(pixel++, plane.dx, plane.x0, plane.w)];
}

}  // namespace JPX

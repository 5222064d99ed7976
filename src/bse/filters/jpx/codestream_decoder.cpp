#include "bse/filters/jpx/codestream_decoder.h"

#include <cstring>

#include "bse/filters/jpx/library.h"

namespace JPX {

namespace {

// Cutting through tiles means decoding the blocks along the cut twice, so bands within a tile are larger.
constexpr int64_t SamplesOfCutBand = 16 << 20, SamplesOfTiledBand = 4 << 20;
constexpr int64_t CutAlignment = 128;

int64_t ChooseBandSize(const SCodestreamHeader& header, int halvings) {
  const int64_t rowSamples = std::max<int64_t>(header.x.GetSize(halvings), 1) * std::ssize(header.components);
  auto rowsFor = [&](int64_t samples) { return std::max<int64_t>(samples / rowSamples, 1); };
  const int64_t tileSize = std::min(header.y.tileSize, header.y.end - header.y.tileOrigin);
  if (tileSize >> halvings <= rowsFor(SamplesOfCutBand))
    return std::max<int64_t>((rowsFor(SamplesOfTiledBand) << halvings) / tileSize, 1) * tileSize;
  const int64_t rows = rowsFor(SamplesOfCutBand);
  return (rows > CutAlignment ? rows - rows % CutAlignment : rows) << halvings;
}

}  // namespace

CCodestreamDecoder::CCodestreamDecoder(CBytes codestream, const SCodestreamHeader& header, int halvings)
    : m_codestream(codestream), m_header(header), m_halvings(halvings), m_bandSize(ChooseBandSize(header, halvings)) {}

CCodestreamDecoder::~CCodestreamDecoder() = default;

bool CCodestreamDecoder::Open() {
  m_library = std::make_unique<SLibraryObjects>();
  m_library->codec.reset(SLibraryObjects::Made(opj_create_decompress(OPJ_CODEC_J2K)));
  m_library->stream.reset(SLibraryObjects::Made(opj_stream_create(LibraryBufferSize, OPJ_STREAM_READ)));
  opj_codec_t* codec = m_library->codec.get();
  opj_stream_t* stream = m_library->stream.get();

  m_position = 0;
  opj_stream_set_user_data(stream, this, nullptr);
  opj_stream_set_user_data_length(stream, m_codestream.size());
  opj_stream_set_read_function(stream, [](void* buffer, OPJ_SIZE_T count, void* user) {
    auto& self = *static_cast<CCodestreamDecoder*>(user);
    if (self.m_position >= self.m_codestream.size()) return static_cast<OPJ_SIZE_T>(-1);
    count = std::min(count, self.m_codestream.size() - self.m_position);
    std::memcpy(buffer, &self.m_codestream[self.m_position], count);
    self.m_position += count;
    return count;
  });
  opj_stream_set_skip_function(stream, [](OPJ_OFF_T count, void* user) {
    static_cast<CCodestreamDecoder*>(user)->m_position += count;
    return count;
  });
  opj_stream_set_seek_function(stream, [](OPJ_OFF_T position, void* user) {
    static_cast<CCodestreamDecoder*>(user)->m_position = position;
    return OPJ_TRUE;
  });

  opj_dparameters_t parameters;
  opj_set_default_decoder_parameters(&parameters);
  parameters.cp_reduce = m_halvings;
  if (!opj_setup_decoder(codec, &parameters)) return false;
  opj_decoder_set_strict_mode(codec, OPJ_FALSE);  // data that is cut off gives a coarser image
  opj_codec_set_threads(codec, 0);
  opj_image_t* image = nullptr;
  const bool isRead = opj_read_header(stream, codec, &image);
  m_library->image.reset(image);
  return isRead && image->numcomps == m_header.components.size();
}

bool CCodestreamDecoder::DecodeBand(int64_t row) {
  const SExtent &x = m_header.x, &y = m_header.y;
  const int64_t top = y.GetBegin(m_halvings), place = (top + row) << m_halvings;
  const int64_t bandBegin = place - (place - y.tileOrigin) % m_bandSize;
  const SExtent band{std::max(bandBegin, y.begin), std::min(bandBegin + m_bandSize, y.end)};
  m_firstRow = m_endRow = 0;
  const bool isOpen = m_library && m_library->codec;
  if ((!isOpen && !Open()) ||
      !opj_set_decode_area(m_library->codec.get(), m_library->image.get(), static_cast<int>(x.begin),
                           static_cast<int>(band.begin), static_cast<int>(x.end), static_cast<int>(band.end)) ||
      !opj_decode(m_library->codec.get(), m_library->stream.get(), m_library->image.get())) {
    m_library = nullptr;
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
  // The tiles above the damage are good.
  if (m_bandSize <= m_header.y.tileSize) return false;
  m_bandSize = m_header.y.tileSize;
  return DecodeBand(row);
}

void CCodestreamDecoder::GetSamples(unsigned component, int64_t row, std::span<int32_t> samples) const {
  const opj_image_comp_t& plane = m_library->image->comps[component];
  if (!plane.data || !plane.w || !plane.h) {
    std::ranges::fill(samples, 0);
    return;
  }
  // The sample of the plane that stands for a pixel.
  auto find = [this](int64_t pixel, int64_t step, int64_t origin, int64_t size) {
    return std::clamp<int64_t>(pixel / step - DivideUp(origin, int64_t(1) << m_halvings), 0, size - 1);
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

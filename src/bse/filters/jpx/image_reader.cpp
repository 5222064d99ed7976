/*
 * Turns the codestream inside the data into rows of packed, interleaved samples. The constructor
 * reads the boxes and the header; GetChannels then settles which component or palette column feeds
 * which place in a pixel, and the caller hands such a list back in the row format. ReadRow loads a
 * row into the decoder, lets ReadChannel bring one channel after another to the wanted depth in
 * m_samples, converts YCC if asked and packs the result. The decoder is made for the first row and
 * kept, as are the two row buffers.
 */
#include "bse/filters/jpx/image_reader.h"

#include <climits>

#include "bse/filters/jpx/codestream_decoder.h"
#include "bse/packed_samples.h"

namespace JPX {

namespace {

// Needs at least three channels. Blue and red are differences stored around the middle, which is
// 128 for 8 bits: 80, 128, 255 gives 80 + 1.402 * 127 = 258 for red, cut to 255, and a negative
// green, cut to 0.
void ConvertYCC(std::span<uint16_t> samples, size_t channels, int bits) {
  const auto highest = static_cast<float>((1 << bits) - 1), middle = static_cast<float>(1 << (bits - 1));
  auto round = [highest](float value) { return static_cast<uint16_t>(std::clamp(value + 0.5f, 0.0f, highest)); };
  for (size_t i = 0; i < samples.size(); i += channels) {
    const float y = samples[i], blue = samples[i + 1] - middle, red = samples[i + 2] - middle;
    samples[i] = round(y + 1.402f * red);
    samples[i + 1] = round(y - 0.344136f * blue - 0.714136f * red);
    samples[i + 2] = round(y + 1.772f * blue);
  }
}

void Pack(std::span<const uint16_t> samples, int bits, uint8_t* bytes) {
  if (bits == 8) {
    std::ranges::transform(samples, bytes, [](uint16_t sample) { return static_cast<uint8_t>(sample); });
  } else {
    // Rounds up to whole bytes, so that the unused bits at the end of a row are cleared too: three
    // samples of 4 bits take 2 bytes.
    std::fill_n(bytes, (samples.size() * bits + 7) / 8, 0);
    for (size_t i = 0; i < samples.size(); ++i) BSE::PutSample(bytes, i, bits, samples[i]);
  }
}

}  // namespace

// Members are initialised in the order of their declaration, so m_header exists before
// ReadCodestreamHeader fills it and gives the status.
CImageReader::CImageReader(BSE::CByteArray data)
    : m_data(std::move(data)),
      m_boxes(ReadBoxes({m_data.GetData(), m_data.GetSize()})),
      m_status(ReadCodestreamHeader(m_boxes.codestream, m_header)) {}

CImageReader::~CImageReader() = default;

// Without a sound mapping the first component goes through all columns of the palette.
std::vector<SChannelSource> CImageReader::GetSources() const {
  const int columns = static_cast<int>(m_boxes.palette.depths.size());
  auto isSound = [&](const SChannelSource& source) {
    return source.component < m_header.components.size() && source.paletteColumn < columns;
  };
  const std::vector<SChannelSource>& given = m_boxes.sources;
  if (columns && !given.empty() && given.size() <= MostComponents && std::ranges::all_of(given, isSound)) return given;
  std::vector<SChannelSource> sources;
  for (int column = 0; column < columns; ++column) sources.push_back({0, column});
  // With a palette, the first component is already used up by the columns, and the others follow
  // as they are.
  for (unsigned component = columns ? 1 : 0; component < m_header.components.size(); ++component)
    sources.push_back({component});
  return sources;
}

std::vector<SChannel> CImageReader::GetChannels(bool appliesPalette) const {
  std::vector<SChannel> channels;
  for (const SChannelSource& source : GetSources()) {
    const auto number = static_cast<unsigned>(channels.size());
    channels.push_back({source, {number, SChannelDefinition::Color, number + 1}});
  }
  // A definition replaces the default set above. Of two for one channel the later wins, and
  // channel numbers out of range are passed over.
  for (const SChannelDefinition& definition : m_boxes.definitions)
    if (definition.channel < channels.size()) channels[definition.channel].definition = definition;
  // Colours are ordered by association; the rest go to the end and keep their order, because the
  // sort is stable.
  std::ranges::stable_sort(channels, {}, [](const SChannel& channel) {
    return channel.definition.type == SChannelDefinition::Color ? channel.definition.association : UINT_MAX;
  });
  if (appliesPalette) return channels;
  bool hasIndexes = false;
  std::vector<SChannel> plain;
  for (SChannel channel : channels) {
    const bool isLookedUp =
        std::exchange(channel.source.paletteColumn, SChannelSource::Direct) != SChannelSource::Direct;
    // Only looked-up channels get as far as the exchange, so the first of them stays and later
    // ones are dropped.
    if (!isLookedUp || !std::exchange(hasIndexes, true)) plain.push_back(channel);
  }
  return plain;
}

void CImageReader::ReadChannel(const SRowFormat& format, size_t channel, int64_t row) {
  const auto [component, column] = format.channels[channel].source;
  m_decoder->GetSamples(component, row, m_component);
  const SDepth depth = m_header.components[component].depth;
  int32_t highest = static_cast<int32_t>((int64_t(1) << depth.bits) - 1);
  // Signed samples of 8 bits run from -128 to 127 and are moved to 0 to 255 below.
  const int32_t lowest = depth.isSigned ? -(highest / 2) - 1 : 0;
  for (int32_t& sample : m_component) sample = std::clamp(sample, lowest, lowest + highest) - lowest;
  if (column != SChannelSource::Direct) {
    const SPalette& palette = m_boxes.palette;
    // Indexes past the end of the palette take its last entry.
    const size_t last = palette.GetEntryCount() - 1;
    for (int32_t& sample : m_component)
      sample = palette.values[std::min<size_t>(sample, last) * palette.depths.size() + column];
    highest = UINT8_MAX;
  }

  const int32_t wanted = (1 << format.bits) - 1;
  if (format.hasIndexes && channel == 0) {
    for (int32_t& sample : m_component) sample = std::min(sample, wanted);
  } else if (highest != wanted) {
    // From 12 to 16 bits, 0x123 becomes 291 * 65535 / 4095 = 4657, which is 0x1231.
    const double factor = static_cast<double>(wanted) / highest;
    for (int32_t& sample : m_component) sample = static_cast<int32_t>(sample * factor + 0.5);
  }
  const size_t step = format.channels.size();
  for (size_t x = 0; x < m_component.size(); ++x) m_samples[x * step + channel] = static_cast<uint16_t>(m_component[x]);
}

bool CImageReader::ReadRow(const SRowFormat& format, int64_t row, uint8_t* bytes) {
  // Takes the halvings of the first call; a later change in the format would not reach it.
  if (!m_decoder) m_decoder = std::make_unique<CCodestreamDecoder>(m_boxes.codestream, m_header, format.halvings);
  if (!m_decoder->Load(row)) return false;
  m_component.resize(m_header.x.GetSize(format.halvings));
  m_samples.resize(m_component.size() * format.channels.size());
  for (size_t channel = 0; channel < format.channels.size(); ++channel) ReadChannel(format, channel, row);
  // Mixes three channels of a pixel, so it has to wait until all of them are in m_samples at the
  // same depth.
  if (format.isYCC && format.channels.size() >= 3) ConvertYCC(m_samples, format.channels.size(), format.bits);
  Pack(m_samples, format.bits, bytes);
  return true;
}

}  // namespace JPX

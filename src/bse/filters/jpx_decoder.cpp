/*
 * Decodes JPEG 2000 data as a stream of rows. The constructor reads the whole source, hands it to
 * a CImageReader, derives the colour space and a first row format and runs the checks that the
 * caller asked for. The setters may then change the format until the first row is read, and
 * DescribeRows carries each change of layout over into m_parameters. Read goes through m_splitter
 * to ReadRows, which asks the reader for one row after another and reports errors. Without a good
 * header m_reader stays null, and the setters refuse.
 */
#include <bit>
#include <functional>

#include "bse/error_context.h"
#include "bse/filters/encoded_data.h"
#include "bse/filters/jpx/image_reader.h"
#include "bse/filters/jpx_filter.h"
#include "bse/system/trace.h"

namespace BSE {

namespace {

using JPX::SChannelDefinition;
using JPX::SColorSpecification;

// Deeper samples are scaled down to this many bits.
constexpr int DeepestRow = 16;

bool IsColor(const JPX::SChannel& channel) { return channel.definition.type == SChannelDefinition::Color; }

bool IsOpacity(const JPX::SChannel& channel) {
  return channel.definition.type == SChannelDefinition::Opacity ||
         channel.definition.type == SChannelDefinition::PremultipliedOpacity;
}

// False for a specification that means nothing here.
bool TakeColorSpace(const SColorSpecification& color, CJPXParameters& parameters) {
  if (color.method == SColorSpecification::RestrictedProfile || color.method == SColorSpecification::AnyProfile) {
    parameters.colorSpace = CJPXParameters::ICC;
    parameters.profile.assign(color.profile.begin(), color.profile.end());
    return true;
  }
  constexpr std::pair<uint32_t, CJPXParameters::EColorSpace> Spaces[] = {
      {SColorSpecification::Gray, CJPXParameters::Gray},
      {SColorSpecification::SRGB, CJPXParameters::RGB},
      {SColorSpecification::SYCC, CJPXParameters::RGB},
      {SColorSpecification::CMYK, CJPXParameters::CMYK},
      {SColorSpecification::Lab, CJPXParameters::Lab}};
  const auto* known = std::ranges::find(Spaces, color.space, [](const auto& space) { return space.first; });
  if (known == std::end(Spaces)) return false;
  parameters.colorSpace = known->second;
  // YCC is announced as RGB, because the reader converts it when this is set.
  parameters.isStoredAsYCC = color.space == SColorSpecification::SYCC;
  return true;
}

// Takes the first specification that is understood. If there is none, the space is guessed from
// the number of colours.
void DescribeColors(const JPX::CImageReader& reader, CJPXParameters& parameters) {
  const JPX::SBoxes& boxes = reader.GetBoxes();
  parameters.palette = boxes.palette.values;
  parameters.paletteEntries = static_cast<unsigned>(boxes.palette.GetEntryCount());
  parameters.paletteChannels = static_cast<unsigned>(boxes.palette.depths.size());
  // Stops at the first success. A specification that is refused has changed nothing in the
  // parameters.
  if (std::ranges::any_of(boxes.colors, [&](const auto& color) { return TakeColorSpace(color, parameters); })) return;
  Trace("E", "JPX Filter", "JPEG2000 data: Unsupported color space.");
  parameters.colorSpaceKnown = false;
  if (!boxes.colors.empty()) parameters.unknownSpace = boxes.colors.front().space;
  // Counts with the palette applied, since a single channel of indexes may stand for three
  // colours.
  parameters.colorSpace = CJPXParameters::GuessColorSpace(std::ranges::count_if(reader.GetChannels(true), IsColor));
  // Only differences of colours are ever stored with fewer samples than the first component.
  const auto& components = reader.GetHeader().components;
  parameters.isStoredAsYCC = components.size() == 3 && components[1].stepX > components[0].stepX;
}

void CheckColors(std::span<const SColorSpecification> colors, unsigned& checks) {
  // Only the choice between several specifications is checked.
  if (colors.size() < 2) return;
  // Exactly one of them must have approximation 1. Two with 0, for example, lose the bit.
  if (std::ranges::count(colors, 1u, &SColorSpecification::approximation) != 1)
    checks &= ~CJPXParameters::CheckColorSpecification;
  for (const SColorSpecification& color : colors)
    if (color.method == 10 && color.precedence == INT8_MIN && color.approximation == 4)
      checks |= CJPXParameters::FoundError;
}

void CheckChannels(const JPX::CImageReader& reader, unsigned& checks) {
  // With a palette, the depths of its columns are compared instead of those of the components.
  std::vector<JPX::SDepth> colorDepths = reader.GetBoxes().palette.depths;
  const bool hasPalette = !colorDepths.empty();
  int colors = 0, opacities = 0;
  // Here all palette colours appear as one channel of indexes.
  for (const JPX::SChannel& channel : reader.GetChannels(false)) {
    const JPX::SDepth depth = reader.GetHeader().components[channel.source.component].depth;
    if (depth.isSigned) checks = (checks & ~CJPXParameters::CheckDepths) | CJPXParameters::FoundError;
    if (IsColor(channel)) {
      if (!hasPalette) colorDepths.push_back(depth);
      // Next to the indexes there should be no further colour.
      if (hasPalette && ++colors > 1) checks |= CJPXParameters::FoundError;
    } else if (IsOpacity(channel)) {
      // One opacity for the whole image, which has association 0, is accepted; a second one or one
      // for a single colour is not.
      if (++opacities > 1 || channel.definition.association != 0) checks &= ~CJPXParameters::CheckOpacity;
      Trace("E", "JPX Filter", "JPEG2000 opacity channels not supported.");
    } else {
      const bool isUnspecified = channel.definition.type == SChannelDefinition::Unspecified;
      checks |= isUnspecified ? CJPXParameters::FoundUnspecifiedChannel : CJPXParameters::FoundError;
    }
  }
  // Looks for two neighbours that differ. If there are none, all depths are equal.
  if (std::ranges::adjacent_find(colorDepths, std::not_equal_to()) == colorDepths.end()) return;
  checks &= ~CJPXParameters::CheckEqualDepths;
  Trace("E", "JPX Filter", "JPEG2000 feature not supported.");
}

// On entry the bits say what to check. On return a check that failed has lost its bit, and bits
// for things found may have been added.
void Check(const JPX::CImageReader& reader, unsigned& checks) {
  using P = CJPXParameters;
  if (checks & (P::CheckColorSpecification | P::CheckMethod | P::CheckEnumeratedSpace))
    CheckColors(reader.GetBoxes().colors, checks);
  if (checks & (P::CheckEqualDepths | P::CheckDepths | P::CheckOpacity)) CheckChannels(reader, checks);
}

}  // namespace

CJPXDecodeFilter::CJPXDecodeFilter(IStream* source, CJPXParameters* parameters, IErrorContext* errorContext)
    : CDecodeFilter(source, errorContext), m_format(std::make_unique<JPX::SRowFormat>()) {
  if (!IsValidStream(source)) return;
  auto reader = std::make_unique<JPX::CImageReader>(ReadEncodedData(*source));
  // Only a reader with a good status gets into m_reader, so the other methods need not ask for it
  // again.
  if (reader->GetStatus() != JPX::EStatus::Good) {
    ReportError(errorContext, new CJPXError(reader->GetStatus()));
    return;
  }
  m_reader = std::move(reader);
  DescribeColors(*m_reader, m_parameters);
  m_parameters.resolutionX = m_reader->GetBoxes().resolutionX;
  m_parameters.resolutionY = m_reader->GetBoxes().resolutionY;

  m_format->channels = m_reader->GetChannels(false);
  const unsigned bits = m_reader->GetHeader().components[m_format->channels[0].source.component].depth.bits;
  // Rounded up to a power of two: 5 bits become 8 and 12 become 16, but 20 would give 32 and are
  // held at 16.
  m_format->bits = std::min<int>(std::bit_ceil(bits), DeepestRow);
  m_format->hasIndexes = m_parameters.paletteEntries > 0;
  // Indexes are no colours yet. ApplyPalette turns the conversion on again.
  m_format->isYCC = m_parameters.isStoredAsYCC && !m_format->hasIndexes;
  // Must come before the parameters are copied to the caller, as it fills in size, depth and
  // channels.
  DescribeRows();

  if (!parameters) return;
  // Saved first, because the assignment at the end overwrites everything the caller passed in.
  m_parameters.checks = parameters->checks;
  Check(*m_reader, m_parameters.checks);
  *parameters = m_parameters;
}

CJPXDecodeFilter::~CJPXDecodeFilter() = default;

// To be called after a change to size, depth or channels in m_format: GetRowSize and the end of
// data in ReadRows go by these values.
void CJPXDecodeFilter::DescribeRows() {
  const std::vector<JPX::SChannel>& channels = m_format->channels;
  m_parameters.width = static_cast<unsigned>(m_reader->GetHeader().x.GetSize(m_format->halvings));
  m_parameters.height = static_cast<unsigned>(m_reader->GetHeader().y.GetSize(m_format->halvings));
  m_parameters.bitsPerComponent = m_format->bits;
  m_parameters.components = static_cast<unsigned>(channels.size());
  m_parameters.colorChannels = static_cast<unsigned>(std::ranges::count_if(channels, IsColor));
  const auto opacity = std::ranges::find_if(channels, IsOpacity);
  const bool hasOpacity = opacity != channels.end();
  // The place within a pixel as delivered, not the number of the component. Of several opacities
  // the first counts.
  m_parameters.opacityChannel = hasOpacity ? static_cast<int>(opacity - channels.begin()) : -1;
  m_parameters.premultiplied = hasOpacity && opacity->definition.type == SChannelDefinition::PremultipliedOpacity;
}

// Starts from a new format, so an earlier choice of bits or channels is lost and samples have 8
// bits again. A second call does nothing, because the entries are then 0.
void CJPXDecodeFilter::ApplyPalette() {
  if (!m_reader || m_hasBegun || !m_parameters.paletteEntries) return;
  *m_format = {.channels = m_reader->GetChannels(true), .isYCC = m_parameters.isStoredAsYCC};
  m_parameters.palette.clear();
  m_parameters.paletteEntries = m_parameters.paletteChannels = 0;
  DescribeRows();
}

// The first channel is then limited instead of scaled, and SetReduction accepts no divisor but 1.
// The layout of rows stays as it is.
void CJPXDecodeFilter::TreatAsIndexes() { m_format->hasIndexes = true; }

// Accepts 1, 2, 4, 8 and 16, and only before the first row.
bool CJPXDecodeFilter::SetBitsPerComponent(int bits) {
  if (!m_reader || m_hasBegun || bits > DeepestRow || bits < 1 || !std::has_single_bit<unsigned>(bits)) return false;
  m_format->bits = bits;
  DescribeRows();
  return true;
}

// Can only drop channels from the end. Colours come first, so opacity is the first to go.
void CJPXDecodeFilter::SetChannels(unsigned count) {
  if (!m_reader || m_hasBegun || count == 0 || count >= m_format->channels.size()) return;
  m_format->channels.resize(count);
  DescribeRows();
}

bool CJPXDecodeFilter::SetReduction(int divisor) {
  if (!m_reader || m_hasBegun || divisor < 1 || !std::has_single_bit<unsigned>(divisor)) return false;
  // The divisor is a power of two: 8 has three zero bits at the end, so three halvings.
  const int halvings = std::countr_zero<unsigned>(divisor);
  const JPX::SCodestreamHeader& header = m_reader->GetHeader();
  // Averages mean nothing for indexes, and few bits cannot hold them.
  const bool isSmooth = !m_format->hasIndexes && !m_reader->GetBoxes().palette.GetEntryCount() && m_format->bits >= 8 &&
                        header.components[0].depth.bits >= 8;
  // If averages make no sense, only a divisor of 1 passes. A size can become 0 when both ends
  // round up to the same number, as for an image from 1 to 2 halved once.
  if (halvings > (isSmooth ? header.levels : 0) || !header.x.GetSize(halvings) || !header.y.GetSize(halvings))
    return false;
  m_format->halvings = halvings;
  DescribeRows();
  return true;
}

size_t CJPXDecodeFilter::GetRowSize() const {
  // Each row begins at a new byte: 3 pixels of 4 bits take 2 bytes. The first factor is widened so
  // that the product does not overflow in 32 bits.
  return (size_t(m_parameters.width) * m_parameters.components * m_parameters.bitsPerComponent + 7) / 8;
}

size_t CJPXDecodeFilter::GetBufferSize() { return GetWholeRowsSize(GetRowSize(), m_parameters.height); }

// The reader keeps its decoder, and m_hasBegun stays set, so the format can no longer be changed
// after rewinding.
bool CJPXDecodeFilter::Rewind() {
  m_endOfData = false;
  m_position = m_nextRow = 0;
  m_splitter.Reset();
  return IsValid();
}

// Returns how many rows were written, which is fewer than `count` at the end or after an error.
size_t CJPXDecodeFilter::ReadRows(unsigned char* rows, size_t count) {
  m_hasBegun = true;
  size_t done = 0;
  while (done < count && !m_endOfData) {
    const bool isRead = m_reader->ReadRow(*m_format, m_nextRow++, rows + done * GetRowSize());
    done += isRead;
    // A row that fails ends the data just like the last one.
    m_endOfData = !isRead || m_nextRow == m_parameters.height;
    // A cut is reported when the data ends, even if the last row could still be decoded, and takes
    // the place of the more general error.
    if (m_endOfData && m_reader->GetHeader().isCutOff)
      ReportError(m_errorContext, new CJPXError(JPX::EStatus::CutOff));
    else if (!isRead)
      ReportError(m_errorContext, new CJPXError(JPX::EStatus::InvalidStream));
  }
  return done;
}

size_t CJPXDecodeFilter::Read(unsigned char* buffer, size_t count) {
  if (!buffer) return 0;
  // Callers may ask for any number of bytes, while ReadRows deals in whole rows; the splitter
  // stands between them.
  const size_t done = m_splitter.Read(buffer, count, GetRowSize(), std::bind_front(&CJPXDecodeFilter::ReadRows, this));
  m_position += static_cast<int64_t>(done);
  return done;
}

}  // namespace BSE

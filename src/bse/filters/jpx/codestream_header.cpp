/*
 * Reads from a codestream, without decoding it, what is needed to plan the decoding, and turns
 * down images whose cost is out of proportion to their bytes. ReadImageSize() takes the geometry,
 * on which the later counts rest, so it comes first. ReadCodingStyles() then walks through the
 * headers of the tiles, keeps the greatest effort that any style asks for, and notes where the
 * rows of tiles end. IsOutOfProportion() weighs that effort against the length of the data.
 */
#include "bse/filters/jpx/codestream_header.h"

#include <climits>

namespace JPX {

namespace {

enum EMarker : unsigned {
  StartOfCodestream = 0xFF4F,
  ImageSize = 0xFF51,
  CodingStyle = 0xFF52,
  ComponentCodingStyle = 0xFF53,
  StartOfTile = 0xFF90,
};

// All that the library knows in headers.
constexpr unsigned HeaderMarkers[] = {0xFF50, 0xFF52, 0xFF53, 0xFF55, 0xFF57, 0xFF58, 0xFF59, 0xFF5C, 0xFF5D, 0xFF5E,
                                      0xFF5F, 0xFF60, 0xFF61, 0xFF63, 0xFF64, 0xFF74, 0xFF75, 0xFF77, 0xFF78, 0xFF90};

constexpr int MostLevels = 32;
constexpr int DeepestSample = 31;

// How much of something any codestream may have, and how much more with each of its bytes. Blank areas take next to no
// data.
struct SAllowance {
  double basic, perByte;
  bool IsExceeded(double count, size_t bytes) const { return count > basic + perByte * static_cast<double>(bytes); }
};
// For a codestream of 1000 bytes that is 134217728 + 32768 * 1000 = 166985728 samples.
constexpr SAllowance Samples{1 << 27, 1 << 15};
constexpr SAllowance TileComponents{1 << 12, 0.25};
constexpr SAllowance BlocksOfTile{1 << 18, 1};
constexpr SAllowance Blocks{1 << 20, 16};
constexpr SAllowance Packets{1 << 22, 16};

// The most that any coding style makes of one component of a tile.
struct SEffort {
  double blocks = 0;
  double precincts = 0;  // of one level
  double levels = 0;
  double layers = 0;

  // An upper bound, since the three maxima may come from different coding styles.
  double GetPackets() const { return precincts * levels * layers; }
};

BSE::CByteReader TakeSegment(BSE::CByteReader& reader) {
  // The length of a segment includes its own two bytes.
  return BSE::CByteReader(reader.TakeBytes(reader.Take16() - 2));
}

// The library takes the bounds of an area as int.
bool IsSound(const SExtent& extent) { return extent.begin < extent.end && extent.end <= INT_MAX; }
bool HasSoundTiles(const SExtent& extent) {
  // The first tile must hold the corner of the image. With tiles of 1024 from origin 0, an image
  // that begins at 1024 is refused, as its first tile would be empty.
  return extent.tileOrigin <= extent.begin && extent.begin < extent.tileOrigin + extent.tileSize;
}

EStatus ReadImageSize(BSE::CByteReader fields, SCodestreamHeader& header) {
  fields.Take16();  // capabilities
  for (auto field : {&SExtent::end, &SExtent::begin, &SExtent::tileSize, &SExtent::tileOrigin}) {
    header.x.*field = fields.Take32();
    header.y.*field = fields.Take32();
  }
  if (!IsSound(header.x)) return EStatus::InvalidWidth;
  if (!IsSound(header.y)) return EStatus::InvalidHeight;
  if (!HasSoundTiles(header.x) || !HasSoundTiles(header.y)) return EStatus::InvalidTiles;
  const unsigned count = fields.Take16();
  if (count == 0 || count > MostComponents) return EStatus::InvalidComponentCount;
  for (unsigned i = 0; i < count; ++i) {
    // Braces evaluate from left to right, so the three bytes are taken in the order of the stream.
    const SComponent component{SDepth::FromByte(fields.Take8()), fields.Take8(), fields.Take8()};
    if (component.depth.bits > DeepestSample) return EStatus::InvalidDepth;
    if (!component.stepX || !component.stepY) return EStatus::InvalidComponentSize;
    header.components.push_back(component);
  }
  return EStatus::Good;
}

// How many pieces of 2 ^ bitsX by 2 ^ bitsY pixels make a tile.
double CountPieces(const SCodestreamHeader& header, unsigned bitsX, unsigned bitsY) {
  auto count = [](const SExtent& extent, unsigned bits) {
    return static_cast<double>(DivideUp(std::min(extent.tileSize, extent.end - extent.begin), int64_t(1) << bits));
  };
  return count(header.x, bitsX) * count(header.y, bitsY);
}

void ReadCodingStyle(unsigned marker, BSE::CByteReader fields, SCodestreamHeader& header, SEffort& most) {
  // The component's number is passed over, because the maxima hold for all components alike.
  if (marker == ComponentCodingStyle) fields.Take8();
  const bool hasPrecincts = fields.Take8() & 1;
  if (marker == CodingStyle) {
    fields.Take8();  // order of the packets
    most.layers = std::max<double>(most.layers, fields.Take16());
    fields.Take8();  // transform between the components
  }
  // The cap keeps the shifts in CountPieces() within 64 bits: at most 15 + 32 = 47.
  const int levels = std::min<int>(fields.Take8(), MostLevels);
  // Exponents are stored less 2: a 4 stands for blocks of 64.
  const unsigned blockX = fields.Take8() + 2, blockY = fields.Take8() + 2;
  fields.Take16();  // style of the blocks, wavelet
  SEffort effort;
  for (int halvings = levels; halvings >= 0; --halvings) {
    // Precinct sizes come from the smallest resolution upwards, hence the loop from most halvings
    // to none. Without them both exponents are 15. Blocks cannot exceed their precinct. Adding the
    // halvings measures the pieces in full-size pixels: a tile of 1024 by 1024 with blocks of 64
    // and 5 levels has 1 + 1 + 4 + 16 + 64 + 256 = 342 blocks.
    const unsigned size = hasPrecincts ? fields.Take8() : 0xFF, precinctX = size & 15, precinctY = size >> 4;
    effort.precincts = std::max(effort.precincts, CountPieces(header, precinctX + halvings, precinctY + halvings));
    effort.blocks +=
        CountPieces(header, std::min(blockX, precinctX) + halvings, std::min(blockY, precinctY) + halvings);
  }
  // The minimum, so that the image can be halved this often in whatever tile and component.
  header.levels = std::min(header.levels, levels);
  most.precincts = std::max(most.precincts, effort.precincts);
  most.levels = std::max(most.levels, levels + 1.0);
  most.blocks = std::max(most.blocks, effort.blocks);
}

// Goes through the main header and those of all parts of tiles.
SEffort ReadCodingStyles(BSE::CByteReader reader, CBytes codestream, SCodestreamHeader& header) {
  SEffort most;
  header.levels = MostLevels;
  // Places are kept as bytes left until the end of the codestream. 0 means that no further tile is
  // announced.
  size_t leftAfterTile = 0;
  while (reader.GetLeft() > 0) {
    const size_t left = reader.GetLeft();
    const unsigned marker = reader.Take16();
    const bool isKnown = std::ranges::count(HeaderMarkers, marker) > 0;
    const bool isInTile = !header.leftAfterTileRow.empty();
    if (!isKnown && !isInTile) continue;  // the library looks for the next one, word by word
    // Where data begin or the header is unsound, the next tile is looked for at the end that this one announced.
    if (!isKnown || left < leftAfterTile || (marker == StartOfTile && leftAfterTile > 0 && left > leftAfterTile)) {
      // The announced end is used up by the jump. Unless another tile starts there, the next jump
      // goes to the very end and the loop stops.
      reader = BSE::CByteReader(codestream.last(std::exchange(leftAfterTile, 0)));
      continue;
    }
    BSE::CByteReader fields = TakeSegment(reader);
    if (marker == CodingStyle || marker == ComponentCodingStyle) ReadCodingStyle(marker, fields, header, most);
    if (marker == StartOfTile) {
      const int64_t tile = fields.Take16();
      const uint32_t length = fields.Take32();  // 0: to the end
      header.isCutOff = length > left;
      // The length counts from the marker itself, and left was taken before it: with 5000 bytes
      // left and a length of 3000, the next part begins 2000 from the end.
      leftAfterTile = length == 0 || length > left ? 0 : left - length;
      // Later parts overwrite earlier ones, so the entry tells where the last part found of this
      // row of tiles ends. With 4 tiles across, tile 5 belongs to row 1.
      header.leftAfterTileRow[tile / header.x.GetTileCount()] = leftAfterTile;
    }
  }
  return most;
}

bool IsOutOfProportion(const SCodestreamHeader& header, const SEffort& effort, size_t bytes) {
  const auto components = static_cast<double>(header.components.size());
  const auto pixels = static_cast<double>(header.x.GetSize(0) * header.y.GetSize(0));
  const double parts = static_cast<double>(header.x.GetTileCount() * header.y.GetTileCount()) * components;
  // Blocks are weighed twice, for one tile and for the whole image, since the library sets up
  // those of a tile together.
  return Samples.IsExceeded(pixels * components, bytes) || TileComponents.IsExceeded(parts, bytes) ||
         BlocksOfTile.IsExceeded(effort.blocks * components, bytes) ||
         Blocks.IsExceeded(effort.blocks * parts, bytes) || Packets.IsExceeded(effort.GetPackets() * parts, bytes);
}

}  // namespace

EStatus ReadCodestreamHeader(CBytes codestream, SCodestreamHeader& header) {
  BSE::CByteReader reader(codestream);
  if (reader.Take16() != StartOfCodestream || reader.Take16() != ImageSize) return EStatus::InvalidHeader;
  // Taking the segment also moves the reader past it, to where the walk through the coding styles
  // begins.
  if (const EStatus status = ReadImageSize(TakeSegment(reader), header); status != EStatus::Good) return status;
  const SEffort effort = ReadCodingStyles(reader, codestream, header);
  // No coding style with layers was found, so there is nothing to decode by.
  if (effort.layers == 0) return EStatus::InvalidHeader;
  header.blocks = effort.blocks * static_cast<double>(header.components.size());
  header.packets = effort.GetPackets() * static_cast<double>(header.components.size());
  return IsOutOfProportion(header, effort, codestream.size()) ? EStatus::TooLarge : EStatus::Good;
}

}  // namespace JPX

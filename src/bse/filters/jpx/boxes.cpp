/*
 * Reads and writes the boxes of JPEG 2000 files, which wrap a codestream with its colors, palette,
 * channels and resolution. Reading walks through the top level, descends into the header box and
 * gathers what it finds in an SBoxes; boxes of other types are skipped. Writing goes the other
 * way: CBoxWriter builds nested boxes in memory, and the codestream is written directly behind
 * them as the last box.
 */
#include "bse/filters/jpx/boxes.h"

#include <cmath>

#include "bse/stream/buffered_stream.h"

namespace JPX {

namespace {

// The name must have exactly four characters, as the array includes the final zero; hence the
// space in "res ".
constexpr uint32_t Tag(const char (&name)[5]) {
  return uint32_t(name[0]) << 24 | uint32_t(name[1]) << 16 | uint32_t(name[2]) << 8 | uint32_t(name[3]);
}

// Four bytes for the length, which includes this header, and four for the type.
constexpr size_t BoxHeaderSize = 8;
constexpr int DeepestPalette = 38;

// Resolutions are in pixels per metre: numerator / denominator x 10 ^ exponent. With these the numerator is in inches.
constexpr int InchDenominator = 254, InchExponent = 4;

// Reading.

// Calls visit(type, content) for each box. One that is cut off has what is left.
template <class Visit>
void ForEachBox(CBytes data, Visit visit) {
  // Fewer than 8 bytes at the end can't be a box and are ignored.
  for (BSE::CByteReader reader(data); reader.GetLeft() >= BoxHeaderSize;) {
    uint64_t size = reader.Take32(), headerSize = BoxHeaderSize;
    const uint32_t type = reader.Take32();
    // A length of 1 says that the real one follows in 8 bytes, which makes the header 16 bytes
    // long. A length of 0 means up to the end of the data, and others shorter than the header are
    // treated alike. An ordinary length of 20 leaves 12 bytes of content.
    if (size == 1) {
      size = reader.Take(8);
      headerSize += 8;
    }
    // Writers get the length of the codestream wrong, and it knows its own end.
    const bool isLast = size < headerSize || type == Tag("jp2c");
    visit(type, BSE::CByteReader(reader.TakeBytes(isLast ? reader.GetLeft() : size - headerSize)));
  }
}

SColorSpecification ReadColor(BSE::CByteReader box) {
  SColorSpecification color;
  color.method = box.Take8();
  color.precedence = static_cast<int8_t>(box.Take8());
  color.approximation = box.Take8();
  // Other methods keep the rest of the box unread as a profile. What may follow an enumerated
  // space is not read.
  if (color.method == SColorSpecification::Enumerated)
    color.space = box.Take32();
  else
    color.profile = box.GetRest();
  return color;
}

// Scales all values to 8 bits, whatever the depth of their column. They are stored entry by entry,
// with one value for each column.
SPalette ReadPalette(BSE::CByteReader box) {
  const unsigned entries = box.Take16(), columns = box.Take8();
  SPalette palette;
  for (uint8_t byte : box.TakeBytes(columns)) palette.depths.push_back(SDepth::FromByte(byte));
  for (unsigned entry = 0; entry < entries; ++entry) {
    for (const SDepth& depth : palette.depths) {
      // A palette that is cut off is dropped as a whole, so entries can't be missing later. The
      // limit on the depth also keeps the product with 255 within 64 bits.
      if (!box.GetLeft() || depth.bits > DeepestPalette) return {};
      // Signed values are moved up by half the range: with 8 bits, -128 becomes 0 and -1 becomes
      // 127. Then the range is stretched: with 4 bits, 5 of 15 becomes 85. Depths that are no
      // multiple of 8 take whole bytes, so 12 bits are read from 2.
      const uint64_t highest = (uint64_t(1) << depth.bits) - 1, zero = depth.isSigned ? highest / 2 + 1 : 0;
      palette.values.push_back(
          static_cast<uint8_t>(((box.Take((depth.bits + 7) / 8) + zero) & highest) * 255 / highest));
    }
  }
  // Without entries the depths are dropped too.
  return palette.values.empty() ? SPalette() : palette;
}

std::vector<SChannelSource> ReadSources(BSE::CByteReader box) {
  std::vector<SChannelSource> sources;
  while (box.GetLeft() >= 4) {
    const unsigned component = box.Take16(), usesPalette = box.Take8(), column = box.Take8();
    // The column byte is present but has no meaning for a component that is used directly.
    sources.push_back({component, usesPalette ? static_cast<int>(column) : SChannelSource::Direct});
  }
  return sources;
}

std::vector<SChannelDefinition> ReadDefinitions(BSE::CByteReader box) {
  std::vector<SChannelDefinition> definitions;
  // The count may promise more than there is, so the data left ends the loop as well. Braces
  // evaluate from left to right, which keeps the three fields in the order of the file.
  for (unsigned count = box.Take16(); count > 0 && box.GetLeft() >= 6; --count)
    definitions.push_back({box.Take16(), box.Take16(), box.Take16()});
  return definitions;
}

// That of the capture holds before that for display.
void ReadResolution(BSE::CByteReader box, SBoxes& boxes) {
  ForEachBox(box.GetRest(), [&](uint32_t type, BSE::CByteReader fields) {
    // Works in either order of the boxes: a capture resolution overwrites one for display, and one
    // for display is skipped once a resolution is set.
    if (type != Tag("resc") && (type != Tag("resd") || boxes.resolutionX > 0)) return;
    const double numeratorY = fields.Take16(), denominatorY = fields.Take16();
    const double numeratorX = fields.Take16(), denominatorX = fields.Take16();
    if (denominatorX == 0 || denominatorY == 0) return;
    // Takes one exponent per call. Both stand behind the four numbers, the vertical one first, so
    // the two assignments below must not be swapped. With 300 / 254 and exponent 4 the factor is
    // 254, which gives 300 dots per inch.
    auto takeFactor = [&] {
      return InchDenominator * std::pow(10.0, static_cast<int8_t>(fields.Take8()) - InchExponent);
    };
    boxes.resolutionY = numeratorY * takeFactor() / denominatorY;
    boxes.resolutionX = numeratorX * takeFactor() / denominatorX;
  });
}

// Color boxes add up in their order, while of the other types the last one counts.
void ReadHeader(BSE::CByteReader header, SBoxes& boxes) {
  ForEachBox(header.GetRest(), [&](uint32_t type, BSE::CByteReader box) {
    if (type == Tag("colr")) boxes.colors.push_back(ReadColor(box));
    if (type == Tag("pclr")) boxes.palette = ReadPalette(box);
    if (type == Tag("cmap")) boxes.sources = ReadSources(box);
    if (type == Tag("cdef")) boxes.definitions = ReadDefinitions(box);
    if (type == Tag("res ")) ReadResolution(box, boxes);
  });
}

// Writing.

class CBoxWriter {
public:
  // Each value with so many bytes.
  void Put(int size, std::initializer_list<uint32_t> values) {
    for (uint32_t value : values)
      for (int shift = 8 * size - 8; shift >= 0; shift -= 8) m_bytes.push_back(static_cast<uint8_t>(value >> shift));
  }
  void PutBytes(CBytes bytes) { m_bytes.insert(m_bytes.end(), bytes.begin(), bytes.end()); }

  // A box with what fill(box) puts into it.
  template <class Fill>
  void PutBox(uint32_t type, Fill fill) {
    // The content is built first because its length stands in front of it. As fill gets a writer
    // of its own, boxes can be nested to any depth.
    CBoxWriter box;
    fill(box);
    Put(4, {static_cast<uint32_t>(BoxHeaderSize + box.m_bytes.size()), type});
    PutBytes(box.m_bytes);
  }

  CBytes GetBytes() const { return m_bytes; }

private:
  std::vector<uint8_t> m_bytes;
};

void PutFileType(CBoxWriter& file, bool isExtended) {
  // The brand, a minor version of 0, then the list of compatible brands. The extended form names
  // the plain one there too, for readers that know no other.
  if (!isExtended) return file.PutBox(Tag("ftyp"), [](CBoxWriter& box) { box.Put(4, {Tag("jp2 "), 0, Tag("jp2 ")}); });
  file.PutBox(Tag("ftyp"), [](CBoxWriter& box) { box.Put(4, {Tag("jpx "), 0, Tag("jpx "), Tag("jp2 ")}); });
  // What a reader must be able to do: one feature, named by one bit of masks that have one byte.
  file.PutBox(Tag("rreq"), [](CBoxWriter& box) {
    constexpr uint32_t Mask = 0x80, PlainCodestream = 5;
    box.Put(1, {1, Mask, Mask});
    box.Put(2, {1, PlainCodestream});
    box.Put(1, {Mask});
    box.Put(2, {0});
  });
}

void PutColors(CBoxWriter& header, const SBoxes& boxes) {
  for (const SColorSpecification& color : boxes.colors) {
    header.PutBox(Tag("colr"), [&](CBoxWriter& box) {
      // A negative precedence survives the cast, since only its low byte is written: -1 becomes
      // 0xFF, which ReadColor() turns back into -1.
      box.Put(1, {color.method, static_cast<uint32_t>(color.precedence), color.approximation});
      if (color.method != SColorSpecification::Enumerated) return box.PutBytes(color.profile);
      box.Put(4, {color.space});
      for (uint32_t parameter : color.parameters) box.Put(4, {parameter});
    });
  }
}

void PutPalette(CBoxWriter& header, const SBoxes& boxes) {
  header.PutBox(Tag("pclr"), [&](CBoxWriter& box) {
    box.Put(2, {static_cast<uint32_t>(boxes.palette.GetEntryCount())});
    box.Put(1, {static_cast<uint32_t>(boxes.palette.depths.size())});
    // The values are single bytes by now, so the columns get the default depth and not the one
    // they were read with.
    for (size_t i = 0; i < boxes.palette.depths.size(); ++i) box.Put(1, {SDepth().ToByte()});
    box.PutBytes(boxes.palette.values);
  });
  header.PutBox(Tag("cmap"), [&](CBoxWriter& box) {
    for (const auto [component, column] : boxes.sources) {
      box.Put(2, {component});
      // The flag is 0 for a component without a palette column, and its column is kept from
      // becoming negative.
      box.Put(1, {column != SChannelSource::Direct, static_cast<uint32_t>(std::max(column, 0))});
    }
  });
}

void PutDefinitions(CBoxWriter& header, std::span<const SChannelDefinition> definitions) {
  header.PutBox(Tag("cdef"), [&](CBoxWriter& box) {
    box.Put(2, {static_cast<uint32_t>(definitions.size())});
    for (const auto [channel, type, association] : definitions) box.Put(2, {channel, type, association});
  });
}

void PutResolution(CBoxWriter& header, double x, double y) {
  // Fractions are cut off and the result is kept from 1 to 65535, as the fields have 16 bits and 0
  // would be no resolution. Anything that doesn't compare as at least 1, even NaN, becomes 1.
  auto whole = [](double dots) { return static_cast<uint32_t>(dots >= 1 ? std::min<double>(dots, UINT16_MAX) : 1); };
  header.PutBox(Tag("res "), [&](CBoxWriter& resolutions) {
    resolutions.PutBox(Tag("resc"), [&](CBoxWriter& box) {
      // Vertical before horizontal, as ReadResolution() expects it.
      box.Put(2, {whole(y), InchDenominator, whole(x), InchDenominator});
      box.Put(1, {InchExponent, InchExponent});
    });
  });
}

}  // namespace

// The marker that starts every codestream. Such data has no boxes around it.
bool IsCodestream(CBytes data) { return data.size() >= 2 && data[0] == 0xFF && data[1] == 0x4F; }

SBoxes ReadBoxes(CBytes data) {
  SBoxes boxes;
  if (IsCodestream(data)) {
    boxes.codestream = data;
    return boxes;
  }
  // The codestream takes everything up to the end, so the walk stops there and a header behind it
  // is not seen.
  ForEachBox(data, [&](uint32_t type, BSE::CByteReader box) {
    if (type == Tag("jp2h")) ReadHeader(box, boxes);
    if (type == Tag("jp2c")) boxes.codestream = box.GetRest();
  });
  return boxes;
}

void WriteBoxes(const SImageHeader& image, const SBoxes& boxes, BSE::CBufferedOutputStream& output) {
  CBoxWriter file;
  file.PutBytes(FileSignature);
  PutFileType(file, image.isExtended);
  file.PutBox(Tag("jp2h"), [&](CBoxWriter& header) {
    header.PutBox(Tag("ihdr"), [&](CBoxWriter& box) {
      constexpr uint32_t WaveletCompression = 7;
      box.Put(4, {image.height, image.width});
      box.Put(2, {image.components});
      // The third byte says whether the color space is unknown, hence the negation.
      box.Put(1, {image.depth.ToByte(), WaveletCompression, !image.isColorKnown, 0});
    });
    PutColors(header, boxes);
    if (boxes.palette.GetEntryCount()) PutPalette(header, boxes);
    if (!boxes.definitions.empty()) PutDefinitions(header, boxes.definitions);
    if (boxes.resolutionX > 0) PutResolution(header, boxes.resolutionX, boxes.resolutionY);
  });
  const uint64_t size = BoxHeaderSize + boxes.codestream.size();
  // The length 0 is possible only because this box is the last.
  file.Put(4, {size <= UINT32_MAX ? static_cast<uint32_t>(size) : 0, Tag("jp2c")});  // 0: to the end of the file
  output.Write(file.GetBytes().data(), file.GetBytes().size());
  output.Write(boxes.codestream.data(), boxes.codestream.size());
}

}  // namespace JPX

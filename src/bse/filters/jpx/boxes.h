// The boxes of JP2 and JPX files: what the samples of the codestream in them mean.
#pragma once

#include <array>
#include <vector>

#include "bse/filters/jpx/fields.h"

namespace BSE {
class CBufferedOutputStream;
}

namespace JPX {

inline constexpr std::array<uint8_t, 12> FileSignature = {0, 0, 0, 12, 'j', 'P', ' ', ' ', 0x0D, 0x0A, 0x87, 0x0A};

struct SColorSpecification {
  enum EMethod { Enumerated = 1, RestrictedProfile = 2, AnyProfile = 3 };
  enum ESpace : uint32_t { CMYK = 12, Lab = 14, SRGB = 16, Gray = 17, SYCC = 18 };

  unsigned method = Enumerated;
  int precedence = 0;
  unsigned approximation = 0;
  uint32_t space = 0;                // when enumerated
  std::vector<uint32_t> parameters;  // of that space, for writing
  CBytes profile;                    // otherwise
};

struct SPalette {
  std::vector<SDepth> depths;   // of each column, as stored
  std::vector<uint8_t> values;  // entry after entry, brought to 8 bits

  size_t GetEntryCount() const { return depths.empty() ? 0 : values.size() / depths.size(); }
};

// Where a channel takes its values from.
struct SChannelSource {
  static constexpr int Direct = -1;

  unsigned component = 0;
  int paletteColumn = Direct;
};

struct SChannelDefinition {
  enum EType { Color = 0, Opacity = 1, PremultipliedOpacity = 2, Unspecified = 0xFFFF };

  unsigned channel = 0;
  unsigned type = Color;
  unsigned association = 0;  // the colour it belongs to, from 1; 0 the whole image
};

struct SBoxes {
  std::vector<SColorSpecification> colors;
  SPalette palette;
  std::vector<SChannelSource> sources;  // only with a palette
  std::vector<SChannelDefinition> definitions;
  double resolutionX = 0;  // dots per inch, 0 unknown
  double resolutionY = 0;
  CBytes codestream;
};

bool IsCodestream(CBytes data);

// Takes a file or a bare codestream, and points into it. Boxes that make no sense are left out.
SBoxes ReadBoxes(CBytes data);

// What a file repeats of its codestream, and what it says of itself.
struct SImageHeader {
  uint32_t width = 0;
  uint32_t height = 0;
  unsigned components = 0;
  SDepth depth;
  bool isColorKnown = true;
  bool isExtended = false;  // a JPX file
};

// Resolutions are cut to whole numbers. Whether it has succeeded is told by the Finish() of the stream.
void WriteBoxes(const SImageHeader& header, const SBoxes& boxes, BSE::CBufferedOutputStream& output);

}  // namespace JPX

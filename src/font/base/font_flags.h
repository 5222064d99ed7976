// What font descriptors say about the looks of a font, and font programs and installed faces tell in the same terms.
#pragma once

#include <cstdint>

namespace PDF {

namespace FontFlag {
inline constexpr uint32_t FixedPitch = 0x01, Serif = 0x02, Symbolic = 0x04, Script = 0x08, Nonsymbolic = 0x20,
                          Italic = 0x40, ForceBold = 0x40000;
}

inline constexpr int RegularWeight = 400, BoldWeight = 700;

}  // namespace PDF

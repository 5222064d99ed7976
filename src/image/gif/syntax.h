// The numbers of the GIF format that reader and writer share.
#pragma once

#include <cstddef>
#include <string_view>

namespace GIF {

inline constexpr size_t LargestBlock = 255;
inline constexpr size_t LongestComment = 4095;

// Flags of the screen and of an image.
inline constexpr int HasTable = 0x80, IsInterlaced = 0x40, TableBitsMask = 0x07;

// Flags of the graphic control extension.
inline constexpr int HasTransparency = 0x01, DisposalShift = 2, DisposalMask = 0x07;

// The application extension that makes an animation repeat, and the first byte of its data.
inline constexpr std::string_view LoopApplication = "NETSCAPE2.0";
inline constexpr int LoopBlock = 1;

}  // namespace GIF

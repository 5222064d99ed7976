// The numbers of the GIF format that reader and writer share.
#pragma once

#include <cstddef>
#include <span>
#include <string_view>

namespace GIF {

inline constexpr size_t LargestBlock = 255;
inline constexpr size_t LongestComment = 4095;

// Flags of the screen and of an image.
inline constexpr int HasTable = 0x80, IsInterlaced = 0x40, TableBitsMask = 0x07;
inline constexpr int IsGlobalTableSorted = 0x08, IsLocalTableSorted = 0x20, ResolutionShift = 4, ResolutionMask = 0x07;

// The order of an image's rows in the file.
struct SPass {
  int first, step;
};
inline std::span<const SPass> GetPasses(bool isInterlaced) {
  static constexpr SPass Plain[] = {{0, 1}}, Interlaced[] = {{0, 8}, {4, 8}, {2, 4}, {1, 2}};
  return isInterlaced ? std::span<const SPass>(Interlaced) : Plain;
}

// Flags of the graphic control extension.
inline constexpr int HasTransparency = 0x01, DisposalShift = 2, DisposalMask = 0x07;
inline constexpr int RestoreBackground = 2;  // a disposal

// The application extension that makes an animation repeat, and the first byte of its data.
inline constexpr std::string_view LoopApplication = "NETSCAPE2.0";
inline constexpr int LoopBlock = 1;

void GifPrintStatus(int status);

}  // namespace GIF

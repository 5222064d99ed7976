#include <algorithm>
#include <optional>
#include <span>

#include "bse/filters/flate_filter.h"
#include "bse/filters/lzw_filter.h"
#include "bse/stream/memory_stream.h"
#include "image/gif/gif.h"
#include "image/gif/syntax.h"
#include "image/samples/samples.h"

namespace GIF {

namespace {

using Bytes = std::vector<unsigned char>;

constexpr size_t HeaderSize = 13;

std::optional<Bytes> ReadBytes(GifHandle& gif, size_t count) {
  Bytes bytes(count);
  if (count > 0 && gif.stream->ReadBlock(bytes.data(), count) != count) return std::nullopt;
  return bytes;
}

int GetUInt16(const Bytes& bytes, size_t at) { return bytes[at] | bytes[at + 1] << 8; }

bool StartsWith(const Bytes& bytes, std::string_view text) {
  return bytes.size() >= text.size() && std::equal(text.begin(), text.end(), bytes.begin());
}

EGifStatus CheckHeader(const std::optional<Bytes>& header) {
  if (!header) return GifReadError;
  const bool isKnown = StartsWith(*header, "GIF87a") || StartsWith(*header, "GIF89a") || StartsWith(*header, "JIF99a");
  return isKnown ? GifSuccess : GifInvalidHeader;
}

bool ReadTable(GifHandle& gif, int flags, Bytes& table) {
  const std::optional<Bytes> entries = ReadBytes(gif, flags & HasTable ? 3 << ((flags & TableBitsMask) + 1) : 0);
  table = entries.value_or(Bytes());
  return entries.has_value();
}

// Appends the data of one block, and answers the size that it claims; -1 at the end of the file.
int GifReadBlock(GifHandle& gif, Bytes& data) {
  unsigned char size, block[LargestBlock];
  if (gif.stream->Read(&size, 1) != 1) return -1;
  if (size > 0) data.insert(data.end(), block, block + gif.stream->ReadBlock(block, size));
  return size;
}

// The same for all blocks up to the empty one; false when the file ends before it.
bool ReadBlocks(GifHandle& gif, Bytes& data) {
  int size = 1;
  while (size > 0) size = GifReadBlock(gif, data);
  return size == 0;
}

// `head` is the size of the first block.
void TakeExtension(GifHandle& gif, int label, const Bytes& data, size_t head) {
  constexpr size_t TextPlacementSize = 12, ControlSize = 4, LoopSize = 3;
  const size_t text = label == GifPlainText ? TextPlacementSize : 0, loop = LoopApplication.size();
  if (label == GifComment || (label == GifPlainText && head > text)) {
    gif.comment.assign(data.begin() + text, data.begin() + std::min(data.size(), text + LongestComment));
  } else if (label == GifGraphicControl && head >= ControlSize) {
    gif.previousDisposal = std::exchange(gif.disposal, data[0] >> DisposalShift & DisposalMask);
    gif.delay = GetUInt16(data, 1);
    gif.transparentIndex = data[0] & HasTransparency ? data[3] : -1;
  } else if (label == GifApplication && head == loop && StartsWith(data, LoopApplication)) {
    if (data.size() >= loop + LoopSize && data[loop] == LoopBlock) gif.loopCount = GetUInt16(data, loop + 1);
  }
}

bool PrepareCanvas(GifHandle& gif, const SGifRect& image) {
  const int width = std::max(gif.width, image.left + image.width),
            height = std::max(gif.height, image.top + image.height);
  if (width > gif.width || height > gif.height) GifSetStatus(gif, GifInvalidDescriptor);
  if (!PDF::CanHoldImage(gif.stream->GetLength(), PDF::DictionaryExpansion, int64_t(width) * height)) return false;
  if (gif.canvas.empty()) {
    gif.width = width;
    gif.height = height;
  }
  if (gif.canvas.empty() || gif.previousDisposal == RestoreBackground)
    gif.canvas.assign(size_t(gif.width) * gif.height, std::max(gif.transparentIndex, 0));
  return true;
}

// Null for a code size that can't be.
BSE::CObjectPtr<BSE::IStream> OpenPixels(const GifHandle& gif, int codeSize, const Bytes& data) {
  const auto source = BSE::MakeObject<BSE::CBufferStream>(data.data(), data.size());
  if (gif.isJIF) return new BSE::CFlateDecodeFilter(source, nullptr);
  if (codeSize < 1 || codeSize > 8) return nullptr;
  BSE::SLZWParameters parameters{.earlyChange = 0, .codeSize = codeSize, .lowBitFirst = true};
  return new BSE::CLZWDecodeFilter(source, &parameters, nullptr);
}

void DrawRow(GifHandle& gif, int left, int y, std::span<const unsigned char> pixels) {
  if (y >= gif.height) return;
  for (int x = left; x < std::min<int>(left + pixels.size(), gif.width); ++x)
    if (pixels[x - left] != gif.transparentIndex) gif.canvas[size_t(y) * gif.width + x] = pixels[x - left];
}

// False when there are too few pixels, or too many.
bool DrawImage(GifHandle& gif, const SGifRect& image, BSE::IStream& pixels) {
  Bytes row(image.width + 1);
  for (const SPass& pass : GetPasses(gif.isInterlaced)) {
    for (int y = pass.first; y < image.height; y += pass.step) {
      const size_t read = pixels.ReadBlock(row.data(), image.width);
      DrawRow(gif, image.left, image.top + y, {row.data(), read});
      if (read < size_t(image.width)) return false;
    }
  }
  return pixels.Read(row.data(), 1) == 0;
}

}  // namespace

EGifStatus GifProbeHeader(GifHandle& gif) { return CheckHeader(ReadBytes(gif, HeaderSize)); }

EGifStatus GifReadHeader(GifHandle& gif) {
  constexpr size_t WidthField = 6, HeightField = 8, FlagsField = 10, BackgroundField = 11, AspectField = 12;
  const std::optional<Bytes> header = ReadBytes(gif, HeaderSize);
  if (const EGifStatus status = CheckHeader(header); status != GifSuccess) return GifSetStatus(gif, status);
  gif.isJIF = header->front() == 'J';
  gif.width = GetUInt16(*header, WidthField);
  gif.height = GetUInt16(*header, HeightField);
  const int flags = (*header)[FlagsField];
  gif.colorResolution = (flags >> ResolutionShift & ResolutionMask) + 1;
  gif.isSorted = flags & IsGlobalTableSorted;
  gif.backgroundIndex = (*header)[BackgroundField];
  gif.aspectRatio = (*header)[AspectField];
  return GifSetStatus(gif, ReadTable(gif, flags, gif.globalTable) ? GifSuccess : GifReadError);
}

EGifSeparator GifReadSeparator(GifHandle& gif) {
  unsigned char separator = 0;
  gif.stream->Read(&separator, 1);
  if (separator == GifExtension || separator == GifImage) return static_cast<EGifSeparator>(separator);
  if (separator != GifTrailer && separator != 0) GifSetStatus(gif, GifInvalidTag);
  return GifTrailer;
}

EGifStatus GifReadExtension(GifHandle& gif) {
  unsigned char label;
  Bytes data;
  const int head = gif.stream->Read(&label, 1) == 1 ? GifReadBlock(gif, data) : -1;
  if (head < 0 || (head > 0 && !ReadBlocks(gif, data))) return GifSetStatus(gif, GifReadError);
  TakeExtension(gif, label, data, head);
  return GifSetStatus(gif, GifSuccess);
}

EGifStatus GifReadImage(GifHandle& gif) {
  constexpr size_t DescriptorSize = 9;
  const std::optional<Bytes> fields = ReadBytes(gif, DescriptorSize);
  unsigned char codeSize;
  if (!fields || !ReadTable(gif, fields->back(), gif.localTable) || gif.stream->Read(&codeSize, 1) != 1)
    return GifSetStatus(gif, GifReadError);
  gif.image = {GetUInt16(*fields, 0), GetUInt16(*fields, 2), GetUInt16(*fields, 4), GetUInt16(*fields, 6)};
  gif.codeBits = (fields->back() & TableBitsMask) + 1;
  gif.isSorted = fields->back() & IsLocalTableSorted;
  gif.isInterlaced = !gif.isJIF && fields->back() & IsInterlaced;
  if (!PrepareCanvas(gif, gif.image)) return GifSetStatus(gif, GifDecodingError);

  Bytes data;
  const bool isWhole = ReadBlocks(gif, data);
  const BSE::CObjectPtr<BSE::IStream> pixels = OpenPixels(gif, codeSize, data);
  const bool isDrawn = pixels && DrawImage(gif, gif.image, *pixels);
  return GifSetStatus(gif, isDrawn ? GifSuccess : isWhole ? GifDecodingError : GifReadError);
}

}  // namespace GIF

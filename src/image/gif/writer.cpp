#include <algorithm>
#include <bit>

#include "bse/filters/lzw_filter.h"
#include "image/gif/gif.h"
#include "image/gif/syntax.h"

namespace GIF {

namespace {

// Cuts what is written into blocks, each behind its length. Finish() adds the empty one that ends them.
class CBlockWriter : public BSE::CEncodeFilter {
public:
  explicit CBlockWriter(BSE::IStream* target) : CEncodeFilter(target, nullptr) {}

  size_t Write(const unsigned char* buffer, size_t count) override {
    for (size_t done = 0; done < count;) {
      const size_t part = std::min(count - done, LargestBlock - m_block[0]);
      std::copy_n(buffer + done, part, m_block + 1 + m_block[0]);
      m_block[0] += part;
      done += part;
      if (m_block[0] == LargestBlock && !Flush()) return 0;
    }
    m_position += count;
    return count;
  }

private:
  bool OnFinish() override { return (m_block[0] == 0 || Flush()) && Flush(); }

  bool Flush() {
    const bool isWritten = m_stream->WriteAll(m_block, 1 + m_block[0]);
    m_block[0] = 0;
    return isWritten;
  }

  unsigned char m_block[1 + LargestBlock] = {};
};

bool WriteText(BSE::IStream& stream, std::string_view text) {
  return stream.WriteAll(reinterpret_cast<const unsigned char*>(text.data()), text.size());
}

// The low byte of each value.
bool WriteBytes(BSE::IStream& stream, std::initializer_list<int> values) {
  return WriteText(stream, std::string(values.begin(), values.end()));
}

bool WritePair(const GifHandle& gif, int x, int y) { return WriteBytes(*gif.stream, {x, x >> 8, y, y >> 8}); }

bool WriteTable(const GifHandle& gif, const GifColorMap& table) {
  return gif.stream->WriteAll(table.data(), table.size());
}

int GetTableBits(const GifColorMap& table) { return std::max<int>(std::bit_width(table.size() / 3), 2) - 1; }

EGifStatus Report(GifHandle& gif, bool isWritten) { return GifSetStatus(gif, isWritten ? GifSuccess : GifWriteError); }

bool WriteExtensionData(const GifHandle& gif, EGifLabel label) {
  const auto blocks = BSE::MakeObject<CBlockWriter>(gif.stream);
  bool isWritten = true;
  if (label == GifComment) {
    isWritten = WriteText(*blocks, std::string_view(gif.comment).substr(0, LongestComment));
  } else if (label == GifGraphicControl) {
    const int flags = (gif.transparentIndex >= 0 ? HasTransparency : 0) | gif.disposal << DisposalShift;
    isWritten = WriteBytes(*blocks, {flags, gif.delay, gif.delay >> 8, std::max(gif.transparentIndex, 0)});
  } else if (label == GifApplication) {
    isWritten = WriteBytes(*gif.stream, {LoopApplication.size()}) && WriteText(*gif.stream, LoopApplication) &&
                WriteBytes(*blocks, {LoopBlock, gif.loopCount, gif.loopCount >> 8});
  }
  return isWritten && blocks->Finish();
}

}  // namespace

EGifStatus GifWriteHeader(GifHandle& gif, bool isGIF89a) {
  if (gif.width > GifLargestSide || gif.height > GifLargestSide) return GifSetStatus(gif, GifInvalidDescriptor);
  const int flags = (gif.globalTable.empty() ? 0 : HasTable) | (gif.isSorted ? IsGlobalTableSorted : 0) |
                    (std::clamp(gif.colorResolution, 1, 8) - 1) << ResolutionShift |
                    (GetTableBits(gif.globalTable) - 1);
  gif.isHeaderWritten = true;
  return Report(gif, WriteText(*gif.stream, isGIF89a ? "GIF89a" : "GIF87a") && WritePair(gif, gif.width, gif.height) &&
                         WriteBytes(*gif.stream, {flags, gif.backgroundIndex, gif.aspectRatio}) &&
                         WriteTable(gif, gif.globalTable));
}

EGifStatus GifWriteSeparator(GifHandle& gif, EGifSeparator separator) {
  return Report(gif, WriteBytes(*gif.stream, {separator}));
}

EGifStatus GifWriteExtension(GifHandle& gif, EGifLabel label) {
  return Report(gif, WriteBytes(*gif.stream, {label}) && WriteExtensionData(gif, label));
}

EGifStatus GifBeginImage(GifHandle& gif) {
  constexpr int LeastCodeSize = 2;
  const int bits = gif.codeBits > 0 ? gif.codeBits : 8;
  const BSE::SLZWParameters parameters{
      .earlyChange = 0, .codeSize = std::max(bits, LeastCodeSize), .lowBitFirst = true};
  const int flags = (gif.localTable.empty() ? 0 : HasTable) | (gif.isInterlaced ? IsInterlaced : 0) |
                    (gif.isSorted ? IsLocalTableSorted : 0) | (bits - 1);
  const bool isWritten = WritePair(gif, gif.image.left, gif.image.top) &&
                         WritePair(gif, gif.image.width, gif.image.height) && WriteBytes(*gif.stream, {flags}) &&
                         WriteTable(gif, std::exchange(gif.localTable, {})) &&
                         WriteBytes(*gif.stream, {parameters.codeSize});
  gif.blocks = new CBlockWriter(gif.stream);
  gif.encoder = new BSE::CLZWEncodeFilter(gif.blocks, &parameters);
  return Report(gif, isWritten);
}

EGifStatus GifWriteRow(GifHandle& gif, const unsigned char* row) {
  if (!gif.encoder) return GifSetStatus(gif, GifEncodingError);
  return Report(gif, gif.encoder->WriteAll(row, gif.image.width));
}

EGifStatus GifEndImage(GifHandle& gif) {
  if (!gif.encoder) return GifSetStatus(gif, GifEncodingError);
  return Report(gif, std::exchange(gif.encoder, nullptr)->Finish() && std::exchange(gif.blocks, nullptr)->Finish());
}

EGifStatus GifWriteImage(GifHandle& gif) {
  const SGifRect& image = gif.image;
  if (gif.canvas.size() != size_t(gif.width) * gif.height || image.left + image.width > gif.width ||
      image.top + image.height > gif.height)
    return GifSetStatus(gif, GifInvalidDescriptor);
  if (GifBeginImage(gif) != GifSuccess) return gif.status;
  for (const SPass& pass : GetPasses(gif.isInterlaced))
    for (int y = image.top + pass.first; y < image.top + image.height; y += pass.step)
      if (GifWriteRow(gif, gif.canvas.data() + size_t(y) * gif.width + image.left) != GifSuccess) return gif.status;
  return GifEndImage(gif);
}

}  // namespace GIF

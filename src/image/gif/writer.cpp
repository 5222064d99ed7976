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

bool WriteSize(const GifHandle& gif) {
  return WriteBytes(*gif.stream, {gif.width, gif.width >> 8, gif.height, gif.height >> 8});
}

int GetTableBits(const GifHandle& gif) { return std::max<int>(std::bit_width(gif.globalTable.size() / 3), 2) - 1; }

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

EGifStatus GifWriteHeader(GifHandle& gif) {
  constexpr int EightBitColors = 0x70, Background = 0, SquarePixels = 0;
  if (gif.width > GifLargestSide || gif.height > GifLargestSide) return GifSetStatus(gif, GifInvalidDescriptor);
  const int flags = (gif.globalTable.empty() ? 0 : HasTable) | EightBitColors | (GetTableBits(gif) - 1);
  BSE::IStream& stream = *gif.stream;
  return Report(gif, WriteText(stream, "GIF89a") && WriteSize(gif) &&
                         WriteBytes(stream, {flags, Background, SquarePixels}) &&
                         stream.WriteAll(gif.globalTable.data(), gif.globalTable.size()));
}

EGifStatus GifWriteSeparator(GifHandle& gif, EGifSeparator separator) {
  return Report(gif, WriteBytes(*gif.stream, {separator}));
}

EGifStatus GifWriteExtension(GifHandle& gif, EGifLabel label) {
  return Report(gif, WriteBytes(*gif.stream, {label}) && WriteExtensionData(gif, label));
}

EGifStatus GifBeginImage(GifHandle& gif) {
  constexpr int LeastCodeSize = 2;
  const BSE::SLZWParameters parameters{
      .earlyChange = 0, .codeSize = std::max(GetTableBits(gif), LeastCodeSize), .lowBitFirst = true};
  const bool isWritten = WriteBytes(*gif.stream, {0, 0, 0, 0}) && WriteSize(gif) &&  // from the screen's corner
                         WriteBytes(*gif.stream, {GetTableBits(gif) - 1, parameters.codeSize});
  gif.blocks = new CBlockWriter(gif.stream);
  gif.encoder = new BSE::CLZWEncodeFilter(gif.blocks, &parameters);
  return Report(gif, isWritten);
}

EGifStatus GifWriteRow(GifHandle& gif, const unsigned char* row) {
  if (!gif.encoder) return GifSetStatus(gif, GifEncodingError);
  return Report(gif, gif.encoder->WriteAll(row, gif.width));
}

EGifStatus GifEndImage(GifHandle& gif) {
  if (!gif.encoder) return GifSetStatus(gif, GifEncodingError);
  return Report(gif, std::exchange(gif.encoder, nullptr)->Finish() && std::exchange(gif.blocks, nullptr)->Finish());
}

}  // namespace GIF

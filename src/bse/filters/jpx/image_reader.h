// The image in a JPEG 2000 file or codestream as rows of interleaved samples.
#pragma once

#include <memory>
#include <vector>

#include "bse/containers/array.h"
#include "bse/filters/jpx/boxes.h"
#include "bse/filters/jpx/codestream_header.h"

namespace JPX {

class CCodestreamDecoder;

struct SChannel {
  SChannelSource source;
  SChannelDefinition definition;
};

// How rows are wanted.
struct SRowFormat {
  std::vector<SChannel> channels;
  int bits = 8;             // 1, 2, 4, 8 or 16; samples of another depth are scaled
  bool hasIndexes = false;  // the first channel is not scaled
  bool isYCC = false;       // the first three channels are turned into red, green and blue
  int halvings = 0;
};

class CImageReader {
public:
  explicit CImageReader(BSE::CByteArray data);
  ~CImageReader();

  // Nothing else may be asked unless this is good.
  EStatus GetStatus() const { return m_status; }
  const SBoxes& GetBoxes() const { return m_boxes; }
  const SCodestreamHeader& GetHeader() const { return m_header; }

  // The colours in their order, then all others. Unless the palette is applied, one channel of indexes stands for all
  // that come from it. Never empty.
  std::vector<SChannel> GetChannels(bool appliesPalette) const;

  // Samples are packed from the highest bit on. The size of the image must not change between calls. False when the
  // row cannot be decoded.
  bool ReadRow(const SRowFormat& format, int64_t row, uint8_t* bytes);

private:
  std::vector<SChannelSource> GetSources() const;
  void ReadChannel(const SRowFormat& format, size_t channel, int64_t row);

  BSE::CByteArray m_data;
  SBoxes m_boxes;
  SCodestreamHeader m_header;
  EStatus m_status;
  std::unique_ptr<CCodestreamDecoder> m_decoder;  // from the first row on
  std::vector<int32_t> m_component;               // one row of one
  std::vector<uint16_t> m_samples;                // one row of all channels
};

}  // namespace JPX

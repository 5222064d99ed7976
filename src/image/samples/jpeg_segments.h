// The markers and segments of JPEG data (ITU-T T.81), without decoding anything.
#pragma once

#include <optional>
#include <span>
#include <string_view>

namespace BSE {
class CBufferedOutputStream;
}

namespace DCT {

using Bytes = std::span<const unsigned char>;

enum EMarker {
  EndOfData = -1,
  TEM = 0x01,
  SOF0 = 0xC0,
  DHT = 0xC4,
  JPG = 0xC8,
  DAC = 0xCC,
  SOF15 = 0xCF,
  RST0 = 0xD0,
  SOI = 0xD8,
  EOI = 0xD9,
  SOS = 0xDA,
  DQT = 0xDB,
  DRI = 0xDD,
  APP0 = 0xE0,
  APP14 = 0xEE,
  APP15 = 0xEF,
  COM = 0xFE,
};

struct SSegment {
  bool HasLength() const { return marker != EndOfData && marker != TEM && (marker < RST0 || marker > EOI); }
  bool IsHuffmanFrame() const { return marker >= SOF0 && marker < JPG && marker != DHT; }
  bool IsArithmeticFrame() const { return marker > JPG && marker <= SOF15 && marker != DAC; }
  bool IsJFIF() const { return marker == APP0 && StartsWith({"JFIF", sizeof "JFIF"}); }
  // 0 none, 1 YCbCr, 2 YCCK; nothing for all segments but an APP14 that tells.
  std::optional<int> GetColorTransform() const;

  // Values of the payload; 0 behind its end.
  unsigned GetByte(size_t at) const { return at < payload.size() ? payload[at] : 0; }
  unsigned GetUInt16(size_t at) const { return GetByte(at) << 8 | GetByte(at + 1); }
  bool StartsWith(std::string_view text) const;

  Bytes before;  // what stands between the last segment and this one: entropy-coded data
  int marker = EndOfData;
  Bytes payload;       // behind the length
  bool isCut = false;  // the data ends within the marker
};

// Fields of a frame header.
enum EFrameField { FramePrecision = 0, FrameHeight = 1, FrameWidth = 3, FrameComponentCount = 5, FrameComponents = 6 };

inline constexpr size_t QuantizationValues = 64;  // of one table
inline constexpr size_t HuffmanLengths = 16;      // a table begins with the number of codes of each length

class CSegmentReader {
public:
  explicit CSegmentReader(Bytes data) : m_rest(data) {}

  // The last segment is EOI or, when that is missing, EndOfData. Nothing after it.
  std::optional<SSegment> Next();
  size_t GetBytesLeft() const { return m_rest.size(); }

private:
  Bytes Take(size_t count);

  Bytes m_rest;
  bool m_isDone = false;
};

// Writes marker, length (when the marker has one) and payload. Failures show when the output is finished.
void WriteSegment(BSE::CBufferedOutputStream& output, int marker, Bytes payload = {});
// Writes a segment with the data before it; the end of the data becomes an EOI.
void CopySegment(BSE::CBufferedOutputStream& output, const SSegment& segment);

}  // namespace DCT

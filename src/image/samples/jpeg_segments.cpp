/*
 * Cuts JPEG data into segments and writes them back. Next takes its pieces off the front of
 * m_rest, so segments are views of the caller's data, which must outlive them. Entropy-coded bytes
 * stay as they are in `before`, and CopySegment puts them out ahead of the marker. Take gives no
 * more than what is left, so cut data yields short or empty pieces.
 */
#include "image/samples/jpeg_segments.h"

#include <algorithm>

#include "bse/big_endian.h"
#include "bse/stream/buffered_stream.h"

namespace DCT {

namespace {

constexpr unsigned char MarkerStart = 0xFF;
constexpr size_t LengthSize = 2;

}  // namespace

bool SSegment::StartsWith(std::string_view text) const {
  return payload.size() >= text.size() && std::equal(text.begin(), text.end(), payload.begin());
}

std::optional<int> SSegment::GetColorTransform() const {
  constexpr size_t TransformField = 11;
  if (marker != APP14 || !StartsWith("Adobe") || payload.size() <= TransformField) return std::nullopt;
  return payload[TransformField];
}

Bytes CSegmentReader::Take(size_t count) {
  const Bytes taken = m_rest.first(std::min(count, m_rest.size()));
  m_rest = m_rest.subspan(taken.size());
  return taken;
}

std::optional<SSegment> CSegmentReader::Next() {
  if (m_isDone) return std::nullopt;
  // Any number of fill bytes may stand before a marker; a 0 behind them means that they are data.
  auto start = m_rest.begin(), code = start;
  do {
    start = std::find(code, m_rest.end(), MarkerStart);
    code = std::find_if(start, m_rest.end(), [](unsigned char byte) { return byte != MarkerStart; });
  } while (code != m_rest.end() && *code == 0);

  SSegment segment;
  segment.isCut = start != m_rest.end() && code == m_rest.end();
  if (code != m_rest.end()) segment.marker = *code;
  segment.before = Take(start - m_rest.begin());
  // Drops the marker with its fill bytes: of 12 FF 00 FF FF D9, `before` has the first three and
  // the others go here. At the end of the data this asks for one byte too many, which Take cuts
  // off.
  Take(code - start + 1);
  if (segment.HasLength()) {
    const Bytes field = Take(LengthSize);
    const size_t length = field.size() == LengthSize ? BSE::GetNumber(field) : 0;
    // The length counts its own two bytes; 0 or 1 must not wrap around.
    segment.payload = Take(std::max(length, LengthSize) - LengthSize);
  }
  m_isDone = segment.marker == EOI || segment.marker == EndOfData;
  return segment;
}

void WriteSegment(BSE::CBufferedOutputStream& output, int marker, Bytes payload) {
  output.PutByte(MarkerStart);
  output.PutByte(marker);
  SSegment segment;
  segment.marker = marker;
  if (!segment.HasLength()) return;
  // At most 65533 bytes of payload fit, as the length has 16 bits.
  const size_t length = payload.size() + LengthSize;
  output.PutByte(length >> 8);
  output.PutByte(length);
  output.Write(payload.data(), payload.size());
}

void CopySegment(BSE::CBufferedOutputStream& output, const SSegment& segment) {
  output.Write(segment.before.data(), segment.before.size());
  WriteSegment(output, segment.marker == EndOfData ? EOI : segment.marker, segment.payload);
}

}  // namespace DCT

/*
 * Walks through JPEG data segment by segment, writes it to the output without its remarks and
 * collects the facts and offsets that a TIFF directory needs. Copy drives the loop and hands every
 * segment to Note, which passes frames, scans and tables on to a method for each kind. Frames have
 * to come before scans, because a scan completes the components that the frame has listed. Offsets
 * are worked out from the position of the output, so the order of noting and writing matters.
 */
#include "image/tiff/jpeg_copier.h"

#include <algorithm>

namespace TIFF {

namespace {

// JPEG packs two numbers into one byte in many places: 0x21 holds 2 in the high half and 1 in the
// low half.
unsigned High(unsigned byte) { return byte >> 4; }
unsigned Low(unsigned byte) { return byte & 0xF; }

bool IsRemark(int marker) { return (marker >= DCT::APP0 && marker <= DCT::APP15) || marker == DCT::COM; }

// Of the table whose first byte stands at the place, that byte included.
size_t GetTableSize(const DCT::SSegment& segment, size_t at) {
  // A quantization table has 64 values of one or two bytes, so it takes 65 or 129 bytes. A Huffman
  // table has 16 counts and then as many symbols as they add up to: 12 symbols make 1 + 16 + 12 =
  // 29 bytes.
  if (segment.marker == DCT::DQT) return 1 + DCT::QuantizationValues * (High(segment.GetByte(at)) == 1 ? 2 : 1);
  size_t size = 1 + DCT::HuffmanLengths;
  for (size_t i = 1; i <= DCT::HuffmanLengths; ++i) size += segment.GetByte(at + i);
  return size;
}

}  // namespace

bool CJPEGCopier::Copy(COutput* output, BSE::IStream& input) {
  *this = {};
  BSE::CByteArray data;
  if (!input.ReadToEnd(data)) return false;
  auto tell = [output] { return output ? static_cast<uint32_t>(output->Tell()) : 0; };
  DCT::CSegmentReader reader(data);
  while (const std::optional<DCT::SSegment> segment = reader.Next()) {
    // Noted before the bytes are written, while the output still stands where they will begin.
    if (!segment->before.empty()) strips.push_back({tell(), static_cast<uint32_t>(segment->before.size())});
    if (segment->marker == DCT::SOI) whole.offset = tell() + segment->before.size();
    // A remark is dropped, but the coded data in front of it is kept. Note still sees the remark,
    // since the color transform is found in such segments.
    if (output && IsRemark(segment->marker))
      output->Write(segment->before.data(), segment->before.size());
    else if (output)
      DCT::CopySegment(*output, *segment);
    // The output now stands behind the payload, so going back by its size gives its beginning. For
    // a dropped remark that place means nothing, but Note uses it for tables alone.
    if (!Note(*segment, tell() - segment->payload.size())) return false;
  }
  whole.size = tell() - whole.offset;
  return true;
}

bool CJPEGCopier::Note(const DCT::SSegment& segment, uint32_t payloadOffset) {
  if (segment.IsHuffmanFrame()) return NoteFrame(segment);
  if (segment.marker == DCT::SOS) return NoteScan(segment);
  if (segment.marker == DCT::DQT || segment.marker == DCT::DHT) return NoteTables(segment, payloadOffset);
  if (segment.marker == DCT::DRI) restartInterval = segment.GetUInt16(0);
  // JFIF implies YCbCr. Segments that say nothing about the transform keep the value found before.
  colorTransform = segment.IsJFIF() ? 1 : segment.GetColorTransform().value_or(colorTransform);
  return true;
}

bool CJPEGCopier::NoteFrame(const DCT::SSegment& segment) {
  precision = segment.GetByte(DCT::FramePrecision);
  height = segment.GetUInt16(DCT::FrameHeight);
  width = segment.GetUInt16(DCT::FrameWidth);
  components.resize(segment.GetByte(DCT::FrameComponentCount));
  size_t at = DCT::FrameComponents;
  for (SComponent& component : components) {
    const unsigned id = segment.GetByte(at++), sampling = segment.GetByte(at++), table = segment.GetByte(at++);
    // The number is used later as an index into quantizationTables.
    if (table >= TableCount) return false;
    // The Huffman tables stay 0 until NoteScan finds the component in a scan.
    component = {id, High(sampling), Low(sampling), table, 0, 0};
  }
  return true;
}

bool CJPEGCopier::NoteScan(const DCT::SSegment& segment) {
  for (size_t left = segment.GetByte(0), at = 1; left > 0; --left) {
    const unsigned id = segment.GetByte(at++), tables = segment.GetByte(at++);
    if (High(tables) >= TableCount || Low(tables) >= TableCount) return false;
    // Components that the frame didn't list are passed over. With several scans the last one to
    // name a component decides its tables.
    if (const auto component = std::ranges::find(components, id, &SComponent::id); component != components.end()) {
      component->dcTable = High(tables);
      component->acTable = Low(tables);
    }
  }
  return true;
}

bool CJPEGCopier::NoteTables(const DCT::SSegment& segment, uint32_t payloadOffset) {
  for (size_t at = 0; at < segment.payload.size(); at += GetTableSize(segment, at)) {
    const unsigned kind = segment.GetByte(at);
    if (Low(kind) >= TableCount) return false;
    auto& offsets = segment.marker == DCT::DQT ? quantizationTables : High(kind) != 0 ? acTables : dcTables;
    // One segment can hold several tables, and the offset skips the byte with kind and number.
    // With the payload at 100, two 8-bit quantization tables have their values at 101 and 166.
    offsets[Low(kind)] = payloadOffset + at + 1;
  }
  return true;
}

}  // namespace TIFF

/*
 * Turns the data of an old-style JPEG image into one stream that a decoder can read from start to
 * end. GetStream first looks for a complete JPEG in the single block or in the header block and
 * opens it in place. Failing that, it assembles one in memory: a header, completed from the tags
 * where it lacks something, then the strips with restart markers between them, then the end
 * marker. ScanJPEG provides the findings on which these choices rest, as a set of flags.
 */
#include "image/tiff/jpeg_extractor.h"

#include <algorithm>
#include <numeric>

#include "bse/big_endian.h"
#include "bse/stream/embedded_stream.h"
#include "bse/stream/memory_stream.h"
#include "image/samples/jpeg_segments.h"

namespace TIFF {

namespace {

using Bytes = std::vector<unsigned char>;

// Also bounds the tables read for each tag, so their numbers run from 0 to 3 and fit into the half
// bytes where JPEG keeps them.
constexpr size_t MostComponents = 4;

// Translates one segment into a flag. Tables, restart intervals and scans with an empty payload
// count as damage and not as present, so they don't pass for something usable.
unsigned GetFinding(const DCT::SSegment& segment) {
  const bool isEmpty = segment.payload.empty();
  if (segment.IsHuffmanFrame()) return isEmpty ? 0u : CJPEGExtractor::HasHuffmanFrame;
  if (segment.IsArithmeticFrame()) return CJPEGExtractor::HasArithmeticFrame;
  switch (segment.marker) {
    case DCT::SOI:
      return CJPEGExtractor::HasStart;
    case DCT::EOI:
      return CJPEGExtractor::HasEnd;
    case DCT::DQT:
      return isEmpty ? CJPEGExtractor::HasDamage : CJPEGExtractor::HasQuantizationTables;
    case DCT::DHT:
      return isEmpty ? CJPEGExtractor::HasDamage : CJPEGExtractor::HasHuffmanTables;
    case DCT::DRI:
      return isEmpty ? CJPEGExtractor::HasDamage : CJPEGExtractor::HasRestartInterval;
    case DCT::SOS:
      return isEmpty ? CJPEGExtractor::HasDamage : CJPEGExtractor::HasScan;
    default:
      return segment.isCut ? CJPEGExtractor::HasDamage : 0u;
  }
}

}  // namespace

// Joins the flags of the segments and returns the offset behind what the reader consumed: 500
// bytes at offset 100 with 20 left over give 580. The result is 0 when the data can't be read or
// doesn't begin with SOI, and findings is then empty.
int64_t CJPEGExtractor::ScanJPEG(BSE::IStream* input, int64_t offset, int64_t length, unsigned& findings) {
  findings = 0;
  BSE::CByteArray data;
  if (length <= 0 || !BSE::MakeObject<BSE::CEmbeddedStream>(input, offset, length)->ReadToEnd(data)) return 0;
  DCT::CSegmentReader reader(data);
  std::optional<DCT::SSegment> segment = reader.Next();
  if (segment->marker != DCT::SOI || !segment->before.empty()) return 0;
  for (; segment; segment = reader.Next()) findings |= GetFinding(*segment);
  return offset + data.GetSize() - reader.GetBytesLeft();
}

unsigned CJPEGExtractor::Scan(const SBlock& block) const {
  unsigned findings = 0;
  // Offset 0 holds the header of the TIFF file, so it can't be a block; nothing is found there.
  if (block.offset != 0) ScanJPEG(m_image.OpenBlock(block), 0, block.size, findings);
  return findings;
}

// Tries the cheap ways first and copies data only when neither block will do. Null when the image
// has several tiles, more than four samples, or lacks tables that the header needs.
CImage::CStreamPtr CJPEGExtractor::GetStream() {
  const std::vector<SBlock>& blocks = m_image.GetBlocks();
  if (blocks.empty() || (m_image.IsTiled() && blocks.size() > 1)) return nullptr;
  if (blocks.size() == 1 && (Scan(blocks[0]) & Complete) == Complete) return m_image.OpenBlock(blocks[0]);
  // Some writers, we among them, let the header cover all the data.
  const SBlock header = GetHeaderBlock();
  constexpr unsigned Whole = Complete | HasEnd;
  // The last strip must begin inside the header block. The difference is unsigned, so a strip in
  // front of the header fails too: 300 - 500 wraps to a huge number.
  if ((Scan(header) & Whole) == Whole && blocks.back().offset - header.offset < header.size)
    return m_image.OpenBlock(header);

  const CImage::CStreamPtr data = new BSE::CMemoryStream;
  const auto output = BSE::MakeObject<COutput>(data);
  if (m_image.GetSamplesPerPixel() > MostComponents || !WriteHeader(*output) || !WriteBlocks(*output)) return nullptr;
  DCT::WriteSegment(*output, DCT::EOI);
  // Failed writes show up in Finish. The stream is rewound so that the caller reads from SOI.
  return output->Finish() && data->Rewind() ? data : nullptr;
}

SBlock CJPEGExtractor::GetHeaderBlock() const {
  return {m_image.GetValue(ETag::JPEGInterchangeFormat), m_image.GetValue(ETag::JPEGInterchangeFormatLength)};
}

// Gives each component the number of its table and keeps shared tables once: offsets 100, 300, 300
// become the tables 100 and 300 with the numbers 0, 1, 1.
CJPEGExtractor::STables CJPEGExtractor::FindTables(ETag tag) const {
  STables tables;
  for (uint32_t offset : m_image.GetValues(tag, MostComponents)) {
    const size_t id = std::ranges::find(tables.offsets, offset) - tables.offsets.begin();
    if (id == tables.offsets.size()) tables.offsets.push_back(offset);
    tables.ids.push_back(id);
  }
  return tables;
}

// All ones where the file has ended.
Bytes CJPEGExtractor::ReadBytes(uint32_t offset, size_t count) const {
  // Filled beforehand, so a read that comes up short leaves the ones in place.
  Bytes bytes(count, UINT8_MAX);
  m_image.OpenBlock({offset, static_cast<uint32_t>(count)})->ReadBlock(bytes.data(), count);
  return bytes;
}

SSubsampling CJPEGExtractor::GetSubsampling() const {
  constexpr uint32_t LargestFactor = 4;
  if (m_image.GetPhotometric() != YCbCr) return {};
  const std::vector<uint32_t> factors = m_image.GetValues(ETag::YCbCrSubSampling, 2);
  if (factors.size() != 2) return {2, 2};
  // Limits the factors to 1 to 4: they are divisors in GetRestartInterval and have to fit into
  // half a byte in the frame.
  return {std::clamp(factors[0], 1u, LargestFactor), std::clamp(factors[1], 1u, LargestFactor)};
}

// Strips are set apart by restart markers, so one interval is the coding units of one strip.
uint32_t CJPEGExtractor::GetRestartInterval() const {
  constexpr uint32_t BlockSize = 8;
  const uint32_t given = m_image.GetValue(ETag::JPEGRestartInterval);
  // A single block has no neighbour to be set apart from, so it needs no interval beyond the one
  // given.
  if (given != 0 || m_image.GetBlocks().size() == 1) return given;
  const SSubsampling sampling = GetSubsampling();
  // Rounded up, as a unit begun at the edge is coded whole. With 2 by 2 sampling, 100 pixels
  // across give 99 / 16 + 1 = 7 units and 16 rows give 1, so the interval is 7.
  auto units = [](uint32_t pixels, uint32_t factor) { return (pixels - 1) / (BlockSize * factor) + 1; };
  return units(m_image.GetWidth(), sampling.across) * units(m_image.GetBlockHeight(), sampling.down);
}

// The header of the file as far as it is of use, and what it lacks from the tags.
bool CJPEGExtractor::WriteHeader(COutput& output) const {
  unsigned found = Scan(GetHeaderBlock());
  // WriteFrame writes frame and quantization tables together. If the frame is missing, the tables
  // therefore count as missing too, and both come from the tags.
  if (!(found & HasHuffmanFrame)) found &= ~HasQuantizationTables;
  // The header block is copied whole if it has at least one usable part; otherwise a bare SOI
  // starts the stream.
  if (found & (HasQuantizationTables | HasHuffmanTables | HasRestartInterval))
    output.CopyFrom(m_image.OpenBlock(GetHeaderBlock()), BSE::CopyAll);
  else
    DCT::WriteSegment(output, DCT::SOI);

  if (!(found & HasQuantizationTables)) {
    const STables quantization = FindTables(ETag::JPEGQTables);
    if (quantization.ids.empty()) return false;
    WriteFrame(output, quantization);
  }
  // Behind the header of a scan there is no place for it.
  if (const uint32_t interval = GetRestartInterval(); interval != 0 && !(found & (HasRestartInterval | HasScan))) {
    Bytes payload;
    BSE::AppendNumber(payload, interval, 2);
    DCT::WriteSegment(output, DCT::DRI, payload);
  }
  // From here on the Huffman tables and the scan header are made from the tags, in that order, so
  // that the strips can follow directly.
  if (found & HasHuffmanTables) return true;
  const STables dc = FindTables(ETag::JPEGDCTables), ac = FindTables(ETag::JPEGACTables);
  if (dc.ids.empty() || ac.ids.empty()) return false;
  WriteHuffmanTables(output, dc, ac);
  WriteScanHeader(output, dc, ac);
  return true;
}

// Builds the frame in the order JPEG lays down: bits, height, width, number of components, then
// three bytes for each. The numbers from GetId refer to the tables written right behind it.
void CJPEGExtractor::WriteFrame(COutput& output, const STables& quantization) const {
  Bytes frame{uint8_t(m_image.GetBitsPerSample())};
  BSE::AppendNumber(frame, m_image.GetHeight(), 2);
  BSE::AppendNumber(frame, m_image.GetWidth(), 2);
  frame.push_back(m_image.GetSamplesPerPixel());
  for (uint8_t i = 0; i < m_image.GetSamplesPerPixel(); ++i) {
    // Just the first component gets the subsampling of the image, so 2 by 2 is written as 0x22 for
    // it. The others keep the default factors.
    const SSubsampling sampling = i == 0 ? GetSubsampling() : SSubsampling{};
    frame.insert(frame.end(), {i, uint8_t(sampling.across << 4 | sampling.down), uint8_t(quantization.GetId(i))});
  }
  DCT::WriteSegment(output, DCT::SOF0, frame);

  Bytes tables;
  for (size_t id = 0; id < quantization.offsets.size(); ++id) {
    // The high half of this byte stays 0, which declares values of one byte each.
    tables.push_back(id);
    std::ranges::copy(ReadBytes(quantization.offsets[id], DCT::QuantizationValues), std::back_inserter(tables));
  }
  DCT::WriteSegment(output, DCT::DQT, tables);
}

void CJPEGExtractor::WriteHuffmanTables(COutput& output, const STables& dc, const STables& ac) const {
  Bytes payload;
  for (const STables* tables : {&dc, &ac}) {
    for (size_t id = 0; id < tables->offsets.size(); ++id) {
      // The counts come first because they tell how long the table is: 12 symbols make 16 + 12 =
      // 28 bytes. Even counts of 255 throughout, as behind the end of the file, come to no more
      // than 4096.
      const Bytes counts = ReadBytes(tables->offsets[id], DCT::HuffmanLengths);
      const size_t size = std::accumulate(counts.begin(), counts.end(), counts.size());
      // The high half tells AC from DC and the low half is the number, so AC table 1 becomes 0x11.
      payload.push_back((tables == &ac) << 4 | id);
      std::ranges::copy(ReadBytes(tables->offsets[id], size), std::back_inserter(payload));
    }
  }
  DCT::WriteSegment(output, DCT::DHT, payload);
}

void CJPEGExtractor::WriteScanHeader(COutput& output, const STables& dc, const STables& ac) const {
  Bytes scan{uint8_t(m_image.GetSamplesPerPixel())};
  // The component numbers must be those that WriteFrame gave out, counted from 0.
  for (uint8_t i = 0; i < m_image.GetSamplesPerPixel(); ++i)
    scan.insert(scan.end(), {i, uint8_t(dc.GetId(i) << 4 | ac.GetId(i))});
  scan.insert(scan.end(), {0, DCT::QuantizationValues - 1, 0});  // all coefficients, all their bits
  DCT::WriteSegment(output, DCT::SOS, scan);
}

// False when the strips are more than the file holds: they overlap then, and could add up to any size.
bool CJPEGExtractor::WriteBlocks(COutput& output) const {
  constexpr int RestartMarkers = 8;
  const std::vector<SBlock>& blocks = m_image.GetBlocks();
  // What the file may still supply. In a file of 1000 bytes, two strips of 600 leave 400 and then
  // -200, which stops the copying before the second one.
  int64_t left = m_image.OpenBlock({0, 0})->GetLength();
  for (size_t i = 0; i < blocks.size(); ++i) {
    // The markers go round from RST0 to RST7: block 1 follows RST0, block 8 follows RST7 and block
    // 9 follows RST0 again. The first block stands right behind the scan header and gets none.
    if (i > 0) DCT::WriteSegment(output, DCT::RST0 + (i - 1) % RestartMarkers);
    const CImage::CStreamPtr data = m_image.OpenBlock(blocks[i]);
    left -= data->GetLength();
    if (left < 0 || !output.CopyFrom(data, BSE::CopyAll)) return false;
  }
  return true;
}

}  // namespace TIFF

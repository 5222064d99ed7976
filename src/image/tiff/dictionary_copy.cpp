// Copies a page from one file to another without decoding it.
#include <algorithm>
#include <numeric>

#include "image/samples/jpeg_segments.h"
#include "image/tiff/dictionary.h"

namespace TIFF {

namespace {

// These lead to directories of their own, or to gaps in the file.
bool StaysBehind(ETag tag) {
  // The values of these tags are offsets into the source file. Copied as plain numbers, they would
  // point at unrelated bytes of the target.
  constexpr ETag Tags[] = {ETag::FreeOffsets, ETag::FreeByteCounts, ETag::SubIFDs,
                           ETag::ExifIFD,     ETag::GPSIFD,         ETag::InteroperabilityIFD};
  return std::ranges::find(Tags, tag) != std::end(Tags);
}

// Bound to one copy: it holds references alone, so the directories and streams must outlive it.
// CopyEntry sends each entry down one of four ways: data blocks, JPEG tables, plain values, or
// nothing.
class CPageCopier {
public:
  CPageCopier(CDictionary& target, const CDictionary& source, COutput& output, CInput& input, bool swaps)
      : m_target(target), m_source(source), m_output(output), m_input(input), m_swaps(swaps) {}

  // Of the samples whose bytes follow the order of their file; 1 for all others.
  int GetSampleSize() const {
    // Judged by the first BitsPerSample value. 16 bits give 2 and 32 give 4, while 12 bits give 1
    // because such samples don't fill whole bytes. JPEG 2000 has a byte order of its own that
    // doesn't depend on the file.
    const uint32_t bits = GetValue(ETag::BitsPerSample), compression = GetValue(ETag::Compression);
    return bits > 8 && bits <= 64 && bits % 8 == 0 && compression != JPEG2000 ? bits / 8 : 1;
  }
  // A missing compression tag reads as 0 and so counts as uncompressed here.
  bool IsPossible() const { return !m_swaps || GetSampleSize() == 1 || GetValue(ETag::Compression) <= Uncompressed; }

  bool CopyEntry(const CDictionary::SEntry& entry) {
    switch (entry.tag) {
      case ETag::StripOffsets:
        return CopyData(entry.tag, ETag::StripByteCounts, GetSampleSize());
      case ETag::TileOffsets:
        return CopyData(entry.tag, ETag::TileByteCounts, GetSampleSize());
      case ETag::JPEGInterchangeFormat:
        return CopyData(entry.tag, ETag::JPEGInterchangeFormatLength, 1);
      case ETag::JPEGQTables:
      case ETag::JPEGDCTables:
      case ETag::JPEGACTables:
        return CopyTables(entry.tag);
      case ETag::StripByteCounts:
      case ETag::TileByteCounts:
      case ETag::JPEGInterchangeFormatLength:
        // CopyData writes these when it meets the matching offsets. Copying them here as well
        // could bring back sizes that no longer match the number of blocks.
        return true;  // with their offsets
      default:
        return StaysBehind(entry.tag) || CopyValues(entry);
    }
  }

private:
  std::vector<uint32_t> GetValues(ETag tag, size_t most = SIZE_MAX) const {
    const CDictionary::SEntry* entry = m_source.Find(tag);
    return entry ? entry->GetValues(m_input, most) : std::vector<uint32_t>();
  }

  uint32_t GetValue(ETag tag) const {
    const std::vector<uint32_t> values = GetValues(tag, 1);
    return values.empty() ? 0 : values[0];
  }

  // Offsets and sizes become Long whatever type the source used, and an empty list adds no entry.
  void SetValues(ETag tag, const std::vector<uint32_t>& values) {
    if (!values.empty()) m_target.AddEntry(tag, EType::Long).SetValues(m_output, values);
  }

  // Changes the offset to that of the copy. False when the bytes are not all there.
  bool CopyBlock(uint32_t& offset, int64_t size, size_t unit) {
    // Offset 100 with size 50 needs a file of at least 150 bytes.
    if (size > m_input.GetLength() - offset || !m_input.Seek(offset)) return false;
    // The position may be cut to 32 bits here. The check of the end position on return catches
    // that, so the offset must not be used unless CopyBlock returns true.
    offset = AlignOutput(m_output);
    // A multiple of the unit, so that no number is split between two rounds and swapped in halves.
    std::vector<unsigned char> bytes(std::min<int64_t>(size, BSE::AnyBufferSize * unit));
    // The last round shortens the buffer to what is left: a buffer of 8 bytes copies 20 as 8, 8
    // and 4. A size of 0 copies nothing and still succeeds.
    for (; size > 0; size -= bytes.size()) {
      bytes.resize(std::min<int64_t>(size, bytes.size()));
      if (m_input.ReadBlock(bytes.data(), bytes.size()) != bytes.size()) return false;
      if (m_swaps) SwapBytes(bytes, unit);
      if (!m_output.WriteAll(bytes.data(), bytes.size())) return false;
    }
    return m_output.Tell() <= UINT32_MAX;
  }

  // Offsets without a size are dropped: 5 offsets and 3 sizes copy 3 blocks. With no sizes at all,
  // neither tag is added and the result is still true.
  bool CopyData(ETag offsetsTag, ETag sizesTag, int unit) {
    std::vector<uint32_t> offsets = GetValues(offsetsTag), sizes = GetValues(sizesTag, offsets.size());
    offsets.resize(sizes.size());
    for (size_t i = 0; i < offsets.size(); ++i)
      if (!CopyBlock(offsets[i], sizes[i], unit)) return false;
    // Comes after the blocks, because CopyBlock has by then replaced each offset with its new one.
    SetValues(offsetsTag, offsets);
    SetValues(sizesTag, sizes);
    return true;
  }

  // A table starts with the number of codes of each length, followed by one byte for each code.
  // Counts that add up to 12 thus make it 12 bytes longer than the counts themselves.
  int64_t GetHuffmanTableSize(uint32_t offset) {
    unsigned char counts[DCT::HuffmanLengths] = {};
    if (m_input.Seek(offset)) m_input.ReadBlock(counts, sizeof counts);
    // The start value is a size_t, so the sum is not confined to the range of a byte.
    return std::accumulate(std::begin(counts), std::end(counts), sizeof counts);
  }

  // The size of a Huffman table is read at the old offset before CopyBlock runs and overwrites it.
  // Reading it moves the input, but CopyBlock seeks again.
  bool CopyTables(ETag tag) {
    std::vector<uint32_t> offsets = GetValues(tag);
    for (uint32_t& offset : offsets)
      if (!CopyBlock(offset, tag == ETag::JPEGQTables ? DCT::QuantizationValues : GetHuffmanTableSize(offset), 1))
        return false;
    SetValues(tag, offsets);
    return true;
  }

  bool CopyValues(const CDictionary::SEntry& entry) {
    CDictionary::SEntry& copy = m_target.AddEntry(entry.tag, entry.type);
    copy.count = entry.count;
    copy.value = entry.value;
    // Inline values are held as a number and not as file bytes, so they need no swapping.
    if (entry.IsInline()) return true;
    const int halves = entry.type == EType::Rational || entry.type == EType::SRational ? 2 : 1;
    // The unit is the size of one number: 3 rationals take 24 bytes, and 24 / 3 / 2 gives 4, as
    // numerator and denominator are swapped separately. CopyBlock changes the entry through the
    // reference, so no entry may be added before it returns.
    return CopyBlock(copy.value, entry.GetByteCount(), entry.GetByteCount() / entry.count / halves);
  }

  CDictionary& m_target;
  const CDictionary& m_source;
  COutput& m_output;
  CInput& m_input;
  const bool m_swaps;
};

}  // namespace

// The directory is written last, so a failure on the way leaves copied bytes in the output but no
// directory that refers to them.
bool CDictionary::CopyPage(const CDictionary& source, COutput* output, CInput& input, int pageNumber,
                           BSE::EByteOrder outputOrder) {
  if (!output || source.m_entries.empty()) return false;
  output->SetByteOrder(outputOrder);
  CPageCopier copier(*this, source, *output, input, input.GetByteOrder() != outputOrder);
  if (!copier.IsPossible()) return false;
  for (const SEntry& entry : source.m_entries)
    if (!copier.CopyEntry(entry)) return false;
  // Must follow the loop, which has copied the source's own page number; AddEntry replaces it. The
  // second value, the count of pages, becomes 0 for unknown.
  if (pageNumber >= 0 && source.Find(ETag::PageNumber))
    AddEntry(ETag::PageNumber, EType::Short).SetValues(*output, std::array{uint32_t(pageNumber), 0u});
  return Write(*output);
}

}  // namespace TIFF

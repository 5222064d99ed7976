/*
 * Splits JBIG2 data into its segments without decoding what is in them. A file header, if there is
 * one, decides whether each header is followed by its data or all headers come first. A segment
 * joins the list before its data is read, so one that is cut off stays there with as much as there
 * is. The first error ends the reading and is reported, and the segments before it remain usable.
 */
#include "bse/filters/jbig2/segment_list.h"

#include <algorithm>

#include "bse/error_context.h"
#include "bse/filters/jbig2/segment_reader.h"

namespace JBIG2 {

namespace {

constexpr uint32_t UnknownLength = 0xFFFFFFFF;
constexpr size_t ShortestHeader = 11;
constexpr size_t MostSegments = 1 << 18;  // zeros read as segments, each ten times larger in memory

bool IsRegionType(ESegmentType type) {
  return type == ESegmentType::TextRegion || type == ESegmentType::HalftoneRegion ||
         type == ESegmentType::GenericRegion || type == ESegmentType::RefinementRegion;
}

void ReadReferred(CSegmentReader& reader, SSegment& segment) {
  constexpr uint32_t LongForm = 7;
  uint32_t count = reader.Take(3);
  // Behind the count stand flags that tell how long each segment is needed.
  if (count == LongForm) {
    count = reader.Take(29);
    // One flag for each referred segment and one for this segment itself, in whole bytes: 8
    // segments need 9 bits, so 8 / 8 + 1 = 2 bytes.
    reader.TakeBytes(count / 8 + 1);
  } else {
    reader.Take(5);
  }
  // Segments refer to earlier ones, so their own number bounds the size of the numbers they name.
  const int bits = segment.number <= 256 ? 8 : segment.number <= 65536 ? 16 : 32;
  while (count--) segment.referred.push_back(reader.Take(bits));
}

// Returns the length of the data.
uint32_t ReadHeader(CSegmentReader& reader, SSegment& segment) {
  segment.number = reader.Take(32);
  const uint32_t flags = reader.Take(8), type = GetBits(flags, 0, 6);
  // The two low bits of a region's type are variants: 38 is family 36 with bit 1 set, so it is
  // drawn at once, while 36 is kept for others. Other types keep their full number.
  const auto family = static_cast<ESegmentType>(type & ~3u);
  segment.isImmediate = IsRegionType(family) && GetBits(type, 1);
  segment.type = segment.isImmediate ? family : static_cast<ESegmentType>(type);
  ReadReferred(reader, segment);
  segment.page = reader.Take(GetBits(flags, 6) ? 32 : 8);
  return reader.Take(32);
}

// Such data ends in a marker that cannot occur within it; the number of rows follows.
size_t FindEndOfGenericRegion(std::span<const uint8_t> data) {
  if (data.size() <= RegionInformationSize) return SIZE_MAX;
  const bool isMMR = GetBits(data[RegionInformationSize], 0);
  const auto marker = isMMR ? std::array<uint8_t, 2>{0, 0} : std::array<uint8_t, 2>{0xFF, 0xAC};
  // The search begins behind the flags, but the length counts from the start of the data and
  // includes the marker.
  const auto found = std::ranges::search(data.subspan(RegionInformationSize + 1), marker);
  return found.empty() ? SIZE_MAX : static_cast<size_t>(found.end() - data.begin());
}

void ReadData(CSegmentReader& reader, uint32_t statedLength, SSegment& segment) {
  const bool isOpenEnded = statedLength == UnknownLength && segment.type == ESegmentType::GenericRegion;
  const std::span<const uint8_t> rest = reader.GetRest();
  const size_t length = isOpenEnded ? FindEndOfGenericRegion(rest) : statedLength;
  // A marker that was not found gives SIZE_MAX, so it also counts as cut off and the whole rest is
  // kept.
  segment.isCutOff = length > rest.size();
  segment.data = reader.TakeBytes(static_cast<int64_t>(std::min(length, rest.size())));
  if (segment.isCutOff) Fail(CutOff);
  // Stands behind the data and is not part of its length, so it must be taken here for the next
  // header to begin in the right place.
  if (isOpenEnded) segment.rowCount = reader.Take(32);
}

// Returns whether each header is followed by its data.
bool ReadFileHeader(CSegmentReader& reader) {
  const std::span<const uint8_t> data = reader.GetRest();
  // Data without the signature, as it is embedded in other files, has no file header and is read
  // in sequence.
  if (data.size() < FileSignature.size() || !std::ranges::equal(data.first(FileSignature.size()), FileSignature))
    return true;
  reader.TakeBytes(FileSignature.size());
  const uint32_t flags = reader.Take(8);
  if (!(flags & UnknownPageCount)) reader.Take(32);
  return flags & SequentialFile;
}

}  // namespace

bool SSegment::IsRegion() const { return IsRegionType(type); }

CSegmentList::CSegmentList(BSE::CByteArray data, BSE::IErrorContext* errorContext) : m_data(std::move(data)) {
  CSegmentReader reader({m_data.GetData(), m_data.GetSize()});
  try {
    if (ReadFileHeader(reader))
      ReadSequential(reader);
    else
      ReadRandomAccess(reader);
  } catch (const BSE::CContextError* error) {
    BSE::ReportCaught(errorContext, error);
  }
}

// Bytes at the end that are too few for a segment are line ends and the like.
void CSegmentList::ReadSequential(CSegmentReader& reader) {
  while (reader.GetRest().size() >= ShortestHeader && m_segments.size() < MostSegments) {
    SSegment segment;
    const uint32_t length = ReadHeader(reader, segment);
    if (segment.type == ESegmentType::EndOfFile) return;
    ReadData(reader, length, m_segments.emplace_back(std::move(segment)));
  }
}

// All headers come first.
void CSegmentList::ReadRandomAccess(CSegmentReader& reader) {
  std::vector<std::pair<SSegment, uint32_t>> headers;
  while (headers.size() < MostSegments) {
    SSegment segment;
    const uint32_t length = ReadHeader(reader, segment);
    if (segment.type == ESegmentType::EndOfFile) break;
    headers.emplace_back(std::move(segment), length);
  }
  // The data lies in the order of the headers, without gaps, so one failure leaves the place of
  // all later data unknown and ends the loop.
  for (auto& [segment, length] : headers) ReadData(reader, length, m_segments.emplace_back(std::move(segment)));
}

}  // namespace JBIG2

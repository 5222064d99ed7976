/*
 * Turns a list of segments into page bitmaps. The decoder joins the global segments and its own
 * into one sequence; for each page it makes a bitmap and passes the matching segments, in order,
 * to a page builder. The builder draws immediate regions on the page at once and stores the
 * results of other segments, where later segments find them by number. A segment must therefore
 * come after those it refers to. All decoding of a page draws on one budget, and an error ends
 * only the segment it occurs in.
 */
#include "bse/filters/jbig2/decoder.h"

#include <unordered_map>

#include "bse/error_context.h"
#include "bse/filters/jbig2/generic_region.h"
#include "bse/filters/jbig2/halftone_region.h"
#include "bse/filters/jbig2/segment_reader.h"
#include "bse/filters/jbig2/symbol_dictionary.h"
#include "bse/filters/jbig2/text_region.h"
#include "bse/limits.h"
#include "bse/work_limit.h"

namespace JBIG2 {

namespace {

constexpr uint32_t UnknownHeight = 0xFFFFFFFF;
// Behind the four 32-bit fields that GetPageFormat reads: 4 * 4 = 16.
constexpr size_t PageFlagsOffset = 16;
constexpr int64_t MostPixels = int64_t(1) << 32;  // A0 at 1200 dpi has half as many
constexpr size_t MostSymbols = 1 << 22;           // that one segment can refer to
constexpr size_t MostTables = 64;                 // likewise
constexpr int64_t ReferenceWork = 8;              // in units of the budget
constexpr int MostFaults = 64;                    // a page is given up after so many damaged segments
constexpr int64_t SegmentWork = 1024;             // in units of the budget

// Where a region lies on the page.
struct SRegion {
  SRegion(CSegmentReader& reader, const SSegment& segment)
      : width(reader.Take(32)),
        height(std::min(reader.Take(32), segment.rowCount.value_or(UINT32_MAX))),
        x(static_cast<int32_t>(reader.Take(32))),
        y(static_cast<int32_t>(reader.Take(32))),
        combination(GetBits(reader.Take(8), 0, 3)) {}

  // The constructor's reads run in the order of this declaration, not of its initializer list, so
  // moving a member would change which bytes it gets.
  int64_t width, height, x, y;
  unsigned combination;
};

// A page in stripes ends with the last of them.
uint32_t MeasureHeight(std::span<SSegment* const> segments) {
  int64_t height = 0;
  for (const SSegment* segment : segments) {
    CSegmentReader reader(segment->data);
    if (segment->type == ESegmentType::EndOfStripe) {
      // Assigned, not maximized: the end of a stripe overrides what regions before it reached. A
      // region at y = 100 with 50 rows gives 150, and an end of stripe at row 119 then sets 120.
      // Later regions can raise it again.
      height = int64_t(reader.Read(32)) + 1;
    } else if (segment->isImmediate && segment->data.size() >= RegionInformationSize) {
      const SRegion region(reader, *segment);
      height = std::max(height, region.y + region.height);
    }
  }
  return static_cast<uint32_t>(std::min<int64_t>(height, UINT32_MAX));
}

// Takes the segments of one page in their order.
class CPageBuilder {
public:
  CPageBuilder(CBitmap& page, CBudget& budget) : m_page(page), m_budget(budget) {}

  // Throws when the segment is damaged, after it has drawn what could be decoded of it.
  void Add(SSegment& segment);

private:
  SReferred Collect(const SSegment& segment);
  SReferred Decode(const SSegment& segment);
  SReferred AddRegion(const SSegment& segment, CSegmentReader& reader);
  void DecodeRegion(const SSegment& segment, CSegmentReader& reader, const SRegion& region, CBitmap& bitmap);
  void DecodeGenericRegion(CSegmentReader& reader, bool isCutOff, CBitmap& bitmap);
  void DecodeRefinementRegion(CSegmentReader& reader, const CBitmap& reference, CBitmap& bitmap);

  CBitmap& m_page;
  CBudget& m_budget;
  // The pointers lead into SSegment::result, so no result may be reset while segments are still
  // being added.
  std::unordered_map<uint32_t, const SReferred*> m_results;  // by the numbers of their segments
};

// A segment that others can refer to is decoded once and keeps its result, so a global dictionary
// serves later pages without being decoded again. If decoding throws, nothing is entered, and
// segments that refer to this one fail in Collect. A repeated number replaces the earlier entry.
void CPageBuilder::Add(SSegment& segment) {
  if (segment.isImmediate) {
    Decode(segment);
    return;
  }
  if (!segment.result) segment.result = Decode(segment);
  m_results[segment.number] = &*segment.result;
}

// Merges the results of all referred segments. Symbols and tables are appended in the order of the
// references, as they are numbered across dictionaries; of patterns, regions and statistics the
// last one found wins.
SReferred CPageBuilder::Collect(const SSegment& segment) {
  SReferred all;
  // References to distinct, known segments can't outnumber the entries of the map, so an overlong
  // list is refused before the loop.
  if (segment.referred.size() > m_results.size()) Fail("A segment refers to more segments than there are.");
  for (uint32_t number : segment.referred) {
    const auto found = m_results.find(number);
    if (found == m_results.end()) Fail("A segment that another one refers to is missing.");
    const SReferred& one = *found->second;
    m_budget.Work(ReferenceWork + static_cast<int64_t>(one.symbols.size() + one.patterns.size()));
    if (all.symbols.size() + one.symbols.size() > MostSymbols || all.tables.size() + one.tables.size() > MostTables)
      Fail(TooLarge);
    all.symbols.insert(all.symbols.end(), one.symbols.begin(), one.symbols.end());
    all.tables.insert(all.tables.end(), one.tables.begin(), one.tables.end());
    if (!one.patterns.empty()) all.patterns = one.patterns;
    if (one.region) all.region = one.region;
    if (one.statistics) all.statistics = one.statistics;
  }
  return all;
}

SReferred CPageBuilder::Decode(const SSegment& segment) {
  // Charged for every segment, so that a great number of tiny ones uses up the budget too.
  m_budget.Work(SegmentWork);
  CSegmentReader reader(segment.data);
  if (segment.IsRegion()) return AddRegion(segment, reader);
  if (segment.type == ESegmentType::SymbolDictionary) return DecodeSymbolDictionary(reader, Collect(segment), m_budget);
  // Types without a branch here, such as the page information, give an empty result.
  SReferred result;
  if (segment.type == ESegmentType::PatternDictionary) result.patterns = DecodePatternDictionary(reader, m_budget);
  if (segment.type == ESegmentType::CodeTable)
    result.tables.push_back(std::make_shared<CHuffmanTable>(CHuffmanTable::Read(reader, m_budget)));
  return result;
}

SReferred CPageBuilder::AddRegion(const SSegment& segment, CSegmentReader& reader) {
  const SRegion region(reader, segment);
  const ECombination combination = GetCombination(region.combination);
  CBitmap bitmap(region.width, region.height, m_budget);
  SReferred result;
  // An intermediate region isn't drawn. Its bitmap becomes the result, which a refinement region
  // can use as its reference.
  if (!segment.isImmediate) {
    m_budget.Keep(bitmap.GetMemory());
    DecodeRegion(segment, reader, region, bitmap);
    result.region = std::make_shared<CBitmap>(std::move(bitmap));
    return result;
  }
  try {
    DecodeRegion(segment, reader, region, bitmap);
  } catch (const BSE::CContextError*) {
    // Only the black pixels of an unfinished region are sure. Making its bitmap has paid for drawing it.
    CBudget paid(region.width * region.height, bitmap.GetMemory(), true);
    // With And and XNor a black source pixel leaves the page as it is, so the sure pixels would
    // change nothing. For the other operators they are set with Or, which keeps the undecoded
    // white rest from erasing the page.
    if (combination != ECombination::And && combination != ECombination::XNor)
      m_page.Draw(bitmap, region.x, region.y, ECombination::Or, paid);
    // Passed on so that DecodePage reports the error and counts the fault.
    throw;
  }
  m_page.Draw(bitmap, region.x, region.y, combination, m_budget);
  return result;
}

void CPageBuilder::DecodeRegion(const SSegment& segment, CSegmentReader& reader, const SRegion& region,
                                CBitmap& bitmap) {
  // Generic regions use no other segment, so their references aren't even looked up.
  if (segment.type == ESegmentType::GenericRegion) return DecodeGenericRegion(reader, segment.isCutOff, bitmap);
  const SReferred referred = Collect(segment);
  if (segment.type == ESegmentType::TextRegion) return DecodeTextRegion(reader, referred, bitmap, m_budget);
  if (segment.type == ESegmentType::HalftoneRegion)
    return DecodeHalftoneRegion(reader, referred.patterns, bitmap, m_budget);
  if (referred.region) return DecodeRefinementRegion(reader, *referred.region, bitmap);
  // Without a referred region, the page itself is refined: the reference is what earlier segments
  // have drawn at this place. Cut makes a copy, so the page doesn't change during decoding.
  DecodeRefinementRegion(reader, m_page.Cut(region.x, region.y, region.width, region.height, m_budget), bitmap);
}

// Bit 0 of the flags selects MMR, bits 1 and 2 the template, bit 3 typical prediction. 0x08 thus
// means template 0, arithmetic coding and prediction. The coder must be made last, because it
// starts on whatever the reader has left after the adaptive pixels.
void CPageBuilder::DecodeGenericRegion(CSegmentReader& reader, bool isCutOff, CBitmap& bitmap) {
  const uint32_t flags = reader.Take(8);
  if (GetBits(flags, 0)) return DecodeMMR(reader, bitmap, m_budget);
  if (GetBits(flags, 1, 2) == 0 && GetBits(flags, 4)) Fail("Templates with twelve adaptive pixels are not supported.");
  CGenericDecoder decoder(GetBits(flags, 1, 2), m_budget);
  decoder.SetTypicalPrediction(GetBits(flags, 3));
  decoder.ReadAdaptivePixels(reader);
  // The arithmetic decoder supplies 1 bits for ever behind its data, so it wouldn't stop by itself
  // where the data was cut off.
  if (isCutOff) decoder.StopAtEndOfData();
  CArithmeticDecoder coder(reader.GetRest());
  decoder.Decode(coder, bitmap);
}

void CPageBuilder::DecodeRefinementRegion(CSegmentReader& reader, const CBitmap& reference, CBitmap& bitmap) {
  const uint32_t flags = reader.Take(8);
  CRefinementDecoder decoder(GetBits(flags, 0), reader, m_budget);
  decoder.SetTypicalPrediction(GetBits(flags, 1));
  CArithmeticDecoder coder(reader.GetRest());
  decoder.Decode(coder, reference, 0, 0, bitmap);
}

}  // namespace

// Globals go first, since the other segments may refer to them. The lists must not change
// afterwards, as m_segments and m_pages point into them.
CDecoder::CDecoder(std::shared_ptr<CSegmentList> globals, BSE::CByteArray data, BSE::IErrorContext* errorContext)
    : m_globals(std::move(globals)), m_own(std::move(data), errorContext), m_errorContext(errorContext) {
  for (CSegmentList* list : {m_globals.get(), &m_own}) {
    if (!list) continue;
    m_dataSize += static_cast<int64_t>(list->GetDataSize());
    for (SSegment& segment : list->GetSegments()) {
      m_segments.push_back(&segment);
      // DecodePage reads the flags at this offset unchecked, so a shorter page information doesn't
      // count as a page.
      if (segment.type == ESegmentType::PageInformation && segment.data.size() > PageFlagsOffset)
        m_pages.push_back(&segment);
    }
  }
}

// The numbers of pages mean little where a page was taken out of a file.
std::vector<SSegment*> CDecoder::GetSegments(int page) const {
  std::vector<SSegment*> segments;
  for (SSegment* segment : m_segments)
    if (m_pages.size() == 1 || segment->page == 0 || segment->page == m_pages[page]->page) segments.push_back(segment);
  return segments;
}

SPageFormat CDecoder::GetPageFormat(int page) const {
  CSegmentReader reader(m_pages[page]->data);
  // Braces guarantee that the four reads run from left to right; arguments in parentheses
  // wouldn't.
  SPageFormat format{reader.Read(32), reader.Read(32), reader.Read(32), reader.Read(32)};
  if (format.height == UnknownHeight) format.height = MeasureHeight(GetSegments(page));
  return format;
}

std::optional<CBitmap> CDecoder::DecodePage(int page) {
  if (BSE::CWorkLimit::IsUsedUp()) return std::nullopt;
  const SPageFormat format = GetPageFormat(page);
  // MostPixels equals 65536 x 65536. A product that can't be had within it leaves a budget of 0.
  CBudget budget(BSE::CheckedMultiply({format.width, format.height}, MostPixels).value_or(0), m_dataSize);
  std::optional<CBitmap> bitmap;
  try {
    bitmap.emplace(format.width, format.height, budget);
  } catch (const BSE::CContextError* error) {
    BSE::ReportCaught(m_errorContext, error);
    return std::nullopt;
  }
  // Must precede the segments, whose operators combine with the color already there.
  if (GetBits(m_pages[page]->data[PageFlagsOffset], 2)) bitmap->FillBlack();

  const std::vector<SSegment*> segments = GetSegments(page);
  CPageBuilder builder(*bitmap, budget);
  int faults = 0;
  for (size_t i = 0; i < segments.size() && faults < MostFaults; ++i) {
    try {
      builder.Add(*segments[i]);
    } catch (const BSE::CContextError* error) {
      BSE::ReportCaught(m_errorContext, error);
      ++faults;
    }
  }
  // Frees what belongs to single pages. Results of page 0 and of the globals stay for the next
  // page. This has to wait until the loop is over, because the builder points to these results.
  for (SSegment& segment : m_own.GetSegments())
    if (segment.page != 0) segment.result.reset();
  return bitmap;
}

}  // namespace JBIG2

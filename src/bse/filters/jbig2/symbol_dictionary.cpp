/*
 * Decodes the data of a symbol dictionary segment into a list of bitmaps. The constructor takes
 * the header fields in the order in which they are stored and sets up the decoders that the flags
 * ask for. Decode() then reads one height class after another until the announced number of
 * symbols is there, and after them the runs that tell which are exported. New symbols are appended
 * to the list that starts with those referred to, so a symbol can be built from earlier ones.
 * Numbers and pixels come from one reader, so the order of the calls is the order of the data.
 */
#include "bse/filters/jbig2/symbol_dictionary.h"

#include <numeric>

#include "bse/filters/jbig2/generic_region.h"
#include "bse/filters/jbig2/segment_reader.h"
#include "bse/filters/jbig2/text_region.h"

namespace JBIG2 {

namespace {

// Where the fields begin in the flags of a segment.
enum EField {
  UsesTables = 0,
  Refines = 1,
  HeightTable = 2,
  WidthTable = 4,
  SizeTable = 6,
  AggregateTable = 7,
  TakesStatistics = 8,
  RetainsStatistics = 9,
  GenericTemplate = 10,
  RefinementTemplate = 12
};

// Symbols come in classes of equal height. Each is coded on its own, or as a refinement of earlier ones, or all of a
// class together as one bitmap.
class CDictionaryDecoder {
public:
  CDictionaryDecoder(CSegmentReader& reader, const SReferred& referred, CBudget& budget);
  SReferred Decode();

private:
  void ChooseTables(std::span<const CHuffmanTablePtr> custom);
  void TakeOver(const SReferred::SStatistics* statistics);
  void DecodeClass(int64_t height);
  void DecodeSymbol(int64_t width, int64_t height);
  void DecodeJoinedSymbols(std::span<const int64_t> widths, int64_t height);
  CBitmapList DecodeExports();

  CSegmentReader& m_reader;
  CBudget& m_budget;
  uint32_t m_flags;
  CBitmapList m_symbols;  // those referred to, then the new ones
  size_t m_symbolCount;   // when all are there
  // Set when no tables are used. If m_refiner is empty too, each class is one joined bitmap.
  std::optional<CGenericDecoder> m_generic;
  std::optional<CRefinementDecoder> m_refiner;
  std::optional<CNumberDecoder> m_numbers;
};

// The initializers rely on the order of the members: the flags are the first field of the segment
// and must be taken before the body reads on.
CDictionaryDecoder::CDictionaryDecoder(CSegmentReader& reader, const SReferred& referred, CBudget& budget)
    : m_reader(reader), m_budget(budget), m_flags(reader.Take(16)), m_symbols(referred.symbols) {
  const bool usesTables = GetBits(m_flags, UsesTables);
  if (!usesTables) m_generic.emplace(GetBits(m_flags, GenericTemplate, 2), budget).ReadAdaptivePixels(reader);
  if (GetBits(m_flags, Refines)) m_refiner.emplace(GetBits(m_flags, RefinementTemplate), reader, budget);
  if (GetBits(m_flags, TakesStatistics)) TakeOver(referred.statistics.get());
  reader.Take(32);  // how many are exported: the flags at the end tell
  m_symbolCount = m_symbols.size() + reader.Take(32);
  if (m_symbolCount > INT32_MAX) Fail(TooLarge);
  // Indexes are as long as the complete list needs, even while it is still growing: 5 symbols in
  // all take 3 bits from the first refinement on. With tables an index has at least one bit, also
  // when there is a single symbol.
  const int symbolBits = m_refiner ? std::max<int>(GetCodeLength(m_symbolCount), usesTables) : 0;
  m_numbers.emplace(reader, usesTables, symbolBits, budget);
  if (usesTables) ChooseTables(referred.tables);
}

// The value of a field selects from the list beside it: 1 in HeightTable picks table 5, 3 a custom
// one.
void CDictionaryDecoder::ChooseTables(std::span<const CHuffmanTablePtr> custom) {
  constexpr int Custom = CTableChooser::Custom, Invalid = CTableChooser::Invalid;
  CTableChooser chooser(custom);
  m_numbers->SetTable(ENumber::HeightStep, chooser.Choose(GetBits(m_flags, HeightTable, 2), {4, 5, Invalid, Custom}));
  m_numbers->SetTable(ENumber::WidthStep, chooser.Choose(GetBits(m_flags, WidthTable, 2), {2, 3, Invalid, Custom}));
  m_numbers->SetTable(ENumber::BitmapSize, chooser.Choose(GetBits(m_flags, SizeTable), {1, Custom}));
  m_numbers->SetTable(ENumber::AggregateCount, chooser.Choose(GetBits(m_flags, AggregateTable), {1, Custom}));
  // These numbers have no field in the flags of a dictionary. Apart from ExportRun they are needed
  // by CTextDecoder when it builds a symbol from others.
  constexpr std::pair<ENumber, int> Fixed[] = {
      {ENumber::ExportRun, 1},  {ENumber::FirstS, 6},        {ENumber::StepS, 8},
      {ENumber::StripStep, 11}, {ENumber::RefinedWidth, 15}, {ENumber::RefinedHeight, 15},
      {ENumber::RefinedX, 15},  {ENumber::RefinedY, 15},     {ENumber::RefinementSize, 1}};
  for (auto [number, table] : Fixed) m_numbers->SetTable(number, chooser.Choose(0, {table}));
}

// Must run after both decoders have been made, since it overwrites their contexts. The contexts
// are copied because the earlier dictionary keeps its own. A different number of them means that
// they don't fit the template chosen here.
void CDictionaryDecoder::TakeOver(const SReferred::SStatistics* statistics) {
  auto take = [](CContexts& contexts, const CContexts* retained) {
    if (!retained || retained->size() != contexts.size()) Fail("The statistics of an earlier dictionary are missing.");
    contexts = *retained;
  };
  if (m_generic) take(m_generic->GetContexts(), statistics ? &statistics->generic : nullptr);
  if (m_refiner) take(m_refiner->GetContexts(), statistics ? &statistics->refinement : nullptr);
}

SReferred CDictionaryDecoder::Decode() {
  for (int64_t height = 0; m_symbols.size() < m_symbolCount;) {
    // Heights are coded as differences from the class before: steps of 12 and 3 give classes of 12
    // and 15 rows. A step may be negative, so the sum is checked each time.
    height += m_numbers->Decode(ENumber::HeightStep);
    if (height < 0 || height > INT32_MAX) Fail("The height of a symbol is invalid.");
    DecodeClass(height);
  }
  SReferred result;
  result.symbols = DecodeExports();
  if (GetBits(m_flags, RetainsStatistics)) {
    auto statistics = std::make_shared<SReferred::SStatistics>();
    // Moving takes the contexts away from the decoders, so this has to come after the last symbol.
    if (m_generic) statistics->generic = std::move(m_generic->GetContexts());
    if (m_refiner) statistics->refinement = std::move(m_refiner->GetContexts());
    m_budget.Keep(static_cast<int64_t>(statistics->generic.size() + statistics->refinement.size()));
    result.statistics = std::move(statistics);
  }
  return result;
}

// Widths add up within a class and start again from 0 in the next. Joined symbols are only
// measured in the loop, as their pixels follow behind the last width.
void CDictionaryDecoder::DecodeClass(int64_t height) {
  const bool isJoined = !m_generic && !m_refiner;
  std::vector<int64_t> joinedWidths;
  int64_t width = 0;
  while (const std::optional<int64_t> step = m_numbers->DecodeOrEnd(ENumber::WidthStep)) {
    // Joined symbols are counted separately because they are not in m_symbols yet. The check
    // stands inside the loop, as the end of the class must still be read after the last symbol.
    if (m_symbols.size() + joinedWidths.size() >= m_symbolCount) Fail("A dictionary has too many symbols.");
    width += *step;
    if (width < 0 || width > INT32_MAX) Fail("The width of a symbol is invalid.");
    if (isJoined)
      joinedWidths.push_back(width);
    else
      DecodeSymbol(width, height);
  }
  if (isJoined) DecodeJoinedSymbols(joinedWidths, height);
}

void CDictionaryDecoder::DecodeSymbol(int64_t width, int64_t height) {
  CBitmap symbol(width, height, m_budget);
  if (m_refiner) {
    // The symbol being decoded is not in m_symbols yet, so it can refer to earlier ones only.
    CTextDecoder text(*m_numbers, &*m_refiner, m_symbols, m_budget);
    const int64_t parts = m_numbers->Decode(ENumber::AggregateCount);
    // A single part has a short form with just an index and an offset. Any other count is followed
    // by a full text region with the default layout.
    if (parts == 1)
      text.DecodeSingle(symbol);
    else
      text.Decode({.instanceCount = parts}, symbol);
  } else {
    m_generic->Decode(m_numbers->GetCoder(), symbol);
  }
  AddBitmap(m_symbols, std::move(symbol), m_budget);
}

void CDictionaryDecoder::DecodeJoinedSymbols(std::span<const int64_t> widths, int64_t height) {
  // The sum can't overflow: there are fewer than 2 ^ 31 widths, each below 2 ^ 31.
  CBitmap joined(std::accumulate(widths.begin(), widths.end(), int64_t(0)), height, m_budget);
  // A size of 0 stands for rows that are not compressed. Otherwise the fax data gets a reader of
  // its own, so m_reader continues behind the given size no matter how much of it the decoder
  // uses.
  if (const int64_t size = m_numbers->Decode(ENumber::BitmapSize)) {
    CSegmentReader fax(m_reader.TakeBytes(size));
    DecodeMMR(fax, joined, m_budget);
  } else {
    const uint8_t* rows = m_reader.TakeBytes(static_cast<int64_t>(joined.GetRowSize()) * height).data();
    for (int y = 0; y < height; ++y) joined.SetRow(y, rows + y * joined.GetRowSize());
  }
  int64_t x = 0;
  // Widths of 10, 7 and 12 are cut from a bitmap of 29 columns at x = 0, 10 and 17.
  for (int64_t width : widths) {
    AddBitmap(m_symbols, joined.Cut(x, 0, width, height, m_budget), m_budget);
    x += width;
  }
}

// Runs of symbols that are not exported and of such that are take turns.
CBitmapList CDictionaryDecoder::DecodeExports() {
  CBitmapList exported;
  bool isExported = false;
  // The first run is of symbols left out. With 3 symbols referred to and 2 new ones, the runs 3
  // and 2 export just the new ones. The runs must cover the whole list, and a run of 0 merely
  // switches sides.
  for (auto next = m_symbols.begin(); next != m_symbols.end(); isExported = !isExported) {
    const int64_t run = m_numbers->Decode(ENumber::ExportRun);
    if (run < 0 || run > m_symbols.end() - next) Fail("A dictionary exports symbols that it doesn't have.");
    if (isExported) exported.insert(exported.end(), next, next + run);
    next += run;
  }
  m_budget.Keep(static_cast<int64_t>(std::span(exported).size_bytes()));
  return exported;
}

}  // namespace

SReferred DecodeSymbolDictionary(CSegmentReader& reader, const SReferred& referred, CBudget& budget) {
  return CDictionaryDecoder(reader, referred, budget).Decode();
}

}  // namespace JBIG2

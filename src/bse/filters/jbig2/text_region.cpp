/*
 * Draws symbols into a bitmap, strip by strip. DecodeTextRegion() reads the header of a text
 * region and hands over to CTextDecoder, which symbol dictionaries also use to compose symbols of
 * others. Decode() tracks the place s along the strip and the place of the strip across it, and
 * DecodeInstance() draws one symbol and returns where it ends, from which the next step counts.
 * All numbers come from one CNumberDecoder, so each must be decoded exactly in its turn.
 */
#include "bse/filters/jbig2/text_region.h"

#include "bse/filters/jbig2/segment_reader.h"

namespace JBIG2 {

namespace {

// Where the fields begin in the flags of a segment.
enum ETextField {
  TextUsesTables = 0,
  TextRefines = 1,
  StripSize = 2,
  AnchorAtTop = 4,
  AnchorAtRight = 5,
  Transposed = 6,
  Combination = 7,
  StartsBlack = 9,
  Gap = 10,
  GapSign = 14,
  TextRefinementTemplate = 15
};

// These flags are the second field of the segment, present only with tables. FirstS, StepS and
// StripStep take two bits each from bit 0 on, the four refinement numbers two each from bit 6 on,
// and the size one at bit 14.
void ChooseTables(uint32_t flags, const SReferred& referred, CNumberDecoder& numbers) {
  constexpr int Custom = CTableChooser::Custom, Invalid = CTableChooser::Invalid;
  CTableChooser chooser(referred.tables);
  numbers.SetTable(ENumber::FirstS, chooser.Choose(GetBits(flags, 0, 2), {6, 7, Invalid, Custom}));
  numbers.SetTable(ENumber::StepS, chooser.Choose(GetBits(flags, 2, 2), {8, 9, 10, Custom}));
  numbers.SetTable(ENumber::StripStep, chooser.Choose(GetBits(flags, 4, 2), {11, 12, 13, Custom}));
  int first = 6;
  for (ENumber number : {ENumber::RefinedWidth, ENumber::RefinedHeight, ENumber::RefinedX, ENumber::RefinedY}) {
    numbers.SetTable(number, chooser.Choose(GetBits(flags, first, 2), {14, 15, Invalid, Custom}));
    first += 2;
  }
  numbers.SetTable(ENumber::RefinementSize, chooser.Choose(GetBits(flags, 14), {1, Custom}));
}

STextLayout GetLayout(uint32_t flags) {
  STextLayout layout;
  layout.stripBits = static_cast<int>(GetBits(flags, StripSize, 2));
  layout.isAnchoredAtTop = GetBits(flags, AnchorAtTop);
  layout.isAnchoredAtRight = GetBits(flags, AnchorAtRight);
  layout.isTransposed = GetBits(flags, Transposed);
  layout.combination = static_cast<ECombination>(GetBits(flags, Combination, 2));
  // The gap is a signed number of five bits, from -16 to 15: low bits of 15 with the sign set give
  // -1.
  layout.gap = static_cast<int>(GetBits(flags, Gap, 4)) - 16 * static_cast<int>(GetBits(flags, GapSign));
  return layout;
}

// Keeps sums of steps from overflowing.
int64_t CheckPlace(int64_t place) {
  // A place outside the bitmap is allowed; the limit only bounds the sums.
  if (std::abs(place) > int64_t(1) << 40) Fail("A symbol lies too far away.");
  return place;
}

}  // namespace

const CBitmap& CTextDecoder::DecodeSymbol() {
  const size_t index = m_numbers.DecodeSymbol();
  // An index can be too high because code lengths are rounded up: 5 symbols have codes of 3 bits,
  // which reach 7. In a dictionary it may also name a symbol that is yet to come.
  if (index >= m_symbols.size()) Fail("A symbol is not in the dictionaries.");
  return *m_symbols[index];
}

// Reads how the symbol is moved from x, y, then the pixels.
void CTextDecoder::Refine(const CBitmap& symbol, int64_t x, int64_t y, CBitmap& bitmap) {
  x += m_numbers.Decode(ENumber::RefinedX);
  y += m_numbers.Decode(ENumber::RefinedY);
  // Without tables the pixels continue in the same arithmetic coder as the numbers. With tables
  // they are a block of whole bytes whose size comes first, and a coder of their own reads it.
  if (!m_numbers.UsesTables()) return m_refiner->Decode(m_numbers.GetCoder(), symbol, x, y, bitmap);
  CArithmeticDecoder coder(m_numbers.GetReader().TakeBytes(m_numbers.Decode(ENumber::RefinementSize)));
  m_refiner->Decode(coder, symbol, x, y, bitmap);
}

CBitmap CTextDecoder::DecodeRefined(const CBitmap& symbol) {
  const int64_t wider = m_numbers.Decode(ENumber::RefinedWidth), higher = m_numbers.Decode(ENumber::RefinedHeight);
  CBitmap refined(symbol.GetWidth() + wider, symbol.GetHeight() + higher, m_budget);
  // Half of the growth goes to each side. The shift rounds down, also below zero: -3 gives -2,
  // where a division would give -1.
  Refine(symbol, wider >> 1, higher >> 1, refined);
  return refined;
}

// The index is decoded before Refine() reads the offsets. The size of the bitmap is the caller's,
// as none is coded here.
void CTextDecoder::DecodeSingle(CBitmap& bitmap) { Refine(DecodeSymbol(), 0, 0, bitmap); }

int64_t CTextDecoder::DecodeInstance(const STextLayout& layout, int64_t s, int64_t stripT, CBitmap& bitmap) {
  // In strips one pixel thick there is no place within the strip to read.
  const int64_t t = stripT + (layout.stripBits ? m_numbers.DecodeShort(ENumber::InstanceT, layout.stripBits) : 0);
  const CBitmap* symbol = &DecodeSymbol();
  // Declared out here so that it outlives the block below, as symbol may point to it until the
  // end.
  CBitmap refined;
  if (m_refiner && m_numbers.DecodeShort(ENumber::IsRefined, 1)) {
    refined = DecodeRefined(*symbol);
    symbol = &refined;
  }
  const int lastColumn = symbol->GetWidth() - 1, lastRow = symbol->GetHeight() - 1;
  // Transposed text runs down the page, so s becomes the row. The symbol starts at s in either
  // case, and the anchor only shifts it across the strip.
  if (layout.isTransposed) {
    bitmap.Draw(*symbol, layout.isAnchoredAtRight ? t - lastColumn : t, s, layout.combination, m_budget);
    return s + lastRow;
  }
  bitmap.Draw(*symbol, s, layout.isAnchoredAtTop ? t : t - lastRow, layout.combination, m_budget);
  // The end is the last column, not the one behind it: a symbol 10 wide at 20 returns 29, and a
  // step of 3 without a gap puts the next at 32.
  return s + lastColumn;
}

void CTextDecoder::Decode(const STextLayout& layout, CBitmap& bitmap) {
  auto decodeStripStep = [&] { return m_numbers.Decode(ENumber::StripStep) * (1 << layout.stripBits); };
  // The first step counts backwards. With stripBits = 2, steps of 1 and 1 start at -4 and put the
  // first strip at 0.
  int64_t stripT = -decodeStripStep(), firstS = 0;
  for (int64_t left = layout.instanceCount; left > 0;) {
    stripT = CheckPlace(stripT + decodeStripStep());
    // Relative to the start of the strip before, not to its end.
    firstS = CheckPlace(firstS + m_numbers.Decode(ENumber::FirstS));
    for (int64_t s = firstS;;) {
      s = DecodeInstance(layout, s, stripT, bitmap);
      // Some writers leave out the end of the last strip.
      if (--left == 0 && m_numbers.UsesTables() && m_numbers.GetReader().GetRest().empty()) return;
      const std::optional<int64_t> step = m_numbers.DecodeOrEnd(ENumber::StepS);
      // After the last instance the end of the strip is still read, so that what follows is found
      // at the right place. The count decides even if a step stands there.
      if (!step || left == 0) break;
      s = CheckPlace(s + *step + layout.gap);
    }
  }
}

void DecodeTextRegion(CSegmentReader& reader, const SReferred& referred, CBitmap& bitmap, CBudget& budget) {
  const uint32_t flags = reader.Take(16);
  const bool usesTables = GetBits(flags, TextUsesTables);
  const uint32_t tableFlags = usesTables ? reader.Take(16) : 0;
  std::optional<CRefinementDecoder> refiner;
  // The refiner gets the reader at this point because its fields lie between the flags and the
  // count.
  if (GetBits(flags, TextRefines)) refiner.emplace(GetBits(flags, TextRefinementTemplate), reader, budget);
  STextLayout layout = GetLayout(flags);
  layout.instanceCount = reader.Take(32);

  CNumberDecoder numbers(reader, usesTables, GetCodeLength(referred.symbols.size()), budget);
  if (usesTables) {
    ChooseTables(tableFlags, referred, numbers);
    // The codes of the symbols stand between the header and the first strip, so they are read
    // before any instance.
    numbers.SetSymbolTable(CHuffmanTable::ReadSymbolCodes(reader, referred.symbols.size()));
  }
  if (GetBits(flags, StartsBlack)) bitmap.FillBlack();
  CTextDecoder(numbers, refiner ? &*refiner : nullptr, referred.symbols, budget).Decode(layout, bitmap);
}

}  // namespace JBIG2

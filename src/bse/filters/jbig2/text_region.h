// Bitmaps that are put together from the symbols of dictionaries.
#pragma once

#include "bse/filters/jbig2/number_decoder.h"
#include "bse/filters/jbig2/referred.h"
#include "bse/filters/jbig2/refinement_region.h"

namespace JBIG2 {

// How symbols are placed. The defaults are those for symbols that are made of other symbols.
struct STextLayout {
  int64_t instanceCount = 0;
  int stripBits = 0;  // a strip is 2 ^ stripBits pixels thick
  int gap = 0;        // added to each step along a strip
  bool isTransposed = false;
  bool isAnchoredAtTop = true;
  bool isAnchoredAtRight = false;
  ECombination combination = ECombination::Or;
};

class CTextDecoder {
public:
  // Borrows everything; symbols may be added between calls. Without a refiner no instance is refined.
  CTextDecoder(CNumberDecoder& numbers, CRefinementDecoder* refiner, const CBitmapList& symbols, CBudget& budget)
      : m_numbers(numbers), m_refiner(refiner), m_symbols(symbols), m_budget(budget) {}

  // Draws all instances. Those before a failure are good.
  void Decode(const STextLayout& layout, CBitmap& bitmap);
  // A bitmap that is coded as the refinement of one symbol.
  void DecodeSingle(CBitmap& bitmap);

private:
  const CBitmap& DecodeSymbol();
  CBitmap DecodeRefined(const CBitmap& symbol);
  void Refine(const CBitmap& symbol, int64_t x, int64_t y, CBitmap& bitmap);
  // Returns where along the strip the instance ends.
  int64_t DecodeInstance(const STextLayout& layout, int64_t s, int64_t stripT, CBitmap& bitmap);

  CNumberDecoder& m_numbers;
  CRefinementDecoder* m_refiner;
  const CBitmapList& m_symbols;
  CBudget& m_budget;
};

// Decodes the data of a text region segment, from behind its region information, into a white bitmap.
void DecodeTextRegion(CSegmentReader& reader, const SReferred& referred, CBitmap& bitmap, CBudget& budget);

}  // namespace JBIG2

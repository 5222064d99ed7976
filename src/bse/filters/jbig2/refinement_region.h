// Bitmaps that are coded by how they differ from a similar one.
#pragma once

#include "bse/filters/jbig2/arithmetic_coder.h"
#include "bse/filters/jbig2/bitmap.h"

namespace JBIG2 {

class CSegmentReader;

// Decodes one bitmap or several in a row: what it learns from one serves the next.
class CRefinementDecoder {
public:
  // Template 0 or 1. Reads the adaptive pixels that template 0 has.
  CRefinementDecoder(unsigned templateNumber, CSegmentReader& reader, CBudget& budget);

  // A bit before each row tells whether pixels in plain areas of the reference are left out.
  void SetTypicalPrediction(bool isOn) { m_predictsPixels = isOn; }

  CContexts& GetContexts() { return m_contexts; }

  // Into a white bitmap, in which the reference has its top left corner at x, y.
  void Decode(CArithmeticDecoder& coder, const CBitmap& reference, int64_t x, int64_t y, CBitmap& bitmap);

private:
  static constexpr SOffset Nominal{-1, -1};

  // The reference of one bitmap.
  struct SReference {
    const CBitmap& whole;
    int64_t x, y;
    CBitmap near;  // what lies under the bitmap and one pixel around it
  };

  void DecodeRow(CArithmeticDecoder& coder, const SReference& reference, bool isTypical, CBitmap& bitmap, int y);

  unsigned m_contextMask;
  SOffset m_adaptive = Nominal;
  SOffset m_referenceAdaptive = Nominal;
  bool m_predictsPixels = false;
  CContexts m_contexts;
  CBudget& m_budget;
};

}  // namespace JBIG2

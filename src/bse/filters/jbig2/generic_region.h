// Bitmaps that are coded pixel by pixel: arithmetically, or in the fax code (MMR).
#pragma once

#include <array>

#include "bse/filters/jbig2/arithmetic_coder.h"
#include "bse/filters/jbig2/bitmap.h"

namespace JBIG2 {

class CSegmentReader;

// Decodes one bitmap or several in a row: what it learns from one serves the next.
class CGenericDecoder {
public:
  // Template 0 to 3, with the adaptive pixels at their nominal places.
  CGenericDecoder(unsigned templateNumber, CBudget& budget);

  void ReadAdaptivePixels(CSegmentReader& reader);
  // The one that every template has.
  void SetFirstAdaptivePixel(SOffset offset) { m_adaptive[0] = offset; }
  // A bit before each row tells whether it repeats the one above.
  void SetTypicalPrediction(bool isOn) { m_predictsRows = isOn; }
  // Pixels that are black in this bitmap, of the size of those decoded, are not coded and stay white. Borrowed.
  void SetSkipped(const CBitmap* skipped) { m_skipped = skipped; }
  // For data that is known to be cut off: fails where it ends, so that no noise follows.
  void StopAtEndOfData() { m_stopsAtEnd = true; }

  CContexts& GetContexts() { return m_contexts; }

  // Into a white bitmap. The rows before a failure are good.
  void Decode(CArithmeticDecoder& coder, CBitmap& bitmap);

private:
  bool IsNominal() const;
  template <int Number>
  void DecodeRows(CArithmeticDecoder& coder, CBitmap& bitmap);
  template <int Number>
  void DecodeAnyRow(CArithmeticDecoder& coder, CBitmap& bitmap, int y);

  unsigned m_template;
  std::array<SOffset, 4> m_adaptive;
  bool m_predictsRows = false;
  bool m_stopsAtEnd = false;
  const CBitmap* m_skipped = nullptr;
  CContexts m_contexts;
  CBudget& m_budget;
};

// Decodes fax data into a white bitmap and goes on to the byte after it. The rows before a failure are good.
void DecodeMMR(CSegmentReader& reader, CBitmap& bitmap, CBudget& budget);

}  // namespace JBIG2

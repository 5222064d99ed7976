/*
 * Decodes a bitmap row by row, each pixel in a context made of its decoded neighbours and of the
 * reference around the same place. Decode cuts out the part of the reference that it needs and
 * handles the prediction bit of each row; DecodeRow slides a window of 13 bits along the row. The
 * contexts live as long as the decoder, so bitmaps must be decoded in their order in the data.
 */
#include "bse/filters/jbig2/refinement_region.h"

#include "bse/filters/jbig2/segment_reader.h"

namespace JBIG2 {

namespace {

// A context of template 0 holds, from its highest bit down: the three pixels above, the one to the left, and the three
// by three pixels of the reference. Template 1 leaves out some of the reference's corners.
constexpr unsigned ContextMasks[] = {0b111'1'111'111'111, 0b111'1'010'111'011};
constexpr unsigned ReferenceMask = 0b111'111'111;
// Clears the lowest bit of each group of three after the shift, where the new column goes, and
// with it the bit that has spilled over from the group below.
constexpr unsigned KeptWhenMoving = 0b110'0'110'110'110;
constexpr unsigned TypicalRowContext = 0b000'010'000;
constexpr int AboveBit = 10, LeftBit = 9, AdaptiveBit = 12, ReferenceAdaptiveBit = 8;

unsigned ReplaceBit(unsigned context, int bit, unsigned value) { return (context & ~(1u << bit)) | value << bit; }

}  // namespace

CRefinementDecoder::CRefinementDecoder(unsigned templateNumber, CSegmentReader& reader, CBudget& budget)
    : m_contextMask(ContextMasks[templateNumber]), m_contexts(ContextMasks[0] + 1), m_budget(budget) {
  if (templateNumber != 0) return;
  m_adaptive = reader.TakeOffset();
  m_referenceAdaptive = reader.TakeOffset();
}

void CRefinementDecoder::Decode(CArithmeticDecoder& coder, const CBitmap& reference, int64_t x, int64_t y,
                                CBitmap& bitmap) {
  const SReference placed{reference, x, y,
                          reference.Cut(-x - 1, -y - 1, bitmap.GetWidth() + 2, bitmap.GetHeight() + 2, m_budget)};
  bool isTypical = false;
  for (int row = 0; row < bitmap.GetHeight(); ++row) {
    m_budget.Work(bitmap.GetWidth());
    // The bit tells of a change, so a 0 keeps the mode of the row before.
    if (m_predictsPixels) isTypical ^= coder.Decode(m_contexts[TypicalRowContext]);
    DecodeRow(coder, placed, isTypical, bitmap, row);
  }
}

void CRefinementDecoder::DecodeRow(CArithmeticDecoder& sharedCoder, const SReference& reference, bool isTypical,
                                   CBitmap& bitmap, int y) {
  CArithmeticDecoder coder = sharedCoder;
  const uint8_t* above = bitmap.GetRow(y - 1);
  // The cut begins one pixel further up and left, so its row y is the reference's row above the
  // bitmap's row y, and columns are also one higher.
  const uint8_t* near[] = {reference.near.GetRow(y), reference.near.GetRow(y + 1), reference.near.GetRow(y + 2)};
  uint8_t* row = bitmap.GetRow(y);
  unsigned window = 0, pixel = 0;
  auto takeColumn = [&](int x) {
    window = (window << 1 & KeptWhenMoving) | CBitmap::GetBit(above, x) << AboveBit | pixel << LeftBit |
             CBitmap::GetBit(near[0], x + 1) << 6 | CBitmap::GetBit(near[1], x + 1) << 3 |
             CBitmap::GetBit(near[2], x + 1);
  };
  // Fills the window with the columns before and at the first pixel; the loop adds the one after
  // it.
  takeColumn(-1);
  takeColumn(0);
  const bool isNominal = m_adaptive == Nominal && m_referenceAdaptive == Nominal;
  for (int x = 0, width = bitmap.GetWidth(); x < width; ++x) {
    takeColumn(x + 1);
    // Where all nine reference pixels agree, the pixel takes their colour and no bit is read for
    // it.
    if (const unsigned under = window & ReferenceMask; isTypical && (under == 0 || under == ReferenceMask)) {
      pixel = under & 1;
    } else {
      unsigned context = window & m_contextMask;
      // At their nominal places the adaptive pixels are already the corner bits of the window, so
      // nothing needs replacing.
      if (!isNominal) {
        context = ReplaceBit(context, AdaptiveBit, bitmap.GetPixel(x + m_adaptive.x, y + m_adaptive.y));
        context = ReplaceBit(
            context, ReferenceAdaptiveBit,
            reference.whole.GetPixel(x - reference.x + m_referenceAdaptive.x, y - reference.y + m_referenceAdaptive.y));
      }
      pixel = coder.Decode(m_contexts[context]);
    }
    if (pixel) CBitmap::SetBit(row, x);
  }
  // The row was decoded with a copy of the coder; without this the next row would read the same
  // bits again.
  sharedCoder = coder;
}

}  // namespace JBIG2

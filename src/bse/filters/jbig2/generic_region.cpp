/*
 * Turns coded data into the rows of a bitmap, from top to bottom. For arithmetic data, Decode
 * picks the code compiled for the template. DecodeRows then repeats the row above or has a new one
 * decoded, by DecodeNominalRow, which can take eight pixels at once, or by DecodeAnyRow, which
 * allows for moved and skipped pixels. Both adapt the same contexts. Fax data goes through
 * DecodeMMR, which uses neither contexts nor templates.
 */
#include "bse/filters/jbig2/generic_region.h"

#include "bse/filters/ccitt_line_decoder.h"
#include "bse/filters/jbig2/generic_template.h"
#include "bse/filters/jbig2/segment_reader.h"

namespace JBIG2 {

namespace {

// The fast path, for nominal templates without skipped pixels. Most bytes of a scanned page lie in blank areas, where
// eight pixels take one step.
template <int Number>
void DecodeNominalRow(CArithmeticDecoder& sharedCoder, EState* contexts, CBitmap& bitmap, int y) {
  CArithmeticDecoder coder = sharedCoder;
  CContextWindow<Number> window(bitmap.GetRow(y - 2), bitmap.GetRow(y - 1));
  uint8_t* row = bitmap.GetRow(y);
  const size_t wholeBytes = bitmap.GetWidth() / 8;
  const int rest = bitmap.GetWidth() % 8;
  for (size_t byte = 0; byte < wholeBytes; ++byte) {
    window.Enter(byte);
    // In plain surroundings all eight pixels would use the context of pixel 0, so one call can
    // stand for them. If the run is refused, they are decoded one by one.
    if (window.IsPlain() && coder.TakeRun(contexts[window.GetContext(0)], window.GetLastPixel(), 8)) {
      window.AddPlainByte();
    } else {
#pragma GCC unroll 8
      for (int pixel = 0; pixel < 8; ++pixel) window.AddPixel(coder.Decode(contexts[window.GetContext(pixel)]));
    }
    row[byte] = window.GetByte();
  }
  if (rest) {
    window.Enter(wholeBytes);
    for (int pixel = 0; pixel < rest; ++pixel) window.AddPixel(coder.Decode(contexts[window.GetContext(pixel)]));
    // At a width of 13 the last five pixels sit in the low bits; shifting by 3 puts the first on
    // top, drops older pixels and leaves the padding white.
    row[wholeBytes] = static_cast<uint8_t>(window.GetByte() << (8 - rest));
  }
  sharedCoder = coder;
}

}  // namespace

CGenericDecoder::CGenericDecoder(unsigned templateNumber, CBudget& budget)
    : m_template(templateNumber), m_contexts(Templates[templateNumber].GetContextCount()), m_budget(budget) {
  // Entries past adaptiveCount keep these values, so IsNominal can compare all four.
  for (size_t i = 0; i < m_adaptive.size(); ++i) m_adaptive[i] = Templates[m_template].adaptive[i].nominal;
}

void CGenericDecoder::ReadAdaptivePixels(CSegmentReader& reader) {
  for (int i = 0; i < Templates[m_template].adaptiveCount; ++i) m_adaptive[i] = reader.TakeOffset();
}

bool CGenericDecoder::IsNominal() const {
  return !m_skipped &&
         std::ranges::equal(m_adaptive, Templates[m_template].adaptive, {}, {}, &STemplate::SAdaptivePixel::nominal);
}

template <int Number>
void CGenericDecoder::DecodeAnyRow(CArithmeticDecoder& sharedCoder, CBitmap& bitmap, int y) {
  constexpr STemplate Shape = Templates[Number];
  CArithmeticDecoder coder = sharedCoder;
  CContextWindow<Number> window(bitmap.GetRow(y - 2), bitmap.GetRow(y - 1));
  uint8_t* row = bitmap.GetRow(y);
  for (int x = 0; x < bitmap.GetWidth(); ++x) {
    if (x % 8 == 0) window.Enter(x / 8);
    unsigned context = window.GetContext(x % 8);
    for (int i = 0; i < Shape.adaptiveCount; ++i) {
      const auto [nominal, bit] = Shape.adaptive[i];
      if (m_adaptive[i] == nominal) continue;
      // The window supplied the nominal pixel, so its bit is cleared before the moved one is put
      // in.
      context = (context & ~(1u << bit)) | bitmap.GetPixel(x + m_adaptive[i].x, y + m_adaptive[i].y) << bit;
    }
    // A skipped pixel takes nothing from the coder but still enters the window as white.
    const unsigned pixel = m_skipped && m_skipped->GetPixel(x, y) ? 0 : coder.Decode(m_contexts[context]);
    window.AddPixel(pixel);
    // Set at once, since an adaptive pixel may lie further left in this same row.
    if (pixel) CBitmap::SetBit(row, x);
  }
  sharedCoder = coder;
}

template <int Number>
void CGenericDecoder::DecodeRows(CArithmeticDecoder& coder, CBitmap& bitmap) {
  const bool isNominal = IsNominal();
  bool repeats = false;
  for (int y = 0; y < bitmap.GetHeight(); ++y) {
    if (m_stopsAtEnd && coder.IsAtEnd()) Fail(CutOff);
    // The bit toggles the state: 1, 0, 1 gives two repeated rows and then a decoded one.
    if (m_predictsRows) repeats ^= coder.Decode(m_contexts[Templates[Number].typicalRowContext]);
    if (repeats) {
      bitmap.SetRow(y, bitmap.GetRow(y - 1));
      continue;
    }
    m_budget.Work(bitmap.GetWidth());
    if (isNominal)
      DecodeNominalRow<Number>(coder, m_contexts.data(), bitmap, y);
    else
      DecodeAnyRow<Number>(coder, bitmap, y);
  }
}

void CGenericDecoder::Decode(CArithmeticDecoder& coder, CBitmap& bitmap) {
  switch (m_template) {
    case 0:
      return DecodeRows<0>(coder, bitmap);
    case 1:
      return DecodeRows<1>(coder, bitmap);
    case 2:
      return DecodeRows<2>(coder, bitmap);
    default:
      return DecodeRows<3>(coder, bitmap);
  }
}

void DecodeMMR(CSegmentReader& reader, CBitmap& bitmap, CBudget& budget) {
  constexpr uint32_t EndOfBlock = 0x001001;
  constexpr int EndOfBlockBits = 24;
  BSE::CCCITTLineDecoder lines(bitmap.GetWidth(), 0, nullptr);
  for (int y = 0; y < bitmap.GetHeight() && !bitmap.IsEmpty(); ++y) {
    // The mark may come before the last row; the rows that remain stay white.
    if (reader.Peek(EndOfBlockBits) == EndOfBlock) break;
    budget.Work(static_cast<int64_t>(bitmap.GetRowSize()));
    const auto result = lines.DecodeTwoDimensional(reader);
    budget.Work(static_cast<int64_t>(lines.GetChangeCount()));
    // A result that is neither None nor Complete still has its row written before the failure.
    if (result != BSE::CCCITTLineDecoder::None) lines.WriteRow(bitmap.GetRow(y), true);
    if (result != BSE::CCCITTLineDecoder::Complete) Fail("Fax data is damaged.");
  }
  if (reader.Peek(EndOfBlockBits) == EndOfBlock) reader.Skip(EndOfBlockBits);
  reader.Align();
}

}  // namespace JBIG2

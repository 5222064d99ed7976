/*
 * These row filters derive transparency data or colour from stored image samples: one tests each
 * pixel against a colour key, the other undoes a blend with a matte colour. MakeRow pulls one
 * source row for each output row. The unmatte filter reads its samples and its soft mask in step,
 * so the two streams have to be rewound together.
 */
#include "image/convert/mask_filters.h"

#include <algorithm>

#include "image/pdf/image.h"
#include "image/samples/samples.h"

namespace PDF {

CColorKeyFilter::CColorKeyFilter(CImage& image, BSE::IStream* source, const CObjectPtr& key)
    : CImageFilter(source, {image.GetColorSpace(), image.GetBitsPerComponent(), image.GetWidth(), image.GetHeight()}) {
  for (int c = 0; c < m_params.GetComponents(); ++c)
    m_ranges.emplace_back(key[2 * c]->GetIntegerValue(), key[2 * c + 1]->GetIntegerValue());
  SetOutput(m_params.width, m_params.height);
}

bool CColorKeyFilter::MakeRow(int64_t, unsigned char* row) {
  const unsigned char* samples = ReadRow();
  if (!samples) return false;
  // There is no early exit on a sample out of range: next has to pass all samples of a pixel to
  // stay aligned with the following one.
  for (size_t x = 0, next = 0; x < m_rowSize; ++x) {
    row[x] = UINT8_MAX;
    for (const auto& [least, highest] : m_ranges)
      if (const int64_t sample = GetSample(samples, next++, m_params.bitsPerComponent);
          sample < least || sample > highest)
        row[x] = 0;
  }
  return true;
}

CUnmatteFilter::CUnmatteFilter(BSE::IStream* source, const CUnmatteParams& params)
    : CImageFilter(source, params), m_softMask(params.softMask), m_matte(params.matte.GetCount()) {
  if (!params.GetRowSize() || params.bitsPerComponent != 8 || params.softMaskBits != 8) return;
  if (!BSE::IsValidStream(m_softMask.Get()) || params.matte.GetCount() != params.GetComponents()) return;
  params.colorSpace->GetSamples(params.matte.GetComponents(), m_matte.data());
  SetOutput(params.GetRowSize(), params.height);
}

bool CUnmatteFilter::MakeRow(int64_t, unsigned char* row) {
  m_alpha.resize(m_params.width);
  const unsigned char* samples = ReadRow();
  if (!samples || m_softMask->ReadBlock(m_alpha.data(), m_alpha.size()) != m_alpha.size()) return false;
  for (const int alpha : m_alpha) {
    for (const int matte : m_matte) {
      // With matte 255 and alpha 128, a sample of 200 becomes -55 * 255 / 128 + 255 = 146. Alpha 0
      // holds no colour to recover and must not reach the division.
      const int sample = *samples++;
      *row++ = alpha == 0 ? UINT8_MAX : std::clamp((sample - matte) * 255 / alpha + matte, 0, 255);
    }
  }
  return true;
}

}  // namespace PDF

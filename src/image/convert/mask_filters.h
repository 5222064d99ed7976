// Filters for the transparency of an image.
#pragma once

#include "image/convert/image_filter.h"

namespace PDF {

class CImage;

// One byte for each pixel: 255 where all of its samples lie within the ranges of a colour key, else 0.
class CColorKeyFilter : public CImageFilter {
public:
  // The source has the image's samples as they are stored; the key a least and a highest one for each component.
  CColorKeyFilter(CImage& image, BSE::IStream* source, const CObjectPtr& key);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;

  std::vector<std::pair<int64_t, int64_t>> m_ranges;
};

struct CUnmatteParams : CImageParams {
  CStreamPtr softMask;  // of the image's size
  int softMaskBits = 0;
  DOC::CColor matte;
};

// Takes the matte colour out of samples that were blended with it in advance. Both streams must have 8 bits.
class CUnmatteFilter : public CImageFilter {
public:
  CUnmatteFilter(BSE::IStream* source, const CUnmatteParams& params);

  bool Rewind() override { return IsValid() && m_softMask->Rewind() && CImageFilter::Rewind(); }

private:
  bool MakeRow(int64_t y, unsigned char* row) override;

  CStreamPtr m_softMask;
  std::vector<unsigned char> m_matte, m_alpha;
};

}  // namespace PDF

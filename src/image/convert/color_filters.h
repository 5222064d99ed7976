// Filters that give each pixel another colour space or depth. All but the last deliver 8 bits for each sample.
#pragma once

#include <array>

#include "image/convert/image_filter.h"
#include "image/samples/bilevel.h"

namespace PDF {

// From samples of at most 8 bits.
class CConvertColorsFilter : public CImageFilter {
public:
  CConvertColorsFilter(BSE::IStream* source, const CImageParams& params, DOC::ESampleFormat format);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;

  DOC::ESampleFormat m_format;
};

template <DOC::ESampleFormat Format>
class CConvertToFormatFilter : public CConvertColorsFilter {
public:
  CConvertToFormatFilter(BSE::IStream* source, const CImageParams& params)
      : CConvertColorsFilter(source, params, Format) {}
};

using CConvertToGrayFilter = CConvertToFormatFilter<DOC::FormatGray>;
using CConvertToRGBFilter = CConvertToFormatFilter<DOC::FormatRGB>;
using CConvertToCMYKFilter = CConvertToFormatFilter<DOC::FormatCMYK>;

// Stretches indexes like any other sample.
class CConvertTo8BPCFilter : public CImageFilter {
public:
  CConvertTo8BPCFilter(BSE::IStream* source, const CImageParams& params);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;
};

// Indexes become their entries, or only the first byte of each. Those beyond the palette count as its last one.
class CConvertToBaseCSFilter : public CImageFilter {
public:
  CConvertToBaseCSFilter(BSE::IStream* source, const CImageParams& params, bool oneComponent);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;

  size_t m_entrySize;
};

// Applies the pairs of a Decode array: the samples then span the ranges of their space, or are indexes within its
// palette.
class CApplyDecodeFilter : public CImageFilter {
public:
  CApplyDecodeFilter(BSE::IStream* source, const CImageParams& params, std::span<const double> pairs);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;

  std::vector<std::array<unsigned char, 256>> m_tables;  // one for each component
};

// 8-bit gray as one bit for each pixel, 1 for white. Unknown algorithms count as FloydSteinberg.
class CConvertToBitonalFilter final : public CImageFilter, CDitherer {
public:
  CConvertToBitonalFilter(BSE::IStream* source, const CImageParams& params, int algorithm);

private:
  bool MakeRow(int64_t y, unsigned char* row) override;
  const unsigned char* GetSourceRow(int y) override { return ReadRow(); }

  int m_algorithm;
};

}  // namespace PDF

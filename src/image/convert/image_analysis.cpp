// Finds out how many colours an image has, and drops what it does not need for them.
#include <algorithm>

#include "bse/stream/memory_stream.h"
#include "image/convert/color_filters.h"
#include "image/pdf/image.h"
#include "pdf/object/make.h"

namespace PDF {

namespace {

// Takes the pixels of an image one after another.
class CColorCounter {
public:
  using Pixel = std::array<unsigned char, 4>;

  CColorCounter(int components, bool hasIndexes) : m_components(components), m_hasIndexes(hasIndexes) {}

  // False when further pixels can't change the answer.
  bool AddRow(std::span<const unsigned char> row) {
    // Components that the image lacks stay 0, so that whole pixels can be compared.
    Pixel pixel{};
    for (size_t at = 0; at < row.size(); at += m_components) {
      for (int c = 0; c < m_components; ++c) pixel[c] = row[at + c];
      Add(pixel);
      // A third shade of a one-component image settles the answer, but with more components a
      // coloured pixel may still follow a row of grays.
      if (colors == CImage::ManyColors || (colors == CImage::GrayShades && m_components == 1)) return false;
    }
    return true;
  }

  CImage::EColors colors = CImage::NotAnalyzed;
  Pixel first{}, second{};

private:
  // A fourth component is not looked at, so equal values in the first three are enough.
  bool IsGray(const Pixel& pixel) const { return m_components == 1 || (pixel[0] == pixel[1] && pixel[0] == pixel[2]); }

  // The gray samples 0, 0, 255, 128 lead from OneColor through TwoColors to GrayShades. From the
  // third colour on, first and second stay as they are.
  void Add(const Pixel& pixel) {
    if (colors == CImage::NotAnalyzed) {
      first = second = pixel;
      colors = CImage::OneColor;
    } else if (pixel == first || pixel == second) {
      return;
    } else if (colors == CImage::OneColor) {
      second = pixel;
      colors = CImage::TwoColors;
    } else {
      // Indexes tell nothing about shades, so a third one means ManyColors. A later gray pixel
      // could turn ManyColors back into GrayShades here, which is why AddRow has to stop as soon
      // as it is reached.
      colors =
          !m_hasIndexes && IsGray(pixel) && IsGray(first) && IsGray(second) ? CImage::GrayShades : CImage::ManyColors;
    }
  }

  const int m_components;
  const bool m_hasIndexes;
};

// For an index that of its entry.
void GetPixelColor(CColorSpace& space, const CColorCounter::Pixel& pixel, DOC::CColor& color) {
  unsigned char entry[DOC::CColor::MaxComponents];
  // An index is first replaced by the bytes of its entry, which the base space can then read.
  if (space.GetFamily() == DOC::Indexed && space.CopySamples(pixel.data(), entry, 1))
    space.GetBaseColorSpace()->GetColor(entry, color);
  else
    space.GetColor(pixel.data(), color);
}

bool HasOnly(const DOC::CColor& color, double value) {
  return std::all_of(color.GetComponents(), color.GetComponents() + color.GetCount(),
                     [=](double v) { return v == value; });
}

}  // namespace

CImage::EColors CImage::AnalyzeColors(DOC::CColor* first, DOC::CColor* second) {
  CImageParams params;
  CStreamPtr samples = OpenColors(params);
  if (!samples) return NotAnalyzed;
  const CColorSpace* base = params.HasIndexes() ? params.colorSpace->GetBaseColorSpace() : params.colorSpace.Get();
  // A bitonal image passes unless it has indexes. Others need 8 bits and a device space, be it
  // their own or that of their palette, so the widening below leaves their indexes unchanged.
  if (IsBitonal() ? params.HasIndexes() : GetBitsPerComponent() != 8 || !base || !IsDeviceSpace(*base))
    return NotAnalyzed;
  samples = new CConvertTo8BPCFilter(samples, params);

  CColorCounter counter(params.GetComponents(), params.HasIndexes());
  std::vector<unsigned char> row(params.GetRowSamples());
  const bool isBitonal = IsBitonal();
  for (int y = 0; y < params.height; ++y) {
    // Missing rows could hold further colours, so a short read gives no answer at all.
    if (samples->ReadBlock(row.data(), row.size()) != row.size()) return NotAnalyzed;
    // One bit can't give a third colour, so the rest of a bitonal image need not be read.
    if (!counter.AddRow(row) || (isBitonal && counter.colors == TwoColors)) break;
  }
  // The loop may have stopped midway.
  samples->Rewind();
  if (first && counter.colors <= GrayShades) GetPixelColor(*params.colorSpace, counter.first, *first);
  if (second && counter.colors == TwoColors) GetPixelColor(*params.colorSpace, counter.second, *second);
  return counter.colors;
}

// Expects a colour from AnalyzeColors, which for an indexed image is one of its base space.
bool CImage::ReduceToPixel(const DOC::CColor& color) {
  CColorSpace* space = GetColorSpace();
  std::vector<double> pairs;
  // Where a Decode array had to be applied the colour is taken as an 8-bit sample, otherwise the
  // depth stays. At one bit only the top bit of the byte counts, which is 0 for 0 and 1 for 255.
  const int bits = GetDecodeToApply(pairs) ? 8 : GetBitsPerComponent();
  CObjectPtr definition = GetEntry("ColorSpace", "CS");
  if (space->GetFamily() == DOC::Indexed) {
    // The pixel now holds the colour itself and no index, so the palette goes. Its base can be
    // given by name because AnalyzeColors lets through only device spaces there.
    space = space->GetBaseColorSpace();
    definition = MakeName(space->GetName());
  }
  unsigned char pixel[DOC::CColor::MaxComponents];
  space->GetSamples(color.GetComponents(), pixel);
  return Replace(new BSE::CMemoryStream(pixel, color.GetCount()), {space, bits, 1, 1}, definition);
}

bool CImage::Simplify() {
  DOC::CColor first, second;
  // The result tells whether the image was changed, so false also stands for one that was simple
  // enough already.
  switch (AnalyzeColors(&first, &second)) {
    case OneColor:
      return ReduceToPixel(first);
    case TwoColors: {
      // Which colour comes first depends on the first pixel, so both orders are tried.
      const bool isBlackAndWhite =
          (HasOnly(first, 0) && HasOnly(second, 1)) || (HasOnly(first, 1) && HasOnly(second, 0));
      return isBlackAndWhite && !IsBitonal() && ConvertToBitonal(CDitherer::Threshold);
    }
    case GrayShades:
      return !IsGray() && ConvertToGray();
    default:
      return false;
  }
}

}  // namespace PDF

// Changes or measures the grid of an image.
#include <algorithm>
#include <cmath>

#include "bse/system/trace.h"
#include "image/codec/codec.h"
#include "image/convert/color_filters.h"
#include "image/convert/resample_filters.h"
#include "image/pdf/image.h"
#include "pdf/object/make.h"

namespace PDF {

bool CImage::Antialias(int factor) {
  CImageParams params;
  const CStreamPtr samples = OpenSamples(params);
  if (!samples || !IsBitonal() || factor < 1) return false;
  std::vector<double> values;
  // With a single component the pair holds the values of samples 0 and 1, so values[bit] below is
  // the colour of that bit, or its index in a palette.
  if (!GetDecodeToApply(values)) values = GetDefaultDecode();
  std::array<unsigned char, 2> levels;
  for (int bit : {0, 1}) {
    double gray;
    if (!params.colorSpace->ToGray(&values[bit], &gray)) return false;
    levels[bit] = DOC::ToByte(gray + 0.5 / 255);
  }
  const CImageParams reduced{nullptr, 8, CAntialiasFilter::Reduce(params.width, factor),
                             CAntialiasFilter::Reduce(params.height, factor)};
  return Replace(new CAntialiasFilter(samples, params, factor, levels), reduced, MakeName("DeviceGray"));
}

bool CImage::Resample(int algorithm, double scaleX, double scaleY) {
  CScaleParams params{{}, scaleX, scaleY};
  CStreamPtr samples = OpenSamples(params);
  if (!samples) return false;
  if (params.HasIndexes() || params.colorSpace->GetFamily() == DOC::DeviceN) {
    BSE::Trace("I", "PDF Image", "Unable to resample %s image.", params.HasIndexes() ? "indexed" : "DeviceN");
    return false;
  }
  if (scaleX >= 1 && scaleY >= 1) return false;
  const bool isBitonal = IsBitonal();
  if (isBitonal) {
    // Averaging bits needs the levels between black and white, so they are widened to bytes here
    // and dithered back to bits after the resampling.
    samples = new CConvertTo8BPCFilter(samples, params);
    params.bitsPerComponent = 8;
  }
  samples = new CResampleFilter(samples, params);
  if (!samples->IsValid()) return false;
  // At least one scale was below 1 further up, so both can be 1 here only because the filter has
  // adjusted params. Nothing would change then, and the image is left as it is.
  if (params.scaleX == 1 && params.scaleY == 1) return true;
  if (isBitonal) {
    samples = new CConvertToBitonalFilter(samples, params, algorithm);
    params.bitsPerComponent = 1;
  }
  if (!Replace(samples, params)) return false;
  m_resolutionX *= params.scaleX;
  m_resolutionY *= params.scaleY;
  return true;
}

// Edges count from the lower left corner while rows are stored from the top, hence the start at
// height - top. In 3x3 pixels, Crop(1, 2, 1, 3) starts at column 1 and row 3 - 2 = 1, and takes 2
// pixels of 1 row. The stored samples are cut, so the Decode array stays in force.
bool CImage::Crop(int left, int top, int bottom, int right) {
  CImageParams params;
  CStreamPtr samples = OpenStoredSamples(params);
  if (!samples || (left == 0 && bottom == 0 && right == params.width && top == params.height)) return false;
  if (left == right) {
    left = 0;
    right = 1;
  }
  if (bottom == top) {
    bottom = 0;
    top = 1;
  }
  if (std::min({left, top, bottom, right}) < 0) return false;
  samples = new CCropFilter(samples, params, left, params.height - top, right - left, top - bottom);
  params.width = right - left;
  params.height = top - bottom;
  return ReplaceStoredSamples(samples, params, nullptr, nullptr);
}

// hypot gives the drawn length of each side in points, whatever the rotation. 600 pixels over 144
// points, at 72 to the inch, are 300 per inch. A mask with more pixels than the image raises the
// result.
void CImage::GetResolution(const BSE::CMatrix& matrix, double& x, double& y, bool includeMasks) const {
  const CImage mask(!includeMasks ? CObjectPtr() : GetMask() ? GetMask() : Get("SMask"));
  x = std::max(GetWidth(), mask.GetWidth()) * PointsPerInch / std::hypot(matrix.a, matrix.b);
  y = std::max(GetHeight(), mask.GetHeight()) * PointsPerInch / std::hypot(matrix.c, matrix.d);
}

}  // namespace PDF

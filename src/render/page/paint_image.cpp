// Images and stencils.
#include <algorithm>
#include <cmath>
#include <cstring>

#include "bse/trace.h"
#include "image/image.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "render/page/image_cache.h"
#include "render/page/image_reader.h"
#include "render/page/params.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

// Reads an image with its mask into rasters.
class CImageDecoder {
public:
  CImageDecoder(CImageRendererDocument& document, CImage& image, const BSE::CMatrix& matrix, bool isWhole);

  // False when there is nothing to paint.
  bool Decode(SDecodedImage& result);

private:
  using CSurfacePtr = BSE::CObjectPtr<REN::CSurface>;

  bool DecodeColors(BSE::IStream* samples, CSurfacePtr& colors, CSurfacePtr* colorKey);
  void Unmatte(CImage& mask, SDecodedImage& result) const;

  CImageRendererDocument& m_document;
  CImage& m_image;
  const BSE::CMatrix& m_matrix;
  const bool m_isWhole;
  CImage m_mask;         // a soft mask or a stencil; null for none
  bool m_isSoft = true;  // the mask's samples are opacities; a stencil's 1 hides
  CObjectPtr m_colorKey;
  CImageCache::SKey m_key{};
};

// Reads all rows; calls row(samples) for each. Rows that are missing are left to the caller.
template <class Row>
void ReadRows(BSE::IStream* samples, size_t rowSize, int height, Row&& row) {
  std::vector<unsigned char> buffer(rowSize);
  if (!samples->Rewind()) return;
  for (int y = 0; y < height; ++y) {
    const size_t read = samples->ReadBlock(buffer.data(), rowSize);
    if (read == 0) return;
    if (read < rowSize) std::memset(buffer.data() + read, 0, rowSize - read);
    row(buffer.data());
  }
}

// A stencil or soft mask as a raster of opacity. `paintsZero`: samples of 0 are opaque.
BSE::CObjectPtr<REN::CSurface> DecodeMask(CImage& mask, const BSE::CMatrix& matrix, bool isWhole, bool paintsZero) {
  if (const CColorSpace* colorSpace = mask.GetColorSpace(); colorSpace && colorSpace->GetNumberOfComponents() != 1)
    return nullptr;
  CSampleUnpacker unpacker(mask, nullptr, paintsZero);
  BSE::IStream* samples = mask.GetSampleStream();
  const int width = mask.GetWidth(), height = mask.GetHeight();
  if (!unpacker.IsValid() || height <= 0 || !BSE::IsValidStream(samples)) return nullptr;
  int limitedWidth, limitedHeight;
  GetLimitedImageSize(width, height, matrix, isWhole, limitedWidth, limitedHeight);
  auto surface = BSE::MakeObject<REN::CSurface>(nullptr, nullptr, limitedWidth, limitedHeight, 1);
  if (!surface->HasPixels()) return nullptr;
  CRowReducer reducer(width, height, *surface);
  ReadRows(samples, unpacker.GetSourceRowSize(), height,
           [&](const unsigned char* row) { reducer.AddRow(unpacker.Unpack(row)); });
  return surface;
}

CImageDecoder::CImageDecoder(CImageRendererDocument& document, CImage& image, const BSE::CMatrix& matrix, bool isWhole)
    : m_document(document), m_image(image), m_matrix(matrix), m_isWhole(isWhole), m_mask(image.GetSMask()) {
  if (!m_mask->IsStream()) {
    CObjectPtr mask = image.GetMask();
    if (mask->IsArray()) {
      m_colorKey = mask;
    } else if (mask->IsStream()) {
      m_mask = CImage(mask);
      m_isSoft = !m_mask.GetImageMask() && m_mask.GetBitsPerComponent() > 1;
    }
  }
  m_key.number = image->GetObjNumber();
  GetLimitedImageSize(image.GetWidth(), image.GetHeight(), matrix, isWhole, m_key.width, m_key.height);
  if (m_mask->IsStream())
    GetLimitedImageSize(m_mask.GetWidth(), m_mask.GetHeight(), matrix, isWhole, m_key.maskWidth, m_key.maskHeight);
}

bool CImageDecoder::Decode(SDecodedImage& result) {
  CImageCache& cache = m_document.GetImages();
  if (m_key.number > 0) {
    if (const SDecodedImage* known = cache.Find(m_key)) {
      result = *known;
      return true;
    }
  }
  BSE::CObjectPtr<BSE::IStream> color, alpha;
  if (m_image.GetSMaskInData(color, alpha)) {
    if (!DecodeColors(color, result.colors, nullptr)) return false;
    // One byte for each pixel, whatever the image says of its colours.
    const int width = m_image.GetWidth(), height = m_image.GetHeight();
    result.mask = new REN::CSurface(nullptr, nullptr, m_key.width, m_key.height, 1);
    if (!result.mask->HasPixels()) return false;
    CRowReducer reducer(width, height, *result.mask);
    ReadRows(alpha, width, height, [&](const unsigned char* row) { reducer.AddRow(row); });
  } else {
    BSE::IStream* samples = m_image.GetSampleStream();
    if (!BSE::IsValidStream(samples)) {
      BSE::Trace("D", "PaintImage", "Missing sample stream");
      return false;
    }
    if (!DecodeColors(samples, result.colors, m_colorKey ? &result.mask : nullptr)) return false;
    if (m_mask->IsStream()) {
      result.mask = DecodeMask(m_mask, m_matrix, m_isWhole, !m_isSoft);
      if (result.mask && m_isSoft) Unmatte(m_mask, result);
    }
  }
  cache.Add(m_key, result);
  return true;
}

bool CImageDecoder::DecodeColors(BSE::IStream* samples, CSurfacePtr& colors, CSurfacePtr* colorKey) {
  CColorSpace* colorSpace = m_image.GetColorSpace();
  if (!colorSpace) return false;
  CSampleUnpacker unpacker(m_image, colorSpace, false);
  const int width = m_image.GetWidth(), height = m_image.GetHeight();
  if (!unpacker.IsValid() || height <= 0) return false;
  CColorSpace* stored = colorSpace->GetFamily() == DOC::kIndexed
                            ? dynamic_cast<CColorSpace*>(colorSpace->GetBaseColorSpace())
                            : colorSpace;
  colors =
      new REN::CSurface(&m_document.GetColorTransforms(), stored, m_key.width, m_key.height, unpacker.GetComponents());
  if (!colors->HasPixels()) return false;
  // What the data do not reach stays white.
  if (stored->GetFamily() != DOC::kDeviceCMYK) {
    for (int y = 0; y < colors->GetHeight(); ++y) std::memset(colors->GetRow(y), 255, colors->GetStride());
  }

  CRowReducer reducer(width, height, *colors);
  if (!colorKey) {
    ReadRows(samples, unpacker.GetSourceRowSize(), height,
             [&](const unsigned char* row) { reducer.AddRow(unpacker.Unpack(row)); });
    return true;
  }
  std::vector<int64_t> ranges(std::min(m_colorKey->GetSize(), 64));
  for (size_t i = 0; i < ranges.size(); ++i) ranges[i] = m_colorKey[static_cast<int>(i)]->GetIntegerValue();
  *colorKey = new REN::CSurface(nullptr, nullptr, m_key.width, m_key.height, 1);
  if (!(*colorKey)->HasPixels()) return false;
  CRowReducer keyReducer(width, height, **colorKey);
  std::vector<unsigned char> mask(width);
  ReadRows(samples, unpacker.GetSourceRowSize(), height, [&](const unsigned char* row) {
    reducer.AddRow(unpacker.Unpack(row));
    unpacker.UnpackColorKey(row, ranges, mask.data());
    keyReducer.AddRow(mask.data());
  });
  return true;
}

// Takes out the colour that the image was blended with in advance.
void CImageDecoder::Unmatte(CImage& mask, SDecodedImage& result) const {
  DOC::CColor matte;
  REN::CSurface& colors = *result.colors;
  const int n = colors.GetComponentCount();
  if (!mask.GetMatte(matte) || matte.GetCount() != n) return;
  if (result.mask->GetWidth() != colors.GetWidth() || result.mask->GetHeight() != colors.GetHeight()) {
    BSE::Trace("D", "PaintInlineImage", "Width / Heigth mismatch with matte");
    return;
  }
  int base[DOC::CColor::kMaxComponents];
  for (int c = 0; c < n; ++c) base[c] = DOC::ToByte(matte[c]);
  for (int y = 0; y < colors.GetHeight(); ++y) {
    unsigned char* pixel = colors.GetRow(y);
    const unsigned char* alpha = result.mask->GetRow(y);
    for (int x = 0; x < colors.GetWidth(); ++x, pixel += n) {
      for (int c = 0; c < n; ++c)
        pixel[c] =
            alpha[x] == 0
                ? 255
                : static_cast<unsigned char>(std::clamp(base[c] + (pixel[c] - base[c]) * 255 / alpha[x], 0, 255));
    }
  }
}

}  // namespace

unsigned CImageRenderer::GetImageMode(bool interpolate) const {
  const int options = m_document.GetParams().m_options2;
  unsigned mode = 0;
  if (interpolate && !(options & CImageRendererParams::eIgnoreInterpolate)) mode |= REN::ImageInterpolate;
  if (m_shapeOnly && !(options & CImageRendererParams::eNoShapeReduction)) mode |= REN::ImageReduce;
  if (options & CImageRendererParams::eBoxReduction) mode |= REN::ImageBox;
  return mode;
}

// Fills the unit square. Images that lie upright cover whole pixels, so that neighbours meet without a seam.
void CImageRenderer::FillUnitSquare(EREI::CColGen* generator) {
  REN::CPathStream square;
  square.AddRect(0, 0, 1, 1);
  square.Transform(m_state.matrix);
  if (!m_shapeOnly) Fit(square, EFit::eUsual, false);
  m_surface->Fill(square, false, generator);
}

void CImageRenderer::PaintImage(CResources& resources, CImage& image, bool,
                                const PDFDOC::CRenderingParameters& rendering, bool, double alpha) {
  if (alpha == 0 || m_state.clip->IsEmpty()) return;
  SDecodedImage decoded;
  if (!CImageDecoder(m_document, image, m_state.matrix, m_shapeOnly).Decode(decoded)) return;
  EREI::CColGenFactory& factory = m_surface->GetFactory();
  const unsigned mode = GetImageMode(image.GetInterpolate());
  EREI::CColGenPtr generator =
      factory.CreateImage(decoded.colors, REN::CSpanInterpolator(*decoded.colors, m_state.matrix), mode);
  if (decoded.mask) {
    EREI::CColGenPtr mask =
        factory.CreateUncoloredImage(decoded.mask, REN::CSpanInterpolator(*decoded.mask, m_state.matrix), mode);
    generator = factory.CreateMasked(generator, mask);
  }
  SetCompositing(resources, rendering, alpha);
  FillUnitSquare(generator);
}

void CImageRenderer::PaintImageMask(CResources& resources, CImage& image, const PDFDOC::CPaintParameters& paint,
                                    const PDFDOC::CRenderingParameters& rendering, bool, double) {
  if (!paint.colorSpace || paint.alpha == 0 || m_state.clip->IsEmpty() || !m_fill.Update(*this, *m_patterns, paint))
    return;
  BSE::CObjectPtr<REN::CSurface> stencil = DecodeMask(image, m_state.matrix, m_shapeOnly, true);
  if (!stencil) {
    BSE::Trace("D", "PaintImageMask", "Missing sample stream");
    return;
  }
  BSE::CRect area(0, 0, 1, 1);
  m_state.matrix.TransformRect(area);
  EREI::CColGenFactory& factory = m_surface->GetFactory();
  const unsigned mode = GetImageMode(image.GetInterpolate()) | (m_shapeOnly ? REN::ImageNoClamp : 0);
  EREI::CColGenPtr mask = factory.CreateUncoloredImage(stencil, REN::CSpanInterpolator(*stencil, m_state.matrix), mode);
  EREI::CColGenPtr color = m_fill.GetGenerator(*this, area);
  if (!color) return;
  SetCompositing(resources, rendering, paint.alpha);
  FillUnitSquare(factory.CreateMasked(color, mask));
}

}  // namespace PDF

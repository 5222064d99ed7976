// The painted page as a page of an image file.
#include <cmath>

#include "bse/work_limit.h"
#include "image/codec/codec.h"
#include "pdf/document/document.h"
#include "render/output/page_rows.h"
#include "render/page/params.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"

namespace PDF {

namespace {

// The colour space comes first: it decides which depths are possible.
void SetFormat(CImageRendererParams& params, CCodec::EColorSpace colorSpace, int bits) {
  params.SetColorSpace(colorSpace);
  params.SetBitsPerPixel(bits);
}

// Brings colour space and depth to what files of the format can hold.
void AdaptToFormat(CImageRendererParams& params, const CCodec& codec) {
  const CCodec::SPixelFormat wanted{params.m_colorSpace, params.m_bitsPerPixel};
  const CCodec::SPixelFormat stored = codec.GetStorableFormat(wanted);
  if (stored != wanted) SetFormat(params, stored.colorSpace, stored.bitsPerPixel);
}

// Makes colour space and depth fit together.
void Reconcile(CImageRendererParams& params) {
  const CCodec::EColorSpace colorSpace = params.m_colorSpace;
  const int bits = params.m_bitsPerPixel;
  // The colour spaces that the rules below pair with 32 bits.
  const bool isWide = colorSpace == CCodec::RGBAlpha || colorSpace == CCodec::CMYK || colorSpace == CCodec::BlackInk;
  if (bits == 1) {
    if (colorSpace != CCodec::Gray) SetFormat(params, CCodec::Gray, 1);
  } else if (bits < 8) {
    // RGB at 4 bits, for example, becomes a palette image of 4 bits.
    if (colorSpace == CCodec::RGB) params.SetColorSpace(CCodec::Palette);
  } else if (bits == 8) {
    if (isWide) {
      params.SetBitsPerPixel(32);
    } else if (colorSpace != CCodec::Gray && colorSpace != CCodec::Palette) {
      SetFormat(params, CCodec::RGB, 24);
    }
  } else if (bits == 24) {
    if (colorSpace != CCodec::RGB) params.SetColorSpace(CCodec::RGB);
  } else if (bits == 32) {
    if (!isWide) params.SetColorSpace(CCodec::RGBAlpha);
  } else if (colorSpace == CCodec::Gray) {
    // Depths left over, such as 16, end here: gray falls to 8 bits, the rest becomes RGB at 24.
    params.SetBitsPerPixel(8);
  } else {
    SetFormat(params, CCodec::RGB, 24);
  }
}

}  // namespace

void CImageRendererDocument::AdaptParams(const CCodec& codec) {
  // The codec's answer goes in first, because Reconcile judges the pair that is then in the
  // parameters.
  AdaptToFormat(m_params, codec);
  Reconcile(m_params);
}

bool CImageRenderer::WritePage(CCodec* codec) {
  if (!codec) return false;
  CImageRendererParams& params = m_document.GetParams();
  m_document.AdaptParams(*codec);
  // The rows are built from the adapted parameters, so AdaptParams has to run before this.
  CPageRows rows(*GetRaster(), params, params.m_bilevelThreshold, *m_document.GetDocument()->GetColorManagement());
  if (!rows.IsValid()) return false;

  const CRendererImage& image = rows.GetLayout();
  // 24 bits are three components of 8 and 32 bits are four; at 8 bits or fewer a pixel is one
  // component of that depth.
  const bool isDeep = image.bitsPerPixel > 8;
  codec->SetWidth(image.width);
  codec->SetHeight(image.height);
  codec->SetBitsPerComponent(isDeep ? 8 : image.bitsPerPixel);
  codec->SetComponents(isDeep ? image.bitsPerPixel / 8 : 1);
  if (image.palette)
    codec->SetPalette(std::vector<unsigned char>(image.palette, image.palette + 3 * image.paletteSize));
  codec->SetPaletteSize(image.paletteSize);
  // Rounds to the nearest whole number: 299.7 becomes 300.
  codec->SetResolutionX(std::floor(params.m_usedXDPI + 0.5));
  codec->SetResolutionY(std::floor(params.m_usedYDPI + 0.5));
  codec->SetColorSpace(params.m_colorSpace);
  codec->SetCompression(params.m_compression);
  codec->SetQuality(params.m_imageQuality);
  codec->SetFillOrder(params.m_fillOrder2);
  // The page begins with the settings made above. If it cannot begin, EndPage is not called.
  if (!codec->BeginPage()) return false;
  // The product is taken in 64 bits, since 50000 x 50000 is beyond a 32-bit int.
  BSE::CWorkLimit::AllowFor(int64_t(image.width) * image.height);  // slow formats take minutes for the largest pages
  bool complete = true;
  // NextRow takes no row number, so y has to rise in step with it; the first failed line ends the
  // loop.
  for (int y = 0; y < image.height && complete; ++y) complete = codec->WriteLine(y, rows.NextRow());
  // EndPage stands first so that it runs even after a failed line.
  return codec->EndPage() && complete;
}

}  // namespace PDF

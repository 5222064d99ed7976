// Pages by their number, into a codec or into memory; and regions of them into a buffer of the caller's.
#include <algorithm>

#include "bse/system/trace.h"
#include "pdf/document/document.h"
#include "render/output/page_rows.h"
#include "render/page/params.h"
#include "render/page/region_rendering.h"

namespace PDF {

namespace {

using SRegion = CImageRendererDocument::SRegion;

constexpr int RegionPixelSize = 4;

// The stride may be negative, for rows that run upwards in memory, so its absolute value is
// compared, in 64 bits to keep the arithmetic from overflowing. The four places must lie within
// one pixel because CopyRegion uses them as byte offsets.
bool IsUsable(const SRegion& region) {
  const CRendererImage& buffer = region.buffer;
  return buffer.samples && buffer.width > 0 && buffer.height > 0 &&
         std::abs(int64_t(buffer.stride)) >= int64_t(buffer.width) * RegionPixelSize &&
         std::ranges::all_of(region.order, [](int place) { return place >= 0 && place < RegionPixelSize; });
}

// False when nothing is left.
bool ClampToBuffer(SRegion& region) {
  region.x = std::clamp(region.x, 0, region.buffer.width - 1);
  region.y = std::clamp(region.y, 0, region.buffer.height - 1);
  // The origin now lies inside the buffer, so there is room for at least one pixel. In a buffer
  // 100 wide, x = 90 and width = 20 leave a width of 10. A width of zero or less passes through
  // and makes the result false.
  region.width = std::min(region.width, region.buffer.width - region.x);
  region.height = std::min(region.height, region.buffer.height - region.y);
  return region.width > 0 && region.height > 0;
}

// The callers pass the document's own parameters, so these settings remain after the call and must
// be made before the page is rendered.
void AimAt(CImageRendererParams& params, const SRegion& region, int colorSpace, int rotation, const BSE::CRect& rect) {
  params.SetBitsPerPixel(8 * RegionPixelSize);
  params.m_bitmapWidth = region.width;
  params.m_bitmapHeight = region.height;
  params.SetColorSpace(colorSpace);
  params.m_pageXOffset = rect.x1;
  params.m_pageYOffset = rect.y1;
  params.m_additionalRotation = rotation;
  params.m_preserveAspectRatio = params.m_fitPage = false;
  params.m_pageHeight = rect.y2 - rect.y1;
  params.m_pageWidth = rect.x2 - rect.x1;
}

// False for a region that is larger than a raster can be.
bool CopyRegion(const CImageRenderer& renderer, const SRegion& region) {
  const REN::ISurface& raster = *renderer.GetRaster();
  // The raster may be a whole multiple of the region, which CPageColors averages down: 300 pixels
  // for a region of 100 give 3. With 250 the ratio is 2, and 2 * 100 is not 250, so the check
  // below refuses it. ClampToBuffer has ruled out a width of zero.
  const int ratio = raster.GetWidth() / region.width;
  CPageColors colors(raster, ratio, 3, *renderer.GetDocument().GetDocument()->GetColorManagement());
  if (!colors.IsValid() || raster.GetWidth() != ratio * region.width || colors.GetHeight() != region.height)
    return false;
  // Each entry is the offset of one sample within the pixel: {3, 2, 1, 0} stores red, green, blue,
  // alpha.
  const auto [alpha, blue, green, red] = region.order;
  for (int y = 0; y < region.height; ++y) {
    const unsigned char* rgb = colors.GetRow(y);
    unsigned char* pixel =
        region.buffer.samples + int64_t(region.y + y) * region.buffer.stride + int64_t(region.x) * RegionPixelSize;
    for (int left = region.width; left > 0; --left, rgb += 3, pixel += RegionPixelSize) {
      // The colours were already laid on white, so the pixel is opaque.
      pixel[alpha] = UINT8_MAX;
      pixel[blue] = rgb[2];
      pixel[green] = rgb[1];
      pixel[red] = rgb[0];
    }
  }
  return true;
}

}  // namespace

bool CImageRenderer::GetImage(CRendererImage& image) {
  CImageRendererParams& params = m_document.GetParams();
  // This may correct the colour space and depth in the document's parameters, so the layout is the
  // one to go by afterwards.
  CPageRows rows(*GetRaster(), params, params.m_bilevelThreshold, *m_document.GetDocument()->GetColorManagement());
  if (!rows.IsValid()) return false;
  CRendererImage made = rows.GetLayout();
  const size_t size = size_t(made.stride) * made.height;
  // One block holds the rows and, behind them, three bytes for each palette entry: a stride of 30,
  // one row and 4 entries take 42 bytes. On failure the caller's image is left untouched.
  made.memory.reset(new (std::nothrow) unsigned char[size + 3 * made.paletteSize]);
  made.samples = made.memory.get();
  if (!made.samples) return false;
  for (size_t at = 0; at < size; at += made.stride) std::copy_n(rows.NextRow(), made.stride, made.samples + at);
  if (made.palette) {
    std::copy_n(made.palette, 3 * made.paletteSize, made.samples + size);
    // The layout's palette came from the quantizer inside rows, which ends with this function, so
    // the image has to point at its own copy.
    made.palette = made.samples + size;
  }
  image = std::move(made);
  return true;
}

CPage CImageRendererDocument::FindPage(int number) const {
  BSE::Trace("D", "PDF Renderer", "Rendering page %d.", number);
  return m_document ? m_document->GetPage(number) : CPage();
}

BSE::CObjectPtr<CImageRenderer> CImageRendererDocument::RenderPage(int number, bool isRegion) {
  const CScopedPage page = FindPage(number);
  return page ? RenderPage(page, isRegion) : nullptr;
}

// Called last, when the output has been written: a false result from here can go with an image
// that was delivered but is incomplete.
bool CImageRendererDocument::CheckLastPage() const {
  if (!m_isLastPageWhole) BSE::CWorkLimit::ReportLoss(GetErrorContext(), "Rendering");
  return m_isLastPageWhole;
}

bool CImageRendererDocument::RenderPageToCodec(CCodec* codec, int number) {
  if (!codec) return false;
  AdaptParams(*codec);
  const BSE::CObjectPtr<CImageRenderer> renderer = RenderPage(number);
  return renderer && renderer->WritePage(codec) && CheckLastPage();
}

bool CImageRendererDocument::RenderPageToImage(CRendererImage& image, int number) {
  const BSE::CObjectPtr<CImageRenderer> renderer = RenderPage(number);
  return renderer && renderer->GetImage(image) && CheckLastPage();
}

bool CImageRendererDocument::RenderRegion(int number, int rotation, const BSE::CRect& rect, SRegion region) {
  if (!IsUsable(region)) return false;
  // A region without pixels counts as done, and no page is rendered for it.
  if (!ClampToBuffer(region)) return true;
  AimAt(m_params, region, CCodec::RGBAlpha, rotation, rect);
  const BSE::CObjectPtr<CImageRenderer> renderer = RenderPage(number, true);
  return renderer && CopyRegion(*renderer, region) && CheckLastPage();
}

bool CImageRendererDocument::BeginRenderRegion(int number, int rotation, const BSE::CRect& rect, SRegion region) {
  if (!IsUsable(region)) return false;
  if (!ClampToBuffer(region)) return true;
  AimAt(m_params, region, CCodec::RGB, rotation, rect);
  m_rendering = nullptr;
  // The clamped region is kept because the pixels are copied only in EndRenderRegion; the buffer
  // has to last until then.
  m_region = std::move(region);
  const CPage page = FindPage(number);
  return page && StartRegionPage(page);
}

bool CImageRendererDocument::ContinueRenderRegion(double seconds) {
  // False both when no rendering is under way and when the rendering's own Continue returns true.
  // Either way the buffer has not been written yet.
  return m_rendering && !m_rendering->Continue(seconds);
}

bool CImageRendererDocument::EndRenderRegion() {
  if (!m_rendering) return false;
  // Finish comes first, so that CopyRegion reads a finished raster. Rendering and region are then
  // dropped whatever the outcome, and a second call returns false.
  const bool isDone = m_rendering->Finish() && CopyRegion(m_rendering->GetRenderer(), m_region);
  m_rendering = nullptr;
  m_region = {};
  return isDone && CheckLastPage();
}

}  // namespace PDF

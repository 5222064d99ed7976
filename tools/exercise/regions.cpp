// Puts the first page together of nine regions, at 72 dpi, and writes it as an image file. With the option "slices"
// each is painted in slices of a millisecond; with "whole" there are no regions.
#include <vector>

#include "render/page/params.h"
#include "render/page/renderer_document.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static bool PaintRegions(PDF::CImageRendererDocument& renderer, const PDF::CRendererImage& buffer, bool inSlices) {
  constexpr int Parts = 3;
  // Points of the page for each pixel of the buffer, across and up.
  const double across = renderer.GetParams().m_usedPageWidth / buffer.width;
  const double up = renderer.GetParams().m_usedPageHeight / buffer.height;
  for (int i = 0; i < Parts * Parts; ++i) {
    // Both edges come from the same formula, so neighbours meet without gap or overlap even if 3
    // does not divide the size. A width of 100 gives the edges 0, 33, 66 and 100.
    const int left = i % Parts * buffer.width / Parts, right = (i % Parts + 1) * buffer.width / Parts;
    const int top = i / Parts * buffer.height / Parts, bottom = (i / Parts + 1) * buffer.height / Parts;
    // Rows of the image count down from the top, but page coordinates go up from the bottom. With
    // a height of 90, the top regions cover rows 0 to 30 and the page from 60 * up to 90 * up.
    const BSE::CRect rect(left * across, (buffer.height - bottom) * up, right * across, (buffer.height - top) * up);
    const PDF::CImageRendererDocument::SRegion region{left, top, right - left, bottom - top, buffer, {3, 2, 1, 0}};
    // An image less than 3 pixels wide or high has empty regions: a width of 2 gives the edges 0,
    // 0, 1 and 2.
    if (region.width == 0 || region.height == 0) continue;
    if (inSlices && !renderer.BeginRenderRegion(1, 0, rect, region)) return false;
    while (renderer.ContinueRenderRegion(0.001)) continue;
    if (!(inSlices ? renderer.EndRenderRegion() : renderer.RenderRegion(1, 0, rect, region))) return false;
  }
  return true;
}

static bool WriteRGBA(PDF::CCodec& codec, const PDF::CRendererImage& image) {
  codec.SetWidth(image.width);
  codec.SetHeight(image.height);
  codec.SetColorSpace(PDF::CCodec::RGBAlpha);
  codec.SetComponents(4);
  codec.SetBitsPerComponent(8);
  if (!codec.BeginPage()) return false;
  for (int y = 0; y < image.height; ++y) codec.WriteLine(y, image.samples + size_t(y) * image.stride);
  return codec.EndPage();
}

static bool RenderRegions(const SJob& job) {
  PDF::CDocument document(job.errors);
  const std::unique_ptr<PDF::CCodec> codec = PDF::CCodec::CreateForOutput(job.errors, job.output);
  // The output is created only once a codec is found and the input is open, so a failure before
  // that leaves an existing file untouched.
  const auto output = codec && job.OpenInput(document) ? job.CreateOutput() : nullptr;
  if (!output || !codec->Create(output)) return false;
  PDF::CImageRendererParams params;
  params.m_xDPI = params.m_yDPI = 72;
  PDF::CImageRendererDocument renderer(params);
  renderer.Attach(&document);
  const std::string_view option = job.option;
  if (option == "whole") return renderer.RenderPageToCodec(codec.get(), 1) && codec->Close() && output->Close();

  if (!renderer.ComputePageGeometry(document.GetPage(1))) return false;
  params.m_xDPI = params.m_yDPI = 0;
  PDF::CRendererImage buffer;
  buffer.width = params.m_usedBitmapWidth;
  buffer.height = params.m_usedBitmapHeight;
  // At 4 bytes a pixel, 2^28 pixels take 2^30 bytes. The product is taken in 64 bits, and the
  // check comes before the stride, which then fits an int.
  if (int64_t{buffer.width} * buffer.height > 1 << 28) return false;  // a buffer of a gigabyte
  buffer.stride = 4 * buffer.width;
  // The vector owns the pixels and buffer only points to them. They start as zeros, so what no
  // region paints stays transparent.
  std::vector<unsigned char> samples(size_t(buffer.stride) * buffer.height);
  buffer.samples = samples.data();
  return PaintRegions(renderer, buffer, option == "slices") && WriteRGBA(*codec, buffer) && codec->Close() &&
         output->Close();
}

static const CRoad RegionsRoad("regions", RenderRegions);

}  // namespace EXERCISE

/*
 * Turns a page into a raster: it works out size and rotation, trims what earlier pages left in the
 * caches, starts a limit of work, creates a renderer with a fitting blending space and puts the
 * page in place on it. The content is then painted either in one go by RenderPage or in slices
 * through StartRegionPage, and both ways end in FinishPage, which adds annotations and notes
 * whether the page was completed. That flag decides what the next page may reuse. A document has
 * to be attached first, and detaching empties the caches made for it.
 */
#include "render/page/renderer_document.h"

#include <algorithm>
#include <iterator>

#include "bse/error_codes.h"
#include "bse/error_context.h"
#include "bse/heap.h"
#include "bse/system/trace.h"
#include "bse/work_limit.h"
#include "doc/cms/cms.h"
#include "font/pdf/font_cache.h"
#include "image/codec/codec.h"
#include "pdf/color/color_space.h"
#include "pdf/document/document.h"
#include "pdf/document/page.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/values.h"
#include "render/page/params.h"
#include "render/page/region_rendering.h"
#include "render/page/renderer.h"

namespace PDF {

namespace {

using Params = CImageRendererParams;

constexpr size_t ImageBytes = 32 << 20;

bool BlendsInks(CCodec::EColorSpace outputColorSpace) {
  return outputColorSpace == CCodec::CMYK || outputColorSpace == CCodec::BlackInk ||
         outputColorSpace == CCodec::CMYKAlpha;
}

// The document lists its stamps in private data.
std::unordered_set<int> FindStamps(const CObjectPtr& catalog) {
  std::unordered_set<int> forms;
  const CObjectPtr stamps = catalog["PieceInfo"]["Quill Mark AG"]["Private"]["Stamps"];
  for (int i = stamps->GetBegin(); i != stamps->GetEnd(); i = stamps->GetNext(i))
    if (const CObjectPtr form = stamps->GetValue(i)["X"]; form->IsIndirect()) forms.insert(form->GetObjNumber());
  return forms;
}

void TraceUnsupportedFeatures(unsigned features) {
  if (features == 0) return;
  static constexpr const char* Texts[] = {"The graphics states OP and op are set to true.",
                                          "The graphics state OPM is set to 1.",
                                          "The shading has a type of 4 .. 7.",
                                          "A transparent masked image.",
                                          "Too many save / restore operators.",
                                          "The feature uses to much memory."};
  BSE::Trace("I", "PDF Renderer", "Unsupported features 0x%x", features);
  // Text n belongs to bit n, so 0x10, which the renderer sets for too many saves, picks Texts[4].
  for (size_t bit = 0; bit < std::size(Texts); ++bit)
    if (features & 1u << bit) BSE::Trace("I", "PDF Renderer", "%s", Texts[bit]);
}

}  // namespace

CImageRendererDocument::CImageRendererDocument(CImageRendererParams& params) : m_params(params), m_images(ImageBytes) {}

CImageRendererDocument::~CImageRendererDocument() {
  Detach();
  REN::CPixelMemory::ReleaseSpareBlocks();
  BSE::TrimHeap();
}

void CImageRendererDocument::Attach(CDocument* document) {
  Detach();
  m_document = document;
}

// What was made for the document refers into it.
void CImageRendererDocument::Detach() {
  // Goes first: its destructor still ends the parser and restores the renderer, which may use
  // fonts and colour spaces from the caches emptied below.
  m_rendering = nullptr;
  m_fonts.Clear();
  m_images.Clear();
  m_pageCache.Clear();
  m_colorTransforms.Clear();
  m_blendModes.Clear();
  m_transparency.Clear();
  m_stamps.reset();
  m_document = nullptr;
}

BSE::IErrorContext* CImageRendererDocument::GetErrorContext() const {
  return m_document ? m_document->GetErrorContext() : nullptr;
}

CColorSpace* CImageRendererDocument::GetDeviceColorSpace(int components) const {
  if (components == 1) return m_document->GetStandardColorSpace(DOC::DeviceGray);
  if (components == 3) return m_document->GetStandardColorSpace(DOC::DeviceRGB);
  return components == 4 ? m_document->GetStandardColorSpace(DOC::DeviceCMYK) : nullptr;
}

CColorSpace* CImageRendererDocument::GetGroupColorSpace(const CObjectPtr& group) const {
  const CObjectPtr definition = group["CS"];
  if (!definition) return nullptr;
  CColorSpace* space = CColorSpace::Create(m_document, definition);
  if (space && REN::GetSurfaceComponents(space) > 0) return space;
  BSE::Trace("D", "RenderPage", "Invalid group color space");
  return nullptr;
}

bool CImageRendererDocument::IsHiddenStamp(const CObjectPtr& form) {
  if (!m_params.m_hideStamps || !form->IsIndirect()) return false;
  // Read from the catalog once per attached document, and not at all while stamps are shown;
  // Detach resets it.
  if (!m_stamps) m_stamps = FindStamps(m_document->GetCatalog());
  return m_stamps->contains(form->GetObjNumber());
}

// Pages.

BSE::CRect CImageRendererDocument::GetPageBox(const CPage& page) const {
  const auto kind = m_params.m_pageBox;
  BSE::CRect box;
  if (kind == VORLUX_BOX_ART) page.GetArtBox(box);
  if (kind == VORLUX_BOX_BLEED) page.GetBleedBox(box);
  if (kind == VORLUX_BOX_CROP) page.GetCropBox(box);
  if (kind == VORLUX_BOX_MEDIA) page.GetMediaBox(box);
  if (kind == VORLUX_BOX_TRIM) page.GetTrimBox(box);
  return box;
}

bool CImageRendererDocument::SetUpGeometry(const CPage& page, SPageSetup& setup) {
  setup.box = GetPageBox(page);
  double width = setup.box.GetWidth(), height = setup.box.GetHeight();
  int rotation = 0;
  if (m_params.m_rotateMode != VORLUX_ROTATE_NEVER) {
    // A 600 by 800 page without a turn gets 90 degrees in landscape mode and becomes 800 by 600.
    // The same page with a turn of 90 in portrait mode is first 800 by 600, then gets 270 more,
    // which makes 360, or 0 again. Square pages get no extra turn.
    rotation = page.GetTurn();
    if (rotation == 90 || rotation == 270) std::swap(width, height);
    const bool turnUp = m_params.m_rotateMode == VORLUX_ROTATE_PORTRAIT && width > height;
    const bool turnDown = m_params.m_rotateMode == VORLUX_ROTATE_LANDSCAPE && height > width;
    if (turnUp || turnDown) {
      rotation += turnUp ? 270 : 90;
      std::swap(width, height);
    }
  }
  setup.rotation = BSE::NormalizeDegrees(int64_t(rotation) + m_params.m_additionalRotation);
  // The placement is computed in points and the result divided back into page units: with a user
  // unit of 2, a box of 300 by 400 is placed as 600 by 800.
  const double unit = page.GetUserUnit();
  BSE::CRect inPoints;
  if (!m_params.ComputePagePlacement(BSE::CRect(0, 0, width * unit, height * unit), setup.width, setup.height,
                                     inPoints)) {
    BSE::ReportError(GetErrorContext(), new BSE::CError(Code::BadMediaBox));
    return false;
  }
  setup.target = BSE::CRect(inPoints.x1 / unit, inPoints.y1 / unit, inPoints.x2 / unit, inPoints.y2 / unit);
  // The target rectangle keeps its size here, so fewer pixels over the same target give PlacePage
  // a smaller scale.
  LimitSize(setup);
  return true;
}

bool CImageRendererDocument::HasColor(int number) {
  if (!m_rendering) m_fonts.Trim(m_document);
  return m_document->HasColor(number) || HaveAnnotationsColor(CScopedPage(m_document->GetPage(number)));
}

bool CImageRendererDocument::ComputePageGeometry(const CPage& page) {
  SPageSetup setup;
  return SetUpGeometry(page, setup);
}

// A page that is too large for a raster is made smaller, and the file says so.
void CImageRendererDocument::LimitSize(SPageSetup& setup) {
  const int64_t longest = std::max(setup.width, setup.height);
  if (longest <= CImageRenderer::LargestRaster) return;
  const auto shrink = [longest](int& pixels, double& resolution) {
    // A page of 65536 by 100 pixels becomes 32768 by 50, and both resolutions are halved. The
    // product needs 64 bits, and the lower bound of 1 keeps a thin page from losing its last row
    // or column. The resolution follows the rounded count, not the ideal one.
    const int fewer = std::max<int>(int64_t(pixels) * CImageRenderer::LargestRaster / longest, 1);
    resolution *= double(fewer) / pixels;
    pixels = fewer;
  };
  shrink(setup.width, m_params.m_usedXDPI);
  shrink(setup.height, m_params.m_usedYDPI);
  m_params.m_usedBitmapWidth = setup.width;
  m_params.m_usedBitmapHeight = setup.height;
}

// What the last pages have needed stays; a long document must not pile up the rest. Other options paint otherwise.
void CImageRendererDocument::TrimCaches() {
  constexpr size_t KeptColorSpaces = 128, KeptImages = 128;
  m_pageCache.Clear();
  if (m_rendering) return;  // it holds fonts and colour spaces without counting them
  m_fonts.Trim(m_document);
  m_images.Trim(KeptImages);
  m_colorTransforms.Trim();
  m_blendModes.Trim();
  m_transparency.Trim();
  if (!m_isLastPageWhole) ForgetFindings();
  const bool hasNewOptions = std::exchange(m_lastOptions, m_params.m_options2) != m_params.m_options2;
  if (hasNewOptions) m_fonts.GetGlyphCache().Clear();
  if (hasNewOptions || !m_isLastPageWhole || m_document->GetColorSpaceCount() > KeptColorSpaces ||
      m_document->GetColorManagement()->DropLargeProfiles()) {
    m_images.Clear();
    m_colorTransforms.Clear();
    m_document->ForgetColorSpaces();
  }
  m_document->GetFile()->GetXRefTable().Trim();
}

BSE::CObjectPtr<CImageRenderer> CImageRendererDocument::SetUpPage(const CPage& page, SPageSetup& setup,
                                                                  std::optional<BSE::CWorkLimit>& limit) {
  // On either failure the limit stays empty; callers must look at the renderer before they touch
  // it.
  if (!m_document || !SetUpGeometry(page, setup)) return nullptr;
  TrimCaches();
  m_isLastPageWhole = false;  // until it is finished
  // Has to stand before the renderer is created, because that already spends work on the raster.
  limit.emplace(m_document->GetInputLength(), int64_t(setup.width) * setup.height);
  m_document->GetColorManagement()->SetBlackPointCompensation(!(m_params.m_options2 & VORLUX_OPTION_NO_BLACK_POINT));
  BSE::CObjectPtr<CImageRenderer> renderer = CreatePageRenderer(page, setup);
  if (renderer) PlacePage(*renderer, setup);
  return renderer;
}

void CImageRendererDocument::FinishPage(CImageRenderer& renderer, const CPage& page, const SPageSetup& setup,
                                        const BSE::CWorkLimit& limit) {
  if (!(m_params.m_options2 & VORLUX_OPTION_NO_ANNOTATIONS))
    limit.Run([&] { PaintAnnotations(renderer, page, setup); });
  TraceUnsupportedFeatures(renderer.GetUnsupportedFeatures());
  // The same limit covered content and annotations. When it was reached, images and glyphs go at
  // once, but fonts wait for the next TrimCaches, since a page painted in slices may still hold
  // them.
  m_isLastPageWhole = !limit.WasReached();
  if (!m_isLastPageWhole) ForgetUnfinished();
}

BSE::CObjectPtr<CImageRenderer> CImageRendererDocument::RenderPage(const CPage& page, bool isRegion) {
  SPageSetup setup;
  setup.isRegion = isRegion;
  std::optional<BSE::CWorkLimit> limit;
  BSE::CObjectPtr<CImageRenderer> renderer = SetUpPage(page, setup, limit);
  if (!renderer) return nullptr;
  limit->Run([&] { renderer->Interpret(page.GetContents(), CResources::OfPage(page)); });
  FinishPage(*renderer, page, setup, *limit);
  return renderer;
}

bool CImageRendererDocument::StartRegionPage(const CPage& page) {
  SPageSetup setup;
  setup.isRegion = setup.isSliced = true;
  std::optional<BSE::CWorkLimit> limit;
  const BSE::CObjectPtr<CImageRenderer> renderer = SetUpPage(page, setup, limit);
  // The constructor copies the current account of work, so this has to happen while the local
  // limit is alive. Without a renderer an earlier rendering stays in place.
  if (renderer) m_rendering = std::make_unique<CRegionRendering>(renderer, page, setup);
  return renderer;
}

// What was cut short must not show on other pages.
void CImageRendererDocument::ForgetUnfinished() {
  m_images.Clear();
  m_fonts.GetGlyphCache().Clear();
}

// The same for what a page that was cut short may have found out about fonts and forms.
void CImageRendererDocument::ForgetFindings() {
  m_fonts.Clear();
  CFontCache::Get(m_document)->Trim(0);
  m_blendModes.Clear();
  m_transparency.Clear();
}

BSE::CObjectPtr<CImageRenderer> CImageRendererDocument::CreatePageRenderer(const CPage& page, const SPageSetup& setup) {
  CImageRenderer::STarget target;
  target.pixels = {0, 0, setup.width, setup.height};
  // Everything but the three ink formats is blended in RGB, unless the page's group names a usable
  // space.
  target.colorSpace = GetDeviceColorSpace(BlendsInks(m_params.m_colorSpace) ? 4 : 3);
  // The page's group counts only where there is something to composite.
  const CObjectPtr group = page.GetGroup(), resources = page.GetResources();
  // Kept as a function so that the resources are searched only if a group or slicing makes the
  // answer matter.
  const auto isTransparent = [&] {
    return (!setup.isSliced && page.GetAnnotationCount() > 0) || m_transparency.Finds(resources);
  };
  if (group && isTransparent()) {
    if (CColorSpace* own = GetGroupColorSpace(group)) target.colorSpace = own;
    target.kind.knockout = group["K"]->GetBooleanValue();
  }
  const bool annotationsBlend =
      !(m_params.m_options2 & VORLUX_OPTION_NO_ANNOTATIONS) && m_blendModes.FindsInAppearances(page["Annots"]);
  // Only blend modes and knockouts can tell paper from white paint.
  target.kind.opaque = !target.kind.knockout && !UsesBlendModes(resources) && !annotationsBlend;
  BSE::CObjectPtr<CImageRenderer> renderer = CImageRenderer::Create(*this, target);
  // Content in slices with nothing transparent in its resources is painted opaque, which spares it
  // masks and blending.
  if (renderer && setup.isSliced && !isTransparent()) renderer->SetCompositingMode(CImageRenderer::WithoutAlpha);
  return renderer;
}

void CImageRendererDocument::PlacePage(CImageRenderer& renderer, const SPageSetup& setup) const {
  // Leaves the bare raster at level 0, so ResetState(0) can get back to it.
  renderer.SaveGraphicsState();
  // The step added last is applied to a point first: shift by the box, rotation, shift by the
  // target, scale. Without rotation, with 600 pixels for a target from 0 to 300 and a box that
  // starts at 10, x = 160 becomes 150 and then 300.
  BSE::CMatrix matrix(setup.width / setup.target.GetWidth(), 0, 0, setup.height / setup.target.GetHeight(), 0, 0);
  matrix.Translate(-setup.target.x1, -setup.target.y1);
  matrix.Concat(GetRotationMatrix(setup.rotation, BSE::CRect(0, 0, setup.box.GetWidth(), setup.box.GetHeight())));
  renderer.ConcatMatrix(matrix.Translate(-setup.box.x1, -setup.box.y1));
  // Both calls take user space, so the matrix must be set already. For a region the whole area is
  // the page box, which can reach beyond the raster.
  renderer.ClipToRect(setup.box);
  if (setup.isRegion) renderer.SetWholeArea(setup.box);
}

}  // namespace PDF

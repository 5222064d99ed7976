// What rendering keeps for an open document, and the making of its pages.
//
// There is one for each converter. It holds fonts, colour transforms and decoded images from page to page, each kind
// within a bound, and lets go of all of them when the document is detached.
#pragma once

#include <array>
#include <functional>
#include <memory>
#include <optional>
#include <unordered_set>
#include <vector>

#include "bse/geometry.h"
#include "bse/object.h"
#include "pdf/object/object.h"
#include "render/image/image_decoder.h"
#include "render/page/content_nesting.h"
#include "render/page/page_cache.h"
#include "render/page/renderer_image.h"
#include "render/page/transparency.h"
#include "render/raster/color_transform.h"
#include "render/text/renderer_fonts.h"

namespace BSE {
class CWorkLimit;
}

namespace PDF {

class CAnnotation;
class CColorSpace;
class CDocument;
class CImageRenderer;
class CImageRendererParams;
class CPage;
class CPopupAnnotation;
class CRegionRendering;

class CImageRendererDocument {
public:
  // A page as it will be seen: its box, the rotation in degrees, and the part of the page that the bitmap shows.
  struct SPageSetup {
    BSE::CRect box;
    int rotation = 0;
    int width = 0;  // in pixels
    int height = 0;
    BSE::CRect target;
    bool isRegion = false;  // it has to join the other regions of its page
    bool isSliced = false;  // a region in slices, whose page does not count as transparent for having annotations
  };

  // Pixels of a caller's buffer, which has 4 bytes for each. They are moved and cut to lie within it.
  struct SRegion {
    int x = 0, y = 0, width = 0, height = 0;
    CRendererImage buffer;                    // only its size, stride and samples count
    std::array<int, 4> order = {0, 1, 2, 3};  // the places of alpha (always 255), blue, green and red in a pixel
  };

  // The parameters must outlive the object.
  explicit CImageRendererDocument(CImageRendererParams& params);
  ~CImageRendererDocument();
  CImageRendererDocument(const CImageRendererDocument&) = delete;
  CImageRendererDocument& operator=(const CImageRendererDocument&) = delete;

  // The document must stay open until it is detached, which drops a region that has been begun.
  void Attach(CDocument* document);
  void Detach();

  // Brings colour space and depth in the parameters to what files of the codec's format can hold. It belongs before
  // painting, as the output's colours decide in which the page is blended.
  void AdaptParams(const CCodec& codec);

  // The painted page, or null when it could not be set up: it has no area, or there is no memory for it.
  BSE::CObjectPtr<CImageRenderer> RenderPage(const CPage& page, bool isRegion = false);
  // False when the page painted last has reached the limit of its work or of nesting. Reporting that is the caller's.
  bool IsLastPageWhole() const { return m_isLastPageWhole; }

  // Pages by their number, from 1. These, and the regions, also report and fail when a page is not whole.
  bool RenderPageToCodec(CCodec* codec, int number);
  bool RenderPageToImage(CRendererImage& image, int number);

  // Shows a rectangle of the page, in points from its lower left corner, in the region. That needs parameters without a
  // resolution and without centring; what is set in them for it stays. An empty region is no failure; an empty buffer
  // and a place outside the pixel are.
  bool RenderRegion(int number, int rotation, const BSE::CRect& rect, SRegion region);
  // RenderRegion in slices of processor time: Continue answers whether content is left, and End fills the buffer with
  // what has been painted so far. Other pages may be rendered in between; a second Begin drops the first region.
  bool BeginRenderRegion(int number, int rotation, const BSE::CRect& rect, SRegion region);
  bool ContinueRenderRegion(double seconds = 2);
  bool EndRenderRegion();

  // Whether the page has colour: in its content, or in what its annotations show with these parameters.
  bool HasColor(int number);

  // Puts the size, resolution and placement that the page would be rendered with into the parameters. False, which is
  // reported, for a page without area or of a size that no bitmap can have.
  bool ComputePageGeometry(const CPage& page);

  // What the renderers of the document share.
  CDocument* GetDocument() const { return m_document; }
  CImageRendererParams& GetParams() const { return m_params; }
  BSE::IErrorContext* GetErrorContext() const;
  REN::CColorTransformCache& GetColorTransforms() { return m_colorTransforms; }
  CRendererFonts& GetFonts() { return m_fonts; }
  CImageCache& GetImages() { return m_images; }
  SPageCache& GetPageCache() { return m_pageCache; }
  CContentNesting& GetNesting() { return m_nesting; }

  // Gray, RGB or CMYK by the number of components; null for any other number.
  CColorSpace* GetDeviceColorSpace(int components) const;
  // The space that a group dictionary names; null for none, and for one in which nothing can be painted.
  CColorSpace* GetGroupColorSpace(const CObjectPtr& group) const;
  bool UsesBlendModes(const CObjectPtr& resources) { return m_blendModes.Finds(resources); }
  // Whether a form belongs to one of the document's stamps, and the parameters hide these.
  bool IsHiddenStamp(const CObjectPtr& form);

private:
  friend class CRegionRendering;

  CPage FindPage(int number) const;
  BSE::CObjectPtr<CImageRenderer> RenderPage(int number, bool isRegion = false);
  bool CheckLastPage() const;
  bool StartRegionPage(const CPage& page);

  // The renderer with the page in its place, and the limit for its work; null as from RenderPage.
  BSE::CObjectPtr<CImageRenderer> SetUpPage(const CPage& page, SPageSetup& setup,
                                            std::optional<BSE::CWorkLimit>& limit);
  void FinishPage(CImageRenderer& renderer, const CPage& page, const SPageSetup& setup, const BSE::CWorkLimit& limit);
  bool SetUpGeometry(const CPage& page, SPageSetup& setup);
  void LimitSize(SPageSetup& setup);
  BSE::CObjectPtr<CImageRenderer> CreatePageRenderer(const CPage& page, const SPageSetup& setup);
  void PlacePage(CImageRenderer& renderer, const SPageSetup& setup) const;
  void TrimCaches();
  void ForgetUnfinished();
  void ForgetFindings();
  BSE::CRect GetPageBox(const CPage& page) const;  // the one that is rendered; empty for an unknown kind of box
  // Calls `show` with each annotation that is seen in that area of the page, and with its appearance, until it answers
  // false. Answers the open notes up to there, which are to be shown above all others.
  using FShowAnnotation = std::function<bool(const CAnnotation& annotation, const CObjectPtr& appearance)>;
  std::vector<const CPopupAnnotation*> ShowAnnotations(const CPage& page, const BSE::CRect& visible,
                                                       const FShowAnnotation& show);
  bool HaveAnnotationsColor(const CPage& page);
  void PaintAnnotations(CImageRenderer& renderer, const CPage& page, const SPageSetup& setup);

  CImageRendererParams& m_params;
  CDocument* m_document = nullptr;
  REN::CColorTransformCache m_colorTransforms;
  CRendererFonts m_fonts;
  CImageCache m_images;
  SPageCache m_pageCache;
  CTransparencyScan m_blendModes{CTransparencyScan::EQuestion::BlendModes};
  CTransparencyScan m_transparency{CTransparencyScan::EQuestion::Transparency};
  std::optional<std::unordered_set<int>> m_stamps;  // numbers of their forms, once they have been asked for
  CContentNesting m_nesting;
  bool m_isLastPageWhole = true;
  int m_lastOptions = 0;  // the second option word that everything kept was made with

  std::unique_ptr<CRegionRendering> m_rendering;  // while a region is begun
  SRegion m_region;
};

}  // namespace PDF

// What rendering keeps for an open document, and the making of its pages.
//
// There is one for each converter. It holds fonts, colour transforms and decoded images from page to page, each kind
// within a bound, and lets go of all of them when the document is detached.
#pragma once

#include <optional>
#include <unordered_set>

#include "bse/geometry.h"
#include "bse/object.h"
#include "pdf/object/object.h"
#include "render/image/image_decoder.h"
#include "render/page/content_nesting.h"
#include "render/page/page_cache.h"
#include "render/page/transparency.h"
#include "render/raster/color_transform.h"
#include "render/text/renderer_fonts.h"

namespace PDF {

class CColorSpace;
class CDocument;
class CImageRenderer;
class CImageRendererParams;
class CPage;

class CImageRendererDocument {
public:
  // The parameters must outlive the object.
  explicit CImageRendererDocument(CImageRendererParams& params);
  ~CImageRendererDocument();
  CImageRendererDocument(const CImageRendererDocument&) = delete;
  CImageRendererDocument& operator=(const CImageRendererDocument&) = delete;

  // The document must stay open until it is detached.
  void Attach(CDocument* document);
  void Detach();

  // The painted page, or null when it could not be set up: it has no area, or there is no memory for it.
  BSE::CObjectPtr<CImageRenderer> RenderPage(const CPage& page);
  // False when the page painted last has reached the limit of its work or of nesting. Reporting that is the caller's.
  bool IsLastPageWhole() const { return m_isLastPageWhole; }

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
  // A page as it will be seen: its box, the rotation in degrees, and the part of the page that the bitmap shows.
  struct SPageSetup {
    BSE::CRect box;
    int rotation = 0;
    int width = 0;  // in pixels
    int height = 0;
    BSE::CRect target;
  };

  bool SetUpGeometry(const CPage& page, SPageSetup& setup);
  void LimitSize(SPageSetup& setup);
  BSE::CObjectPtr<CImageRenderer> CreatePageRenderer(const CPage& page, const SPageSetup& setup);
  void PlacePage(CImageRenderer& renderer, const SPageSetup& setup) const;
  void TrimCaches();
  void ForgetUnfinished();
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
};

}  // namespace PDF

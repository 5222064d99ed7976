// What rendering keeps for an open document, and the making of its pages.
//
// There is one for each converter. It holds fonts, colour transforms and decoded images from page to page, each kind
// within a bound, and lets go of all of them when the document is detached.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include <ft2build.h>
#include FT_FREETYPE_H

#include "bse/geometry.h"
#include "bse/object.h"
#include "pdf/object/object.h"
#include "render/page/image_cache.h"
#include "render/page/transparency.h"
#include "render/raster/color_transform.h"

namespace BSE {
class IErrorContext;
}

namespace PDF {

class CDocument;
class CFont;
class CFontFace;
class CImageRenderer;
class CImageRendererFont;
class CImageRendererParams;
class CInstalledFont;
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

  // Puts the size, resolution and placement that the page would be rendered with into the parameters. False for a page
  // without area.
  bool ComputePageGeometry(const CPage& page);

  CDocument* GetDocument() const { return m_document; }
  CImageRendererParams& GetParams() const { return m_params; }
  BSE::IErrorContext* GetErrorContext() const;
  REN::CColorTransformCache& GetColorTransforms() { return m_colorTransforms; }
  CImageCache& GetImages() { return m_images; }
  FT_Library GetFreeType() const { return m_freeType; }

  // Null when there is no program for the font at all. Valid until the page is complete.
  CImageRendererFont* GetFont(CFont* font);
  // The face of an installed font, shared by all fonts that it replaces; null when it cannot be opened.
  std::shared_ptr<CFontFace> GetInstalledFace(const BSE::CObjectPtr<CInstalledFont>& font);
  // Fonts that were made for single fonts of this document live here.
  std::vector<BSE::CObjectPtr<CInstalledFont>>& GetMadeFonts() { return m_madeFonts; }

  // How deep content lies within other content (see BSE::CNesting).
  int& GetNesting() { return m_nesting; }

  // Left on form XObjects that hidden stamps consist of.
  static constexpr int kStampMark = 0x7FFFFFFF;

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
  BSE::CObjectPtr<CImageRenderer> SetUpPage(const CPage& page, const SPageSetup& setup);
  void PaintAnnotations(CImageRenderer& renderer, const CPage& page, const SPageSetup& setup);
  void MarkStamps();
  void TrimCaches();
  void TraceUnsupportedFeatures(unsigned features) const;

  CImageRendererParams& m_params;
  CDocument* m_document = nullptr;
  FT_Library m_freeType = nullptr;
  std::unordered_map<CFont*, std::unique_ptr<CImageRendererFont>> m_fonts;
  std::vector<BSE::CObjectPtr<CInstalledFont>> m_madeFonts;
  struct SInstalledFace {
    BSE::CObjectPtr<CInstalledFont> font;  // keeps the key from being used for something else
    std::shared_ptr<CFontFace> face;
  };
  std::unordered_map<const CInstalledFont*, SInstalledFace> m_installedFaces;
  REN::CColorTransformCache m_colorTransforms;
  CImageCache m_images;
  CTransparencyScan m_transparency;
  bool m_stampsMarked = false;
  int m_nesting = 0;
  unsigned m_pageCounter = 0;
};

}  // namespace PDF

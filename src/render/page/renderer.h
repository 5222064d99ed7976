// Paints content into one raster: the page, or a raster of its own for a transparency group, a soft mask, a pattern
// cell or a Type 3 glyph.
//
// The interpreter of content streams drives it. Each kind of painting (one paint_*.cpp for each) ends in the same way:
// a shape in device pixels and a colour generator are handed to the drawing surface, which has been told the clip and
// how to composite.
#pragma once

#include <vector>

#include "bse/object.h"
#include "pdf/color/default_color_spaces.h"
#include "pdf/document/resources.h"
#include "pdfdoc/interpreter/graphics_operators.h"
#include "render/page/grid_fit.h"
#include "render/page/paint_cache.h"
#include "render/page/soft_mask.h"
#include "render/page/transfer_table.h"
#include "render/paint/drawing_surface.h"
#include "render/path/vertex_source.h"
#include "render/raster/clip_path.h"

namespace PDF {

class CCodec;
class CColorSpace;
class CImageRendererDocument;
class CImageRendererFont;
class CImageRendererResources;
struct CRendererImage;
struct SDecodedImage;
struct SGlyph;
struct SGlyphStyle;
struct STextRun;

class CImageRenderer final : public BSE::CObject, public PDFDOC::IGraphicsOperators {
public:
  static constexpr int LargestRaster = 32768;  // pixels along each side

  // What a renderer paints on.
  struct STarget {
    CColorSpace* colorSpace = nullptr;
    // The pixels that the raster stands for, in the device space of whoever wants it. That space is the renderer's user
    // space to begin with.
    BSE::CIntRect pixels;
    REN::SGroupKind kind;
    REN::CTransparentSurface* backdrop = nullptr;  // what lies under the pixels, for groups that are not isolated
  };

  // Null when there are no pixels, or no memory for them (which is reported).
  static BSE::CObjectPtr<CImageRenderer> Create(CImageRendererDocument& document, const STarget& target);
  ~CImageRenderer() override;

  // Writes the raster as one page. The parameters are adapted to the codec.
  bool WritePage(CCodec* codec);
  // The raster in the format of the parameters, in memory of the image's own. After false the image is as it was.
  bool GetImage(CRendererImage& image);

  // Interprets content with this renderer as its painter, under the present matrix and clip; both are as before
  // afterwards. Content that is nested too deeply is left out.
  // `initial` is the state that the content inherits, and `matrix` leads from its space to the one of that state.
  void Interpret(BSE::IStream* content, CResources resources, const PDFDOC::CGraphicsState* initial = nullptr,
                 bool colored = true, const BSE::CMatrix& matrix = BSE::CMatrix());

  // Puts matrix, clip and saved states back when it ends, whatever happened meanwhile.
  class CStateScope;
  // For those who run an interpreter themselves: comes before it, within such a scope.
  void BeginContent(const CResources& resources);

  // Without alpha, paint is opaque whatever its opacity, soft mask and blend mode say.
  enum ECompositingMode { WithAlpha, WithoutAlpha };
  void SetCompositingMode(int mode) { m_ignoresAlpha = mode == WithoutAlpha; }

  // Back to a saved level: 0 is the raster itself, 1 the page in its place.
  void ResetState(int level);
  void ClipToRect(const BSE::CRect& rect);  // in user space
  bool IsClipEmpty() const { return m_state.clip->IsEmpty(); }
  // User space to device pixels.
  const BSE::CMatrix& GetTransformation() const { return m_state.matrix; }

  REN::CTransparentSurface* GetRaster() const { return m_surface->GetSurface(); }
  BSE::CIntRect GetBounds() const { return {0, 0, GetRaster()->GetWidth(), GetRaster()->GetHeight()}; }
  // The pixels of all that the raster is a part of: its own, unless a rectangle of user space is set.
  const BSE::CRect& GetWholeArea() const { return m_wholeArea; }
  void SetWholeArea(const BSE::CRect& rect) { m_state.matrix.TransformRect(m_wholeArea = rect); }
  EREI::CColGenFactory& GetFactory() const { return m_surface->GetFactory(); }
  CImageRendererDocument& GetDocument() const { return m_document; }
  CColorSpace* GetBlendingColorSpace() const { return m_colorSpace; }
  // Those of the content that is being painted.
  const CDefaultColorSpaces& GetDefaultColorSpaces() const { return m_defaultSpaces; }

  // The paint that stands in for patterns and shadings that cannot be painted.
  EREI::CColGenPtr CreateMidGray() const;

  // 0x10: the content saved more graphics states than there are levels.
  unsigned GetUnsupportedFeatures() const { return m_unsupportedFeatures; }
  // The shape of a glyph is painted: images keep their own resolution and their exact place.
  void SetShapeOnly() {
    m_shapeOnly = true;
    m_fillFitter.SetGlyph(m_wholeArea);
  }

  // The painter's interface.
  void SaveGraphicsState() override;
  void RestoreGraphicsState() override;
  void ConcatMatrix(const BSE::CMatrix& matrix) override;
  void SetSoftMask(CResources&, const CObjectPtr&, const PDFDOC::CGraphicsState&) override {}
  void PaintPath(CResources& resources, const BSE::CPath& path, const PDFDOC::CPaintParameters& fill, bool evenOddFill,
                 const PDFDOC::CPaintParameters& stroke, double flatness, double smoothness,
                 const PDFDOC::CLineParameters& line, bool clip, bool evenOddClip,
                 const PDFDOC::CRenderingParameters& rendering) override;
  void PaintImage(CResources& resources, CImage& image, bool overprint, const PDFDOC::CRenderingParameters& rendering,
                  bool inlineImage, double alpha) override;
  void PaintImageMask(CResources& resources, CImage& image, const PDFDOC::CPaintParameters& paint,
                      const PDFDOC::CRenderingParameters& rendering, bool inlineImage, double smoothness) override;
  void PaintForm(CResources& resources, const CObjectPtr& form, const PDFDOC::CGraphicsState& state) override;
  void PaintTransparencyGroup(CResources& resources, const CObjectPtr& form, const PDFDOC::CGraphicsState& state,
                              bool overprint, const PDFDOC::CRenderingParameters& rendering, double alpha) override;
  void PaintShading(CResources& resources, const CObjectPtr& shading, bool overprint,
                    const PDFDOC::CRenderingParameters& rendering, double alpha, double smoothness) override;
  void BeginText(bool knockout) override;
  void EndText() override;
  void ShowText(CResources& resources, const PDFDOC::CGraphicsState& state, const COperand* elements, int count,
                const BSE::CMatrix& textMatrix, double flatness, double smoothness, const PDFDOC::CTextParameters& text,
                const PDFDOC::CPaintParameters& fill, const PDFDOC::CPaintParameters& stroke,
                const PDFDOC::CLineParameters& line, bool clip, const PDFDOC::CRenderingParameters& rendering) override;
  void EndContent(const PDFDOC::CGraphicsState&) override {}

private:
  struct SState {
    BSE::CMatrix matrix;   // user space to device pixels
    double pixelSize = 1;  // the length of a device pixel in user space
    BSE::CObjectPtr<REN::CClipPath> clip;
  };

  CImageRenderer(CImageRendererDocument& document, const STarget& target, REN::CTransparentSurface* raster);

  bool HasOption(unsigned options) const;  // any of these bits of the second option word
  // The pixels that a box in user space touches within the clip.
  BSE::CIntRect GetVisiblePixels(BSE::CRect box, const BSE::CMatrix& toDevice) const;
  BSE::CIntRect GetClipPixels() const { return BSE::CIntRect::Around(m_state.clip->GetBox()); }
  // Whether there is something to paint with.
  bool Prepare(CPaintCache& cache, const PDFDOC::CPaintParameters& paint);
  // Tells the surface how the next fills land on it. They must stay within the area.
  void SetCompositing(CResources& resources, const PDFDOC::CRenderingParameters& rendering, double alpha,
                      const BSE::CIntRect& area);

  // Paths, in user space, under the compositing that was set last (paint_path.cpp).
  bool FitsPaths() const;
  void Fit(REN::CPathStream& path, EGridFit fit, bool evenOdd) const;
  BSE::CIntRect GetPathPixels(const BSE::CPath& path, double reach) const;
  void Fill(const BSE::CPath& path, bool evenOdd, bool widen, EREI::CColGen* generator);
  void Stroke(REN::IVertexSource& path, const PDFDOC::CLineParameters& line, double width, EREI::CColGen* generator);
  // The box of the clip. Where only the raster ends it, it reaches on over the whole area.
  BSE::CRect GetVisibleArea() const;
  void FitStroke(REN::CPathStream& outline, const PDFDOC::CLineParameters& line, double width, bool isInPixels) const;
  void Clip(const BSE::CPath& path, bool evenOdd);
  // Brings a clip that is a rectangle to whole pixels, so that what is cut to neighbouring ones meets without a seam.
  void FitClip(EGridFit fit);
  // Clips to a box in user space; an upright one, and the clip so far, grow to the pixels that they touch.
  void ClipToPixelsAround(const BSE::CRect& rect);

  // Images (paint_image.cpp). The matrix takes the unit square to the device.
  BSE::CMatrix GetImageMatrix() const;
  SDecodedImage Decode(CImage& image, const BSE::CMatrix& matrix, const BSE::CIntRect& area) const;
  unsigned GetImageMode(bool interpolate) const;  // REN::EImageMode flags
  void FillUnitSquare(const BSE::CMatrix& matrix, EREI::CColGen* generator);

  // Forms (paint_form.cpp).
  void DrawForm(CResources& resources, const CObjectPtr& form, const PDFDOC::CGraphicsState& state, bool isIsolated);
  bool CanPaintInPlace(const STarget& group, bool isIsolated, bool blends) const;
  BSE::CObjectPtr<CImageRenderer> DrawGroup(const STarget& target, const CObjectPtr& form, const CResources& resources,
                                            const PDFDOC::CGraphicsState& state);

  // Text (paint_text.cpp).
  SGlyphStyle GetGlyphStyle(const CImageRendererFont& font, const BSE::CMatrix& emToDevice, double size) const;
  void ShowBitmaps(const STextRun& run, const SGlyphStyle& style);
  void ShowOutlines(const STextRun& run);
  void PaintOutline(const STextRun& run, const BSE::CPath& outline, const BSE::CMatrix& toUser);
  void ShowType3Text(const STextRun& run, CResources& resources, const PDFDOC::CGraphicsState& state,
                     const PDFDOC::CRenderingParameters& rendering);
  void PaintGlyph(const SGlyph& glyph, const BSE::CPoint& origin);

  CImageRendererDocument& m_document;
  BSE::CObjectPtr<EREI::CTransparentSurface> m_surface;
  CColorSpace* m_colorSpace;

  SState m_state;
  std::vector<SState> m_saved;

  BSE::CObjectPtr<CImageRendererResources> m_patterns;  // of the content that is being painted
  CDefaultColorSpaces m_defaultSpaces;
  CPaintCache m_fill;
  CPaintCache m_stroke;
  CSoftMaskCache m_softMasks;
  CTransferTable m_transfer;

  CFillFitter m_fillFitter;
  REN::CRecentClips m_recentClips;
  REN::CPathStream m_textClip;
  bool m_textClipPending = false;
  bool m_shapeOnly = false;
  BSE::CRect m_wholeArea;
  bool m_ignoresAlpha = false;
  unsigned m_unsupportedFeatures = 0;
};

class CImageRenderer::CStateScope {
public:
  explicit CStateScope(CImageRenderer& renderer);
  ~CStateScope();
  CStateScope(const CStateScope&) = delete;
  CStateScope& operator=(const CStateScope&) = delete;

private:
  CImageRenderer& m_renderer;
  SState m_state;
  size_t m_level;
  BSE::CObjectPtr<CImageRendererResources> m_patterns;
  CDefaultColorSpaces m_defaultSpaces;
};

}  // namespace PDF

// Paints content into one raster: the page, or a raster of its own for a transparency group, a soft mask, a pattern
// cell or a Type 3 glyph.
//
// The interpreter of content streams drives it. Each kind of painting ends in the same way: a shape in device pixels
// and a colour generator are handed to the drawing surface, which has been told the clip and how to composite.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "bse/object.h"
#include "pdfdoc/graphics_operators.h"
#include "render/page/paint_cache.h"
#include "render/raster/drawing_surface.h"
#include "render/raster/vertex_source.h"

namespace PDF {

class CCodec;
class CColorSpace;
class CImageRendererDocument;
class CImageRendererFont;
class CImageRendererResources;
class CRendererSoftMask;
struct SGlyphBitmap;
struct SGlyphStyle;

class CImageRenderer final : public BSE::CObject, public PDFDOC::IGraphicsOperators {
public:
  // How the area to be painted is brought to the raster's pixels.
  enum class EPlacement {
    eClamped,       // its lower left pixel becomes (0, 0) unless it lies left of or below the raster behind it: pages,
                    // groups
    eUntranslated,  // without the matrix' own translation: glyphs, which are painted in many places
    eRounded,       // from the nearest whole pixel on: pattern cells
  };

  struct STarget {
    CColorSpace* colorSpace = nullptr;
    BSE::CRect area;  // in the space that the matrix maps to device pixels
    BSE::CMatrix matrix;
    EPlacement placement = EPlacement::eClamped;
    int width = 0;  // 0: as large as the area
    int height = 0;
    REN::SGroupKind kind;
    REN::CTransparentSurface* backdrop = nullptr;  // with kind.hasBackdrop: what lies under the raster,
    int backdropX = 0;                             // whose first pixel is this one of the backdrop
    int backdropY = 0;
  };

  // Rasters beyond 32,768 pixels are made smaller, with everything on them. Null when there is no memory for the
  // raster.
  static BSE::CObjectPtr<CImageRenderer> Create(CImageRendererDocument& document, const STarget& target);
  ~CImageRenderer() override;

  // Writes the raster as one page. The parameters are adapted to what the codec's format can hold.
  bool WritePage(CCodec* codec);

  // Interprets content with this renderer as its painter; false when a fault in the content ended it early. Nothing
  // happens beyond the nesting limit.
  bool Interpret(BSE::IStream* content, const CObjectPtr& resources, const PDFDOC::CGraphicsState* initial = nullptr,
                 bool colored = true, const BSE::CMatrix& matrix = BSE::CMatrix());

  // Back to a saved level, whatever the content left open: 0 is the raster itself, 1 the page in its place.
  void ResetState(int level);
  void ClipToRect(const BSE::CRect& rect);  // in user space
  bool IsClipEmpty() const { return m_state.clip->IsEmpty(); }

  EREI::CTransparentSurface& GetSurface() { return *m_surface; }
  REN::CTransparentSurface* GetRaster() const { return m_surface->GetSurface(); }
  CImageRendererDocument& GetDocument() const { return m_document; }
  CColorSpace* GetBlendingColorSpace() const { return m_colorSpace; }
  // From the space of the target's matrix to the raster.
  const BSE::CMatrix& GetDeviceMatrix() const { return m_deviceMatrix; }
  // User space to device pixels.
  const BSE::CMatrix& GetTransformation() const { return m_state.matrix; }
  void SetTransformation(const BSE::CMatrix& matrix);
  const REN::CClipPath& GetClip() const { return *m_state.clip; }

  // The paint that stands in for patterns and shadings that cannot be painted.
  EREI::CColGenPtr CreateMidGray();

  // 0x10: the content saved more graphics states than there are levels.
  unsigned GetUnsupportedFeatures() const { return m_unsupportedFeatures; }
  void SetBilevelThreshold(unsigned char threshold) { m_bilevelThreshold = threshold; }
  // While the shape of a glyph is painted, images keep their own resolution.
  void SetShapeOnly(bool shapeOnly) { m_shapeOnly = shapeOnly; }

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

  // The length of a device pixel in the units of the space that the matrix maps to the device.
  static double GetPixelSize(const BSE::CMatrix& matrix);

private:
  struct SState {
    BSE::CMatrix matrix;  // user space to device pixels
    double pixelSize = 1;
    BSE::CObjectPtr<REN::CClipPath> clip;
  };

  // Rounding of axis-aligned rectangles to whole pixels.
  enum class EFit { eNone, eUsual, eRounded, eOutward };

  CImageRenderer(CImageRendererDocument& document, const STarget& target, const BSE::CMatrix& matrix, int width,
                 int height);

  // Tells the surface how the next fills land on it.
  void SetCompositing(CResources& resources, const PDFDOC::CRenderingParameters& rendering, double alpha);
  const unsigned char* GetTransferTable(const PDFDOC::CRenderingParameters& rendering);
  // The soft mask of the state for this raster, or null. It stays valid until the next call.
  const REN::CSoftMask* GetSoftMask(CResources& resources, const PDFDOC::CRenderingParameters& rendering);

  // Grid fitting, which options switch on. The path is rewritten in place.
  EFit GetFit(EFit wanted) const;
  bool FitsPolygons() const;
  void Fit(REN::CPathStream& path, EFit fit, bool evenOdd) const;

  // These paint under the compositing that was set last. Paths are in user space unless they say otherwise.
  void Fill(const BSE::CPath& path, bool evenOdd, bool widen);
  void Stroke(REN::IVertexSource& path, const PDFDOC::CLineParameters& line, double width);
  void FillDevicePath(REN::IVertexSource& path, bool evenOdd, const CPaintCache& paint);
  void Clip(const BSE::CPath& path, bool evenOdd);
  void FillUnitSquare(EREI::CColGen* generator);

  unsigned GetImageMode(bool interpolate) const;  // REN::EImageMode flags

  SGlyphStyle GetGlyphStyle(CImageRendererFont& font, const BSE::CMatrix& matrix, double size) const;
  void PaintGlyph(const SGlyphBitmap& glyph, const BSE::CPoint& origin);
  void ShowType3Text(CResources& resources, const PDFDOC::CGraphicsState& state, CImageRendererFont& font,
                     const COperand* elements, int count, const BSE::CMatrix& textMatrix,
                     const PDFDOC::CTextParameters& text, const PDFDOC::CPaintParameters& fill,
                     const PDFDOC::CRenderingParameters& rendering);
  bool IsHiddenStamp(const CObjectPtr& form) const;

  CImageRendererDocument& m_document;
  BSE::CObjectPtr<EREI::CTransparentSurface> m_surface;
  CColorSpace* m_colorSpace;
  BSE::CMatrix m_deviceMatrix;

  SState m_state;
  std::vector<SState> m_saved;
  int m_refusedSaves = 0;

  // What the current paints are painted with. A form starts from those of its surroundings.
  CPaintCache m_fill;
  CPaintCache m_stroke;
  BSE::CObjectPtr<CImageRendererResources> m_patterns;

  std::unique_ptr<CRendererSoftMask> m_softMask;
  std::array<CObjectPtr, 4> m_transferFunctions;
  std::vector<unsigned char> m_transferTable;

  REN::CPathStream m_textClip;
  bool m_textClipPending = false;
  bool m_shapeOnly = false;
  unsigned char m_bilevelThreshold = 181;
  unsigned m_unsupportedFeatures = 0;
};

}  // namespace PDF

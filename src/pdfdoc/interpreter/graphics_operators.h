// What a painter implements to draw page content: the interpreter resolves resources, keeps the graphics state and
// builds paths; the painter keeps the transformation and paints.
//
// Order of calls: BeginText and EndText alternate, ConcatMatrix never comes inside a text object, and when the content
// ends normally every SaveGraphicsState has had its RestoreGraphicsState before EndContent. A run that an error in the
// content has stopped ends without these closing calls.
//
// All records are lent for the length of the call. A paint without a colour space is not to be painted.
#pragma once

#include "pdfdoc/interpreter/graphics_state.h"

namespace BSE {
class CPath;
}
namespace PDF {
class CImage;
class CResources;
struct COperand;
}  // namespace PDF

namespace PDFDOC {

class IGraphicsOperators {
public:
  virtual ~IGraphicsOperators() = default;

  virtual void SaveGraphicsState() = 0;
  virtual void RestoreGraphicsState() = 0;
  // The matrix applies before the present transformation.
  virtual void ConcatMatrix(const BSE::CMatrix& matrix) = 0;
  // A soft mask (null for none) is about to become part of the state.
  virtual void SetSoftMask(PDF::CResources& resources, const PDF::CObjectPtr& softMask,
                           const CGraphicsState& state) = 0;

  // Fills, strokes and clips, in this order. Also called with neither paint, when a path only clips or is dropped.
  // smoothness is -1 unless a shading pattern paints.
  virtual void PaintPath(PDF::CResources& resources, const BSE::CPath& path, const CPaintParameters& fill,
                         bool evenOddFill, const CPaintParameters& stroke, double flatness, double smoothness,
                         const CLineParameters& line, bool clip, bool evenOddClip,
                         const CRenderingParameters& rendering) = 0;

  virtual void PaintImage(PDF::CResources& resources, PDF::CImage& image, bool overprint,
                          const CRenderingParameters& rendering, bool inlineImage, double alpha) = 0;
  virtual void PaintImageMask(PDF::CResources& resources, PDF::CImage& image, const CPaintParameters& paint,
                              const CRenderingParameters& rendering, bool inlineImage, double smoothness) = 0;

  // The painter interprets the form's content with an interpreter of its own.
  virtual void PaintForm(PDF::CResources& resources, const PDF::CObjectPtr& form, const CGraphicsState& state) = 0;
  virtual void PaintTransparencyGroup(PDF::CResources& resources, const PDF::CObjectPtr& form,
                                      const CGraphicsState& state, bool overprint,
                                      const CRenderingParameters& rendering, double alpha) = 0;
  // The shading is null when the resources don't have it.
  virtual void PaintShading(PDF::CResources& resources, const PDF::CObjectPtr& shading, bool overprint,
                            const CRenderingParameters& rendering, double alpha, double smoothness) = 0;

  virtual void BeginText(bool knockout) = 0;
  virtual void EndText() = 0;
  // Shows strings, with numbers that move the text position between them (as in a TJ array). The state is where the
  // glyph procedures of a Type 3 font start from; copy it only then.
  virtual void ShowText(PDF::CResources& resources, const CGraphicsState& state, const PDF::COperand* elements,
                        int count, const BSE::CMatrix& textMatrix, double flatness, double smoothness,
                        const CTextParameters& text, const CPaintParameters& fill, const CPaintParameters& stroke,
                        const CLineParameters& line, bool clip, const CRenderingParameters& rendering) = 0;

  virtual void EndContent(const CGraphicsState& state) = 0;
};

}  // namespace PDFDOC

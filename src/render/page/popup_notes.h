// Draws open pop-up annotations as note windows.
#pragma once

#include "bse/geometry.h"
#include "doc/color.h"

namespace BSE {
// Declares a painter that is bound to one renderer and one page rotation for its whole life and is
// then handed pop-ups one at a time; the private steps for window, fills, outlines, text lines and
// connector share that renderer.
class CPath;
}
namespace PDF {

class CColorSpace;
class CImageRenderer;
class CMarkupAnnotation;
class CPopupAnnotation;
class CTextString;

class CPopupNotePainter {
public:
  // Notes stand upright although the page is shown turned by `rotation` degrees.
  CPopupNotePainter(CImageRenderer& renderer, int rotation) : m_renderer(renderer), m_rotation(rotation) {}

  void Paint(const CPopupAnnotation& popup);
  // Static, so the question can be asked before there is a renderer.
  static bool HasColor(const CPopupAnnotation* popup);

private:
  void PaintWindow(const BSE::CRect& rect, const CMarkupAnnotation* note, const DOC::CColor& color);
  void FillRect(double x, double y, double width, double height, const DOC::CColor& color, double alpha);
  void StrokePath(const BSE::CPath& path, const DOC::CColor& color, double width);
  void ShowLine(const CTextString& text, const char16_t* font, double x, double y);
  void Connect(const BSE::CRect& note, const BSE::CMatrix& noteMatrix, const BSE::CRect& parent,
               const DOC::CColor& color);
  CColorSpace* GetColorSpace(const DOC::CColor& color) const;

  // Referred to, not owned: it must outlive the painter.
  CImageRenderer& m_renderer;
  int m_rotation;
  DOC::CColor m_textColor;
};

}  // namespace PDF

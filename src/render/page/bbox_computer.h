// Finds out which area a piece of content would paint, without painting it.
//
// The result is never too small, but may be too large: text counts with its font's full height, forms with their box.
// Content that paints wherever it is allowed to (shadings, Type 3 text) has no extent of its own.
#pragma once

#include <vector>

#include "pdfdoc/interpreter/graphics_operators.h"

namespace BSE {
template <class T>
class IBasicStream;
using IStream = IBasicStream<unsigned char>;
}  // namespace BSE

namespace PDF {

class CImageRendererDocument;

class CBBoxComputer final : public PDFDOC::IGraphicsOperators {
public:
  explicit CBBoxComputer(CImageRendererDocument& document) : m_document(document) {}

  // Runs the content. False when it has no extent of its own, and beyond the nesting limit.
  bool Measure(BSE::IStream* content, const CObjectPtr& resources, bool colored);

  bool PaintsNothing() const { return m_isEmpty; }
  // In the space of the content. Hairlines have no width here, though they are painted a pixel wide.
  const BSE::CRect& GetBox() const { return m_box; }
  // Text was shown: its extent is an estimate.
  bool HasText() const { return m_hasText; }

  void SaveGraphicsState() override { m_saved.push_back(m_matrix); }
  void RestoreGraphicsState() override;
  void ConcatMatrix(const BSE::CMatrix& matrix) override { m_matrix.Concat(matrix); }
  void SetSoftMask(CResources&, const CObjectPtr&, const PDFDOC::CGraphicsState&) override {}
  void PaintPath(CResources&, const BSE::CPath& path, const PDFDOC::CPaintParameters& fill, bool,
                 const PDFDOC::CPaintParameters& stroke, double, double, const PDFDOC::CLineParameters& line, bool,
                 bool, const PDFDOC::CRenderingParameters&) override;
  void PaintImage(CResources&, CImage&, bool, const PDFDOC::CRenderingParameters&, bool, double) override {
    AddUnitSquare();
  }
  void PaintImageMask(CResources&, CImage&, const PDFDOC::CPaintParameters&, const PDFDOC::CRenderingParameters&, bool,
                      double) override {
    AddUnitSquare();
  }
  void PaintForm(CResources&, const CObjectPtr& form, const PDFDOC::CGraphicsState&) override { AddForm(form); }
  void PaintTransparencyGroup(CResources&, const CObjectPtr& form, const PDFDOC::CGraphicsState&, bool,
                              const PDFDOC::CRenderingParameters&, double) override {
    AddForm(form);
  }
  void PaintShading(CResources&, const CObjectPtr&, bool, const PDFDOC::CRenderingParameters&, double,
                    double) override {
    m_isUnlimited = true;
  }
  void BeginText(bool) override {}
  void EndText() override {}
  void ShowText(CResources&, const PDFDOC::CGraphicsState&, const COperand* elements, int count,
                const BSE::CMatrix& textMatrix, double, double, const PDFDOC::CTextParameters& text,
                const PDFDOC::CPaintParameters&, const PDFDOC::CPaintParameters&, const PDFDOC::CLineParameters&, bool,
                const PDFDOC::CRenderingParameters&) override;
  void EndContent(const PDFDOC::CGraphicsState&) override {}

private:
  void Add(BSE::CRect box, const BSE::CMatrix& matrix);
  void AddUnitSquare() { Add(BSE::CRect(0, 0, 1, 1), m_matrix); }
  void AddForm(const CObjectPtr& form);

  CImageRendererDocument& m_document;
  BSE::CMatrix m_matrix;
  std::vector<BSE::CMatrix> m_saved;
  BSE::CRect m_box;
  bool m_isEmpty = true;
  bool m_isUnlimited = false;
  bool m_hasText = false;
};

}  // namespace PDF

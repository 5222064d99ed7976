// Measures what the procedure of a Type 3 glyph paints. Forms count with their boxes, and clipping does not count.
#pragma once

#include "bse/path.h"
#include "pdf/content/read/content_parser.h"

namespace PDF {

class CCharProcBBoxComputer : public CContentParser {
public:
  CCharProcBBoxComputer(CDocument* document, BSE::IStream* content)
      : CContentParser(document, content, {0, 0, 1, 1}, 0) {}

  // In glyph space. It always holds the origin.
  const BSE::CRect& GetGlyphBox() const { return m_glyphBox; }

protected:
  // A parser made here for other content measures as well, where the base method would make a
  // plain one. Box and rotation are dropped because the constructor fixes both.
  std::unique_ptr<CContentParser> CreateParser(CDocument* document, BSE::IStream* content, const BSE::CRect& box,
                                               int rotation) override {
    return std::make_unique<CCharProcBBoxComputer>(document, content);
  }

  void OnMoveTo(double x, double y) override { m_path.MoveTo(x, y); }
  void OnLineTo(double x, double y) override { m_path.LineTo(x, y); }
  void OnCurveTo(double x1, double y1, double x2, double y2, double x3, double y3) override {
    m_path.Bezier3To(x1, y1, x2, y2, x3, y3);
  }
  void OnRectangle(double x, double y, double width, double height) override { m_path.AddRect(x, y, width, height); }
  // A path that is ended unpainted adds nothing. Hidden paths come here too, as
  // CContentParser::Paint swaps painting for OnEndPath when the content is not visible.
  void OnEndPath() override { m_path.ClearVertices(); }
  void OnStroke() override { AddPath(true); }
  void OnFill() override { AddPath(false); }
  void OnFillStroke() override { AddPath(true); }

  // An image fills the unit square of user space, whatever its size in pixels, so neither the
  // object nor the name is looked up.
  void OnInlineImage(const CObjectPtr& image) override { AddBox({0, 0, 1, 1}, false); }
  void OnImage(const char* name) override { AddBox({0, 0, 1, 1}, false); }
  void OnForm(const char* name) override;
  void OnShowString(const COperand& string) override;

private:
  void AddPath(bool isStroked);
  void AddBox(BSE::CRect box, bool isStroked);  // of user space

  BSE::CRect m_glyphBox;
  BSE::CPath m_path;
};

}  // namespace PDF

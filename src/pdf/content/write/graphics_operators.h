// Drawing calls that are kept for later: each holds its arguments, and makes its call when it is written. Paths,
// paints, strokes and fonts are borrowed.
#pragma once

#include "pdf/content/write/graphics.h"

namespace PDF {

// The common base lets a list of mixed calls be replayed in order through Write. Writing changes
// nothing in the operator itself, so one can be written several times, also to different builders.
// The borrowed objects must live until the last Write, and beyond it as long as the builder may
// compare against them.
class COperator {
public:
  virtual ~COperator() = default;
  virtual void Write(CGraphics& graphics) = 0;
};

// Needs a matching CRestoreOperator later in the same list, or what follows is drawn in the inner
// state.
class CSaveOperator : public COperator {
public:
  void Write(CGraphics& graphics) override { graphics.Save(); }
};

class CRestoreOperator : public COperator {
public:
  void Write(CGraphics& graphics) override { graphics.Restore(); }
};

// Holds the matrix by value. It multiplies onto the matrix in force, so its place among the other
// operators matters.
class CTransformOperator : public COperator {
public:
  explicit CTransformOperator(const BSE::CMatrix& matrix) : m_matrix(matrix) {}
  void Write(CGraphics& graphics) override { graphics.Transform(m_matrix); }

private:
  BSE::CMatrix m_matrix;
};

class CFillOperator : public COperator {
public:
  CFillOperator(CPath* path, CPaint* paint) : m_path(path), m_paint(paint) {}
  void Write(CGraphics& graphics) override { graphics.DrawFill(m_path, m_paint); }

private:
  CPath* m_path;
  CPaint* m_paint;
};

// Draws without clipping, as DrawStroke's last argument is left at its default. The const flag
// makes the operator unassignable, so it is best held by pointer.
class CStrokeOperator : public COperator {
public:
  CStrokeOperator(CPath* path, CStroke* stroke, CPaint* paint, bool flag = false)
      : flag(flag), m_path(path), m_stroke(stroke), m_paint(paint) {}
  void Write(CGraphics& graphics) override { graphics.DrawStroke(m_path, m_stroke, m_paint); }

  const bool flag;  // the caller's own; it is not written

private:
  CPath* m_path;
  CStroke* m_stroke;
  CPaint* m_paint;
};

// Takes the stroke paint before the fill paint; both have one type, so a swap would compile.
class CStrokeAndFillOperator : public COperator {
public:
  CStrokeAndFillOperator(CPath* path, CStroke* stroke, CPaint* strokePaint, CPaint* fillPaint, bool flag = false)
      : flag(flag), m_path(path), m_stroke(stroke), m_strokePaint(strokePaint), m_fillPaint(fillPaint) {}
  void Write(CGraphics& graphics) override { graphics.DrawFillStroke(m_path, m_stroke, m_strokePaint, m_fillPaint); }

  const bool flag;  // the caller's own; it is not written

private:
  CPath* m_path;
  CStroke* m_stroke;
  CPaint *m_strokePaint, *m_fillPaint;
};

// The clip can only narrow, and lasts until the enclosing saved state is restored; put it between
// a save and a restore.
class CClipOperator : public COperator {
public:
  explicit CClipOperator(CPath* path) : m_path(path) {}
  void Write(CGraphics& graphics) override { graphics.Clip(m_path); }

private:
  CPath* m_path;
};

// The image is held through its own CObjectPtr, while the paint is a borrowed pointer.
class CImageMaskOperator : public COperator {
public:
  CImageMaskOperator(const CObjectPtr& image, CPaint* paint) : m_image(image), m_paint(paint) {}
  void Write(CGraphics& graphics) override { graphics.DrawImage(m_image, m_paint); }

private:
  CObjectPtr m_image;
  CPaint* m_paint;
};

// The null paint matters just for an image mask, which then comes out in the default black.
class CImageOperator : public CImageMaskOperator {
public:
  explicit CImageOperator(const CObjectPtr& image) : CImageMaskOperator(image, nullptr) {}
};

class CTextOperator : public COperator {
public:
  // The order differs from DrawText's: here the stroke stands between the paints, and the size
  // comes before x and y. Write puts them back in DrawText's order.
  CTextOperator(CFont* font, const BSE::WChar* text, CPaint* fillPaint, CStroke* stroke, CPaint* strokePaint,
                double size, double x, double y)
      : m_font(font),
        m_text(text),
        m_fillPaint(fillPaint),
        m_strokePaint(strokePaint),
        m_stroke(stroke),
        m_size(size),
        m_position{x, y} {}
  void Write(CGraphics& graphics) override {
    graphics.DrawText(m_text, m_font, m_fillPaint, m_strokePaint, m_stroke, m_position.x, m_position.y, m_size);
  }

private:
  CFont* m_font;
  BSE::CWString m_text;
  CPaint *m_fillPaint, *m_strokePaint;
  CStroke* m_stroke;
  double m_size;
  BSE::CPoint m_position;
};

// Operators that only hold places in a list of them: they write nothing.
class CFormOperator : public COperator {
public:
  void Write(CGraphics&) override {}
};

class CSequenceOperator : public COperator {
public:
  void Write(CGraphics&) override {}

  // Pointers that aren't owned: destroying the sequence leaves the operators alone, and whoever
  // walks the list must write them.
  std::vector<COperator*> operators;
};

}  // namespace PDF

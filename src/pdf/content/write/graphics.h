// Builds the content of a page or a form from paths, paints and strokes that are objects of their own.
//
// Each drawing operation answers whether it has written. A null stroke or paint stands for the default: a black line of
// width 1. What is drawn with must outlive the builder's content, as all that the builder creates does.
#pragma once

#include <memory>
#include <optional>

#include "pdf/content/write/graphics_path.h"
#include "pdf/document/page.h"
#include "pdf/object/make.h"

namespace PDF {

class CFont;

// A piece of text with all that places it, in text space.
struct SPlacedText {
  std::u16string_view text;
  double x = 0, y = 0, size = 1;
  double horizontalScaling = 1, rise = 0, charSpacing = 0, wordSpacing = 0, leading = 0;
};

class CGraphics : public CGraphicsOutput {
public:
  // A builder with resources of its own, for EndPage or EndForm to place.
  explicit CGraphics(CDocument* document);
  // A builder with the resources of the page or form, which gets the content at the builder's end unless that was ended
  // before.
  CGraphics(const CPage& page, CDocument* document);
  CGraphics(const CForm& form, CDocument* document);
  ~CGraphics() override;

  // Appends the content to the page and adds the resources to its own. The content is delivered once: false afterwards.
  [[nodiscard]] bool EndPage(CPage* page);

  CPath* CreatePath(int capacity = 0) { return Own<CPath>(capacity); }
  CStroke* CreateStroke(int cap, int join, int dashCount, const double* dash, double width, double miterLimit,
                        double phase) {
    return Own<CStroke>(cap, join, dashCount, dash, width, miterLimit, phase);
  }
  CTransparency* CreateTransparency(bool alphaIsShape, int blendMode, double alpha) {
    return Own<CTransparency>(alphaIsShape, blendMode, alpha);
  }
  CPaint* CreatePaint(CColorSpace* space, const DOC::CColor& color, CTransparency* transparency) {
    return Own<CPaint>(space, color, transparency);
  }
  CPaint* CreateGrayPaint(CTransparency* transparency, double gray) {
    return CreatePaint(nullptr, {gray}, transparency);
  }
  CPaint* CreateRGBPaint(CTransparency* transparency, double r, double g, double b) {
    return CreatePaint(nullptr, {r, g, b}, transparency);
  }
  CPaint* CreateCMYKPaint(CTransparency* transparency, double c, double m, double y, double k) {
    return CreatePaint(nullptr, {c, m, y, k}, transparency);
  }
  CTilingPatternPaint* CreateTilingPatternPaint(const DOC::CColor& color, const CForm& form, double step) {
    return Own<CTilingPatternPaint>(GetDocument(), color, form, step);
  }
  CForm* CreateForm(const CObjectPtr& object) { return Own<CForm>(object); }

  bool Save();  // up to 49 levels
  bool Restore();
  bool Transform(const BSE::CMatrix& matrix);
  bool SetRenderingIntent(const char* name);
  bool SetSoftMask(const CObjectPtr& mask) { return SetParameters({{"SMask", mask}}); }
  bool SetTransfer(const CObjectPtr& function) { return SetParameters({{"TR", function}}); }
  bool SetTransfer2(const CObjectPtr& function) { return SetParameters({{"TR2", function}}); }
  bool SetBlackGeneration(const CObjectPtr& undercolorRemoval, const CObjectPtr& blackGeneration) {
    return SetParameters({{"BG2", blackGeneration}, {"UCR2", undercolorRemoval}});
  }
  bool SetOverprint(bool stroke, bool fill, int mode);

  // With `clip` the path also narrows the clipping path, by its fill rule.
  bool DrawStroke(CPath* path, CStroke* stroke, CPaint* paint, bool clip = false);
  bool DrawFill(CPath* path, CPaint* paint, bool clip = false);
  bool DrawFillStroke(CPath* path, CStroke* stroke, CPaint* strokePaint, CPaint* fillPaint, bool clip = false);
  bool Clip(CPath* path);

  bool DrawForm(const CObjectPtr& form, CStroke* stroke, CPaint* strokePaint, CPaint* fillPaint);
  bool DrawShading(const CObjectPtr& shading);
  // Into the unit square. The paint colours an image mask.
  bool DrawImage(const CObjectPtr& image, CPaint* paint);
  // An image that can't stand in content (masks, JBIG2, JPEG 2000, data not encoded yet) is drawn as an XObject.
  bool DrawInlineImage(const CObjectPtr& image, CPaint* paint);

  // At the origin in size 1, the low byte of each unit as its code.
  bool DrawLabel(const BSE::WChar* text, CFont* font, CPaint* paint);
  // Filled, stroked or both as the paints are given; without either, filled.
  bool DrawText(const BSE::WChar* text, CFont* font, CPaint* fillPaint, CPaint* strokePaint, CStroke* stroke, double x,
                double y, double size);
  bool DrawText(const SPlacedText& text, CFont* font, CStroke* stroke, CPaint* strokePaint, CPaint* fillPaint,
                int renderMode);

private:
  template <class T, class... Arguments>
  T* Own(Arguments&&... arguments) {
    m_owned.push_back(std::make_unique<T>(std::forward<Arguments>(arguments)...));
    return static_cast<T*>(m_owned.back().get());
  }
  void Use(CStroke* stroke) { (stroke ? *stroke : m_defaultStroke).Write(*this); }
  void UseForFill(CPaint* paint) { (paint ? *paint : m_defaultPaint).Write(*this, false); }
  void UseForStroke(CPaint* paint) { (paint ? *paint : m_defaultPaint).Write(*this, true); }
  bool SetParameters(CEntries entries);
  bool WritePath(CPath& path, bool clip, const char* open, const char* closed, bool hasRule);
  void WriteFont(CFont& font, double size);
  void WriteNoSpacing();
  bool EndText(std::string_view codes);

  std::vector<std::unique_ptr<CGraphicsResource>> m_owned;
  std::vector<SLastWritten> m_saved;
  std::optional<CPage> m_page;
  std::optional<CForm> m_form;
  CStroke m_defaultStroke;
  CPaint m_defaultPaint{nullptr, {0.0}, nullptr};
};

}  // namespace PDF

// Type 3 text, whose glyphs are pieces of content.
//
// A glyph that is a mere shape is drawn once in each size and direction and then painted like any other. One that
// brings its own colours is interpreted wherever it stands.
#include <algorithm>
#include <cmath>

#include "font/encoding/encoding.h"
#include "font/font.h"
#include "pdf/document/document.h"
#include "pdf/document/resources.h"
#include "pdfdoc/char_proc_type_parser.h"
#include "render/page/bbox_computer.h"
#include "render/page/patterns.h"
#include "render/page/renderer.h"
#include "render/page/renderer_document.h"
#include "render/page/renderer_font.h"
#include "render/page/text_layout.h"

namespace PDF {

namespace {

constexpr double kLargestGlyph = 1 << 20;  // device pixels of a shape that is kept

// Holds references to the document, the font and the resources, so it must not outlive them. The
// name is null if the font has no encoding, and then there is no procedure either.
class CType3Glyph {
public:
  CType3Glyph(CImageRendererDocument& document, CImageRendererFont& font, const CObjectPtr& resources, unsigned code)
      : m_document(document), m_font(font), m_resources(resources), m_code(code) {
    const CEncoding* encoding = font.GetFont().GetEncoding();
    m_name = encoding ? encoding->GetGlyphName(code) : nullptr;
  }

  CStreamPtr GetProcedure() const { return m_name ? m_font.GetFont().GetCharProc(m_name) : nullptr; }

  // The shape under a matrix without translation.
  CImageRendererFont::SType3Glyph Draw(const BSE::CMatrix& matrix) const;

private:
  bool FindBox(BSE::CRect& box, bool& isColored) const;

  CImageRendererDocument& m_document;
  CImageRendererFont& m_font;
  const CObjectPtr& m_resources;
  unsigned m_code;
  const char* m_name;
};

// False for glyphs without an extent: these cannot be drawn in advance.
bool CType3Glyph::FindBox(BSE::CRect& box, bool& isColored) const {
  isColored = true;
  double width = 0;
  BSE::CRect declared;
  PDFDOC::CCharProcTypeParser type(m_document.GetDocument(), GetProcedure());
  const bool isKnown = type.DetermineType(isColored, width, declared, true);
  // Glyphs that bring their own colours, or whose type cannot be told, leave here and are
  // interpreted in place.
  if (!isKnown || isColored) return false;
  CBBoxComputer extent(m_document);
  const bool isLimited = extent.Measure(GetProcedure(), m_resources, false);
  box = extent.GetBox();
  // The measured box is preferred. The declared one takes over if measuring found no limit, met
  // text or came out empty, provided that it has an extent itself.
  if ((!isLimited || extent.HasText() || box.IsEmpty()) && !declared.IsEmpty()) box = declared;
  return !box.IsEmpty();
}

CImageRendererFont::SType3Glyph CType3Glyph::Draw(const BSE::CMatrix& matrix) const {
  CImageRendererFont::SType3Glyph glyph;
  CImageRenderer::STarget target;
  bool isColored;
  if (!FindBox(target.area, isColored)) {
    glyph.isDirect = true;
    return glyph;
  }
  BSE::CRect device = target.area;
  matrix.TransformRect(device);
  // Negated so that an area that is not a number also counts as too large. A box of 1024 by 1024
  // pixels reaches the limit and is interpreted directly.
  if (!(device.GetWidth() * device.GetHeight() < kLargestGlyph)) {
    glyph.isDirect = true;
    return glyph;
  }
  target.colorSpace = m_document.GetDocument()->GetStandardColorSpace(0);
  // Without a translation the raster depends on size and direction alone, so one bitmap serves
  // every place where the glyph stands.
  target.matrix = matrix;
  target.placement = CImageRenderer::EPlacement::eUntranslated;
  BSE::CObjectPtr<CImageRenderer> painter = CImageRenderer::Create(m_document, target);
  if (!painter) return glyph;
  painter->SetShapeOnly(true);
  painter->SaveGraphicsState();
  painter->Interpret(GetProcedure(), m_resources, nullptr, false);
  painter->ResetState(0);

  const REN::CTransparentSurface& raster = *painter->GetRaster();
  glyph.bitmap = new REN::CSurface(nullptr, nullptr, raster.GetWidth(), raster.GetHeight(), 1);
  // A result that is neither direct nor has a bitmap paints nothing. It is kept like any other, so
  // the drawing is not tried again.
  if (!glyph.bitmap->HasPixels()) return {};
  // Only the coverage is copied; the colour comes from the fill that is current when PaintGlyph
  // uses the mask.
  for (int y = 0; y < raster.GetHeight(); ++y)
    std::copy_n(raster.GetAlphaRow(y), raster.GetWidth(), glyph.bitmap->GetRow(y));
  // The translation of the painter's matrix tells where the origin of the glyph fell in the
  // raster. If that is 3 pixels from the left edge, x is -3, and the bitmap begins that far to the
  // left of the glyph's origin.
  glyph.x = -static_cast<int>(painter->GetDeviceMatrix().e);
  glyph.y = -static_cast<int>(painter->GetDeviceMatrix().f);
  return glyph;
}

}  // namespace

void CImageRenderer::ShowType3Text(CResources& resources, const PDFDOC::CGraphicsState& state, CImageRendererFont& font,
                                   const COperand* elements, int count, const BSE::CMatrix& textMatrix,
                                   const PDFDOC::CTextParameters& text, const PDFDOC::CPaintParameters& fill,
                                   const PDFDOC::CRenderingParameters& rendering) {
  CObjectPtr names = font.GetFont()["Resources"];
  if (!names) names = resources.GetObject();
  const BSE::CMatrix fontMatrix = font.GetFont().GetFontMatrix();
  // The list belongs to the font and not to this call, so text shown from within a glyph sees the
  // codes of the calls around it.
  std::vector<unsigned>& inProgress = font.GetCodesInProgress();
  bool isCompositingSet = false;

  CTextLayout layout(text);
  layout.Walk(elements, count, [&](unsigned code, double x, double y) {
    // A glyph whose procedure shows the same glyph again would never come to an end, so the inner
    // one is skipped.
    if (std::find(inProgress.begin(), inProgress.end(), code) != inProgress.end()) return;
    BSE::CMatrix matrix = m_state.matrix;
    matrix.Concat(textMatrix).Translate(x, y);
    // Concat puts its argument before what is already there. A point thus goes through the font
    // matrix, then size, scaling and rise, then the position in the line, the text matrix and at
    // last the state's matrix.
    matrix.Concat(BSE::CMatrix(text.fontSize * text.horizontalScaling, 0, 0, text.fontSize, 0, text.rise))
        .Concat(fontMatrix);
    if (!matrix.IsValid()) return;

    const CImageRendererFont::SType3Key key{matrix.a, matrix.b, matrix.c, matrix.d, code};
    const CImageRendererFont::SType3Glyph* glyph = font.FindType3Glyph(key);
    // Entered before Draw, which runs the procedure too and could come back here just as Interpret
    // can. The returns above lie before this line, so each entry is matched by the pop_back at the
    // end.
    inProgress.push_back(code);
    const CType3Glyph procedure(m_document, font, names, code);
    if (!glyph)
      glyph = &font.AddType3Glyph(key, procedure.Draw(BSE::CMatrix(matrix.a, matrix.b, matrix.c, matrix.d, 0, 0)));
    if (glyph->isDirect) {
      // The glyph may change the state or leave saved states behind. Cutting the stack back to
      // `level` drops the latter, also the one saved here, and the copy then brings back the state
      // of the text.
      const SState outer = m_state;
      const size_t level = m_saved.size();
      SaveGraphicsState();
      SetTransformation(matrix);
      Interpret(procedure.GetProcedure(), names, &state);
      m_saved.resize(level);
      m_state = outer;
      // The content of the glyph may have set its own compositing, so the next bitmap has to set
      // that of the text again.
      isCompositingSet = false;
    } else if (glyph->bitmap) {
      if (!isCompositingSet) SetCompositing(resources, rendering, fill.alpha);
      isCompositingSet = true;
      PaintGlyph(*glyph, BSE::CPoint{matrix.e, matrix.f});
    }
    inProgress.pop_back();
  });
}

}  // namespace PDF

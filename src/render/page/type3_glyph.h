// A glyph of a Type 3 font: a piece of content.
#pragma once

#include <optional>

#include "pdf/object/object.h"
#include "render/text/glyph_cache.h"

namespace PDFDOC {
class CGraphicsState;
}

namespace PDF {

class CFont;
class CImageRenderer;
class CImageRendererDocument;

class CType3Glyph {
public:
  CType3Glyph(CImageRendererDocument& document, const CFont& font, const CObjectPtr& resources, unsigned code)
      : m_document(document), m_font(font), m_resources(resources), m_code(code) {}

  // The bitmap of a glyph that is a mere shape, under a matrix from glyph space to the device without translation.
  // Glyphs with colours of their own and very large ones come out as direct.
  SGlyph Draw(const BSE::CMatrix& matrix) const;

  // Runs the procedure of a direct glyph; the matrix leads from glyph space to the renderer's user space.
  void Paint(CImageRenderer& renderer, const BSE::CMatrix& matrix, const PDFDOC::CGraphicsState& state) const;

private:
  CStreamPtr GetProcedure() const;
  std::optional<BSE::CRect> FindShapeBox() const;

  CImageRendererDocument& m_document;
  const CFont& m_font;
  const CObjectPtr& m_resources;
  unsigned m_code;
};

}  // namespace PDF

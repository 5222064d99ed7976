// The patterns that a piece of content paints with.
//
// A pattern lies in the space that held when its content began, so each page, form and group has patterns of its own.
// They are made when something is first painted with them.
#pragma once

#include <unordered_map>

#include "bse/geometry.h"
#include "bse/object.h"
#include "pdf/object/object.h"
#include "render/raster/col_gen_factory.h"

namespace PDF {

class CImageRenderer;

// A pattern ready to be painted with.
class CRendererPattern : public BSE::CObject {
public:
  // A colour generator, or for an uncoloured tiling pattern the mask for the colour, that holds for the given area of
  // the device; null when nothing can be painted.
  virtual EREI::CColGenPtr GetGenerator(CImageRenderer& renderer, const BSE::CRect& area) = 0;

  // Only the shape comes from the pattern, the colour from the content.
  virtual bool IsUncolored() const { return false; }
};

class CImageRendererResources : public BSE::CObject {
public:
  // Patterns lie in the space that the matrix maps to the device.
  explicit CImageRendererResources(const BSE::CMatrix& matrix) : m_matrix(matrix) {}

  // Null for anything that is no pattern.
  CRendererPattern* Find(CImageRenderer& renderer, const CObjectPtr& pattern);

private:
  struct SEntry {
    CObjectPtr object;  // keeps the key from being used for something else
    BSE::CObjectPtr<CRendererPattern> pattern;
  };
  BSE::CMatrix m_matrix;
  std::unordered_map<const PDF::CObject*, SEntry> m_patterns;
};

// Makes the resources for a pattern dictionary; null when its type is unknown.
BSE::CObjectPtr<CRendererPattern> CreateTilingPattern(CImageRenderer& renderer, const CObjectPtr& pattern,
                                                      const BSE::CMatrix& matrix);
BSE::CObjectPtr<CRendererPattern> CreateShadingPattern(CImageRenderer& renderer, const CObjectPtr& pattern,
                                                       const BSE::CMatrix& matrix);

}  // namespace PDF

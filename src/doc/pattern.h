// Patterns: paint that is a shading, or a cell of content repeated over the plane.
#pragma once

#include "doc/content_stream.h"
#include "doc/shading.h"

namespace DOC {

class IPattern : public virtual IResource {
public:
  // From the pattern's space to the one in which the content that uses it begins.
  virtual BSE::CMatrix GetMatrix() = 0;
};

class IShadingPattern : public virtual IPattern {
public:
  virtual BSE::CObjectPtr<IShading> GetShading() = 0;
};

class ITilingPattern : public virtual IPattern, public IContentStream {
public:
  // False: the cell is a mere shape, and the paint that uses the pattern has its colour.
  virtual bool IsColored() = 0;
  virtual int GetTilingType() = 0;  // 1 to 3
  virtual void GetBBox(BSE::CRect& box) = 0;
  virtual void GetStep(double& x, double& y) = 0;
};

}  // namespace DOC

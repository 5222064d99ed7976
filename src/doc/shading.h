// Shadings of the seven types, as their parameters; nothing here evaluates them.
#pragma once

#include "bse/geometry.h"
#include "doc/color_space.h"
#include "doc/function.h"

namespace DOC {

class IShading : public virtual IResource {
public:
  virtual BSE::CObjectPtr<IColorSpace> GetColorSpace() const = 0;
  // False, and no change, when there is none.
  virtual bool GetBackground(CColor& color) const = 0;
  virtual bool GetBBox(BSE::CRect& box) const = 0;
  virtual bool GetAntiAlias() const = 0;

  virtual void SetBackground(const CColor& color) = 0;
  virtual void SetBBox(const BSE::CRect& box) = 0;
  virtual void SetAntiAlias(bool antiAlias) = 0;
};

// Type 1.
class IFunctionBasedShading : public virtual IShading {
public:
  virtual void GetDomain(BSE::CRect& domain) const = 0;
  virtual BSE::CMatrix GetMatrix() const = 0;
  virtual IFunction* GetFunction() const = 0;
};

// Axial (type 2) and radial (type 3).
class IGradientShading : public virtual IShading {
public:
  virtual int GetShadingType() const = 0;
  virtual IFunction* GetFunction() const = 0;
  virtual void GetCoords(BSE::CPoint& start, BSE::CPoint& end) const = 0;
  virtual void GetDomain(double& t0, double& t1) const = 0;
  virtual void GetExtend(bool& start, bool& end) const = 0;
  // An axial shading leaves both alone.
  virtual void GetRadii(double& start, double& end) const = 0;
};

// Types 4 to 7. The vertices stay packed.
class IMeshShading : public virtual IShading {
public:
  virtual int GetShadingType() const = 0;
  virtual int GetBitsPerCoordinate() const = 0;
  virtual int GetBitsPerComponent() const = 0;
  virtual int GetBitsPerFlag() const = 0;
  virtual int GetVerticesPerRow() const = 0;  // of type 5, else 0
  // With a function, a vertex has its one input in place of a colour.
  virtual IFunction* GetFunction() const = 0;
  // What the lowest and highest values of a vertex stand for; false when that is not said.
  virtual bool GetDecode(BSE::CPoint& minimum, BSE::CPoint& maximum, CColor& minimumColor,
                         CColor& maximumColor) const = 0;
  virtual BSE::CObjectPtr<BSE::IStream> GetVertexStream() const = 0;

  virtual void SetVerticesPerRow(int count) = 0;
  virtual void SetFunction(IFunction* function) = 0;  // of the same document
  virtual void SetDecode(BSE::CPoint minimum, BSE::CPoint maximum, const CColor& minimumColor,
                         const CColor& maximumColor) = 0;
};

}  // namespace DOC

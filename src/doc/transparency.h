// Content that is painted as a whole: forms and transparency groups, and the soft masks made from them.
#pragma once

#include "bse/geometry.h"
#include "doc/color_space.h"
#include "doc/content_stream.h"

namespace DOC {

class ITransparencyGroup : public IContentStream, public virtual IResource {
public:
  enum EFlag : unsigned { Isolated = 1, Knockout = 2 };

  virtual void GetBBox(BSE::CRect& box) = 0;
  virtual BSE::CMatrix GetMatrix() = 0;
  virtual unsigned GetGroupFlags() = 0;
  // The space in which the content is blended; null for that of the parent.
  virtual BSE::CObjectPtr<IColorSpace> GetGroupColorSpace() = 0;
};

class ISoftMask : public virtual IResource {
public:
  enum ESubtype : int { Alpha = 0, Luminosity = 1 };

  // The transformation under which the group is painted.
  virtual BSE::CMatrix GetMatrix() const = 0;
  virtual ITransparencyGroup* GetGroup() const = 0;
  virtual int GetSubtype() const = 0;
  virtual IFunction* GetTransferFunction() const = 0;  // null for the identity
  // In the group's colour space. False, and no change, when there is none.
  virtual bool GetBackdropColor(CColor& color) const = 0;
  virtual void SetBackdropColor(const CColor& color) = 0;
};

}  // namespace DOC

// One thing that a page paints: the operator that paints it, and the state that it is painted under.
// Elements must not outlive their document. Text is in text_element.h.
#pragma once

#include <optional>

#include "edit/elements/element_state.h"

namespace PDF::Edit {

class CElement;
using CElementPtr = BSE::CObjectPtr<CElement>;

class CElement : public virtual BSE::CObject {
public:
  enum EKind { Path, Image, ImageMask, Text, Group, Shading };
  // What is moved, as bits. Clips can't move without the element.
  enum EMode { MoveNothing = 0, MoveElement = 1, MoveClips = 2, MoveWithClips = 3 };

  // The operator must be of the element's kind. The context may be null.
  CElement(CElementStateTerminal* state, DOC::COperator op, BSE::IErrorContext* context)
      : m_operator(std::move(op)), m_state(state), m_context(context) {}

  virtual EKind GetKind() const = 0;
  // Another one of the same class.
  virtual CElementPtr Create(CElementStateTerminal* state, DOC::COperator op) const = 0;
  // The element's box in its own space. One that knows none leaves the box as it is.
  virtual void GetBBox(BSE::CRect& box) = 0;

  const DOC::COperator& GetOperator() const { return m_operator; }
  CElementStateTerminal* GetState() const { return m_state; }

  // From its own space to that of the page. Changes never move another element. They answer false, and change nothing,
  // for MoveClips and when a matrix that they need can't be inverted.
  virtual void GetMatrix(BSE::CMatrix& matrix) const { matrix = m_state->GetEffectiveMatrix(); }
  virtual bool SetMatrix(const BSE::CMatrix& matrix, int mode);
  // Applied in its own space; for a group, after its form's matrix.
  bool Transform(const BSE::CMatrix& matrix, int mode);

protected:
  DOC::COperator m_operator;
  BSE::CObjectPtr<CElementStateTerminal> m_state;
  BSE::IErrorContext* m_context;

private:
  CElementState* FindTopmostClip() const;
  bool MoveChain(CElementState& clip, BSE::CMatrix placement, bool isRelative);
};

template <class Self, CElement::EKind Kind, class Base = CElement>
class CElementOfKind : public Base {
public:
  using Base::Base;
  CElement::EKind GetKind() const override { return Kind; }
  CElementPtr Create(CElementStateTerminal* state, DOC::COperator op) const override {
    return new Self(state, std::move(op), this->m_context);
  }
};

class CPathElement final : public CElementOfKind<CPathElement, CElement::Path> {
public:
  using CElementOfKind::CElementOfKind;
  void GetBBox(BSE::CRect& box) override;  // with half the width of its line, if it is stroked
  const BSE::CRect& GetPathBBox();         // of its points, control points too

private:
  std::optional<BSE::CRect> m_pathBox;
};

class CImageElementBase : public CElement {
public:
  using CElement::CElement;
  void GetBBox(BSE::CRect& box) override { box = {0, 0, 1, 1}; }
};

class CImageElement final : public CElementOfKind<CImageElement, CElement::Image, CImageElementBase> {
public:
  using CElementOfKind::CElementOfKind;
};

class CImageMaskElement final : public CElementOfKind<CImageMaskElement, CElement::ImageMask, CImageElementBase> {
public:
  using CElementOfKind::CElementOfKind;
};

// A form. Its own space is that of the form's content.
class CGroupElement final : public CElementOfKind<CGroupElement, CElement::Group> {
public:
  using CElementOfKind::CElementOfKind;
  void GetBBox(BSE::CRect& box) override { GetForm().form->GetBBox(box); }
  void GetMatrix(BSE::CMatrix& matrix) const override;
  bool SetMatrix(const BSE::CMatrix& matrix, int mode) override;

  const DOC::CFormOperation& GetForm() const { return *m_operator.Get<DOC::CFormOperation>(); }
  // Whether it is composited just as its content would be.
  bool CanInline() const { return CanInline(GetForm()); }
  static bool CanInline(const DOC::CFormOperation& form);
};

class CShadingElement final : public CElementOfKind<CShadingElement, CElement::Shading> {
public:
  using CElementOfKind::CElementOfKind;
  void GetBBox(BSE::CRect& box) override { m_operator.Get<DOC::CShadingOperation>()->shading->GetBBox(box); }
};

}  // namespace PDF::Edit

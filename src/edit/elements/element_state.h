// What an element is painted under: a chain of transformations and clips. The chains of a page form a tree, in which a
// child keeps its parent alive. Nothing here recurses: content may have a million "cm" in a row.
#pragma once

#include "doc/extractor.h"
#include "doc/operator.h"

namespace PDF::Edit {

class CElementCopier;
class CElementState;
class CElementStateClipPath;
class CElementStateClipText;
class CElementStateCtm;
using CStatePtr = BSE::CObjectPtr<CElementState>;
using COperatorSink = DOC::IGenerator<DOC::COperator>;

class CElementState : public BSE::CObject {
public:
  enum EKind { Ctm, ClipPath, ClipText };

  explicit CElementState(CElementState* parent) { Link(parent); }  // null makes a root
  ~CElementState() override;
  CElementState(const CElementState&) = delete;
  CElementState& operator=(const CElementState&) = delete;

  virtual EKind GetKind() const = 0;
  virtual bool IsTerminal() const { return false; }

  // Exactly the same by itself, whatever lies above the two.
  virtual bool IsEqual(const CElementState& other) const = 0;
  virtual bool EqualsCtm(const CElementStateCtm& other) const { return false; }
  virtual bool EqualsClipPath(const CElementStateClipPath& other) const { return false; }
  virtual bool EqualsClipText(const CElementStateClipText& other) const { return false; }

  // The one operator that sets it.
  virtual void Write(COperatorSink& output) const = 0;
  // With a copier for its target document; what can't be copied is left out.
  virtual CStatePtr Clone(CElementState* parent, CElementCopier* copier) const = 0;

  CElementState* GetParent() const { return m_parent; }
  int GetDepth() const { return m_depth; }  // 0 for a root
  int GetChildCount() const { return m_childCount; }
  bool IsLastChild() const { return !m_next; }
  // Changes whenever the chain above it does.
  unsigned GetRevision() const { return m_revision; }

  // The product of the matrices from here to the root, and that product after a run's text matrix.
  BSE::CMatrix GetEffectiveMatrix() const;
  void GetTextRunMatrix(const DOC::CTextRun& run, BSE::CMatrix& matrix) const;

  // Moves this state with all that lies below it. The new parent must not be one of those.
  void Reparent(CElementState* parent);
  bool InsertMatrix(const BSE::CMatrix& matrix);  // between it and its parent; false for a root

private:
  void Link(CElementState* parent);
  CStatePtr Unlink();

  CStatePtr m_parent;
  CElementState *m_lastChild = nullptr, *m_previous = nullptr, *m_next = nullptr;  // children, in the order of coming
  int m_depth = 0, m_childCount = 0;
  unsigned m_revision = 0;
};

class CElementStateCtm : public CElementState {
public:
  CElementStateCtm(CElementState* parent, const BSE::CMatrix& matrix) : CElementState(parent), m_matrix(matrix) {}

  EKind GetKind() const override { return Ctm; }
  bool IsEqual(const CElementState& other) const override { return other.EqualsCtm(*this); }
  bool EqualsCtm(const CElementStateCtm& other) const override { return m_matrix == other.m_matrix; }
  void Write(COperatorSink& output) const override { output.Add(DOC::COperator(m_matrix)); }
  CStatePtr Clone(CElementState* parent, CElementCopier*) const override {
    return new CElementStateCtm(parent, m_matrix);
  }

  const BSE::CMatrix& GetMatrix() const { return m_matrix; }

protected:
  BSE::CMatrix m_matrix;
};

// The end of one element's chain: the only state that can be changed, and never a parent.
class CElementStateTerminal final : public CElementStateCtm {
public:
  explicit CElementStateTerminal(CElementState* parent, const BSE::CMatrix& matrix = {})
      : CElementStateCtm(parent, matrix) {}

  bool IsTerminal() const override { return true; }
  CStatePtr Clone(CElementState* parent, CElementCopier*) const override {
    return new CElementStateTerminal(parent, m_matrix);
  }

  void SetMatrix(const BSE::CMatrix& matrix) { m_matrix = matrix; }
};

class CElementStateClipPath final : public CElementState {
public:
  CElementStateClipPath(CElementState* parent, DOC::EFillRule rule, DOC::IPath* path)
      : CElementState(parent), m_rule(rule), m_path(path) {}
  CElementStateClipPath(CElementState* parent, const DOC::CPathPaint& paint)
      : CElementStateClipPath(parent, paint.clipRule, paint.path) {}

  EKind GetKind() const override { return ClipPath; }
  bool IsEqual(const CElementState& other) const override { return other.EqualsClipPath(*this); }
  bool EqualsClipPath(const CElementStateClipPath& other) const override;
  void Write(COperatorSink& output) const override;
  CStatePtr Clone(CElementState* parent, CElementCopier* copier) const override;

  DOC::EFillRule GetRule() const { return m_rule; }
  DOC::IPath* GetPath() const { return m_path; }  // may be null

private:
  DOC::EFillRule m_rule;
  BSE::CObjectPtr<DOC::IPath> m_path;
};

class CElementStateClipText final : public CElementState {
public:
  // Takes glyphs, fonts and placement of the runs, and none of their paints.
  CElementStateClipText(CElementState* parent, const DOC::CTextRunList& text);

  EKind GetKind() const override { return ClipText; }
  bool IsEqual(const CElementState& other) const override { return other.EqualsClipText(*this); }
  bool EqualsClipText(const CElementStateClipText& other) const override;  // fonts by identity
  void Write(COperatorSink& output) const override;
  CStatePtr Clone(CElementState* parent, CElementCopier* copier) const override;

  const DOC::CTextRunList& GetText() const { return m_text; }

private:
  DOC::CTextRunList m_text;
};

inline constexpr char EditTrace[] = "PDF Edit";

}  // namespace PDF::Edit

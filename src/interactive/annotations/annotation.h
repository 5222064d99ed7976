// Annotations of a page: notes, links, highlights, form fields and the rest, as the renderer and the form layer see
// them.
//
// An annotation reads its dictionary when it is asked, so a page with hundreds of links costs little. The class for a
// subtype is chosen by the table in annotation_factory.cpp; a subtype that can draw an appearance of its own gets a
// class there, overrides GenerateAppearance and hands what it has drawn to SetAppearance.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "bse/geometry.h"
#include "bse/text/date.h"
#include "doc/color.h"
#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

class CBaseAnnotBorder;
class CDocument;
class CPage_new;

class CAnnotation : public CSemanticObject {
public:
  // Numbers of the subtypes; 0 stands for any other name.
  enum ESubtype {
    Other,
    Text,
    Link,
    FreeText,
    Line,
    Square,
    Circle,
    Polygon,
    PolyLine,
    Highlight,
    Underline,
    Squiggly,
    StrikeOut,
    Stamp,
    Caret,
    Ink,
    Popup,
    FileAttachment,
    Sound,
    Movie,
    Widget,
    Screen,
    PrinterMark,
    TrapNet,
    Watermark,
    ThreeD
  };
  enum EFlag { Invisible = 1, Hidden = 2, Print = 4, NoZoom = 8, NoRotate = 16, NoView = 32, ToggleNoView = 256 };
  enum EAppearance { Normal, Rollover, Down };
  enum EHighlightMode { NoHighlight, Invert, Outline, Push, Toggle };

  // The annotation of a dictionary; there is never a second one while it lives. Null without a subtype. The page may be
  // null.
  static BSE::CObjectPtr<CAnnotation> Create(const CObjectPtr& dictionary, CPage_new* page);
  ~CAnnotation() override;

  using CSemanticObject::Load;
  virtual bool Load(const CObjectPtr& dictionary, CPage_new* page);

  ESubtype GetSubtypeId() const { return m_subtype; }
  const char* GetSubtype() const { return m_object["Subtype"]->GetName(); }
  bool IsLink() const { return m_subtype == Link; }
  bool IsWidget() const { return m_subtype == Widget; }
  bool IsPopup() const { return m_subtype == Popup; }
  bool IsTextMarkup() const { return m_subtype >= Highlight && m_subtype <= StrikeOut; }
  virtual bool IsMarkup() const { return false; }

  CPage_new* GetPage() const;  // null once the document has let go of it
  void SetPage(CPage_new* page);
  CDocument* GetDocument() const;

  BSE::CRect GetRect() const;
  int GetFlags() const { return static_cast<int>(m_object["F"]->GetIntegerValue()); }
  DOC::CColor GetColor() const;  // no components: none
  BSE::CObjectPtr<CBaseAnnotBorder> GetBorder() const;
  CTextString GetContents() const { return m_object["Contents"]->GetStringValue(); }
  CString GetName() const { return m_object["NM"]->GetStringValue(); }
  BSE::CDate GetModDate() const;  // not set when there is none
  int GetStructParent() const;    // -1 without one
  CObjectPtr GetAction() const { return m_object["A"]; }
  EHighlightMode GetHighlightMode() const;

  // Whether it is drawn, on screen or in print: its flags, and the layer it belongs to.
  bool IsVisible(bool printing) const;

  // The name of the state that is shown, for annotations with an appearance for each state; null without one.
  const char* GetAppearanceState() const { return m_state ? m_state->c_str() : nullptr; }
  void SetAppearanceState(const char* name);
  // The form that shows it; null when there is none for this state. Forms without a box do not count.
  CObjectPtr GetAppearance(EAppearance kind, const char* state) const;
  bool HasAppearanceState(const char* state) const;  // a form of its own for that state, of any kind
  // Goes before what the file has; without a state, for all states. The dictionary stays as it is.
  void SetAppearance(EAppearance kind, const char* state, const CObjectPtr& form);
  // Makes the appearance when the file brings none. False: this subtype cannot.
  virtual bool GenerateAppearance(EAppearance kind, const char* state) { return false; }

  // How the appearance is placed: `form` followed by `placement` maps the form's content to the page, into `drawn`.
  void GetAppearanceTransform(BSE::CMatrix& form, BSE::CMatrix& placement, EAppearance kind, const char* state,
                              BSE::CRect& drawn) const;
  static void GetAppearancePlacement(BSE::CMatrix& form, BSE::CMatrix& placement, BSE::CRect& drawn,
                                     const CObjectPtr& stream, const BSE::CRect& rect, int rotation, int flags);
  // The page area it covers: one that does not turn with the page is turned back about its upper left corner.
  static BSE::CRect GetDrawRect(const BSE::CRect& rect, int rotation, int flags);
  BSE::CRect GetDrawRect() const { return GetDrawRect(GetRect(), GetPageRotation(), GetFlags()); }

protected:
  explicit CAnnotation(ESubtype subtype) : m_subtype(subtype) {}

private:
  struct SMadeAppearance {
    EAppearance kind;
    std::optional<std::string> state;
    CObjectPtr form;
  };

  static BSE::CObjectPtr<CAnnotation> CreateBySubtype(const char* name);
  int GetPageRotation() const;

  ESubtype m_subtype;
  CObjectPtr m_page;  // its dictionary: the annotation may outlive the document's object for it
  std::optional<std::string> m_state;
  std::vector<SMadeAppearance> m_made;
};

// Subtypes without a class of their own, and unknown ones.
class CGenericAnnotation final : public CAnnotation {
public:
  explicit CGenericAnnotation(ESubtype subtype) : CAnnotation(subtype) {}
};

// An array of numbers as a colour; no components for anything else.
DOC::CColor ReadColor(const CObjectPtr& array);

}  // namespace PDF

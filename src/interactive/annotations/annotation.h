// Annotations of a page: notes, links, highlights, form fields and the rest, as the renderer and the form layer see
// them.
//
// An annotation reads its dictionary when it is asked, so a page with hundreds of links costs little. The class for a
// subtype is chosen by the table in annotation_factory.cpp; a subtype that can draw an appearance of its own gets a
// class there and overrides GenerateAppearance.
#pragma once

#include "bse/date.h"
#include "bse/geometry.h"
#include "doc/color.h"
#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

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

  // The annotation of a dictionary; there is never a second one for a numbered dictionary. Null without a subtype.
  static BSE::CObjectPtr<CAnnotation> Create(const CObjectPtr& dictionary, CPage_new* page);
  ~CAnnotation() override;

  using CSemanticObject::Load;
  virtual bool Load(const CObjectPtr& dictionary, CPage_new* page);

  int GetSubtypeId() const { return m_nSubtype; }
  const char* GetSubtype() const { return m_object["Subtype"]->GetName(); }
  bool IsWidget() const { return m_nSubtype == Widget; }
  bool IsPopup() const { return m_nSubtype == Popup; }
  virtual bool IsMarkup() const { return false; }

  CPage_new* GetPage() const { return m_pPage; }
  CDocument* GetDocument() const;
  BSE::CRect GetRect() const;
  int GetFlags() const { return int(m_object["F"]->GetIntegerValue()); }
  DOC::CColor GetColor() const;  // no components: none
  CTextString GetContents() const { return m_object["Contents"]->GetStringValue(); }
  BSE::CDate GetModDate() const;  // not set when there is none

  // Whether it is drawn, on screen or in print: its flags, and the layer it belongs to.
  bool IsVisible(bool printing) const;

  // The name of the state that is shown, for annotations with an appearance for each state; null without one.
  const char* GetAppearanceState() const { return m_bHasState ? m_State.GetText() : nullptr; }
  // The form that shows it; null when there is none for this state. Forms without a box do not count.
  CObjectPtr GetAppearance(EAppearance kind, const char* state) const;
  // Makes the appearance when the file brings none. False: this subtype cannot.
  virtual bool GenerateAppearance(EAppearance kind, const char* state) { return false; }

  // How the appearance is placed: `form` followed by `placement` maps the form's content to the page, into `drawn`.
  void GetAppearanceTransform(BSE::CMatrix& form, BSE::CMatrix& placement, EAppearance kind, const char* state,
                              BSE::CRect& drawn) const;
  static void GetAppearancePlacement(BSE::CMatrix& form, BSE::CMatrix& placement, BSE::CRect& drawn,
                                     const CObjectPtr& stream, const BSE::CRect& rect, int rotation, int flags);
  // The page area it covers: one that does not turn with the page is turned back about its upper left corner.
  static BSE::CRect GetDrawRect(const BSE::CRect& rect, int rotation, int flags);

protected:
  explicit CAnnotation(int subtype) : m_nSubtype(subtype) {}
  void SetAppearanceState(const char* name);  // null: none

private:
  static BSE::CObjectPtr<CAnnotation> CreateBySubtype(const char* name);

  int m_nSubtype;
  bool m_bHasState = false;
  CName m_State;
  CPage_new* m_pPage = nullptr;
};

// Subtypes without anything of their own: links, movies, watermarks and unknown ones.
class CGenericAnnotation : public CAnnotation {
public:
  explicit CGenericAnnotation(int subtype) : CAnnotation(subtype) {}
};

// Notes of all kinds: what readers add to a page, with a title, a subject and perhaps a pop-up window.
class CMarkupAnnotation : public CAnnotation {
public:
  explicit CMarkupAnnotation(int subtype) : CAnnotation(subtype) {}
  bool IsMarkup() const override { return true; }

  // A member of a group shows the texts of the annotation that it belongs to.
  CTextString GetTitle() const { return GetGroupSource()["T"]->GetStringValue(); }
  CTextString GetSubject() const { return GetGroupSource()["Subj"]->GetStringValue(); }
  double GetOpacity() const;
  BSE::CObjectPtr<CAnnotation> GetInReplyTo() const { return Create(m_object["IRT"], GetPage()); }

private:
  CObjectPtr GetGroupSource() const;
};

class CPopupAnnotation : public CAnnotation {
public:
  CPopupAnnotation() : CAnnotation(Popup) {}
  bool IsOpen() const { return m_object["Open"]->GetBooleanValue(); }
  BSE::CObjectPtr<CMarkupAnnotation> GetParent() const;  // null when it is missing or not a note
};

// An array of numbers as a colour; no components for anything else.
DOC::CColor ReadColor(const CObjectPtr& array);

}  // namespace PDF

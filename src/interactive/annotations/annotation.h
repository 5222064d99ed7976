// Annotations of a page: notes, links, highlights, form fields and the rest.
//
// An annotation reads most of its dictionary only when it is asked, so a page with hundreds of links costs little. What
// is set is held beside the dictionary until Serialize writes it; the document keeps a changed annotation until then,
// and serializes it when it is saved. The class for a subtype is chosen by the table in annotation_factory.cpp.
#pragma once

#include <functional>
#include <span>
#include <vector>

#include "bse/geometry.h"
#include "bse/text/date.h"
#include "doc/color.h"
#include "interactive/annotations/appearance_set.h"
#include "interactive/annotations/border.h"
#include "interactive/annotations/field_flags.h"
#include "interactive/appearance/form_builder.h"
#include "pdf/object/file_link.h"
#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

class CColorSpace;
class CContentGeneratorEx;
class CDocument;
class CPage_new;

class CAnnotation : public CSemanticObject, public SFieldFlags {
public:
  // Numbers of the subtypes; 0 stands for any other name.
  enum ESubtype : uint8_t {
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
  enum EFieldType { Button, TextField, Choice, Signature, NoField };

  // Making. (annotation_factory.cpp)

  // The annotation of a dictionary; there is never a second one while it lives. Null without a subtype. The page may be
  // null.
  static BSE::CObjectPtr<CAnnotation> Create(const CObjectPtr& dictionary, CPage_new* page);
  static BSE::CObjectPtr<CAnnotation> CreateForDocument(const CObjectPtr& dictionary, CDocument* document);
  // A new one that is printed and has no border; it gets its dictionary from Serialize. Null for a null name.
  static BSE::CObjectPtr<CAnnotation> CreateBySubtype(const char* name);
  ~CAnnotation() override;

  using CSemanticObject::Load;
  virtual bool Load(const CObjectPtr& dictionary, CPage_new* page);
  // The dictionary, brought up to date. Null when there is none yet and no document to make it in.
  PDF::CObject* Serialize(CDocument* document) override;
  bool NeedsUpdate() const { return m_needsUpdate; }

  ESubtype GetSubtypeId() const { return m_subtype; }
  virtual const char* GetSubtype() const;
  virtual bool IsMarkup() const { return false; }
  bool IsLink() const { return m_subtype == Link; }
  bool IsWidget() const { return m_subtype == Widget; }
  bool IsPopup() const { return m_subtype == Popup; }
  bool IsLine() const { return m_subtype == Line; }
  bool IsText() const { return m_subtype == Text; }
  bool IsPolygon() const { return m_subtype == Polygon; }
  bool IsPolyLine() const { return m_subtype == PolyLine; }
  bool IsTextMarkup() const { return m_subtype >= Highlight && m_subtype <= StrikeOut; }
  bool IsInk() const { return m_subtype == Ink; }
  bool IsStamp() const { return m_subtype == Stamp; }
  bool IsFreeText() const { return m_subtype == FreeText; }
  bool IsCircle() const { return m_subtype == Circle; }
  bool IsSquare() const { return m_subtype == Square; }

  CPage_new* GetPage() const;  // null without one, and once the document is closed
  // A markup annotation that is new or was changed gets the present time as its date, unless one was set by hand.
  void SetPage(CPage_new* page);
  CDocument* GetDocument() const;  // null once it is closed

  // Entries. (annotation.cpp)

  int GetFlags() const { return m_flags; }
  void SetFlags(int flags);
  DOC::CColor GetColor() const;  // no components: none
  virtual void SetColor(const DOC::CColor& color);
  CBaseAnnotBorder* GetBorder() const;  // never null; changing it changes the annotation
  CTextString GetContents() const { return GetEntry("Contents")->GetStringValue(); }
  virtual void SetContents(const CTextString& text);
  CString GetName() const { return GetEntry("NM")->GetStringValue(); }
  void SetName(const CString& name);
  BSE::CDate GetModDate() const;  // not set when there is none
  void SetModDate(const BSE::CDate& date);
  int GetStructParent() const;  // -1 without one
  void SetStructParent(int key);
  // Action and highlight mode belong to links and widgets.
  virtual CObjectPtr GetAction() const { return GetEntry("A"); }
  virtual void SetAction(const CObjectPtr& action) { Change("A", action); }
  EHighlightMode GetHighlightMode() const;
  void SetHighlightMode(EHighlightMode mode);
  void SetHighlightModeByName(const char* name);  // Invert for null and for unknown names

  // Whether it is drawn, on screen or in print: its flags, and the layer it belongs to.
  bool IsVisible(bool printing) const;

  // Its place. (annotation_geometry.cpp)

  const BSE::CRect& GetRect() const { return m_rect; }
  void SetRect(const BSE::CRect& rect);
  // Sets the rectangle, and lets what is drawn in it follow. False: this subtype cannot take that size.
  virtual bool Resize(const BSE::CRect& rect);
  // Resizes to the box around the transformed rectangle. False for a matrix that skews.
  bool Transform(const BSE::CMatrix& matrix);
  // Scales about the centre as much as `second` scales the image of `reference` under `first`. Counts as no change.
  void RescaleAboutCentre(const BSE::CRect& reference, const BSE::CMatrix& first, const BSE::CMatrix& second);

  // For links and marked text: eight numbers for each quadrilateral.
  virtual std::vector<double> GetQuadPoints() const;
  void SetQuadPoints(std::span<const double> values);
  void AddQuad(const BSE::CRect& rect);  // one of four zeros adds nothing
  void SetQuadRect(const BSE::CRect& rect);

  // How the appearance is placed: `form` followed by `placement` maps the form's content to the page, into `drawn`.
  void GetAppearanceTransform(BSE::CMatrix& form, BSE::CMatrix& placement, EAppearance kind, const char* state,
                              BSE::CRect& drawn) const;
  static void GetAppearancePlacement(BSE::CMatrix& form, BSE::CMatrix& placement, BSE::CRect& drawn,
                                     const CObjectPtr& stream, const BSE::CRect& rect, int rotation, int flags);
  static void GetAppearanceMatrix(BSE::CMatrix& form, const CObjectPtr& stream, const BSE::CRect& rect, int rotation,
                                  int flags);
  // The page area it covers: one that does not turn with the page is turned back about its upper left corner.
  static BSE::CRect GetDrawRect(const BSE::CRect& rect, int rotation, int flags);
  BSE::CRect GetDrawRect() const { return GetDrawRect(m_rect, GetPageRotation(), m_flags); }

  // Its looks. (annotation_appearance.cpp)

  // The name of the state that is shown, for annotations with an appearance for each state; null without one.
  const char* GetAppearanceState() const { return m_state->GetName(); }
  void SetAppearanceState(const char* name);
  // The form that shows it; null when there is none for this state. Forms without a box do not count.
  CObjectPtr GetAppearance(EAppearance kind, const char* state) const { return m_appearances.Get(kind, state); }
  // A kind has either one form (no state) or one for each state: setting the one drops the other. The form may be null.
  void SetAppearance(EAppearance kind, const char* state, const CObjectPtr& form);
  void ClearAppearanceStates();
  // The states that have a form of any kind. The names live until an appearance is set or the annotation is serialized.
  bool HasAppearanceState(const char* state) const { return m_appearances.HasState(state); }
  std::vector<const char*> GetAppearanceStates() const { return m_appearances.GetStates(); }
  // The states by position; each call lists them anew.
  int GetAppearanceStateCount() const { return static_cast<int>(GetAppearanceStates().size()); }
  int GetAppearanceStateStart() const { return 0; }
  int GetAppearanceStateEnd() const { return GetAppearanceStateCount(); }
  int GetNextAppearanceState(int position) const { return position + 1; }
  const char* GetAppearanceStateName(int position) const;  // null out of range

  // Draws an appearance from the entries and sets it; where there is nothing to show it sets none. False: this subtype
  // cannot, there is no document, or what was set may be faulty. Unless `skipCreatorFonts` is set, a document that is
  // being created embeds the fonts.
  virtual bool GenerateAppearance(EAppearance kind, const char* state, bool skipCreatorFonts) { return false; }
  // The form to paint now; null for none. One is generated when there is none or the present one `isOutdated`: that
  // belongs to the caller alone, counts as no change and never gets into the file.
  CObjectPtr GetAppearanceToPaint(bool isOutdated);

  // By its DOC::EColorFamily. A document that is being created may put calibrated spaces for the device ones.
  CColorSpace* GetDeviceColorSpace(int kind) const;
  CColorSpace* GetColorSpace() const { return GetColorSpace(GetColor()); }
  CColorSpace* GetColorSpace(const DOC::CColor& color) const;  // null unless it has 1, 3 or 4 components

  // The form field that a widget shows. Entries may stand on the widget, on the fields above it, or on the document's
  // form as a whole. (annotation_fields.cpp)

  // The entry of a field or of the nearest one above it that has it, else that of `fallback`. Both may be null.
  static CObjectPtr FindInheritableFieldEntry(const CObjectPtr& field, const char* key,
                                              const CObjectPtr& fallback = nullptr);
  CObjectPtr GetInheritedFieldEntry(const char* key, const CObjectPtr& fallback = nullptr) const;
  EFieldType GetFieldType() const;
  bool IsTextOrChoiceField() const;
  int GetFieldFlags() const;
  // For one state of a check box or radio button; false for other fields and without a state.
  bool GenerateStateAppearance(EAppearance kind, const char* state);

protected:
  explicit CAnnotation(ESubtype subtype) : m_subtype(subtype) { m_needsUpdate = true; }

  // What a subclass adds to loading and saving. Setters count as no change during the first; the second finds all that
  // was set in the dictionary already, and puts it into its usual form.
  virtual void LoadEntries() {}
  [[nodiscard]] virtual bool SaveEntries() { return true; }
  // The colour of one whose dictionary names none.
  virtual DOC::CColor GetUsualColor() const { return {}; }
  // Where it shows by points of its own, for a file whose rectangle misses nearly all; empty when it has none.
  virtual BSE::CRect GetMarkedArea() const { return {}; }
  virtual CObjectPtr GetOwnFieldEntry(const char* key) const { return GetEntry(key); }

  // What was set for a key, else what the dictionary has. Keys are literals; a null value removes the entry.
  CObjectPtr GetEntry(const char* key) const;
  void SetEntry(const char* key, const CObjectPtr& value);
  void Change(const char* key, const CObjectPtr& value);  // and marks as modified
  CObjectPtr GetArrayToChange(const char* key);           // a copy of the file's that stands in for it from now on
  void MarkModified();                                    // also makes the date due
  void MarkForUpdate();

  // For SaveEntries; a null value removes the entry.
  void Write(const char* key, const CObjectPtr& value);
  void WriteColorUnlessPdfA1(const char* key, const DOC::CColor& color);
  void WriteActionAndHighlightMode();

  bool IsPdfA1() const;
  int GetPageRotation() const;
  CObjectPtr GetAcroForm() const;  // null without one

  // Whether GenerateAppearance runs for GetAppearanceToPaint: it must leave nothing behind in the document then.
  bool IsPainting() const { return m_painted; }
  EFormUse GetFormUse() const { return IsPainting() ? EFormUse::Painted : EFormUse::Stored; }
  // A form of that size with what `draw` writes; null on failure.
  CObjectPtr DrawForm(double width, double height, const FDraw& draw) const;
  // The form that the document keeps under a key; `make` makes it when there is none.
  CObjectPtr GetSharedForm(const std::string& key, const std::function<CObjectPtr()>& make) const;
  // Sets a form that was just made; false for null.
  bool StoreAppearance(EAppearance kind, const char* state, const CObjectPtr& form);
  bool RemoveAppearance(EAppearance kind, const char* state);  // true
  bool Redraw();                                               // the normal appearance, if there is a document
  // Colour, width and dashes for lines. False, and nothing set, when the colour has no space.
  bool SetUpStroke(CContentGeneratorEx& generator, const DOC::CColor& color) const;

  // Maps x, y pairs from the rectangle to another one, unless the rectangle has no area. False when the other has none.
  bool MapToRect(std::span<double> coordinates, const BSE::CRect& rect) const;
  // The rectangle becomes the box around x, y pairs with a margin, which counts as no change.
  void FitRect(std::span<const double> coordinates, double margin);

  BSE::CRect m_rect;
  int m_flags = Print;
  bool m_datesAutomatically = true;
  bool m_isDatePending = true;

private:
  friend class CAppearanceCharacts;
  friend class CBaseAnnotBorder;
  friend class CPage_new;

  struct SChange {
    const char* key;
    CObjectPtr value;
  };

  static BSE::CObjectPtr<CAnnotation> Create(const CObjectPtr& dictionary, CPage_new* page, CDocument* document);
  bool LoadCommon(const CObjectPtr& dictionary, CPage_new* page);
  void MendRect();
  bool SaveCommon(CDocument* document);
  bool CreateDictionary();
  void Register();
  void AttachPage(CPage_new* page);
  void AttachDocument(CDocument* document);
  const SChange* FindChange(const char* key) const;
  void KeepUntilSaved();

  const ESubtype m_subtype;
  bool m_isLoading = false;
  bool m_wasLoaded = false;
  CObjectPtr m_page;                  // its dictionary: the annotation may outlive the document's object for it
  BSE::CObjectPtr<CFileLink> m_file;  // leads to the document
  CObjectPtr m_state;
  CAppearanceSet m_appearances;
  mutable BSE::CObjectPtr<CBaseAnnotBorder> m_border;  // read on first use
  std::vector<SChange> m_changes;
  CObjectPtr* m_painted = nullptr;  // where SetAppearance puts its form while painting
};

// Subtypes without a class of their own, and unknown ones.
class CGenericAnnotation final : public CAnnotation {
public:
  explicit CGenericAnnotation(ESubtype subtype) : CAnnotation(subtype) {}
  explicit CGenericAnnotation(const char* unknownName) : CAnnotation(Other), m_name(unknownName) {}

  const char* GetSubtype() const override {
    return GetSubtypeId() == Other ? m_name.GetText() : CAnnotation::GetSubtype();
  }

private:
  CName m_name;
};

}  // namespace PDF

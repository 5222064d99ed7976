// Notes of all kinds: what readers add to a page, with a title, a subject and perhaps a pop-up window.
#pragma once

#include "interactive/annotations/annotation.h"

namespace PDF {

class CPopupAnnotation;

// Annotations that refer to each other are made when they are asked for, and loaded ones never hold each other: replies
// come in long chains, and in rings.
class CMarkupAnnotation : public CAnnotation {
public:
  enum EReplyType { NoReply, Reply, Group };

  bool IsMarkup() const override { return true; }

  // A member of a group shows these of the annotation that it belongs to, and saves none of its own.
  CTextString GetTitle() const { return GetGroupEntry("T")->GetStringValue(); }
  void SetTitle(const CTextString& title);
  CTextString GetSubject() const { return GetGroupEntry("Subj")->GetStringValue(); }
  void SetSubject(const CTextString& subject);
  virtual CTextString GetRichContents() const;
  virtual void SetRichContents(const CTextString& text);
  BSE::CDate GetCreationDate() const;  // not set when there is none
  void SetCreationDate(const BSE::CDate& date);
  void ReadCreationDate(const CObjectPtr& string);

  double GetOpacity() const;
  void SetOpacity(double opacity);
  const char* GetIntent() const { return GetEntry("IT")->GetName(); }  // null without one
  void SetIntent(const char* name);
  // Sets the colour, in the normal appearance too.
  void SetColor(const DOC::CColor& color) override;

  BSE::CObjectPtr<CAnnotation> GetInReplyTo() const;
  void SetInReplyTo(CAnnotation* annotation);  // null: it is no reply
  EReplyType GetReplyType() const;
  void SetReplyType(EReplyType type);
  const char* GetReplyTypeName() const;     // null, "R" or "Group"
  void SetReplyTypeName(const char* name);  // any other name changes nothing

  BSE::CObjectPtr<CPopupAnnotation> GetPopup();
  void SetPopup(CPopupAnnotation* popup);  // it becomes the parent of that; null: it has none
  // Where there is none, puts one at the right edge of the page. Null without a page.
  BSE::CObjectPtr<CPopupAnnotation> GetOrCreatePopup(bool open);
  void RemovePopup();  // also from the page

protected:
  using CAnnotation::CAnnotation;

  void LoadEntries() override { LoadMarkup(); }
  bool SaveEntries() override { return SaveMarkup(); }
  void LoadMarkup();
  [[nodiscard]] bool SaveMarkup();

  // The form as it is, or within one that paints it with the annotation's opacity.
  CObjectPtr ApplyOpacity(const CObjectPtr& form) const;
  // Draws a form as large as the rectangle and sets it, with the opacity applied.
  bool DrawAppearance(EAppearance kind, const char* state, const FDraw& draw);
  // Sets the normal appearance in the new colour. False when the old one is not found in it.
  virtual bool RecolorAppearance(const CObjectPtr& form, const DOC::CColor& from, const DOC::CColor& to);

private:
  friend class CPopupAnnotation;

  CObjectPtr GetRepliedDictionary() const;
  CObjectPtr GetGroupEntry(const char* key) const;

  CPopupAnnotation* m_popup = nullptr;              // the one that holds this as its parent
  BSE::CObjectPtr<CAnnotation> m_unsavedRepliedTo;  // held until this one is serialized
  std::optional<EReplyType> m_replyType;            // once it was set
};

// Markup annotations that have no class of their own.
class CGenericMarkupAnnotation final : public CMarkupAnnotation {
public:
  explicit CGenericMarkupAnnotation(ESubtype subtype) : CMarkupAnnotation(subtype) {}
};

class CPopupAnnotation final : public CAnnotation {
public:
  CPopupAnnotation() : CAnnotation(Popup) {}
  ~CPopupAnnotation() override;

  bool IsOpen() const { return GetEntry("Open")->GetBooleanValue(); }
  void SetOpen(bool open);
  BSE::CObjectPtr<CMarkupAnnotation> GetParent() const;  // null when it is missing or not a note
  void SetParent(CMarkupAnnotation* parent);

private:
  friend class CMarkupAnnotation;

  bool SaveEntries() override;

  BSE::CObjectPtr<CMarkupAnnotation> m_parent;  // once it was set
};

}  // namespace PDF

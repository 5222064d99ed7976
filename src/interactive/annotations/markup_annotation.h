// Notes of all kinds: what readers add to a page, with a title, a subject and perhaps a pop-up window.
#pragma once

#include "interactive/annotations/annotation.h"

namespace PDF {

class CPopupAnnotation;

// Annotations that refer to each other are made when they are asked for, and none holds another: replies come in long
// chains, and in rings.
class CMarkupAnnotation : public CAnnotation {
public:
  enum EReplyType { NoReply, Reply, Group };

  bool IsMarkup() const override { return true; }

  // A member of a group shows these of the annotation that it belongs to.
  CTextString GetTitle() const { return GetGroupSource()["T"]->GetStringValue(); }
  CTextString GetSubject() const { return GetGroupSource()["Subj"]->GetStringValue(); }
  CTextString GetRichContents() const;
  BSE::CDate GetCreationDate() const;  // not set when there is none
  BSE::CObjectPtr<CPopupAnnotation> GetPopup() const;

  double GetOpacity() const;
  const char* GetIntent() const { return m_object["IT"]->GetName(); }  // null without one
  BSE::CObjectPtr<CAnnotation> GetInReplyTo() const;
  EReplyType GetReplyType() const;

protected:
  using CAnnotation::CAnnotation;

private:
  CObjectPtr GetRepliedDictionary() const;
  CObjectPtr GetGroupSource() const;
};

// Those that have no class of their own.
class CGenericMarkupAnnotation final : public CMarkupAnnotation {
public:
  explicit CGenericMarkupAnnotation(ESubtype subtype) : CMarkupAnnotation(subtype) {}
};

class CPopupAnnotation final : public CAnnotation {
public:
  explicit CPopupAnnotation(ESubtype subtype = Popup) : CAnnotation(subtype) {}

  bool IsOpen() const { return m_object["Open"]->GetBooleanValue(); }
  BSE::CObjectPtr<CMarkupAnnotation> GetParent() const;  // null when it is missing or not a note
};

}  // namespace PDF

#include "interactive/annotations/markup_annotation.h"

#include "bse/system/trace.h"
#include "interactive/annotations/entries.h"
#include "interactive/appearance/form_builder.h"
#include "interactive/appearance/recolor.h"
#include "pdf/document/document.h"
#include "pdf/document/semantic_page.h"
#include "pdf/object/values.h"

namespace PDF {

namespace {

constexpr const char* ReplyTypeNames[] = {nullptr, "R", "Group"};
// What the members of a group have in common.
constexpr const char* GroupKeys[] = {"T", "Popup", "RC", "CreationDate", "Subj"};

// At the right edge of the page, a little above the top of its note, and on the page where that is high enough.
BSE::CRect PlacePopup(const BSE::CRect& page, double noteTop) {
  constexpr double Width = 180, Height = 120, Margin = 10, Above = 20;
  const double left = page.x2 - Margin - Width;
  const double bottom = std::max(std::min(noteTop + Above, page.y2 - Margin) - Height, page.y1 + Margin);
  return {left, bottom, left + Width, bottom + Height};
}

}  // namespace

void CMarkupAnnotation::LoadMarkup() {
  if (BSE::CTracer::IsEnabled() && m_object["IRT"]->IsString())
    BSE::Trace("E", AnnotationTrace, "Cannot find IRT annotation by name.");
}

bool CMarkupAnnotation::SaveMarkup() {
  const EReplyType type = GetReplyType();
  const BSE::CObjectPtr<CAnnotation> replied = std::exchange(m_unsavedRepliedTo, nullptr);
  const CObjectPtr repliedDictionary = replied ? CObjectPtr(replied->Serialize(GetDocument())) : GetRepliedDictionary();
  Write("IRT", repliedDictionary);
  Write("RT", repliedDictionary && type == Group ? Entry::Name(ReplyTypeNames[Group]) : nullptr);
  if (type == Group)
    for (const char* key : GroupKeys) Write(key, nullptr);
  else if (m_popup)
    Write("Popup", m_popup->Serialize(GetDocument()));
  Write("CA", Entry::Real(GetOpacity(), 1));
  return !replied || repliedDictionary;
}

// Texts.

CObjectPtr CMarkupAnnotation::GetGroupEntry(const char* key) const {
  const CObjectPtr first = GetReplyType() == Group ? GetRepliedDictionary() : nullptr;
  return first ? first[key] : GetEntry(key);
}

void CMarkupAnnotation::SetTitle(const CTextString& title) {
  if (title != GetTitle()) Change("T", Entry::String(title));
}

void CMarkupAnnotation::SetSubject(const CTextString& subject) {
  if (subject != GetSubject()) Change("Subj", Entry::String(subject));
}

CTextString CMarkupAnnotation::GetRichContents() const { return Entry::ReadText(GetGroupEntry("RC")); }

void CMarkupAnnotation::SetRichContents(const CTextString& text) {
  if (text != GetRichContents()) Change("RC", Entry::String(text));
}

BSE::CDate CMarkupAnnotation::GetCreationDate() const { return GetDate(GetGroupEntry("CreationDate")); }

void CMarkupAnnotation::SetCreationDate(const BSE::CDate& date) {
  m_datesAutomatically = true;
  Change("CreationDate", Entry::Date(date));
}

void CMarkupAnnotation::ReadCreationDate(const CObjectPtr& string) {
  SetEntry("CreationDate", Entry::Date(GetDate(string)));
  MarkForUpdate();
}

void CMarkupAnnotation::SetIntent(const char* name) {
  if (CName(name) != CName(GetIntent())) Change("IT", Entry::Name(name));
}

// Looks.

double CMarkupAnnotation::GetOpacity() const {
  const CObjectPtr opacity = GetEntry("CA");
  return opacity->IsNumber() ? opacity->GetRealValue() : 1.0;
}

void CMarkupAnnotation::SetOpacity(double opacity) {
  if (opacity != GetOpacity()) Change("CA", Entry::Real(opacity, 1));
}

CObjectPtr CMarkupAnnotation::ApplyOpacity(const CObjectPtr& form) const {
  if (!form || GetOpacity() == 1) return form;
  return WrapAppearanceWithOpacity(GetDocument()->GetFile(), form, GetOpacity(), GetFormUse());
}

bool CMarkupAnnotation::DrawAppearance(EAppearance kind, const char* state, const FDraw& draw) {
  return StoreAppearance(kind, state, ApplyOpacity(DrawForm(m_rect.GetWidth(), m_rect.GetHeight(), draw)));
}

void CMarkupAnnotation::SetColor(const DOC::CColor& color) {
  const DOC::CColor old = GetColor();
  CAnnotation::SetColor(color);
  const CObjectPtr form = GetAppearance(Normal, GetAppearanceState());
  if (form && GetDocument() && old.IsSet() && old != color && !RecolorAppearance(form, old, color))
    BSE::Trace("E", AnnotationTrace, "Failed to adjust appearance stream of annotation %d.", m_object->GetObjNumber());
}

bool CMarkupAnnotation::RecolorAppearance(const CObjectPtr& form, const DOC::CColor& from, const DOC::CColor& to) {
  CColorReplacements replacements;
  AddColorReplacements(replacements, from, to);
  return StoreAppearance(Normal, GetAppearanceState(), RecolorForm(*GetDocument()->GetFile(), form, replacements));
}

// Replies.

CObjectPtr CMarkupAnnotation::GetRepliedDictionary() const {
  const CObjectPtr replied = GetEntry("IRT");
  return replied->IsIndirect() && replied["Subtype"]->IsName() ? replied : nullptr;
}

BSE::CObjectPtr<CAnnotation> CMarkupAnnotation::GetInReplyTo() const {
  return m_unsavedRepliedTo ? m_unsavedRepliedTo : Create(GetRepliedDictionary(), GetPage());
}

void CMarkupAnnotation::SetInReplyTo(CAnnotation* annotation) {
  m_replyType = annotation ? std::max(GetReplyType(), Reply) : NoReply;
  m_unsavedRepliedTo = annotation && !annotation->GetObject() ? annotation : nullptr;
  Change("IRT", annotation ? annotation->GetObject() : nullptr);
}

CMarkupAnnotation::EReplyType CMarkupAnnotation::GetReplyType() const {
  if (m_replyType) return *m_replyType;
  if (!GetRepliedDictionary()) return NoReply;
  return EqualsName(GetEntry("RT"), ReplyTypeNames[Group]) ? Group : Reply;
}

void CMarkupAnnotation::SetReplyType(EReplyType type) {
  if (type == GetReplyType()) return;
  m_replyType = type;
  MarkModified();
}

const char* CMarkupAnnotation::GetReplyTypeName() const { return ReplyTypeNames[GetReplyType()]; }

void CMarkupAnnotation::SetReplyTypeName(const char* name) {
  if (!name) return SetReplyType(NoReply);
  for (EReplyType type : {Reply, Group})
    if (CName(name) == ReplyTypeNames[type]) SetReplyType(type);
}

// The pop-up.

BSE::CObjectPtr<CPopupAnnotation> CMarkupAnnotation::GetPopup() {
  if (m_popup) return m_popup;
  const CObjectPtr own = GetEntry("Popup");
  BSE::CObjectPtr<CPopupAnnotation> popup =
      dynamic_cast<CPopupAnnotation*>(Create(own ? own : GetGroupEntry("Popup"), GetPage()).Get());
  if (popup && !popup->GetParent()) {
    popup->m_parent = this;
    m_popup = popup;
  }
  return popup;
}

void CMarkupAnnotation::SetPopup(CPopupAnnotation* popup) {
  const BSE::CObjectPtr<CMarkupAnnotation> self(this);  // the old pop-up may be the last to hold it
  const BSE::CObjectPtr<CPopupAnnotation> old = GetPopup();
  if (popup == old && popup && popup->GetParent() == self) return;
  if (old && old->GetParent() == self) old->SetParent(nullptr);
  if (popup)
    popup->SetParent(this);
  else if (GetEntry("Popup"))
    Change("Popup", nullptr);
}

BSE::CObjectPtr<CPopupAnnotation> CMarkupAnnotation::GetOrCreatePopup(bool open) {
  BSE::CObjectPtr<CPopupAnnotation> popup = GetPopup();
  CPage_new* page = GetPage();
  if (popup || !page) return popup;
  BSE::CRect box;
  page->GetCropBox(box);
  popup = new CPopupAnnotation;
  popup->m_datesAutomatically = false;
  popup->SetParent(this);
  popup->SetFlags(Print | NoZoom | NoRotate);
  popup->SetOpen(open);
  popup->SetRect(PlacePopup(box, m_rect.y2));
  return page->AddAnnotation(popup) ? popup : nullptr;
}

void CMarkupAnnotation::RemovePopup() {
  const BSE::CObjectPtr<CPopupAnnotation> popup = GetPopup();
  if (popup && popup->GetParent() == this && GetPage()) GetPage()->RemoveAnnotation(popup);
  MarkForUpdate();
  SetPopup(nullptr);
}

CPopupAnnotation::~CPopupAnnotation() {
  if (!m_parent) return;
  m_parent->m_popup = nullptr;
  m_parent->SetEntry("Popup", m_object);
}

bool CPopupAnnotation::SaveEntries() {
  const BSE::CObjectPtr<CMarkupAnnotation> parent = GetParent();
  Write("Parent", parent ? parent->Serialize(GetDocument()) : nullptr);
  Write("Open", Entry::Flag(IsOpen()));
  return !parent || m_object["Parent"];
}

void CPopupAnnotation::SetOpen(bool open) {
  SetEntry("Open", Entry::Flag(open));
  MarkForUpdate();
}

BSE::CObjectPtr<CMarkupAnnotation> CPopupAnnotation::GetParent() const {
  if (m_parent) return m_parent;
  return dynamic_cast<CMarkupAnnotation*>(Create(GetEntry("Parent"), GetPage()).Get());
}

void CPopupAnnotation::SetParent(CMarkupAnnotation* parent) {
  const BSE::CObjectPtr<CMarkupAnnotation> old = GetParent(), kept = parent;
  if (old && old != kept && old->GetPopup() == this) {
    old->m_popup = nullptr;
    old->Change("Popup", nullptr);
  }
  if (parent && parent->m_popup && parent->m_popup != this) parent->m_popup->SetParent(nullptr);
  m_parent = parent;
  SetEntry("Parent", nullptr);
  MarkForUpdate();
  if (!parent) return;
  parent->m_popup = this;
  if (!m_object || parent->GetEntry("Popup") != m_object) parent->Change("Popup", m_object);
}

}  // namespace PDF

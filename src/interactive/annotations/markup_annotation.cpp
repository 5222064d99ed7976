#include "interactive/annotations/markup_annotation.h"

#include "bse/stream/memory_stream.h"
#include "bse/system/trace.h"
#include "pdf/object/values.h"

namespace PDF {

constexpr int64_t LongestRichText = 16 << 20;

CTextString CMarkupAnnotation::GetRichContents() const {
  CObjectPtr contents = GetGroupSource()["RC"];
  CStreamPtr data = contents->IsStream() ? contents->OnGetDecodedStream() : nullptr;
  if (!data) return contents->GetStringValue();
  auto text = BSE::MakeObject<BSE::CBufferStream>();
  text->CopyFrom(data, LongestRichText);
  return CString(text->GetArray().GetData(), static_cast<int>(text->GetLength()));
}

BSE::CDate CMarkupAnnotation::GetCreationDate() const { return GetDate(GetGroupSource()["CreationDate"]); }

BSE::CObjectPtr<CPopupAnnotation> CMarkupAnnotation::GetPopup() const {
  CObjectPtr own = m_object["Popup"];
  return dynamic_cast<CPopupAnnotation*>(Create(own ? own : GetGroupSource()["Popup"], GetPage()).Get());
}

double CMarkupAnnotation::GetOpacity() const {
  CObjectPtr opacity = m_object["CA"];
  return opacity->IsNumber() ? opacity->GetRealValue() : 1.0;
}

CObjectPtr CMarkupAnnotation::GetRepliedDictionary() const {
  CObjectPtr replied = m_object["IRT"];
  if (replied->IsString()) BSE::Trace("E", "PDF Annotation", "Cannot find IRT annotation by name.");
  return replied->IsIndirect() && replied["Subtype"]->IsName() ? replied : nullptr;
}

BSE::CObjectPtr<CAnnotation> CMarkupAnnotation::GetInReplyTo() const {
  return Create(GetRepliedDictionary(), GetPage());
}

CMarkupAnnotation::EReplyType CMarkupAnnotation::GetReplyType() const {
  if (!GetRepliedDictionary()) return NoReply;
  return EqualsName(m_object["RT"], "Group") ? Group : Reply;
}

CObjectPtr CMarkupAnnotation::GetGroupSource() const { return GetReplyType() == Group ? m_object["IRT"] : m_object; }

BSE::CObjectPtr<CMarkupAnnotation> CPopupAnnotation::GetParent() const {
  return dynamic_cast<CMarkupAnnotation*>(Create(m_object["Parent"], GetPage()).Get());
}

}  // namespace PDF

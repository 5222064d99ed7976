#include "meta/schema/schema_description.h"

namespace XMP {
namespace {

bool TakeKeyword(std::u16string_view& text, std::u16string_view keyword) {
  XML::TakeWhile(text, XML::IsWhiteSpace);
  if (!XML::StartsWithIgnoringCase(text, keyword)) return false;
  text.remove_prefix(keyword.size());
  return true;
}

}  // namespace

CPropertyDescription* CSchemaDescription::AddProperty(CTextRef name, CAdHocType* type, ECategory category,
                                                      CTextRef description, SReplacement replacement) {
  return m_properties.SetAt(name, new CPropertyDescription(name, type, category, description, std::move(replacement)));
}

CTypeReference* CSchemaDescription::GetTypeReference(CTextRef name) {
  CTypeReference* known = m_typeReferences.Lookup(name);
  return known ? known : m_typeReferences.SetAt(name, new CTypeReference(name));
}

// The form begins with the container's own name, so types of the same form are of the same class.
template <class T>
T* CSchemaDescription::Intern(BSE::CObjectPtr<T> type) {
  const std::u16string form = type->GetText();
  CContainerType* known = m_containerTypes.Lookup(form);
  return static_cast<T*>(known ? known : m_containerTypes.SetAt(form, type));
}

CArrayType* CSchemaDescription::GetArrayType(EArrayKind kind, bool byLanguage, CAdHocType* element) {
  return Intern(BSE::MakeObject<CArrayType>(kind, byLanguage, element));
}

CChoiceType* CSchemaDescription::GetChoiceType(bool isOpen, CAdHocType* element) {
  return Intern(BSE::MakeObject<CChoiceType>(isOpen, element));
}

CAdHocType* CSchemaDescription::ParseValueType(std::u16string_view text, int depth) {
  const auto parseElement = [&] {
    TakeKeyword(text, u"of ");
    return ParseValueType(text, depth + 1);
  };
  if (depth < MostContainers) {
    if (TakeKeyword(text, u"bag ")) return GetArrayType(BagKind, false, parseElement());
    if (TakeKeyword(text, u"seq ")) return GetArrayType(SeqKind, false, parseElement());
    if (TakeKeyword(text, u"alt ")) return GetArrayType(AltKind, false, parseElement());
    if (TakeKeyword(text, u"lang alt")) return GetArrayType(AltKind, true, GetTypeReference(u"Text"));
    if (TakeKeyword(text, u"open choice ")) return GetChoiceType(true, parseElement());
    if (TakeKeyword(text, u"closed choice ")) return GetChoiceType(false, parseElement());
  }
  return GetTypeReference(std::u16string(text));
}

}  // namespace XMP

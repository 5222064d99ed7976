// What is known of one namespace of XMP: its properties and the value types that it defines.
#pragma once

#include "meta/schema/value_type.h"

namespace XMP {

enum ECategory : unsigned { Internal, External };

// The property to use in place of a deprecated one. When it is required, the old one is forbidden.
struct SReplacement {
  CUri* ns = nullptr;
  std::u16string name;
  bool isRequired = true;
};

class IPropertyDescription : public virtual IFieldDescription {
public:
  virtual ECategory GetCategory() const = 0;
  virtual CUri* GetReplacementNamespace() const = 0;
  virtual CTextRef GetReplacementName() const = 0;
  virtual bool IsReplacementRequired() const = 0;
};

class CPropertyDescription final : public IPropertyDescription,
                                   public CVisitedAs<CPropertyDescription, CFieldDescription> {
public:
  CPropertyDescription(CTextRef name, CAdHocType* type, ECategory category, CTextRef description,
                       SReplacement replacement)
      : CVisitedAs(name, type, description, Optional), m_category(category), m_replacement(std::move(replacement)) {}

  ECategory GetCategory() const override { return m_category; }
  CUri* GetReplacementNamespace() const override { return m_replacement.ns; }
  CTextRef GetReplacementName() const override { return m_replacement.name; }
  bool IsReplacementRequired() const override { return m_replacement.isRequired; }

private:
  ECategory m_category;
  SReplacement m_replacement;
};

class ISchemaDescription : public virtual BSE::IObject {
public:
  virtual CUri* GetNamespace() const = 0;
  virtual CTextRef GetPrefix() const = 0;  // the preferred one; may be empty
  virtual bool IsPrefixRequired() const = 0;
  virtual CTextRef GetDescription() const = 0;
  virtual BSE::CObjectPtr<IPropertyDescription> GetProperty(CTextRef name) const = 0;
  virtual CTypeDescription* GetValueType(CTextRef name) const = 0;
};

// A schema to which properties and types are added. It owns all that its functions make; what is added replaces what
// had the same name.
class CSchemaDescription final : public ISchemaDescription, public BSE::CObject, public CVisitedAs<CSchemaDescription> {
public:
  CSchemaDescription(CTextRef description, CUri* ns, CTextRef prefix, bool isPrefixRequired)
      : m_description(description.GetView()),
        m_namespace(ns),
        m_prefix(prefix.GetView()),
        m_isPrefixRequired(isPrefixRequired) {}

  CUri* GetNamespace() const override { return m_namespace; }
  CTextRef GetPrefix() const override { return m_prefix; }
  bool IsPrefixRequired() const override { return m_isPrefixRequired; }
  CTextRef GetDescription() const override { return m_description; }
  BSE::CObjectPtr<IPropertyDescription> GetProperty(CTextRef name) const override { return m_properties.Lookup(name); }
  CTypeDescription* GetValueType(CTextRef name) const override { return m_valueTypes.Lookup(name); }
  const XML::COrderedMap<CTextRef, CPropertyDescription>& GetProperties() const { return m_properties; }
  const XML::COrderedMap<CTextRef, CTypeDescription>& GetValueTypes() const { return m_valueTypes; }

  CPropertyDescription* AddProperty(CTextRef name, CAdHocType* type, ECategory category, CTextRef description,
                                    SReplacement replacement = {});
  BSE::CObjectPtr<CPropertyDescription> RemoveProperty(CTextRef name) { return m_properties.RemoveKey(name); }
  void AddBuiltinType(unsigned kind) { AddType(new CBuiltinTypeDescription(kind)); }
  void AddSimpleType(CTextRef name, CTextRef description) { AddType(new CSimpleTypeDescription(name, description)); }
  CStructTypeDescription* AddStructType(CTextRef name, CTextRef description, CUri* ns, CTextRef prefix,
                                        bool isPrefixRequired) {
    return AddType(new CStructTypeDescription(name, description, ns, prefix, isPrefixRequired));
  }

  // One object for each form.
  CTypeReference* GetTypeReference(CTextRef name);
  CArrayType* GetArrayType(EArrayKind kind, bool byLanguage, CAdHocType* element);
  CChoiceType* GetChoiceType(bool isOpen, CAdHocType* element);
  // "Text", "bag of Text", "Lang Alt", "closed choice of seq Integer". What it does not understand is a name.
  CAdHocType* ParseValueType(CTextRef text) { return ParseValueType(text.GetView(), 0); }

private:
  static constexpr int MostContainers = 16;  // within each other

  CAdHocType* ParseValueType(std::u16string_view text, int depth);
  template <class T>
  T* AddType(T* type) {
    m_valueTypes.SetAt(type->GetName(), type);
    return type;
  }
  template <class T>
  T* Intern(BSE::CObjectPtr<T> type);

  std::u16string m_description;
  CUri* m_namespace;
  std::u16string m_prefix;
  bool m_isPrefixRequired;
  XML::COrderedMap<CTextRef, CPropertyDescription> m_properties;
  XML::COrderedMap<CTextRef, CTypeDescription> m_valueTypes;
  XML::COrderedMap<CTextRef, CContainerType> m_containerTypes;
  XML::COrderedMap<CTextRef, CTypeReference> m_typeReferences;
};

}  // namespace XMP

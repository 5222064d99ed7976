// The types of XMP values. Properties and fields have a type that is spelt out where it is used ("bag Text"); that ends
// in a reference, which a pool resolves to the description of a named type. All belong to the description of a schema.
#pragma once

#include "meta/schema/schema_visitor.h"
#include "meta/xmp/node.h"

namespace XMP {

// Base of both kinds of type: those spelt out at the place of use (CAdHocType) and the named
// descriptions they lead to (CTypeDescription). The constructor copies the name, so the text
// passed in may go away afterwards, while GetName lends the copy.
class CType : public BSE::CObject, public ISchemaElement {
public:
  CTextRef GetName() const { return m_name; }

protected:
  explicit CType(CTextRef name) : m_name(name.GetView()) {}

private:
  std::u16string m_name;
};

// A type as it is written where a property or field is declared. By default its text is just its
// name; containers override AppendTo to add what they contain.
class CAdHocType : public CType {
public:
  // The form that CSchemaDescription::ParseValueType reads.
  virtual std::u16string& AppendTo(std::u16string& text) const { return text += GetName().GetView(); }
  std::u16string GetText() const {
    std::u16string text;
    return AppendTo(text);
  }

protected:
  using CType::CType;
};

// The leaf of a spelt-out type. It holds nothing but a name, so the kind of the named type is
// unknown until a pool has resolved it.
class CTypeReference final : public CVisitedAs<CTypeReference, CAdHocType> {
public:
  explicit CTypeReference(CTextRef name) : CVisitedAs(name) {}
};

// A type wrapped around one element type, which may itself be a container. The element is a bare
// pointer that is not owned here, so it has to live as long as this object.
class CContainerType : public CAdHocType {
public:
  CAdHocType* GetElementType() const { return m_element; }
  // The qualified call appends this type's own name, then comes a space, then the element appends
  // itself to the same string. An open choice of Text gives "open choice of", then " ", then
  // "Text"; nested containers recurse in the same way.
  std::u16string& AppendTo(std::u16string& text) const override {
    return m_element->AppendTo(CAdHocType::AppendTo(text) += u' ');
  }

protected:
  CContainerType(CTextRef name, CAdHocType* element) : CAdHocType(name), m_element(element) {}

private:
  CAdHocType* m_element;
};

class CArrayType final : public CVisitedAs<CArrayType, CContainerType> {
public:
  // `byLanguage` counts only together with AltKind; for any other kind it is ignored, the plain
  // name of the kind is used and IsLangAlt is false.
  CArrayType(EArrayKind kind, bool byLanguage, CAdHocType* element)
      : CVisitedAs(kind == AltKind && byLanguage ? u"lang alt" : XMP::GetName(kind), element),
        m_kind(kind),
        m_isLangAlt(kind == AltKind && byLanguage) {}

  EArrayKind GetArrayKind() const { return m_kind; }
  bool IsLangAlt() const { return m_isLangAlt; }
  // "lang alt" is the complete spelling, so its element is left out of the text although
  // GetElementType still returns it.
  std::u16string& AppendTo(std::u16string& text) const override {
    return m_isLangAlt ? CAdHocType::AppendTo(text) : CContainerType::AppendTo(text);
  }

private:
  EArrayKind m_kind;
  bool m_isLangAlt;
};

// Which values may be chosen is not known: a choice is checked as its element type.
class CChoiceType final : public CVisitedAs<CChoiceType, CContainerType> {
public:
  // The name ends in "of" because AppendTo puts the element's text right after it, as in "closed
  // choice of Integer".
  CChoiceType(bool isOpen, CAdHocType* element)
      : CVisitedAs(isOpen ? u"open choice of" : u"closed choice of", element) {}
};

class CTypeDescription : public CType {
public:
  CTextRef GetDescription() const { return m_description; }

protected:
  CTypeDescription(CTextRef name, CTextRef description) : CType(name), m_description(description.GetView()) {}

private:
  std::u16string m_description;
};

class CBuiltinTypeDescription final : public CVisitedAs<CBuiltinTypeDescription, CTypeDescription> {
public:
  // The values index Names, so both must keep the same order. XPath is 10 and Rational is set to
  // 12; the gap at 11 is matched by an empty entry in Names.
  enum EKind : unsigned {
    Boolean,
    Date,
    Integer,
    Locale,
    Real,
    MIMEType,
    ProperName,
    Text,
    URI,
    URL,
    XPath,
    Rational = 12,
    Point
  };
  // Each row has room for 11 units: the longest name, "ProperName", takes 10 and its terminator
  // one. A longer name needs a larger bound.
  static constexpr char16_t Names[][11] = {u"Boolean",  u"Date",       u"Integer",  u"Locale", u"Real",
                                           u"MIMEType", u"ProperName", u"Text",     u"URI",    u"URL",
                                           u"XPath",    u"",           u"Rational", u"Point"};

  // Takes a plain number, which may lie outside the enumeration. Names has 14 entries, so 13 gives
  // "Point", while 11 and anything from 14 on give an empty name; GetKind still returns the number
  // as it was passed.
  explicit CBuiltinTypeDescription(unsigned kind)
      : CVisitedAs(kind < std::size(Names) ? Names[kind] : u"", nullptr), m_kind(EKind(kind)) {}
  EKind GetKind() const { return m_kind; }

private:
  EKind m_kind;
};

// A text of which nothing more is known.
class CSimpleTypeDescription final : public CVisitedAs<CSimpleTypeDescription, CTypeDescription> {
public:
  CSimpleTypeDescription(CTextRef name, CTextRef description) : CVisitedAs(name, description) {}
};

// RequiredIfStrict is for fields that are demanded only under the validator's Strict option.
enum ERequirement : unsigned { Optional, Required, RequiredIfStrict };

// Texts that are not known are empty.
class IFieldDescription : public virtual BSE::IObject {
public:
  virtual CTextRef GetName() const = 0;
  virtual CTextRef GetDescription() const = 0;
  virtual CAdHocType* GetValueType() const = 0;
  virtual ERequirement GetRequired() const = 0;
};

// Copies its texts but keeps the value type as a bare pointer, which must outlive the field.
class CFieldDescription : public virtual IFieldDescription, public BSE::CObject, public CVisitedAs<CFieldDescription> {
public:
  CFieldDescription(CTextRef name, CAdHocType* type, CTextRef description, ERequirement required)
      : m_name(name.GetView()), m_description(description.GetView()), m_type(type), m_required(required) {}

  CTextRef GetName() const override { return m_name; }
  CTextRef GetDescription() const override { return m_description; }
  CAdHocType* GetValueType() const override { return m_type; }
  ERequirement GetRequired() const override { return m_required; }

private:
  std::u16string m_name, m_description;
  CAdHocType* m_type;
  ERequirement m_required;
};

class CStructTypeDescription final : public CVisitedAs<CStructTypeDescription, CTypeDescription> {
public:
  CStructTypeDescription(CTextRef name, CTextRef description, CUri* ns, CTextRef prefix, bool isPrefixRequired)
      : CVisitedAs(name, description),
        m_namespace(ns),
        m_prefix(prefix.GetView()),
        m_isPrefixRequired(isPrefixRequired) {}

  CUri* GetNamespace() const { return m_namespace; }  // may be null
  // An empty prefix is returned as null, so a caller can't tell a prefix given as empty from one
  // that was not given.
  CTextRef GetPrefix() const { return m_prefix.empty() ? nullptr : CTextRef(m_prefix); }
  bool IsPrefixRequired() const { return m_isPrefixRequired; }

  // The same name serves as the key of the map and as the name of the new description, so GetField
  // finds a field by what its GetName returns.
  void AddField(CTextRef name, CAdHocType* type, CTextRef description, ERequirement required) {
    m_fields.SetAt(name, new CFieldDescription(name, type, description, required));
  }
  CFieldDescription* GetField(CTextRef name) const { return m_fields.Lookup(name); }
  const XML::COrderedMap<CTextRef, CFieldDescription>& GetFields() const { return m_fields; }

private:
  BSE::CObjectPtr<CUri> m_namespace;
  std::u16string m_prefix;
  bool m_isPrefixRequired;
  XML::COrderedMap<CTextRef, CFieldDescription> m_fields;
};

}  // namespace XMP

// Elements, their attributes and the namespaces of both (see node.h for who owns what).
//
// A namespace is asked for by its URI from the document's pool; null means no namespace.
#pragma once

#include "meta/xml/node.h"

struct _xmlNs;

namespace XML {

// xmlns:prefix="uri". It lives with the element that declares it.
class CNamespaceDecl : public BSE::CObject {
public:
  static CNamespaceDecl* FromNs(_xmlNs* ns, CDocument* document);

  bool IsValid() const override { return m_ns; }
  CUri* GetUri() const { return m_uri; }  // also when it has become invalid
  CTextRef GetHref() const { return m_ns ? GetText(m_uri) : nullptr; }
  CTextRef GetPrefix() const { return m_ns && !m_prefix.empty() ? CTextRef(m_prefix) : nullptr; }

private:
  friend class CDocument;
  friend class CElement;
  friend class CNSNode;

  CNamespaceDecl(_xmlNs* ns, CDocument* document, CUri* uri);
  bool BelongsTo(const CDocument* document) const { return m_ns && m_document == document; }

  _xmlNs* m_ns;
  CDocument* m_document;
  BSE::CObjectPtr<CUri> m_uri;
  std::u16string m_prefix;
};

class CNSNode : public CNode {
public:
  CTextRef GetPrefix() const;
  bool PrefixEquals(CTextRef text) const { return GetPrefix() == text; }
  void SetName(CTextRef name);

  CNamespaceDecl* GetNamespaceDecl() const;
  CUri* GetNamespaceUri() const;
  bool IsInNamespace(const CUri* uri) const { return GetNamespaceUri() == uri; }
  bool Is(const CUri* uri, CTextRef name) const { return IsInNamespace(uri) && NameEquals(name); }
  // Null takes the node out of its namespace; a declaration of another document is refused.
  CNamespaceDecl* SetNamespace(CNamespaceDecl* declaration);

protected:
  using CNode::CNode;
};

class CAttr final : public CNodeOfKind<CAttr, CNSNode> {
public:
  using CNodeOfKind::CNodeOfKind;
  unsigned Accept(IVisitor& visitor) override;

  CElement* GetOwnerElement() const;
  CAttr* GetNextAttribute() const;
  CAttr* GetPreviousAttribute() const;
  CAttr* FindNextAttributeNS(const CUri* uri) const;
  CAttr* FindPreviousAttributeNS(const CUri* uri) const;
};

class CElement final : public CNodeOfKind<CElement, CNSNode> {
public:
  using CNodeOfKind::CNodeOfKind;
  unsigned Accept(IVisitor& visitor) override;

  // By the local name, in whatever namespace. A default of the document type has a value, but no node.
  CTextRef GetAttribute(CTextRef name) const;
  bool HasAttribute(CTextRef name) const;
  CAttr* GetAttributeNode(CTextRef name) const;
  bool SetAttribute(CTextRef name, CTextRef value);  // the name may have a prefix that is in scope
  bool RemoveAttribute(CTextRef name) { return RemoveAttributeNS(nullptr, name); }

  CTextRef GetAttributeNS(const CUri* uri, CTextRef name) const;
  bool HasAttributeNS(const CUri* uri, CTextRef name) const;
  CAttr* GetAttributeNodeNS(const CUri* uri, CTextRef name) const;
  bool SetAttributeNS(CNamespaceDecl* declaration, CTextRef name, CTextRef value);
  bool SetAttributeNS(CNamespaceDecl* declaration, const char* utf8Name, const char* utf8Value);
  bool RemoveAttributeNS(const CUri* uri, CTextRef name);

  CAttr* GetFirstAttribute() const;
  CAttr* GetLastAttribute() const;
  CAttr* FindFirstAttributeNS(const CUri* uri) const;
  CAttr* FindLastAttributeNS(const CUri* uri) const;
  // Whether an attribute has a namespace that is not one of these.
  bool HasAttributeOutside(std::span<const CUri* const> uris) const;

  CElement* GetParentElement() const;
  CElement* GetFirstChildElement() const;
  CElement* GetLastChildElement() const;
  CElement* GetNextElementSibling() const;
  CElement* GetPreviousElementSibling() const;
  // A null name matches every name.
  CElement* FindFirstChildElement(const CUri* uri, CTextRef name) const;
  CElement* FindLastChildElement(const CUri* uri, CTextRef name) const;
  CElement* FindNextElementSibling(const CUri* uri, CTextRef name) const;
  CElement* FindPreviousElementSibling(const CUri* uri, CTextRef name) const;
  CElement* FindFirstChildElementNS(const CUri* uri) const { return FindFirstChildElement(uri, nullptr); }
  CElement* FindLastChildElementNS(const CUri* uri) const { return FindLastChildElement(uri, nullptr); }
  CElement* FindNextElementSiblingNS(const CUri* uri) const { return FindNextElementSibling(uri, nullptr); }
  CElement* FindPreviousElementSiblingNS(const CUri* uri) const { return FindPreviousElementSibling(uri, nullptr); }

  // A new last child; without a declaration as argument, in the namespace of this element.
  CElement* CreateChildElement(CNamespaceDecl* declaration, CTextRef name);
  CElement* CreateChildElement(CTextRef name) { return CreateChildElement(GetNamespaceDecl(), name); }
  bool HasTextContent() const;  // a child is a text that is not blank

  // A null prefix declares the default namespace. Null when the element declares that prefix already.
  CNamespaceDecl* DeclareNamespace(CUri* uri, CTextRef prefix);
  // Does nothing unless this element is the one that declares it.
  void RemoveNamespaceDecl(CNamespaceDecl* declaration);

private:
  friend class CNode;

  void FormatErrorPath(BSE::CContextError& error) override;
  bool SetAttributeIn(_xmlNs* ns, CTextRef name, CTextRef value);
};

}  // namespace XML

/*
 * Gives access to elements, attributes and namespace declarations by calling libxml2 on the
 * wrapped node and wrapping what it returns. Namespaces are compared by the address of their URI
 * object, which works because URIs are interned in the document's pool. Searches share one helper
 * that walks siblings in either direction. Changes that affect wrappers or names tell the owning
 * document: it unbinds wrappers before libxml2 frees nodes, forgets remembered positions and keeps
 * removed declarations.
 */
#include "meta/xml/element.h"

#include <algorithm>

#include "bse/memory.h"
#include "meta/xml/document.h"
#include "meta/xml/libxml.h"

namespace XML {
namespace {

// Tests `node` itself first and then follows `next`, so callers that want to skip the current node
// pass its neighbour. A null name matches by namespace alone, and a null URI matches nodes without
// a namespace.
template <class T>
T* FindMatch(T* node, T* (T::*next)() const, const CUri* uri, CTextRef name = nullptr) {
  const std::u16string wanted = name.ToString();  // it may lie in the buffer that names are lent in
  while (node && !(name ? node->Is(uri, wanted) : node->IsInNamespace(uri))) node = (node->*next)();
  return node;
}

// libxml2 also finds the declaration of a default.
CAttr* WrapAttribute(xmlAttr* found) {
  // A default is an xmlAttributePtr cast to xmlAttr, with another type and layout, so it must not
  // be wrapped as an attribute.
  return found && found->type == XML_ATTRIBUTE_NODE ? static_cast<CAttr*>(CNode::FromNode(AsNode(found))) : nullptr;
}

}  // namespace

// The reference taken here stands for the link from the xmlNs. CDocument::Unbind gives it back
// when it cuts that link, so the wrapper lives at least as long as the declaration is bound.
CNamespaceDecl::CNamespaceDecl(xmlNs* ns, CDocument* document, CUri* uri)
    : m_ns(ns), m_document(document), m_uri(uri), m_prefix(FromUtf8(ViewOf(ns->prefix))) {
  ns->_private = this;
  AddRef();
}

// Makes at most one wrapper for each xmlNs: a second call finds the first through `_private`.
// Callers may therefore compare declarations by address.
CNamespaceDecl* CNamespaceDecl::FromNs(xmlNs* ns, CDocument* document) {
  if (!ns || !document) return nullptr;
  if (ns->_private) return static_cast<CNamespaceDecl*>(ns->_private);
  return new CNamespaceDecl(ns, document, ns->href ? document->InternUri(FromUtf8(ViewOf(ns->href))) : nullptr);
}

CTextRef CNSNode::GetPrefix() const {
  const CNamespaceDecl* declaration = GetNamespaceDecl();
  return declaration ? declaration->GetPrefix() : nullptr;
}

// Positions in error paths are counted among siblings of the same name, so a new name makes the
// remembered ones stale.
void CNSNode::SetName(CTextRef name) {
  if (!m_node || !name) return;
  LibXML().xmlNodeSetName(m_node, CUtf8(name));
  GetOwnerDocument()->TreeChanged();
}

CNamespaceDecl* CNSNode::GetNamespaceDecl() const {
  return m_node ? CNamespaceDecl::FromNs(m_node->ns, GetOwnerDocument()) : nullptr;
}

CUri* CNSNode::GetNamespaceUri() const {
  const CNamespaceDecl* declaration = GetNamespaceDecl();
  return declaration ? declaration->GetUri() : nullptr;
}

// Null comes back both when the change is refused and when null was passed to clear the namespace;
// the result alone does not tell these apart.
CNamespaceDecl* CNSNode::SetNamespace(CNamespaceDecl* declaration) {
  if (!m_node || (declaration && !declaration->BelongsTo(GetOwnerDocument()))) return nullptr;
  m_node->ns = declaration ? declaration->m_ns : nullptr;
  GetOwnerDocument()->TreeChanged();
  return declaration;
}

CElement* CAttr::GetOwnerElement() const { return static_cast<CElement*>(GetParentNode()); }
CAttr* CAttr::GetNextAttribute() const { return static_cast<CAttr*>(GetNextSibling()); }
CAttr* CAttr::GetPreviousAttribute() const { return static_cast<CAttr*>(GetPreviousSibling()); }

CAttr* CAttr::FindNextAttributeNS(const CUri* uri) const {
  return FindMatch(GetNextAttribute(), &CAttr::GetNextAttribute, uri);
}

CAttr* CAttr::FindPreviousAttributeNS(const CUri* uri) const {
  return FindMatch(GetPreviousAttribute(), &CAttr::GetPreviousAttribute, uri);
}

// xmlGetProp returns null for a missing attribute as well as for failed memory. Asking whether the
// attribute exists separates the two: if it does, the null can only mean that memory ran out.
// GetAttributeNS does the same.
CTextRef CElement::GetAttribute(CTextRef name) const {
  xmlChar* const value = LibXML().xmlGetProp(m_node, CUtf8(name));
  if (!value && HasAttribute(name)) BSE::ThrowOutOfMemory();
  return LendAndFree(value);
}

bool CElement::HasAttribute(CTextRef name) const { return LibXML().xmlHasProp(m_node, CUtf8(name)); }

CAttr* CElement::GetAttributeNode(CTextRef name) const {
  return WrapAttribute(LibXML().xmlHasProp(m_node, CUtf8(name)));
}

CTextRef CElement::GetAttributeNS(const CUri* uri, CTextRef name) const {
  xmlChar* const value = LibXML().xmlGetNsProp(m_node, CUtf8(name), CUtf8(GetText(uri)));
  if (!value && HasAttributeNS(uri, name)) BSE::ThrowOutOfMemory();
  return LendAndFree(value);
}

bool CElement::HasAttributeNS(const CUri* uri, CTextRef name) const {
  return LibXML().xmlHasNsProp(m_node, CUtf8(name), CUtf8(GetText(uri)));
}

CAttr* CElement::GetAttributeNodeNS(const CUri* uri, CTextRef name) const {
  return HasAttributes() ? WrapAttribute(LibXML().xmlHasNsProp(m_node, CUtf8(name), CUtf8(GetText(uri)))) : nullptr;
}

// Setting the value of an existing attribute makes libxml2 free its old text nodes but keep the
// attribute. Their wrappers must be unbound first or they would point to freed memory; the wrapper
// of the attribute itself stays valid.
bool CElement::SetAttributeIn(xmlNs* ns, CTextRef name, CTextRef value) {
  if (!m_node || !name) return false;
  const CUtf8 utf8Name(name);
  xmlAttr* old = LibXML().xmlHasNsProp(m_node, utf8Name, ns ? ns->href : nullptr);
  if (old && old->type == XML_ATTRIBUTE_NODE) GetOwnerDocument()->UnbindChildren(AsNode(old), true);
  return LibXML().xmlSetNsProp(m_node, ns, utf8Name, CUtf8(value));
}

// Splits the name at the first colon and looks the prefix up from this element outwards. With
// "a:b" and `a` in scope, "b" is set in that namespace. If `a` is not declared, the whole "a:b"
// becomes the name of an attribute without a namespace, as does a name without a colon.
bool CElement::SetAttribute(CTextRef name, CTextRef value) {
  std::u16string_view local = name.GetView();
  const std::u16string prefix(TakeUntil(local, u":"));
  xmlNs* ns = m_node && Take(local, u":") ? LibXML().xmlSearchNs(m_node->doc, m_node, CUtf8(prefix)) : nullptr;
  // `local` is the tail of `name` and ends where it ends, so its data can be passed on without a
  // length.
  return SetAttributeIn(ns, ns ? CTextRef(local.data()) : name, value);
}

bool CElement::SetAttributeNS(CNamespaceDecl* declaration, CTextRef name, CTextRef value) {
  if (declaration && !declaration->BelongsTo(GetOwnerDocument())) return false;
  return SetAttributeIn(declaration ? declaration->m_ns : nullptr, name, value);
}

// A null value sets an empty attribute, while a null name is refused.
bool CElement::SetAttributeNS(CNamespaceDecl* declaration, const char* utf8Name, const char* utf8Value) {
  return utf8Name && SetAttributeNS(declaration, FromUtf8(utf8Name), FromUtf8(utf8Value ? utf8Value : ""));
}

// The pointer holds the attribute while it leaves the tree and stays set afterwards, so the result
// tells whether there was one to remove. A default from the document type has no node and gives
// false.
bool CElement::RemoveAttributeNS(const CUri* uri, CTextRef name) {
  const BSE::CObjectPtr<CNode> attribute = GetAttributeNodeNS(uri, name);
  if (attribute) attribute->Detach();
  return attribute;
}

CAttr* CElement::GetFirstAttribute() const { return m_node ? WrapAttribute(m_node->properties) : nullptr; }

// libxml2 keeps no pointer to the last attribute, so the list is walked from the front each time.
CAttr* CElement::GetLastAttribute() const {
  xmlAttr* attribute = m_node ? m_node->properties : nullptr;
  while (attribute && attribute->next) attribute = attribute->next;
  return WrapAttribute(attribute);
}

CAttr* CElement::FindFirstAttributeNS(const CUri* uri) const {
  return FindMatch(GetFirstAttribute(), &CAttr::GetNextAttribute, uri);
}

CAttr* CElement::FindLastAttributeNS(const CUri* uri) const {
  return FindMatch(GetLastAttribute(), &CAttr::GetPreviousAttribute, uri);
}

// Attributes without a namespace are passed over. The URIs must come from this document's pool: an
// equal text from another pool has another address and would count as outside.
bool CElement::HasAttributeOutside(std::span<const CUri* const> uris) const {
  for (const CAttr* attribute = GetFirstAttribute(); attribute; attribute = attribute->GetNextAttribute())
    if (const CUri* uri = attribute->GetNamespaceUri(); uri && std::ranges::find(uris, uri) == uris.end()) return true;
  return false;
}

// For the document element the walk meets only the document node, which is no element, and so ends
// in null.
CElement* CElement::GetParentElement() const {
  return m_node ? FindElement(m_node->parent, &xmlNode::parent) : nullptr;
}

CElement* CElement::GetFirstChildElement() const {
  return m_node ? FindElement(m_node->children, &xmlNode::next) : nullptr;
}

CElement* CElement::GetLastChildElement() const { return m_node ? FindElement(m_node->last, &xmlNode::prev) : nullptr; }

CElement* CElement::GetNextElementSibling() const {
  return m_node ? FindElement(m_node->next, &xmlNode::next) : nullptr;
}

CElement* CElement::GetPreviousElementSibling() const {
  return m_node ? FindElement(m_node->prev, &xmlNode::prev) : nullptr;
}

// Steps from element to element, so text, comments and processing instructions in between are
// passed over.
CElement* CElement::FindFirstChildElement(const CUri* uri, CTextRef name) const {
  return FindMatch(GetFirstChildElement(), &CElement::GetNextElementSibling, uri, name);
}

CElement* CElement::FindLastChildElement(const CUri* uri, CTextRef name) const {
  return FindMatch(GetLastChildElement(), &CElement::GetPreviousElementSibling, uri, name);
}

CElement* CElement::FindNextElementSibling(const CUri* uri, CTextRef name) const {
  return FindMatch(GetNextElementSibling(), &CElement::GetNextElementSibling, uri, name);
}

CElement* CElement::FindPreviousElementSibling(const CUri* uri, CTextRef name) const {
  return FindMatch(GetPreviousElementSibling(), &CElement::GetPreviousElementSibling, uri, name);
}

CElement* CElement::CreateChildElement(CNamespaceDecl* declaration, CTextRef name) {
  return m_node ? static_cast<CElement*>(AppendChild(GetOwnerDocument()->CreateElement(declaration, name))) : nullptr;
}

// Looks at direct children only. Text inside a child element doesn't count, and neither does a
// CDATA section, which has a node type of its own.
bool CElement::HasTextContent() const {
  for (const xmlNode* child = m_node ? m_node->children : nullptr; child; child = child->next)
    if (child->type == XML_TEXT_NODE && !LibXML().xmlIsBlankNode(child)) return true;
  return false;
}

// The prefix `xml` is bound by XML itself and is refused. The wrapper takes `uri` as it is,
// without interning it again, so it should come from this document's pool for later comparisons to
// match.
CNamespaceDecl* CElement::DeclareNamespace(CUri* uri, CTextRef prefix) {
  if (!m_node || !GetText(uri) || prefix == u"xml") return nullptr;
  xmlNs* ns = LibXML().xmlNewNs(m_node, CUtf8(uri->GetText()), CUtf8(prefix));
  return ns ? new CNamespaceDecl(ns, GetOwnerDocument(), uri) : nullptr;
}

void CElement::RemoveNamespaceDecl(CNamespaceDecl* declaration) {
  if (!m_node || !declaration) return;
  // `link` points to the pointer that leads to the current declaration, so the first one is
  // unlinked just like the others. The declaration is retired, not freed, because nodes may still
  // refer to it. An invalid one has a null `m_ns`, which matches nothing.
  xmlNs** link = &m_node->nsDef;
  while (*link && *link != declaration->m_ns) link = &(*link)->next;
  if (*link) GetOwnerDocument()->Retire(std::exchange(*link, (*link)->next));
}

}  // namespace XML

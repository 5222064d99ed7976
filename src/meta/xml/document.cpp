/*
 * Builds XML documents on libxml2 trees and takes them down again. A libxml2 node or namespace
 * points to its wrapper through `_private`, and the wrapper points back, so both links must be cut
 * before libxml2 frees the memory. Nodes without a parent are tracked apart, as freeing the tree
 * would not reach them. Namespace declarations whose element is gone are kept until the document
 * ends, because other nodes may still point to them. The functions that create nodes return null
 * once the document has no tree.
 */
#include "meta/xml/document.h"

#include "meta/xml/libxml.h"
#include "meta/xml/parser.h"

namespace XML {

CDocument::CDocument(xmlNode* node, CUriPool* uriPool, BSE::IErrorContext* parentContext)
    : CNodeOfKind(nullptr), m_uriPool(uriPool ? uriPool : new CUriPool), m_parentContext(parentContext) {
  Bind(node);
}

CDocument::CDocument(CUriPool* uriPool, BSE::IErrorContext* parentContext)
    : CDocument(AsNode(LibXML().xmlNewDoc(nullptr)), uriPool, parentContext) {}

// The tree starts as null because the parser needs this object as its context. Once the delegated
// constructor is done the object counts as built, so if parsing throws, the destructor runs and
// returns at its null check.
CDocument::CDocument(BSE::IStream* stream, const CUri* documentUri, bool keepBlanks, CUriPool* uriPool,
                     BSE::IErrorContext* parentContext, unsigned options)
    : CDocument(nullptr, uriPool, parentContext) {
  Bind(AsNode(CParser(stream, this).Parse(GetText(documentUri), keepBlanks, options)));
}

// The order matters: detached trees go first, and as freeing them adds to `m_retired`, that list
// is emptied only afterwards. FreeDetached erases its node from the set, which ends the loop. The
// document's own link is cleared last, just before the tree is freed.
CDocument::~CDocument() {
  if (!m_node) return;
  while (!m_detached.empty()) FreeDetached(*m_detached.begin());
  UnbindChildren(m_node, false);
  for (xmlNs* ns = m_node->doc->oldNs; ns; ns = ns->next) Unbind(ns);
  for (xmlNs* ns : m_retired) {
    Unbind(ns);
    LibXML().xmlFreeNs(ns);
  }
  m_node->_private = nullptr;
  LibXML().xmlFreeDoc(std::exchange(m_node, nullptr)->doc);
}

void CDocument::Unbind(xmlNode* node, bool retire) {
  // Only these types have `properties` and `nsDef`. An attribute that is cast to xmlNode shares
  // just the leading members, so reading further would hit other data.
  if (node->type == XML_ELEMENT_NODE || node->type == XML_XINCLUDE_START) {
    for (xmlAttr* attribute = node->properties; attribute; attribute = attribute->next)
      Unbind(AsNode(attribute), retire);
    while (retire && node->nsDef) Retire(std::exchange(node->nsDef, node->nsDef->next));
    for (xmlNs* ns = node->nsDef; ns; ns = ns->next) Unbind(ns);
  }
  UnbindChildren(node, retire);
  // The local pointer keeps the wrapper alive to the end of the block. A node with a parent also
  // has a reference on behalf of the tree, which is given back here; a detached one has none.
  if (const BSE::CObjectPtr<CNode> wrapper = static_cast<CNode*>(std::exchange(node->_private, nullptr))) {
    wrapper->m_node = nullptr;
    if (node->parent) wrapper->Release();
  }
}

void CDocument::UnbindChildren(xmlNode* node, bool retire) {
  // The children of an entity reference belong to the entity's declaration, not to this node.
  if (node->type == XML_ENTITY_REF_NODE) return;
  for (xmlNode* child = node->children; child; child = child->next) Unbind(child, retire);
}

void CDocument::Unbind(xmlNs* ns) {
  if (auto* wrapper = static_cast<CNamespaceDecl*>(std::exchange(ns->_private, nullptr))) {
    wrapper->m_ns = nullptr;
    wrapper->Release();
  }
}

// Expects a declaration that the caller has already unlinked from its element; its own link is cut
// so that it stands alone.
void CDocument::Retire(xmlNs* ns) {
  Unbind(ns);
  ns->next = nullptr;
  m_retired.push_back(ns);
}

// The declarations are retired first, since xmlFreeNode would free them together with their
// element. Remembered positions are dropped because they are keyed by node addresses, which
// libxml2 may hand out again.
void CDocument::FreeDetached(xmlNode* node) {
  m_detached.erase(node);
  TreeChanged();
  Unbind(node, true);
  LibXML().xmlFreeNode(node);
}

CElement* CDocument::GetDocumentElement() const {
  return m_node ? FindElement(m_node->children, &xmlNode::next) : nullptr;
}

CTextRef CDocument::GetEncoding() const { return m_node ? Lend(m_node->doc->encoding) : nullptr; }

CElement* CDocument::CreateElement(CNamespaceDecl* declaration, CTextRef name) {
  if (!m_node || !name || (declaration && !declaration->BelongsTo(this))) return nullptr;
  xmlNs* ns = declaration ? declaration->m_ns : nullptr;
  return CElement::FromNode(LibXML().xmlNewDocNode(m_node->doc, ns, CUtf8(name), nullptr));
}

// The element is made without a namespace first, because the declaration has to sit on an element
// that exists. If declaring fails, SetNamespace gets null and the element stays outside any
// namespace.
CElement* CDocument::CreateElementNS(CUri* uri, CTextRef prefix, CTextRef name) {
  CElement* element = CreateElement(name);
  if (element) element->SetNamespace(element->DeclareNamespace(uri, prefix));
  return element;
}

CDocumentFragment* CDocument::CreateDocumentFragment() {
  return m_node ? CDocumentFragment::FromNode(LibXML().xmlNewDocFragment(m_node->doc)) : nullptr;
}

CText* CDocument::CreateTextNode(CTextRef text) {
  return m_node ? CText::FromNode(LibXML().xmlNewDocText(m_node->doc, CUtf8(text))) : nullptr;
}

CComment* CDocument::CreateComment(CTextRef text) {
  return m_node ? CComment::FromNode(LibXML().xmlNewDocComment(m_node->doc, CUtf8(text))) : nullptr;
}

CProcessingInstruction* CDocument::CreateProcessingInstruction(CTextRef target, CTextRef data) {
  if (!m_node) return nullptr;
  return CProcessingInstruction::FromNode(LibXML().xmlNewDocPI(m_node->doc, CUtf8(target), CUtf8(data)));
}

CCData* CDocument::CreateCDataSection(CTextRef text) {
  const CUtf8 utf8(text);
  return m_node ? CCData::FromNode(LibXML().xmlNewCDataBlock(m_node->doc, utf8, ViewOf(utf8).size())) : nullptr;
}

CCData* CDocument::CreateCDataSection(const char* utf8) { return CreateCDataSection(FromUtf8(utf8 ? utf8 : "")); }

}  // namespace XML

// Wrappers and their nodes: binding, moving about, editing.
#include "meta/xml/node.h"

#include "bse/shield.h"
#include "bse/system/trace.h"
#include "meta/xml/document.h"
#include "meta/xml/libxml.h"

namespace XML {
namespace {

bool IsContent(const xmlNode* node) {
  return node->type == XML_ELEMENT_NODE || node->type == XML_TEXT_NODE || node->type == XML_CDATA_SECTION_NODE ||
         node->type == XML_ENTITY_REF_NODE || node->type == XML_PI_NODE || node->type == XML_COMMENT_NODE;
}

// The children of an entity reference are the entity's.
bool OwnsChildren(const xmlNode* node) { return node && node->type != XML_ENTITY_REF_NODE; }

}  // namespace

CNode::CNode(xmlNode* node) { Bind(node); }

void CNode::Bind(xmlNode* node) {
  if (!node) return;
  if (node->parent)
    AddRef();
  else if (node->type != XML_DOCUMENT_NODE)
    CDocument::FromNode(AsNode(node->doc))->m_detached.insert(node);
  m_node = node;
  node->_private = this;
}

CNode::~CNode() {
  if (!m_node) return;
  m_node->_private = nullptr;
  if (!m_node->parent) GetOwnerDocument()->FreeDetached(m_node);
}

CNode* CNode::FromNode(xmlNode* node) {
  if (!node) return nullptr;
  if (node->_private) return static_cast<CNode*>(node->_private);
  switch (node->type) {
    case XML_ELEMENT_NODE:
      return new CElement(node);
    case XML_ATTRIBUTE_NODE:
      return new CAttr(node);
    case XML_TEXT_NODE:
      return new CText(node);
    case XML_CDATA_SECTION_NODE:
      return new CCData(node);
    case XML_COMMENT_NODE:
      return new CComment(node);
    case XML_PI_NODE:
      return new CProcessingInstruction(node);
    case XML_DOCUMENT_FRAG_NODE:
      return new CDocumentFragment(node);
    case XML_DOCUMENT_NODE:
      BSE::Trace("E", "XML Document", "This code should never be reached!");
      return new CDocument(node, nullptr, nullptr);
    default:
      return new CNode(node);
  }
}

CNode::EType CNode::GetNodeType() const {
  return m_node && m_node->type <= XML_NOTATION_NODE ? EType(m_node->type) : OtherNode;
}

CDocument* CNode::GetOwnerDocument() const {
  return m_node ? static_cast<CDocument*>(FromNode(AsNode(m_node->doc))) : nullptr;
}

CNode* CNode::GetParentNode() const { return m_node ? FromNode(m_node->parent) : nullptr; }
CNode* CNode::GetFirstChild() const { return OwnsChildren(m_node) ? FromNode(m_node->children) : nullptr; }
CNode* CNode::GetLastChild() const { return OwnsChildren(m_node) ? FromNode(m_node->last) : nullptr; }
CNode* CNode::GetPreviousSibling() const { return m_node ? FromNode(m_node->prev) : nullptr; }
CNode* CNode::GetNextSibling() const { return m_node ? FromNode(m_node->next) : nullptr; }
bool CNode::HasChildNodes() const { return OwnsChildren(m_node) && m_node->children; }
bool CNode::HasAttributes() const { return GetNodeType() == ElementNode && m_node->properties; }

CElement* CNode::FindElement(xmlNode* node, xmlNode* xmlNode::*direction) {
  while (node && node->type != XML_ELEMENT_NODE) node = node->*direction;
  return static_cast<CElement*>(FromNode(node));
}

bool CNode::CanHold(const CNode* child) const {
  if (!m_node || !child || !child->m_node || child->m_node->doc != m_node->doc) return false;
  for (const xmlNode* above = m_node; above; above = above->parent)
    if (above == child->m_node) return false;
  switch (GetNodeType()) {
    case ElementNode:
    case DocumentNode:
    case DocumentFragmentNode:
      return IsContent(child->m_node) || child->GetNodeType() == DocumentFragmentNode;
    case AttributeNode:
    case TextNode:
      return child->GetNodeType() == TextNode;
    default:
      return false;
  }
}

bool CNode::IsParentOf(const CNode* child) const {
  return m_node && child && child->m_node && child->m_node->parent == m_node && IsContent(child->m_node);
}

void CNode::Detach() {
  if (!m_node->parent) return;
  CDocument* document = GetOwnerDocument();
  document->m_detached.insert(m_node);
  document->TreeChanged();
  LibXML().xmlUnlinkNode(m_node);
  Release();
}

// `link` answers the node that holds the content afterwards. When that is another one, libxml2 has freed the child.
template <class Link>
CNode* CNode::Attach(CNode* child, Link link) {
  if (!CanHold(child)) return nullptr;
  const BSE::CObjectPtr<CNode> held(child);
  if (child->GetNodeType() == DocumentFragmentNode) {
    CNode* last = nullptr;
    while (CNode* first = child->GetFirstChild())
      if (!(last = Attach(first, link))) break;
    return last;
  }
  child->Detach();
  xmlNode* node = child->m_node;
  node->_private = nullptr;
  xmlNode* result = link(node);
  if (!result || result == node) node->_private = child;
  if (!result) return nullptr;
  GetOwnerDocument()->m_detached.erase(node);
  GetOwnerDocument()->TreeChanged();
  if (result == node)
    child->AddRef();
  else
    child->m_node = nullptr;
  return FromNode(result);
}

CNode* CNode::AppendChild(CNode* child) {
  return Attach(child, [this](xmlNode* node) { return LibXML().xmlAddChild(m_node, node); });
}

CNode* CNode::InsertBefore(CNode* child, CNode* reference) {
  if (!reference || !m_node || reference->GetParentNode() != this || reference->GetNodeType() == AttributeNode)
    return nullptr;
  if (child == reference) return child;
  return Attach(child, [reference](xmlNode* node) { return LibXML().xmlAddPrevSibling(reference->m_node, node); });
}

CNode* CNode::PrependChild(CNode* child) {
  return HasChildNodes() ? InsertBefore(child, GetFirstChild()) : AppendChild(child);
}

BSE::CObjectPtr<CNode> CNode::RemoveChild(CNode* child) {
  if (!IsParentOf(child)) return nullptr;
  BSE::CObjectPtr<CNode> removed(child);
  child->Detach();
  return removed;
}

// A comment keeps the place meanwhile, so that no text is merged into the node that leaves.
BSE::CObjectPtr<CNode> CNode::ReplaceChild(CNode* newChild, CNode* oldChild) {
  if (!IsParentOf(oldChild) || !CanHold(newChild) || newChild == oldChild) return nullptr;
  CNode* place = InsertBefore(GetOwnerDocument()->CreateComment(u""), oldChild);
  if (!place) return nullptr;
  const BSE::CObjectPtr<CNode> removed = RemoveChild(oldChild);
  if (newChild->GetNodeType() == DocumentFragmentNode) {
    InsertBefore(newChild, place);
  } else {
    Attach(newChild, [place](xmlNode* node) {  // without merging
      xmlNode* mark = place->m_node;
      LibXML().xmlReplaceNode(mark, node);
      LibXML().xmlAddPrevSibling(node, mark);
      return node;
    });
  }
  RemoveChild(place);
  return removed;
}

BSE::CObjectPtr<CNode> CNode::CloneNode(CDocument* targetDocument) const {
  const CDocument* target = targetDocument ? targetDocument : GetOwnerDocument();
  if (!m_node || !target->IsValid()) return nullptr;
  if (GetNodeType() == DocumentNode)
    return new CDocument(AsNode(LibXML().xmlCopyDoc(m_node->doc, 1)), target->GetUriPool(), target->GetParentContext());
  return FromNode(LibXML().xmlDocCopyNode(m_node, target->m_node->doc, 1));
}

bool CNode::ReconcileNamespaces() {
  if (GetNodeType() != ElementNode) return false;
  GetOwnerDocument()->TreeChanged();
  return LibXML().xmlReconciliateNs(m_node->doc, m_node) >= 0;
}

bool CNode::ProcessXIncludes() {
  if (!m_node) return false;
  CDocument* document = GetOwnerDocument();
  const CNode* root = this == document ? document->GetDocumentElement() : this;
  if (!root) return false;
  document->UnbindChildren(root->m_node, false);
  document->TreeChanged();
  int count;
  do count = LibXML().xmlXIncludeProcessTreeFlags(root->m_node, XML_PARSE_NONET);
  while (count > 0);
  return count == 0;
}

bool CNode::Serialize(BSE::IStream* stream) const {
  if (!m_node || !stream) return false;
  // libxml2 is never told of a failure: it would print it.
  struct SOutput {
    BSE::IStream* stream;
    bool isComplete = true;
  } output{stream};
  const auto write = [](void* context, const char* bytes, int count) {
    auto& [stream, isComplete] = *static_cast<SOutput*>(context);
    isComplete = isComplete && BSE::Shield(false, [&, stream = stream] {
                   return stream->WriteAll(reinterpret_cast<const unsigned char*>(bytes), count);
                 });
    return count;
  };
  xmlOutputBuffer* buffer = LibXML().xmlOutputBufferCreateIO(write, nullptr, &output, nullptr);
  if (!buffer) return false;
  // Attributes of a document without an encoding would be written with character references.
  const xmlChar* declared = std::exchange(m_node->doc->encoding, BAD_CAST "utf-8");
  LibXML().xmlNodeDumpOutput(buffer, m_node->doc, m_node, 0, 1, "utf-8");
  m_node->doc->encoding = declared;
  return LibXML().xmlOutputBufferClose(buffer) >= 0 && output.isComplete;
}

bool CCharacterData::IsBlank() const { return m_node && LibXML().xmlIsBlankNode(m_node); }

}  // namespace XML

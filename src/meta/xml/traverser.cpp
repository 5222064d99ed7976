/*
 * Walks node trees by double dispatch: Accept picks the Visit overload for the node's class, and
 * CTraverser's overloads go down from there. An answer other than 0 travels back up and loses one
 * at each level. The normalizer hooks into the same walk, noting a declaration before it goes down
 * and dropping it on the way back.
 */
#include "meta/xml/traverser.h"

namespace XML {

unsigned CNode::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CAttr::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CDocument::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CDocumentFragment::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CElement::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CProcessingInstruction::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CText::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CCData::Accept(IVisitor& visitor) { return visitor.Visit(this); }
unsigned CComment::Accept(IVisitor& visitor) { return visitor.Visit(this); }

// Each is held: its visit may take it out of the tree.
unsigned CTraverser::VisitSiblings(CNode* first) {
  for (BSE::CObjectPtr<CNode> node = first; node; node = node->GetNextSibling())
    if (const unsigned levels = node->Accept(*this)) return levels;
  return 0;
}

unsigned CTraverser::VisitChildren(CNode* node) {
  // A child's 1 has done its work by ending this list, so the parent answers 0; a 2 becomes 1 and
  // ends the parent's siblings too.
  const unsigned levels = VisitSiblings(node->GetFirstChild());
  return levels ? levels - 1 : 0;
}

unsigned CTraverser::Visit(CElement* element) {
  // Attributes and children count as one list: an attribute's 1 leaves out the children as well.
  const unsigned levels = VisitSiblings(element->GetFirstAttribute());
  return levels ? levels - 1 : VisitChildren(element);
}

unsigned CNamespaceNormalizer::Visit(CElement* element) {
  const BSE::CObjectPtr<CNamespaceDecl> own = element->GetNamespaceDecl();
  if (!own) {
    CTraverser::Visit(element);
    return 0;
  }
  // try_emplace keeps an entry that is already there, so an inner declaration of the same URI
  // yields the outer one.
  const auto [outermost, isFirst] = m_inScope.try_emplace(own->GetUri(), own);
  element->SetNamespace(outermost->second);
  CTraverser::Visit(element);
  // This must follow the walk below, which fills m_usedByAttributes. Without the erase, later
  // siblings would be given a declaration that isn't in scope for them.
  if (isFirst)
    m_inScope.erase(own->GetUri());
  else if (!m_usedByAttributes.contains(own))
    element->RemoveNamespaceDecl(own);
  return 0;
}

unsigned CNamespaceNormalizer::Visit(CAttr* attribute) {
  const CNamespaceDecl* own = attribute->GetNamespaceDecl();
  if (!own) return 0;
  const auto outermost = m_inScope.find(own->GetUri());
  // A default declaration doesn't apply to attributes, so one without a prefix can't take over.
  if (outermost != m_inScope.end() && outermost->second->GetPrefix())
    attribute->SetNamespace(outermost->second);
  else
    m_usedByAttributes.insert(own);
  return 0;
}

}  // namespace XML

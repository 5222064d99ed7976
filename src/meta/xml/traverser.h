// Walks over XML nodes.
#pragma once

#include <unordered_map>
#include <unordered_set>

#include "meta/xml/document.h"

namespace XML {

// A visit answers 0 to go on, 1 to leave out the node's later siblings, 2 to leave out those of its parent too, and so
// on.
class IVisitor {
public:
  virtual ~IVisitor() = default;

  virtual unsigned Visit(CNode* node) = 0;  // kinds without a class of their own
  virtual unsigned Visit(CAttr* attribute) = 0;
  virtual unsigned Visit(CDocument* document) = 0;
  virtual unsigned Visit(CDocumentFragment* fragment) = 0;
  virtual unsigned Visit(CElement* element) = 0;
  virtual unsigned Visit(CProcessingInstruction* instruction) = 0;
  virtual unsigned Visit(CText* text) = 0;
  virtual unsigned Visit(CCData* section) = 0;
  virtual unsigned Visit(CComment* comment) = 0;
};

// Visits everything below a node in the order of the document, the attributes of an element before its children.
class CTraverser : public IVisitor {
public:
  unsigned Traverse(CNode* node) { return node ? node->Accept(*this) : 0; }

  unsigned Visit(CNode* node) override { return VisitChildren(node); }
  unsigned Visit(CAttr* attribute) override { return VisitChildren(attribute); }
  unsigned Visit(CDocument* document) override { return VisitChildren(document); }
  unsigned Visit(CDocumentFragment* fragment) override { return VisitChildren(fragment); }
  unsigned Visit(CElement* element) override;
  unsigned Visit(CProcessingInstruction* instruction) override { return VisitChildren(instruction); }
  unsigned Visit(CText* text) override { return VisitChildren(text); }
  unsigned Visit(CCData* section) override { return VisitChildren(section); }
  unsigned Visit(CComment* comment) override { return VisitChildren(comment); }

protected:
  unsigned VisitChildren(CNode* node);

private:
  unsigned VisitSiblings(CNode* first);
};

// Lets elements use the outermost declaration of their namespace, and removes the inner ones that no attribute needs.
// One object serves one walk.
class CNamespaceNormalizer : public CTraverser {
public:
  using CTraverser::Visit;
  unsigned Visit(CElement* element) override;
  unsigned Visit(CAttr* attribute) override;

private:
  std::unordered_map<const CUri*, BSE::CObjectPtr<CNamespaceDecl>> m_inScope;
  std::unordered_set<const CNamespaceDecl*> m_usedByAttributes;
};

}  // namespace XML

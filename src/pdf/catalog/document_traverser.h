// Walks all that carries resources in a document: the form, the nodes of the page tree, the pages with their content
// streams, and the appearances of annotations. Resources are visited where they stand, not where they are inherited.
#pragma once

#include "pdf/object/met_objects.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;

// A subclass overrides the two hooks, or any step. False stops the walk. Only the current branch stays in memory.
class CDocumentTraverser {
public:
  virtual ~CDocumentTraverser() = default;

  virtual void SetDocument(CDocument* document) { m_document = document; }
  // True when the walk came to its end. A node without kids, or one that is met again, is reported.
  bool Run();

protected:
  virtual bool Traverse(const CObjectPtr& catalog);
  virtual bool TraversePageTreeNode(const CObjectPtr& node, int& pageNumber);  // the number of the next page
  virtual bool TraversePage(const CObjectPtr& page, int pageNumber);
  virtual bool TraverseAnnotation(const CObjectPtr& annotation, const CObjectPtr& page);
  virtual bool TraverseResources(const CObjectPtr& resources);
  virtual bool TraverseContents(const CObjectPtr& contents);

  virtual bool OnResource(const char* category, const char* name, const CObjectPtr& value) { return true; }
  virtual bool OnContentStream(const CObjectPtr& stream) { return true; }

  CDocument* m_document = nullptr;

private:
  bool TraverseKids(const CObjectPtr& node, int& pageNumber);
  bool ReportBadKids();

  // The inner nodes of the tree, and the arrays in one page's contents.
  CMetObjects m_nodes, m_arrays;
  int m_nodeDepth = 0, m_arrayDepth = 0;
};

}  // namespace PDF

/*
 * Walks depth first from the catalog: the form's resources, then the page tree, and for each page
 * its resources, contents and annotations in that order. Inner nodes hand their kids back to
 * TraversePageTreeNode, with one page counter passed by reference through the whole tree. The
 * results are chained, so the first false in the page tree ends the walk there. Two sets of met
 * objects with their depths guard against cycles, one for tree nodes and one for nested content
 * arrays.
 */
#include "pdf/catalog/document_traverser.h"

#include "bse/limits.h"
#include "pdf/document/document.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/file.h"
#include "pdf/object/error.h"

namespace PDF {

namespace {

// What is no array counts as empty and succeeds. The size is read anew on each turn, so elements
// that a visit appends are visited too.
template <class Visit>
bool AllElements(const CObjectPtr& array, Visit visit) {
  for (int i = 0; array->IsArray() && i < array->GetSize(); ++i)
    if (!visit(array[i])) return false;
  return true;
}

// Keys are copied: what is visited may add to the dictionary.
template <class Visit>
bool AllEntries(const CObjectPtr& dictionary, Visit visit) {
  if (!dictionary->IsDictionary()) return true;
  for (int i = dictionary->GetBegin(); i != dictionary->GetEnd(); i = dictionary->GetNext(i))
    if (!visit(std::string(dictionary->GetKey(i)), dictionary->GetValue(i))) return false;
  return true;
}

// Depth 0 starts a new walk, so the set is emptied there: the same array may serve two pages
// without counting as met. Nesting beyond MaxObjectNesting is refused like a repetition.
bool IsNewAtDepth(const CObjectPtr& object, CMetObjects& met, int depth) {
  if (depth == 0) met.Clear();
  return depth <= MaxObjectNesting && met.IsNew(object);
}

}  // namespace

bool CDocumentTraverser::Run() { return m_document && m_document->IsOpen() && Traverse(m_document->GetCatalog()); }

bool CDocumentTraverser::Traverse(const CObjectPtr& catalog) {
  if (const CObjectPtr resources = catalog["AcroForm"]["DR"]) TraverseResources(resources);
  int pageNumber = 1;
  return TraversePageTreeNode(catalog["Pages"], pageNumber);
}

bool CDocumentTraverser::TraversePageTreeNode(const CObjectPtr& node, int& pageNumber) {
  if (EqualsName(node["Type"], "Page")) {
    // The counter moves on for each page, even when the visit returns false.
    const bool isDone = TraversePage(node, pageNumber++);
    // Unloaded before returning, so that a page's memory is given back whether or not the walk
    // goes on.
    node->Unload();
    return isDone;
  }
  // A kid that is a catalog stops the walk without a report.
  if (EqualsName(node["Type"], "Catalog")) return false;
  if (!IsNewAtDepth(node, m_nodes, m_nodeDepth)) return ReportBadKids();
  const CObjectLock lock(node, true);
  return TraverseResources(node["Resources"]) && TraverseKids(node, pageNumber);
}

bool CDocumentTraverser::TraverseKids(const CObjectPtr& node, int& pageNumber) {
  const CObjectPtr kids = node["Kids"];
  if (!kids->IsArray()) return ReportBadKids();
  // An empty Kids array is accepted only where Count is there and says 0.
  if (kids->GetSize() == 0) return node["Count"] && node["Count"]->GetIntegerValue() == 0;
  // The kids count as one level deeper, which keeps IsNewAtDepth from emptying the set in the
  // middle of the walk.
  const BSE::CNesting level(m_nodeDepth);
  return AllElements(kids, [&](const CObjectPtr& kid) { return TraversePageTreeNode(kid, pageNumber); });
}

bool CDocumentTraverser::ReportBadKids() {
  BSE::ReportError(m_document ? m_document->GetFile() : nullptr, new CError(Code::BadKids));
  return false;
}

bool CDocumentTraverser::TraversePage(const CObjectPtr& page, int pageNumber) {
  return TraverseResources(page["Resources"]) && TraverseContents(page["Contents"]) &&
         AllElements(page["Annots"],
                     [&](const CObjectPtr& annotation) { return TraverseAnnotation(annotation, page); });
}

bool CDocumentTraverser::TraverseAnnotation(const CObjectPtr& annotation, const CObjectPtr& page) {
  CObjectPtr appearance = annotation["AP"]["N"];
  if (!appearance->IsStream()) {
    // N may hold one appearance for each state. AS names the current one; V is asked when AS is no
    // name.
    const CObjectPtr state = annotation[annotation["AS"]->IsName() ? "AS" : "V"];
    appearance = state->IsName() ? appearance[state->GetName()] : nullptr;
  }
  if (!appearance->IsStream() && appearance->IsDictionary() && appearance->GetSize() > 0)
    appearance = appearance->GetValue(appearance->GetBegin());
  return !appearance->IsStream() || TraverseResources(appearance["Resources"]);
}

bool CDocumentTraverser::TraverseResources(const CObjectPtr& resources) {
  // Two levels: a Font dictionary with the entry F1 leads to OnResource("Font", "F1", value).
  return AllEntries(resources, [&](const std::string& category, const CObjectPtr& entries) {
    return AllEntries(entries, [&](const std::string& name, const CObjectPtr& value) {
      return OnResource(category.c_str(), name.c_str(), value);
    });
  });
}

bool CDocumentTraverser::TraverseContents(const CObjectPtr& contents) {
  if (contents->IsDictionary()) return OnContentStream(contents);
  // An array met before is passed over and the walk goes on, whereas a repeated node of the page
  // tree is an error. Streams aren't checked, so one listed twice is visited twice.
  if (!contents->IsArray() || !IsNewAtDepth(contents, m_arrays, m_arrayDepth)) return true;
  const BSE::CNesting level(m_arrayDepth);
  return AllElements(contents, [&](const CObjectPtr& part) { return TraverseContents(part); });
}

}  // namespace PDF

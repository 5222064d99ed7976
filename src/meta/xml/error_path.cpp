// How an error learns its place while it climbs the tree. "ChildPtr" is the node that it has just come from.
#include "meta/xml/document.h"
#include "meta/xml/libxml.h"

namespace XML {

// The node adds its step before it passes the error on, so the parent context finds this node in
// "ChildPtr".
void CNode::Report(BSE::IError* error) {
  if (!error) return;
  OnReport(error);
  BSE::ReportError(GetParentContext(), error);
}

void CNode::ReportMessage(unsigned code, va_list arguments) {
  BSE::CBasicErrorContext(GetParentContext()).ReportMessage(code, arguments);
}

// Only a CContextError carries properties; any other error climbs on without a path.
void CNode::OnReport(BSE::IError* error) {
  if (auto* withProperties = dynamic_cast<BSE::CContextError*>(error)) FormatErrorPath(*withProperties);
}

// Null at the node where the error starts, which therefore adds no step.
const CNode* CNode::GetReportingChild(const BSE::CContextError& error) {
  return static_cast<const CNode*>(error.GetProperties().FindPointer("ChildPtr"));
}

// The path grows from the inside out, so the new step goes in front: "b[2]" with the step "a"
// becomes "a/b[2]".
void CNode::PrependErrorStep(BSE::CContextError& error, std::u16string step) {
  if (const BSE::CErrorProperty* path = error.GetProperties().Find("XPath"))
    step.append(u"/").append(CTextRef(path->GetText()).GetView());
  error.ReplaceProperty("XPath", CTextRef(step));
}

void CNode::FormatErrorPath(BSE::CContextError& error) {
  error.ReplaceProperty("ChildPtr", static_cast<const void*>(this));
}

// The parent names the child, since only among its children can the position be counted. For an
// attribute x on the second of two b in a, b adds "@x", a makes it "b[2]/@x", and the document
// ends with "/a/b[2]/@x".
void CElement::FormatErrorPath(BSE::CContextError& error) {
  if (const CNode* child = GetReportingChild(error)) {
    std::string step;
    if (child->GetNodeType() == AttributeNode) step = '@' + GetQualifiedName(child->m_node);
    if (child->GetNodeType() == ElementNode) {
      step = GetQualifiedName(child->m_node);
      if (const int position = GetOwnerDocument()->GetPositionAmongNamesakes(child->m_node))
        step += '[' + std::to_string(position) + ']';
    }
    PrependErrorStep(error, FromUtf8(step));
  }
  // Comes last, because it overwrites the child that the step was made from.
  CNode::FormatErrorPath(error);
}

void CDocument::FormatErrorPath(BSE::CContextError& error) {
  if (const CNode* child = GetReportingChild(error)) PrependErrorStep(error, u'/' + child->GetNodeName().ToString());
  // The climb through the tree ends here, so the bare pointer to a node does not travel on with
  // the error.
  error.RemoveProperty("ChildPtr");
}

// All siblings are counted at once and remembered: a long list may have a finding in every item.
int CDocument::GetPositionAmongNamesakes(const xmlNode* element) {
  if (!m_positions.contains(element)) {
    std::unordered_map<std::string, std::vector<const xmlNode*>> byName;
    for (const xmlNode* sibling = element->parent->children; sibling; sibling = sibling->next)
      if (sibling->type == XML_ELEMENT_NODE) byName[GetQualifiedName(sibling)].push_back(sibling);
    // Three siblings named "item" get 1, 2 and 3; a single "title" beside them gets 0, which
    // leaves the brackets out of its step.
    for (const auto& [name, namesakes] : byName)
      for (size_t i = 0; i < namesakes.size(); ++i) m_positions[namesakes[i]] = namesakes.size() > 1 ? i + 1 : 0;
  }
  return m_positions[element];
}

// Positions are keyed by node address and depend on names and order, so code that renames, moves
// or frees nodes must call this, or paths would show old numbers.
void CDocument::TreeChanged() {
  if (!m_positions.empty()) m_positions.clear();
}

}  // namespace XML

/*
 * Rebuilds a tree in a new root by walking the source as a visitor. Copy makes the target root and
 * sends the source through Accept; each Visit builds its node with the target and hands it back
 * through the shared m_result, which CopyNode empties for the caller. Prefixes follow each stored
 * field or qualifier, so only namespaces in use carry theirs over.
 */
#include "meta/xmp/copier.h"

namespace XMP {

BSE::CObjectPtr<CMeta> CCopier::Copy(CMeta* source, BSE::IErrorContext* errorContext, XML::CUriPool* uriPool) {
  if (!source) return nullptr;
  m_target = new CMeta(source->GetAbout(), uriPool ? uriPool : source->GetUriPool(), errorContext);
  source->Accept(*this);
  return std::move(m_target);
}

CNodePtr CCopier::CopyNode(CNode* node) {
  if (node) node->Accept(*this);
  // The move leaves m_result null, so a Visit that sets no result yields null here and not the
  // node copied before it.
  return std::move(m_result);
}

void CCopier::CopyPrefix(const CNode* source, CUri* ns) {
  // A prefix that the target already has for the namespace stays.
  if (!m_target->GetPrefix(ns)) m_target->SetPrefix(ns, source->GetMeta()->GetPrefix(ns));
}

void CCopier::CopyFields(const CStructure* source, CStructure* copy) {
  for (const auto& [key, ns, name, value] : source->GetFields())
    if (copy->SetProperty(ns, name, CopyNode(value))) CopyPrefix(source, ns);
}

void CCopier::CopyQualifiers(const CNode* source, CNode* copy) {
  for (const auto& [key, ns, name, value] : source->GetQualifiers())
    if (const CNodePtr qualifier = CopyNode(value); qualifier && copy->SetQualifier(ns, name, qualifier))
      CopyPrefix(source, ns);
}

void CCopier::Visit(CMeta* meta) { CopyFields(meta, m_target); }

void CCopier::Visit(CStructure* structure) {
  const BSE::CObjectPtr<CStructure> copy = m_target->CreateStructure();
  CopyFields(structure, copy);
  CopyQualifiers(structure, copy);
  // SetResult comes last, because copying the fields and qualifiers runs through CopyNode, which
  // overwrites and empties m_result.
  SetResult(copy);
}

void CCopier::VisitArray(CArray* array) {
  const BSE::CObjectPtr<CArray> copy = m_target->CreateArray(array->GetKind());
  // Null items and items without a result close up: a, null, b becomes a, b.
  for (CNode* item : array->GetItems())
    if (const CNodePtr result = CopyNode(item)) copy->Append(result);
  CopyQualifiers(array, copy);
  SetResult(copy);
}

void CCopier::Visit(CLiteral* literal) { CopyLiteral(literal, literal->GetValue()); }

void CCopier::CopyLiteral(const CLiteral* source, CTextRef text) {
  const BSE::CObjectPtr<CLiteral> copy = m_target->CreateLiteral(text, source->GetLanguage());
  copy->SetReference(source->IsReference());
  CopyQualifiers(source, copy);
  SetResult(copy);
}

}  // namespace XMP

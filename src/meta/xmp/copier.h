// Copies a tree of XMP values, with its prefixes.
#pragma once

#include "meta/xmp/meta.h"

namespace XMP {

class CCopier : protected CArrayVisitor {
public:
  // Without a pool the copy shares that of the source.
  BSE::CObjectPtr<CMeta> Copy(CMeta* source, BSE::IErrorContext* errorContext, XML::CUriPool* uriPool = nullptr);

protected:
  // Each leaves its copy with SetResult; one that leaves none is not in the copy.
  using CArrayVisitor::Visit;
  void Visit(CMeta* meta) override;
  void Visit(CStructure* structure) override;
  void Visit(CLiteral* literal) override;
  void VisitArray(CArray* array) override;

  virtual CNodePtr CopyNode(CNode* node);
  void SetResult(CNode* node) { m_result = node; }
  void CopyLiteral(const CLiteral* source, CTextRef text);
  void CopyQualifiers(const CNode* source, CNode* copy);
  void CopyPrefix(const CNode* source, CUri* ns);

  BSE::CObjectPtr<CMeta> m_target;

private:
  void CopyFields(const CStructure* source, CStructure* copy);

  CNodePtr m_result;
};

}  // namespace XMP

// Holds XMP against the descriptions of its schemas. Every finding is reported to the node it concerns.
#pragma once

#include "meta/schema/schema_description_pool.h"
#include "meta/xmp/meta.h"

namespace XMP {

class CValidator : private CArrayVisitor {
public:
  enum EOptions : unsigned {
    RequireSchemas = 1,     // a namespace without a description is an error
    RequireProperties = 2,  // so is a property that its schema lacks
    RequireFields = 4,      // so are a field that its type lacks and a forbidden property
    Strict = 8              // white space around numbers, the forms of URIs, rationals and points, more required fields
  };

  // With `withExtensions` the schemas that the metadata itself describes are stacked on the pool. A missing field is a
  // warning that leaves the result true. False for a null pool.
  bool Validate(CMeta* meta, CSchemaDescriptionPool* pool, unsigned options, bool withExtensions,
                bool overridesBase = false);

private:
  using CArrayVisitor::Visit;
  void Visit(CMeta* meta) override;
  void Visit(CStructure* structure) override;
  void Visit(CLiteral* literal) override;
  void VisitArray(CArray* array) override;

  void ValidateNode(CNode* node, const CType* type, bool needsLanguage = false);
  void ValidateProperty(CMeta* meta, const SField& field);
  void CheckPrefix(CNode* node, const CUri* ns, CTextRef preferred, bool isRequired);
  void CheckRequiredFields(CStructure* structure, const CStructTypeDescription* type);
  void RejectType(CNode* node, unsigned code);
  template <class... Properties>
  void Reject(CNode* node, unsigned code, Properties... properties);

  CPoolPtr m_pool;
  unsigned m_options = 0;
  const CType* m_expected = nullptr;  // of the node that is visited
  bool m_needsLanguage = false;
  bool m_isValid = true;
};

// Checks that schemas use no value type that is defined nowhere.
class CSchemaValidator : private CSchemaConstTraverser {
public:
  bool Validate(const CSchemaMap& schemas, const CSchemaDescriptionPool* pool, BSE::IErrorContext* errorContext);

private:
  using CSchemaConstTraverser::Visit;
  void Visit(const CTypeReference* reference) override;

  const CSchemaDescriptionPool* m_pool = nullptr;
  BSE::IErrorContext* m_errorContext = nullptr;
  bool m_isValid = true;
};

}  // namespace XMP

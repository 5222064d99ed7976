// Writes descriptions of schemas into XMP, as PDF/A wants them for every schema that is not predefined. Only what the
// standard has fields for is written.
#pragma once

#include "meta/schema/schema_description_pool.h"
#include "meta/xmp/meta.h"

namespace XMP {

class CSchemaXMPGenerator : private CSchemaConstTraverser {
public:
  // Appends to pdfaExtension:schemas, also when a namespace is described there already.
  void Generate(const CSchemaMap& schemas, CMeta* meta);

private:
  using CTexts = std::initializer_list<std::pair<CTextRef, CTextRef>>;

  using CSchemaConstTraverser::Visit;
  void Visit(const CSchemaDescription* schema) override;
  void Visit(const CPropertyDescription* property) override;
  void Visit(const CSimpleTypeDescription* type) override;
  void Visit(const CStructTypeDescription* type) override;
  void Visit(const CFieldDescription* field) override;

  CStructure* AppendEntry(CArray* list, const SNamespace& ns, CTexts texts);
  BSE::CObjectPtr<CArray> AddList(CStructure* entry, CTextRef name);

  CMeta* m_meta = nullptr;
  BSE::CObjectPtr<CArray> m_schemas, m_properties, m_valueTypes, m_fields;  // those that are being filled
};

}  // namespace XMP

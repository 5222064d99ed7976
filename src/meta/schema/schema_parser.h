// Reads the descriptions of extension schemas that a PDF/A document holds in its XMP (pdfaExtension:schemas).
//
// Qualifiers in our own namespace may say more: "required" on a prefix or a field, "useInstead" on a property,
// "validateAs" on a value type.
#pragma once

#include "meta/schema/schema_description_pool.h"
#include "meta/xmp/meta.h"

namespace XMP {

class CSchemaParser {
public:
  // Adds them to the pool. A description that lacks something vital is reported to its node and left out.
  void Parse(CMeta* meta, CSchemaDescriptionPool* pool);
  // A new pool of them on top of another.
  static CPoolPtr Stack(CMeta* meta, CSchemaDescriptionPool* base, bool overridesBase = false);

private:
  using FRead = void (CSchemaParser::*)(CStructure* entry);

  void ReadEach(CNode* list, FRead read);
  void ReadSchema(CStructure* entry);
  void ReadProperty(CStructure* entry);
  void ReadValueType(CStructure* entry);
  void ReadField(CStructure* entry);
  SReplacement ReadReplacement(const CStructure* entry) const;
  CAdHocType* ReadTypeOf(const CStructure* entry);
  CTextRef GetCustom(const CNode* node, CTextRef qualifier) const;

  CSchemaDescriptionPool* m_pool = nullptr;
  CUri* m_customNamespace = nullptr;
  BSE::CObjectPtr<CSchemaDescription> m_schema;
  CStructTypeDescription* m_structType = nullptr;
};

}  // namespace XMP

// Copies XMP and makes the copy fit the descriptions of its schemas. Each change is reported to the node of the source
// that it concerns: as information, or as a warning when a value is lost.
#pragma once

#include "meta/schema/schema_description_pool.h"
#include "meta/xmp/copier.h"

namespace XMP {

class CRepair : private CCopier {
public:
  enum EOptions : unsigned {
    RemoveUndescribedSchemas = 0x001,
    RemoveUndefinedProperties = 0x002,
    RemoveUndefinedFields = 0x004,
    WrapInArrays = 0x008,
    RemoveWrongValues = 0x010,
    ReplaceDeprecated = 0x020,
    UseRequiredPrefixes = 0x040,
    UsePreferredPrefixes = 0x080,
    AddDefaultLanguage = 0x100,
    ChangeArrayKinds = 0x200,
    ChangeFieldNamespaces = 0x400,
    CompleteUuids = 0x800,

    ForAnyDocument = 0x7F8,
    ForPdfA = 0x7FF
  };

  // The copy shares the source's URI pool and error context. With `parseExtensions` the schemas that the metadata
  // itself describes are stacked on the pool. Null for a null pool.
  BSE::CObjectPtr<CMeta> Repair(CMeta* source, CSchemaDescriptionPool* pool, unsigned options, bool parseExtensions);
  bool HasLostValues() const { return m_hasLostValues; }

private:
  using CCopier::Visit;
  void Visit(CMeta* meta) override;
  void Visit(CStructure* structure) override;
  void Visit(CLiteral* literal) override;
  void VisitArray(CArray* array) override { RepairArray(array); }
  CNodePtr CopyNode(CNode* node) override { return VisitWithType(node, nullptr); }

  CNodePtr VisitWithType(CNode* node, const CType* type);
  CNodePtr RepairOrLose(CNode* node, const CType* type);
  void RepairProperty(CMeta* source, const SField& field);
  void StoreProperty(CMeta* source, const SField& field, const ISchemaDescription* schema, const CType* type);
  bool ReplaceProperty(CMeta* source, const SField& field, const IPropertyDescription& deprecated);
  void RepairField(CStructure* source, const SField& field, const CStructTypeDescription* type, CStructure* copy);
  void AddRequiredArrays(const CStructTypeDescription* type, CStructure* copy);
  void RepairArray(CArray* array);
  void RepairAlternatives(CArray* source, const CType* elementType, CArray* copy);
  bool WrapInArray(CNode* node);
  void GiveDefaultLanguage(CNode* source, CNode* literal);
  void ChoosePrefix(CNode* source, CUri* ns, CTextRef preferred, bool isRequired);
  void Remove(CNode* node, const char* cause, bool isLoss = true);

  CPoolPtr m_pool;
  unsigned m_options = 0;
  const CType* m_expected = nullptr;  // of the node that is visited; null when any will do
  bool m_hasLostValues = false;
};

}  // namespace XMP

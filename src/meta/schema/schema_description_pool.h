// The schemas that metadata is held against. Pools stand on each other: a document's own schemas on those of its part
// of PDF/A, and these on those of XMP. Where several describe a namespace, the upper one answers first.
#pragma once

#include "meta/schema/schema_description.h"

namespace XMP {

using CSchemaMap = XML::COrderedMap<CUri*, CSchemaDescription>;

class CSchemaDescriptionPool : public BSE::CObject {
public:
  // With `overridesBase` its schemas may define anew what the pool right below it defines.
  CSchemaDescriptionPool(XML::CUriPool* uriPool, bool overridesBase)
      : m_uriPool(uriPool), m_overridesBase(overridesBase) {}
  CSchemaDescriptionPool(CSchemaDescriptionPool* base, bool overridesBase)
      : m_uriPool(base->m_uriPool), m_base(base), m_overridesBase(overridesBase) {}

  // False when this level has the namespace already. Properties that are sealed below are removed from the description.
  bool AddSchema(CUri* ns, CSchemaDescription* schema);

  BSE::CObjectPtr<ISchemaDescription> GetSchema(const CUri* ns) const;
  std::vector<BSE::CObjectPtr<ISchemaDescription>> GetSchemas() const;  // of all levels, from the top
  CTypeDescription* FindValueType(CTextRef name) const;
  // What a value of the type must be: choices are looked through, references replaced where they can be.
  const CType* Resolve(const CType* type) const;

  const CSchemaMap& GetSchemaMap() const { return m_schemas; }  // of this level
  XML::CUriPool* GetUriPool() const { return m_uriPool; }

private:
  bool IsSealed(const CUri* ns) const;

  BSE::CObjectPtr<XML::CUriPool> m_uriPool;
  BSE::CObjectPtr<CSchemaDescriptionPool> m_base;
  const bool m_overridesBase;
  CSchemaMap m_schemas;
  XML::COrderedMap<CTextRef, CTypeDescription> m_valueTypes;
};

using CPoolPtr = BSE::CObjectPtr<CSchemaDescriptionPool>;

}  // namespace XMP

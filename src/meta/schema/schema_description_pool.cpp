#include "meta/schema/schema_description_pool.h"

#include <unordered_set>

#include "bse/system/trace.h"

namespace XMP {
namespace {

// Two descriptions of the same thing: the second answers what the first leaves open.
template <class I>
class CChain : public I, public BSE::CObject {
public:
  CChain(I* first, I* second) : m_first(first), m_second(second) {}
  CTextRef GetDescription() const override { return Ask(&I::GetDescription); }

protected:
  static bool IsAnswer(CTextRef text) { return !text.IsEmpty(); }
  template <class T>
  static bool IsAnswer(T* object) {
    return object;
  }
  template <class Getter, class... Arguments>
  const I* WhoAnswers(Getter getter, Arguments... arguments) const {
    return IsAnswer((m_first->*getter)(arguments...)) ? m_first : m_second;
  }
  template <class Getter, class... Arguments>
  auto Ask(Getter getter, Arguments... arguments) const {
    return (WhoAnswers(getter, arguments...)->*getter)(arguments...);
  }

  const BSE::CObjectPtr<I> m_first, m_second;
};

template <class Chain, class I>
BSE::CObjectPtr<I> MakeChain(BSE::CObjectPtr<I> first, BSE::CObjectPtr<I> second) {
  if (first && second) return new Chain(first, second);
  return first ? first : second;
}

class CPropertyDescriptionChain final : public CChain<IPropertyDescription> {
  using I = IPropertyDescription;

public:
  using CChain::CChain;
  CTextRef GetName() const override { return Ask(&I::GetName); }
  CAdHocType* GetValueType() const override { return Ask(&I::GetValueType); }
  ERequirement GetRequired() const override { return m_first->GetRequired(); }
  ECategory GetCategory() const override { return m_first->GetCategory(); }
  CUri* GetReplacementNamespace() const override { return Ask(&I::GetReplacementNamespace); }
  CTextRef GetReplacementName() const override { return Ask(&I::GetReplacementName); }
  bool IsReplacementRequired() const override { return WhoAnswers(&I::GetReplacementName)->IsReplacementRequired(); }
};

class CSchemaDescriptionChain final : public CChain<ISchemaDescription> {
  using I = ISchemaDescription;

public:
  using CChain::CChain;
  CUri* GetNamespace() const override { return Ask(&I::GetNamespace); }
  CTextRef GetPrefix() const override { return Ask(&I::GetPrefix); }
  bool IsPrefixRequired() const override { return WhoAnswers(&I::GetPrefix)->IsPrefixRequired(); }
  CTypeDescription* GetValueType(CTextRef name) const override { return Ask(&I::GetValueType, name); }
  BSE::CObjectPtr<IPropertyDescription> GetProperty(CTextRef name) const override {
    return MakeChain<CPropertyDescriptionChain>(m_first->GetProperty(name), m_second->GetProperty(name));
  }
};

}  // namespace

bool CSchemaDescriptionPool::IsSealed(const CUri* ns) const {
  const CSchemaDescriptionPool* level = this;
  while (level && level->m_overridesBase) level = level->m_base;
  return level && level->m_base && level->m_base->GetSchema(ns);
}

bool CSchemaDescriptionPool::AddSchema(CUri* ns, CSchemaDescription* schema) {
  ns = m_uriPool->Add(ns);
  if (m_schemas.Lookup(ns)) return false;
  if (IsSealed(ns)) {
    const auto below = m_base->GetSchema(ns);
    for (auto [name, property] : schema->GetProperties()) {
      if (!below->GetProperty(name)) continue;
      BSE::Trace<const BSE::WChar*, const BSE::WChar*>(
          "E", "XMP Schema", "Property %S:%S already defined and sealed, deleting.", schema->GetPrefix(), name);
      schema->RemoveProperty(property->GetName());
    }
  }
  for (auto [name, type] : schema->GetValueTypes()) {
    if (m_valueTypes.Lookup(name)) BSE::Trace("E", "XMP Schema", "Value Type already defined");
    m_valueTypes.SetAt(name, type);
  }
  m_schemas.SetAt(ns, schema);
  return true;
}

BSE::CObjectPtr<ISchemaDescription> CSchemaDescriptionPool::GetSchema(const CUri* ns) const {
  return MakeChain<CSchemaDescriptionChain, ISchemaDescription>(m_schemas.Lookup(m_uriPool->Find(ns)),
                                                                m_base ? m_base->GetSchema(ns) : nullptr);
}

std::vector<BSE::CObjectPtr<ISchemaDescription>> CSchemaDescriptionPool::GetSchemas() const {
  std::vector<BSE::CObjectPtr<ISchemaDescription>> schemas;
  std::unordered_set<const CUri*> seen;
  for (const CSchemaDescriptionPool* level = this; level; level = level->m_base)
    for (auto [ns, schema] : level->m_schemas)
      if (seen.insert(ns).second) schemas.push_back(GetSchema(ns));
  return schemas;
}

CTypeDescription* CSchemaDescriptionPool::FindValueType(CTextRef name) const {
  CTypeDescription* type = m_valueTypes.Lookup(name);
  return type || !m_base ? type : m_base->FindValueType(name);
}

const CType* CSchemaDescriptionPool::Resolve(const CType* type) const {
  while (const auto* choice = dynamic_cast<const CChoiceType*>(type)) type = choice->GetElementType();
  const CType* described = dynamic_cast<const CTypeReference*>(type) ? FindValueType(type->GetName()) : nullptr;
  return described ? described : type;
}

}  // namespace XMP

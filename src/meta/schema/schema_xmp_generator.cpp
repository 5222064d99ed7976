/*
 * Writes each schema of a map as an entry of pdfaExtension:schemas, using the traverser to reach
 * its parts. Generate finds or makes the outer list; the Visit of a schema opens a list for
 * properties and one for value types, and that of a structure type one for fields. These lists are
 * members and an entry goes to the one opened last, so a list must be set before the walk goes
 * deeper.
 */
#include "meta/schema/schema_xmp_generator.h"

namespace XMP {
namespace {

std::u16string GetTypeText(const IFieldDescription* field) {
  return field->GetValueType() ? field->GetValueType()->GetText() : u"";
}

}  // namespace

void CSchemaXMPGenerator::Generate(const CSchemaMap& schemas, CMeta* meta) {
  m_meta = meta;
  CUri* container = meta->UseWithUsualPrefix(ExtensionNamespace);
  for (const SNamespace& ns : {SchemaNamespace, PropertyNamespace, TypeNamespace, FieldNamespace})
    meta->UseWithUsualPrefix(ns);
  // An existing array is kept and appended to; a value of another kind is replaced by a new bag.
  m_schemas = dynamic_cast<CArray*>(meta->GetProperty(container, u"schemas"));
  if (!m_schemas) meta->SetProperty(container, u"schemas", m_schemas = meta->CreateBag());
  for (auto [ns, schema] : schemas) schema->Accept(*this);
  m_schemas = m_properties = m_valueTypes = m_fields = nullptr;
}

CStructure* CSchemaXMPGenerator::AppendEntry(CArray* list, const SNamespace& ns, CTexts texts) {
  CStructure* entry = m_meta->CreateStructure();
  list->Append(entry);
  for (const auto& [name, text] : texts) entry->SetLiteralProperty(m_meta->GetUri(ns.uri), name, text);
  return entry;
}

BSE::CObjectPtr<CArray> CSchemaXMPGenerator::AddList(CStructure* entry, CTextRef name) {
  const BSE::CObjectPtr<CArray> list = m_meta->CreateSeq();
  // The list goes into the namespace of the entry's texts, so AppendEntry must have filled the
  // entry before.
  entry->SetProperty(entry->GetCommonNamespace(), name, list);
  return list;
}

void CSchemaXMPGenerator::Visit(const CSchemaDescription* schema) {
  CStructure* entry = AppendEntry(m_schemas, SchemaNamespace,
                                  {{u"schema", schema->GetDescription()},
                                   {u"namespaceURI", XML::GetText(schema->GetNamespace())},
                                   {u"prefix", schema->GetPrefix()}});
  m_properties = AddList(entry, u"property");
  m_valueTypes = AddList(entry, u"valueType");
  CSchemaConstTraverser::Visit(schema);
}

// The walk ends here: the value type is written as text and not descended into, so m_fields never
// has to serve two structures at once.
void CSchemaXMPGenerator::Visit(const CPropertyDescription* property) {
  AppendEntry(m_properties, PropertyNamespace,
              {{u"name", property->GetName()},
               {u"valueType", GetTypeText(property)},
               {u"category", property->GetCategory() == External ? u"external" : u"internal"},
               {u"description", property->GetDescription()}});
}

void CSchemaXMPGenerator::Visit(const CSimpleTypeDescription* type) {
  AppendEntry(m_valueTypes, TypeNamespace, {{u"type", type->GetName()}, {u"description", type->GetDescription()}});
}

void CSchemaXMPGenerator::Visit(const CStructTypeDescription* type) {
  CStructure* entry = AppendEntry(m_valueTypes, TypeNamespace,
                                  {{u"type", type->GetName()},
                                   {u"namespaceURI", XML::GetText(type->GetNamespace())},
                                   {u"prefix", type->GetPrefix()},
                                   {u"description", type->GetDescription()}});
  // Written even when it stays empty, since CSchemaParser takes a type without a field list for a
  // simple one.
  m_fields = AddList(entry, u"field");
  CSchemaConstTraverser::Visit(type);
}

void CSchemaXMPGenerator::Visit(const CFieldDescription* field) {
  AppendEntry(
      m_fields, FieldNamespace,
      {{u"name", field->GetName()}, {u"valueType", GetTypeText(field)}, {u"description", field->GetDescription()}});
}

}  // namespace XMP

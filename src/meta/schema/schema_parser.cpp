/*
 * Turns the descriptions of schemas inside a document's XMP into CSchemaDescription objects and
 * adds them to a pool. Parse looks up the outer list and ReadEach calls a reader per entry:
 * ReadSchema sends its value types and properties through ReadEach again, and ReadValueType its
 * fields. What is being filled is kept in m_schema and m_structType between those calls, so
 * ReadProperty and ReadField work only below the reader that set them. An entry that lacks its
 * name, type or namespace is reported and skipped, and reading goes on with the next.
 */
#include "meta/schema/schema_parser.h"

#include "meta/xmp/error_codes.h"

namespace XMP {
namespace {

// The field is looked up in the namespace that the entry itself uses, so one helper serves
// schemas, properties, types and fields alike.
CNode* GetEntryField(const CStructure* entry, CTextRef name) {
  return entry->GetProperty(entry->GetCommonNamespace(), name);
}
CTextRef GetEntryText(const CStructure* entry, CTextRef name) { return GetValue(GetEntryField(entry, name)); }
CUri* GetEntryNamespace(const CStructure* entry) {
  return entry->GetMeta()->GetUri(GetEntryText(entry, u"namespaceURI"));
}

}  // namespace

void CSchemaParser::Parse(CMeta* meta, CSchemaDescriptionPool* pool) {
  m_pool = pool;
  // Has to be set before the reading starts, as GetCustom looks up qualifiers in it.
  m_customNamespace = meta->GetUri(MakeOwnNamespace(CustomSchemaPath));
  ReadEach(meta->GetProperty(meta->GetUri(ExtensionNamespace.uri), u"schemas"), &CSchemaParser::ReadSchema);
}

CPoolPtr CSchemaParser::Stack(CMeta* meta, CSchemaDescriptionPool* base, bool overridesBase) {
  const CPoolPtr pool = new CSchemaDescriptionPool(base, overridesBase);
  CSchemaParser().Parse(meta, pool);
  return pool;
}

// A lone structure is read like a list of one, and nested lists are gone through in depth. A null
// list or a literal yields nothing, without a finding.
void CSchemaParser::ReadEach(CNode* list, FRead read) {
  if (auto* entry = dynamic_cast<CStructure*>(list)) (this->*read)(entry);
  if (const auto* array = dynamic_cast<const CArray*>(list))
    for (CNode* item : array->GetItems()) ReadEach(item, read);
}

CTextRef CSchemaParser::GetCustom(const CNode* node, CTextRef qualifier) const {
  return node ? GetValue(node->GetQualifier(m_customNamespace, qualifier)) : nullptr;
}

void CSchemaParser::ReadSchema(CStructure* entry) {
  const CTextRef description = GetEntryText(entry, u"schema");
  CUri* ns = GetEntryNamespace(entry);
  if (!ns) return entry->ReportFinding(Code::SchemaWithoutNamespace, "schema", description);
  const CNode* prefix = GetEntryField(entry, u"prefix");
  // Without a prefix field GetCustom gives null, which is not "True", so the prefix does not count
  // as required.
  m_schema = new CSchemaDescription(description, ns, GetValue(prefix), GetCustom(prefix, u"required") == u"True");
  ReadEach(GetEntryField(entry, u"valueType"), &CSchemaParser::ReadValueType);
  ReadEach(GetEntryField(entry, u"property"), &CSchemaParser::ReadProperty);
  // Added last, since AddSchema removes sealed properties and could not do so for those that came
  // later.
  if (!m_pool->AddSchema(ns, m_schema)) entry->ReportFinding(Code::RepeatedSchema, "uri", ns->GetText());
}

CAdHocType* CSchemaParser::ReadTypeOf(const CStructure* entry) {
  const CNode* type = GetEntryField(entry, u"valueType");
  // validateAs goes before the written type: valueType 'Text' with validateAs 'Integer' is read as
  // Integer.
  CTextRef text = GetCustom(type, u"validateAs");
  if (!text) text = GetValue(type);
  return text ? m_schema->ParseValueType(text) : nullptr;
}

SReplacement CSchemaParser::ReadReplacement(const CStructure* entry) const {
  const auto* other = dynamic_cast<const CStructure*>(entry->GetQualifier(m_customNamespace, u"useInstead"));
  if (!other) return {};
  const auto get = [&](CTextRef name) { return GetValue(other->GetProperty(m_customNamespace, name)); };
  // Here a missing "required" counts as yes; only "False" makes the replacement optional.
  return {entry->GetMeta()->GetUri(get(u"schemaURI")), get(u"name").ToString(), get(u"required") != u"False"};
}

void CSchemaParser::ReadProperty(CStructure* entry) {
  const CTextRef name = GetEntryText(entry, u"name"), schema = m_schema->GetDescription();
  if (!name) return entry->ReportFinding(Code::PropertyWithoutName, "schema", schema);
  CAdHocType* type = ReadTypeOf(entry);
  if (!type) return entry->ReportFinding(Code::PropertyWithoutType, "prop", name, "schema", schema);
  const bool isInternal = XML::EqualsIgnoringCase(GetEntryText(entry, u"category").GetView(), u"internal");
  m_schema->AddProperty(name, type, isInternal ? Internal : External, GetEntryText(entry, u"description"),
                        ReadReplacement(entry));
}

void CSchemaParser::ReadValueType(CStructure* entry) {
  const CTextRef name = GetEntryText(entry, u"type"), description = GetEntryText(entry, u"description");
  if (!name) return entry->ReportFinding(Code::TypeWithoutName, "schema", m_schema->GetDescription());
  CNode* fields = GetEntryField(entry, u"field");
  // The mere presence of a field list decides: an empty one still makes a structure type.
  if (!fields) return m_schema->AddSimpleType(name, description);
  const CNode* prefix = GetEntryField(entry, u"prefix");
  m_structType = m_schema->AddStructType(name, description, GetEntryNamespace(entry), GetValue(prefix),
                                         GetCustom(prefix, u"required") == u"True");
  ReadEach(fields, &CSchemaParser::ReadField);
}

void CSchemaParser::ReadField(CStructure* entry) {
  const CTextRef name = GetEntryText(entry, u"name"), schema = m_schema->GetDescription();
  if (!name) return entry->ReportFinding(Code::FieldWithoutName, "type", m_structType->GetName(), "schema", schema);
  CAdHocType* type = ReadTypeOf(entry);
  if (!type)
    return entry->ReportFinding(Code::FieldWithoutType, "field", name, "type", m_structType->GetName(), "schema",
                                schema);
  const CTextRef required = GetCustom(entry, u"required");
  m_structType->AddField(name, type, GetEntryText(entry, u"description"),
                         required == u"True"           ? Required
                         : required == u"TrueIfStrict" ? RequiredIfStrict
                                                       : Optional);
}

}  // namespace XMP

/*
 * Checks the properties of a document against the schemas of a pool, and schemas for references to
 * undefined types. In CValidator, ValidateProperty finds the description of a property,
 * ValidateNode resolves its type into m_expected, and Accept leads to the Visit for the kind of
 * node, which compares the two and calls ValidateNode for what lies inside. During that walk
 * m_isValid can only turn false; a plain ReportFinding leaves it alone. CSchemaValidator is a
 * traverser that acts on type references alone.
 */
#include "meta/schema/validator.h"

#include "meta/schema/literal_forms.h"
#include "meta/schema/schema_parser.h"
#include "meta/xmp/error_codes.h"

namespace XMP {

bool CValidator::Validate(CMeta* meta, CSchemaDescriptionPool* pool, unsigned options, bool withExtensions,
                          bool overridesBase) {
  if (!pool) return false;
  m_options = options;
  m_pool = withExtensions ? CSchemaParser::Stack(meta, pool, overridesBase) : CPoolPtr(pool);
  // GetSchemaMap has just the top level, so only the document's own schemas are checked here. This
  // has to come before the walk, as it sets the starting value of m_isValid.
  m_isValid = !withExtensions || CSchemaValidator().Validate(m_pool->GetSchemaMap(), m_pool, meta);
  ValidateNode(meta, nullptr);
  m_pool = nullptr;
  return m_isValid;
}

template <class... Properties>
void CValidator::Reject(CNode* node, unsigned code, Properties... properties) {
  m_isValid = false;
  node->ReportFinding(code, properties...);
}

void CValidator::RejectType(CNode* node, unsigned code) {
  Reject(node, code, "type", m_expected ? m_expected->GetName() : u"");
}

// Nothing can be said of a value whose type is defined nowhere.
void CValidator::ValidateNode(CNode* node, const CType* type, bool needsLanguage) {
  // Both members speak of the current node and are overwritten for each child. A Visit therefore
  // has to take what it needs from them before it calls ValidateNode.
  m_expected = m_pool->Resolve(type);
  m_needsLanguage = needsLanguage;
  if (node && !dynamic_cast<const CTypeReference*>(m_expected)) node->Accept(*this);
}

void CValidator::CheckPrefix(CNode* node, const CUri* ns, CTextRef preferred, bool isRequired) {
  const CTextRef prefix = node->GetMeta()->GetPrefix(ns);
  // A description without a prefix accepts whichever one the document uses.
  if (preferred.IsEmpty() || prefix == preferred) return;
  if (isRequired)
    Reject(node, Code::WrongPrefix, "prefix", prefix, "ns", XML::GetText(ns), "req", preferred);
  else
    node->ReportFinding(Code::UnusualPrefix, "prefix", prefix, "ns", XML::GetText(ns), "pref", preferred);
}

void CValidator::Visit(CMeta* meta) {
  for (const SField& field : meta->GetFields()) ValidateProperty(meta, field);
}

void CValidator::ValidateProperty(CMeta* meta, const SField& field) {
  const CTextRef prefix = meta->GetPrefix(field.ns);
  const auto schema = m_pool->GetSchema(field.ns);
  if (!schema) {
    if (m_options & RequireSchemas)
      Reject(meta, Code::UndescribedSchema, "prefix", prefix, "schema", XML::GetText(field.ns));
    return;
  }
  CheckPrefix(meta, field.ns, schema->GetPrefix(), schema->IsPrefixRequired());
  const auto property = schema->GetProperty(field.name);
  if (!property) {
    if (m_options & RequireProperties)
      Reject(meta, Code::UndefinedProperty, "prefix", prefix, "name", field.name, "schema", schema->GetDescription());
    return;
  }
  // A replaced property is forbidden only if RequireFields is set and the replacement is required.
  // Otherwise there is a mere finding, and the value is still checked.
  if (!property->GetReplacementName().IsEmpty()) {
    const bool isForbidden = m_options & RequireFields && property->IsReplacementRequired();
    const auto other = m_pool->GetSchema(property->GetReplacementNamespace());
    meta->ReportFinding(isForbidden ? Code::ForbiddenProperty : Code::DeprecatedProperty, "prefix", prefix, "name",
                        field.name, "reqprefix", other ? other->GetPrefix() : u"", "reqname",
                        property->GetReplacementName());
    if (isForbidden) {
      m_isValid = false;
      return;
    }
  }
  ValidateNode(field.value, property->GetValueType());
}

void CValidator::CheckRequiredFields(CStructure* structure, const CStructTypeDescription* type) {
  for (auto [name, field] : type->GetFields()) {
    const bool isAlwaysRequired = field->GetRequired() == Required;
    // A missing field is reported but does not make the document invalid. RequiredIfStrict counts
    // only under Strict.
    if ((isAlwaysRequired || (field->GetRequired() == RequiredIfStrict && m_options & Strict)) &&
        !structure->GetProperty(structure->GetCommonNamespace(), name))
      structure->ReportFinding(isAlwaysRequired ? Code::MissingField : Code::StrictlyMissingField, "field", name,
                               "type", type->GetName());
  }
}

void CValidator::Visit(CStructure* structure) {
  const auto* type = dynamic_cast<const CStructTypeDescription*>(m_expected);
  if (!type) return RejectType(structure, Code::WrongType);
  // An empty structure has no field whose namespace could be compared.
  if (!structure->IsEmpty()) {
    const CUri* ns = structure->GetCommonNamespace();
    if (const CTextRef expected = XML::GetText(type->GetNamespace()); expected && expected != XML::GetText(ns))
      Reject(structure, Code::WrongFieldNamespace, "exp", expected, "found", XML::GetText(ns), "type", type->GetName());
    CheckPrefix(structure, ns, type->GetPrefix(), type->IsPrefixRequired());
  }
  CheckRequiredFields(structure, type);
  // Fields are found by name alone, so where stDim is expected, stRef:w is still checked like
  // stDim:w after the finding about its namespace.
  for (const SField& field : structure->GetFields()) {
    if (const CFieldDescription* description = type->GetField(field.name))
      ValidateNode(field.value, description->GetValueType());
    else if (m_options & RequireFields)
      Reject(structure, Code::UndefinedField, "field", field.name, "type", type->GetName());
  }
}

void CValidator::VisitArray(CArray* array) {
  const auto* type = dynamic_cast<const CArrayType*>(m_expected);
  // The wrong kind of array is reported but its items are still checked; only a type that is no
  // array ends the visit.
  if (!type || type->GetArrayKind() != array->GetKind()) RejectType(array, Code::WrongType);
  if (!type) return;
  for (CNode* item : array->GetItems()) ValidateNode(item, type->GetElementType(), type->IsLangAlt());
}

void CValidator::Visit(CLiteral* literal) {
  if (const auto* type = dynamic_cast<const CBuiltinTypeDescription*>(m_expected)) {
    const EVerdict verdict = CheckLiteral(type->GetKind(), literal->GetValue(), m_options & Strict);
    if (verdict != EVerdict::Accepted)
      RejectType(literal, verdict == EVerdict::Wrong ? Code::WrongType : Code::StrictlyWrongType);
  } else if (!dynamic_cast<const CSimpleTypeDescription*>(m_expected)) {
    // Reached when, say, a structure or an array is expected; a simple type takes whatever text
    // there is.
    RejectType(literal, Code::WrongType);
  }
  if (m_needsLanguage && literal->GetLanguage().IsEmpty()) Reject(literal, Code::MissingLanguage);
}

bool CSchemaValidator::Validate(const CSchemaMap& schemas, const CSchemaDescriptionPool* pool,
                                BSE::IErrorContext* errorContext) {
  m_pool = pool;
  m_errorContext = errorContext;
  // Set anew so that a second call does not carry over an earlier result.
  m_isValid = true;
  for (auto [ns, schema] : schemas) schema->Accept(*this);
  return m_isValid;
}

void CSchemaValidator::Visit(const CTypeReference* reference) {
  // Each use of an undefined name gives its own finding, and the walk goes on after it.
  if (m_pool->FindValueType(reference->GetName())) return;
  m_isValid = false;
  BSE::ReportError(m_errorContext, new BSE::CError(Code::UndefinedType, "type", reference->GetName()));
}

}  // namespace XMP

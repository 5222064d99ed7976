#include "meta/schema/repair.h"

#include "bse/error_handler.h"
#include "meta/schema/literal_forms.h"
#include "meta/schema/schema_parser.h"
#include "meta/xmp/error_codes.h"

namespace XMP {
namespace {

const CLiteral* UnwrapToLiteral(const CNode* node) {
  const auto* array = dynamic_cast<const CArray*>(node);
  return array && array->GetCount() == 1 ? UnwrapToLiteral(array->GetAt(0)) : dynamic_cast<const CLiteral*>(node);
}

bool SayTheSame(const CNode* first, const CNode* second) {
  const auto getLanguage = [](const CLiteral* literal) {
    return literal->GetLanguage().IsEmpty() ? DefaultLanguage : literal->GetLanguage();
  };
  const CLiteral *a = UnwrapToLiteral(first), *b = UnwrapToLiteral(second);
  return a && b && a->GetValue() == b->GetValue() && getLanguage(a) == getLanguage(b);
}

bool LacksLanguage(const CNode* node) {
  const auto* literal = dynamic_cast<const CLiteral*>(node);
  return literal && literal->GetLanguage().IsEmpty();
}

bool HandlerKeepsInformation(BSE::IErrorContext* context) {
  const BSE::CErrorHandler* handler = BSE::GetErrorHandler(context);
  return handler && handler->GetThreshold() == 0;
}

}  // namespace

BSE::CObjectPtr<CMeta> CRepair::Repair(CMeta* source, CSchemaDescriptionPool* pool, unsigned options,
                                       bool parseExtensions) {
  if (!pool || !source) return nullptr;
  m_pool = parseExtensions ? CSchemaParser::Stack(source, pool) : CPoolPtr(pool);
  m_options = options;
  m_hasLostValues = false;
  const auto copy = Copy(source, source->GetParentContext());
  m_pool = nullptr;
  return copy;
}

void CRepair::Remove(CNode* node, const char* cause, bool isLoss) {
  m_hasLostValues |= isLoss;
  node->ReportFinding(isLoss ? Code::ValueLost : Code::ValueRemoved, "cause", cause);
}

CNodePtr CRepair::VisitWithType(CNode* node, const CType* type) {
  m_expected = m_pool->Resolve(type);
  return CCopier::CopyNode(node);
}

CNodePtr CRepair::RepairOrLose(CNode* node, const CType* type) {
  CNodePtr result = VisitWithType(node, type);
  if (node && !result) Remove(node, "because it cannot be repaired");
  return result;
}

void CRepair::ChoosePrefix(CNode* source, CUri* ns, CTextRef preferred, bool isRequired) {
  if (m_target->GetPrefix(ns)) return;
  const CTextRef old = source->GetMeta()->GetPrefix(ns);
  const bool changes = !preferred.IsEmpty() && preferred != old &&
                       (m_options & UsePreferredPrefixes || (m_options & UseRequiredPrefixes && isRequired));
  if (changes)
    source->ReportFinding(Code::PrefixChanged, "schema", XML::GetText(ns), "oldprefix", old, "newprefix", preferred);
  m_target->SetPrefix(ns, changes ? preferred : old);
}

void CRepair::Visit(CMeta* meta) {
  for (const SField& field : meta->GetFields()) RepairProperty(meta, field);
}

void CRepair::RepairProperty(CMeta* source, const SField& field) {
  const auto schema = m_pool->GetSchema(field.ns);
  if (!schema && m_options & RemoveUndescribedSchemas)
    return Remove(field.value, "because the schema description is missing");
  const auto property = schema ? schema->GetProperty(field.name) : nullptr;
  if (schema && !property && m_options & RemoveUndefinedProperties)
    return Remove(field.value, "because it is not defined in the schema description");
  if (property && property->GetReplacementNamespace() && m_options & ReplaceDeprecated &&
      ReplaceProperty(source, field, *property))
    return;
  StoreProperty(source, field, schema, property ? property->GetValueType() : nullptr);
}

void CRepair::StoreProperty(CMeta* source, const SField& field, const ISchemaDescription* schema, const CType* type) {
  if (m_target->SetProperty(field.ns, field.name, RepairOrLose(field.value, type)))
    ChoosePrefix(source, field.ns, schema ? schema->GetPrefix() : nullptr, schema && schema->IsPrefixRequired());
}

// False when the property stays: it is only discouraged, and its replacement says something else.
bool CRepair::ReplaceProperty(CMeta* source, const SField& field, const IPropertyDescription& deprecated) {
  CUri* ns = deprecated.GetReplacementNamespace();
  const CTextRef name = deprecated.GetReplacementName();
  const auto schema = m_pool->GetSchema(ns);
  const auto property = schema ? schema->GetProperty(name) : nullptr;
  if (!property) {
    Remove(field.value, "because of a schema error");
    return true;
  }
  const CNode* present = source->GetProperty(ns, name);
  if (!present) present = m_target->GetProperty(ns, name);
  if (present) {
    const bool isLoss = !SayTheSame(present, field.value);
    if (isLoss && !deprecated.IsReplacementRequired()) return false;
    Remove(field.value, "because another property with the same meaning is already present", isLoss);
    return true;
  }
  StoreProperty(source, {nullptr, ns, name, field.value}, schema, property->GetValueType());
  if (m_target->GetProperty(ns, name))
    field.value->ReportFinding(Code::PropertyRenamed, "prefix", m_target->GetPrefix(ns), "name", name);
  return true;
}

void CRepair::Visit(CStructure* structure) {
  if (WrapInArray(structure)) return;
  const auto* type = dynamic_cast<const CStructTypeDescription*>(m_expected);
  if (m_expected && !type && m_options & RemoveWrongValues) return;
  const BSE::CObjectPtr<CStructure> copy = m_target->CreateStructure();
  for (const SField& field : structure->GetFields()) RepairField(structure, field, type, copy);
  if (type && type->GetNamespace()) AddRequiredArrays(type, copy);
  CopyQualifiers(structure, copy);
  SetResult(copy);
}

void CRepair::RepairField(CStructure* source, const SField& field, const CStructTypeDescription* type,
                          CStructure* copy) {
  const CFieldDescription* description = type ? type->GetField(field.name) : nullptr;
  if (type && !description && m_options & RemoveUndefinedFields)
    return Remove(field.value, "because it cannot be repaired");
  const CNodePtr value = RepairOrLose(field.value, description ? description->GetValueType() : nullptr);
  if (!value) return;
  CUri* ns = type && type->GetNamespace() && m_options & ChangeFieldNamespaces ? type->GetNamespace() : field.ns;
  if (XML::GetText(ns) != XML::GetText(field.ns))
    source->ReportFinding(Code::FieldNamespaceChanged, "oldns", XML::GetText(field.ns), "newns", XML::GetText(ns));
  ChoosePrefix(source, ns, type ? type->GetPrefix() : nullptr, type && type->IsPrefixRequired());
  if (copy->GetProperty(ns, field.name))  // a namesake has been moved there
    Remove(field.value, "because another property with the same meaning is already present",
           !SayTheSame(copy->GetProperty(ns, field.name), value));
  else if (!copy->SetProperty(ns, field.name, value))
    Remove(field.value, "because it cannot be repaired");
}

void CRepair::AddRequiredArrays(const CStructTypeDescription* type, CStructure* copy) {
  CUri* ns = type->GetNamespace();
  for (auto [name, field] : type->GetFields()) {
    if (field->GetRequired() == Optional || copy->GetProperty(ns, name)) continue;
    const auto* array = dynamic_cast<const CArrayType*>(m_pool->Resolve(field->GetValueType()));
    if (array && copy->SetProperty(ns, name, m_target->CreateArray(array->GetArrayKind())) && !m_target->GetPrefix(ns))
      m_target->SetPrefix(ns, type->GetPrefix());
  }
}

void CRepair::RepairArray(CArray* array) {
  const auto* type = dynamic_cast<const CArrayType*>(m_expected);
  if (m_expected && !type && m_options & RemoveWrongValues) return;
  const EArrayKind kind = type && m_options & ChangeArrayKinds ? type->GetArrayKind() : array->GetKind();
  if (kind != array->GetKind())
    array->ReportFinding(Code::ArrayKindChanged, "oldarr", CTextRef(GetName(array->GetKind())), "newarr",
                         CTextRef(GetName(kind)));
  const BSE::CObjectPtr<CArray> copy = m_target->CreateArray(kind);
  if (type && type->IsLangAlt()) {
    RepairAlternatives(array, type->GetElementType(), copy);
  } else {
    for (CNode* item : array->GetItems())
      if (const CNodePtr result = RepairOrLose(item, type ? type->GetElementType() : nullptr)) copy->Append(result);
  }
  CopyQualifiers(array, copy);
  SetResult(copy);
}

void CRepair::GiveDefaultLanguage(CNode* source, CNode* literal) {
  source->ReportFinding(Code::LanguageAdded);
  static_cast<CLiteral*>(literal)->SetLanguage(DefaultLanguage);
}

// Every item needs a language, and the default one comes first.
void CRepair::RepairAlternatives(CArray* source, const CType* elementType, CArray* copy) {
  const CNode* first = source->GetFirst();
  CNode* sourceDefault = source->GetKind() == AltKind ? source->FindByLanguage(DefaultLanguage) : nullptr;
  CNodePtr defaultItem = RepairOrLose(sourceDefault, elementType);
  if (defaultItem) copy->Append(defaultItem);
  if (defaultItem && sourceDefault != first) source->ReportFinding(Code::ItemsReordered);
  for (CNode* item : source->GetItems()) {
    const CNodePtr result = item != sourceDefault ? RepairOrLose(item, elementType) : nullptr;
    if (!result) continue;
    if (LacksLanguage(result) && m_options & AddDefaultLanguage && item == first && !sourceDefault)
      GiveDefaultLanguage(item, defaultItem = result);
    if (!LacksLanguage(result) || !(m_options & RemoveWrongValues))
      copy->Append(result);
    else if (GetValue(defaultItem) == result->GetValue())
      Remove(item, "because the language (xml:lang) is missing", false);
    else
      Remove(item, "because the language is missing");
  }
}

// False when the node is not to be wrapped.
bool CRepair::WrapInArray(CNode* node) {
  const auto* type = dynamic_cast<const CArrayType*>(m_expected);
  if (!type || !(m_options & WrapInArrays)) return false;
  CNodePtr item = VisitWithType(node, type->GetElementType());
  if (!item) return true;
  if (type->IsLangAlt() && LacksLanguage(item)) GiveDefaultLanguage(node, item);
  const BSE::CObjectPtr<CArray> array = m_target->CreateArray(type->GetArrayKind());
  array->Append(item);
  node->ReportFinding(Code::ValueWrapped, "arrtype", CTextRef(GetName(type->GetArrayKind())));
  SetResult(array);
  return true;
}

void CRepair::Visit(CLiteral* literal) {
  if (WrapInArray(literal)) return;
  const auto* type = dynamic_cast<const CBuiltinTypeDescription*>(m_expected);
  if (!type) {
    if (!m_expected || dynamic_cast<const CSimpleTypeDescription*>(m_expected) || !(m_options & RemoveWrongValues))
      CCopier::Visit(literal);
    return;
  }
  const auto [outcome, text] = NormalizeLiteral(type->GetKind(), literal->GetValue(), m_options & CompleteUuids);
  if (outcome != SNormalText::Valid) {
    if (outcome == SNormalText::Invalid && !(m_options & RemoveWrongValues)) CCopier::Visit(literal);
    return;
  }
  if (literal->GetValue() != text && HandlerKeepsInformation(literal))
    literal->ReportFinding(Code::TextChanged, "oldvalue", literal->GetValue(), "newvalue", CTextRef(text));
  CopyLiteral(literal, text);
}

}  // namespace XMP

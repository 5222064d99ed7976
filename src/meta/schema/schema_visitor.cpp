/*
 * Walks from a schema down through properties, fields and nested types by calling Accept on each
 * child, which leads back to the Visit for the child's class.
 */
#include "meta/schema/schema_visitor.h"

#include "meta/schema/schema_description.h"

namespace XMP {

template <bool IsConst>
void CBasicSchemaTraverser<IsConst>::Visit(CConstIf<IsConst, CSchemaDescription>* schema) {
  for (auto [name, property] : schema->GetProperties()) property->Accept(*this);
  for (auto [name, type] : schema->GetValueTypes()) type->Accept(*this);
}

template <bool IsConst>
void CBasicSchemaTraverser<IsConst>::Visit(CConstIf<IsConst, CPropertyDescription>* property) {
  if (property->GetValueType()) property->GetValueType()->Accept(*this);
}

template <bool IsConst>
void CBasicSchemaTraverser<IsConst>::Visit(CConstIf<IsConst, CArrayType>* type) {
  // Not tested for null, unlike the value type of a property or field: an array must have an
  // element type.
  type->GetElementType()->Accept(*this);
}

template <bool IsConst>
void CBasicSchemaTraverser<IsConst>::Visit(CConstIf<IsConst, CChoiceType>* type) {
  type->GetElementType()->Accept(*this);
}

template <bool IsConst>
void CBasicSchemaTraverser<IsConst>::Visit(CConstIf<IsConst, CStructTypeDescription>* type) {
  for (auto [name, field] : type->GetFields()) field->Accept(*this);
}

template <bool IsConst>
void CBasicSchemaTraverser<IsConst>::Visit(CConstIf<IsConst, CFieldDescription>* field) {
  if (field->GetValueType()) field->GetValueType()->Accept(*this);
}

// The members are defined in this file alone, so both forms have to be instantiated here for
// others to link.
template class CBasicSchemaTraverser<false>;
template class CBasicSchemaTraverser<true>;

}  // namespace XMP

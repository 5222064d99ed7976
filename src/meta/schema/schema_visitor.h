// Walks over the description of a schema. Each class has a form for constant descriptions too.
#pragma once

#include <type_traits>

namespace XMP {

class CArrayType;
class CBuiltinTypeDescription;
class CChoiceType;
class CFieldDescription;
class CPropertyDescription;
class CSchemaDescription;
class CSimpleTypeDescription;
class CStructTypeDescription;
class CTypeReference;

// With IsConst the pointers below become const T*, so one template gives both the changing and the
// reading visitor.
template <bool IsConst, class T>
using CConstIf = std::conditional_t<IsConst, const T, T>;

// The overloads are pure, so one that is added here needs an override in CBasicSchemaTraverser
// too, or its subclasses stay abstract.
template <bool IsConst>
class IBasicSchemaVisitor {
public:
  virtual ~IBasicSchemaVisitor() = default;
  virtual void Visit(CConstIf<IsConst, CSchemaDescription>* schema) = 0;
  virtual void Visit(CConstIf<IsConst, CPropertyDescription>* property) = 0;
  virtual void Visit(CConstIf<IsConst, CBuiltinTypeDescription>* type) = 0;
  virtual void Visit(CConstIf<IsConst, CSimpleTypeDescription>* type) = 0;
  virtual void Visit(CConstIf<IsConst, CArrayType>* type) = 0;
  virtual void Visit(CConstIf<IsConst, CChoiceType>* type) = 0;
  virtual void Visit(CConstIf<IsConst, CStructTypeDescription>* type) = 0;
  virtual void Visit(CConstIf<IsConst, CTypeReference>* type) = 0;
  virtual void Visit(CConstIf<IsConst, CFieldDescription>* field) = 0;
};
using ISchemaVisitor = IBasicSchemaVisitor<false>;
using ISchemaConstVisitor = IBasicSchemaVisitor<true>;

// Goes through the properties, then the named types, down to the references; it does not follow those.
template <bool IsConst>
class CBasicSchemaTraverser : public IBasicSchemaVisitor<IsConst> {
public:
  // An override in a subclass replaces the descent as well; it has to call this one to reach what
  // lies below. A subclass that declares some overloads also hides the others by name unless it
  // has a using declaration.
  void Visit(CConstIf<IsConst, CSchemaDescription>* schema) override;
  void Visit(CConstIf<IsConst, CPropertyDescription>* property) override;
  void Visit(CConstIf<IsConst, CBuiltinTypeDescription>* type) override {}
  void Visit(CConstIf<IsConst, CSimpleTypeDescription>* type) override {}
  void Visit(CConstIf<IsConst, CArrayType>* type) override;
  void Visit(CConstIf<IsConst, CChoiceType>* type) override;
  void Visit(CConstIf<IsConst, CStructTypeDescription>* type) override;
  // Looking a name up needs a pool, which the traverser does not have, and following it could go
  // round in circles when a type refers to itself.
  void Visit(CConstIf<IsConst, CTypeReference>* type) override {}
  void Visit(CConstIf<IsConst, CFieldDescription>* field) override;
};
using CSchemaTraverser = CBasicSchemaTraverser<false>;
using CSchemaConstTraverser = CBasicSchemaTraverser<true>;

class ISchemaElement {
public:
  virtual void Accept(ISchemaVisitor& visitor) = 0;
  virtual void Accept(ISchemaConstVisitor& visitor) const = 0;

protected:
  // Protected and not virtual, so an element cannot be deleted through this interface.
  ~ISchemaElement() = default;
};

// Base of a concrete element T, which is visited as a T.
template <class T, class Base = ISchemaElement>
class CVisitedAs : public Base {
public:
  // T has to derive from CVisitedAs<T> for the cast to be valid. The cast gives the pointer its
  // concrete type, by which the compiler picks the overload of Visit.
  void Accept(ISchemaVisitor& visitor) override { visitor.Visit(static_cast<T*>(this)); }
  void Accept(ISchemaConstVisitor& visitor) const override { visitor.Visit(static_cast<const T*>(this)); }

protected:
  using Base::Base;
};

}  // namespace XMP

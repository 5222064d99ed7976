// The templates that the types of the schema are put together from.
#pragma once

#include <algorithm>
#include <cstring>

#include "schema/context.h"

namespace CTX {

// A key as the argument of a template.
template <size_t Size>
struct SKey {
  constexpr SKey(const char (&key)[Size]) { std::copy_n(key, Size, text); }
  char text[Size];
};

template <SKey Key, class T>
struct CField {
  static const IContext* Match(const char* key, CValue value) {
    return std::strcmp(key, Key.text) == 0 ? T::GetContext(value) : nullptr;
  }
};

template <class T>
struct CFieldAnyName {
  static const IContext* Match(const char* key, CValue value) { return T::GetContext(value); }
};

// The fields are asked in their order, then the base. One whose type rejects the value does not end the search.
template <class Base, class... Fields>
struct CDictImp : Base {
  SCHEMA_PLAIN(CDictImp);
  const IContext* GetChild(const char* key, CValue value) const override {
    const IContext* child = nullptr;
    return ((child = Fields::Match(key, value)) || ...) ? child : Base::GetChild(key, value);
  }
};

template <class T>
using CDictOf = CDictImp<CDict, CFieldAnyName<T>>;

// A dictionary that is two things at once. The first is asked first, and gives it its kind.
template <class First, class Second>
struct CMergeDict : First, Second {
  SCHEMA_BASE;
  using First::IsOfKind;
  const IContext* AsContext() const { return First::AsContext(); }
  const IContext* GetChild(const char* key, CValue value) const override {
    const IContext* child = First::GetChild(key, value);
    return child ? child : Second::GetChild(key, value);
  }
};

// An array with a type for each element by its position.
template <class... Elements>
struct CArrayImp : CArray {
  SCHEMA_PLAIN(CArrayImp);
  const IContext* GetChild(int index, CValue value) const override {
    const IContext* child = nullptr;
    int position = 0;
    (void)((index == position++ && (child = Elements::GetContext(value), true)) || ...);
    return child;
  }
};

// An array whose types repeat over and over.
template <class... Elements>
struct CArrayImpRep : CArrayImp<Elements...> {
  SCHEMA_PLAIN(CArrayImpRep);
  const IContext* GetChild(int index, CValue value) const override {
    return CArrayImp<Elements...>::GetChild(index % int(sizeof...(Elements)), value);
  }
};

// The first of the types whose kind the value has; no type when there is none, or no value.
template <class... Types>
struct CAltType {
  static bool IsOfKind(CValue value) { return (Types::IsOfKind(value) || ...); }
  static const IContext* GetContext(CValue value) {
    const IContext* context = nullptr;
    (void)((Types::IsOfKind(value) && (context = Types::GetContext(value), true)) || ...);
    return context;
  }
};

// The type itself, also for a missing value.
template <class T>
struct CAlways {
  static const IContext* GetContext(CValue) { return T::Instance(); }
};

template <TVolatile Class, class T>
struct CVolatile : T {
  SCHEMA_PLAIN(CVolatile);
  bool IsVolatile(int mask) const override { return mask & Class; }
};

template <class T>
struct CWeakRef : T {
  SCHEMA_PLAIN(CWeakRef);
  bool IsWeakRef() const override { return true; }
};

template <class T>
struct CNameTree : CDictImp<CDict, CField<"Kids", CArrayImpRep<CNameTree<T>>>,
                            CField<"Names", CArrayImpRep<CString, T>>, CField<"Limits", CArrayImp<CString, CString>>> {
  SCHEMA_PLAIN(CNameTree);
};

template <class T>
struct CNumberTree
    : CDictImp<CDict, CField<"Kids", CArrayImpRep<CNumberTree<T>>>, CField<"Nums", CArrayImpRep<CInteger, T>>,
               CField<"Limits", CArrayImp<CInteger, CInteger>>> {
  SCHEMA_PLAIN(CNumberTree);
};

}  // namespace CTX

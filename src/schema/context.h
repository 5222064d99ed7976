// The object schema gives every PDF object a type by its place in the object graph. A type is a class with one
// immutable instance, called a context; its address tells which type it is, a dynamic_cast of which family.
//
// A walk starts with the instance of a type that it knows (CCatalog, CPage in types.h) and asks each context for that
// of the child. A null context means that the schema says nothing of a place, nor of what lies below it.
#pragma once

#include "pdf/object/object.h"

namespace CTX {

using CValue = const PDF::CObjectPtr&;  // what stands at a place: may be null, or a reference

// Kinds of values that change although the document stays the same. They are bits of a mask.
enum TVolatile {
  VolatileOnSave = 1,      // dates of change, lengths, check sums
  VolatileOnCreation = 2,  // dates of creation, signatures
  VolatileOnEditing = 4,   // dates and generated names of annotations
};

struct IContext {
  virtual bool IsVolatile(int mask) const { return false; }
  // Whether the place links back or across to an object that is owned elsewhere, as "Parent" does.
  virtual bool IsWeakRef() const { return false; }
  // The address that stands for the type. No base is virtual, so that contexts are constants: a merged type holds
  // two of these, and names one.
  const IContext* AsContext() const { return this; }
};

// Each type has static functions:
//   Instance()         its context, if values can have this very type
//   GetContext(value)  the context of a value at a place of this type
//   IsOfKind(value)    whether a value is of its kind; inherited from the kinds below
#define SCHEMA_INSTANCE(T)            \
  static const IContext* Instance() { \
    static constexpr T instance{};    \
    return instance.AsContext();      \
  }
// Every value has this type, whatever it is; a missing one has CNull.
#define SCHEMA_PLAIN(T) \
  SCHEMA_INSTANCE(T)    \
  static const IContext* GetContext(CValue value) { return value ? Instance() : CNull::Instance(); }
// A rule in selections.cpp looks at the value and chooses this type or another.
#define SCHEMA_CHOSEN(T) \
  SCHEMA_INSTANCE(T)     \
  static const IContext* GetContext(CValue value)
// A type for which a rule in selections.cpp always chooses another.
#define SCHEMA_ABSTRACT                       \
  static const IContext* Instance() = delete; \
  static const IContext* GetContext(CValue value)
// Only the base of other types.
#define SCHEMA_BASE                           \
  static const IContext* Instance() = delete; \
  static const IContext* GetContext(CValue value) = delete

struct CObject : IContext {};

// A place that the schema describes but whose value is missing.
struct CNull : CObject {
  SCHEMA_INSTANCE(CNull);
  static const IContext* GetContext(CValue = {}) { return Instance(); }
};

// A numbered stream is of this kind too, so among alternatives streams come first.
struct CDict : CObject {
  SCHEMA_PLAIN(CDict);
  static bool IsOfKind(CValue value) { return value->IsDictionary(); }
  virtual const IContext* GetChild(const char* key, CValue value) const { return nullptr; }
};

struct CStmObj : CDict {
  SCHEMA_BASE;
  static bool IsOfKind(CValue value) { return value->IsStream(); }
};

struct CArray : CObject {
  static bool IsOfKind(CValue value) { return value->IsArray(); }
  virtual const IContext* GetChild(int index, CValue value) const { return nullptr; }
};

struct CBoolean : CObject {
  SCHEMA_PLAIN(CBoolean);
  static bool IsOfKind(CValue value) { return value->IsBoolean(); }
};

struct CReal : CObject {
  SCHEMA_PLAIN(CReal);
  static bool IsOfKind(CValue value) { return value->IsReal(); }  // integers are not
};

struct CName : CObject {
  SCHEMA_PLAIN(CName);
  static bool IsOfKind(CValue value) { return value->IsName(); }
};

struct CString : CObject {
  SCHEMA_PLAIN(CString);
  static bool IsOfKind(CValue value) { return value->IsString(); }
};

struct CInteger : CReal {
  SCHEMA_PLAIN(CInteger);
};

struct CTextString : CString {
  SCHEMA_PLAIN(CTextString);
};

struct CDate : CString {
  SCHEMA_BASE;
};

// One step of a walk. Null when the parent is null, or no context of a dictionary or of an array, as the case may be.
inline const IContext* GetChild(const IContext* parent, const char* key, CValue value) {
  const auto* dictionary = dynamic_cast<const CDict*>(parent);
  return dictionary ? dictionary->GetChild(key, value) : nullptr;
}
inline const IContext* GetChild(const IContext* parent, int index, CValue value) {
  const auto* array = dynamic_cast<const CArray*>(parent);
  return array ? array->GetChild(index, value) : nullptr;
}

}  // namespace CTX

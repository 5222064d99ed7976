// Bases of the classes that know what a dictionary means: pages, fonts, annotations, functions, images.
#pragma once

#include "bse/object.h"
#include "pdf/object/object.h"

namespace PDF {

class CDocument;

// A counted wrapper with a state of its own, written back into its dictionary by Serialize.
class CSemanticObject : public BSE::CObject {
public:
  // Takes a dictionary (or null) to stand for. Subclasses that read it add a Load of their own with the document.
  virtual bool Load(const CObjectPtr& object);
  // Writes the state into the dictionary, making one when there is none, and returns it; null when that is not
  // possible. The base class has no state: it returns null.
  virtual PDF::CObject* Serialize(CDocument* document);

  bool IsValid() const override { return true; }
  const CObjectPtr& GetObject() const { return m_object; }

protected:
  CObjectPtr m_object;
  bool m_needsUpdate = false;  // the dictionary does not show the state yet
};

// A handle on one dictionary, copied like a value.
class CPtrSemanticObject : public CObjectPtr {
public:
  CPtrSemanticObject(const CObjectPtr& object = nullptr) : CObjectPtr(object) {}
  CPtrSemanticObject(const CPtrSemanticObject&) = default;
  CPtrSemanticObject& operator=(const CPtrSemanticObject&) = default;
  virtual ~CPtrSemanticObject() = default;
};

class CTypedObject : public CPtrSemanticObject {
public:
  using CPtrSemanticObject::CPtrSemanticObject;

  bool IsType(const char* name) const { return EqualsName(Get("Type"), name); }
  bool IsSubtype(const char* name) const { return EqualsName(Get("Subtype"), name); }
  const char* GetType() const { return Get("Type")->GetName(); }  // null when there is none
  const char* GetSubtype() const { return Get("Subtype")->GetName(); }
  void SetType(const char* name);
  void SetSubtype(const char* name);
};

}  // namespace PDF

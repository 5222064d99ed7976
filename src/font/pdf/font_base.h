// Base of the objects that stand for fonts, their descriptors and their embedded programs. The document's font cache
// holds them.
#pragma once

#include "bse/object.h"
#include "pdf/object/semantic_object.h"

namespace PDF {

class CDocument;

class CFontBase : public BSE::CObject, public CTypedObject {
public:
  CFontBase(const CFontBase&) = delete;
  CFontBase& operator=(const CFontBase&) = delete;

  bool IsValid() const override { return true; }
  CDocument* GetDocument() const { return m_document; }
  const PDF::CObjectPtr& GetObject() const { return *this; }
  // Whether it holds anything that its object in the file does not tell; the cache keeps such ones.
  virtual bool IsChanged() const = 0;

protected:
  CFontBase(CDocument* document, const PDF::CObjectPtr& object) : CTypedObject(object), m_document(document) {}
  ~CFontBase() override {
    if (GetObject()->GetSemanticObject() == this) GetObject()->SetSemanticObject(nullptr);
  }
  // Becomes the semantic object of its dictionary, unless that has one.
  void Attach() {
    if (!GetObject()->GetSemanticObject()) GetObject()->SetSemanticObject(this);
  }

  CDocument* m_document;
};

}  // namespace PDF

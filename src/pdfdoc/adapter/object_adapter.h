// What the adapters of resources have in common.
#pragma once

#include "doc/resource.h"
#include "pdf/object/make.h"
#include "pdf/object/optional_entries.h"
#include "pdf/object/values.h"

namespace PDFDOC {

inline constexpr char TraceComponent[] = "doc pdf";

// A resource that is one PDF object.
class CObjectAdapter : public BSE::CObject, public virtual DOC::IResource {
public:
  bool IsValid() const override { return true; }
  const PDF::CObjectPtr& GetObject() const { return m_object; }
  void Finalize() override { m_object->Flush(true); }

protected:
  explicit CObjectAdapter(PDF::CObjectPtr object) : m_object(std::move(object)) {}

  PDF::CObjectPtr m_object;
};

}  // namespace PDFDOC

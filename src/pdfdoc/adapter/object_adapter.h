// What the adapters of resources have in common.
#pragma once

#include <algorithm>
#include <vector>

#include "doc/resource.h"
#include "pdf/object/make.h"
#include "pdf/object/values.h"

namespace PDFDOC {

inline constexpr char TraceComponent[] = "doc pdf";

// Values for entries that are left out when they would say the default: null then.
inline PDF::CObjectPtr MakeTrueIf(bool value) { return value ? PDF::MakeBoolean(true) : nullptr; }
inline PDF::CObjectPtr MakeIntegerUnless(int usual, int value) {
  return value == usual ? nullptr : PDF::MakeInteger(value);
}
inline PDF::CObjectPtr MakeRealArrayUnless(const std::vector<double>& usual, std::span<const double> values) {
  return values.empty() || std::ranges::equal(usual, values) ? nullptr : PDF::MakeRealArray(values);
}
inline PDF::CObjectPtr MakeMatrixUnlessIdentity(const BSE::CMatrix& matrix) {
  return matrix.IsIdentity() ? nullptr : PDF::CreateMatrixArray(matrix);
}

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

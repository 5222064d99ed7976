// PDF functions behind the abstract interfaces. The parameters are those that evaluation uses, defaults filled in.
#pragma once

#include <memory>

#include "doc/function.h"
#include "pdf/function/function.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {

class CFunction : public CObjectAdapter, public virtual DOC::IFunction {
public:
  // The adapter of the function's kind. `members` are those of a stitching function or an array.
  static BSE::CObjectPtr<CFunction> Create(std::unique_ptr<PDF::CFunction> function, CList members);

  int GetDomain(CValues minimums, CValues maximums) const override;
  int GetRange(CValues minimums, CValues maximums) const override;

protected:
  explicit CFunction(std::unique_ptr<PDF::CFunction> function);

  std::unique_ptr<PDF::CFunction> m_function;

private:
  bool m_hasRange;
};

}  // namespace PDFDOC

// The transfer functions of a graphics state as tables, made anew only when the functions change.
#pragma once

#include <array>
#include <vector>

#include "pdf/object/object.h"

namespace PDF {

class CTransferTable {
public:
  using CFunctions = std::array<CObjectPtr, 4>;

  // 256 values for each of four components, valid until the next call. Null unless all four functions are set.
  const unsigned char* Get(const CFunctions& functions) { return functions[0] ? Update(functions) : nullptr; }

private:
  const unsigned char* Update(const CFunctions& functions);

  CFunctions m_functions;
  std::vector<unsigned char> m_values;
};

}  // namespace PDF

/*
 * Tabulates a graphics state's transfer functions, 256 bytes each, and refills the tables only
 * when one of the function objects differs from the last call's.
 */
#include "render/page/transfer_table.h"

#include <algorithm>

#include "pdf/function/function.h"
#include "render/paint/mask_generators.h"

namespace PDF {

constexpr int Levels = 256;

const unsigned char* CTransferTable::Update(const CFunctions& functions) {
  if (!std::ranges::all_of(functions, [](const CObjectPtr& function) { return bool(function); })) return nullptr;
  const auto isSame = [](const CObjectPtr& a, const CObjectPtr& b) { return a.Get() == b.Get(); };
  if (!std::ranges::equal(functions, m_functions, isSame)) {
    m_functions = functions;
    m_values.resize(functions.size() * Levels);
    // The tables lie one after another: function 2 fills bytes 512 to 767.
    for (size_t i = 0; i < functions.size(); ++i)
      TabulateTransfer(CFunction::Create(functions[i]).get(), &m_values[i * Levels]);
  }
  return m_values.data();
}

}  // namespace PDF

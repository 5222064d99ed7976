#include "render/page/transfer_table.h"

#include <algorithm>
#include <memory>
#include <numeric>

#include "doc/color.h"
#include "pdf/function/function.h"

namespace PDF {

namespace {

constexpr int kLevels = 256;

// Anything that is no function of one value, such as the name Identity, changes nothing.
void Tabulate(const CObjectPtr& object, unsigned char* values) {
  const std::unique_ptr<CFunction> function = CFunction::Create(object);
  if (!function || function->GetInputCount() != 1) return std::iota(values, values + kLevels, 0);
  for (int i = 0; i < kLevels; ++i) {
    const double in = i / double(kLevels - 1);
    double out[CFunction::MaxOutputs] = {};
    function->Evaluate(&in, out);
    values[i] = DOC::ToByte(out[0]);
  }
}

}  // namespace

const unsigned char* CTransferTable::Update(const CFunctions& functions) {
  if (!std::ranges::all_of(functions, [](const CObjectPtr& function) { return bool(function); })) return nullptr;
  const auto isSame = [](const CObjectPtr& a, const CObjectPtr& b) { return a.Get() == b.Get(); };
  if (!std::ranges::equal(functions, m_functions, isSame)) {
    m_functions = functions;
    m_values.resize(functions.size() * kLevels);
    for (size_t i = 0; i < functions.size(); ++i) Tabulate(functions[i], &m_values[i * kLevels]);
  }
  return m_values.data();
}

}  // namespace PDF

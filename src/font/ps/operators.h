// Numbers of the PostScript operators, as the scanner reports them.
#pragma once

#include <algorithm>
#include <string_view>

#include "font/ps/scanner.h"

namespace PS {

inline constexpr std::string_view OperatorNames[] = {
#include "font/ps/operators_table.inc"
};

// The number of an operator; for names that don't exist the program does not compile: case Op("def"):
consteval int Op(std::string_view name) {
  const auto* found = std::ranges::find(OperatorNames, name);
  return found == std::end(OperatorNames) ? throw "no such operator" : FirstOperator + int(found - OperatorNames);
}

}  // namespace PS

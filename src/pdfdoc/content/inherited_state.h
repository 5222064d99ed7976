// From the state of the interpreter to that of a content writer.
#pragma once

#include "pdfdoc/interpreter/graphics_state.h"

namespace PDF {
class CContentGeneratorEx;
}

namespace PDFDOC {

// Requests the parameters of the groups as the state has them.
void ApplyInheritedState(const CGraphicsState& state, uint32_t groups, PDF::CContentGeneratorEx& writer);

// The one function if all four are the same (or null), else an array of them.
PDF::CObjectPtr MakeTransferEntry(const std::array<PDF::CObjectPtr, 4>& functions);

}  // namespace PDFDOC

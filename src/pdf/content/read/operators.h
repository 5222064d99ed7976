// The operators of content streams: the groups that they fall into.
#pragma once

#include <cstdint>

#include "pdf/object/token.h"

namespace PDF {

enum EOperatorClass : uint8_t {
  GeneralState,
  SpecialState,
  PathConstruction,
  PathPainting,
  Clipping,
  TextObject,
  TextState,
  TextPositioning,
  TextShowing,
  Type3Glyph,
  ColorOperator,
  ShadingOperator,
  InlineImage,
  XObject,
  MarkedContent,
  Compatibility,
};

// The class of an operator: a token from FirstOperator on.
EOperatorClass GetOperatorClass(int op);

// The operands of "d0" and "d1".
constexpr int GetMetricsCount(int op) { return op == Op_d0 ? 2 : 6; }

}  // namespace PDF

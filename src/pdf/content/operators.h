// The operators of content streams: their codes, names and groups.
#pragma once

#include <cstddef>
#include <cstdint>

#include "pdf/content/operand.h"

namespace PDF {

// In the order of the table of names. "I" and "rl" are keywords that no operator uses.
enum EOperator : int {
  OpNextLineShow = TokenOperator,
  OpNextLineShowSpaced,
  OpB,
  OpBStar,
  OpBDC,
  OpBI,
  OpBMC,
  OpBT,
  OpBX,
  OpCS,
  OpDo,
  OpDP,
  OpEI,
  OpEMC,
  OpET,
  OpEX,
  OpF,
  OpG,
  OpI,
  OpID,
  OpJ,
  OpK,
  OpM,
  OpMP,
  OpQ,
  OpRG,
  OpS,
  OpSC,
  OpSCN,
  OpTStar,
  OpTD,
  OpTJ,
  OpTL,
  OpTc,
  OpTd,
  OpTf,
  OpTj,
  OpTm,
  OpTr,
  OpTs,
  OpTw,
  OpTz,
  OpWStar,
  OpW,
  Op_b,
  Op_bStar,
  Op_c,
  Op_cm,
  Op_cs,
  Op_d,
  Op_d0,
  Op_d1,
  Op_f,
  Op_fStar,
  Op_g,
  Op_gs,
  Op_h,
  Op_i,
  Op_j,
  Op_k,
  Op_l,
  Op_m,
  Op_n,
  Op_q,
  Op_re,
  Op_rg,
  Op_ri,
  Op_rl,
  Op_s,
  Op_sc,
  Op_scn,
  Op_sh,
  Op_v,
  Op_w,
  Op_y,
  OpEnd
};
static_assert(Op_y == 97);
constexpr int FirstOperator = OpNextLineShow;
constexpr int OperatorCount = OpEnd - FirstOperator;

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

// Both take an EOperator.
const char* GetOperatorName(int op);
EOperatorClass GetOperatorClass(int op);

// The operands of "d0" and "d1".
constexpr int GetMetricsCount(int op) { return op == Op_d0 ? 2 : 6; }

// The code of the keyword with these bytes, as the tokenizer counts them: operators, "null", "true", "false" and the
// keywords of the file structure; TokenUnknown for any other word.
uint32_t FindKeyword(const char* text, size_t length);

}  // namespace PDF

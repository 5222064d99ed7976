// The operators of content streams: their codes, names and groups.
#pragma once

#include <cstddef>
#include <cstdint>

namespace PDF {

// In the order of the table of names. "I" and "rl" are keywords that no operator uses.
enum EOperator : int {
  kOpNextLineShow = 23,
  kOpNextLineShowSpaced,
  kOpB,
  kOpBStar,
  kOpBDC,
  kOpBI,
  kOpBMC,
  kOpBT,
  kOpBX,
  kOpCS,
  kOpDo,
  kOpDP,
  kOpEI,
  kOpEMC,
  kOpET,
  kOpEX,
  kOpF,
  kOpG,
  kOpI,
  kOpID,
  kOpJ,
  kOpK,
  kOpM,
  kOpMP,
  kOpQ,
  kOpRG,
  kOpS,
  kOpSC,
  kOpSCN,
  kOpTStar,
  kOpTD,
  kOpTJ,
  kOpTL,
  kOpTc,
  kOpTd,
  kOpTf,
  kOpTj,
  kOpTm,
  kOpTr,
  kOpTs,
  kOpTw,
  kOpTz,
  kOpWStar,
  kOpW,
  kOp_b,
  kOp_bStar,
  kOp_c,
  kOp_cm,
  kOp_cs,
  kOp_d,
  kOp_d0,
  kOp_d1,
  kOp_f,
  kOp_fStar,
  kOp_g,
  kOp_gs,
  kOp_h,
  kOp_i,
  kOp_j,
  kOp_k,
  kOp_l,
  kOp_m,
  kOp_n,
  kOp_q,
  kOp_re,
  kOp_rg,
  kOp_ri,
  kOp_rl,
  kOp_s,
  kOp_sc,
  kOp_scn,
  kOp_sh,
  kOp_v,
  kOp_w,
  kOp_y,
  kOpEnd
};
static_assert(kOp_y == 97);
constexpr int kFirstOperator = kOpNextLineShow;
constexpr int kOperatorCount = kOpEnd - kFirstOperator;

enum EOperatorClass : uint8_t {
  kGeneralState,
  kSpecialState,
  kPathConstruction,
  kPathPainting,
  kClipping,
  kTextObject,
  kTextState,
  kTextPositioning,
  kTextShowing,
  kType3Glyph,
  kColorOperator,
  kShadingOperator,
  kInlineImage,
  kXObject,
  kMarkedContent,
  kCompatibility,
};

// Both take a code from 23 to 97.
const char* GetOperatorName(int op);
EOperatorClass GetOperatorClass(int op);

// The operands of "d0" and "d1".
constexpr int GetMetricsCount(int op) { return op == kOp_d0 ? 2 : 6; }

// The code of the keyword with these bytes, as the tokenizer counts them: operators, "null", "true", "false" and the
// keywords of the file structure; kTokenUnknown for any other word.
uint32_t FindKeyword(const char* text, size_t length);

}  // namespace PDF

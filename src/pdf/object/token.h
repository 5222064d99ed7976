// The kinds of tokens that files and content streams are made of, and the keywords among them.
#pragma once

#include <string_view>

namespace PDF {

// clang-format off
enum EToken : unsigned char {
  TokNone,
  // Operands, and their brackets.
  TokNull, TokFalse, TokTrue, TokInteger, TokReal, TokString, TokName,
  TokArrayBegin, TokArrayEnd, TokDictBegin, TokDictEnd,
  // Keywords of the file structure.
  TokStream, TokEndStream, TokR, TokObj, TokEndObj, TokXRef, TokTrailer, TokStartXRef,
  TokUnknown,  // a run of regular characters that is no keyword
  TokEnd,      // end of the data
  TokInvalid,
  // Operators of content streams, named after their text: Op_BStar is "B*". "I" and "rl" are keywords without a use.
  Op_Quote, Op_DoubleQuote, Op_B, Op_BStar, Op_BDC, Op_BI, Op_BMC, Op_BT, Op_BX, Op_CS, Op_Do, Op_DP, Op_EI, Op_EMC,
  Op_ET, Op_EX, Op_F, Op_G, Op_I, Op_ID, Op_J, Op_K, Op_M, Op_MP, Op_Q, Op_RG, Op_S, Op_SC, Op_SCN, Op_TStar, Op_TD,
  Op_TJ, Op_TL, Op_Tc, Op_Td, Op_Tf, Op_Tj, Op_Tm, Op_Tr, Op_Ts, Op_Tw, Op_Tz, Op_WStar, Op_W, Op_b, Op_bStar, Op_c,
  Op_cm, Op_cs, Op_d, Op_d0, Op_d1, Op_f, Op_fStar, Op_g, Op_gs, Op_h, Op_i, Op_j, Op_k, Op_l, Op_m, Op_n, Op_q,
  Op_re, Op_rg, Op_ri, Op_rl, Op_s, Op_sc, Op_scn, Op_sh, Op_v, Op_w, Op_y,

  TokCount,
  FirstFileKeyword = TokStream,
  FirstOperator = Op_Quote
};
// clang-format on

// TokUnknown for a word that is no keyword.
EToken FindKeyword(std::string_view word);
// The text of a keyword, with a NUL behind it; empty for other tokens.
std::string_view GetKeyword(int token);

}  // namespace PDF

/*
 * Sorts operator tokens into their groups through a table that is filled at compile time, so that
 * a lookup is a single array access.
 */
#include "pdf/content/read/operators.h"

#include <array>
#include <initializer_list>

namespace PDF {

namespace {

// Entries start as zero, which is GeneralState, so a token listed in none of the sets below gets
// that class as well. A new operator needs a place here.
constexpr auto Classes = [] {
  std::array<EOperatorClass, TokCount> classes{};
  const auto set = [&classes](EOperatorClass kind, std::initializer_list<EToken> operators) {
    for (EToken op : operators) classes[op] = kind;
  };
  set(GeneralState, {Op_I, Op_J, Op_M, Op_d, Op_gs, Op_i, Op_j, Op_ri, Op_rl, Op_w});
  set(SpecialState, {Op_Q, Op_cm, Op_q});
  set(PathConstruction, {Op_c, Op_h, Op_l, Op_m, Op_re, Op_v, Op_y});
  set(PathPainting, {Op_B, Op_BStar, Op_F, Op_S, Op_b, Op_bStar, Op_f, Op_fStar, Op_n, Op_s});
  set(Clipping, {Op_WStar, Op_W});
  set(TextObject, {Op_BT, Op_ET});
  set(TextState, {Op_TL, Op_Tc, Op_Tf, Op_Tr, Op_Ts, Op_Tw, Op_Tz});
  set(TextPositioning, {Op_TStar, Op_TD, Op_Td, Op_Tm});
  set(TextShowing, {Op_Quote, Op_DoubleQuote, Op_TJ, Op_Tj});
  set(Type3Glyph, {Op_d0, Op_d1});
  set(ColorOperator, {Op_CS, Op_G, Op_K, Op_RG, Op_SC, Op_SCN, Op_cs, Op_g, Op_k, Op_rg, Op_sc, Op_scn});
  set(ShadingOperator, {Op_sh});
  set(InlineImage, {Op_BI, Op_EI, Op_ID});
  set(XObject, {Op_Do});
  set(MarkedContent, {Op_BDC, Op_BMC, Op_DP, Op_EMC, Op_MP});
  set(Compatibility, {Op_BX, Op_EX});
  return classes;
}();

}  // namespace

// Nothing checks the range: the token must lie from 0 to below TokCount.
EOperatorClass GetOperatorClass(int op) { return Classes[op]; }

}  // namespace PDF

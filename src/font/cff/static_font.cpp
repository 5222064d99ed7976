/*
 * Builds a CFF font whose glyphs follow a table of Unicode values, with shapes from a FreeType
 * face. For each entry WriteGlyph loads the outline in font units, fits it to the wanted width and
 * hands it to COutlineWriter, which turns FreeType's callbacks into relative path operators. Each
 * load replaces the outline in the face's glyph slot, so a glyph is written out before the next
 * one is loaded.
 */
#include "font/cff/static_font.h"

#include <ft2build.h>
#include FT_FREETYPE_H
#include FT_OUTLINE_H

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <utility>

#include "bse/system/trace.h"
#include "font/cff/cff.h"
#include "font/cff/path_writer.h"
#include "font/encoding/glyph_list.h"

namespace CFF {

namespace {

constexpr FT_Fixed One = 0x10000;
constexpr double MissingWidth = 0.5;  // of a glyph that neither the face nor the PDF font knows

// Writes FreeType's outlines as Type 2 paths.
class COutlineWriter {
public:
  explicit COutlineWriter(CPathWriter& writer) : m_writer(writer) {}

  void Write(FT_Outline& outline) {
    // The zeros are shift and delta, which leave the coordinates as they are. The callbacks return
    // 0 because any other value would end the walk.
    static constexpr FT_Outline_Funcs Functions = {Move, Line, Quadratic, Cubic, 0, 0};
    FT_Outline_Decompose(&outline, &Functions, this);
  }

private:
  struct CPoint {
    double x, y;
  };
  static CPoint ToPoint(const FT_Vector* v) { return {double(v->x), double(v->y)}; }

  // Moves the pen and returns by how much.
  CPoint Step(CPoint to) {
    const CPoint from = std::exchange(m_pen, to);
    return {to.x - from.x, to.y - from.y};
  }
  int Curve(CPoint control1, CPoint control2, CPoint end) {
    const CPoint a = Step(control1), b = Step(control2), c = Step(end);
    m_writer.Put(Op::RRCurveTo, {a.x, a.y, b.x, b.y, c.x, c.y});
    return 0;
  }
  int Straight(int op, const FT_Vector* to) {
    const CPoint step = Step(ToPoint(to));
    m_writer.Put(op, {step.x, step.y});
    return 0;
  }

  static int Move(const FT_Vector* to, void* self) {
    return static_cast<COutlineWriter*>(self)->Straight(Op::RMoveTo, to);
  }
  static int Line(const FT_Vector* to, void* self) {
    return static_cast<COutlineWriter*>(self)->Straight(Op::RLineTo, to);
  }
  // The cubic's control points lie two thirds of the way from each end to the single control
  // point: ends 0 and 60 with control 30 give 20 and 40.
  static int Quadratic(const FT_Vector* control, const FT_Vector* to, void* self) {
    COutlineWriter& writer = *static_cast<COutlineWriter*>(self);
    auto towardsControl = [control](CPoint p) {
      return CPoint{p.x + 2 * (control->x - p.x) / 3, p.y + 2 * (control->y - p.y) / 3};
    };
    return writer.Curve(towardsControl(writer.m_pen), towardsControl(ToPoint(to)), ToPoint(to));
  }
  static int Cubic(const FT_Vector* control1, const FT_Vector* control2, const FT_Vector* to, void* self) {
    return static_cast<COutlineWriter*>(self)->Curve(ToPoint(control1), ToPoint(control2), ToPoint(to));
  }

  CPathWriter& m_writer;
  // Kept from one contour to the next, as a move is relative to the point where the last contour
  // ended.
  CPoint m_pen{};
};

// A glyph that is too wide is narrowed, one that is too narrow is centred. Widths are in font units.
void FitToWidth(FT_Outline& outline, double own, double wanted) {
  if (own > wanted) {
    // Only x is scaled: from 600 to 500 units the factor is 65536 * 500 / 600, cut to 54613.
    const FT_Matrix narrow = {FT_Fixed(One * wanted / own), 0, 0, One};
    FT_Outline_Transform(&outline, &narrow);
  } else if (own > 0) {
    // From 400 to 500 units the outline moves right by 50. With an own width of 0 it stays in
    // place.
    FT_Outline_Translate(&outline, FT_Pos((wanted - own) / 2), 0);
  }
}

void WriteGlyph(FT_Face face, uint32_t unicode, double width, CData& output) {
  CPathWriter writer(output, CCharStringGenerator::Type2);
  // The width is a fraction of the em: 0.5 at 1000 units gives 500. With 0 the face's own advance
  // is used.
  const double wanted = width > 0 ? std::min<double>(width * face->units_per_EM, INT16_MAX) : 0;
  const FT_UInt glyph = unicode ? FT_Get_Char_Index(face, unicode) : 0;
  if (glyph && !FT_Load_Glyph(face, glyph, FT_LOAD_NO_SCALE | FT_LOAD_NO_BITMAP)) {
    const double own = double(face->glyph->metrics.horiAdvance), advance = wanted ? wanted : own;
    if (wanted) FitToWidth(face->glyph->outline, own, wanted);
    // Type 2 takes the width as an extra operand before the first operator, so it has to precede
    // the path.
    if (std::abs(advance) > 0.5) writer.PutReal(advance);
    COutlineWriter(writer).Write(face->glyph->outline);
  } else {
    writer.PutReal(wanted ? wanted : MissingWidth * face->units_per_EM);
  }
  writer.PutOperator(Op::EndChar);
  writer.Finish();
}

// Glyph 12 without a Unicode value becomes cid00012. A value without a listed name is spelled in
// hex, as in uniE000.
uint16_t NameGlyph(CCFF& set, int glyph, uint32_t unicode) {
  if (const char* name = unicode ? PDF::GetGlyphNameForUnicode(uint16_t(unicode)) : nullptr) return set.GetSID(name);
  char name[16];
  if (unicode)
    snprintf(name, sizeof(name), "uni%04X", unicode);
  else
    snprintf(name, sizeof(name), "cid%05d", glyph);
  return set.GetSID(name);
}

}  // namespace

std::unique_ptr<CCFF> CreateStaticFont(FT_Face face, const char* fontName, std::span<const uint32_t> unicodes,
                                       std::span<const double> widths) {
  if (!face || !fontName || !face->units_per_EM) {
    BSE::Trace("I", "CFFOutline", "Passed face or font name is nullptr, aborting static font creation");
    return nullptr;
  }
  if (unicodes.empty()) {
    BSE::Trace("I", "CFFOutline", "CID to Unicode table empty, aborting static font creation");
    return nullptr;
  }
  auto set = std::make_unique<CCFF>();
  CDictionary& font = *set->CreateFont(0, fontName);
  font.FontName = font.FullName = font.FamilyName = set->GetSID(fontName);
  font.FontMatrix[0] = font.FontMatrix[3] = 1.0 / face->units_per_EM;
  font.hasFontMatrix = true;
  std::ranges::copy(std::initializer_list<FT_Pos>{face->bbox.xMin, face->bbox.yMin, face->bbox.xMax, face->bbox.yMax},
                    font.FontBBox);

  font.CharStrings.SetCount(int(std::min<size_t>(unicodes.size(), UINT16_MAX)));
  font.charset.resize(font.GetGlyphCount());
  // A transform left on the face would also change the outlines loaded here. The reset stays in
  // force after the call.
  FT_Set_Transform(face, nullptr, nullptr);
  CData program;
  for (int glyph = 0; glyph < font.GetGlyphCount(); ++glyph) {
    // Glyph 0 keeps SID 0, which is .notdef.
    if (glyph) font.charset[glyph] = NameGlyph(*set, glyph, unicodes[glyph]);
    if (glyph < 256) font.encoding[glyph] = font.charset[glyph];
    WriteGlyph(face, unicodes[glyph], size_t(glyph) < widths.size() ? widths[glyph] : 0, program);
    font.CharStrings.Set(glyph, program.GetBytes());
  }
  return set;
}

}  // namespace CFF

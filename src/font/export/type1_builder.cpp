// A Type 1 font built from the outlines of any kind of program.
#include "font/encoding/encoding.h"
#include "font/export/outline_walk.h"
#include "font/pdf/font.h"
#include "font/type1/char_string_generator.h"
#include "font/type1/pfb.h"

namespace PDF {

namespace {

// Also of a whole number that has lost a little on its way.
double Floor(double value) { return std::floor(value + 1e-6); }

// Draws one glyph as a Type 1 char string. The constructor writes the width first; Draw then walks
// the outline and hands the pen itself to DrawPath for the path calls. Use a new pen for each
// glyph and ask IsSound only after Draw.
class CCharStringPen {
public:
  CCharStringPen(CFontProgram& program, double width) : m_program(program) { m_generator.Sbw(0, 0, Floor(width), 0); }

  // The whole glyph; its bytes live as long as the pen.
  FONT::CBytes Draw(int glyph) {
    // TrueType glyphs are placed by their side bearings, wherever their points are.
    if (const CFontProgram::COutline* outline = m_program.GetOutline(glyph, false))
      Draw(glyph, {1, 0, 0, 1, outline->width, 0});
    m_generator.EndChar();
    return m_generator.GetBytes();
  }

  void MoveTo(const BSE::CPoint& p) { m_generator.MoveTo(Floor(p.x), Floor(p.y)); }
  void LineTo(const BSE::CPoint& p) { m_generator.LineTo(Floor(p.x), Floor(p.y)); }
  void CurveTo(const BSE::CPoint& a, const BSE::CPoint& b, const BSE::CPoint& c) {
    m_generator.CurveTo(Floor(a.x), Floor(a.y), Floor(b.x), Floor(b.y), Floor(c.x), Floor(c.y));
  }
  void ClosePath() { m_generator.ClosePath(); }

  // Components can form a ring, and a Type 1 glyph has no room for more than a string holds.
  bool IsSound() const { return m_partsLeft >= 0 && m_generator.GetLength() <= UINT16_MAX; }

private:
  // A path is drawn at once, while a compound calls this again for each component, with the
  // component's matrix joined to the one from above.
  void Draw(int glyph, const BSE::CMatrix& matrix) {
    --m_partsLeft;
    // Every call uses up one of the 256 parts, the outermost too. The 257th brings the count to
    // -1, and from then on each call returns here, which ends a ring of components.
    const CFontProgram::COutline* outline = IsSound() ? m_program.GetOutline(glyph, false) : nullptr;
    if (!outline) return;
    if (outline->kind == CFontProgram::COutline::Path)
      return DrawPath(static_cast<const CFontProgram::CPath&>(*outline), matrix, *this);
    for (const auto& part : static_cast<const CFontProgram::CCompound*>(outline)->components)
      Draw(int(part.glyph), ToMatrix(part.matrix).Append(matrix));
  }

  CFontProgram& m_program;
  PFB::CType1CharStringGenerator m_generator;
  int m_partsLeft = 256;
};

// The upper tests include their bound and the lower ones don't, so 300 is "Light" while 301 to 499
// are "Regular".
const char* GetWeightWord(int weight) {
  if (weight >= 900) return "Black";
  if (weight >= 800) return "Extrabold";
  if (weight >= 700) return "Bold";
  if (weight >= 600) return "Semibold";
  if (weight >= 500) return "Medium";
  if (weight > 300) return "Regular";
  if (weight > 200) return "Light";
  return weight > 100 ? "Extralight" : "Thin";
}

// Needs target.FontMatrix to be set already, since a TrueType box is divided by its scale: with
// 1/2048 an edge of 500 becomes 500 / 0.48828 = 1024.
void CopyValues(PFB::CPFB& target, const CFontProgram& program) {
  program.GetFontBBox(target.FontBBox);
  // Only PostScript programs tell their box in the space of their glyphs.
  if (program.GetProgramType() == CFontProgram::TrueTypeProgram)
    for (double& edge : target.FontBBox) edge = std::round(edge / (1000 * target.FontMatrix[0]));
  target.isFixedPitch = program.GetFlags() & FontFlag::FixedPitch;
  target.ForceBold = program.GetFlags() & FontFlag::ForceBold;
  target.Weight = GetWeightWord(program.GetWeight());
  target.ItalicAngle = program.GetItalicAngle();
  target.StdHW = program.GetStemH();
  target.StdVW = program.GetStemV();
}

}  // namespace

bool CFontProgram::CreateType1(PFB::CPFB& target, const CFont& font) {
  constexpr size_t MaxNameLength = 127;
  CFontProgram* program = font.IsComposite() || font.IsSymbolic() ? nullptr : font.GetFontProgram();
  PFB::CPFB built;
  // The widths must not be empty because glyph 0 is looked up in them below, and the scale must be
  // above 0 because it is a divisor. The negated comparison refuses NaN as well.
  if (!program || program->GetWidths().empty() || !program->GetGlyphMatrix(0, built.FontMatrix) ||
      !(built.FontMatrix[0] > 0))
    return false;
  const BSE::CString name = BSE::WideToUtf8(RemoveBlanks(font.GetUnicodeName()).GetView());
  built.FontName = built.FullName = built.FamilyName = built.InternString(name.GetView().substr(0, MaxNameLength));
  built.SetEncoding(font.GetEncoding()->GetGlyphNames());
  CopyValues(built, *program);

  const std::vector<double>& widths = program->GetWidths();
  const auto add = [&](const char* glyphName, uint16_t glyph) {
    CCharStringPen pen(*program, widths[glyph] / (Em * built.FontMatrix[0]));
    // Glyph 0 gives its width but is drawn as glyph -1, so its own outline is not asked for.
    built.glyphs.push_back({glyphName, built.InternProgram(pen.Draw(glyph ? glyph : -1))});
    return pen.IsSound() && !program->IsGlyphDamaged(glyph);
  };
  add(PFB::NotDefName, 0);
  const std::vector<uint16_t> glyphs = program->GetCodeToGlyphMap(SimpleCodeCount, false, built.Encoding);
  for (size_t code = 0; code < glyphs.size(); ++code) {
    const char* glyphName = built.Encoding[code];
    // Glyph 0 is in already, and an index past the widths would read outside them in add. Each
    // name is built once, for the first code that has it; later codes with that name share the
    // glyph.
    if (!glyphs[code] || glyphs[code] >= widths.size() || !PFB::NamesGlyph(glyphName) ||
        built.FindGlyph(glyphName) >= 0)
      continue;
    if (!add(glyphName, glyphs[code])) return false;
  }
  // Until here `target` is untouched, so a failure leaves the caller's font as it was.
  target = std::move(built);
  return true;
}

}  // namespace PDF

/*
 * Turns the parser's calls into a new program by passing them on to a path writer. A converter
 * holds m_writer only while one glyph is parsed, and the handlers may run only then. Replacing an
 * accented character runs two more parsers on that same writer, so that base and accent become one
 * program with one width and one end.
 */
#include "font/cff/type2_converters.h"

#include <cmath>

namespace CFF {

namespace {

bool IsNear(double value, double other) { return std::abs(value - other) < 1e-7; }

// Appends the outline of a part of an accented character; hints of the base glyph stay.
class CPartWriter : public CType2ToType2Converter {
public:
  CPartWriter(const CDictionary* font, CData& unused, CPathWriter* writer, bool withStems)
      : CType2ToType2Converter(font, unused), m_withStems(withStems) {
    // Both parts go to the caller's writer; the output handed to the base class stays untouched.
    m_writer = writer;
  }
  double GetX() const { return m_x; }
  double GetY() const { return m_y; }

protected:
  // The accented character's own width, if it has one, was written before Seac was called.
  void Width(double) override {}
  void VStem(double x, double dx) override {
    if (m_withStems) CType2ToType2Converter::VStem(x, dx);
  }
  void HStem(double y, double dy) override {
    if (m_withStems) CType2ToType2Converter::HStem(y, dy);
  }
  void EndChar() override {}
  void Seac(double, double, double, int, int) override { Stop(BadOperand); }  // parts are plain glyphs

private:
  bool m_withStems;
};

}  // namespace

bool CType2ToType2Converter::Convert(int glyph) {
  CPathWriter writer(m_output, CCharStringGenerator::Type2);
  ConvertInto(writer, glyph);
  return !GetError();
}

void CType2ToType2Converter::ConvertInto(CPathWriter& writer, int glyph) {
  m_writer = &writer;
  ParseGlyph(glyph);
  m_writer = nullptr;
  writer.Finish();
}

void CType2ToType2Converter::Flex(const double (&d)[12], double depth) {
  const bool flat = IsNear(depth, DefaultFlexDepth) && IsNear(d[5], 0) && IsNear(d[7], 0);
  if (flat && IsNear(d[1], 0) && IsNear(d[11], 0) && IsNear(d[3] + d[9], 0)) {
    m_writer->Put(Op::HFlex, {d[0], d[2], d[3], d[4], d[6], d[8], d[10]});
  } else if (flat && IsNear(d[1] + d[3] + d[9] + d[11], 0)) {
    // The last dy is left out, as the reader restores it as -(d[1] + d[3] + d[9]).
    m_writer->Put(Op::HFlex1, {d[0], d[1], d[2], d[3], d[4], d[6], d[8], d[9], d[10]});
  } else {
    for (double delta : d) m_writer->PutReal(delta);
    m_writer->Put(Op::Flex, {depth});
  }
}

bool CType2SeacReplacer::Convert(int glyph) {
  m_replaced = false;
  return CType2ToType2Converter::Convert(glyph) && m_replaced;
}

void CType2SeacReplacer::Seac(double asb, double adx, double ady, int base, int accent) {
  const int baseGlyph = m_font->FindStandardGlyph(base), accentGlyph = m_font->FindStandardGlyph(accent);
  if (baseGlyph < 0 || accentGlyph < 0) return;  // the glyph keeps its own program
  CData unused;
  CPartWriter basePart(m_font, unused, m_writer, true), accentPart(m_font, unused, m_writer, false);
  basePart.ParseGlyph(baseGlyph);
  if (basePart.GetError()) return;
  // The accent starts from its own origin, but the current point is where the base ended. With the
  // base ending at (300, 0) and an accent offset of (120, 200), the move is (-180, 200).
  m_writer->Put(Op::RMoveTo, {adx - basePart.GetX(), ady - basePart.GetY()});
  accentPart.ParseGlyph(accentGlyph);
  if (accentPart.GetError()) return;
  m_writer->PutOperator(Op::EndChar);
  m_replaced = true;
}

}  // namespace CFF

// Outlines from the glyph programs of Type 1 and CFF fonts. Null for a glyph that has no points.
#pragma once

#include <memory>

#include "font/program/outline.h"
#include "font/type1/char_string_parser.h"

namespace CFF {
class CDictionary;
}

namespace PDF {

std::unique_ptr<CFontProgram::COutline> CreateCharStringOutline(const PFB::CPFB& font, int glyph, bool withStems);
std::unique_ptr<CFontProgram::COutline> CreateCharStringOutline(const CFF::CDictionary& font, int glyph,
                                                                bool withStems);

class CType1CharstringToBBoxConverter : public PFB::CType1CharStringParser {
public:
  using CType1CharStringParser::CType1CharStringParser;

  // Widens the box by all points of the glyph, those that control curves too. False for an empty program.
  bool GetBBox(FONT::CBytes program, double (&box)[4]);

protected:
  void MoveTo(double dx, double dy) override { Add(dx, dy); }
  void LineTo(double dx, double dy) override { Add(dx, dy); }
  void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) override;
  void Seac(int base, int accent, double asb, double adx, double ady) override;

private:
  void Add(double dx, double dy);

  double* m_box = nullptr;
};

}  // namespace PDF

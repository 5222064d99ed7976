// Writes a Type 1 glyph program anew, with the subroutines that it calls in their places.
#pragma once

#include <optional>

#include "font/type1/char_string_generator.h"
#include "font/type1/char_string_parser.h"

namespace PFB {

class CType1CharStringCopier : public CType1CharStringParser {
public:
  using CType1CharStringParser::CType1CharStringParser;

  // The result is that of ParseCharString.
  int Copy(FONT::CBytes program, CFF::CData& output);

protected:
  void Sbw(double sbx, double sby, double wx, double wy) override { m_out->Sbw(sbx, sby, wx, wy); }
  void SetCurrentPoint(double x, double y) override;
  void HStem(double y, double dy) override { m_out->Put(CFF::Op::HStem, {y, dy}); }
  void VStem(double x, double dx) override { m_out->Put(CFF::Op::VStem, {x, dx}); }
  void HStem3(const double (&stems)[6]) override { PutStems(CFF::Op::HStem3, stems); }
  void VStem3(const double (&stems)[6]) override { PutStems(CFF::Op::VStem3, stems); }
  void LineTo(double dx, double dy) override { FromOrigin().LineTo(dx, dy); }
  void MoveTo(double dx, double dy) override { FromOrigin().MoveTo(dx, dy); }
  void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) override;
  void ClosePath() override { m_out->ClosePath(); }
  void DotSection() override { m_out->Put(CFF::Op::DotSection); }
  void OtherSubr(int number, int count) override;
  void EndChar() override { m_out->EndChar(); }
  void Seac(int base, int accent, double asb, double adx, double ady) override {
    m_out->Seac(base, accent, asb, adx, ady);
  }

private:
  // The generator, set to take relative coordinates.
  CType1CharStringGenerator& FromOrigin();
  void PutStems(int op, const double (&stems)[6]);

  std::optional<CType1CharStringGenerator> m_out;
  bool m_flexEnded = false;  // its end point waits on the PostScript stack
};

}  // namespace PFB

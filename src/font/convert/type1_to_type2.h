// Rewrites glyph programs of Type 1 fonts as Type 2 programs, subroutines and flex expanded.
#pragma once

#include <optional>

#include "font/cff/path_writer.h"
#include "font/type1/char_string_parser.h"

namespace CFF {

class CDictionary;

class CType1ToType2Converter : public PFB::CType1CharStringParser {
public:
  // The target's default and nominal widths hold for what is written.
  CType1ToType2Converter(const PFB::CPFB* source, const CDictionary* target)
      : CType1CharStringParser(source), m_target(target) {}

  // Converts a glyph; false for one that is damaged or too complex, which keeps nothing but its width.
  bool Convert(int glyph, CData& output);

protected:
  void Sbw(double sbx, double sby, double wx, double wy) override;
  void HStem(double y, double dy) override;
  void VStem(double x, double dx) override;
  void HStem3(const double (&stems)[6]) override;
  void VStem3(const double (&stems)[6]) override;
  void LineTo(double dx, double dy) override;
  void MoveTo(double dx, double dy) override;
  void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) override;
  void ClosePath() override { m_pathOpen = false; }
  void EndChar() override;
  void Seac(int base, int accent, double asb, double adx, double ady) override;
  void Flex(const double (&vectors)[14]) override;

private:
  void BeginPath();
  bool IsFull() const;
  void Advance(double dx, double dy);
  void PutStems(int op, std::initializer_list<double> operands);
  void Stem3(int op, double bearing, const double (&s)[6]);

  const CDictionary* m_target;
  std::optional<CPathWriter> m_writer;
  double m_penX = 0, m_penY = 0;  // where the written program's pen stands
  bool m_hasWidth = false, m_hasPath = false, m_pathOpen = false, m_ended = false;
};

}  // namespace CFF

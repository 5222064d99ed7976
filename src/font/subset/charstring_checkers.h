// Interpreters of glyph programs that only find out what a glyph needs, and whether it draws.
#pragma once

#include <span>

#include "font/cff/type2_parser.h"
#include "font/type1/char_string_parser.h"

namespace PDF {

// The seac checkers flag the parts of the accented characters that they are run over. There is a flag for each glyph.
class CType1SeacChecker : public PFB::CType1CharStringParser {
public:
  CType1SeacChecker(const PFB::CPFB* font, std::span<uint8_t> usage) : CType1CharStringParser(font), m_usage(usage) {}

protected:
  void Seac(int base, int accent, double asb, double adx, double ady) override;

private:
  std::span<uint8_t> m_usage;
};

class CType2SeacChecker : public CFF::CType2Parser {
public:
  CType2SeacChecker(const CFF::CDictionary* font, std::span<uint8_t> usage) : CType2Parser(font), m_usage(usage) {}

protected:
  void MoveTo(double dx, double dy) override { Stop(); }  // an accented character has no path of its own
  void Seac(double asb, double adx, double ady, int base, int accent) override;

private:
  std::span<uint8_t> m_usage;
};

// Flags the global subroutines that are called.
class CType2GSubrChecker : public CFF::CType2Parser {
public:
  CType2GSubrChecker(const CFF::CDictionary* font, std::span<uint8_t> called) : CType2Parser(font), m_called(called) {}

protected:
  void CallGSubr(int number) override {
    if (size_t(number) < m_called.size()) m_called[number] = 1;
  }

private:
  std::span<uint8_t> m_called;
};

class CType2CharstringChecker : public CFF::CType2Parser {
public:
  using CType2Parser::CType2Parser;

  // Whether the glyph has no line, no curve and no parts.
  bool IsEmpty(int glyph) {
    m_draws = false;
    ParseGlyph(glyph);
    return !m_draws;
  }

protected:
  void LineTo(double, double) override { Found(); }
  void CurveTo(double, double, double, double, double, double) override { Found(); }
  void Seac(double, double, double, int, int) override { Found(); }

private:
  void Found() {
    m_draws = true;
    Stop();
  }

  bool m_draws = false;
};

}  // namespace PDF

/*
 * Runs glyph programs through the parsers for Type 1 and Type 2 charstrings and gathers what these
 * report through virtual callbacks. The outline converters turn relative steps into the absolute
 * points and the stems of a path; an accented glyph becomes a compound of two glyph numbers
 * instead. Such a converter serves one glyph: parsing comes first, then its result is moved out.
 * The box converter overrides the same Type 1 drawing callbacks but stores no points and only
 * widens the caller's box.
 */
#include "font/program/charstring_outline.h"

#include <algorithm>
#include <cmath>

#include "bse/system/trace.h"
#include "font/cff/type2_parser.h"

namespace PDF {

namespace {

// Collects what either interpreter finds.
template <class Parser>
class COutlineConverter : public Parser {
public:
  COutlineConverter(const auto& font, bool withStems) : Parser(&font), m_withStems(withStems) {}

  std::unique_ptr<CFontProgram::COutline> TakeOutline() {
    // A compound takes precedence; points gathered beside it are dropped.
    if (m_compound) return std::move(m_compound);
    return m_path.points.empty() ? nullptr : std::make_unique<CFontProgram::CPath>(std::move(m_path));
  }

protected:
  using Parser::m_x;
  using Parser::m_y;

  void MoveTo(double dx, double dy) override { AddPoint(m_x + dx, m_y + dy, CFontProgram::CPath::Move); }
  void LineTo(double dx, double dy) override { AddPoint(m_x + dx, m_y + dy, CFontProgram::CPath::Line); }
  // Each pair counts from the point before it, the first from m_x and m_y: at x 100 the steps 10,
  // 20 and 30 give 110, 130 and 160.
  void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) override {
    AddPoint(m_x + dx1, m_y + dy1, CFontProgram::CPath::Cubic);
    AddPoint(m_x + dx1 + dx2, m_y + dy1 + dy2, CFontProgram::CPath::Cubic);
    AddPoint(m_x + dx1 + dx2 + dx3, m_y + dy1 + dy2 + dy3, CFontProgram::CPath::Cubic);
  }
  void ClosePath() override { m_path.ClosePath(); }

  void AddStem(double position, double width, uint8_t direction) {
    if (m_withStems && m_path.stems.size() < MaxStems) m_path.AddStem(position, width, direction);
  }
  void Compose(int base, int accent, double dx, double dy) {
    // A negative answer would become a huge unsigned glyph number, so glyph 0 takes its place.
    auto find = [this](int code) { return uint32_t(std::max(this->m_font->FindStandardGlyph(code), 0)); };
    m_compound = std::make_unique<CFontProgram::CCompound>();
    m_compound->components = {{find(base), {1, 0, 0, 1, 0, 0}}, {find(accent), {1, 0, 0, 1, dx, dy}}};
  }

  CFontProgram::CPath m_path;

private:
  static constexpr size_t MaxPoints = 65536, MaxStems = 256;

  void AddPoint(double x, double y, uint8_t kind) {
    if (m_path.points.size() < MaxPoints) m_path.AddPoint(x, y, kind);
  }

  std::unique_ptr<CFontProgram::CCompound> m_compound;
  bool m_withStems;
};

class CType1CharstringToOutlineConverter : public COutlineConverter<PFB::CType1CharStringParser> {
public:
  using COutlineConverter::COutlineConverter;

protected:
  // Stems count from the side bearing, points from the origin.
  void HStem(double y, double dy) override { AddStem(m_sby + y, dy, CFontProgram::CPath::Horizontal); }
  void VStem(double x, double dx) override { AddStem(m_sbx + x, dx, CFontProgram::CPath::Vertical); }
  void Seac(int base, int accent, double asb, double adx, double ady) override {
    // The accent's own side bearing is taken off again: with m_sbx 50, adx 200 and asb 30 its
    // origin moves to 220.
    Compose(base, accent, m_sbx + adx - asb, ady);
  }
};

class CType2CharstringToOutlineConverter : public COutlineConverter<CFF::CType2Parser> {
public:
  using COutlineConverter::COutlineConverter;

protected:
  void HStem(double y, double dy) override {
    // Negative widths lose their fraction, so -20.5 becomes -20; positive ones keep it.
    AddStem(y, dy < 0 ? std::trunc(dy) : dy, CFontProgram::CPath::Horizontal);
  }
  void VStem(double x, double dx) override { AddStem(x, dx < 0 ? std::trunc(dx) : dx, CFontProgram::CPath::Vertical); }
  void HintMask(const unsigned char* mask, int size) override {
    // Bits follow the order of the stems, highest bit first: stem 10 is tested with 0x20 in the
    // second byte. A set bit switches its stem on, a clear one off, whatever an earlier mask said.
    // Without stems the loop does nothing.
    for (size_t i = 0; i < std::min(m_path.stems.size(), size_t(8 * size)); ++i) {
      uint8_t& flags = m_path.stems[i].flags;
      flags = mask[i / 8] & 0x80 >> i % 8 ? flags & ~CFontProgram::CPath::Off : flags | CFontProgram::CPath::Off;
    }
  }
  void Seac(double asb, double adx, double ady, int base, int accent) override { Compose(base, accent, adx, ady); }
};

}  // namespace

std::unique_ptr<CFontProgram::COutline> CreateCharStringOutline(const PFB::CPFB& font, int glyph, bool withStems) {
  CType1CharstringToOutlineConverter converter(font, withStems);
  // A negative result discards even the points gathered so far; the CFF overload below keeps what
  // it has.
  return converter.ParseCharString(font.glyphs[glyph].program) < 0 ? nullptr : converter.TakeOutline();
}

std::unique_ptr<CFontProgram::COutline> CreateCharStringOutline(const CFF::CDictionary& font, int glyph,
                                                                bool withStems) {
  CType2CharstringToOutlineConverter converter(font, withStems);
  converter.ParseGlyph(glyph);
  return converter.TakeOutline();
}

bool CType1CharstringToBBoxConverter::GetBBox(FONT::CBytes program, double (&box)[4]) {
  if (program.empty()) return false;
  // The box must hold values beforehand, since Add compares with them; that lets one box grow over
  // several glyphs.
  m_box = box;
  ParseCharString(program);
  return true;
}

void CType1CharstringToBBoxConverter::Add(double dx, double dy) {
  m_box[0] = std::min(m_box[0], m_x + dx);
  m_box[1] = std::min(m_box[1], m_y + dy);
  m_box[2] = std::max(m_box[2], m_x + dx);
  m_box[3] = std::max(m_box[3], m_y + dy);
}

// A cubic curve stays within the hull of its four points, so the box may come out too large but
// cuts nothing off.
void CType1CharstringToBBoxConverter::CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) {
  Add(dx1, dy1);
  Add(dx1 + dx2, dy1 + dy2);
  Add(dx1 + dx2 + dx3, dy1 + dy2 + dy3);
}

void CType1CharstringToBBoxConverter::Seac(int base, int accent, double asb, double adx, double ady) {
  BSE::Trace("D", FontProgramTrace,
             "Type1 font with empty fontbbox contains composite glyph. Skipping compound glyphs for bbox generation");
}

}  // namespace PDF

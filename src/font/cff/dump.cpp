// A CFF font as text, for whoever has to find out what is wrong with one.
#include <algorithm>
#include <clocale>
#include <cmath>
#include <cstring>
#include <string>

#include "font/cff/cff.h"
#include "font/cff/type2_parser.h"

namespace CFF {

namespace {

// Writes each step of a glyph, with absolute coordinates.
class CType2Dumper : public CType2Parser {
public:
  CType2Dumper(const CDictionary* font, FILE* file) : CType2Parser(font), m_file(file) {}

protected:
  void Width(double w) override {
    // The base class comes first, as its m_width is printed and not the argument.
    CType2Parser::Width(w);
    Print("width", {m_width});
  }
  void HStem(double y, double dy) override { Print("hstem", {y, dy}); }
  void VStem(double x, double dx) override { Print("vstem", {x, dx}); }
  void HintMask(const unsigned char* mask, int size) override { PrintMask("hintmask ", {mask, size_t(size)}); }
  void CntrMask(const unsigned char* mask, int size) override { PrintMask("cntrmask ", {mask, size_t(size)}); }
  void MoveTo(double dx, double dy) override { PrintStep(dx, dy, "hmoveto", "vmoveto", "rmoveto"); }
  void LineTo(double dx, double dy) override { PrintStep(dx, dy, "hlineto", "vlineto", "rlineto"); }
  // The name follows from the shape, not from the operator in the program, and all three points
  // are printed in full. From (100, 200) the steps 0 50 20 30 40 0 start vertically and end
  // horizontally: vhcurveto 100 250 120 280 160 280.
  void CurveTo(double dx1, double dy1, double dx2, double dy2, double dx3, double dy3) override {
    const double x = m_x + dx1, y = m_y + dy1;
    Print(dx1 == 0 && dy3 == 0   ? "vhcurveto"
          : dy1 == 0 && dx3 == 0 ? "hvcurveto"
                                 : "rrcurveto",
          {x, y, x + dx2, y + dy2, x + dx2 + dx3, y + dy2 + dy3});
  }
  void ClosePath() override { fputs("closepath\n", m_file); }
  void EndChar() override { fputs("endchar\n", m_file); }
  // The last two are character codes of StandardEncoding, not glyph numbers.
  void Seac(double asb, double adx, double ady, int base, int accent) override {
    fprintf(m_file, "seac      %8.3lf %8.3lf %8.3lf %d %d\n", asb, adx, ady, base, accent);
  }

private:
  void Print(const char* name, std::initializer_list<double> numbers) {
    fprintf(m_file, "%-9s", name);
    for (double number : numbers) fprintf(m_file, " %8.3lf", number);
    fputc('\n', m_file);
  }
  // The names passed in are already nine characters long, the width to which Print pads its own.
  void PrintMask(const char* name, FONT::CBytes mask) {
    fputs(name, m_file);
    for (unsigned char byte : mask) fprintf(m_file, "%02X ", byte);
    fputc('\n', m_file);
  }
  // Prints only the coordinate that changes: from x = 100 a step of 50 0 gives 150 alone. A step
  // of 0 0 counts as horizontal.
  void PrintStep(double dx, double dy, const char* horizontal, const char* vertical, const char* both) {
    if (dy == 0)
      Print(horizontal, {m_x + dx});
    else if (dx == 0)
      Print(vertical, {m_y + dy});
    else
      Print(both, {m_x + dx, m_y + dy});
  }

  FILE* m_file;
};

// Prints one record in a fixed order: DICT values, charset, then the glyph programs through
// CType2Dumper. For a CID-keyed font it calls itself for each font DICT, since the Private values
// are found there.
class CFontDumper {
public:
  CFontDumper(const CDictionary& font, FILE* file) : m_font(font), m_file(file) {}

  void Dump() {
    DumpTop();
    if (m_font.BaseFontName) DumpMasters();
    if (m_font.IsCIDKeyed())
      DumpCIDExtensions();
    else
      DumpPrivate();
    DumpCharset();
    Heading("CharStrings:");
    CType2Dumper glyphs(&m_font, m_file);
    for (int glyph = 0; glyph < m_font.GetGlyphCount(); ++glyph) {
      fprintf(m_file, "\nGlyph %3d:\n==========\n", glyph);
      glyphs.ParseGlyph(glyph);
    }
  }

private:
  const char* GetText(uint16_t sid) const {
    // The record may have no set, and a SID may have no text; %s must not get a null pointer in
    // either case.
    const char* text = m_font.owner ? m_font.owner->GetString(sid) : nullptr;
    return text ? text : "(null)";
  }
  void Heading(const char* title) { fprintf(m_file, "\n%s\n%s\n", title, std::string(strlen(title), '=').c_str()); }
  void Text(const char* label, uint16_t sid) { fprintf(m_file, "%-20s%s\n", label, GetText(sid)); }
  void Integer(const char* label, int value) { fprintf(m_file, "%-20s%8d\n", label, value); }
  void Real(const char* label, double value) { Reals(label, {&value, 1}, 3); }
  void Reals(const char* label, std::span<const double> values, int decimals) {
    // One column narrower than the other labels, because each number brings a blank in front.
    fprintf(m_file, "%-19s", label);
    for (double value : values) fprintf(m_file, " %8.*lf", decimals, value);
    fputc('\n', m_file);
  }
  void List(const char* label, std::span<const double> values) {
    fprintf(m_file, "%s\n", label);
    for (double value : values) fprintf(m_file, " - %8.3lf\n", value);
  }

  void DumpTop() {
    Heading("Top Dictionary:");
    Text("Version:", m_font.version);
    Text("Notice:", m_font.Notice);
    Text("Copyright:", m_font.Copyright);
    Text("FullName:", m_font.FullName);
    Text("FamilyName:", m_font.FamilyName);
    Text("Weight:", m_font.Weight);
    Integer("IsFixedPitch:", m_font.isFixedPitch);
    Real("ItalicAngle:", m_font.ItalicAngle);
    Real("UnderlinePosition:", m_font.UnderlinePosition);
    Real("UnderlineThickness:", m_font.UnderlineThickness);
    Integer("PaintType:", m_font.PaintType);
    Integer("CharstringType:", m_font.CharstringType);
    // Matrix values are small: 1/2048 would appear as 0.000 with three decimals, but as 0.00049
    // with five.
    if (m_font.hasFontMatrix) Reals("FontMatrix:", m_font.FontMatrix, 5);
    Integer("UniqueID:", m_font.UniqueID);
    // A box of zeros counts as absent and is left out.
    if (std::ranges::any_of(m_font.FontBBox, [](double value) { return std::abs(value) > 1e-7; }))
      Reals("FontBBox:", m_font.FontBBox, 3);
    Real("StrokeWidth:", m_font.StrokeWidth);
    Integer("SyntheticBase:", m_font.SyntheticBase);
    Text("PostScript:", m_font.PostScript);
  }

  void DumpMasters() {
    Heading("Multiple Master Extensions:");
    Text("BaseFontName:", m_font.BaseFontName);
    fputs("BaseFontBlend:\n", m_file);
    for (int value : m_font.BaseFontBlend) fprintf(m_file, "- %8d\n", value);
  }

  void DumpCIDExtensions() {
    Heading("CID Font Extensions:");
    Text("Registry:", m_font.Registry);
    Text("Ordering:", m_font.Ordering);
    Integer("Supplement:", m_font.Supplement);
    Integer("CIDFontVersion:", m_font.CIDFontVersion);
    Integer("CIDFontRevision:", m_font.CIDFontRevision);
    Integer("CIDFontType:", m_font.CIDFontType);
    Integer("CIDCount:", m_font.CIDCount);
    Integer("UIDBase:", m_font.UIDBase);
    Heading("FD Select:");
    DumpByGlyph(m_font.FDSelect);
    Heading("FD Array:");
    for (int i = 0; i < int(m_font.FDArray.size()); ++i) {
      fprintf(m_file, "  Begin FD %s (%8d):\n", GetText(m_font.FDArray[i].FontName), i);
      // The recursion ends at a font DICT without a Registry, which prints its Private values
      // instead. After ConvertToCIDKeyed such a record has no glyphs, so little more than headings
      // follow for its charset and programs.
      CFontDumper(m_font.FDArray[i], m_file).Dump();
      fprintf(m_file, "  End FD %8d:\n", i);
    }
  }

  void DumpPrivate() {
    Heading("Private Dictionary:");
    List("BlueValues:", m_font.BlueValues);
    List("OtherBlues:", m_font.OtherBlues);
    List("FamilyBlues:", m_font.FamilyBlues);
    List("FamilyOtherBlues:", m_font.FamilyOtherBlues);
    Real("BlueScale:", m_font.BlueScale);
    Integer("BlueShift:", m_font.BlueShift);
    Integer("BlueFuzz:", m_font.BlueFuzz);
    Real("StdHW:", m_font.StdHW);
    Real("StdVW:", m_font.StdVW);
    List("StemSnapH:", m_font.StemSnapH);
    List("StemSnapV:", m_font.StemSnapV);
    Integer("ForceBold:", m_font.ForceBold);
    Integer("LanguageGroup:", m_font.LanguageGroup);
    Integer("LenIV:", m_font.lenIV);
    Real("ExpansionFactor:", m_font.ExpansionFactor);
    Integer("InitialRandomSeed:", m_font.initialRandomSeed);
    Real("DefaultWidthX:", m_font.defaultWidthX);
    Real("NominalWidthX:", m_font.nominalWidthX);
  }

  // Generic because FDSelect holds bytes and the charset 16-bit numbers; both reach fprintf as
  // int.
  void DumpByGlyph(const auto& numbers) {
    for (int glyph = 0; glyph < int(numbers.size()); ++glyph) fprintf(m_file, " - %3d: %8d\n", glyph, numbers[glyph]);
  }

  void DumpCharset() {
    Heading("CharSet:");
    fprintf(m_file, "Count: %8d\n", m_font.GetGlyphCount());
    // Here the charset holds CIDs, which have no names to look up, and the encoding is not
    // printed.
    if (m_font.IsCIDKeyed()) return DumpByGlyph(m_font.charset);
    // SID 0 is written as .notdef directly, so it needs no set.
    for (int glyph = 0; glyph < int(m_font.charset.size()); ++glyph)
      fprintf(m_file, " - %3d: %s\n", glyph, m_font.charset[glyph] ? GetText(m_font.charset[glyph]) : ".notdef");
    fputs("Encoding:\n", m_file);
    for (unsigned code = 0; code < std::size(m_font.encoding); ++code)
      if (m_font.encoding[code]) fprintf(m_file, " - %02X: %s\n", code, GetText(m_font.encoding[code]));
  }

  const CDictionary& m_font;
  FILE* m_file;
};

// Numbers have a point in this thread for as long as it lives.
class CPlainLocale {
public:
  // uselocale affects this thread only and returns the locale to restore. m_plain is declared
  // first, so it is ready when m_before is initialized. Should newlocale fail, uselocale(nullptr)
  // merely asks for the current locale and changes nothing.
  CPlainLocale() : m_plain(newlocale(LC_ALL_MASK, "C", nullptr)), m_before(uselocale(m_plain)) {}
  ~CPlainLocale() {
    // The thread must leave the locale before it is freed.
    uselocale(m_before);
    if (m_plain) freelocale(m_plain);
  }

private:
  locale_t m_plain, m_before;
};

std::string MakeDumpName(const CCFF* set) {
  std::string name = set && set->names.GetCount() ? set->names.GetText(0) : "";
  // Slashes are among the characters replaced, so a font name cannot lead into another directory:
  // "A/B" becomes "A B.txt". The test for control characters also keeps 0 from strchr, which would
  // find the end of its string.
  std::ranges::replace_if(
      name, [](unsigned char c) { return c < ' ' || c > 127 || strchr("\"#'()*,/:;\\^", c); }, ' ');
  return name + ".txt";
}

}  // namespace

bool CDictionary::Dump(FILE* file) const {
  if (!file) return false;
  // Must live until the dump is done; in a locale with decimal commas the numbers would come out
  // differently.
  const CPlainLocale locale;
  CFontDumper(*this, file).Dump();
  // The stream remembers an earlier failure, so one test here covers all the writes.
  return !ferror(file);
}

bool CDictionary::Dump(const char* path) const {
  const std::string name = path && *path ? path : MakeDumpName(owner);
  printf("Dumping font %s ...\n", name.c_str());
  FILE* file = fopen(name.c_str(), "we");
  // When the file could not be opened, this gets null and returns false.
  const bool isDumped = Dump(file);
  // fclose writes what is still buffered, so its result counts too. It stands before isDumped so
  // that the file is closed even after a failed dump.
  return file && fclose(file) == 0 && isDumped;
}

}  // namespace CFF

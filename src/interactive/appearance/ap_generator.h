// A content generator that also chooses fonts for the text of an appearance and lays it out in a rectangle.
//
// Apply a default appearance, or select a font and set size and colours; then draw. Text that does not fit is drawn all
// the same. It is always shown in a standard font, or in installed ones where that has not the characters; a stored
// form has these embedded.
#pragma once

#include <optional>
#include <span>
#include <vector>

#include "font/pdf/standard_fonts.h"
#include "interactive/appearance/form_builder.h"
#include "pdf/content/write/content_generator_ex.h"
#include "pdf/object/string.h"

namespace PDF {

class CInstalledFont;

using CTextView = std::span<const BSE::WChar>;

// Lives until the string changes.
inline CTextView GetUnits(const CTextString& text) { return {text.GetUnicode(), BSE::StrLen(text.GetUnicode())}; }

// What is shown for a character that few fonts have: a plain space or hyphen, and 0 for one that is invisible.
inline BSE::WChar GetPlainUnit(BSE::WChar unit) {
  if (unit == '\t' || unit == 0xA0 || (unit >= 0x2000 && unit <= 0x200A) || unit == 0x2028 || unit == 0x2029 ||
      unit == 0x202F || unit == 0x205F)
    return ' ';
  if ((unit >= 0x200B && unit <= 0x200F) || (unit >= 0x202A && unit <= 0x202E)) return 0;
  if ((unit >= 0x2060 && unit <= 0x206F) || (unit >= 0xFE00 && unit <= 0xFE0F) || unit == 0xFEFF) return 0;
  return unit == 0x2011 ? '-' : unit;
}

class CAPGenerator : public CContentGeneratorEx {
public:
  enum EAlignment { Left, Centre, Right };
  struct SLine {
    size_t start, length;  // in UTF-16 units
    double width;
  };

  // Unless `skipCreatorFonts` is set, a document that is being created gets fonts of the creator's, which can be
  // embedded, in place of the standard ones.
  CAPGenerator(const CFormBuilder& form, bool skipCreatorFonts);

  CDocument& GetFormDocument() const { return m_formDocument; }  // where its fonts and colour spaces come from

  // For a device space, the one that the document wants in its place becomes current.
  void SetStrokeColorSpace(CColorSpace* space);
  void SetFillColorSpace(CColorSpace* space);
  // A gray, RGB or CMYK colour with its space.
  void SetDeviceStroke(const DOC::CColor& color);
  void SetDeviceFill(const DOC::CColor& color);

  // Fonts. (ap_generator_fonts.cpp)

  // Takes font, size and colours from it; the font is one for that text. False, and no change, when there is no font.
  bool SetDefaultAppearance(const CString& appearance, CTextView text = {});
  // Makes a font for the text current; null when there is none. What that font lacks is taken from others.
  CFont* SelectFont(EStandardFont standard, CTextView text = {});

  // Text. (ap_generator.cpp)

  // With the font size 0 the size is chosen to fit. Lines end at line ends and, with `multiLine`, where they are full.
  // False without a font, and when a character could not be shown.
  bool DrawText(const BSE::CRect& rect, const CTextString& text, bool multiLine, int alignment);
  // One character of ZapfDingbats, by its code or its Unicode value, in the middle.
  void DrawSymbol(const BSE::CRect& rect, BSE::WChar character);
  // How far lines may reach beyond the sides of the rectangle, margins and all. They do when a paragraph would need a
  // second line without that, or the text more height.
  void SetSideRoom(double room) { m_sideRoom = room; }
  // Text far below or to the right of it is then left out: nobody will see it.
  void SetVisibleArea(const BSE::CRect& area) { m_visibleArea = area; }
  bool IsVisible(double x, double y) const;

  // The steps of DrawText. `compress` moves lines closer together where they need too much room.
  void Layout(const BSE::CRect& rect, const CTextString& text, bool multiLine, bool compress);
  void RescaleLayout(bool multiLine, double fontSize);
  bool DrawLines(const BSE::CRect& rect, const CTextString& text, bool multiLine, int alignment);
  const std::vector<SLine>& GetLines() const { return m_lines; }

  double GetFontSize() const { return GetState().fontSize; }
  // In the current font and size; the units of a symbolic font are its codes. False when a character is missing.
  bool Show(CTextView text);
  void Measure(CTextView text, double* widths);

private:
  CFont* CreateFontForFace(const CInstalledFont& face);
  std::vector<CFont*> ChooseFonts(EStandardFont standard, CTextView text);
  bool TakesUnicode() const;
  template <class Run>
  void ForEachRun(CTextView text, Run run);
  CTextView GetVisiblePart(CTextView line, double x, double y);
  std::vector<double> MeasureEms(CTextView text);
  void LayOutMeasured(const BSE::CRect& rect, CTextView text, std::span<const double> ems, bool multiLine,
                      bool compress);
  void BreakLines(CTextView text, std::span<const double> ems, double usual, double widest);
  void FitSingleLine(const BSE::CRect& rect, const CTextString& text);
  void FitMultiLine(const BSE::CRect& rect, CTextView text);
  void UpdateHeights(bool multiLine);
  double GetSideMargin(const BSE::CRect& rect) const;
  double GetFirstBaseline(const BSE::CRect& rect, bool multiLine) const;
  double GetLineStart(const BSE::CRect& rect, double width, bool multiLine, int alignment) const;

  CDocument& m_formDocument;
  const EFormUse m_use;
  const bool m_skipsCreatorFonts;
  std::vector<CFont*> m_fonts;  // the current one, and those that have the characters which it lacks
  std::optional<double> m_sideRoom;
  std::optional<BSE::CRect> m_visibleArea;
  // Of the last layout; the box is the text with its margins.
  std::vector<SLine> m_lines;
  double m_leading = 0, m_widestLine = 0, m_textHeight = 0, m_boxWidth = 0, m_boxHeight = 0;
};

}  // namespace PDF

// Draws what form fields look like: frames, values, check marks, radio buttons and lists.
#pragma once

#include <optional>

#include "interactive/appearance/ap_generator.h"

namespace PDF {

class CFieldPainter {
public:
  struct STextLayout {
    bool multiLine = false;
    int alignment = CAPGenerator::Left;
    int combCells = 0;       // above 0: one character to each of so many equal cells
    DOC::CColor color = {};  // when set, in place of that of the default appearance
  };
  struct SListRow {
    CTextString text;
    bool isSelected;
  };

  // Clips to the box, whose corner is at 0 0. Font, size and colour of all text come from the default appearance.
  CFieldPainter(CAPGenerator& generator, const BSE::CRect& box, const CString& defaultAppearance);

  // Either colour may be unset. The border is a line of width 1, half of which is cut off.
  void DrawBackground(const DOC::CColor& background, const DOC::CColor& border);

  // DrawValue, DrawCaption, DrawCheckMark and DrawList answer false when there is no font.
  bool DrawValue(const CTextString& text, const STextLayout& layout);
  bool DrawCaption(const CTextString& text);
  bool HasMissingCharacters() const { return m_hasMissingCharacters; }

  void DrawCheckBoxFrame(bool isDown);
  bool DrawCheckMark(BSE::WChar character);
  void DrawRadioRing(bool isDown);
  void DrawRadioDot();

  // How many of so many rows can be seen, the last one perhaps in part.
  int CountVisibleRows(int rows) const;
  bool DrawList(std::span<const SListRow> rows);

private:
  void DrawCombText(CTextView text, const STextLayout& layout);
  void DrawHalfCircle(double radius);
  double GetListFontSize() const;

  CAPGenerator& m_generator;
  const BSE::CRect m_box;
  const CString m_defaultAppearance;
  bool m_hasMissingCharacters = false;
};

}  // namespace PDF

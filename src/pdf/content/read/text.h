// One run of shown text: its characters as Unicode, a width and an advance for each, and the text state, from which it
// computes where it lies in device space. Fill it, then measure it. Without a font all widths are 0.
#pragma once

#include <string_view>
#include <vector>

#include "bse/geometry.h"
#include "bse/text/string.h"
#include "pdf/content/read/text_advance.h"

namespace PDF {

class CFont;
struct CGraphicsState;

class CText {
public:
  // The font is borrowed, and may be null.
  explicit CText(const CFont* font) : m_font(font) {}  // of size 1, untransformed
  explicit CText(const CGraphicsState& state);

  void Clear() { Resize(0); }
  void Resize(size_t length);  // new characters and their metrics are 0
  // Null clears. Nothing happens unless the font has an encoding; the widths come from that at GetAdvance.
  void SetText(const BSE::WChar* text);
  // Appends what a string shows in the state's font, and moves the state's text matrix over it. A code without a
  // Unicode value stands for itself.
  void AddCodes(CGraphicsState& state, std::string_view codes);

  size_t GetLength() const { return m_text.size(); }
  std::u16string_view GetText() const { return {m_text.data(), m_text.size()}; }
  std::u16string_view GetLowerText();     // and it stays so
  BSE::CWString GetBaseFontName() const;  // without the tag of a subset; empty without a font
  double GetLeading() const { return m_leading; }

  // Where the text lies, in device space.
  BSE::CMatrix GetTextMatrix() const;              // from the em of the first character
  const std::vector<BSE::CPoint>& GetPositions();  // the origin of each character, and the end of the last one
  BSE::CPoint GetAdvance();                        // from the first of those to the last
  double GetRunWidth();                            // its length; negative when it runs to the left, or down
  double GetAngle();                               // its direction, in radians
  double GetFontSize() const;
  double GetAverageCharWidth() const;
  // The box around `count` characters (below 0: all that follow).
  BSE::CRect GetBBox(int first = 0, int count = -1) const;

private:
  // In text space; the advance includes the spacing.
  struct SMetrics {
    double width = 0, advance = 0;
  };

  BSE::CMatrix GetDeviceMatrix() const;  // from text space, with the rise
  double GetDeviceLength(double x, double y) const;
  void MeasureText();
  BSE::CRect GetExtents() const;

  BSE::CMatrix m_ctm, m_textMatrix;
  STextSpacing m_spacing{1, 0, 0, 1};
  double m_rise = 0, m_leading = 0;
  bool m_isVertical = false;
  const CFont* m_font;
  std::vector<BSE::WChar> m_text;
  std::vector<SMetrics> m_metrics;
  std::vector<BSE::CPoint> m_positions;  // empty until they are asked for
};

}  // namespace PDF

// Takes shown text apart into codes and the places where their glyphs stand.
#pragma once

#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "pdf/content/read/operand.h"
#include "pdf/content/read/text_advance.h"

namespace PDF {

// Walk moves a pen that starts at the origin and keeps its place between calls, so a second Walk
// goes on where the first one ended. The spacing is copied, but the font is held by reference and
// has to outlive the layout.
class CTextLayout {
public:
  CTextLayout(const CFont& font, const STextSpacing& spacing)
      : m_text(spacing), m_font(font), m_encoding(font.GetEncoding()), m_isComposite(font.IsComposite()) {
    m_isVertical = m_isComposite && m_encoding && m_encoding->GetWMode() != 0;
  }

  // Where the next glyph would stand, in text space before the text matrix.
  double GetX() const { return m_x; }
  double GetY() const { return m_y; }

  // Calls glyph(code, x, y) for each code: a byte, or the CID for composite fonts.
  template <class Glyph>
  void Walk(const COperand* elements, int count, Glyph&& glyph) {
    for (int i = 0; i < count; ++i) {
      if (elements[i].IsNumber()) {
        // Numbers count in thousandths of the font size and are subtracted: at size 10, -200 moves
        // the pen forward by 2.
        Move(-elements[i].real * Thousandth * m_text.fontSize);
      } else if (elements[i].IsString()) {
        if (m_isComposite)
          WalkComposite(elements[i].GetText(), glyph);
        else
          WalkSimple(elements[i].GetText(), glyph);
      }
    }
  }

private:
  static constexpr double Thousandth = 0.001;
  static constexpr uint32_t NoCID = 0xFFFF;

  // Callers add the spacing to the distance beforehand, so the horizontal scaling applies to glyph
  // widths, spacing and numbers alike. Vertical movement is not scaled.
  void Move(double distance) {
    if (m_isVertical) {
      m_y += distance;
    } else {
      m_x += distance * m_text.horizontalScaling;
    }
  }

  template <class Glyph>
  void WalkSimple(std::string_view string, Glyph&& glyph) {
    const double* widths = m_font.GetWidths();
    const double scale = m_font.GetGlyphScale() * m_text.fontSize;
    for (char c : string) {
      const unsigned char code = static_cast<unsigned char>(c);
      // The glyph is reported before the pen moves, so it gets its own origin.
      glyph(code, m_x, m_y);
      double width = (widths ? widths[code] * scale : 0) + m_text.charSpacing;
      if (code == ' ') width += m_text.wordSpacing;
      Move(width);
    }
  }

  template <class Glyph>
  void WalkComposite(std::string_view string, Glyph&& glyph) {
    if (!m_encoding) return;
    const double scale = Thousandth * m_text.fontSize;
    for (size_t i = 0; i < string.size();) {
      unsigned code = static_cast<unsigned char>(string[i++]);
      uint32_t cid = m_encoding->GetCID1(code) & NoCID;
      // Word spacing belongs to the one-byte code 32 alone.
      double spacing = m_text.charSpacing;
      if (cid != NoCID) {
        if (code == ' ') spacing += m_text.wordSpacing;
      } else {
        // A byte that is no code by itself takes the next one along: 0x81 and 0x40 make 0x8140. At
        // the end of the string the second byte counts as 0.
        code = code << 8 | (i < string.size() ? static_cast<unsigned char>(string[i++]) : 0);
        cid = m_encoding->GetCID2(code) & NoCID;
        // A code without a CID still shows CID 0 and takes up its width.
        if (cid == NoCID) cid = 0;
      }
      if (m_isVertical) {
        const CVerticalMetrics metrics = m_font.GetVerticalMetrics(cid);
        // Only the reported place is shifted by the glyph's vertical origin; the pen stays on the
        // line.
        glyph(cid, m_x - metrics.vx * scale, m_y - metrics.vy * scale);
        Move(metrics.w1y * scale + spacing);
      } else {
        glyph(cid, m_x, m_y);
        Move(m_font.GetWidth(cid) * scale + spacing);
      }
    }
  }

  const STextSpacing m_text;
  const CFont& m_font;
  const CEncoding* m_encoding;
  bool m_isComposite;
  bool m_isVertical = false;
  double m_x = 0;
  double m_y = 0;
};

}  // namespace PDF

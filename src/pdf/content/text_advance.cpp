/*
 * Adds up how far strings and the numbers between them move the text position, as one distance
 * along the writing direction. AdvanceText picks the way to measure each string by the kind of
 * font, and only at the end turns the sum into a shift of the matrix.
 */
#include "pdf/content/text_advance.h"

#include "bse/stream/stream.h"
#include "font/encoding/encoding.h"
#include "font/font.h"

namespace PDF {
namespace {

double GetSimpleAdvance(const CFont& font, const CTextSpacing& spacing, std::string_view text) {
  const double* widths = font.GetWidths();
  const double scale = font.GetGlyphScale() * spacing.fontSize;
  // Character spacing follows every byte, the last one included.
  double advance = text.size() * spacing.charSpacing;
  for (unsigned char code : text) {
    if (widths) advance += widths[code] * scale;
    if (code == ' ') advance += spacing.wordSpacing;
  }
  return advance;
}

double GetCompositeAdvance(const CFont& font, const CEncoding& encoding, const CTextSpacing& spacing,
                           std::string_view text, bool vertical) {
  const double scale = 0.001 * spacing.fontSize;
  double advance = 0;
  for (size_t i = 0; i < text.size(); ++i) {
    const unsigned char code = text[i];
    uint32_t cid = encoding.GetCID1(code) & 0xFFFF;
    if (cid == 0xFFFF) {
      // The increment consumes the second byte, so the loop goes on behind the pair; a lone last
      // byte is completed with 0.
      const unsigned next = ++i < text.size() ? static_cast<unsigned char>(text[i]) : 0;
      cid = encoding.GetCID2(code << 8 | next) & 0xFFFF;
      if (cid == 0xFFFF) cid = 0;
    } else if (code == ' ') {
      advance += spacing.wordSpacing;
    }
    advance += (vertical ? font.GetVerticalAdvance(cid) : font.GetWidth(cid)) * scale + spacing.charSpacing;
  }
  return advance;
}

}  // namespace

void AdvanceText(BSE::CMatrix& matrix, const CFont& font, const CTextSpacing& spacing, const COperand* elements,
                 int count) {
  const CEncoding* encoding = font.GetEncoding();
  const bool vertical = encoding && encoding->GetWMode() != 0;
  const bool composite = font.IsComposite() && encoding;
  double advance = 0;
  for (int i = 0; i < count; ++i) {
    if (!elements[i].IsString())
      advance -= elements[i].real * 0.001 * spacing.fontSize;
    else if (composite)
      advance += GetCompositeAdvance(font, *encoding, spacing, elements[i].GetText(), vertical);
    else if (!vertical)
      advance += GetSimpleAdvance(font, spacing, elements[i].GetText());
  }
  // The distance is in text space and goes through the matrix. Horizontal scaling counts only for
  // horizontal text: with a = 2, a scaling of 0.5 and an advance of 5, e grows by 5.
  if (vertical) {
    matrix.e += matrix.c * advance;
    matrix.f += matrix.d * advance;
  } else {
    matrix.e += matrix.a * advance * spacing.horizontalScaling;
    matrix.f += matrix.b * advance * spacing.horizontalScaling;
  }
}

}  // namespace PDF

// Writes parsed rich text into an appearance: cuts its runs into words, fills lines with them, and draws underlines and
// lines through at the end.
#pragma once

#include <optional>

#include "interactive/appearance/ap_generator.h"

namespace PDF {

class CRichTextParser;
struct CRichTextElement;
struct CRichTextStyle;

class CRichTextAPGenerator : public CAPGenerator {
public:
  // The parser has parsed its text by the time of Generate, and outlives that.
  CRichTextAPGenerator(const CFormBuilder& form, const CRichTextParser* parser, bool skipCreatorFonts)
      : CAPGenerator(form, skipCreatorFonts), m_parser(parser) {}

  // Once, after whatever else is drawn. Text that is too tall goes on below the rectangle. False when that is too
  // narrow for its margins.
  bool Generate(const BSE::CRect& rect);

private:
  // A word with the spaces around it.
  struct SWord {
    double GetInkEnd() const { return leadWidth + wordWidth; }
    double GetWidth() const { return GetInkEnd() + trailWidth; }
    double GetAscent() const;
    double GetDescent() const;

    const CRichTextStyle* style;
    EStandardFont font;
    CTextView text = {};
    double leadWidth = 0, wordWidth = 0, trailWidth = 0;
    size_t breakCount = 0;  // units of the line end that follows it
  };
  struct SWordLine {
    std::span<const SWord> words;
    double ascent, descent, remaining;
  };
  struct SDecoration {
    uint32_t kind, color;
    double size, xHeight, x1, x2, y;
  };

  void BuildWords(const CRichTextElement& run);
  std::vector<double> MeasureWidths(CTextView text);
  static SWord SegmentWord(SWord word, CTextView text, std::span<const double> widths);
  std::vector<SWordLine> BreakLines(double available) const;
  static bool IsCutOff(std::span<const SWordLine> lines, double height);
  double FillSides(std::vector<SWordLine>& lines, double width) const;
  void WriteText(const BSE::CRect& area, std::span<const SWordLine> lines);
  void WriteWords(const SWordLine& line, double x, double y);
  void ShowWord(const SWord& word);
  void CollectDecorations(const SWord& word, double x, double y);
  void CollectUnderline(const SDecoration& piece);
  void CollectLineThrough(const SDecoration& piece);
  void DrawDecorations();

  const CRichTextParser* m_parser;
  std::vector<SWord> m_words;
  std::vector<SDecoration> m_decorations;
  // Those that the next word of the line may continue, by their index. An underline has a piece for each colour.
  std::vector<size_t> m_openUnderline;
  std::optional<size_t> m_openLineThrough;
};

}  // namespace PDF

// Writes the words that the older library finds, one a line: page, start point, angle and text. What the scanner hands
// out is cut once more at blanks and gaps, as a reader would see it.
#include <fstream>

#include "linearizer/pages/pdf_input.h"
#include "linearizer/text/text_scanner.h"
#include "tools/exercise/road.h"

namespace EXERCISE {

static void WriteCharacter(std::ostream& output, const PDText& text, int64_t i) {
  constexpr int WinAnsiEmDash = 0x97, EmDash = 0x2014;
  // The mask keeps a one-byte character within 0 to 255, even if CharAt hands it out as a negative
  // number.
  const int unit = text.CharAt(i) & (text.IsTwoByte() ? 0xFFFF : 0xFF);
  // Everything but printable ASCII becomes a numeric reference, so no blank or line break can
  // split the word: 233 is written as &#233; and 0x97 as &#8212;.
  if (unit > ' ' && unit < 127)
    output << static_cast<char>(unit);
  else
    output << "&#" << (unit == WinAnsiEmDash ? EmDash : unit) << ';';
}

static bool IsBlankCharacter(int unit) {
  constexpr int ParagraphSeparator = 0x2029;
  return unit == ' ' || unit == '\t' || unit == ParagraphSeparator;
}

static void WriteWords(std::ostream& output, int64_t page, const PDTextWord& run) {
  constexpr double LeastGap = 0.1;  // of the font size
  // Offsets are lengths after scaling, and Transform scales again, so they are divided by this
  // first. With a = 12 and b = 0, an offset of 24 becomes 2 and lands 24 from the start of the
  // run.
  const double scale = std::hypot(run.matrix.a, run.matrix.b);
  double offset = 0;
  bool isInWord = false;
  for (int64_t i = 0; i < run.CharCount(); offset += run.WidthAt(i) + run.SpacingAt(i), ++i) {
    const bool isBlank = IsBlankCharacter(run.CharAt(i));
    if (!isBlank && !isInWord) {
      const BSE::CPoint start = run.matrix.Transform(offset / scale, 0);
      output << page << ' ' << start.x << ' ' << start.y << ' ' << run.angle << ' ';
    }
    if (!isBlank) WriteCharacter(output, run, i);
    // A word goes on only if the next character is no blank and the gap before it is small: at
    // size 12 a spacing of 1 continues it and 1.5 ends it. The last character of a run ends its
    // word too, so words are not joined across runs.
    isInWord = !isBlank && i + 1 < run.CharCount() && !IsBlankCharacter(run.CharAt(i + 1)) &&
               run.SpacingAt(i) <= LeastGap * std::fabs(run.size);
    if (!isBlank && !isInWord) output << '\n';
  }
}

static bool FindWords(const SJob& job) {
  PDFInput input;
  if (!input.OpenFile(job.input, PDFile::SkipStreamData, PDF::CTextString(job.password).GetView())) {
    fprintf(stderr, "Error %d of the input.\n", input.GetError());
    return false;
  }
  std::ofstream output(job.output);
  // An encrypted file that is not being decrypted would yield garbled words, so no page is scanned
  // and the road fails.
  bool isComplete = !input.HasEncryptEntry() || input.IsEncrypting();
  for (int64_t index = 0; isComplete && index < input.GetPageCount(); ++index) {
    PDPage* page = input.GetPage(index);
    if (!page) return false;
    PDTextScanner scanner(*page);
    for (PDTextWord word; scanner.GetNextWord(word);) WriteWords(output, index + 1, word);
    isComplete = scanner.IsComplete();
    input.PurgeCache(true);
  }
  return output.flush() && isComplete;
}

static const CRoad OldWordsRoad("old-words", FindWords);

}  // namespace EXERCISE

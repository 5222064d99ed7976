/*
 * Reads CSS declarations from the front of a text and writes their values straight into a style
 * and an alignment. The name of a property selects the member function that reads its value, and
 * whatever that leaves over is taken as the next declaration. What cannot be read is reported up
 * to the next semicolon, and scanning goes on behind it.
 */
#include "interactive/appearance/rich_text_style.h"

#include <algorithm>
#include <initializer_list>
#include <string>

#include "bse/text/cstring.h"
#include "bse/text/digits.h"

namespace PDF {

namespace {

// The text member is the part not read yet, and methods take from its front. Going back restores
// only that, not what a reader has already written to the style.
class CStyleScanner {
public:
  CStyleScanner(std::u16string_view text, CRichTextStyle& style, ERichTextAlignment& alignment)
      : m_text(text), m_style(style), m_alignment(alignment) {}

  void Run(const FStyleReport& report) {
    for (Skip(u" \t\n\r;"); !m_text.empty(); Skip(u" \t\n\r;")) {
      const std::u16string_view name = m_text;
      const FRead read = TakeProperty();
      // The name is what TakeProperty has removed: the difference between the two lengths.
      const std::u16string property(name.substr(0, name.size() - m_text.size()));
      if (read) Skip(u" \t\n\r:");
      const std::u16string_view value = m_text;
      if (read && (this->*read)()) continue;
      // Returns to the start of the value, so that the report shows all of it and not just what
      // follows the point of failure.
      m_text = value;
      report(u"Ignoring unknown or malformed " + (read ? property + u" style" : u"style"), TakeUntil(u";"));
    }
  }

private:
  using FRead = bool (CStyleScanner::*)();  // false: the value is malformed
  static constexpr std::u16string_view Digits = u"0123456789";

  template <class T>
  struct SKeyword {
    std::u16string_view text;
    T value;
  };

  FRead TakeProperty() {
    FRead read = nullptr;
    // The first entry that the text starts with wins, so "font" has to come after the longer names
    // that begin with it.
    TakeKeyword(read, {{u"color", &CStyleScanner::ReadColor},
                       {u"font-family", &CStyleScanner::ReadFamily},
                       {u"font-size", &CStyleScanner::ReadSize},
                       {u"font-stretch", &CStyleScanner::ReadStretch},
                       {u"font-style", &CStyleScanner::ReadSlant},
                       {u"font-weight", &CStyleScanner::ReadWeight},
                       {u"font", &CStyleScanner::ReadFont},
                       {u"line-height", &CStyleScanner::ReadLineHeight},
                       {u"text-align", &CStyleScanner::ReadAlignment},
                       {u"text-decoration", &CStyleScanner::ReadDecoration},
                       {u"vertical-align", &CStyleScanner::ReadVerticalAlign}});
    return read;
  }

  // A count beyond the end takes everything, so the npos of a search that finds nothing can be
  // passed on as it is.
  std::u16string_view TakeFirst(size_t count) {
    const std::u16string_view taken = m_text.substr(0, count);
    m_text.remove_prefix(taken.size());
    return taken;
  }
  std::u16string_view Skip(std::u16string_view set) { return TakeFirst(m_text.find_first_not_of(set)); }
  std::u16string_view TakeUntil(std::u16string_view set) { return TakeFirst(m_text.find_first_of(set)); }
  bool Take(std::u16string_view word) { return m_text.starts_with(word) && !TakeFirst(word.size()).empty(); }

  template <class T>
  bool TakeKeyword(T& value, std::initializer_list<SKeyword<T>> keywords) {
    for (const SKeyword<T>& keyword : keywords)
      if (Take(keyword.text)) return value = keyword.value, true;
    return false;
  }

  bool TakeNumber(double& value) {
    const std::u16string_view start = m_text;
    std::u16string number(Skip(Digits));
    if (Take(u".")) (number += '.') += Skip(Digits);
    // A point without digits is no number. The text is put back and the value stays untouched.
    if (number.empty() || number == u".") return m_text = start, false;
    value = BSE::AToF((u'0' + number).c_str());
    return true;
  }

  bool TakeUnit() {
    Skip(u" \t\n\r");
    return Take(u"pt");
  }

  bool ReadColor() {
    // The readers below only add bits, so the old colour has to go first.
    m_style.color = 0;
    return Take(u"#") ? ReadHexColor() : Take(u"rgb") && ReadDecimalColor();
  }

  bool ReadHexColor() {
    // Red is in the lowest byte and the high digit of each pair comes first. "#0080ff" gives
    // 0x8000 for green and 0xFF0000 for blue, together 0xFF8000.
    for (int shift : {4, 0, 12, 8, 20, 16}) {
      const int digit = m_text.empty() ? -1 : BSE::GetHexDigit(TakeFirst(1)[0]);
      if (digit < 0) return false;
      m_style.color |= digit << shift;
    }
    return true;
  }

  bool ReadDecimalColor() {
    // Stands for the opening parenthesis, whatever the character is; the closing one is passed
    // over likewise at the end.
    TakeFirst(1);
    for (int shift : {0, 8, 16}) {
      Skip(u" ,");
      const std::u16string_view digits = Skip(Digits);
      uint32_t value = 0;
      // Stopping at 256 keeps a long row of digits from overflowing, and is still out of range for
      // the check below.
      for (char16_t digit : digits) value = std::min(value * 10 + (digit - '0'), 256u);
      if (digits.empty() || value > 255) return false;
      m_style.color |= value << shift;
    }
    TakeFirst(1);
    return true;
  }

  // The rest of the name and further ones after a comma are skipped up to a space or semicolon, so
  // "Courier,monospace" is read whole.
  bool ReadFamily() {
    using enum CRichTextStyle::EFamily;
    // clang-format off
    const bool isKnown = TakeKeyword(m_style.family, {
        {u"helvetica", Sans}, {u"Helvetica", Sans}, {u"sans", Sans}, {u"arial", Sans}, {u"Arial", Sans},
        {u"times", Serif}, {u"Times", Serif}, {u"courier", Monospaced}, {u"Courier", Monospaced},
        {u"symbol", Symbols}, {u"Symbol", Symbols}, {u"ZapfDingbats", Dingbats}});
    // clang-format on
    if (isKnown) TakeUntil(u" ;");
    return isKnown;
  }

  bool ReadSize() {
    const std::u16string_view start = m_text;
    if (TakeNumber(m_style.size) && TakeUnit()) return true;
    // ReadFont tries its other parts at the same place, so a failed attempt must not use up text.
    m_text = start;
    return false;
  }

  bool ReadStretch() { return Take(u"normal"); }
  bool ReadSlant() { return TakeKeyword(m_style.italic, {{u"italic", true}, {u"normal", false}}); }

  bool ReadWeight() {
    // clang-format off
    return TakeKeyword(m_style.bold, {
        {u"bold", true}, {u"700", true}, {u"800", true}, {u"900", true}, {u"normal", false},
        {u"100", false}, {u"200", false}, {u"300", false}, {u"400", false}, {u"500", false}, {u"600", false}});
    // clang-format on
  }

  // Its four parts in any order, each once.
  bool ReadFont() {
    FRead parts[] = {&CStyleScanner::ReadFamily, &CStyleScanner::ReadSlant, &CStyleScanner::ReadWeight,
                     &CStyleScanner::ReadSize};
    bool isRecognised = false;
    // Each pass can start behind a space, so four are enough for four parts in any order. For
    // "italic normal .5pt Courier" they take slant, weight, size and family in turn; "normal" goes
    // to the weight because the slant is already taken.
    for (size_t pass = 0; pass < std::size(parts); ++pass) {
      Skip(u" ");
      for (FRead& part : parts)
        if (part && (this->*part)()) part = nullptr, isRecognised = true;
    }
    return isRecognised;
  }

  bool ReadLineHeight() {
    // The height is checked, which keeps a valid one from being reported, but has no effect.
    double height;
    return TakeNumber(height) && TakeUnit();
  }

  bool ReadAlignment() {
    using enum ERichTextAlignment;
    return TakeKeyword(m_alignment, {{u"left", Left}, {u"right", Right}, {u"center", Center}, {u"justify", Justify}});
  }

  bool AddDecoration() {
    using enum CRichTextStyle::EDecoration;
    uint32_t bits = 0;
    // "double word" has to come before "double", which would match it too and leave "word" behind.
    TakeKeyword(bits, {{u"underline", Underline},
                       {u"double word", Underline | WordsOnly | Double},
                       {u"word", Underline | WordsOnly},
                       {u"double", Underline | Double},
                       {u"line-through", LineThrough}});
    m_style.decoration |= bits;
    return bits != 0;
  }

  bool ReadDecoration() {
    m_style.decoration = 0;
    if (!AddDecoration()) return false;
    // A second keyword is optional and adds its bits to the first, so an underline and a line
    // through can be combined.
    if (!Skip(u" ").empty()) AddDecoration();
    return true;
  }

  bool ReadVerticalAlign() {
    // Only the sign matters: the amount is skipped, and the direction is set even if the unit then
    // turns out to be missing.
    m_style.verticalAlign = Take(u"-") ? CRichTextStyle::Lowered : CRichTextStyle::Raised;
    Skip(u"0123456789.");
    return TakeUnit();
  }

  std::u16string_view m_text;
  CRichTextStyle& m_style;
  ERichTextAlignment& m_alignment;
};

}  // namespace

void ParseStyle(std::u16string_view declarations, CRichTextStyle& style, ERichTextAlignment& alignment,
                const FStyleReport& report) {
  CStyleScanner(declarations, style, alignment).Run(report);
  // Waits for the end of the scan, as a font size may follow the vertical alignment. Size 12
  // becomes 8.
  if (style.verticalAlign != CRichTextStyle::OnBaseline) style.size *= 2.0 / 3;
}

}  // namespace PDF

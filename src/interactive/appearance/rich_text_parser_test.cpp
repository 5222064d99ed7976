/*
 * Tests the style scanner on single declarations, then the parser on whole documents: which styles
 * its runs carry, and where it puts line ends. The texts of the runs are joined for the latter, so
 * those cases do not depend on how the text is divided.
 */
#include "interactive/appearance/rich_text_parser.h"

#include <gmock/gmock.h>

namespace PDF {
namespace {

TEST(RichText, PropertiesAreKnownByTheirBeginning) {
  using S = CRichTextStyle;
  // Malformed values are reported but may leave their mark. For "#fff" the digits fill 0xF0, 0x0F
  // and 0xF000 before the fourth is missed, hence 0xF0FF. "9px" sets the size to 9, and "super"
  // still shrinks the text to 8.
  const struct {
    std::u16string_view declarations;
    S style;
    std::u16string_view passedOver = u"";
  } cases[] = {{u"color:#ff0000", {.color = 0xFF}},
               {u"color: rgb(0, 128, 255);;", {.color = 0xFF8000}},
               {u"color:#fff", {.color = 0xF0FF}, u"#fff"},
               {u"font-size:9px;font-style:italic", {.size = 9, .italic = true}, u"9px"},
               {u"font-family:Times, Helvetica", {.family = S::Serif}, u"Helvetica"},
               {u"font-weight:bolder", {.bold = true}, u"er"},
               {u"font: italic normal .5pt Courier,monospace", {.family = S::Monospaced, .size = 0.5, .italic = true}},
               {u"vertical-align:super", {.size = 8}, u"super"},
               {u"text-decoration:double word line-through", {.decoration = 15}},
               {u"margin: 0; line-height:3 pt", {}, u"margin: 0"}};
  for (const auto& c : cases) {
    SCOPED_TRACE(&c - cases);
    S style;
    ERichTextAlignment alignment;
    std::u16string passedOver;
    ParseStyle(c.declarations, style, alignment, [&](auto, auto text) { passedOver += text; });
    // The vertical alignment is not compared; it shows only in the size.
    const auto tie = [](const S& s) { return std::tie(s.family, s.size, s.bold, s.italic, s.color, s.decoration); };
    EXPECT_EQ(tie(style), tie(c.style));
    EXPECT_EQ(passedOver, c.passedOver);
  }
}

TEST(RichText, AStyleEndsWithItsElement) {
  CRichTextParser parser;
  parser.SetDefaultStyle(u"font-size:9pt");
  parser.SetText(
      u"<?xml version='1.0' encoding='UTF-16'?><body><body><body/></body><b style='font-size:1pt'>"
      u"<x>ä</x></b><br/>c</body>");
  ASSERT_TRUE(parser.Parse(nullptr));
  const auto& runs = parser.GetElements();
  // The text in x, the break and "c" make a run each. The unknown x passes on the bold of b, whose
  // own style attribute is not read, so the size stays 9.
  ASSERT_EQ(runs.size(), 3u);
  EXPECT_TRUE(runs[0].text == u"ä" && runs[0].style.bold && runs[0].style.size == 9);
  EXPECT_TRUE(runs[1].text == u"\n" && !runs[2].style.bold && runs[2].style.size == 9);
}

TEST(RichText, ParagraphsStandOnLinesOfTheirOwn) {
  const std::pair<std::u16string_view, std::u16string_view> cases[] = {
      {u"<p>a</p><p>b</p>", u"a\nb"},
      {u"\n  <p>a</p>\n  <p> <b>b</b></p>\n", u"a\nb"},
      {u"a<p>b</p>c", u"a\nb\nc"},
      {u"<p>a<br/></p><p/><p><br/></p><p>b</p>", u"a\n\n\nb"},
      {u"<ul><li>a</li><li><p>b</p></li></ul>c", u"a\nb\nc"},
      {u"<p>a\n</p><p>\n  b&#13;\n  </p><p>\n</p>c\n<p><b>d</b>\n</p><p>e\n\n</p>f", u"a\nb\r\n\nc\nd\ne\n\nf"},
      {u"<span>a</span> <span>b\n</span><span>\n</span>c", u"a b\n\nc"}};
  // In the fourth case the break ends the line of "a", the empty paragraph adds the second line
  // end once the third begins, and the break in that one is the third.
  for (const auto& [body, expected] : cases) {
    CRichTextParser parser;
    const std::u16string text = u"<body>" + std::u16string(body) + u"</body>";
    parser.SetText(text.c_str());
    ASSERT_TRUE(parser.Parse(nullptr));
    BSE::CWString plain;
    for (const CRichTextElement& run : parser.GetElements()) plain += run.text;
    EXPECT_TRUE(plain.GetView() == expected) << (&body - &cases[0].first);
  }
}

}  // namespace
}  // namespace PDF

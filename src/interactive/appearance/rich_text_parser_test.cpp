#include "interactive/appearance/rich_text_parser.h"

#include <gmock/gmock.h>

namespace PDF {
namespace {

TEST(RichText, PropertiesAreKnownByTheirBeginning) {
  using S = CRichTextStyle;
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
  ASSERT_EQ(runs.size(), 3u);
  EXPECT_TRUE(runs[0].text == u"ä" && runs[0].style.bold && runs[0].style.size == 9);
  EXPECT_TRUE(runs[1].text == u"\n" && !runs[2].style.bold && runs[2].style.size == 9);
}

}  // namespace
}  // namespace PDF

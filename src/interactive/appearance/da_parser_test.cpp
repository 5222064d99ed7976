/*
 * Checks how default appearances lead to a standard font, with and without a document.
 */
#include "interactive/appearance/da_parser.h"

#include "pdf/document/document_test_tools.h"

namespace PDF {
namespace {

TEST(DefaultAppearance, NamesAStandardFont) {
  CTestDocument document(
      MakeFileWith({"<</Type/Font/Subtype/Type1/BaseFont/Times-Bold>>"}, "/AcroForm<</DR<</Font<</Helv 6 0 R>>>>>>"));
  // In the first case the last font wins, and the resources turn Helv into Times-Bold. CoBO is not
  // in them and is found by its short name. The lower-case alias shows that case matters: it
  // matches nothing and ends as Helvetica.
  const std::pair<const char*, EStandardFont> cases[] = {{"/Cour 1 Tf /Helv 2 Tf", TimesBold},
                                                         {"/CoBO 2 Tf", CourierBoldOblique},
                                                         {"/Arial,Bold 2 Tf", HelveticaBold},
                                                         {"/arial,bold 2 Tf", Helvetica},
                                                         {"", Helvetica}};
  for (const auto& [text, font] : cases) {
    CDAParser parser(&document, text);
    EXPECT_TRUE(parser.Read());
    EXPECT_EQ(parser.GetStandardFont(), font) << text;
  }
}

TEST(DefaultAppearance, NeedsNoDocument) {
  // Without a document there are no default resources, yet size and colour must still be read.
  CDAParser parser(nullptr, "/TiRo 9 Tf 0 0 1 rg");
  EXPECT_TRUE(parser.Read() && parser.GetState().fontSize == 9);
  EXPECT_TRUE(parser.GetState().fillColor == DOC::CColor({0, 0, 1}));
}

}  // namespace
}  // namespace PDF

/*
 * Checks the measurements of a text run against a small font with known widths, in a mirrored and
 * doubled coordinate system, so that signs and scaling both show.
 */
#include "pdf/content/read/text.h"

#include <numbers>

#include "font/pdf/font.h"
#include "pdf/content/read/graphics_state.h"
#include "pdf/document/document_test_tools.h"

namespace PDF {
namespace {

TEST(TextRun, MeasuresWhatAStringShows) {
  CTestDocument document(
      MakeFileWith({"<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Some/FirstChar 65/LastChar 66"
                    "/Widths[500 250]/Encoding/WinAnsiEncoding/FontDescriptor 7 0 R>>",
                    "<</Flags 32/FontBBox[0 -125 1000 750]>>"}));
  CGraphicsState state(&document);
  state.font = CFont::Create(&document, document[6]);
  state.fontSize = 8;
  state.charSpacing = 1;
  state.matrix = {-2, 0, 0, 2, 100, 0};
  CText shown(state), set(state);
  shown.AddCodes(state, "ABA");
  // At size 8, A is 4 wide and B is 2; with a spacing of 1 after each, 5 + 3 + 5 = 13.
  EXPECT_EQ(state.textMatrix.e, 13);
  EXPECT_EQ(shown.GetRunWidth(), -24);
  EXPECT_EQ(shown.GetAngle(), std::numbers::pi);
  EXPECT_EQ(shown.GetFontSize(), 16);
  // B starts at 5, which is 100 - 2 * 5 = 90 on the device, and ends at 86.
  EXPECT_EQ(shown.GetBBox(1, 1), BSE::CRect(86, -2, 90, 12));
  EXPECT_TRUE(shown.GetLowerText()[1] == 'b' && shown.GetBaseFontName() == u"Some");
  set.SetText(u"ABA");
  EXPECT_EQ(set.GetAdvance(), shown.GetAdvance());
  EXPECT_EQ(CText(nullptr).GetBBox(), BSE::CRect(0, -0.25, 0, 1));
}

}  // namespace
}  // namespace PDF

// After a call that was cut short, all is as if it had never been made.
#include "bse/work_limit.h"
#include "test_page.h"

namespace {

// Text in an installed font, a pattern, and a form in a layer that can be hidden.
std::string MakeVariedPages() {
  // With two pages the extra objects begin at 7: the layer, its form and the pattern.
  return MakePages(
      2, "0 0 100 100", "/Pattern cs /P scn 0 0 50 50 re f BT /F 20 Tf 5 60 Td (Text) Tj ET /OC /L BDC /X Do EMC",
      "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>>>/XObject<</X 8 0 R>>/Pattern<</P 9 0 R>>"
      "/Properties<</L 7 0 R>>",
      "/OCProperties<</OCGs[7 0 R]/D<</Order[7 0 R]>>>>",
      {"<</Type/OCG/Name(Square)>>", MakeStream("0 0 1 rg 60 10 30 30 re f", "/Subtype/Form/BBox[0 0 100 100]"),
       MakeStream("1 0 0 rg 0 0 5 5 re f",
                  "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<<>>")});
}

// Allows less work than the shortest file is granted.
class CLittleWork {
public:
  // Takes 1e-5 seconds off for each byte of the file, so the value is mostly negative: 2000 bytes
  // and 1e-7 seconds give about -0.02.
  CLittleWork(double seconds, const std::string& pdf) { BSE::CWorkLimit::SetSeconds(seconds - 1e-5 * pdf.size()); }
  // The limit is static and outlives the object, so it must be put back before the next uncut
  // call. Objects of this class cannot be nested, as the inner one would restore the usual limit.
  ~CLittleWork() { BSE::CWorkLimit::SetSeconds(BSE::CWorkLimit::UsualSeconds); }
};

TEST(Recovery, APageCutShortAnywhereIsWholeTheNextTimeAndLayersStayHidden) {
  const std::string pdf = MakeVariedPages();
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(pdf));
  const CPicture whole = converter.Render();
  const VorluxOcgHandle layer = VorluxGetOcg(converter, 0);
  VorluxOcgSetVisible(layer, false);
  const CPicture withoutLayer = converter.Render();
  ASSERT_NE(withoutLayer, whole);

  int failures = 0;
  // Steps by a factor, about 53 of them, to cut both very early and late.
  for (double seconds = 1e-7; seconds < 0.1; seconds *= 1.3) {
    VorluxOcgSetVisible(layer, false);
    {
      const CLittleWork limit(seconds, pdf);
      // Counts the pictures that were cut short.
      failures += converter.Render() != withoutLayer;
    }
    // Page 2 has the same content, so it must match the first page without its layer, now under
    // the usual limit.
    EXPECT_EQ(converter.Render(2), withoutLayer) << seconds;
    EXPECT_EQ(converter.GetRenderError(), 0u);
    VorluxOcgSetVisible(layer, true);
    EXPECT_EQ(converter.Render(), whole) << seconds;
    EXPECT_STREQ(VorluxOcgGetNameA(layer), "Square");
  }
  // Without enough failures the loop would have proved nothing about recovery.
  EXPECT_GT(failures, 9);
}

TEST(Recovery, ADocumentWhoseOpeningIsCutShortIsClosed) {
  const std::string pdf = MakeVariedPages();
  CTestConverter converter;
  {
    const CLittleWork limit(1e-7, pdf);
    EXPECT_FALSE(converter.Open(pdf));
  }
  EXPECT_EQ(VorluxGetPageCount(converter) + VorluxGetOcgCount(converter), 0);
  // The same converter must be able to open the file afterwards.
  EXPECT_TRUE(converter.Open(pdf) && VorluxHasColor(converter, 1));
}

}  // namespace

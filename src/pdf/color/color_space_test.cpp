/*
 * Tests the factory and the spaces it makes through small pages whose resources hold the
 * definition in question. SSpacePage builds such a page with a chosen colour engine and looks up
 * its space, and ExpectColor converts a colour in two ways and compares both with the expected
 * bytes. The tests cover the colours of the families, embedded profiles, the mixing of inks,
 * faulty definitions, and the sharing of equal ones.
 */
#include "pdf/color/color_space.h"

#include "doc/cms/lcms_profile.h"
#include "pdf/content/read/content_test_tools.h"
#include "pdf/file/error_codes.h"

namespace PDF {
namespace {

// Tint 0 is white and tint 1 is red, so 0.5 gives 1 0.5 0.5, or 255 127 127.
const std::string ToRed = "<</FunctionType 2/Domain[0 1]/C0[1 1 1]/C1[1 0 0]/N 1>>";
const std::string HalfCyan = "[/Separation/S/DeviceCMYK<</FunctionType 2/Domain[0 1]/C0[0 0 0 0]/C1[0.5 0 0 0]/N 1>>]";
const std::string D50 = "/WhitePoint[0.9642 1 0.8249]";

// The space under test is the resource /C.
struct SSpacePage : STestPage {
  SSpacePage(const std::string& definition, const char* engine = "lcms")
      : STestPage("/ColorSpace<</C " + definition + ">>", GetObjects()) {
    // The engine must be in place before the lookup, because a space takes the document's colour
    // management when it is constructed.
    document.RecreateColorManagement(engine);
    space = resources.GetColorSpace(&document, "C");
  }

  static std::vector<std::string> GetObjects() {
    const double white[] = {0.9642, 1, 0.8249};
    const std::string linearGray = DOC::ClcmsProfile::CreateCalGray(white, 1).GetBytes();
    // The objects are numbered from 6 in this order. This function turns 0.2 0.8 into 0.8 0 0.2.
    // Objects 12 and 13 each stand on the other, and 15 claims three components for a gray
    // profile.
    return {MakeStream("{exch 0 exch}", "/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]"),  // 6
            MakeStream(linearGray, "/N 1"),
            MakeStream(linearGray, "/N 1/Alternate/DeviceRGB"),
            MakeStream("no profile", "/N 3/Alternate[/Lab<<" + D50 + ">>]"),
            MakeStream(linearGray.substr(0, 132) + std::string(linearGray.size() - 132, 0), "/N 1"),  // 10
            MakeStream(DOC::ClcmsProfile::CreateLab(white).GetBytes(), "/N 3/Range[0 100 -128 127 -128 127]"),
            "[/Separation/A 13 0 R" + ToRed + "]",
            "[/Indexed 12 0 R 0<00>]",
            MakeStream("", "/N 1000000"),
            MakeStream(linearGray, "/N 3")};
  }

  // Borrowed from the document, so it may be used only while the page lives. A temporary page
  // lasts to the end of the full expression, which is enough for a call to ExpectColor.
  CColorSpace* space;
};

// A colour is converted alone, and as samples in a row with others.
void ExpectColor(CColorSpace& space, const DOC::CColor& color, DOC::ESampleFormat format,
                 const std::vector<int>& expected, int tolerance) {
  const int components = space.GetNumberOfComponents(), size = DOC::GetPixelSize(format);
  ASSERT_EQ(components, color.GetCount());
  // Room for CMYK, the largest format used here.
  double alone[4];
  ASSERT_TRUE(space.ConvertColor(color.GetComponents(), alone, format));
  std::vector<unsigned char> row(3 * components), converted(3 * size);
  // The colour goes into the middle one of three pixels, and the outer two stay 0, so a mistake in
  // the step from pixel to pixel shows.
  space.GetSamples(color.GetComponents(), &row[components]);
  ASSERT_TRUE(space.ConvertSamples(row.data(), converted.data(), 3, format));
  for (int i = 0; i < size; ++i) {
    EXPECT_NEAR(alone[i] * 255, expected[i], tolerance) << i;
    EXPECT_NEAR(converted[size + i], expected[i], tolerance) << i;
  }
}

TEST(ColorSpace, EveryFamilyGivesItsColorsWithBothEngines) {
  // Some expected values need a word. Linear 0.5 is about 0.735 in sRGB, hence 187. Index 7 is
  // above the highest index 1 and gives the last entry, blue, while index 3 lies past the end of
  // its short table and gives black. In the last case the inks are B and R, and the missing G
  // counts as 1, hence 51 255 0.
  const struct {
    std::string definition;
    DOC::CColor color;
    std::vector<int> rgb;
  } cases[] = {
      {"[/DeviceRGB]", {1.2, -0.1, 0.5}, {255, 0, 127}},
      {"[/CalGray<</WhitePoint[0.9505 1 1.089]>>]", {0.5}, {187, 187, 187}},
      {"[/CalRGB<</WhitePoint[0.9505 1 1.089]/Matrix[0.4124 0.2126 0.0193 0.3576 0.7152 0.1192 0.1805 0.0722 "
       "0.9505]>>]",
       {0.5, 0.5, 0.5},
       {187, 187, 187}},
      {"[/Lab<<" + D50 + ">>]", {60, 50, -20}, {213, 104, 181}},
      {"[/Lab<<" + D50 + "/Range[-128 127 -128 127]>>]", {60, 50, -20}, {213, 104, 181}},
      {"[/ICCBased 9 0 R]", {60, 50, -20}, {213, 104, 181}},
      {"[/ICCBased 15 0 R]", {1, 0.5, 0}, {255, 127, 0}},
      {"[/ICCBased 10 0 R]", {0.5}, {127, 127, 127}},
      {"[/Indexed/DeviceRGB 1<FF00000000FF>]", {7}, {0, 0, 255}},
      {"[/I/RGB 5<FF0000>]", {3}, {0, 0, 0}},
      {"[/Indexed[/Separation/S null" + ToRed + "]1<00FF>]", {1}, {255, 0, 0}},
      {"[/Pattern/DeviceRGB]", {0, 1, 0}, {0, 255, 0}},
      {"[/Separation/S/DeviceRGB" + ToRed + "]", {0.5}, {255, 127, 127}},
      {"[/Separation/None/DeviceRGB" + ToRed + "]", {1}, {255, 255, 255}},
      {"[/DeviceN[/A/B]/DeviceRGB 6 0 R]", {0.2, 0.8}, {204, 0, 51}},
      {"[/DeviceN[/B/R]/DeviceRGB null<</Subtype/NChannel/Process<</ColorSpace/DeviceRGB/Components[/R/G/B]>>>>]",
       {0, 0.2},
       {51, 255, 0}},
  };
  // One list serves both engines, so the expected values must hold with and without lcms, within a
  // tolerance of 2.
  for (const char* engine : {"lcms", "none"})
    for (const auto& c : cases) {
      SCOPED_TRACE(c.definition + engine);
      SSpacePage page(c.definition, engine);
      ASSERT_TRUE(page.space);
      ExpectColor(*page.space, c.color, DOC::FormatRGB, c.rgb, 2);
    }
}

TEST(ColorSpace, EmbeddedProfilesHold) {
  ExpectColor(*SSpacePage("[/ICCBased 7 0 R]").space, {0.5}, DOC::FormatRGB, {187, 187, 187}, 1);
  // The alternate has three components and the profile one; the result shows that the profile is
  // still used.
  ExpectColor(*SSpacePage("[/ICCBased 8 0 R]").space, {0.5}, DOC::FormatGray, {187}, 1);
  ExpectColor(*SSpacePage("[/ICCBased 11 0 R]").space, {60, 50, -20}, DOC::FormatRGB, {213, 104, 181}, 2);
  // Without an engine the profile has no effect, and 0.5 comes out as 127 instead of 187.
  ExpectColor(*SSpacePage("[/ICCBased 7 0 R]", "none").space, {0.5}, DOC::FormatGray, {127}, 1);
}

TEST(ColorSpace, InksPrintOverEachOther) {
  ExpectColor(*SSpacePage("[/Separation/All null null]").space, {1}, DOC::FormatCMYK, {0, 0, 0, 255}, 0);
  SSpacePage mixed("[/DeviceN[/Cyan/S/Unknown/Black]/DeviceCMYK null<</Subtype/NChannel/Colorants<</S" + HalfCyan +
                   ">>>>]");
  // Cyan 0.5 and the half cyan of S let through 0.5 times 0.5 of the light, so cyan is 0.75, or
  // 191. The unknown ink adds nothing, and black 0.2 gives 51.
  ExpectColor(*mixed.space, {0.5, 1, 1, 0.2}, DOC::FormatCMYK, {191, 0, 0, 51}, 1);

  SSpacePage light("[/DeviceN[/S]/DeviceRGB null<</Subtype/NChannel/Colorants<</S[/Separation/S/DeviceRGB" + ToRed +
                   "]>>>>]");
  const unsigned char tint = 255;
  unsigned char rgb[3];
  // A full tint as a single byte must come out as nearly pure red, the C1 of its colorant.
  ASSERT_TRUE(light.space->CopySamples(&tint, rgb, 1));
  EXPECT_TRUE(rgb[0] > 250 && rgb[1] < 10 && rgb[2] < 10);
}

TEST(ColorSpace, FaultyDefinitionsGiveNoSpaceOrNoColor) {
  for (const std::string& definition : {"[/DeviceN[" + Repeated("/A", 1000) + "]/DeviceGray null]",
                                        std::string("[/ICCBased 14 0 R]"), std::string("[/Foo]"), std::string("[]")})
    EXPECT_FALSE(SSpacePage(definition).space) << definition;
  // These do give a space, but one that can't convert: three results for four inks, a function of
  // two inputs for one tint, two spaces that stand on each other, and a table of patterns.
  for (const std::string& definition :
       {"[/Separation/S/DeviceCMYK" + ToRed + "]", std::string("[/Separation/S/DeviceRGB 6 0 R]"),
        std::string("12 0 R"), std::string("[/Indexed/Pattern 0<00>]")}) {
    SSpacePage page(definition);
    double tint = 1, rgb[3];
    EXPECT_FALSE(page.space->ToRGB(&tint, rgb)) << definition;
  }
  // The list must match exactly, so the extra element has to be reported once and nothing else
  // with it.
  EXPECT_EQ(SSpacePage("[/DeviceRGB 3]").errors.codes, std::vector<unsigned>{Code::InvalidColorSpace});
}

// Sharing is tested by comparing pointers. A and B have a function written in place, C is a
// reference to an array equal to D, and G differs from E in the last number of its range.
TEST(ColorSpace, EqualDefinitionsAreOneSpace) {
  const std::string lab = "[/Lab<</Range[-1 1 -1 1]>>]";
  STestPage page("/ColorSpace<</A" + HalfCyan + "/B" + HalfCyan + "/C 6 0 R/D[/ICCBased 7 0 R]/E" + lab + "/F" + lab +
                     "/G[/Lab<</Range[-1 1 -1 2]>>]>>",
                 {"[/ICCBased 7 0 R]", MakeStream("", "/N 3")});
  auto get = [&](const char* name) { return page.resources.GetColorSpace(&page.document, name); };
  EXPECT_TRUE(get("A") && get("A") == get("B"));
  EXPECT_TRUE(get("C") && get("C") == get("D"));
  EXPECT_TRUE(get("E") == get("F") && get("E") != get("G"));
}

}  // namespace
}  // namespace PDF

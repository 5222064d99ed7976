// Transparency groups and soft masks.
#include "page_objects.h"

namespace {

// Pink is red at half opacity on white: 255 * .5 gives 127 for green and blue.
constexpr SRGB Yellow{255, 255, 0}, Cyan{0, 255, 255}, Pink{255, 127, 127};

const std::string Resources = "/XObject<</F 6 0 R/Inner 7 0 R>>/ExtGState<</Half<</ca .5>>/Multiply<</BM/Multiply>>>>";

// A group under the given parameters, on a page whose lower half is cyan.
SPaintCase OnCyan(const char* name, const std::string& state, const std::string& group, const std::string& content,
                  std::vector<SPaintCase::SProbe> probes) {
  // The group takes the page's own resources, object 4, so its content can name Half, Multiply and
  // Inner too. The state is set before Do and acts on the group as one object, whereas operators
  // in the content act on its parts.
  return {name,
          "0 1 1 rg 0 0 100 50 re f " + state + " /F Do",
          Resources,
          {MakeForm(content, "/Resources 4 0 R/Group<</S/Transparency" + group + ">>"),
           MakeForm("/Multiply gs 1 1 0 rg 0 0 100 100 re f")},
          std::move(probes)};
}

TEST(TransparencyGroup, IsolationKnockoutAndOpacity) {
  // The two overlap from 40 to 60, so a probe at 50 shows how they combine, and one at 20 shows
  // red alone.
  const std::string two = "1 0 0 rg 0 0 60 100 re f 0 0 1 rg 40 0 60 100 re f";
  const std::string multiplied = "/Multiply gs 1 1 0 rg 0 0 100 100 re f";
  // At (50, 75) opacity on the whole gives blue at half on white, 127 127 255. Opacity inside
  // first makes pink and then lays half blue over it, 127 63 191. Knockout drops the red beneath
  // the blue, so the result is again 127 127 255. Multiplying yellow with the cyan page gives
  // green, but an isolated group has nothing to multiply with and stays yellow. In gray, green
  // weighs .59 * 255 = 150.
  ExpectPainted({
      OnCyan("opacity applies to the whole", "/Half gs", "", two, {{20, 75, Pink}, {50, 75, {127, 127, 255}}}),
      OnCyan("opacity inside", "", "", "/Half gs " + two, {{50, 75, {127, 63, 191}}}),
      OnCyan("knockout", "", "/K true", "/Half gs " + two, {{50, 75, {127, 127, 255}}, {50, 25, {0, 127, 255}}}),
      OnCyan("not isolated", "", "", multiplied, {{50, 25, Green}, {50, 75, Yellow}}),
      OnCyan("isolated", "", "/I true", multiplied, {{50, 25, Yellow}}),
      OnCyan("not isolated, with opacity", "/Half gs", "", multiplied, {{50, 25, {0, 255, 127}}}),
      OnCyan("blend mode in a form inside", "", "/I true", "/Inner Do", {{50, 25, Yellow}}),
      OnCyan("blended as a whole", "/Multiply gs", "/I true", two, {{50, 25, Blue}, {20, 25, Black}}),
      OnCyan("in gray", "", "/I true/CS/DeviceGray", "0 1 0 rg 0 0 100 100 re f", {{50, 25, {150, 150, 150}, 15}}),
  });
}

TEST(TransparencyGroup, BlendModesInsideGroups) {
  // The colour .8 .4 .2 on .2 .6 .8.
  const std::pair<std::string, SRGB> modes[] = {
      {"Normal", {204, 102, 51}},      {"Multiply", {41, 61, 41}},     {"Screen", {214, 194, 214}},
      {"Overlay", {82, 133, 173}},     {"Darken", {51, 102, 51}},      {"Lighten", {204, 153, 204}},
      {"ColorDodge", {255, 255, 255}}, {"ColorBurn", {0, 0, 0}},       {"HardLight", {173, 122, 82}},
      {"SoftLight", {89, 141, 180}},   {"Difference", {153, 51, 153}}, {"Exclusion", {173, 133, 173}},
      {"Hue", {205, 103, 52}},         {"Saturation", {51, 153, 204}}, {"Color", {205, 103, 52}},
      {"Luminosity", {50, 152, 203}},
  };
  for (const auto& [mode, blended] : modes) {
    const std::string page = ".2 .6 .8 rg 0 0 100 100 re f ", paint = "/B gs .8 .4 .2 rg 0 0 100 100 re f";
    const std::string resources = "/XObject<</F 6 0 R>>/ExtGState<</B<</BM/" + mode + ">>>>";
    const auto group = [](const std::string& content, const std::string& kind) {
      return MakeForm(content, "/Group<</S/Transparency" + kind + ">>");
    };
    SCOPED_TRACE(mode);
    // The isolated group brings its own backdrop along. The knockout group first paints black,
    // which the second fill must replace: it has to blend with the page below the group. Blending
    // with the black instead would turn Multiply into 0 0 0.
    ExpectPainted({
        {"isolated", "/F Do", resources, {group(page + paint, "/I true")}, {{50, 50, blended, 3}}},
        {"knockout",
         page + "/F Do",
         resources,
         {group("0 0 100 100 re f " + paint, "/K true")},
         {{50, 50, blended, 3}}},
    });
  }
}

// Red painted through a mask whose group has the box 0 0 60 100.
SPaintCase Masked(const char* name, const std::string& mask, const std::string& group, const std::string& groupContent,
                  std::vector<SPaintCase::SProbe> probes, const std::string& content = "0 0 100 100 re f") {
  return {
      name,
      "1 0 0 rg /M gs " + content,
      "/XObject<</F 7 0 R/I 8 0 R/Keyed 10 0 R>>/ExtGState<</M<</SMask<</G 6 0 R" + mask + ">>>>/None<</SMask/None>>>>",
      {MakeStream(groupContent, "/Subtype/Form/BBox[0 0 60 100]/Group<</S/Transparency" + group + ">>"),
       MakeForm("0 0 100 100 re f", "/Matrix[2 0 0 2 -20 0]"),
       MakeImage(1, 1, "/ColorSpace/DeviceRGB/BitsPerComponent 8/SMask 9 0 R", "0000FF"),
       MakeImage(1, 1, "/ColorSpace/DeviceGray/BitsPerComponent 8", "FF"),
       MakeImage(1, 1, "/ColorSpace/DeviceRGB/BitsPerComponent 8/Mask[0 0 0 0 0 0]", "FF0000")},
      std::move(probes)};
}

TEST(SoftMask, AlphaLuminosityBackdropAndTransfer) {
  // The probes of the cases follow from this: 10 is white, 30 is half gray, 50 is unpainted but
  // within the group's box, and 80 is outside the box.
  const std::string halves = "1 g 0 0 20 100 re f .5 g 20 0 20 100 re f";
  // Runs from 1 down to 0, so a mask value x becomes 1 - x, also where the group painted nothing.
  const std::string inverse = "/TR<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>";
  // Alpha ignores the gray and lets 30 through in full, while luminosity halves it to pink.
  // Without BC the backdrop counts as black even in CMYK, where four zeros would be white. A white
  // BC opens the mask outside the box as well. A BC with one number for three components is passed
  // over, an unknown kind masks nothing, and a fault keeps what the group had painted before it.
  ExpectPainted({
      Masked("alpha", "/S/Alpha", "", halves, {{10, 5, Red}, {30, 5, Red}, {50, 5, White}, {80, 5, White}}),
      Masked("inverted", "/S/Alpha" + inverse, "", halves, {{10, 5, White}, {50, 5, Red}, {80, 5, Red}}),
      Masked("luminosity", "/S/Luminosity", "/CS/DeviceGray", halves, {{10, 5, Red}, {30, 5, Pink}, {50, 5, White}}),
      Masked("backdrop", "/S/Luminosity/BC[1 1 1]", "/CS/DeviceRGB", halves,
             {{30, 5, Pink}, {50, 5, Red}, {80, 5, Red}}),
      Masked("backdrop of the wrong length", "/S/Luminosity/BC[1]", "/CS/DeviceRGB", halves, {{80, 5, White}}),
      Masked("inks", "/S/Luminosity", "/CS/DeviceCMYK", "0 0 0 0 k 0 0 20 100 re f", {{10, 5, Red}, {50, 5, White}}),
      Masked("luminosity without a space", "/S/Luminosity", "", halves, {{30, 5, Pink}, {80, 5, White}}),
      Masked("a fault in the group", "/S/Alpha", "", halves + " /Missing Do", {{30, 5, Red}, {80, 5, White}}),
      Masked("unknown kind", "/S/Shape", "", halves, {{80, 5, Red}}),
      Masked("empty group", "/S/Alpha", "", "", {{10, 5, White}}),
  });
}

TEST(SoftMask, StaysWhereItWasSetUnderEveryClip) {
  const auto under = [](const char* name, const std::string& content, std::vector<SPaintCase::SProbe> probes) {
    // The mask is opaque from 0 to 40 in the coordinates that hold when the state is set, ahead of
    // the content.
    return Masked(name, "/S/Alpha", "", "0 0 40 100 re f", std::move(probes), content);
  };
  const std::vector<SPaintCase::SProbe> left = {{5, 5, Red}, {35, 95, Red}, {45, 50, White}};
  // The first fill needs the mask within 10 by 10 units, and the clip ends with Q. A mask computed
  // just for that corner would fail the wider fill that follows.
  const std::string small = "q 0 0 10 10 re W n 0 0 100 100 re f Q ";
  // After the cm the rectangle covers -70 to 130 across and 20 to 180 up, so the edge at 40 can
  // come from the mask alone. The form F likewise doubles its content but must not double the
  // mask. For the images the probe at 80 lies where the state's mask is closed: paint there shows
  // that the image's own mask or key has replaced it.
  ExpectPainted({
      under("small clip, then a wide one", small + "0 20 100 80 re f", left),
      under("the same after cm", small + "2 0 0 2 30 0 cm -50 10 100 80 re f", left),
      under("many small fills", Repeated("0 0 100 10 re f 1 0 0 1 0 10 cm ", 10), left),
      under("in a form", "/F Do", left),
      under("switched off", "/None gs 0 0 100 100 re f", {{80, 5, Red}}),
      under("an image's own mask takes its place", "100 0 0 100 0 0 cm /I Do", {{80, 5, Blue}}),
      under("and so does a colour key", "100 0 0 100 0 0 cm /Keyed Do", {{5, 5, Red}, {80, 5, Red}}),
  });
}

TEST(TransparencyGroup, WithinAKnockoutGroupBlendsWithTheBackdropOfThat) {
  // Yellow multiplied with the cyan or white of the page gives green or yellow. Had it met the
  // magenta painted before it in the knockout group, both probes would be red.
  SPaintCase test =
      OnCyan("", "", "/K true", "1 0 1 rg 0 0 100 100 re f /Inner Do", {{50, 25, Green}, {50, 75, Yellow}});
  // The entry at index 1 is object 7, the form Inner. It becomes a group of its own, not isolated,
  // so its backdrop has to come from the group around it.
  test.objects[1] = MakeForm("/Multiply gs 1 1 0 rg 0 0 100 100 re f", "/Resources 4 0 R/Group<</S/Transparency>>");
  ExpectPainted({test});
}

TEST(TransparencyGroup, BlendModesAreFoundInGlyphsAndAppearances) {
  // The blend mode stands in the resources of the Type 3 font, two levels below the page. Cyan
  // times yellow is green, and the opacity of .99 leaves 255 * .01, about 3, of the yellow's red,
  // which the tolerance of 4 admits.
  ExpectPainted(
      {{"glyph",
        "1 1 0 rg 0 0 100 100 re f /G gs /F Do",
        "/XObject<</F 6 0 R>>/ExtGState<</G<</ca .99>>>>",
        {MakeForm("BT /T 1 Tf (a) Tj ET", "/Group<</S/Transparency>>/Resources<</Font<</T 7 0 R>>>>"),
         "<</Subtype/Type3/FontMatrix[1 0 0 1 0 0]/FirstChar 97/LastChar 97/Widths[1]/Encoding<</Differences[97/a]>>"
         "/CharProcs<</a 8 0 R>>/Resources<</ExtGState<</M<</BM/Multiply>>>>>>>>",
         MakeStream("1 0 d0 /M gs 0 1 1 rg 0 0 100 100 re f")},
        {{50, 50, Green, 4}}}});
  const CPicture page = RenderPDF(MakePDF(
      {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
       "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 100]/Annots[<</Subtype/Square/Rect[0 0 100 100]/AP<</N 4 0 R>>>>]>>",
       MakeForm("/D gs 1 0 0 rg 0 0 100 100 re f", "/Resources<</ExtGState<</D<</BM/Difference>>>>>>")}));
  // The page paints nothing beneath the appearance, so Difference leaves the red as it is. Against
  // white paper taken as a backdrop it would give cyan.
  EXPECT_THAT(page.At(50, 50), IsColor(Red));
}

}  // namespace

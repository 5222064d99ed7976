// Pages that have gone through the document driver, operator by operator, look as they did.
#include "bse/filters/filter_test_tools.h"
#include "doc/cms/colorimetry.h"
#include "doc/cms/lcms_profile.h"
#include "edit/driver/document_driver.h"
#include "page_objects.h"
#include "pdfdoc/adapter/adapter_test_tools.h"
#include "test_fonts.h"

namespace {

// Runs one PDF through the driver at construction and keeps only what the tests look at: the bytes
// of the new file, the error codes and the verdict. Source, target and driver are locals and gone
// afterwards, so the codes are copied out of source.errors while it still exists. The target has
// to be closed before there is a file to read.
struct SDriverCopy {
  explicit SDriverCopy(const std::string& original) {
    PDFDOC::STestSource source(original);
    PDFDOC::STestTarget target;
    DOC::CDocumentDriver driver(&source.errors);
    driver.CopyDocument(source.document, target.document);
    isComplete = driver.IsComplete();
    file = target.Close();
    reports = source.errors.codes;
  }
  // Removes the text from the file and divides the loss in size by the length of the text: three
  // times the nine characters of "/Contents" make 27 bytes, and 27 / 9 is 3. The text must not be
  // empty, since its size is the divisor.
  int Count(const std::string& text) const { return (file.size() - Replaced(file, text, "").size()) / text.size(); }

  std::string file;
  std::vector<unsigned> reports;
  bool isComplete;
};

// One page of 100 by 100 units, described by its operators and the entries of its resource
// dictionary. The strings in objects become further objects of the file, and the cases refer to
// them by number: in a file of one page the first is 6 0 R, the second 7 0 R and so on.
struct SDriverCase {
  const char* name;
  std::string content, resources;
  std::vector<std::string> objects = {};

  std::string MakeFile() const { return MakePages(1, "0 0 100 100", content, resources, "", objects); }
};

// Compares the picture of the copy with that of the original, so a case states no expected
// colours.
void ExpectSameAfterDriver(const std::vector<SDriverCase>& cases) {
  for (const SDriverCase& test : cases) {
    SCOPED_TRACE(test.name);
    const SDriverCopy copy(test.MakeFile());
    const CPicture picture = RenderPDF(test.MakeFile());
    // Two blank pages would be equal too. This makes sure that the original shows something before
    // the comparison counts.
    EXPECT_GT(picture.CountPainted(), 0);
    EXPECT_EQ(RenderPDF(copy.file), picture);
    EXPECT_THAT(copy.reports, testing::IsEmpty());
    EXPECT_TRUE(copy.isComplete);
  }
}

// Fills from 10,10 to 70,70 in the current colour. The leading space lets it be appended directly
// to another operator.
const std::string Square = " 10 10 60 60 re f";

// The mesh is object 6 and its vertices are hex digits, closed here by the ">" that ASCIIHexDecode
// needs as its end. With 8 bits for a coordinate and a component, two digits are one value; under
// a Decode of 0 to 100, 80 becomes 128 / 255 * 100, about 50.2.
SDriverCase MeshCase(const char* name, const std::string& entries, const std::string& vertices) {
  return {name,
          "/S sh",
          "/Shading<</S 6 0 R>>",
          {MakeStream(vertices + ">",
                      "/Filter/ASCIIHexDecode/ColorSpace/DeviceRGB/BitsPerCoordinate 8/BitsPerComponent 8" + entries)}};
}

TEST(DriverCopy, ShadingsAndFunctions) {
  // With a function, a vertex carries a single parameter in place of three colour components, so
  // Decode has just one pair after those for x and y.
  const std::string byFunction = "/Decode[0 100 0 100 0 1]/Function" + RedToBlue, flagged = "/BitsPerFlag 8";
  // The flag 00 of a new patch, then the twelve control points along its edge, as pairs of x and
  // y. Type 6 needs only the four corner values after them; type 7 first adds four inner points.
  const std::string border = "00 0000 0050 00A0 00FF 50FF A0FF FFFF FFA0 FF50 FF00 A000 5000";
  // The functions run backwards or get clipped, so that a lost entry changes the picture. In the
  // stitched one, Encode sends the domain from 1 to 2 through its function from 1 down to 0, and 2
  // to 3 from 0 up to 1. In the sampled one, input 0 is encoded as 2 and reads the last sample,
  // "!" or 33, which the reversed Decode turns into 1 - 33 / 255, about .87.
  ExpectSameAfterDriver({
      {"type 1, a program",
       "/S sh",
       "/Shading<</S<</ShadingType 1/ColorSpace/DeviceRGB/Domain[0 2 -1 1]/Matrix[30 0 0 30 9 40]/Function 6 0 R>>>>",
       {MakeStream("{abs 0.5}", "/FunctionType 4/Domain[0 2 -1 1]/Range[0 1 0 1 0 1]")}},
      {"type 2, stitched, as a pattern with a background", "/Pattern cs /P scn" + Square,
       "/Pattern<</P<</PatternType 2/Matrix[1 0 0 2 5 0]/Shading<</ShadingType 2/ColorSpace/DeviceRGB/Coords[20 0 50 9]"
       "/Background[0 1 0]/Domain[1 3]/Extend[true false]/Function<</FunctionType 3/Domain[1 3]/Bounds[2]"
       "/Encode[1 0 0 1]/Functions[" +
           RedToBlue + RedToBlue + "]>>>>>>>>"},
      {"type 3, an array of sampled functions",
       "/S sh",
       "/Shading<</S<</ShadingType 3/ColorSpace/DeviceRGB/Coords[40 40 5 50 50 40]/BBox[0 0 70 99]"
       "/Function[6 0 R 6 0 R<</FunctionType 2/Domain[0 1]/N 3>>]>>>>",
       {MakeStream("0z!", "/FunctionType 0/Domain[0 1]/Range[0 1]/Size[3]/BitsPerSample 8/Encode[2 0]/Decode[1 0]")}},
      MeshCase("type 4", "/ShadingType 4/Decode[0 100 0 100 0 1 0 1 1 0]" + flagged,
               "00 0000 FF0000 00 FF00 00FF00 00 80FF 0000FF"),
      MeshCase("type 5", "/ShadingType 5/VerticesPerRow 2" + byFunction, "0000 00 FF00 80 00FF FF FFFF 00"),
      MeshCase("type 6", "/ShadingType 6" + flagged + byFunction, border + "00 80 FF 40"),
      MeshCase("type 7", "/ShadingType 7" + flagged + byFunction, border + "5050 50A0 A0A0 A050 00 80 FF 40"),
  });
}

TEST(DriverCopy, ColorSpaces) {
  // Fills the square in the space C. Object 6 is a tint function for two colorants: {dup} repeats
  // the second, so .2 .7 becomes .2 .7 .7. Object 7 poses as an ICC profile but holds none; its /N
  // 3 still says that a colour has three components.
  const auto painted = [](const char* name, const std::string& space, const std::string& color) {
    return SDriverCase{
        name,
        "/C cs " + color + " scn" + Square,
        "/ColorSpace<</C" + space + ">>",
        {MakeStream("{dup}", "/FunctionType 4/Domain[0 1 0 1]/Range[0 1 0 1 0 1]"), MakeStream("no profile", "/N 3")}};
  };
  const std::string spot = "[/Separation/Spot/DeviceRGB" + RedToBlue + "]";
  // The palette has two entries of three bytes, and index 1 picks 804020. Its bytes are spread
  // over the ranges of the Lab space below: L is 128 / 255 * 100, about 50.2, a is -50 + 64 / 255
  // * 59, about -35.2, and b is 32 / 255 * 99, about 12.4. A copy that lost /Range would show
  // another colour.
  ExpectSameAfterDriver({
      painted("CalGray", "[/CalGray<</WhitePoint[.95 1 1.09]/Gamma 1.8>>]", ".4"),
      painted("CalRGB", "[/CalRGB<</WhitePoint[.95 1 1.09]/Gamma[1 2 3]/Matrix[.4 .2 0 .4 .7 .1 .2 .1 1]>>]",
              ".4 .5 .6"),
      painted("Lab below a palette", "[/Indexed[/Lab<</WhitePoint[.95 1 1.09]/Range[-50 9 0 99]>>]1<000000804020>]",
              "1"),
      painted("a profile that can't be read", "[/ICCBased 7 0 R]", ".2 .4 .6"),
      painted("Separation", spot, ".3"),
      painted("All", "[/Separation/All/DeviceRGB" + RedToBlue + "]", ".6"),
      painted("DeviceN", "[/DeviceN[/A/B]/DeviceRGB 6 0 R]", ".2 .7"),
      painted("NChannel",
              "[/DeviceN[/Cyan/Spot]/DeviceRGB 6 0 R<</Subtype/NChannel/Colorants<</Spot" + spot +
                  ">>/Process<</ColorSpace/DeviceCMYK/Components[/Cyan/Magenta/Yellow/Black]>>>>]",
              ".2 .7"),
  });
}

// DefaultRGB swaps green and blue.
TEST(DriverCopy, DefaultColorSpaces) {
  // {exch} swaps the two topmost values, so 0 1 0 comes out as 0 0 1. Green painted through
  // DefaultRGB therefore looks blue, and a copy that forgets the default space is seen at once.
  const std::string swap = MakeStream("{exch}", "/FunctionType 4/Domain[0 1 0 1 0 1]/Range[0 1 0 1 0 1]");
  // U is the space for patterns without colours of their own; the colour given along with the
  // pattern is in DeviceRGB, the space that DefaultRGB replaces.
  const std::string spaces = "/ColorSpace<</DefaultRGB[/DeviceN[/A/B/C]/DeviceRGB 6 0 R]/U[/Pattern/DeviceRGB]>>";
  const std::string shading = "<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 99 0]/Function" + RedToBlue + ">>";
  const std::string cell = "/BBox[0 0 9 9]/XStep 10/YStep 10/Resources<<>>", green = "0 1 0 rg";
  const std::string show = "80 0 0 80 0 0 cm /I Do", depth = "/BitsPerComponent 8/ColorSpace";
  const std::string greenImage = MakeImage(1, 1, depth + "/DeviceRGB", "00FF00");
  // DeviceRGB is reached here by different ways: directly, below a palette, by the short name in
  // an inline image, in a shading, and from inside patterns and forms. In the last case one image,
  // 9 0 R, is drawn by two forms. F has no resources of its own, while G names plain DeviceRGB as
  // its DefaultRGB, so a single converted image can't serve both.
  ExpectSameAfterDriver({
      {"a path", green + Square + " 0 1 0 RG 9 w 0 0 m 99 99 l S", spaces, {swap}},
      {"an image", show, spaces + "/XObject<</I 7 0 R>>", {swap, greenImage}},
      {"a palette",
       show,
       spaces + "/XObject<</I 7 0 R>>",
       {swap, MakeImage(1, 1, depth + "[/Indexed/DeviceRGB 0<00FF00>]", "00")}},
      {"an inline image", "80 0 0 80 0 0 cm BI/W 1/H 1/BPC 8/CS/RGB/F/AHx ID 00FF00> EI", spaces, {swap}},
      {"a shading", "/S sh", spaces + "/Shading<</S" + shading + ">>", {swap}},
      {"a shading as a pattern",
       "/Pattern cs /P scn" + Square,
       spaces + "/Pattern<</P<</PatternType 2/Shading" + shading + ">>>>",
       {swap}},
      {"a pattern without colours",
       "/U cs 0 1 0 /P scn" + Square,
       spaces + "/Pattern<</P 7 0 R>>",
       {swap, MakeTiling("0 0 6 3 re f", cell, 2)}},
      {"a pattern with resources of its own",
       "/Pattern cs /P scn" + Square,
       spaces + "/Pattern<</P 7 0 R>>",
       {swap, MakeTiling(green + " 0 0 6 3 re f", cell)}},
      {"a form in a form",
       "/F Do",
       spaces + "/XObject<</F 7 0 R>>",
       {swap, MakeForm("/G Do", "/Resources<</XObject<</G 8 0 R>>>>"), MakeForm(green + Square, "/Resources<<>>")}},
      {"an image shown with and without them",
       "/F Do 1 0 0 1 50 0 cm /G Do",
       spaces + "/XObject<</F 7 0 R/G 8 0 R/I 9 0 R>>",
       {swap, MakeForm(".5 0 0 1 0 0 cm " + show),
        MakeForm(".5 0 0 1 0 0 cm " + show, "/Resources<</ColorSpace<</DefaultRGB/DeviceRGB>>>>"), greenImage}},
  });
}

TEST(DriverCopy, KeepsTheRangesOfALabProfile) {
  // The Range below is much narrower than what a Lab profile can express, and an image without
  // Decode is spread over it. The FF in the first pixel means an a of 20, the 00 in the second a b
  // of -30. The colours would be stronger if the range got lost, whether or not an Alternate is
  // given.
  const std::string profile = DOC::ClcmsProfile::CreateLab(DOC::D50.data()).GetBytes();
  for (const std::string alternate : {"", "/Alternate[/Lab<</WhitePoint[.9642 1 .8249]>>]"})
    ExpectSameAfterDriver({{"an image",
                            "80 0 0 80 0 0 cm /I Do",
                            "/XObject<</I 6 0 R>>",
                            {MakeImage(2, 1, "/BitsPerComponent 8/ColorSpace[/ICCBased 7 0 R]", "A0FF80 A08000"),
                             MakeStream(profile, "/N 3/Range[0 100 -20 20 -30 30]" + alternate)}}});
}

TEST(DriverCopy, FindsWhatOnlyThePageTreeLists) {
  // The replacement puts an empty resource dictionary into the page itself; the slash after Page
  // keeps it from matching /Type/Pages. Both forms have empty dictionaries as well, so F, G and S
  // can't be found in the nearest one and have to be looked up further out.
  const std::string pdf =
      Replaced(MakePages(1, "0 0 100 100", "/F Do", "/XObject<</F 6 0 R/G 7 0 R>>/ExtGState<</S<</ca .5>>>>", "",
                         {MakeForm("/G Do", "/Resources<<>>"), MakeForm("/S gs" + Square, "/Resources<<>>")}),
               "/Type/Page/", "/Type/Page/Resources<<>>/");
  const CPicture picture = RenderPDF(pdf);
  EXPECT_GT(picture.CountPainted(), 0);
  EXPECT_EQ(RenderPDF(SDriverCopy(pdf).file), picture);
}

TEST(DriverCopy, KeepsTheUnitOfAPage) {
  // With a unit of 3, the box of 10 by 10 units stands for 30 by 30 points.
  const std::string pdf = Replaced(MakePages(1, "0 0 10 10", "0 0 5 5 re f"), "/Contents", "/UserUnit 3/Contents");
  EXPECT_EQ(RenderPDF(SDriverCopy(pdf).file), RenderPDF(pdf));
}

TEST(DriverCopy, Images) {
  // Draws an image of two pixels, C08080 and 102030, over a green square, so that what a mask
  // leaves out shows green. The mask is object 7; without one, "null" takes its place.
  const auto shown = [](const char* name, const std::string& entries, const std::string& mask = "null") {
    return SDriverCase{name,
                       "0 1 0 rg" + Square + " 80 0 0 80 0 0 cm /I Do",
                       "/XObject<</I 6 0 R>>",
                       {MakeImage(2, 1, "/BitsPerComponent 8/ColorSpace/DeviceRGB" + entries, "C08080 102030"), mask}};
  };
  // The colour key is written in decimal and the pixels in hex: 102030 is 16 32 48, which lies
  // within 0-20, 0-40 and 0-60 and is left out, while C08080 begins with 192 and stays. In the
  // masks, rows are padded to whole bytes, so 80 and 40 are the rows 1 0 and 0 1. The fax and
  // predictor data can only be read with their DecodeParms, which must come along with the bytes.
  ExpectSameAfterDriver({
      shown("decoded", "/Decode[1 0 0 .5 0 1]/Intent/Saturation"),
      shown("colour key", "/Mask[0 20 0 40 0 60]"),
      shown("smoothed", "/Interpolate true", MakeImage(2, 2, "/ImageMask true/Interpolate true", "8040")),
      shown("stencil", "/Mask 7 0 R", MakeImage(2, 2, "/ImageMask true/Decode[1 0]", "8040")),
      shown("soft mask with a matte", "/SMask 7 0 R",
            MakeImage(2, 1, "/BitsPerComponent 8/ColorSpace/DeviceGray/Matte[1 1 1]", "80FF")),
      {"inline, with a palette", "80 0 0 80 0 0 cm BI/W 2/H 1/BPC 8/CS/C/F/AHx ID 0001> EI",
       "/ColorSpace<</C[/Indexed/DeviceRGB 1<FF000000FF00>]>>"},
      {"fax",
       "80 0 0 80 0 0 cm /I Do",
       "/XObject<</I 6 0 R>>",
       {MakeStream(BSE::FromHex("36C0040040"),
                   "/Subtype/Image/Width 8/Height 1/ImageMask true/Filter/CCITTFaxDecode"
                   "/DecodeParms<</K -1/Columns 8/BlackIs1 true>>")}},
      {"with a predictor",
       "80 0 0 80 0 0 cm /I Do",
       "/XObject<</I 6 0 R>>",
       {MakeStream(BSE::FromHex("789C7370000000C20081"),
                   "/Subtype/Image/Width 2/Height 1/BitsPerComponent 8/ColorSpace/DeviceGray/Filter/FlateDecode"
                   "/DecodeParms<</Predictor 2/Columns 2>>")}},
      {"inline mask", "1 0 0 rg 80 0 0 80 0 0 cm BI/W 2/H 2/IM true/D[1 0]/F/AHx ID 8040> EI", ""},
  });
}

TEST(DriverCopy, TransparencyFormsAndTilings) {
  // The box is smaller than the steps, which leaves gaps of 2 across and 4 upwards, and the matrix
  // moves the grid by 3. Errors in the box, a step or the origin therefore move or close the gaps.
  const std::string cell = "/BBox[0 0 8 8]/XStep 10/YStep 12/Matrix[1 0 0 1 3 3]/Resources<<>>";
  // Much here depends on when a state was set. The soft mask is set at scale 2, so its square from
  // 5 to 25 covers 10 to 50 on the page, although the later matrix brings the scale back to 1 with
  // a shift of 18. The mask with the default colour paints its left part without choosing a
  // colour: that must be black, not the green of the page, or the part would show through. A form
  // drawn twice takes the colour and opacity of each place.
  ExpectSameAfterDriver({
      {"a line that blends", "1 1 0 rg" + Square + " /G gs 0 1 1 RG 9 w 1 J [20 12] 3 d 0 0 m 99 99 l S",
       "/ExtGState<</G<</BM/Multiply/CA .8>>>>"},
      {"a form in two contexts",
       "1 0 0 rg /F Do /G gs 0 0 1 rg 1 0 0 1 20 20 cm /F Do",
       "/XObject<</F 6 0 R>>/ExtGState<</G<</ca .5>>>>",
       {MakeForm(Square)}},
      {"an inherited pattern stays where it was selected",
       "/Pattern cs /P scn 1 0 0 1 16 0 cm /F Do 1 0 0 1 8 50 cm /F Do",
       "/XObject<</F 6 0 R/G 7 0 R>>/Pattern<</P<</PatternType 2/Shading<</ShadingType 2/ColorSpace/DeviceRGB"
       "/Coords[0 0 128 0]/Function" +
           RedToBlue + ">>>>>>",
       {MakeForm("/G Do", "/Matrix[.5 0 0 .5 0 0]"), MakeForm(Square, "/Matrix[1 0 0 1 8 0]")}},
      {"transfer functions begin and end",
       "1 0 0 rg /T gs 0 0 9 9 re f /N gs /F Do /T gs 80 80 9 9 re f /N gs 80 0 9 9 re f",
       "/XObject<</F 6 0 R>>/ExtGState<</N<</TR/Identity>>/T<</TR<</FunctionType 2/Domain[0 1]/N 1/C0[1]/C1[0]>>>>>>",
       {MakeForm(Square)}},
      {"a soft mask stays where it was set",
       "2 0 0 2 0 0 cm /G gs .5 0 0 .5 9 0 cm 0 0 99 99 re f",
       "/ExtGState<</G<</SMask<</S/Luminosity/BC[.25]/TR/Identity/G 6 0 R>>>>>>",
       {MakeStream("1 g 5 5 20 20 re f", "/Subtype/Form/BBox[0 0 30 30]/Group<</S/Transparency/CS/DeviceGray>>")}},
      {"a soft mask begins with the default colour",
       "/G gs 0 .5 0 rg" + Square,
       "/ExtGState<</G<</SMask<</S/Luminosity/G 6 0 R>>>>>>",
       {MakeStream("0 0 30 99 re f 1 g 40 0 40 99 re f",
                   "/Subtype/Form/BBox[0 0 99 99]/Group<</S/Transparency/CS/DeviceGray>>")}},
      {"a knockout group",
       "/G gs /F Do",
       "/XObject<</F 6 0 R>>/ExtGState<</G<</ca .5>>>>",
       {MakeForm("/G gs" + Square + " 1 0 0 rg 40 40 50 50 re f", "/Group<</S/Transparency/I true/K true>>")}},
      {"a tiling does not inherit the colour of the page that its form does",
       "1 0 0 rg 0 0 1 RG 9 w /F Do",
       "/XObject<</F 6 0 R>>",
       {MakeForm("/Pattern cs /P scn" + Square, "/Resources<</Pattern<</P 7 0 R>>>>"),
        MakeTiling("0 0 5 5 re f 7 0 m 7 9 l S", cell)}},
      {"tilings",
       "/Pattern cs /P scn" + Square + " /C cs 0 1 0 /Q scn 70 0 30 99 re f",
       "/Pattern<</P 6 0 R/Q 7 0 R>>/ColorSpace<</C[/Pattern/DeviceRGB]>>",
       {MakeTiling("1 0 0 rg 0 0 5 5 re f", cell), MakeTiling("0 0 6 3 re f", cell, 2)}},
  });
}

TEST(DriverCopy, Fonts) {
  const std::string trueType = MakeSfnt(MakeTrueTypeTables({"", SquareGlyph(200), SquareGlyph(500)}));
  // The same font with its TrueType outlines exchanged for CFF ones of the same sizes. The tag has
  // a trailing space because table tags are four characters long.
  CSfntTables openType = MakeTrueTypeTables({"", SquareGlyph(200), SquareGlyph(500)});
  openType.erase("glyf");
  openType.erase("loca");
  openType["CFF "] = WriteFontSet(*MakeFontSet({{"B", "10 0 rmoveto 200 hlineto 200 vlineto -200 hlineto endchar"},
                                                {"C", "10 0 rmoveto 500 hlineto 500 vlineto -500 hlineto endchar"}}));
  const STestGlyph square = {"B", "0 600 hsbw 0 hmoveto 400 hlineto 400 vlineto -400 hlineto closepath endchar"};
  // In the downward case, codes 41 and 42 become CIDs 1 and 2, and the map {0, 2, 1} swaps them
  // into glyphs 2 and 1, the large square first. CID 1 has no entry in W2 and advances by the
  // default -600, which is 24 units at size 40; CID 2 has -400, which is 16. In the Type 3 font, a
  // is d1 and takes the red of the text, while b and c are d0 and bring colours of their own.
  ExpectSameAfterDriver({
      {"Type 1, placed and clipping",
       "BT /F 30 Tf 5 9 Td 80 Tz 2 Tc 3 Ts [(A)-300(A)200]TJ (A)Tj 7 Tr 0 40 TD (AA)Tj ET 0 0 1 rg 0 0 99 55 re f",
       "/Font<</F<</Subtype/Type1/BaseFont/S/Encoding<</Differences[65/B]>>/FontDescriptor<</FontFile 6 0 R>>>>>>",
       {MakeStream(MakeType1({square}, {.form = EType1Form::Binary}))}},
      {"one without a descriptor", "BT /F 30 Tf 5 9 Td (A) Tj ET", "/Font<</F<</Subtype/TrueType/BaseFont/Unheard>>>>"},
      {"CIDs through a CMap of its own, written downwards",
       "BT /F 40 Tf 50 90 Td <414241> Tj ET",
       "/Font<</F<</Subtype/Type0/Encoding 7 0 R/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/S/W[1[700 900]]"
       "/W2[2[-400 100 600]]/DW2[700 -600]/CIDToGIDMap 8 0 R/FontDescriptor<</FontFile2 6 0 R>>>>]>>>>",
       {MakeStream(trueType),
        MakeStream("/CMapName/M def /WMode 1 def 1 begincodespacerange <00> <FF> endcodespacerange "
                   "1 begincidrange <41> <42> 1 endcidrange"),
        MakeStream(Words({0, 2, 1}))}},
      {"CIDs as the numbers of glyphs that are no TrueType outlines",
       "BT /F 40 Tf 9 9 Td <00010002> Tj ET",
       "/Font<</F<</Subtype/Type0/Encoding/Identity-H/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/S"
       "/CIDToGIDMap 7 0 R/FontDescriptor<</FontFile3 6 0 R>>>>]>>>>",
       {MakeStream(MakeSfnt(openType, "OTTO"), "/Subtype/OpenType"), MakeStream(Words({0, 2, 1}))}},
      {"the same in a font that should have no such map",
       "BT /F 40 Tf 9 9 Td <00010002> Tj ET",
       "/Font<</F<</Subtype/Type0/Encoding/Identity-H/DescendantFonts[<</Subtype/CIDFontType0/BaseFont/S"
       "/CIDToGIDMap 7 0 R/FontDescriptor<</FontFile3 6 0 R>>>>]>>>>",
       {MakeStream(MakeSfnt(openType, "OTTO"), "/Subtype/OpenType"), MakeStream(Words({0, 2, 1}))}},
      {"Type 3, half transparent",
       "/G gs 1 0 0 rg BT /F 30 Tf 9 9 Td (abc) Tj ET",
       "/ExtGState<</G<</ca .5>>>>/Font<</F<</Subtype/Type3/FontBBox[0 0 10 10]/FontMatrix[.1 0 0 .1 0 0]/FirstChar 97"
       "/Widths[9 9 9]/Encoding<</Differences[97/a/b/c]>>/CharProcs<</a 6 0 R/b 7 0 R/c 8 0 R>>>>>>",
       {MakeStream("9 0 0 0 8 8 d1 0 0 8 8 re f"), MakeStream("9 0 d0 0 1 0 rg 0 0 8 8 re f"),
        MakeStream("9 0 d0 8 0 0 8 0 0 cm BI/W 1/H 1/BPC 8/CS/RGB/F/AHx ID 0000FF> EI")}},
  });
}

TEST(DriverCopy, AFontProgramIsCleanedForItsUse) {
  CSfntTables tables = MakeTrueTypeTables({"", SquareGlyph(500)});
  // A table that drawing the glyphs doesn't need, put in only to see it dropped.
  tables["kern"] = Words({0, 0});
  const SDriverCase test = {
      "",
      "BT /F 40 Tf <0001> Tj ET",
      "/Font<</F<</Subtype/Type0/Encoding/Identity-H/DescendantFonts[<</Subtype/CIDFontType2/BaseFont/S"
      "/FontDescriptor<</FontFile2 6 0 R>>>>]>>>>",
      {MakeStream(MakeSfnt(tables))}};
  const std::string file = SDriverCopy(test.MakeFile()).file;
  const size_t length = file.find("/Length1 ");
  // Stops here if the entry is missing: npos + 9 would wrap around to 8 and the number would be
  // read from the start of the file.
  ASSERT_NE(length, file.npos);
  tables.erase("kern");
  // The 9 skips "/Length1 ", and stoul ends at the first character that is no digit. The size is
  // an upper limit, since the driver may drop more than kern.
  EXPECT_LE(std::stoul(file.substr(length + 9)), MakeSfnt(tables).size());
}

TEST(DriverCopy, AType3FontKeepsTheBoxThatItStates) {
  // The glyph fills only 8 by 8 units, so a box worked out from the outlines could not be 0 0 77
  // 88.
  const SDriverCase test = {"",
                            "BT /T 9 Tf (a) Tj ET",
                            "/Font<</T<</Subtype/Type3/FontBBox[0 0 77 88]/CharProcs<</a 6 0 R>>>>>>",
                            {MakeStream("9 0 d0 0 0 8 8 re f")}};
  EXPECT_GT(SDriverCopy(test.MakeFile()).Count("0 0 77 88"), 0);
}

TEST(DriverCopy, WhatPagesShareIsCopiedOnceAndAsItIsStored) {
  // Not decodable on purpose. If these bytes turn up in the copy, the image was passed on as
  // stored and not decoded and compressed again.
  const std::string jpeg = "not even sound JPEG data";
  const SDriverCopy copy(
      MakePages(3, "0 0 100 100", "/F Do /S sh BT /T 9 Tf (a) Tj ET",
                "/XObject<</F 8 0 R/I 9 0 R>>/Font<</T<</Subtype/Type1/BaseFont/Courier>>>>"
                "/Shading<</S<</ShadingType 2/ColorSpace/DeviceRGB/Coords[0 0 9 9]/Function" +
                    RedToBlue + ">>>>",
                "",
                {MakeForm("/I Do"), MakeStream(jpeg,
                                               "/Subtype/Image/Width 9/Height 9/ColorSpace/DeviceRGB/Filter/DCTDecode"
                                               "/DecodeParms<</ColorTransform 0>>")}));
  EXPECT_EQ(copy.Count("/Contents"), 3);
  // Each page has its own /Contents entry, but what the pages use must be written a single time,
  // and the decoding parameter must stay with the image data.
  for (const std::string& text :
       {jpeg, std::string("/FormType"), {"/ShadingType"}, {"/BaseFont"}, {"/ColorTransform 0"}})
    EXPECT_EQ(copy.Count(text), 1) << text;
}

// Four pages, each with resources of its own: the third has another image, the last another default colour space.
TEST(DriverCopy, ContentWithoutResourcesIsSharedByPagesOnWhichItsNamesMeanTheSame) {
  // T and P are fonts whose glyphs have no resources. The glyph of T draws the form F, which draws
  // I, so its look depends on the page; the glyph of P is a plain shape and looks the same on all
  // four.
  const std::string content = "BT /T 30 Tf (a) Tj /P 30 Tf (b) Tj ET /S gs 0 0 1 rg 50 50 40 40 re f";
  const std::string group = "/Subtype/Form/BBox[0 0 99 99]/Group<</S/Transparency/CS/DeviceRGB>>";
  const auto makeFont = [](const std::string& code, const std::string& glyph) {
    return "<</Subtype/Type3/FontBBox[0 0 10 10]/FontMatrix[.1 0 0 .1 0 0]/FirstChar " + code +
           "/Widths[9]/Encoding<</Differences[" + code + "/x]>>/CharProcs<</x " + glyph + " 0 R>>>>";
  };
  // The position in this list is the object number, counted from 1, and the references are written
  // out by hand: fonts 4 and 5, their glyphs 6 and 7, the form 8, the images 9 and 10, the soft
  // mask 11 with its group 12, the function 13. The pages appended below become 14 to 17, as Kids
  // expects. Inserting an object shifts those after it.
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>",
                                      "<</Type/Pages/Count 4/MediaBox[0 0 100 100]/Kids[14 0 R 15 0 R 16 0 R 17 0 R]>>",
                                      MakeStream(content),
                                      makeFont("97", "6"),
                                      makeFont("98", "7"),
                                      MakeStream("9 0 d0 /F Do"),
                                      MakeStream("9 0 0 0 8 8 d1 0 0 8 8 re f"),
                                      MakeForm("9 0 0 9 0 0 cm /I Do"),
                                      MakeImage(1, 1, "/BitsPerComponent 8/ColorSpace/DeviceRGB", "FF0000"),
                                      MakeImage(1, 1, "/BitsPerComponent 8/ColorSpace/DeviceRGB", "00FF00"),
                                      "<</SMask<</S/Luminosity/G 12 0 R>>>>",
                                      MakeStream("0 1 0 rg 0 0 99 99 re f", group),
                                      MakeStream("{exch}", "/FunctionType 4/Domain[0 1 0 1 0 1]/Range[0 1 0 1 0 1]")};
  for (const char* entries : {"/I 9 0 R>>", "/I 9 0 R>>", "/I 10 0 R>>",
                              "/I 9 0 R>>/ColorSpace<</DefaultRGB[/DeviceN[/A/B/C]/DeviceRGB 13 0 R]>>"})
    objects.push_back(
        "<</Type/Page/Parent 2 0 R/Contents 3 0 R/Resources<</Font<</T 4 0 R/P 5 0 R>>/ExtGState"
        "<</S 11 0 R>>/XObject<</F 8 0 R" +
        std::string(entries) + ">>>>");
  const std::string pdf = MakePDF(objects);
  const SDriverCopy copy(pdf);
  CTestConverter before, after;
  // Both files must open before their pages can be compared one by one.
  ASSERT_TRUE(before.Open(pdf) && after.Open(copy.file));
  for (int page = 1; page <= 4; ++page) EXPECT_EQ(after.Render(page), before.Render(page)) << page;
  // T is needed three times: for pages 1 and 2 together, for the other image on page 3 and for the
  // other default space on page 4. P is needed once.
  EXPECT_EQ(copy.Count("/CharProcs"), 3 + 1);
  // The mask paints in DeviceRGB but draws no image, so pages 1 to 3 share it and only page 4,
  // with its DefaultRGB, needs another.
  EXPECT_EQ(copy.Count("/Luminosity"), 2);
}

TEST(DriverCopy, AResourceThatContainsItselfIsReportedOnce) {
  // Each resource leads back to itself by name. The form, the soft mask and their kind have no
  // resources and look in the page; the pattern and the glyph point to 4 0 R, the dictionary of
  // the page that lists them.
  const SDriverCase cases[] = {
      {"form", "/F Do", "/XObject<</F 6 0 R>>", {MakeForm("2 w /F Do")}},
      {"pattern",
       "/Pattern cs /P scn 0 0 5 5 re f",
       "/Pattern<</P 6 0 R>>",
       {MakeTiling("/Pattern cs /P scn" + Square, "/BBox[0 0 9 9]/XStep 9/YStep 9/Resources 4 0 R")}},
      {"soft mask",
       "q /G gs 0 0 5 5 re f Q",
       "/ExtGState<</G<</SMask<</S/Alpha/G 6 0 R>>>>>>",
       {MakeForm("/G gs" + Square, "/Group<</S/Transparency>>")}},
      {"glyph",
       "BT /T 9 Tf (a) Tj ET",
       "/Font<</T 6 0 R>>",
       {"<</Subtype/Type3/CharProcs<</a 7 0 R>>/Resources 4 0 R>>", MakeStream("9 0 d0 BT /T 9 Tf (a) Tj ET")}},
  };
  for (SDriverCase test : cases) {
    // Painted after the loop, from 80 to 89, so the blue at 85,85 shows that the page goes on once
    // the loop has been cut. The soft mask case puts its mask between q and Q, or it would affect
    // this square too.
    test.content += " 0 0 1 rg 80 80 9 9 re f";
    const SDriverCopy copy(test.MakeFile());
    EXPECT_EQ(copy.reports.size(), 1u) << test.name;
    EXPECT_FALSE(copy.isComplete) << test.name;
    EXPECT_THAT(RenderPDF(copy.file).At(85, 85), IsColor(Blue)) << test.name;
  }
}

TEST(DriverCopy, EachDocumentGetsCopiesOfItsOwn) {
  // Hands out the same document twice and then null, which ends the sequence. It is its own
  // extractor, so the position is kept in count.
  struct STwice : BSE::CObject, DOC::IDocumentSource, DOC::IExtractor<BSE::CObjectPtr<DOC::IDocument>> {
    BSE::CObjectPtr<IExtractor> CreateDocumentExtractor(BSE::IErrorContext*) override { return this; }
    void Reset() override { count = 0; }
    BSE::CObjectPtr<DOC::IDocument> GetNext() override { return count++ < 2 ? source.document.Get() : nullptr; }

    PDFDOC::STestSource source{"/F Do", "/XObject<</F 6 0 R>>", {MakeForm(Square)}};
    int count = 0;
  };
  PDFDOC::STestTarget targets[2];
  int made = 0;
  // Both targets get the form from one run of one driver. A form remembered from the first
  // document would be no use in the second, whose page would then lack the 60 by 60 square. The
  // callback must not be called more than twice, as there are two targets.
  DOC::CDocumentDriver(nullptr).CopyDocuments(BSE::MakeObject<STwice>(), [&] { return targets[made++].document; });
  for (auto& target : targets) EXPECT_EQ(RenderPDF(target.Close()).CountPainted(), 60 * 60);
}

TEST(DriverCopy, FontsAreDescribedAsTheyWere) {
  // The kept strings follow the way the target writes dictionaries, with a space after a key and a
  // line for each entry. The first ends in ">>" to show that nothing follows BaseFont, so no
  // descriptor is made up for a font that had none.
  const struct {
    const char *font, *kept;
  } cases[] = {
      {"/Subtype/Type1/BaseFont/Helvetica", "/BaseFont /Helvetica\n>>"},
      {"/Subtype/TrueType/BaseFont/S/FontDescriptor<</Flags 6>>/Encoding/WinAnsiEncoding", "/Flags 6\n"},
      {"/Subtype/TrueType/BaseFont/#CB#CE#CC#E5", "/BaseFont /#CB#CE#CC#E5\n"},
      {"/Subtype/Type0/BaseFont/S/Encoding/Identity-H/ToUnicode/Identity-H/DescendantFonts[<</Subtype/CIDFontType2>>]",
       "/ToUnicode /Identity-H"},
      {"/Subtype/Type3/CharProcs<<>>/Encoding<</Differences[65/A 67/x]>>", "/Differences [65 /A 67 /x]"},
      {"/Subtype/Type1/BaseFont/S/Encoding<</Differences[65/A]>>/FontDescriptor<</FontFile 6 0 R>>",
       "/Differences [65 /A]"},
      {"/Subtype/Type1/BaseFont/S/FontDescriptor<</FontFile3 6 0 R>>", "/Subtype /Type1C"},
      {"/Subtype/TrueType/BaseFont/S/FontDescriptor<</FontFile2 7 0 R>>", "/Filter /FutureDecode"},
      {"/Subtype/TrueType/BaseFont/S/FontDescriptor<</FontFile2 7 0 R>>", "yet to be invented"},
  };
  for (const auto& test : cases) {
    const std::string font = test.font;
    // Object 6 is a font program of no recognisable format, object 7 one with an unknown filter.
    // Neither makes the copy incomplete: the second keeps its filter name and its bytes.
    const SDriverCopy copy(
        MakePages(1, "0 0 9 9", "BT /F 9 Tf (A) Tj ET", "/Font<</F<<" + font + ">>>>", "",
                  {MakeStream("of no known kind"), MakeStream("yet to be invented", "/Filter/FutureDecode")}));
    EXPECT_THAT(copy.file, testing::HasSubstr(test.kept)) << font;
    EXPECT_TRUE(copy.isComplete) << font;
  }
}

TEST(DriverCopy, ADamagedFontProgramComesAlongAsItIs) {
  // A Type 1 program has three parts: clear text up to and including the line with eexec, the
  // encrypted part, and the closing zeros with cleartomark. The stream below states no lengths, so
  // the driver has to find the borders itself, even though the middle part can't be decrypted to
  // anything useful.
  const std::string clear = "%!PS-AdobeFont-1.0: S\ncurrentfile eexec\n", secret = "damaged",
                    end = "0000\ncleartomark\n";
  const SDriverCase test = {"",
                            "BT /F 40 Tf (A) Tj ET",
                            "/Font<</F<</Subtype/Type1/BaseFont/S/FontDescriptor<</FontFile 6 0 R>>>>>>",
                            {MakeStream(clear + secret + end)}};
  const SDriverCopy copy(test.MakeFile());
  // "damaged" has 7 bytes; the end has 5 for the zeros and their line break and 12 for cleartomark
  // and its own, together 17.
  EXPECT_THAT(copy.file,
              testing::HasSubstr("/Length1 " + std::to_string(clear.size()) + "\n/Length2 7\n/Length3 17\n"));
}

}  // namespace

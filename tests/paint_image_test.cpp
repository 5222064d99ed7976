// Images, their masks, and stencils.
#include "bse/error_codes.h"
#include "page_objects.h"

namespace {

// Paints small images with known samples and probes the page where each sample must appear.
// TwoPixels and the lambdas in the tests build SPaintCase values that ExpectPainted renders; other
// tests compare whole renderings, which must be equal however they came about. On a single page
// the image is object 6 and its mask object 7, so the objects must keep their order. Probes count
// y from the bottom, while an image's first row lies at the top.
const std::string Gray = "/ColorSpace/DeviceGray/BitsPerComponent 8", RGB = "/ColorSpace/DeviceRGB/BitsPerComponent 8";
const std::string Image = "/XObject<</I 6 0 R>>";

// An image of two pixels over a red page: what its left and its right half must show.
SPaintCase TwoPixels(const char* name, const std::string& entries, const std::string& samples, SRGB left, SRGB right,
                     const std::string& mask = "null") {
  // The colours tell what happened: red is the page showing through, and the green fill set before
  // the image is taken up only by stencils. The probes lie in the middle of each half.
  return {name,
          "1 0 0 rg 0 0 100 100 re f 0 1 0 rg 100 0 0 100 0 0 cm /I Do",
          Image,
          {MakeImage(2, 1, entries, samples), mask},
          {{25, 50, left, 1}, {75, 50, right, 1}}};
}

TEST(PaintImage, DepthsPalettesAndDecodeArrays) {
  const std::string palette = "/ColorSpace[/Indexed/DeviceRGB 1<0000FF00FF00>]";
  // Samples are packed from the highest bit: 40 gives the bits 0 and 1, and 0CC0 gives 00 00 11
  // and 00 11 00 at two bits a component. Four bits scale by 255 / 15, so 1 becomes 17. An index
  // of 9 falls back to the last colour, missing samples show as white, and an image with an empty
  // palette is not painted.
  ExpectPainted({
      TwoPixels("1 bit", "/ColorSpace/DeviceGray/BitsPerComponent 1", "40", Black, White),
      TwoPixels("4 bits", "/ColorSpace/DeviceGray/BitsPerComponent 4", "1F", {17, 17, 17}, White),
      TwoPixels("2 bits of RGB", "/ColorSpace/DeviceRGB/BitsPerComponent 2", "0CC0", Blue, Green),
      TwoPixels("16 bits", "/ColorSpace/DeviceGray/BitsPerComponent 16", "80000000", {128, 128, 128}, Black),
      TwoPixels("index beyond the palette", palette + "/BitsPerComponent 8", "0009", Blue, Green),
      TwoPixels("reversed indexes", palette + "/BitsPerComponent 1/Decode[1 0]", "40", Green, Blue),
      TwoPixels("half the range", Gray + "/Decode[0 .5]", "00FF", Black, {128, 128, 128}),
      TwoPixels("one component reversed", RGB + "/Decode[1 0 0 1 0 1]", "FF00FF00FFFF", Blue, White),
      TwoPixels("no colour space", "/BitsPerComponent 8", "00FF", Black, White),
      TwoPixels("short data", RGB, "0000FF", Blue, White),
      TwoPixels("empty palette", "/ColorSpace[/Indexed/DeviceRGB -1<>]/BitsPerComponent 3", "0000", Red, Red),
  });
}

TEST(PaintImage, AReducedImageLooksTheSameWhereverElseItStands) {
  std::string samples;
  for (int i = 0; i < 30 * 30 * 3; ++i) samples += static_cast<char>(i * i % 251);
  const std::string image =
      MakeStream(samples, "/Subtype/Image/Width 30/Height 30/BitsPerComponent 8/ColorSpace/DeviceRGB");
  const auto at = [](const std::string& place) { return "q 12 0 0 12 " + place + " cm /I Do Q "; };
  // White covers whatever was painted before, so a difference can only come from something kept of
  // the earlier, differently placed reductions.
  const auto render = [&](const std::string& before) {
    return RenderContent(before + "1 g 0 0 100 100 re f " + at("50.3 50.6"), "/XObject<</I 6 0 R>>", {image});
  };
  // Makes sure that there is an image to compare, as blank pages would be equal too.
  EXPECT_GT(render("").CountPainted(), 100);
  EXPECT_EQ(render(at("10 10")), render(""));
  EXPECT_EQ(render(at("10 10") + at("30.5 10")), render(""));
}

TEST(PaintImage, EachPageThatShowsADamagedImageSaysSo) {
  // The image needs 400 bytes, but after 300 the question mark ends the hexadecimal data with an
  // error.
  const std::string image = MakeStream(Repeated("7F", 300) + "?",
                                       "/Subtype/Image/Width 20/Height 20/BitsPerComponent 8/ColorSpace/DeviceGray"
                                       "/Filter/ASCIIHexDecode");
  for (const char* content : {"80 0 0 80 0 0 cm /I Do", "q 9 0 0 9 0 0 cm /I Do Q q 7 0 0 8 40.3 40 cm /I Do Q"}) {
    CTestConverter converter;
    ASSERT_TRUE(converter.Open(MakePages(3, "0 0 100 100", content, "/XObject<</I 8 0 R>>", "", {image})));
    for (int page = 1; page <= 3; ++page) {
      EXPECT_NE(converter.Encode(".ppm", page), "");
      // The error must come with each page, even where the image has already been decoded for an
      // earlier one or is shown twice.
      EXPECT_EQ(converter.GetRenderError(), BSE::Code::InvalidHexCharacter) << content << ", page " << page;
    }
  }
}

TEST(PaintImage, ThePageShowsThroughMasks) {
  const std::string blues = "0000FF0000FF";
  // In a stencil 0 paints and 1 leaves the page. A colour key includes its ends, so blue 10
  // vanishes and 11 stays. It is compared before /Decode, so 3C, which is 60, matches, and in full
  // depth, or 1 and 2 of 16 bits would be alike. A soft mask overrides a key. With the white
  // matte, 7F at alpha 80 is 1 + (.498 - 1) / .502 = 0, so the pixel is pure blue before it is
  // blended.
  ExpectPainted({
      TwoPixels("stencil", "/ImageMask true", "40", Green, Red),
      TwoPixels("reversed stencil", "/ImageMask true/Decode[1 0]", "40", Red, Green),
      TwoPixels("stencil as mask", RGB + "/Mask 7 0 R", blues, Blue, Red, MakeImage(8, 1, "/ImageMask true", "0F")),
      TwoPixels("colour key", RGB + "/Mask[0 0 0 0 0 10]", "00000A00000B", Red, {0, 0, 11}),
      TwoPixels("colour key of reversed samples", Gray + "/Decode[1 0]/Mask[0 60]", "3CFF", Red, Black),
      TwoPixels("16-bit colour key", "/ColorSpace/DeviceGray/BitsPerComponent 16/Mask[1 1]", "00010002", Red, Black),
      TwoPixels("soft mask", RGB + "/SMask 7 0 R", blues, Red, {127, 0, 128}, MakeImage(2, 1, Gray, "0080")),
      TwoPixels("soft mask before key", RGB + "/SMask 7 0 R/Mask[0 0 0 0 0 255]", blues, Blue, Red,
                MakeImage(2, 1, Gray, "FF00")),
      TwoPixels("matte", RGB + "/SMask 7 0 R", "FFFFFF7F7FFF", Red, {127, 0, 128},
                MakeImage(2, 1, Gray + "/Matte[1 1 1]", "0080")),
  });
}

// It covers the pixels from 10 to 20, but only half of the first. Its dark part ends at 15 sharp.
TEST(PaintImage, AReducedImageLiesWhereItIsPutWithinItsPixels) {
  // 38 samples over 9.5 pixels are four a pixel, so the 18 dark ones cover 4.5 pixels, from 10.5
  // to 15.
  const std::string samples = Repeated("00", 18) + Repeated("FF", 20);
  const auto placed = [&](const char* name, const std::string& matrix, int width, bool isAcross) {
    // Swaps the coordinates for images that run upwards, so the same four probes serve all three
    // placements.
    const auto probe = [=](int at, SRGB color) {
      return SPaintCase::SProbe{isAcross ? at : 5, isAcross ? 5 : at, color};
    };
    return SPaintCase{name,
                      matrix + " cm /I Do",
                      Image,
                      {MakeImage(width, 38 / width, Gray, samples)},
                      {probe(9, White), probe(10, Black), probe(14, Black), probe(15, White)}};
  };
  ExpectPainted({placed("across", "9.5 0 0 10 10.5 0", 38, true), placed("upside down", "10 0 0 -9.5 0 20", 1, false),
                 placed("turned", "0 9.5 10 0 0 10.5", 38, false)});
}

TEST(PaintImage, AnAlphaChannelOfJPEG2000IsAMask) {
  // Two pixels of blue, the first one transparent.
  const std::string data =
      "FF4FFF5100320000000000020000000100000000000000000000000200000001000000000000000000040701010701010701"
      "01070101FF52000C00000001010004040001FF5C00044040FF640005000178FF90000A0000000000200001FF93CFB40C0937"
      "1FDF801001AF80DF801805A2DDFFD9";
  const std::string image = MakeStream(data + ">",
                                       "/Subtype/Image/Filter[/ASCIIHexDecode/JPXDecode]/Width 2/Height 1"
                                       "/SMaskInData 1" +
                                           RGB);
  // Only the content and the probes of this case are used; the next line puts in the JPEG 2000
  // image.
  SPaintCase test = TwoPixels("", "", "", Red, Blue);
  test.objects = {image};
  ExpectPainted({test});
  // Pixel 49 is the last of the left half. With interpolation switched off it must stay plain red,
  // although the image asks for smoothing.
  const std::string smooth = Replaced(image, "/SMaskInData", "/Interpolate true/SMaskInData");
  EXPECT_THAT(
      RenderWithOptions(MakePages(1, "0 0 100 100", test.content, Image, "", {smooth}), VORLUX_OPTION_NO_INTERPOLATION)
          .At(49, 50),
      IsColor(Red));
}

TEST(PaintImage, IsInterpolatedOnlyWhenItAsksForIt) {
  // The sample centres lie at 25 and 75, and the probed pixel's at 49.5, so interpolation gives
  // (49.5 - 25) / 50 * 255, about 125. Without it the pixel still belongs to the black sample.
  const auto inMiddle = [](const char* name, const std::string& content, const std::string& entries, SRGB color) {
    return SPaintCase{
        name, "100 0 0 100 0 0 cm " + content, Image, {MakeImage(2, 1, Gray + entries, "00FF")}, {{49, 50, color, 6}}};
  };
  ExpectPainted({
      inMiddle("plain", "/I Do", "", Black),
      inMiddle("interpolated", "/I Do", "/Interpolate true", {125, 125, 125}),
      inMiddle("inline", "BI /W 2/H 1/BPC 8/CS/G/I true/F/AHx ID 00FF> EI", "", {125, 125, 125}),
  });
}

TEST(PaintImage, StripsOfImagesAndGroupsMeetWithoutSeams) {
  const auto group = [](const std::string& kind) {
    return MakeStream("-9 -9 199 199 re f", "/Subtype/Form/BBox[0 0 100 12.5]/Group<</S/Transparency" + kind + ">>");
  };
  const std::pair<const char*, std::string> strips[] = {
      {"0 0 100 12.5 re W n 100 0 0 100 0 -9 cm", MakeImage(1, 1, Gray, "00")},
      {"0 0 100 12.5 re W n 100 0 0 100 0 -9 cm", MakeImage(1, 1, "/ImageMask true", "00")},
      {"", group("/I true")},
      {"0 0 100 12.5 re W n", group("/I true")},
      {"0 0 100 12.5 re W n", group("/I true/K true")}};
  for (const auto& [place, object] : strips) {
    // Eight strips of 12.5 fill the page, and every other edge cuts a pixel in half. Blending two
    // half-covered blacks would leave a quarter of the white as a seam. The last matrix stands
    // outside q and Q, so the shifts add up.
    const std::string content = Repeated(std::string("q ") + place + " /I Do Q 1 0 0 1 0 12.5 cm ", 8);
    EXPECT_EQ(RenderContent(content, Image, {object}), RenderContent("0 0 100 100 re f")) << object;
  }
}

TEST(PaintImage, JPEGDataHaveTheirOwnDepthAndEndAtTheStatedHeight) {
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePages(1, "0 0 100 100", "0 0 1 rg 0 50 100 50 re f")));
  const std::string jpeg = converter.Encode(".jpg");
  // The upper 50 rows of the JPEG are blue. With /Height 48 only blue rows may be used and
  // stretched over the square, so the low probe turns blue as well. The tolerance of 9 allows for
  // JPEG losses.
  auto blueOverWhite = [&](const char* name, const std::string& entries, SRGB low) {
    const std::string image =
        MakeStream(jpeg, "/Subtype/Image/Filter/DCTDecode/ColorSpace/DeviceRGB/Width 100" + entries);
    return SPaintCase{name, "20 0 0 20 0 0 cm /I Do", Image, {image}, {{10, 17, Blue, 9}, {10, 5, low, 9}}};
  };
  ExpectPainted({blueOverWhite("no depth", "/Height 100", White),
                 blueOverWhite("surplus rows", "/Height 48/BitsPerComponent 8", Blue)});
}

TEST(PaintImage, StandsAsItsMatrixSays) {
  const std::vector<std::string> corners = {MakeImage(2, 2, RGB, "FF000000FF00 0000FF000000")};
  // Red is the first sample of the top row, so its place shows how the matrix turned the image.
  // The thin image covers a hundredth of a pixel but must still show, its red and blue rows
  // averaged. The two neighbours meet within pixel 50, which must be fully black.
  ExpectPainted({
      {"upright", "100 0 0 100 0 0 cm /I Do", Image, corners, {{25, 75, Red}, {75, 75, Green}, {25, 25, Blue}}},
      {"mirrored", "-100 0 0 100 100 0 cm /I Do", Image, corners, {{75, 75, Red}, {75, 25, Blue}}},
      {"quarter turn", "0 100 -100 0 100 0 cm /I Do", Image, corners, {{25, 25, Red}, {25, 75, Green}}},
      {"slanted", "50 50 -50 50 50 0 cm /I Do", Image, corners, {{25, 50, Red}, {50, 75, Green}, {5, 5, White}}},
      {"thinner than a pixel", "100 0 0 .01 0 50.5 cm /I Do", Image, corners, {{25, 50, {127, 0, 127}}}},
      {"no seam between neighbours",
       "q 50.5 0 0 100 0 0 cm /I Do Q 49.5 0 0 100 50.5 0 cm /I Do",
       Image,
       {MakeImage(1, 1, Gray, "00")},
       {{50, 50, Black}}},
  });
}

TEST(PaintImage, EachPartOfAHugeImageIsThereWhenItIsShown) {
  constexpr int Side = 4200;
  std::string stripes;
  // Rows are stored from the top, so counting down makes row the height above the bottom edge.
  // Each row has 4200 / 8 = 525 bytes.
  for (int row = Side - 1; row >= 0; --row) stripes.append(Side / 8, row % 7 == 0 ? '\0' : '\xFF');
  // One sample a pixel, with far-apart parts of the image in the two halves. The shifts 700 and
  // 3500 are multiples of 7, so both halves have black lines at the same heights.
  const CPicture page = RenderContent(
      "q 0 0 50 100 re W n 4200 0 0 4200 0 -700 cm /I Do Q 50 0 50 100 re W n 4200 0 0 4200 0 -3500 cm /I Do", Image,
      {MakeStream(stripes, "/Subtype/Image/Width 4200/Height 4200/ColorSpace/DeviceGray/BitsPerComponent 1")});
  for (int x : {25, 75})
    for (int y = 0; y < 100; ++y) ASSERT_EQ(page.At(x, y), y % 7 == 0 ? Black : White) << x << ", " << y;
}

TEST(PaintImage, ReductionAveragesByArea) {
  const std::string stripes =
      MakeImage(400, 400, "/ColorSpace/DeviceGray/BitsPerComponent 1", Repeated("EE", 50 * 400));
  // EE has three white bits in four, and 255 * 3 / 4 is 191. In the 3 x 3 image each pixel covers
  // 1.5 x 1.5 samples, of which the red centre takes .5 x .5, one ninth, and 255 / 9 is 28. The
  // tolerance is 0, so the averages must be exact.
  ExpectPainted({
      {"by four, and again in another size",
       "q 100 0 0 100 0 0 cm /I Do Q 10 0 0 10 0 0 cm /I Do",
       Image,
       {stripes},
       {{5, 5, {191, 191, 191}, 0}, {50, 50, {191, 191, 191}, 0}}},
      {"three samples to two pixels",
       "2 0 0 2 0 0 cm /I Do",
       Image,
       {MakeImage(3, 3, RGB, Repeated("00", 12) + "FF0000" + Repeated("00", 12))},
       {{0, 0, {28, 0, 0}, 0}, {1, 1, {28, 0, 0}, 0}}},
  });
}

}  // namespace

// Files that ask for endless work or memory, and documents of very many pages.
#include <zlib.h>

#include "bse/error_codes.h"
#include "edit/driver/document_driver.h"
#include "page_objects.h"
#include "pdfdoc/adapter/adapter_test_tools.h"
#include "test_memory.h"

namespace {

using BSE::Code::TaskFailed;

// Compresses the data and ends at a point where any other such piece may follow.
std::string DeflatePiece(std::string data) {
  std::string packed(compressBound(data.size()) + 16, 0);
  z_stream zlib{};
  deflateInit2(&zlib, Z_BEST_COMPRESSION, Z_DEFLATED, -MAX_WBITS, MAX_MEM_LEVEL, Z_DEFAULT_STRATEGY);
  zlib.next_in = reinterpret_cast<Bytef*>(data.data());
  zlib.avail_in = data.size();
  zlib.next_out = reinterpret_cast<Bytef*>(packed.data());
  zlib.avail_out = packed.size();
  deflate(&zlib, Z_FULL_FLUSH);
  packed.resize(zlib.total_out);
  deflateEnd(&zlib);
  return packed;
}

// A stream of a few kilobytes that repeats the text for a terabyte.
std::string MakeBomb(const std::string& text, const std::string& entries = "", const std::string& lastFilter = "") {
  const std::string header = "\x78\x9C";
  std::string start = header, repeated = text;
  for (int level = 0; level < 3; ++level) {
    if (level > 0) start = header + DeflatePiece(start);
    repeated = DeflatePiece(Repeated(repeated, level == 0 ? (1 << 20) / text.size() : 1000));
  }
  return MakeStream(start + repeated, entries + "/Filter[/FlateDecode/FlateDecode/FlateDecode" + lastFilter + "]");
}

// Two pages: the first has the content, which uses the object as X, and then a green corner, the second only the
// corner.
std::string MakeTrap(const std::string& content, const std::string& object) {
  const std::string corner = "0 1 0 rg 90 90 10 10 re f";
  return MakePDF({"<</Type/Catalog/Pages 2 0 R>>",
                  "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 100 100]"
                  "/Resources<</XObject<</X 7 0 R>>>>>>",
                  "<</Type/Page/Parent 2 0 R/Contents[5 0 R 6 0 R]>>", "<</Type/Page/Parent 2 0 R/Contents 6 0 R>>",
                  MakeStream("q " + content + " Q"), MakeStream(corner), object});
}

TEST(Endurance, SlowTheDriverDoesNotFillTheMemoryWithEndlessData) {
  PDFDOC::STestSource source(
      MakePages(1, "0 0 9 9", "/S sh", "/Shading<</S 6 0 R>>", "",
                {MakeBomb(" ",
                          "/ShadingType 4/ColorSpace/DeviceGray/BitsPerFlag 8/BitsPerCoordinate 8"
                          "/BitsPerComponent 8/Decode[0 1 0 1 0 1]")}));
  PDFDOC::STestTarget target;
  DOC::CDocumentDriver driver(&source.errors);
  driver.CopyDocument(source.document, target.document);
  EXPECT_THAT(source.errors.codes, testing::Contains(TaskFailed));
  EXPECT_LT(target.Close().size(), 1 << 20);  // packed a thousandfold
}

TEST(Endurance, ContentInSeveralStreamsIsPaintedWhole) {
  const CPicture page = RenderPDF(MakeTrap("1 0 0 rg 0 0 10 10 re f", "null"));
  EXPECT_THAT(page.At(5, 5), IsColor(Red));
  EXPECT_THAT(page.At(95, 95), IsColor(Green));
}

TEST(Endurance, SlowEndlessWorkCostsItsElementAndIsReported) {
  const std::string form = "/Subtype/Form/BBox[0 0 100 100]";
  const struct {
    const char* name;
    std::string content, object;
  } cases[] = {
      {"fills", "/X Do", MakeBomb("0 0 m 99 5 l 5 99 l f ", form)},
      {"curves", "/X Do", MakeBomb("0 0 m " + Repeated("90000 0 -90000 90000 0 9 c ", 30000) + "S ", form)},
      {"image", "99 0 0 99 0 0 cm /X Do",
       MakeBomb("a", "/Subtype/Image/Width 1000000/Height 1000000/BitsPerComponent 8/ColorSpace/DeviceGray")},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(test.name);
    CTestConverter converter;
    ASSERT_TRUE(converter.Open(MakeTrap(test.content, test.object)));
    EXPECT_THAT(converter.Render(1).At(95, 95), IsColor(Green));
    EXPECT_EQ(converter.GetRenderError(), TaskFailed);
    EXPECT_THAT(converter.Render(2).At(95, 95), IsColor(Green));
    EXPECT_EQ(converter.GetRenderError(), 0u);
  }
}

// Some writers give every group the size of the page, however little it holds. A sanitizer pays for all of that size.
TEST(Endurance, SlowThousandsOfLargeGroupsAreNoTrap) {
  const std::string group = MakeForm("1 0 0 rg 0 0 1 1 re f", "/Group<</S/Transparency/I true/K true>>");
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakeTrap(Repeated("/X Do ", IsSanitized ? 200 : 5000), group)));
  VorluxSetDPI(converter, 1080);
  EXPECT_THAT(converter.Render().At(1450, 1450), IsColor(Green));
  EXPECT_EQ(converter.GetRenderError(), 0u);
}

TEST(Endurance, SlowCodedImagesAreNotReadWithoutEnd) {
  for (const char* filter : {"/JPXDecode", "/JBIG2Decode"}) {
    const std::string image = MakeBomb(std::string(1, 0), "/Subtype/Image/Width 9/Height 9/ImageMask true", filter);
    EXPECT_THAT(RenderPDF(MakeTrap("/X Do", image)).At(95, 95), IsColor(Green)) << filter;
  }
}

void WatchThousandsOfPages() {
  constexpr int Pages = 3000, Settled = 1000;
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "",
                                      MakeStream("/C cs 1 sc 0 0 5 5 re f BT /F 9 Tf 9 9 Td (abc) Tj ET /I Do")};
  std::string kids;
  for (int i = 0; i < Pages; ++i) {
    const int page = objects.size() + 1;
    kids += Reference(page);
    objects.push_back("<</Type/Page/Parent 2 0 R/Contents 3 0 R/Resources<</ColorSpace<</C" + Reference(page + 1) +
                      ">>/Font<</F" + Reference(page + 2) + ">>/XObject<</I" + Reference(page + 3) + ">>>>>>");
    objects.push_back("[/Separation/Ink" + std::to_string(i) +
                      "/DeviceRGB<</FunctionType 2/Domain[0 1]/N 1/C0[1 1 1]/C1[1 0 0]>>]");
    objects.push_back("<</Type/Font/Subtype/Type1/BaseFont/Helvetica>>");
    objects.push_back(MakeImage(1, 1, "/BitsPerComponent 8/ColorSpace" + Reference(page + 1), "80"));
  }
  objects[1] = "<</Type/Pages/MediaBox[0 0 30 30]/Count " + std::to_string(Pages) + "/Kids[" + kids + "]>>";

  CTestConverter converter;
  ASSERT_TRUE(converter.Open(MakePDF(objects)));
  const CPicture first = converter.Render();
  ASSERT_THAT(first.At(3, 3), IsColor(Red));
  size_t early = 0, late = 0;
  for (int page = 2; page <= Pages; ++page) {
    ASSERT_EQ(converter.Render(page), first) << page;
    size_t& most = page <= Settled ? early : late;
    most = std::max(most, GetHeapBytes());
  }
  EXPECT_LE(late, early + (256 << 10));
}

TEST(Endurance, SlowMemoryDoesNotGrowWithThePages) { RunOnVisibleHeap(WatchThousandsOfPages); }

void WatchThousandsOfColorSpaces() {
  std::string spaces, content;
  for (int i = 0; i < 2000; ++i) {
    const std::string name = "/C" + std::to_string(i);
    spaces += name + "[/Lab<</WhitePoint[." + std::to_string(90000 + i) + " 1 1]>>]";
    content += name + " cs 100 0 0 sc 0 0 9 9 re f ";
  }
  CTestConverter converter;
  ASSERT_TRUE(converter.Open(
      MakePages(1, "0 0 9 9", content + "/C0 cs 0 0 0 sc 0 0 5 5 re f", "/ColorSpace<<" + spaces + ">>")));
  const size_t before = GetHeapBytes();
  EXPECT_THAT(converter.Render().At(2, 2), IsColor(Black));
  EXPECT_LE(GetHeapBytes(), before + (30 << 20));
}

TEST(Endurance, ThousandsOfColorSpacesOnAPageTakeLittleMemory) { RunOnVisibleHeap(WatchThousandsOfColorSpaces); }

}  // namespace

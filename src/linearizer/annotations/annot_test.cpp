#include "linearizer/annotations/annot_iterator.h"
#include "linearizer/annotations/attachment.h"
#include "linearizer/annotations/text_strings.h"
#include "linearizer/core/stream.h"
#include "linearizer/pages/pages_test_tools.h"

using namespace std::string_literals;
using testing::HasSubstr;

namespace {

constexpr PDRect Spot = {20, 20, 60, 60};
const Border RedBorder = {0, 0, 2, Border::SolidRed};

struct PDTestBytes : PDInputStream {
  explicit PDTestBytes(const std::string& bytes) : memory(bytes) {}
  int64_t Read(char* buffer, int64_t count) override { return memory.Read(buffer, count); }
  PDMemoryIO memory;
};

// Five pages, the first with the annotation.
std::string SaveAnnotated(std::unique_ptr<PDAnnot> annotation, PDTestOutput&& output = {}) {
  PDTestInput input(MakeFivePages(), &output);
  EXPECT_TRUE(input.GetPage(0)->AddAnnot(std::move(annotation)) && input.InsertPages(output, 1, 5));
  return output.Save();
}

// As another reader sees it, without white space.
std::string ShowAnnotation(const std::string& file, const std::string& path = "") {
  return RunOnFile("mutool show -b", file, "pages/1/Annots/1" + path + " | tr -d ' \\n'");
}

std::unique_ptr<PDAnnotData> ImportFirst(const std::string& file) {
  PDTestInput input(file);
  return PDAnnotIterator(*input.GetPage(0), input).NextAnnotData();
}

TEST(PDAnnot, WritesEachKindAndReadsItBack) {
  auto make = [](auto... arguments) { return std::make_unique<PDAnnot>(Spot, arguments...); };
  auto act = [&](auto action) { return make(RedBorder, std::make_shared<decltype(action)>(action)); };
  const PDRect view = {1, 2, 3, 4};
  struct {
    std::unique_ptr<PDAnnot> annotation;
    const char* shown;
    bool comesBack = true;
  } cases[] = {
      {make(RedBorder, 3, view, true), "R/FitR1234]"},
      {make(RedBorder, 3, PDRect{.y0 = 70}, true), "R/FitH70]"},
      {make(RedBorder, 3, 5, 0, true), "R/XYZnullnullnull]"},
      {make(RedBorder, 3, 5, 6, false), "/Dest[3/XYZ56null]", false},
      {make(RedBorder, "b.pdf", 3, view), "/S/GoToR/F(b.pdf)/D[3/FitR1234]"},
      {make(RedBorder, "", 3, 0, 50), "/S/GoTo/D[3/XYZ050null]", false},
      {make(RedBorder, "https://a.example"), "/A<</S/URI/URI(https://a.example)>>"},
      {make(RedBorder, "HTTP://b"), "/A<</S/Launch/F(HTTP://b)>>"},
      {make("Ann", "\xFE\xFF\0\xA0"s), "/Subtype/Text/Rect[20206060]/T(Ann)/Contents<FEFF00A0>"},
      {make(Border{0, 0, 1, 132909}, "a"), "/Border[001[23]]/C[101]"},
      {make(Border{0, 0, 1, Border::DashedGreen}, "a"), "/Border[001[12]]/C[010]"},
      {make(Border{0, 0, 1, 10507}, "a"), "/Border[001]/C[.70.5]", false},
      {act(PDJavaScriptAction("f()")), "/S/JavaScript/JS(f\\(\\))", false},
      {act(PDGoToAction(PDString("name"))), "/S/GoTo/D(name)"},
      {act(PDGoToAction(PDDest(PDDest::Fit, 1))), "R/Fit]"},
      {act(PDGoToAction(PDDest(PDDest::FitV, 1, 7))), "R/FitV7]"},
      {act(PDGoToAction(PDDest(PDDest::FitBH, 2, 7))), "R/FitBH7]"},
      {act(PDGoToAction(PDDest(PDDest::FitBV, 4, 7.5f))), "R/FitBV7.5]"},
      {act(PDGoToRAction("b.pdf", 2, nullptr, 0, 0, -3)), "/D[2/FitB]"},
      {act(PDGoToRAction("b.pdf", 2, nullptr, 8, 9, 1.5f)), "/D[2/XYZ891.5]"},
      {act(PDGoToRAction("b.pdf", PDString("name"))), "/F(b.pdf)/D(name)"},
      {act(PDGoToRAction("\xFE\xFF\0a\0\\\x4E\0"s, PDString("n"))), "/F(a/.)/UF<FEFF0061005C4E00>", false},
  };
  for (auto& [annotation, shown, comesBack] : cases) {
    const std::string file = SaveAnnotated(std::move(annotation)), seen = ShowAnnotation(file);
    EXPECT_THAT(seen, HasSubstr(shown));
    if (comesBack) {
      EXPECT_EQ(ShowAnnotation(SaveAnnotated(std::make_unique<PDAnnot>(ImportFirst(file)))), seen);
    }
  }
}

TEST(PDAnnot, EmbedsFilesAndDrawsTheirIcons) {
  const std::string bytes = Repeated("12345", 5000);
  for (const char* icon : {"/Paperclip", "/PushPin", "/Graph", "/Tag"}) {
    PDTestOutput output;
    PDTestBytes source(bytes);
    auto data = std::make_unique<PDFileAttachmentData>(Spot);
    data->fileName = "\xFE\xFF\0a\0.\0b"s;
    data->source = &source;
    data->title = "Ann";
    data->color = 0x0080FF;
    data->iconName = icon;
    ASSERT_TRUE(data->WriteAppearance(output) && data->WriteFileSpec(output));
    const std::string file = SaveAnnotated(std::make_unique<PDAnnot>(std::move(data)), std::move(output));
    EXPECT_EQ(ShowAnnotation(file, "/FS/EF/F"), bytes);
    EXPECT_THAT(ShowAnnotation(file, "/AP/N"), testing::StartsWith("0G10.5020rg0i"));
    const auto imported = ImportFirst(file);
    const auto& read = dynamic_cast<PDFileAttachmentData&>(*imported);
    EXPECT_EQ(read.fileName + read.title + read.iconName, "a.bAnn"s + icon);
    EXPECT_EQ(std::pair(read.color, read.opacity), std::pair(0x0080FF, 100));
  }
}

TEST(PDAnnot, EmbedsASoundOnlyWithItsPlayer) {
  const CTestFolder folder;
  PDTestOutput output;
  PDTestBytes lost("lost"), sound("sound");
  auto data = std::make_unique<PDMp3AttachmentData>(Spot);
  data->fileName = "song.mp3";
  int64_t player = 0;
  setenv("AUDIOPLAYER", Repeated("/none", 100).c_str(), 1);
  data->source = &lost;
  EXPECT_FALSE(data->WriteRichMedia(output, player));
  setenv("AUDIOPLAYER", folder.Write("player", "player").c_str(), 1);
  data->source = &sound;
  EXPECT_TRUE(data->WriteRichMedia(output, player));
  unsetenv("AUDIOPLAYER");
  const std::string file = SaveAnnotated(std::make_unique<PDAnnot>(std::move(data)), std::move(output));
  EXPECT_EQ(ShowAnnotation(file, "/RichMediaContent/Assets/Names/2/EF/F"), "sound");
  EXPECT_EQ(ShowAnnotation(file, "/RichMediaSettings/Activation/Configuration/Instances/1/Asset/EF/F"), "player");
}

TEST(PDAnnot, ReadsAndRemovesTheLinksOfAPage) {
  const std::string name = Repeated("N", 999);
  PDTestInput input(
      MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>", "<</Type/Page/Annots 4 0 R>>",
               "[5 0 R 9 0 R 6 0 R]", "<</Subtype/Link/BS<</S/" + name + "/W 1.5>>/Border[0 0 2[3 1]]/C[1 .5 0]>>",
               "<</Subtype/Link/A<</S/GoToR/F(b.pdf)/D[4/FitH 9]>>>>"}));
  PDString style, dash;
  int16_t width;
  int64_t color;
  ASSERT_TRUE(PDFInput::GetLinkBorder(input, 5, style, width, color, dash));
  EXPECT_EQ(std::tuple(style, width, color, dash), std::tuple(name, 2, 33023, "3 1"));
  EXPECT_EQ(input.ReadAction(input.GetObj(6)->Value()["/A"], false)->Describe(), "GoToR 4 /XYZ null null null b.pdf");
  PDPage& page = *input.GetPage(0);
  for (PDAnnotIterator annotations(page, input); annotations.Next();) annotations.RemoveCurrent();
  EXPECT_EQ(input.GetObj(4)->Value().GetCount(), 1);
  EXPECT_TRUE(input.RemoveAnnotReference(page, 9));
}

TEST(PDAction, ResolvesRelativePaths) {
  for (const auto& [base, given, resolved] : {std::array{"/x/y/z.pdf", "../c.pdf", "/x/c.pdf"},
                                              {"a/b.pdf", "../c.pdf", "c.pdf"},
                                              {"a/b.pdf", "c.pdf", "a/c.pdf"},
                                              {"a/b.pdf", "C:c.pdf", "C:c.pdf"},
                                              {"a/b/c.pdf", "..", "a/"}}) {
    PDString path = given;
    ResolveRelativePath(base, path);
    EXPECT_EQ(path, resolved);
  }
}

TEST(PDTextStrings, AreWideOnlyWhereTheyMustBe) {
  PDString text;
  EXPECT_FALSE(EncodeTextString(ToUtf16UnitsOnly("\xFE\xFF\x20\xAC\0\xA0"s), text, false));
  EXPECT_EQ(text, "\x80 ");
  EXPECT_TRUE(EncodeTextString(ToUtf16UnitsOnly(text), text, true));
  EXPECT_EQ(text, "\xFE\xFF\x20\xAC\0 "s);
  EXPECT_FALSE(Utf16BEToWinAnsi("\xFE\xFF\x80\0"s, text));
}

TEST(PDPtrMap, FindsWhatIsLeftAfterRemovals) {
  PDPtrMap<int> map;
  for (int i = 0; i < 1000; ++i) map.Insert(std::to_string(i)) = std::make_unique<int>(i);
  for (int i = 0; i < 1000; i += 2) map.Remove(std::to_string(i));
  for (int i = 0; i < 1000; ++i) EXPECT_EQ(map.Has(std::to_string(i)), i % 2 == 1) << i;
  int sum = 0;
  for (const auto& value : map) sum += *value;
  EXPECT_EQ(sum, 500 * 500);
}

TEST(PDNamedDests, BecomeATreeThatLeadsToTheirPages) {
  PDTestOutput output;
  for (const auto& [count, leaves] : {std::pair(40, ""), {41, "20 21 "}, {0, ""}}) {
    output.OpenForWritingToMemory();
    ASSERT_TRUE(PDTestInput(MakeFivePages()).InsertPages(output, 1, 5));
    for (int i = count; i-- > 0;) ASSERT_TRUE(output.AddNamedDestXYZ("n" + std::to_string(i), i % 5, 1, i + 1, 0));
    EXPECT_FALSE(count && output.AddNamedDest("n0", 4, "Fit"));
    PDTestInput result(output.Save());
    ASSERT_EQ(result.GetCatalogValue()->Lookup("/Names") != nullptr, count > 0);
    std::string sizes;
    for (const PDValue& leaf : result[PDValue::OrNone(result.GetDestsNameTree())]["/Kids"])
      sizes += std::to_string(result[leaf]["/Names"].GetCount() / 2) + " ";
    EXPECT_EQ(sizes, leaves);
    for (int i = 0; i < count; ++i) {
      PDDestRef read;
      EXPECT_TRUE(PDFInput::ReadDestRef(read, *PDValue::NewString("n" + std::to_string(i)), result));
      EXPECT_EQ(read.dest.ToText(), std::to_string(i % 5) + " /XYZ 1 " + std::to_string(i + 1) + " null");
    }
  }
}

TEST(PDNamedDests, AreFoundInADirectTreeWithOneLimit) {
  PDTestInput input(MakeFivePages("/Names<</Dests<</Limits[(a)]/Names[(a)[7 0 R/Fit]]>>>>"));
  EXPECT_TRUE(input.LookupNamedDest("a"));
  EXPECT_FALSE(input.FindNamedDest("(a)"));
  EXPECT_TRUE((*input.GetCatalogValue())["/Names"]["/Dests"].IsReference());
}

TEST(PDNamedDests, AreImportedForCopiedPages) {
  PDTestOutput output;
  PDTestInput input(
      MakeFivePages("/Names<</Dests<</Kids[19 0 R]>>>>",
                    {"<</Names[(a)[7 0 R/Fit](b)<</D[11 0 R/FitH 5]>>(c)20 0 R]/Kids[19 0 R]>>", "[9 0 R/FitV 5]"}));
  ASSERT_TRUE(input.ExtractPages(output, 2, 3));
  input.ImportDestsNameTree(output);
  const PDValuePtr whole = input.FindNamedDest("<63>");
  EXPECT_TRUE(output.ImportNamedDest("d", input, whole.get(), true));
  EXPECT_FALSE(output.ImportNamedDest("d", input, whole.get(), true));
  PDTestInput result(output.Save());
  for (const auto& [name, page] : {std::pair("a", -1), {"b", 1}, {"c", 0}, {"d", 0}})
    EXPECT_EQ(result.GetNamedDestPage(name), page) << name;
  EXPECT_EQ(TextOf(*result.FindNamedDest("(c)")) + TextOf(*result.FindNamedDest("(d)")),
            "[R /XYZ null null null][R /FitV 5]");
}

}  // namespace

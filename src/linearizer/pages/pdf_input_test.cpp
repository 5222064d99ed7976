#include "linearizer/core/stream.h"
#include "linearizer/pages/font_obj.h"
#include "linearizer/pages/pages_test_tools.h"
#include "small_stack.h"

using testing::HasSubstr;

namespace {

using PDCopier = bool (PDFInput::*)(PDFile&, int64_t, int64_t);
constexpr PDCopier PDCopiers[] = {&PDFInput::InsertPages, &PDFInput::ExtractPages, &PDFInput::CopyPageTree};

size_t CountIn(const std::string& text, const std::string& part) {
  return (text.size() - Replaced(text, part, "").size()) / part.size();
}

std::string LookOfPages(const std::string& file, int first, int last) {
  const std::string range = " -f " + std::to_string(first) + " -l " + std::to_string(last);
  return RunOnFile("pdftotext" + range, file, "-") + RunOnFile("pdftoppm -cropbox -r 36" + range, file, "| cksum");
}

TEST(PDFInput, CopiesARangeOfPagesAndNothingElse) {
  const std::string source = MakeFivePages();
  for (const auto& [first, last] : {std::pair(2, 3), {1, 5}, {4, 9}, {1, 1}}) {
    const std::string look = LookOfPages(source, first, last);
    for (PDCopier copy : PDCopiers) {
      PDTestOutput output;
      PDTestInput input(source);
      ASSERT_TRUE((input.*copy)(output, first, last));
      const std::string file = output.Save();
      EXPECT_EQ(LookOfPages(file, 1, 9), look);
      EXPECT_EQ(CountIn(file, "(Page"), std::min(last, 5) - first + 1u);
      EXPECT_EQ(CountIn(file, "/Courier"), 1u);
      PDTestInput result(file);
      EXPECT_EQ(result.GetPageCount(), input.GetOutputPageList().GetCount());
      if (first != 2) continue;
      const PDValue& link = result[*result.GetPage(1)->Value()["/Annots"].FirstElement()];
      EXPECT_EQ(result.FindPageIndex(link["/Dest"].FirstElement()->GetReference()), 0);
    }
  }
}

TEST(PDFInput, CopiesAPageTwiceWithOneFont) {
  for (PDCopier copy : PDCopiers) {
    PDTestOutput output;
    PDTestInput input(MakeFivePages()), other(Replaced(MakeFivePages(), "(Page", "(Leaf"));
    ASSERT_TRUE((input.*copy)(output, 4, 4) && (other.*copy)(output, 4, 4) && (input.*copy)(output, 4, 4));
    const std::string file = output.Save();
    EXPECT_THAT(RunOnFile("pdftotext", file, "-"), testing::ContainsRegex("Page4.*Leaf4.*Page4"));
    EXPECT_EQ(CountIn(file, "/Courier"), 2u);  // one for each input
  }
}

TEST(PDFInput, TellsOfADamagedObjectButNotOfAMissingOne) {
  for (const bool isDamaged : {false, true}) {
    PDTestOutput output;
    PDTestInput input(
        MakePages(1, "0 0 9 9", "", "/Font<</F 6 0 R/G 99 0 R>>", "", {isDamaged ? "<</A b c>>" : "<<>>"}));
    EXPECT_TRUE(input.InsertPages(output, 1, 1));
    EXPECT_EQ(input.HasLostObjects(), isDamaged);
  }
}

TEST(PDFInput, CopiesToTheEnd) {
  PDTestOutput output;
  PDTestInput input(MakeFivePages());
  EXPECT_TRUE(input.ExtractPages(output, 1, PDFInput::ToTheEnd));
  EXPECT_EQ(output.GetPageCounter(), 0);
  EXPECT_TRUE(input.CopyPageTree(output, 4, PDFInput::ToTheEnd));
  EXPECT_FALSE(input.InsertPages(output, 6, PDFInput::ToTheEnd));
  EXPECT_EQ(PDTestInput(output.Save()).GetPageCount(), 2);
}

TEST(PDFInput, StampsAPageWhoseResourcesWereCopiedBefore) {
  for (PDCopier copy : PDCopiers) {
    PDTestOutput output;
    PDTestInput input(MakeFivePages(), &output);
    ASSERT_TRUE(input.InsertPages(output, 1, 1));
    PDFont font;
    font.Create("/S", "/Helvetica", output.NewObjectNumber());
    font.Write(output);
    PDPage* page = input.GetPage(1);
    page->AddResource("/Font", "/S", font.GetNumber());
    page->SetCropBox({0, 0, 150.5f, 100});
    PDStream stamp;
    stamp.AppendOp("BT /S 9 Tf 20 20 Td (Stamp) Tj ET");
    stamp.Write(output, page->AddContents(true));
    input.PurgeCache(false);
    ASSERT_TRUE((input.*copy)(output, 2, 2));
    const std::string file = output.Save();
    EXPECT_THAT(RunOnFile("pdftotext", file, "-"), testing::MatchesRegex("Page1\\s*Page2\\s*Stamp\\s*"));
    EXPECT_EQ(PDTestInput(file).GetPage(1)->GetTrimBox(), (PDRect{0, 0, 150.5f, 100}));
  }
}

TEST(PDFInput, FindsPagesAndWhatTheyInherit) {
  PDTestInput input(MakeFivePages());
  for (int index : {3, 4, 0, 1, 2, 2}) {
    PDPage* page = input.GetPage(index);
    EXPECT_EQ(page->GetNumber(), 7 + 2 * index);
    EXPECT_EQ(page->GetRotate(), index < 2 ? 0 : 90);
    EXPECT_EQ(page->GetArtBox(), (index < 2 ? PDRect{5, 5, 190, 90} : page->FindMediaBoxHolder()->GetMediaBox()));
    const PDPage* next = input.GetNextPage(*page);
    EXPECT_EQ(next ? next->GetNumber() : 0, index < 4 ? 9 + 2 * index : 0);
    input.PurgeCache(index % 2);
  }
  EXPECT_FALSE(input.GetPage(5));
  EXPECT_EQ(input.GetError(), 0);
}

TEST(PDFInput, KeepsWhatIsHotOrHeldWhenItPurges) {
  PDTestInput input(MakeFivePages());
  for (int number : {6, 6, 6, 8, 10}) input.GetObj(number);
  const PDObjRef held(&input, 8);
  EXPECT_EQ(input.PurgeCache(true), 1);
  EXPECT_TRUE(input.FindObj(6) && !input.FindObj(8) && !input.FindObj(10));
  EXPECT_THAT(held->GetData(), HasSubstr("Page1"));
  PDPage* resources = input.GetObj(5);
  input.ReleaseObj(resources, true);
  EXPECT_FALSE(resources || input.FindObj(6));
}

TEST(PDFInput, ReportsDamagedTreesAndEnds) {
  const std::pair<const char*, const char*> faults[] = {
      {"[11 0 R 13 0 R", "[11 0 R  2 0 R"}, {"[11 0 R 13 0 R", "[11 0 R 99 0 R"}, {"Kids[3 0 R", "Kids[2 0 R"}};
  for (const auto& [from, to] : faults)
    for (PDCopier copy : PDCopiers) {
      PDTestOutput output;
      EXPECT_FALSE((PDTestInput(Replaced(MakeFivePages(), from, to)).*copy)(output, 1, 5)) << to;
    }
  PDTestInput ring(Replaced(MakeFivePages(), "Pages/Parent 2 0 R/Count 2", "Pages/Parent 7 0 R/Count 2"));
  EXPECT_EQ(ring.GetObj(7)->GetUserUnit(), 1);
  EXPECT_FALSE(ring.GetObj(7)->FindResources());
}

TEST(PDFInput, CopiesChainsOfAnyLength) {
  constexpr int Length = 30'000;
  std::vector<std::string> chain;
  for (int i = 1; i < Length; ++i) chain.push_back((i % 2 ? "<</Next" : "<</Deeper") + Reference(6 + i) + ">>");
  chain.push_back("(the end)");
  RunOnSmallStack([&] {
    PDTestOutput output;
    PDTestInput input(MakePages(1, "0 0 9 9", "", "/Properties<</A 6 0 R>>", "", chain));
    ASSERT_TRUE(input.CopyPageTree(output) && output.Close());
    EXPECT_THAT(std::string(output.GetMemory()), HasSubstr("(the end)"));
  });
}

TEST(PDFInput, SharesWidthsAmongStoredFonts) {
  PDTestOutput output;
  output.SetWriteFontsDirectly(false);
  for (const char* rest :
       {"/ABCDEF+X/FirstChar 65/LastChar 67/Widths[1 0 3]", "/GHIJKL+X/FirstChar 66/LastChar 67/Widths[2.5 0]"}) {
    PDTestInput input(
        MakePages(1, "0 0 9 9", "", "/Font<</F 6 0 R>>", "", {"<</Type/Font/BaseFont" + std::string(rest) + ">>"}));
    ASSERT_TRUE(input.InsertPages(output, 1, 1));
  }
  PDTestInput result(output.Save());
  auto describe = [&](int page) {
    const PDValue& font = result[(*result.GetPage(page)->FindResources())["/Font"]["/F"]];
    return TextOf(font["/BaseFont"]) + TextOf(font["/Widths"]);
  };
  EXPECT_EQ(describe(0), "/ABCDEF+X[1 2.5 3]");
  EXPECT_THAT(describe(1), testing::MatchesRegex("/A[0-9a-fA-F]+\\+GHIJKL\\+X\\[2.5 3\\]"));
}

}  // namespace

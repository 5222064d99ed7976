#include "pdf/catalog/outline.h"

#include "pdf/catalog/action.h"
#include "pdf/object/make.h"
#include "pdf/write/write_test_tools.h"
#include "small_stack.h"

namespace PDF {
namespace {

COutlineItem* Add(COutline* parent, const char* title) {
  const auto item = BSE::MakeObject<COutlineItem>();
  item->SetTitle(title);
  return parent->AppendChild(item) ? item.Get() : nullptr;
}

// From the dictionaries: "2(a b-1(c))" has the counts too. Broken links show as "?".
std::string Describe(const CObjectPtr& node) {
  std::string text(node["Title"]->GetStringValue().GetView());
  if (!node["First"]) return node["Count"] || node["Last"] ? "?" : text;
  text += std::to_string(node["Count"]->GetIntegerValue());
  CObjectPtr previous;
  for (CObjectPtr child = node["First"]; child; previous = child, child = child["Next"])
    text += (previous ? " " : "(") + (child["Parent"] == node && child["Prev"] == previous ? Describe(child) : "?");
  return text + (node["Last"] == previous ? ")" : "?");
}

std::string DescribeFile(const std::string& file) { return Describe(CTestDocument(file).GetCatalog()["Outlines"]); }

std::string MakeOutlineFile() {
  CWrittenDocument document;
  AddPageWith(document, "");
  COutline* root = document.GetOutlines();
  COutlineItem *a = Add(root, "a"), *b = Add(root, "b");
  Add(root, "c")->SetAction(CreateGoToAction(MakeArray({document.GetPage(1), MakeName("Fit")})));
  Add(a, "a1");
  Add(Add(b, "b1"), "b11");
  b->SetOpen(false);
  return document.Save();
}

TEST(Outline, IsWrittenWithCountsAndLinks) {
  const std::string file = MakeOutlineFile();
  EXPECT_TRUE(IsSoundPDF(file));
  EXPECT_EQ(DescribeFile(file), "4(a1(a1) b-2(b11(b11)) c)");
  CTestDocument document(file);
  EXPECT_EQ(document.GetOutlines()->GetChild(CTextString("c"))->GetDest(document).GetPageNumber(document), 1);
}

TEST(Outline, ANewOneThatWasWrittenEarlyReachesTheCatalog) {
  CWrittenDocument document;
  AddPageWith(document, "");
  Add(document.GetOutlines(), "a");
  ASSERT_TRUE(document.GetOutlines()->UnloadChildren());
  EXPECT_EQ(DescribeFile(document.Save()), "1(a)");
}

TEST(Outline, NoChangeIsLost) {
  const std::pair<void (*)(COutline&), const char*> cases[] = {
      {[](COutline& root) { root.GetChildren()[1]->GetFirstChild()->GetFirstChild()->SetTitle("x"); },
       "4(a1(a1) b-2(b11(x)) c)"},
      {[](COutline& root) { root.GetChildren()[1]->SetOpen(true); }, "6(a1(a1) b2(b11(b11)) c)"},
      {[](COutline& root) { root.RemoveChild(2), root.RemoveChild(0); }, "1(b-2(b11(b11)))"},
      {[](COutline& root) { root.GetFirstChild()->RemoveChild(0); }, "3(a b-2(b11(b11)) c)"},
      {[](COutline& root) { root.GetFirstChild()->InsertChild(0, root.GetLastChild()); }, "4(a2(c a1) b-2(b11(b11)))"},
      {[](COutline& root) { EXPECT_FALSE(root.GetFirstChild()->GetFirstChild()->AppendChild(root.GetFirstChild())); },
       "4(a1(a1) b-2(b11(b11)) c)"},
      {[](COutline& root) {
         const COutlineItemPtr held = root.GetChildren()[1];
         held->SetTitle("y");
         EXPECT_TRUE(root.UnloadChildren());
         Add(&root, "d");
       },
       "5(a1(a1) y-2(b11(b11)) c d)"}};
  for (const auto& [change, expected] : cases) {
    CWrittenDocument document(MakeOutlineFile());
    change(*document.GetOutlines());
    EXPECT_EQ(DescribeFile(document.Save()), expected);
  }
}

TEST(Outline, RingsEndAndItemsMayOutliveTheDocument) {
  COutlineItemPtr first;
  {
    CTestDocument document(MakeFileWith(
        {"<</First 7 0 R>>", "<</Title(a)/Next 8 0 R/First 6 0 R>>", "<</Title(b)/Next 7 0 R/First 7 0 R>>"},
        "/Outlines 6 0 R"));
    ASSERT_EQ(document.GetOutlines()->GetChildren().size(), 2u);
    for (const COutlineItemPtr& item : document.GetOutlines()->GetChildren()) EXPECT_FALSE(item->GetFirstChild());
    first = document.GetOutlines()->GetFirstChild();
  }
  first->SetTitle("later");
}

TEST(Outline, SlowChainsNeedNoStack) {
  static constexpr int Length = 200000;
  RunOnSmallStack([] {
    CWrittenDocument written;
    AddPageWith(written, "");
    COutline* node = written.GetOutlines();
    for (int i = 0; i < Length; ++i) Add(written.GetOutlines(), "wide");
    for (int i = 0; i < Length; ++i) node = Add(node, "deep");
    CTestDocument document(written.Save());
    int depth = 0;
    for (node = document.GetOutlines(); (node = node->GetLastChild());) ++depth;
    EXPECT_EQ(depth, Length);
    EXPECT_EQ(document.GetOutlines()->ComputeCount(), 2 * Length);
  });
}

}  // namespace
}  // namespace PDF

/*
 * Opens small files that are put together as text and checks what the document makes of them, many
 * of them damaged: page trees with wrong counts or rings, unusable boxes, layer lists and wrapped
 * payloads. The helpers give objects fixed numbers, which the expected values refer to, and reduce
 * a document to a list that compares in one step. CTestDocument also gathers error codes, so a
 * test can check what was reported.
 */
#include "pdf/document/document_test_tools.h"
#include "pdf/file/error_codes.h"

namespace PDF {
namespace {

using testing::ElementsAre;

// A root with these entries, the pages 3 to 6, and further nodes from 7 on.
std::string MakeTree(const std::string& root, const std::vector<std::string>& nodes = {}) {
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R>>", "<<" + root + ">>"};
  objects.insert(objects.end(), 4, "<</Type/Page>>");
  for (const std::string& node : nodes) objects.push_back("<<" + node + ">>");
  return MakePDF(objects);
}

// Their object numbers; 0 for one that is missing.
std::vector<int> ListPages(CDocument& document) {
  std::vector<int> pages;
  // Goes by the count that the document reports, so a count that is too high shows up as zeros at
  // the end.
  for (int i = 1; i <= document.GetPageCount(); ++i) pages.push_back(document.GetPage(i)->GetObjNumber());
  return pages;
}

TEST(PageTree, FindsThePagesOfDamagedTrees) {
  const std::string both = "/Kids[7 0 R 8 0 R]", left = "/Kids[3 0 R 4 0 R]", right = "/Count 2/Kids[5 0 R 6 0 R]";
  // A believable count at the root decides: 3 lists three of the four pages, 5 gives a 0 for the
  // fifth. A missing or absurd one is replaced by what the tree holds, and wrong counts further
  // down lose no page. A node listed twice is entered once, which leaves two zeros, while a page
  // listed twice counts as two. Three kids for three pages don't mean a page each: one of them is
  // an empty node.
  const struct {
    const char* fault;
    std::string file;
    std::vector<int> pages;
  } cases[] = {
      {"none", MakeTree("/Count 4" + both, {"/Count 2" + left, right}), {3, 4, 5, 6}},
      {"no count at the root", MakeTree(both, {"/Count 2" + left, right}), {3, 4, 5, 6}},
      {"absurd count at the root", MakeTree("/Count 2147483646" + both, {"/Count 2" + left, right}), {3, 4, 5, 6}},
      {"the root counts too few", MakeTree("/Count 3" + both, {"/Count 2" + left, right}), {3, 4, 5}},
      {"the root counts too many", MakeTree("/Count 5" + both, {"/Count 2" + left, right}), {3, 4, 5, 6, 0}},
      {"no count inside", MakeTree("/Count 4" + both, {left, right}), {3, 4, 5, 6}},
      {"too few inside", MakeTree("/Count 4" + both, {"/Count 1" + left, right}), {3, 4, 5, 6}},
      {"too many inside", MakeTree("/Count 4" + both, {"/Count 3" + left, right}), {3, 4, 5, 6}},
      {"as many kids as pages", MakeTree("/Count 3/Kids[7 0 R 3 0 R 8 0 R]", {"/Count 0/Kids[]", right}), {3, 5, 6}},
      {"null kids, a page twice", MakeTree("/Count 2/Kids[null 3 0 R 99 0 R 3 0 R]"), {3, 3}},
      {"a node twice", MakeTree("/Count 4/Kids[7 0 R 7 0 R]", {right}), {5, 6, 0, 0}},
      {"a ring", MakeTree("/Count 2/Kids[7 0 R]", {"/Count 2/Kids[2 0 R 7 0 R 3 0 R]"}), {3, 0}},
      {"a page for a root", MakeTree("/Type/Page"), {2}},
  };
  for (const auto& c : cases) {
    CTestDocument document(c.file);
    EXPECT_EQ(ListPages(document), c.pages) << c.fault;
    // Each page that is not found must be reported once, and one that is found in spite of damage
    // not at all.
    EXPECT_EQ(std::ranges::count(document.codes, Code::NoSuchPage), std::ranges::count(c.pages, 0)) << c.fault;
  }
}

TEST(PageTree, APageThatNamesNoParentInheritsAllTheSame) {
  CTestDocument document(MakeTree("/Count 1/Kids[3 0 R]/MediaBox[0 0 30 40]"));
  BSE::CRect media;
  CPage(document.GetPage(1)).GetMediaBox(media);
  EXPECT_TRUE(media == BSE::CRect(0, 0, 30, 40));
}

TEST(PageTree, ReadsNoMoreForTheLastOfManyPagesThanForTheFirst) {
  constexpr int Count = 10000;
  CTestDocument document(MakePages(Count, "0 0 9 9", ""));
  struct : CFileEventListener {
    void OnLoadObject(CFile*, int, int) override { ++loads; }
    int loads = 0;
  } listener;
  document.GetFile()->AddListener(&listener);
  // The first page is object 5, so page 10000 is object 10004. It must be reached without loading
  // the pages before it.
  EXPECT_EQ(document.GetPage(Count)->GetObjNumber(), 4 + Count);
  EXPECT_LE(listener.loads, 2);

  for (int i = 1; i <= Count; ++i) ASSERT_EQ(CScopedPage(document.GetPage(i)).GetPageNumber(), i);
  EXPECT_LE(listener.loads, Count + 2);
  EXPECT_FALSE(document.FindSemanticObject(5)) << "pages don't stay in memory";
  // This page is fetched by its object number, so its place has to be worked out from the object.
  EXPECT_EQ(document.GetPageNumber(document[5004]), 5000);
  EXPECT_EQ(document.GetPageNumber(document[2]), 0);
}

TEST(PageTree, GrowsAtItsRightEdge) {
  CTestDocument document(MakeTree("/Type/Pages/Count 0/Kids[]"));
  std::vector<int> added;
  // One page more than 20 * 20: the root must end with a full kid of 400 pages and another for the
  // last page.
  for (int i = 0; i < 401; ++i) {
    CPage page = document.CreatePage();
    added.push_back(page->GetObjNumber());
    document.AddPage(page);
  }
  EXPECT_EQ(ListPages(document), added);
  EXPECT_EQ(document.GetCatalog()["Pages"]["Kids"]->GetSize(), 2);
  EXPECT_EQ(document.GetCatalog()["Pages"]["Kids"][0]["Count"]->GetIntegerValue(), 400);
}

TEST(PdfPage, InheritsAndMendsItsBoxes) {
  const BSE::CRect letter(0, 0, 612, 792), inherited(0, 0, 100, 100);
  // Swapped corners are put in order, and the crop box is cut to the media box: [-9 10 50 999]
  // becomes 0, 10, 50, 300. Arrays of the wrong length and empty boxes count as missing. A page
  // that is its own parent ends at the letter size, and a crop box outside the media box gives way
  // to it.
  const struct {
    const char* entries;
    BSE::CRect media, crop;
  } cases[] = {{"/Parent 2 0 R", inherited, inherited},
               {"/Parent 6 0 R", letter, letter},
               {"/MediaBox[200 300 0 0]/CropBox[-9 10 50 999]", {0, 0, 200, 300}, {0, 10, 50, 300}},
               {"/MediaBox[0 0 9]/CropBox[0 0 9 9 9]", letter, letter},
               {"/MediaBox[0 0 0 0]/CropBox[0 0 0 0]", letter, letter},
               {"/Parent 2 0 R/CropBox[200 200 300 300]/TrimBox[9 9 9 50]", inherited, inherited}};
  for (const auto& c : cases) {
    CTestDocument document(MakeFileWith({"<<" + std::string(c.entries) + ">>"}));
    const CPage page = document[6];
    BSE::CRect media, crop, trim;
    page.GetMediaBox(media);
    page.GetCropBox(crop);
    page.GetTrimBox(trim);
    EXPECT_TRUE(media == c.media && crop == c.crop && trim == c.crop) << c.entries;
  }
}

TEST(PdfPage, MapsRectanglesToTheViewAndBack) {
  CTestDocument document(MakeFileWith({"<</MediaBox[10 20 110 220]/Rotate -90>>"}));
  const BSE::CRect rect(10, 20, 40, 30);
  // The page is 100 wide and 200 high. At -90 it is 200 wide, and its lower left corner goes to
  // the lower right: x from 190 to 200, y from 0 to 30. One more quarter turn cancels the rotation
  // and leaves only the shift by 10 and 20.
  const BSE::CRect views[] = {{190, 0, 200, 30}, {0, 0, 30, 10}, {0, 70, 10, 100}, {70, 190, 100, 200}};
  for (int turns = 0; turns < 4; ++turns) {
    BSE::CRect view, back;
    CPage(document[6]).TransformRect(rect, view, false, nullptr, 90 * turns);
    CPage(document[6]).TransformRect(view, back, true, nullptr, 90 * turns);
    EXPECT_TRUE(view == views[turns] && back == rect) << turns;
  }
}

TEST(PdfPage, JoinsItsContents) {
  CTestDocument document(
      MakeFileWith({"<</Contents 7 0 R>>", "[8 0 R null 7 0 R [9 0 R] 8 0 R]", MakeStream("a"), MakeStream("b")}));
  // The null and the array's mention of itself add nothing, the nested array is read in place, and
  // stream 8 counts twice.
  EXPECT_EQ(ReadAll(CPage(document[6]).GetContents()), "a b a");
}

// The layers A to D are the objects 6 to 9; 10 is given.
std::string MakeLayers(const std::string& configuration, const std::string& object = "null") {
  return MakeFileWith(
      {"<</Name(A)/Usage<</Print<</PrintState/OFF>>>>>>", "<</Name(B)>>", "<</Name(C)>>", "<</Name(D)>>", object},
      "/OCProperties<</OCGs[6 0 R 7 0 R null 8 0 R 9 0 R]/D<<" + configuration + ">>>>");
}

// Name, level and "+" or "-" of each.
std::string ListLayers(const CDocument& document) {
  std::string list;
  for (int i = 0; COCG* layer = document.GetOcg(i); ++i)
    list += char(layer->GetName()[0]) + std::to_string(layer->GetLevel()) + (layer->GetVisible() ? "+ " : "- ");
  return list;
}

TEST(OptionalContent, ListsLayersAsTheConfigurationSays) {
  // In the second case B keeps its first place, the 5 is ignored, and OFF beats ON for C. In the
  // third, object 10 holds itself, and D changes places with A, which leaves B, C, A.
  const std::pair<const char*, const char*> cases[] = {
      {"", "A-1+ B-1+ C-1+ D-1+ "},
      {"/Order[7 0 R[(L)6 0 R 7 0 R]5]/BaseState/OFF/ON[6 0 R 8 0 R]/OFF[8 0 R]", "B0- L1+ A1+ C-1- D-1- "},
      {"/Order 10 0 R/OFF[9 0 R]", "D0- B-1+ C-1+ A-1+ "}};
  for (auto [configuration, list] : cases)
    EXPECT_EQ(ListLayers(CTestDocument(MakeLayers(configuration, "[10 0 R 9 0 R]"))), list);

  CTestDocument document(MakeLayers("/AS[<</Event/Print/Category[/Print]/OCGs[6 0 R 7 0 R]>>]"));
  document.ApplyOCGUsage(COptionalContent::View);
  // The usage entry is for printing, so viewing changes nothing. Printing then turns off A; B has
  // no usage and stays on.
  EXPECT_EQ(ListLayers(document), cases[0].second);
  document.ApplyOCGUsage(COptionalContent::Print);
  EXPECT_EQ(ListLayers(document), "A-1- B-1+ C-1+ D-1+ ");
}

TEST(OptionalContent, AppliesThePolicyOfAMembership) {
  // Whether it is visible under no policy, AnyOn, AllOn, AnyOff and AllOff. A and B are on.
  const std::pair<std::string, std::string> cases[] = {{"[6 0 R 7 0 R]", "11100"},
                                                       {"[6 0 R 8 0 R]", "11010"},
                                                       {"[8 0 R 9 0 R]", "00011"},
                                                       {" 8 0 R", "00011"},
                                                       {"[]", "11111"},
                                                       {"[1 0 R 8 0 R]", "11111"}};
  for (const auto& [groups, expected] : cases) {
    std::string visible;
    for (const char* policy : {" null", "/AnyOn", "/AllOn", "/AnyOff", "/AllOff"}) {
      // C and D are off. For A and C, no policy acts as AnyOn, so the row reads 1, 1, 0, 1, 0. The
      // catalog, object 1, is no layer and makes the content visible.
      CTestDocument document(MakeLayers("/OFF[8 0 R 9 0 R]", "<</Type/OCMD/OCGs" + groups + "/P" + policy + ">>"));
      visible += document.IsContentVisible(document[10]) ? '1' : '0';
    }
    EXPECT_EQ(visible, expected) << groups;
  }
}

TEST(PdfDocument, OpensWhatIsWrappedInIt) {
  auto wrap = [](const std::string& inner, const std::string& collection) {
    return MakeFileWith({"<</AFRelationship/EncryptedPayload/EF<</F 7 0 R>>>>", MakeStream(inner)},
                        "/Names<</EmbeddedFiles<</Names[(a)6 0 R]>>>>/AF[6 0 R]/Collection<<" + collection + ">>");
  };
  const std::string inner = MakePages(3, "0 0 9 9", "");
  // The outer file has one page and the payload three. The payload takes its place when D names it
  // or View is H. With D, a payload that can't be read leaves the outer file open.
  const struct {
    std::string file;
    int pages;
    bool isCollection;
  } cases[] = {{wrap(inner, ""), 1, true},
               {wrap(inner, "/D(a)"), 3, false},
               {wrap("text", "/D(a)"), 1, true},
               {wrap(inner, "/View/H"), 3, false}};
  for (const auto& c : cases) {
    CTestDocument document(c.file);
    EXPECT_EQ(document.GetPageCount(), c.pages);
    EXPECT_EQ(document.IsCollection(), c.isCollection);
    EXPECT_TRUE(document.Open(MakeInput(inner), CTextString()) && !document.IsCollection());
  }
  CTestDocument unreadable(wrap("text", "/View/H"));
  EXPECT_FALSE(unreadable.IsOpen());
  EXPECT_EQ(unreadable.codes.back(), Code::UnknownPayload);
}

TEST(PdfDocument, TellsThoseListenersThatItClosesWhichAreStillThere) {
  struct CListener : CDocumentEventListener {
    void OnClose(CDocument* document) override { pageCounts.push_back(document->GetPageCount()); }
    std::vector<int> pageCounts;
  } listener;
  {
    CTestDocument document(MakeFileWith({}));
    // Declared after the document, it is destroyed before it, so the document must have forgotten
    // it when it closes.
    CListener goneFirst;
    document.AddListener(&goneFirst);
    document.AddListener(&listener);
  }
  EXPECT_THAT(listener.pageCounts, ElementsAre(1));
  EXPECT_TRUE(listener.GetCallers().empty());
}

}  // namespace
}  // namespace PDF

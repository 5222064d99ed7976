/*
 * Builds or opens documents in memory and changes them; where a test saves, a second document
 * reads the bytes back, so that the checks fall on what was written. Page trees and name trees
 * grow in a similar way, and CheckTreeShape measures both, with counts just at and just above the
 * size at which a level must be added. Other tests watch what a change must leave alone, such as
 * older attachments, resources and private data.
 */
#include "doc/cms/lcms_profile.h"
#include "pdf/document/name_tree.h"
#include "pdf/document/output_name_tree.h"
#include "pdf/document/resources.h"
#include "pdf/write/write_test_tools.h"

namespace PDF {
namespace {

// The number of levels of nodes, which all leaves must share.
int CheckTreeShape(const CObjectPtr& node, int mostKids) {
  // A node without kids is a leaf and adds no level: a page, or a name tree node that holds its
  // names itself.
  const CObjectPtr kids = node["Kids"];
  if (!kids) return 0;
  EXPECT_LE(kids->GetSize(), mostKids);
  const int levels = CheckTreeShape(kids[0], mostKids);
  for (int i = 1; i < kids->GetSize(); ++i) EXPECT_EQ(CheckTreeShape(kids[i], mostKids), levels);
  return levels + 1;
}

TEST(NewDocument, GrowsABalancedPageTree) {
  // A node takes up to 20 kids: 20 pages fit below the root, the 21st needs a second level and the
  // 401st, 20 * 20 + 1, a third.
  for (const auto& [count, levels] : {std::pair(20, 1), {21, 2}, {401, 3}}) {
    CWrittenDocument document;
    for (int number = 1; number <= count; ++number) {
      ASSERT_TRUE(AddPageWith(document, "% " + std::to_string(number)));
      ASSERT_EQ(document.GetPageNumber(document.GetPage(number)), number);
      // Only the run of 401 pages reaches page 30 and commits. Its later pages go into a tree that
      // is written already, and the commit accounts for the second revision expected below.
      ASSERT_TRUE(number != 30 || document.Commit());
    }
    const std::string file = document.Save();
    EXPECT_TRUE(IsSoundPDF(file));
    CTestDocument read(file);
    EXPECT_EQ(CheckTreeShape(read.GetCatalog()["Pages"], 20), levels);
    EXPECT_TRUE(read.GetFile()->GetInfo()->IsDictionary());
    EXPECT_EQ(read.GetFile()->GetRevisionCount(), count > 30 ? 2 : 1);
    ASSERT_EQ(read.GetPageCount(), count);
    for (int number = 1; number <= count; ++number)
      ASSERT_EQ(ReadAll(read.GetPage(number).GetContents()), "% " + std::to_string(number));
  }
}

TEST(UpdatedDocument, NewPagesInheritNothing) {
  // Both strings have 16 characters, so the objects behind keep their offsets. The 19 pages and
  // the three new ones exceed the 20 that a node takes.
  CWrittenDocument document(Replaced(MakePages(19, "0 0 50 50", ""), "/Resources 4 0 R", "/Rotate 90      "));
  for (int i = 0; i < 3; ++i) ASSERT_TRUE(AddPageWith(document, "% new"));
  const std::string file = document.Save();
  EXPECT_TRUE(IsSoundPDF(file));
  CTestDocument read(file);
  ASSERT_EQ(read.GetPageCount(), 22);
  for (int number = 19; number <= 22; ++number) EXPECT_EQ(read.GetPage(number).GetRotate(), number == 19 ? 90 : 0);
}

TEST(UpdatedDocument, KeepsResourcesAddedToAPageThatUnloads) {
  CWrittenDocument document(MakePDF({"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                                     "<</Type/Page/Parent 2 0 R/Resources<</Font<</F1 4 0 R>>>>>>", "<<>>"}));
  CPage page = document.GetPage(1);
  CResources resources(page.GetResources(), page);
  page.Unload();
  EXPECT_EQ(page.GetPageNumber(), 1);
  // Object 4 is there already as F1 and keeps that name. The two new fonts take the lowest free
  // numbers, 0 and then 2.
  EXPECT_EQ(resources.AddFont(&document, document[4]), "F1");
  EXPECT_EQ(resources.AddFont(&document, MakeDictionary()), "F0");
  EXPECT_EQ(resources.AddFont(&document, MakeDictionary()), "F2");
  page.Unload();
  EXPECT_EQ(CTestDocument(document.Save()).GetPage(1).GetResources()["Font"]->GetSize(), 3);
}

TEST(DocumentVersion, RisesInTheCatalogOnceTheHeaderIsOut) {
  CWrittenDocument document({}, 0x1400);
  ASSERT_TRUE(AddPageWith(document, ""));
  document.AddExtension("ADBE", 1, 7, 3);
  document.AddExtension("ADBE", 1, 6, 2);
  const std::string file = document.Save();
  EXPECT_TRUE(file.starts_with("%PDF-1.4\n"));

  CDocument read;
  // Asked for before a file is open, the version must not stick: after opening, the 1.7 of the
  // file counts.
  read.GetVersion();
  ASSERT_TRUE(read.Open(MakeInput(file), {}));
  EXPECT_EQ(read.GetConformanceCode(), 0x1700);
  const CObjectPtr extension = read.GetCatalog()["Extensions"]["ADBE"];
  EXPECT_STREQ(extension["BaseVersion"]->GetName(), "1.7");
  EXPECT_EQ(extension["ExtensionLevel"]->GetIntegerValue(), 3);
}

TEST(OutputIntent, TakesWhatPdfAAllows) {
  const std::string rgb = DOC::ClcmsProfile::CreateSRGB().GetBytes();
  std::string version4 = rgb;
  // Byte 8 of an ICC header holds the major version of the profile.
  version4[8] = 4;
  const struct {
    int version;
    std::string profile;
    CDocument::EOutputIntentKind kind;
  } cases[] = {{0x1401, rgb, CDocument::RGBIntent},
               {0x1401, version4, CDocument::NoIntent},
               {0x1701, version4, CDocument::RGBIntent},
               {0x1701, DOC::ClcmsProfile::CreateSGray().GetBytes(), CDocument::NoIntent},
               {0x1701, "no profile", CDocument::NoIntent}};
  for (const auto& c : cases) {
    CWrittenDocument document({}, c.version);
    EXPECT_EQ(bool(document.CreateOutputIntent(MakeInput(c.profile).Get())), c.kind != CDocument::NoIntent);
    EXPECT_EQ(CTestDocument(document.Save()).GetOutputIntentKind(), c.kind);
  }
}

TEST(OutputNameTree, EveryKeyIsFoundAgain) {
  // Up to 64 entries stay in the root; the 65th brings kids, and entry 4097 a level between.
  for (const auto& [count, levels] : {std::pair(64, 0), {65, 1}, {64 * 64 + 1, 2}}) {
    CWrittenDocument document;
    COutputNameTree tree;
    for (int i = 0; i < count; ++i) tree.SetAt(std::to_string(i).c_str(), MakeInteger(i));
    const CObjectPtr root = tree.Serialize(&document);
    EXPECT_EQ(CheckTreeShape(root, 64), levels);
    EXPECT_FALSE(root["Limits"]);
    for (int i = 0; i < count; i += 8)
      ASSERT_EQ(FindNameTreeEntry(root, std::to_string(i).c_str())->GetIntegerValue(), i);
  }
}

TEST(OutputNameTree, EqualKeysGetTheFirstFreeVariant) {
  COutputNameTree tree;
  const auto add = [&] {
    CTextString key("Report");
    return tree.AddUnique(key, MakeInteger(1)) ? key : CTextString();
  };
  add();
  const CTextString first = add();
  for (int i = 1; i < 20000; ++i) add();  // minutes, if each began its search anew
  // The keys so far are the plain one, (0) as `first` and (1) to (19999) from the loop, which
  // leaves 20000 as the next.
  EXPECT_STREQ(add().GetUtf8(), "Report (20000)");
  tree.RemoveKey(first);
  // The number that the removal freed is handed out again before 20001.
  EXPECT_STREQ(add().GetUtf8(), "Report (0)");
}

TEST(OutputNameTree, OlderAttachmentsStay) {
  // Object 6 lists itself among its kids, so reading the old tree must cope with a ring. Object 7
  // holds the two old names.
  CWrittenDocument document(MakeFileWith({"<</Kids[6 0 R 7 0 R]>>", "<</Names[(Report) 1 (Report \\(0\\)) 2]>>"},
                                         "/Names<</EmbeddedFiles 6 0 R/Other 1>>"));
  CTextString key("Report");
  EXPECT_STREQ(key.GetUtf8(), "Report");
  ASSERT_TRUE(document.GetEmbeddedFileTree().AddUnique(key, MakeInteger(3)));
  EXPECT_STREQ(key.GetUtf8(), "Report (1)");
  document.SetModified();
  CTestDocument read(document.Save());
  EXPECT_EQ(read.GetEmbeddedFileTree().GetEntries().size(), 3u);
  EXPECT_EQ(read.GetCatalog()["Names"]->GetSize(), 2);
}

TEST(DocumentSave, PrivateDataOfAPageJoinsThatOfOthers) {
  for (const char* pieces : {"", "/PieceInfo 6 0 R", "/PieceInfo<</Other 7 0 R/Mine 8 0 R>>"}) {
    // Objects 6 to 8 are a PieceInfo of its own, the data of Other and an older value of Mine,
    // which the new 3 must replace.
    CWrittenDocument document(Replaced(MakeFileWith({"<</Other 7 0 R>>", "<</Private 1>>", "<</Private 2>>"}),
                                       "/Contents", pieces + std::string("/Contents")));
    document.GetPage(1).SetPieceInfoPrivate("Mine", MakeInteger(3));
    document.SetModified();
    CTestDocument saved(document.Save());
    EXPECT_EQ(saved.GetPage(1).GetPieceInfoPrivate("Mine")->GetIntegerValue(), 3) << pieces;
    EXPECT_EQ(saved.GetPage(1).GetPieceInfoPrivate("Other")->GetIntegerValue(), *pieces ? 1 : 0);
  }
}

}  // namespace
}  // namespace PDF

/*
 * Tests the copiers from end to end: small PDF files are put together as text, copied in memory,
 * opened again and examined object by object. MakeCopySource writes the source, and CopyOf runs
 * the whole copy and returns the bytes, or a text that is no PDF if the copy failed. Other tests
 * call single steps on a target of their own, to look at ranges, errors and forms. The last test
 * reads document parts and copies nothing.
 */
#include "edit/copy/context_document_copier.h"
#include "edit/copy/dpart.h"
#include "edit/copy/error_codes.h"
#include "edit/copy/traverser_non_rec.h"
#include "meta/pdf/metadata.h"
#include "pdf/write/write_test_tools.h"
#include "small_stack.h"

namespace PDF {
namespace {

// Object 1 is the catalog, 2 the root of the pages, 3 to 5 are the pages; the others follow from 6 on. The file has no
// cross references: it is searched.
std::string MakeCopySource(const std::string& catalog, const std::string& node, std::array<std::string, 3> pages,
                           const std::vector<std::string>& others = {}) {
  // An object's number is its place in this list plus one. The text in `node` goes into the root
  // of the pages, from which the pages inherit.
  std::vector<std::string> objects{"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                   "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]/MediaBox[0 0 9 9]" + node + ">>"};
  for (const std::string& page : pages) objects.push_back("<</Type/Page/Parent 2 0 R" + page + ">>");
  objects.insert(objects.end(), others.begin(), others.end());
  std::string file = "%PDF-1.4\n";
  for (size_t i = 0; i < objects.size(); ++i) file += std::to_string(i + 1) + " 0 obj\n" + objects[i] + "\nendobj\n";
  // Object 6 is the document information, so the first of `others` takes that role, and tests
  // without use for it pass an empty dictionary there. With no others the reference leads nowhere,
  // which in PDF means null.
  return file + "trailer<</Root 1 0 R/Info 6 0 R>>\n";
}

std::string CopyOf(CDocumentCopier& copier, const SCreateOptions& options = {}) {
  const CStreamPtr output = new BSE::CMemoryStream;
  return copier.CopyDocument(output, options) && output->Rewind() ? ReadAll(output) : "(not copied)";
}

std::string CopyOf(const std::string& file, int rotation = 0) {
  CTestDocument source(file);
  CDocumentCopier copier(&source, nullptr);
  copier.SetRotation(rotation);
  return CopyOf(copier);
}

TEST(DocumentCopier, PagesGetWhatTheyInherit) {
  const std::string file =
      MakeCopySource("", "/Rotate 90/Resources 6 0 R", {"", "/Rotate 0", "/Rotate 2147483647"}, {"<</Mark 1>>"});
  CTestDocument copy(CopyOf(file, 270));
  // Page 1 inherits 90, and 90 + 270 = 360 comes to 0, for which no entry is written. Page 2 has
  // its own 0, which beats the inherited 90 and gives 270. Page 3 shows that an angle near the
  // limit of int does not overflow.
  EXPECT_FALSE(copy.GetPage(1)["Rotate"]);
  EXPECT_EQ(copy.GetPage(2).GetRotate(), 270);
  EXPECT_EQ(copy.GetPage(3).GetRotate(), 37);
  EXPECT_EQ(copy.GetPage(1)["MediaBox"][2]->GetIntegerValue(), 9);
  // The resources stand in the root of the pages as a reference to object 6; the copy must hold
  // them in the page itself.
  EXPECT_TRUE(copy.GetPage(1)["Resources"]["Mark"] && !copy.GetPage(1)["Resources"]->IsIndirect());
}

TEST(DocumentCopier, RangeLeavesOtherPagesBehind) {
  // Objects 3 and 4 are copied, 5 is not. Object 7 is a thread whose ring has two beads, 8 on the
  // first page and 9 on the third, so the ring reaches beyond the range. The catalog's Node refers
  // to the root of the pages, a way by which the whole tree could slip in.
  CTestDocument source(
      MakeCopySource("/Outlines<</First<</Dest[5 0 R]>>>>/Threads[7 0 R]/Node 2 0 R", "/Note(secret)",
                     {"/Annots[<</Dest[4 0 R]>><</Dest[5 0 R]>>]/B[8 0 R]", "", "/Note(secret)"},
                     {"<<>>", "<</F 8 0 R>>", "<</T 7 0 R/N 9 0 R/P 3 0 R>>", "<</N 8 0 R/P 5 0 R>>"}));
  CWrittenDocument target({}, 0x1400);
  CDocumentCopier copier(&source, &target);
  // Opening a file without cross references may have reported something already; only the codes
  // from the calls below are to be compared.
  source.codes.clear();
  // Both calls return false, so the second is made too. The first has a first page below 1, the
  // other a last page before its first.
  EXPECT_FALSE(copier.CopyPages(0, 2) || copier.CopyPages(3, 2));
  EXPECT_THAT(source.codes, testing::ElementsAre(Code::BadCopyArgument, Code::BadCopyArgument));
  ASSERT_TRUE(copier.CopyPages(1, 2) && copier.CopyCatalog());
  const std::string saved = target.Save();
  // The word stands in the root of the pages and on page 3, neither of which may arrive.
  EXPECT_THAT(saved, testing::Not(testing::HasSubstr("secret")));
  EXPECT_TRUE(IsSoundPDF(saved));

  CTestDocument copy(saved);
  const CObjectPtr page = copy.GetPage(1), bead = page["B"][0];
  EXPECT_EQ(copy.GetPageNumber(page["Annots"][0]["Dest"][0]), 2);
  // Page 3 was not copied, so the link to it stays but its destination has null for the page.
  EXPECT_FALSE(page["Annots"][1]["Dest"][0]);
  // The bead reached from the page and the one reached from the thread must be one object, and its
  // ring of two must close.
  EXPECT_TRUE(bead == copy.GetCatalog()["Threads"][0]["F"] && bead["P"] == page && bead["N"]["N"] == bead);
  // The second bead belongs to page 3: it stays in the ring but loses its page.
  EXPECT_FALSE(bead["N"]["P"]);
}

TEST(DocumentCopier, OutlinesAndRingsAreLinkedAnew) {
  // The source is damaged on purpose. Outline item 8 has the root 7 as its first child, and 10,
  // the last item, points back to 8. Beads 13, 14 and 15 form no proper ring, since 15 returns to
  // 14 and not to 13.
  CTestDocument copy(
      CopyOf(MakeCopySource("/Outlines 7 0 R", "", {"/B[13 0 R]", "", ""},
                            {"<<>>", "<</First 8 0 R/Count 99>>", "<</Next 9 0 R/First 7 0 R/A<</Next<</S/Named>>>>>>",
                             "<</Next 10 0 R/First 11 0 R/Count -1>>", "<</Next 8 0 R/Title(last)>>",
                             "<</Next 12 0 R>>", "<<>>", "<</N 14 0 R>>", "<</N 15 0 R>>", "<</N 14 0 R>>"})));
  const CObjectPtr root = copy.GetCatalog()["Outlines"], first = root["First"], second = first["Next"];
  // The stored 99 is ignored. Three items show at the top level; the two below item 9 are not
  // counted, as its negative count marks it as closed, and it gets -2 itself.
  EXPECT_EQ(root["Count"]->GetIntegerValue(), 3);
  EXPECT_EQ(second["Count"]->GetIntegerValue(), -2);
  EXPECT_TRUE(root["Last"]["Title"] && root["Last"]["Prev"] == second && second["Last"]["Parent"] == second);
  // Next inside an action is no outline link and stays, whereas the links back to the root and to
  // the first item are dropped.
  EXPECT_TRUE(first["A"]["Next"] && !first["First"] && !root["Last"]["Next"]);
  const CObjectPtr bead = copy.GetPage(1)["B"][0];
  // Three steps lead back to the first bead, and its V is the last bead, though the source has no
  // V at all.
  EXPECT_TRUE(bead["N"]["N"]["N"] == bead && bead["V"] == bead["N"]["N"]);
}

TEST(DocumentCopier, ChainsOfAnyLengthArrive) {
  constexpr int Length = 10000;
  std::vector<std::string> objects{"<<>>"};
  const char* const keys[] = {"Next", "First", "K", "N"};
  // Makes four chains of 10000 objects, one for each key. The first starts at object 7: the list
  // then holds one entry, so the object being added is 7 and its link, size 1 + 7, names 8. The
  // last object of a chain has the name End in place of a link.
  for (const std::string key : keys)
    for (int i = 1; i <= Length; ++i)
      objects.push_back("<</" + key + (i < Length ? Reference(objects.size() + 7) : "/End") + ">>");
  // The chains start at 7, 10007, 20007 and 30007, each hung from the catalog entry whose copier
  // has to follow it.
  const std::string file =
      MakeCopySource("/OpenAction 7 0 R/Outlines" + Reference(7 + Length) + "/StructTreeRoot" +
                         Reference(7 + 2 * Length) + "/Threads[<</F" + Reference(7 + 3 * Length) + ">>]",
                     "", {}, objects);
  std::string saved;
  // A copier that called itself once for each link would run out of stack here.
  RunOnSmallStack([&] { saved = CopyOf(file); });
  CTestDocument copy(saved);
  const CObjectPtr& catalog = copy.GetCatalog();
  const CObjectPtr starts[] = {catalog["OpenAction"], catalog["Outlines"], catalog["StructTreeRoot"],
                               catalog["Threads"][0]["F"]};
  for (int i = 0; i < 4; ++i) {
    int length = 1;
    // The name End is no dictionary and stops the walk. Beads are closed to a ring when copied, so
    // their walk stops on coming back to the start. The start counts as 1.
    for (CObjectPtr link = starts[i][keys[i]]; link->IsDictionary() && link != starts[i]; link = link[keys[i]])
      ++length;
    EXPECT_EQ(length, Length) << keys[i];
  }

  struct : CObjectTraverserNonRec {
    CObjectPtr OnIndirect(const CObjectPtr& object) override {
      return ++count, CObjectTraverserNonRec::OnIndirect(object);
    }
    int count = 0;
  } counter;
  counter.Traverse(starts[3]);
  // The ring leads back to its start, yet each bead must be met just once.
  EXPECT_EQ(counter.count, Length);
}

TEST(DocumentCopier, ServesAgainAndLeavesTheSourceAlone) {
  CTestErrors errors;
  CDocumentCopier copier(&errors);
  std::string file = MakeCopySource("", "", {"/Note 7 0 R", "", ""}, {"<</Producer(old)/Title(kept)>>", "(text)"});
  // Position 7 is the 4 in %PDF-1.4, so the source claims version 1.7.
  ASSERT_TRUE(copier.OpenSource(MakeInput(file.replace(7, 1, "7")), {}));
  copier.SetInfo(u"Author", u"new");
  // The second round shows that closing the first target leaves the copier ready, with its version
  // and the given Author still in force.
  for (int round = 0; round < 2; ++round) {
    CTestDocument copy(CopyOf(copier));
    const CObjectPtr info = copy.GetFile()->GetInfo();
    EXPECT_EQ(copy.GetConformanceCode(), 0x1700);
    EXPECT_EQ(copy.GetPage(1)["Note"]->GetStringValue(), "text");
    // Title comes from the source and Author from SetInfo. The old Producer must not survive, as
    // CopyMetadata clears it for the target to set its own.
    EXPECT_TRUE(info["Title"] && info["Author"] && info["Producer"]->GetStringValue() != "old");
  }
  EXPECT_EQ(copier.GetSourceFile()->GetInfo()["Producer"]->GetStringValue(), "old");
}

TEST(DocumentCopier, KeepsEncryptionWhenAsked) {
  CWrittenDocument written(
      {.userPassword = CTextString("pw"), .permissions = 0x14, .stringMethod = "AESV2", .streamMethod = "AESV2"});
  ASSERT_TRUE(AddPageWith(written, "0 0 m"));
  CDocumentCopier copier(nullptr);
  ASSERT_TRUE(copier.OpenSource(MakeInput(written.Save()), CTextString("pw")));
  // Without options the copy is not encrypted, even though the source is.
  EXPECT_FALSE(CTestDocument(CopyOf(copier)).IsEncrypted());
  CWrittenDocument copy(
      CopyOf(copier, {.userPassword = CTextString("new"), .permissions = CDocumentCopier::SourcePermissions}), "new");
  // Only the bits in the mask are compared; the 0x14 comes from the source, as the options ask for
  // its permissions.
  EXPECT_EQ(copy.GetFile()->GetEncrypt()["P"]->GetIntegerValue() & 0xF3C, 0x14);
  // The options name no method, so this one was taken from the source too.
  EXPECT_TRUE(EqualsName(copy.GetFile()->GetEncrypt()["CF"]["StdCF"]["CFM"], "AESV2"));
  EXPECT_EQ(ReadAll(copy.GetPage(1).GetContents()), "0 0 m");
}

TEST(DocumentCopier, APacketThatCannotBeReadGoesAlongAsItIs) {
  // The bare ampersand and the element left open make this invalid as XML.
  const std::string packet = "<x:xmpmeta>Rights & duties";
  CTestDocument copy(CopyOf(MakeCopySource("/Metadata 7 0 R", "", {}, {"<<>>", MakeStream(packet, "/Type/Metadata")})));
  EXPECT_EQ(ReadAll(copy.GetMetadataStream()->OnGetDecodedStream()), packet);
}

TEST(DocumentCopier, PdfATargetTakesTheGivenPacket) {
  CTestDocument source(MakeCopySource("", "", {}));
  CDocumentCopier copier(&source, nullptr);
  CConformance level;
  level.SetPdfA(2, CConformance::LevelU);
  copier.GetTargetDocument()->SetConformance(level);
  // A refused packet must not stand in the way of the one given next.
  EXPECT_FALSE(copier.SetMetadata(MakeInput("no XML")));
  ASSERT_TRUE(copier.SetMetadata(
      MakeInput("<rdf:RDF xmlns:rdf='http://www.w3.org/1999/02/22-rdf-syntax-ns#'><rdf:Description rdf:about='' "
                "xmlns:pdf='http://ns.adobe.com/pdf/1.3/' pdf:Keywords='given'/></rdf:RDF>")));
  CTestDocument copy(CopyOf(copier));
  // The source is an ordinary PDF 1.4, and its version must not replace the PDF/A conformance set
  // on the target.
  EXPECT_EQ(copy.GetConformanceCode(), level.GetCode());
  EXPECT_THAT(ReadAll(copy.GetMetadataStream()->OnGetDecodedStream()), testing::HasSubstr("given"));
  // CopyDocument has closed the target by now, but the pool stays until the copier itself is
  // closed.
  EXPECT_TRUE(copier.GetSchemaPool());
}

TEST(DocumentCopier, PagesBecomeForms) {
  CTestDocument source(
      MakeCopySource("", "", {"/Contents 7 0 R", "", ""}, {"<<>>", "<</Length 5>>stream\n0 0 m\nendstream"}));
  CWrittenDocument target;
  CDocumentCopier copier(&source, &target);
  copier.SetPagesAsForms(true);
  ASSERT_TRUE(copier.CopyPages(1, 1));
  // Object 3 is the first page, and the form is registered as its copy, while the target still has
  // no pages.
  const CObjectPtr form = target.GetFile()->GetCopiedObject(source.GetFile(), 3);
  EXPECT_TRUE(EqualsName(form["Subtype"], "Form") && target.GetPageCount() == 0);
  EXPECT_EQ(ReadAll(form->OnGetDecodedStream()), "0 0 m");
}

TEST(DocumentCopier, ObjectsAreFilledWithTheFirstContextThatTheyGet) {
  struct CRecorder : CContextDocumentCopierNonRec {
    using CContextDocumentCopierNonRec::CContextDocumentCopierNonRec;
    void OnFill(const CObjectPtr& source, const CObjectPtr& copy) override {
      // GetContext is asked while the object is being filled, so this records whether
      // ProcessPending restored a type for it.
      filled.emplace_back(source->GetObjNumber(), GetContext() != nullptr);
      CContextDocumentCopierNonRec::OnFill(source, copy);
    }
    std::vector<std::pair<int, bool>> filled;
  };
  // Group gives object 7 a type. In it, Unknown is a key without a type in the schema, so 8 and 9
  // are first reached without a context; CS then reaches 9 with one.
  CTestDocument source(
      MakeCopySource("", "", {"/Group 7 0 R", "", ""},
                     {"<<>>", "<</S/Transparency/Unknown[8 0 R 9 0 R]/CS 9 0 R>>", "<<>>", "/DeviceRGB"}));
  CRecorder copier(&source, nullptr);
  CopyOf(copier);
  // Object 9 gets its context in time, since it is still waiting when CS is met, and it is filled
  // before 8, which has none.
  EXPECT_THAT(copier.filled, testing::ElementsAre(std::pair(7, true), std::pair(9, true), std::pair(8, false)));
}

TEST(DocumentParts, AreReadInOrderAndWithoutRings) {
  // Node 7 lists itself among its own parts next to 8, a ring that the reader has to break. Object
  // 9 stands in a second inner array but is a child of the same node.
  CTestDocument document(MakeCopySource("/DPartRoot<</DPartRootNode 7 0 R/NodeNameList[/All/Letter]/RecordLevel 1>>",
                                        "", {},
                                        {"<<>>", "<</DParts[[8 0 R 7 0 R][9 0 R]]/Start 3 0 R>>",
                                         "<</Start 3 0 R/End 4 0 R>>", "<</Start 5 0 R/DPM<<>>>>"}));
  CDPartRoot* root = document.GetDocumentParts();
  // Two children remain, 8 and 9, with the reference of 7 to itself left out.
  ASSERT_TRUE(root && root->GetChildren().size() == 2);
  EXPECT_TRUE(root->GetRecordLevel() == 1 && root->GetNodeNames().size() == 2 && root->GetStartPageNumber() == 0);
  EXPECT_EQ(root->GetChildren()[0]->GetEndPageNumber(), 2);
  // Node 9 has no End, so its Start, the third page, decides the end.
  EXPECT_EQ(root->GetChildren()[1]->GetEndPageNumber(), 3);
  // A catalog without DPartRoot gives null.
  EXPECT_FALSE(CTestDocument(MakeCopySource("", "", {})).GetDocumentParts());
}

}  // namespace
}  // namespace PDF

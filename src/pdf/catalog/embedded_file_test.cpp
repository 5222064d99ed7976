/*
 * Checks how files are attached to documents, listed and announced as invoices. Many tests build a
 * file from a string, add it to a written document, save that and open the saved bytes again, so
 * that what they compare has gone through the writer and the parser. Others start from
 * hand-written objects, of which the first has the number 6. ListFiles turns the document's list
 * into one string, which shows names, data and order in a single comparison.
 */
#include "pdf/catalog/embedded_file.h"

#include "pdf/catalog/file_spec.h"
#include "pdf/catalog/invoice.h"
#include "pdf/object/make.h"
#include "pdf/write/write_test_tools.h"

namespace PDF {
namespace {

using testing::HasSubstr;

constexpr int PdfA3 = 0x1711;

std::string Utf8(const BSE::CWString& text) { return std::string(BSE::WideToUtf8(text.GetView()).GetView()); }

BSE::CObjectPtr<CEmbeddedFile> MakeFile(const char16_t* name, const std::string& data, int page = -1) {
  return CreateEmbeddedFile(MakeInput(data).Get(), {.fileName = name, .associatedPage = page});
}

// "name=data" for each, in the order of the document's list.
std::string ListFiles(CDocument& document) {
  std::string text;
  for (int i = 0; i < document.GetEmbeddedFileCount(); ++i) {
    CEmbeddedFile file;
    EXPECT_TRUE(file.Load(document.GetEmbeddedFile(i), &document));
    text += Utf8(file.GetFileName()) + "=" + ReadAll(file.GetStream()) + " ";
  }
  return text;
}

TEST(FileSpec, NamesAreReadAndResolved) {
  const CFileSpec base(u"/top/forms/a.fdf", nullptr);
  // The base lies in /top/forms, so "../b.pdf" becomes /top/b.pdf. In the second case "F" is
  // absolute and stays, while "UF" is resolved and is the one that counts. A URL with its scheme
  // stays as it is. The unknown file system and the empty dictionary give no name.
  const std::pair<const char*, const char*> cases[] = {{"(../b.pdf)", "/top/b.pdf"},
                                                       {"<</F(/abs.pdf)/UF(b.pdf)>>", "/top/forms/b.pdf"},
                                                       {"<</FS/URL/F(http://host/b.pdf)>>", "http://host/b.pdf"},
                                                       {"<</FS/NFS/F(b.pdf)>>", ""},
                                                       {"<<>>", ""}};
  for (const auto& [object, expected] : cases) {
    CTestDocument document(MakeFileWith({object}));
    CFileSpec spec(document[6]);
    spec.ResolveAllAgainstBase(base);
    BSE::CWString name;
    EXPECT_EQ(spec.GetFileName(name), *expected != 0) << object;
    EXPECT_EQ(Utf8(name), expected);
  }
  EXPECT_EQ(CFileSpec(u"я.pdf", nullptr)["F"]->GetStringValue(), "?.pdf");
  EXPECT_TRUE(IsURLFileSpec(CFileSpec(u"http://host/", nullptr)));
  EXPECT_FALSE(CFileSpec(u"a", "DOS"));
}

TEST(EmbeddedFile, AttachmentsJoinThoseThatAreThere) {
  CWrittenDocument first;
  AddPageWith(first, "");
  const auto file = MakeFile(u"ü.txt", "one");
  // The same object is added twice on purpose: both calls succeed, but the saved list shows
  // "ü.txt=one" once.
  ASSERT_TRUE(first.AddEmbeddedFile(file) && first.AddEmbeddedFile(file));
  CWrittenDocument second(first.Save());
  ASSERT_TRUE(second.AddEmbeddedFile(MakeFile(u"ü.txt", "two")) && second.AddEmbeddedFile(MakeFile(u"a.txt", "three")));
  // The date is set after the file was attached, so Serialize must carry it into the specification
  // that the document already has.
  CEmbeddedFile old;
  ASSERT_TRUE(old.Load(second.FindEmbeddedFile(CTextString("ü.txt")), &second));
  BSE::CDate date;
  date.Parse("D:20010203", BSE::eDateFormatPDF);
  old.SetCreationDate(date);
  ASSERT_TRUE(old.Serialize(&second));

  const std::string saved = second.Save();
  CTestDocument document(saved);
  EXPECT_EQ(ListFiles(document), "a.txt=three ü.txt=one ü.txt=two ");
  const CTestFolder folder;
  const std::string path = folder.Write("a.pdf", saved);
  EXPECT_THAT(RunTool("pdfdetach -list " + path), HasSubstr("3 embedded files"));
  EXPECT_THAT(RunTool("qpdf --list-attachments --verbose " + path), HasSubstr("creation date: D:20010203"));
}

// The specification has no number of its own, as it stands directly inside the name tree; its
// stream is object 6.
std::string MakeFileWithDirectSpec() {
  return MakeFileWith({"<</Length 3>>stream\none\nendstream"},
                      "/Names<</EmbeddedFiles<</Names[(a)<</F(a.txt)/EF<</F 6 0 R>>>>]>>>>");
}

TEST(EmbeddedFile, AChangeToASpecificationWithinTheTreeIsSaved) {
  CWrittenDocument document(MakeFileWithDirectSpec());
  CEmbeddedFile file;
  ASSERT_TRUE(file.Load(document.FindEmbeddedFile("a"), &document));
  // The catalog is unloaded between loading and changing the file; the new data must still end up
  // in the saved tree.
  document.GetCatalog()->Unload();
  file.SetStream(MakeInput("two"));
  ASSERT_TRUE(file.Serialize(&document));
  CTestDocument saved(document.Save());
  EXPECT_EQ(ListFiles(saved), "a.txt=two ");
}

TEST(EmbeddedFile, ListingThemLeavesThePagesThatAreInUse) {
  CTestDocument document(MakeFileWithDirectSpec());
  // The page is held while ListFiles runs, since building the list reads the pages too and must
  // not release one that is in use.
  const CPage page = document.GetPage(1);
  EXPECT_EQ(ListFiles(document), "a.txt=one ");
  EXPECT_TRUE(page.GetSemanticPage());  // which holds its annotations
}

TEST(EmbeddedFile, AssociationDependsOnTheVersion) {
  // The document has one page, so page 5 is refused and nothing is added. Without a page, the file
  // is listed in the catalog's "AF" for PdfA3 but not for 0x2000; with page 1 it is listed in that
  // of the page.
  const struct {
    int version, page;
    bool isAdded;
    int inCatalog, inPage;
  } cases[] = {{0x1700, 0, true, 0, 0},
               {PdfA3, -1, true, 1, 0},
               {0x2000, -1, true, 0, 0},
               {0x2000, 1, true, 0, 1},
               {0x2000, 5, false, 0, 0}};
  for (const auto& [version, page, isAdded, inCatalog, inPage] : cases) {
    CWrittenDocument written({}, version);
    AddPageWith(written, "");
    EXPECT_EQ(written.AddEmbeddedFile(MakeFile(u"a", "data", page)), isAdded);
    CTestDocument document(written.Save());
    EXPECT_EQ(document.GetCatalog()["AF"]->GetSize(), inCatalog) << version << " " << page;
    EXPECT_EQ(document.GetPage(1)["AF"]->GetSize(), inPage) << version << " " << page;
  }
}

TEST(EmbeddedFile, CollectionsChooseTheOrder) {
  auto spec = [](const char* name, int rank) {
    return "<</F(" + std::string(name) + ")/EF<</F 9 0 R>>/CI<</Rank " + std::to_string(rank) + ">>>>";
  };
  // File 6 is listed under two keys but must appear once. Ranks compare as numbers: as text, "10"
  // would come before "9" and put a first. b and c share rank 9, so the name decides, and the
  // descending order turns that tie around as well.
  const std::pair<std::string, const char*> cases[] = {
      {"", "a= b= c= "},
      {"/Collection<</Schema<</Rank<</Subtype/N>>>>/Sort<</S/Rank>>>>", "b= c= a= "},
      {"/Collection<</Schema<</Rank<</Subtype/N>>>>/Sort<</S[/Rank]/A[false]>>>>", "a= c= b= "}};
  for (const auto& [collection, expected] : cases) {
    CTestDocument document(
        MakeFileWith({spec("c", 9), spec("a", 10), spec("b", 9), MakeStream("")},
                     collection + "/Names<</EmbeddedFiles<</Names[(1)6 0 R(2)7 0 R(3)8 0 R(4)6 0 R]>>>>"));
    EXPECT_EQ(ListFiles(document), expected);
  }
}

// The prefix "a" and the default namespace stand where "rsm" and "ram" are usual, so recognition
// has to go by namespace and not by prefix.
std::string MakeInvoice(const std::string& guideline) {
  return "<a:CrossIndustryInvoice xmlns:a='urn:un:unece:uncefact:data:standard:CrossIndustryInvoice:100' "
         "xmlns='urn:un:unece:uncefact:data:standard:ReusableAggregateBusinessInformationEntity:100'>"
         "<a:ExchangedDocumentContext><GuidelineSpecifiedDocumentContextParameter><ID>" +
         guideline +
         "</ID></GuidelineSpecifiedDocumentContextParameter></a:ExchangedDocumentContext></a:CrossIndustryInvoice>";
}

TEST(Invoice, IsNamedAndAnnouncedByItsProfile) {
  const std::string old =
      "<Doc xmlns='urn:ferd:CrossIndustryDocument:invoice:1p0'><SpecifiedExchangedDocumentContext>"
      "<GuidelineSpecifiedDocumentContextParameter><ID>  urn:ferd:CrossIndustryDocument:invoice:1p0:comfort\n</ID>"
      "</GuidelineSpecifiedDocumentContextParameter></SpecifiedExchangedDocumentContext></Doc>";
  const std::string core = "urn:cen.eu:en16931:2017";
  // "zf" leaves Factur-X out, so the EN 16931 identifier becomes the later ZUGFeRD with the name
  // factur-x.xml, whereas "zf20en" pins it to 2.0. An unknown identifier passes when the allowed
  // set holds a single profile, here BASIC WL.
  const struct {
    std::string xml;
    const char *allowed, *fileName, *announced;
  } cases[] = {
      {old, "zf", "ZUGFeRD-invoice.xml", "COMFORT"},
      {MakeInvoice(core), "zf", "factur-x.xml", "EN 16931"},
      {MakeInvoice(core), "zf20en", "zugferd-invoice.xml", "2p0"},
      {MakeInvoice("unknown"), "fx1bwl", "factur-x.xml", "BASIC WL"},
      {MakeInvoice(core + "#compliant#urn:xoev-de:kosit:standard:xrechnung_2.3"), "zf", "xrechnung.xml", "2.3"}};
  for (const auto& [xml, allowed, fileName, announced] : cases) {
    CWrittenDocument written({}, PdfA3);
    AddPageWith(written, "");
    ASSERT_TRUE(written.AddInvoice(ParseInvoiceProfile(allowed), MakeFile(u"", xml), nullptr)) << announced;
    CTestDocument document(written.Save());
    EXPECT_EQ(ListFiles(document), fileName + ("=" + xml) + " ");
    EXPECT_EQ(document.GetCatalog()["AF"][0], document.GetEmbeddedFile(0));
    EXPECT_THAT(ReadAll(document.GetMetadataStream()->OnGetDecodedStream()),
                testing::AllOf(HasSubstr(">" + std::string(announced) + "<"), HasSubstr("pdfaSchema:namespaceURI")));
  }
}

TEST(Invoice, RefusalsSayWhy) {
  // The cases follow the order of the checks: version, recognition, match with the allowed set,
  // choice of a single profile. The last identifier ends in a space and so is unknown; with "fx"
  // five profiles remain, and none can be chosen. These refusals come before the file is attached,
  // so the list stays empty.
  const struct {
    int version;
    std::string xml;
    const char* reason;
  } cases[] = {{0x1700, MakeInvoice("urn:factur-x.eu:1p0:minimum"), "only supported with PDF/A-3"},
               {PdfA3, "<other/>", "not a valid invoice"},
               {PdfA3, "no XML", "not a valid invoice"},
               {PdfA3, MakeInvoice("urn:zugferd.de:2p0:basicwl"), "conflicts"},
               {PdfA3, MakeInvoice("urn:factur-x.eu:1p0:minimum "), "Unable to determine"}};
  for (const auto& [version, xml, reason] : cases) {
    CWrittenDocument document({}, version);
    EXPECT_FALSE(document.AddInvoice(ParseInvoiceProfile("fx"), MakeFile(u"", xml), nullptr));
    BSE::WChar message[200] = {};
    BSE::GetLastError()->GetMessage(message, std::size(message));
    EXPECT_THAT(Utf8(message), HasSubstr(reason));
    EXPECT_EQ(document.GetEmbeddedFileCount(), 0);
  }
}

}  // namespace
}  // namespace PDF

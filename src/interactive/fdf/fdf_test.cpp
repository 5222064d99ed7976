/*
 * Tests the opening, merging and exporting of FDF files on small documents that are put together
 * as text. MakeFDF and MakeNotedPDF number their objects in order, and the references in the tests
 * count on that order. Merging is tested through CDocument::Open, exporting by writing a file,
 * closing it and opening the result again. ListContents turns an array of annotations into one
 * string to compare.
 */
#include <sys/stat.h>

#include "interactive/fdf/merger.h"
#include "pdf/file/error_codes.h"
#include "pdf/write/write_test_tools.h"

namespace FDF {
namespace {

// The objects have the numbers from 2 on.
std::string MakeFDF(const std::string& entries, const std::vector<std::string>& objects = {}) {
  // The leading junk shows that the header need not stand at the very start.
  std::string file = "junk\n%FDF-1.2\n1 0 obj<</FDF<<" + entries + ">>>>endobj\n";
  for (size_t i = 0; i < objects.size(); ++i) file += std::to_string(i + 2) + " 0 obj" + objects[i] + "endobj\n";
  return file + "trailer<</Root 1 0 R>>\n%%EOF\n";
}

// Two pages, of which the first has the objects from 5 on as its annotations.
std::string MakeNotedPDF(const std::vector<std::string>& annotations, const std::string& catalog = "") {
  std::vector<std::string> objects = {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                      "<</Type/Pages/Count 2/Kids[3 0 R 4 0 R]/MediaBox[0 0 99 99]>>",
                                      "<</Type/Page/Parent 2 0 R/Annots[", "<</Type/Page/Parent 2 0 R>>"};
  // The annotation at index 0 is object 5, so index 4 is object 9, to which the form in the first
  // test refers.
  for (size_t i = 0; i < annotations.size(); ++i) objects[2] += Reference(5 + i);
  objects[2] += "]>>";
  objects.insert(objects.end(), annotations.begin(), annotations.end());
  return MakePDF(objects);
}

std::string ListContents(const PDF::CObjectPtr& annotations) {
  std::string list;
  for (int i = 0; i < annotations->GetSize(); ++i)
    (list += annotations[i]["Contents"]->GetStringValue().GetView()) += ' ';
  return list;
}

// A replaces oldA, as the name <FEFF0061> is also a, and popA takes the slot of oldPopA. B has no
// pop-up, so oldPopB goes without a successor. C has a new name and no Page, which counts as page
// 0, so it goes to the end with popC. The first Ink lands on the second page; the one for page 7
// is dropped.
TEST(FDF, AnnotationsReplaceTheirNamesakesAndPopupsFollow) {
  const std::string pdf =
      MakeNotedPDF({"<</Subtype/Text/NM(a)/Popup 6 0 R/Contents(oldA)>>", "<</Subtype/Popup/Contents(oldPopA)>>",
                    "<</Subtype/Text/NM(b)/Popup 8 0 R/Contents(oldB)>>", "<</Subtype/Popup/Contents(oldPopB)>>",
                    "<</Subtype/Widget/FT/Sig/T(signature)/Contents(field)>>"},
                   "/AcroForm<</Fields[9 0 R]>>");
  const std::string fdf =
      MakeFDF("/Annots[3 0 R 2 0 R 4 0 R 5 0 R<</Subtype/Ink/Page 1/Contents(second)>><</Subtype/Ink/Page 7>>]",
              {"<</Subtype/Text/Page 0/NM<FEFF0061>/Popup 3 0 R/Contents(A)>>",
               "<</Subtype/Popup/Page 0/Contents(popA)>>", "<</Subtype/Text/NM(c)/Popup 6 0 R/Contents(C)>>",
               "<</Subtype/Text/NM(b)/Contents(B)>>", "<</Subtype/Popup/Contents(popC)>>"});
  PDF::CDocument document;
  ASSERT_TRUE(document.Open(PDF::MakeInput(pdf), PDF::MakeInput(fdf), {}));
  EXPECT_TRUE(document.IsModified() && document.GetPageCount() == 2);
  const PDF::CObjectPtr page = document.GetPage(1), annotations = page["Annots"];
  EXPECT_EQ(ListContents(annotations), "A popA B field C popC ");
  EXPECT_EQ(ListContents(document.GetPage(2)["Annots"]), "second ");
  EXPECT_TRUE(annotations[1]["P"] == page && !annotations[1]["Page"]);
  // The form and the page still share one object for the field.
  EXPECT_TRUE(document.GetCatalog()["AcroForm"]["Fields"][0] == annotations[3]);
}

TEST(FDF, OpensOnlyThePDFThatItNames) {
  const CTestFolder folder;
  const std::string beside = folder.Write("beside.pdf", MakeNotedPDF({}));
  // Opening a pipe that has no writer would wait for ever, so the test would hang if pipes were
  // not turned away.
  ASSERT_EQ(mkfifo((beside + ".pipe").c_str(), 0600), 0);
  // Relative names count from the folder of data.fdf, and that file may not name itself.
  const std::pair<const char*, bool> cases[] = {{"/F(beside.pdf)", true},
                                                {"/F<</UF(beside.pdf)>>", true},
                                                {"/F(data.fdf)", false},
                                                {"/F(missing.pdf)", false},
                                                {"/F(/dev/zero)", false},
                                                {"/F(beside.pdf.pipe)", false},
                                                {"", false}};
  for (const auto& [entry, opens] : cases) {
    const std::string path = folder.Write("data.fdf", MakeFDF(entry));
    PDF::CDocument document;
    EXPECT_EQ(document.Open(BSE::MakeObject<BSE::CFileStream>(path.c_str(), BSE::CFileStream::ForReading), {}), opens)
        << entry;
    // On success the document bears the name as the FDF file writes it, without the folder.
    EXPECT_STREQ(document.GetFile()->GetFileName(), opens ? "beside.pdf" : nullptr);
  }
}

TEST(FDF, NeedsHeaderAndRoot) {
  // The first is a PDF file, whose header is not that of FDF; the second has no trailer to name
  // its root.
  const std::pair<std::string, unsigned> cases[] = {{MakeNotedPDF({}), PDF::Code::NoHeader},
                                                    {"%FDF-1.2\n1 0 obj<</FDF<<>>>>endobj\n", PDF::Code::NoRoot}};
  for (const auto& [text, code] : cases) {
    PDF::CTestErrors errors;
    EXPECT_FALSE(CFile(&errors).Open(PDF::MakeInput(text)));
    EXPECT_EQ(errors.codes.back(), code);
  }
}

TEST(FDF, MarkupAnnotationsAreExported) {
  PDF::CTestDocument document(MakeNotedPDF({"<</Subtype/Text/P 3 0 R/AP<<>>/Popup 6 0 R/Contents(note)/Own<</P 1>>>>",
                                            "<</Subtype/Popup/P 3 0 R/Parent 5 0 R/Contents(popup)>>",
                                            "<</Subtype/Stamp/AP<<>>/Contents(stamp)>>", "<</Subtype/Link>>"}));
  const PDF::CStreamPtr empty = new BSE::CMemoryStream, output = new BSE::CMemoryStream;
  CFile fdf;
  // Closed without any object, the file has its header and no trailer.
  ASSERT_TRUE(fdf.Create(empty) && fdf.Close() && empty->Rewind());
  EXPECT_EQ(PDF::ReadAll(empty), "%FDF-1.2\n%\342\343\317\323\n");
  ASSERT_TRUE(fdf.Create(output) && fdf.ExportAnnotations(document.GetFile()) && fdf.Close() && output->Rewind());
  EXPECT_THAT(PDF::ReadAll(output), testing::Not(testing::HasSubstr("xref")));

  ASSERT_TRUE(fdf.Open(output));
  const PDF::CObjectPtr annotations = fdf.GetFDF()["Annots"], popup = annotations[0], note = annotations[1];
  EXPECT_EQ(ListContents(annotations), "popup note stamp ");
  // The pop-up's Parent leads to the very copy of the note that the array holds.
  EXPECT_TRUE(popup["Page"] && !popup["P"] && popup["Parent"] == note);
  // The P in the nested Own stays, as only the entries of the annotation itself are dropped.
  EXPECT_TRUE(!note["P"] && !note["AP"] && note["Own"]["P"] && annotations[2]["AP"]);
}

}  // namespace
}  // namespace FDF

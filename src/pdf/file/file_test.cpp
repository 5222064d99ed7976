/*
 * Checks the reader against small PDF files that are put together as strings, then damaged or
 * extended by replacing text. A test opens such a file in a CTestDocument, reads objects by number
 * and compares their values and the codes that were reported. The bodies given to MakeFileWith
 * become objects 6, 7, 8 and so on. Replacements in front of the cross-reference table keep the
 * length of the text, since the offsets in the table would no longer fit otherwise.
 */
#include "pdf/document/document_test_tools.h"
#include "pdf/file/error_codes.h"
#include "pdf/object/direct_object.h"

namespace PDF {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

// The last "startxref" counts, as an update appends its own. Adding 9 passes the word; stoll skips
// the line end before the digits and stops behind them.
std::string GetStartXRef(const std::string& file) {
  return std::to_string(std::stoll(file.substr(file.rfind("startxref") + 9)));
}

// Appends an update that replaces object 6 and frees object 7.
std::string Updated(const std::string& file, const std::string& value) {
  std::string object = "6 0 obj " + value + " endobj\n";
  char entry[32];
  // The new object starts where the old file stops, so the old size is its offset. An entry must
  // have 20 bytes, line end included.
  snprintf(entry, sizeof entry, "%010zu 00000 n \n", file.size());
  return file + object + "xref\n6 2\n" + entry + "0000000000 00001 f \ntrailer<</Size 9/Root 1 0 R/Prev " +
         GetStartXRef(file) + ">>\nstartxref\n" + std::to_string(file.size() + object.size()) + "\n%%EOF\n";
}

TEST(PdfFile, ReadsObjectsWhenAskedAndLetsGoOfThem) {
  CTestDocument document(MakeFileWith({"<</A null/B[null 1 7 0 R 0 0 R]/C 99 0 R>>", "(seven)"}));
  struct : CFileEventListener {
    void OnLoadObject(CFile*, int number, int) override { loads.push_back(number); }
    std::vector<int> loads;
  } listener;
  document.GetFile()->AddListener(&listener);
  {
    // The null for A and the missing object 99 for C make no entries, which leaves B. The array
    // keeps its nulls, because places count there: null, 1, object 7, null.
    CObjectPtr object = document[6];
    EXPECT_EQ(object->GetSize(), 1);
    EXPECT_EQ(object["B"]->GetSize(), 4);
    EXPECT_EQ(object["B"][2], document[7]);
    EXPECT_THAT(listener.loads, ElementsAre(6));
  }
  // The handle went with its block, so object 6 is read anew; 7 is loaded only now, for its
  // string.
  EXPECT_EQ(document[6]["B"][2]->GetStringValue(), "seven");
  EXPECT_THAT(listener.loads, ElementsAre(6, 6, 7));

  document[6]->AddEntry("D", new CIntegerObject(4));
  EXPECT_EQ(document[6]["D"]->GetIntegerValue(), 4) << "what was changed stays";
  EXPECT_EQ(document.GetFile()->GetObjectByPath(nullptr, "/Pages/Kids[0]"), document[5]);
  EXPECT_THAT(document.codes, IsEmpty());
}

TEST(PdfFile, ObjectsOutliveItEmpty) {
  CTestDocument document(MakeFileWith({MakeStream("data")}));
  CObjectPtr stream = document[6];
  ASSERT_TRUE(stream->IsStream());
  document.Close();
  EXPECT_FALSE(stream->IsDictionary());
  EXPECT_FALSE(stream->OnGetDecodedStream());
}

TEST(PdfFile, TheNewestRevisionHoldsAndWhatItDeletedStaysDeleted) {
  const std::string first = MakeFileWith({"1", "(deleted)", "[7 0 R]"}), second = Updated(first, "2");
  CTestDocument document(Updated(second, "3"));
  EXPECT_EQ(document[6]->GetIntegerValue(), 3);
  // Object 8 is the array [7 0 R]; with 7 freed, its one element is null.
  EXPECT_FALSE(document[8][0]);
  EXPECT_FALSE(document.GetFile()->WasRepaired());
  EXPECT_EQ(ReadAll(document.GetFile()->GetRevisionStream(1)), second);

  CTestDocument spoilt(Replaced(second, "xref\n6 2", "xref\n6 x"));
  EXPECT_EQ(spoilt[6]->GetIntegerValue(), 2) << "not the older value, which the readable section has";
}

TEST(PdfFile, ReadsTheStreamOfAHybridFile) {
  // Object 6 holds object 8: "8 0 " is its index, four bytes as /First says. The bytes 2 and 6 in
  // object 7 place object 8 in object stream 6; the third field has no width, so the index is 0.
  std::string file = MakeFileWith({MakeStream("8 0 (hidden)", "/Type/ObjStm/N 1/First 4"),
                                   MakeStream("\2\6", "/Type/XRef/Size 9/W[1 1 0]/Index[8 1]"), "null"});
  // Three bytes before "trailer" stands the kind of the last table entry. Marked free there,
  // object 8 can be found only through the stream.
  file.replace(file.find("trailer") - 3, 1, "f");
  CTestDocument document(Replaced(file, "/Root", "/XRefStm " + std::to_string(file.find("7 0 obj")) + "/Root"));
  EXPECT_EQ(document.GetFile()->GetXRefKind(), CFile::XRefHybrid);
  EXPECT_EQ(document[8]->GetStringValue(), "hidden");
  EXPECT_THAT(document.codes, IsEmpty());
}

TEST(PdfFile, FindsTheEndOfAStreamWhateverItsLengthSays) {
  // "12345 %8" has 8 bytes. With a right length the line end before "endstream" is left out; where
  // the end has to be searched for, it stays in the data, which makes 9. At length 5 what remains
  // is " %8", which must not be passed over as a comment.
  const std::pair<std::string, std::string> cases[] = {
      {"8", "12345 %8"},     {"7 0 R", "12345 %8"},         {"5", "12345 %8\n"},     {"12", "12345 %8\n"},
      {"-60", "12345 %8\n"}, {"99999999999", "12345 %8\n"}, {"6 0 R", "12345 %8\n"}, {"null", "12345 %8\n"}};
  for (const auto& [length, data] : cases) {
    CTestDocument document(MakeFileWith({"<</Length " + length + ">>stream\r\n12345 %8\nendstream", "8"}));
    EXPECT_EQ(ReadAll(document[6]->OnGetDecodedStream()), data) << length;
    EXPECT_EQ(document.codes.empty(), data.size() == 8) << length;
  }
}

TEST(PdfFile, DecodesThroughAllFiltersAndThroughReferences) {
  // Object 6 decodes twice: "34 38 36 39 3E>" gives "4869>", and that gives "Hi". Object 8 has a
  // number for its second filter, so it gets no decoded stream at all.
  CTestDocument document(MakeFileWith({MakeStream("34 38 36 39 3E>", "/Filter[/ASCIIHexDecode/AHx]"), "6 0 R",
                                       MakeStream("41>", "/Filter[/ASCIIHexDecode 5]")}));
  EXPECT_EQ(ReadAll(document[6]->GetStream()), "34 38 36 39 3E>");
  EXPECT_EQ(ReadAll(document[7]->OnGetDecodedStream()), "Hi");
  EXPECT_FALSE(document[8]->OnGetDecodedStream());
  EXPECT_THAT(document.codes, ElementsAre(Code::UnknownFilter));
}

TEST(PdfFile, StrayWordsCostOnlyThemselves) {
  CTestDocument document(MakeFileWith({MakeStream("data", "/Font/Arial Bold /Box[1 NaN 3] ]")}));
  // NaN leaves a null in its place, so 3 keeps index 2.
  EXPECT_EQ(document[6]["Box"][2]->GetIntegerValue(), 3);
  EXPECT_EQ(ReadAll(document[6]->GetStream()), "data");
}

TEST(PdfFile, SearchesOnceForObjectsThatAreNotWhereTheyShouldBe) {
  // The table now leads to header 9 for object 6 and to header "6 1" for object 7. The search then
  // finds 6 at the second body, hence "b".
  std::string file =
      Replaced(Replaced(MakeFileWith({"(a)", "(b)", "(c)"}), "6 0 obj", "9 0 obj"), "7 0 obj", "6 1 obj");
  CTestDocument document(file);
  EXPECT_FALSE(document.GetFile()->WasRepaired());
  EXPECT_EQ(document[6]->GetStringValue(), "b");
  EXPECT_THAT(document.codes, ElementsAre(Code::WrongIdentity, Code::WrongOffset));

  document.codes.clear();
  for (int i = 0; i < 3; ++i) EXPECT_FALSE(document[7]->IsString());
  EXPECT_THAT(document.codes, ElementsAre(Code::WrongIdentity)) << "a failure is remembered";
}

TEST(PdfFile, TheSearchIsNotMisledByWhatLooksLikeAnObject) {
  const std::string fake = "6 0 obj 0 endobj";
  // Without "startxref" objects are found by their headers, and the last header of a number wins:
  // one fake taken for real would make object 6 read 0. The string that never closes must not
  // swallow object 11.
  CTestDocument document(Replaced(
      MakeFileWith({"1", MakeStream("endstream endobj " + fake), "(6 0 obj 0)", "%" + fake, "(never closed", "11"}),
      "startxref", ""));
  EXPECT_EQ(document[6]->GetIntegerValue(), 1);
  EXPECT_EQ(document[11]->GetIntegerValue(), 11);
}

TEST(PdfFile, TheCatalogRaisesTheVersion) {
  EXPECT_EQ(CTestDocument(MakeFileWith({}, "/Version/2.0")).GetConformanceCode(), 0x2000);
  EXPECT_EQ(CTestDocument(MakeFileWith({}, "/Version/1.4")).GetConformanceCode(), 0x1700);
}

TEST(PdfFile, ChecksSeparatorsForPdfA) {
  const std::string file = MakeFileWith({MakeStream("data")});
  const std::pair<std::string, unsigned> cases[] = {
      {Replaced(file, "6 0 obj", "6\t0 obj"), Code::SeparatorBeforeGeneration},
      {Replaced(file, "6 0 obj\n", "6 0 obj "), Code::SeparatorAfterObj},
      {Replaced(file, "stream\ndata", "stream\rdata"), Code::SeparatorAfterStream},
      {Replaced(file, "data\n", "data "), Code::SeparatorBeforeEndStream},
      {Replaced(file, " f \n", " f\n"), Code::XRefFieldSeparator},
      {file + "more", Code::DataAfterEndOfFile}};
  for (const auto& [faulty, code] : cases) {
    // With a conformance to check, the one fault gives exactly one code; without it the same file
    // gives none.
    CTestDocument checked(faulty, 0x1401), unchecked(faulty);
    EXPECT_TRUE(checked[6]->IsStream() && unchecked[6]->IsStream());
    EXPECT_THAT(checked.codes, ElementsAre(code));
    EXPECT_THAT(unchecked.codes, IsEmpty());
  }
}

TEST(Conformance, MergesAndCompares) {
  const struct {
    const char *first, *second, *merged;
    bool compatible;
  } cases[] = {{"pdfa-2a", "pdfa-3b", "pdfa-3b", false}, {"pdfa-1b", "pdf1.7", "pdf1.7", false},
               {"pdfa-3b", "pdfa-2u", "pdfa-3b", true},  {"pdfa-2u", "pdfa-2b", "pdfa-2b", false},
               {"pdf1.7", "pdf1.4", "pdf1.7", true},     {"pdf1.7", "pdf2.0", "pdf2.0", false},
               {"unk", "pdfa-1a", "pdfa-1a", true}};
  for (const auto& c : cases) {
    CConformance first = CConformance::FromKey(c.first), second = CConformance::FromKey(c.second);
    // Asked before Merge changes `first`. Where `first` is known, it is compatible in these cases
    // just when merging leaves it as it was: 3b with 2u stays 3b, but 2u with 2b becomes 2b.
    EXPECT_EQ(first.IsCompatible(second), c.compatible) << c.first << " " << c.second;
    first.Merge(second);
    EXPECT_STREQ(CConformance::GetKey(first.GetCode()), c.merged);
  }
}

}  // namespace
}  // namespace PDF

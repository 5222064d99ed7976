/*
 * Tests the linearizer from three sides: the lists that PDLInput makes, whole runs over files in
 * memory, and saving through PDF::CFile with linearization switched on. The inputs are mostly put
 * together as text, so that object numbers and offsets are known to the test. Many outputs are
 * handed to the qpdf tool, whose verdict does not depend on this code; others are opened again to
 * compare their strings.
 */
#include "linearizer/linearizer.h"

#include <gmock/gmock.h>

#include "linearizer/linearizer_input.h"
#include "pdf/write/write_test_tools.h"
#include "sample_pdf.h"
#include "small_stack.h"

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Runs the linearizer in its constructor and keeps both the result and the bytes written, so that
// a test can also see what a failed run left behind.
struct SLinearized {
  explicit SLinearized(const std::string& saved, const PDLSettings& settings = {}) {
    PDMemoryIO output;
    result = LinearizeMemory(reinterpret_cast<const uint8_t*>(saved.data()), saved.size(), output, settings);
    bytes = output.GetMemory();
  }
  PDF::ELinearized result;
  std::string bytes;
};

std::string AskQpdf(const std::string& arguments, const std::string& bytes) {
  // The folder's path is cut out of the answer, so that what is said of two files can be compared
  // as text.
  const CTestFolder folder;
  return Replaced(TryTool("qpdf " + arguments + " " + folder.Write("file.pdf", bytes)), folder.Path(""), "");
}

testing::AssertionResult IsLinearized(const std::string& bytes, const std::string& password = "") {
  const std::string said = AskQpdf("--check --password='" + password + "'", bytes);
  // Finding the phrase is not enough, as the answer may still end in "failed". On a failure the
  // whole answer becomes the test's message.
  const bool isFine = said.find("File is linearized") != said.npos && !said.ends_with("failed");
  return isFine ? testing::AssertionSuccess() : testing::AssertionFailure() << said;
}

// Font 8 serves the pages 1 and 2, font 9 the pages 2 and 3.
const std::vector<std::string> ThreePages = {
    "<</Type/Catalog/Outlines 12 0 R/PageMode/UseOutlines/Pages 2 0 R>>",
    "<</Type/Pages/Count 3/Kids[3 0 R 4 0 R 5 0 R]/MediaBox[0 0 9 9]/Resources<</Font<</P 9 0 R>>>>>>",
    "<</Type/Page/Parent 2 0 R/Annots[11 0 R]/Contents 6 0 R/Resources<</Font<</A 8 0 R>>/XObject<</X 10 0 R>>>>>>",
    "<</Type/Page/Parent 2 0 R/Contents 7 0 R/Resources<</Font<</A 8 0 R/B 9 0 R>>>>>>",
    "<</Type/Page/Parent 2 0 R>>",
    MakeStream(Repeated("0 0 1 1 re f ", 50)),
    MakeStream(""),
    "<</Type/Font>>",
    "<</Type/Font>>",
    MakeStream("n", "/Subtype/Form/BBox[0 0 1 1]"),
    "<</Type/Annot/P 3 0 R/Dest[5 0 R/Fit]>>",
    "<</First 13 0 R/Last 15 0 R>>",
    "<</Next 15 0 R/First 14 0 R/Last 14 0 R/Parent 12 0 R/Title(a)>>",
    "<</Parent 13 0 R/Title(b)>>",
    "<</Parent 12 0 R/Prev 13 0 R/Title(c)>>"};

TEST(Linearizer, SortsObjectsIntoPagesAndGroups) {
  PDLInput input;
  ASSERT_TRUE(input.OpenFromMemory(MakePDF(ThreePages)) && input.Analyze() == PDF::ELinearized::Done);
  // Object 11 refers to page 3 and to its own page, yet neither link brings in another object.
  // Page 3 gets font 9 from the root node's resources, while pages 1 and 2 have resources of their
  // own.
  EXPECT_THAT(input.GetPageList(1), ElementsAre(3, 8, 6, 10, 11));
  EXPECT_THAT(input.GetPageList(2), ElementsAre(4, 8, 9, 7));
  EXPECT_THAT(input.GetPageList(3), ElementsAre(5, 9));
  // The first page's section includes the outlines 12 to 15 because of the page mode, with 14
  // before its parent's sibling 15. Only font 9 follows, since font 8 already stands with page 1.
  EXPECT_THAT(input.GetSharedOrder(), ElementsAre(3, 8, 6, 10, 11, 12, 13, 14, 15, 9));
  EXPECT_THAT(input.GetGroupList(PDLInput::PageTree), ElementsAre(2));
}

TEST(Linearizer, WritesAFileThatOthersAcceptAsLinearized) {
  const SLinearized linearized(MakePDF(ThreePages));
  EXPECT_EQ(linearized.result, PDF::ELinearized::Done);
  EXPECT_TRUE(IsLinearized(linearized.bytes));
  // The page has neither entry in the source; the box shown is the one that it inherits as its
  // MediaBox. The repeated drawing operators must no longer be readable, as their stream is
  // compressed.
  EXPECT_THAT(linearized.bytes, HasSubstr("/Rotate 0\r\n/CropBox [ 0 0 9 9 ]"));
  EXPECT_THAT(linearized.bytes, testing::Not(HasSubstr("re f")));
}

TEST(Linearizer, LosesOnlyWhatWasMissing) {
  // Objects added to MakePages here start at 6, and 99 does not exist. "(far)" is reached only
  // through a Parent and then a Prev entry, which the walk passes by, so it tests CollectRest.
  const std::string catalog = "/Item 6 0 R/List[6 0 R 99 0 R]/Pair[99 0 R/Fit]/Gone 99 0 R";
  const std::string file = MakePages(1, "0 0 9 9", "", "", catalog,
                                     {"<</Parent 7 0 R>>", "<</Prev 8 0 R>>", "(far)", "<</A 10 0 R>>", "(own)"});
  // Info is once an object of its own and once a dictionary in the trailer. Both lead to "(own)".
  for (const std::string info : {"9 0 R", "<</A 10 0 R>>"}) {
    const SLinearized linearized(Replaced(file, "/Root", "/ID[(a)(b)]/Info " + info + "/Root"));
    EXPECT_TRUE(IsLinearized(linearized.bytes));
    // A missing reference goes from the list, but keeps its place in the pair, where the position
    // matters. The entry "Gone" goes entirely, so the dictionary ends after the pair.
    for (const char* text : {"(far)", "(own)", "/ID [<61><62>]", " 0 R ]\r\n/Pair [ 0 0 R /Fit ]\r\n>>"})
      EXPECT_THAT(linearized.bytes, HasSubstr(text));
  }
  // Info points at the root of the page tree here, so it must become a separate object.
  EXPECT_TRUE(IsLinearized(SLinearized(Replaced(file, "/Root", "/Info 2 0 R/Root")).bytes));
}

std::string SignedFile(bool isIntact) {
  const std::string file = MakePages(1, "0 0 9 9", "", "", "/V<</ByteRange[0 AAA BBB 9]/Contents<00>>>");
  // Gives three digits, such as 087 for 87, so that filling in the numbers does not move the bytes
  // they point at. Holds for offsets below 1000.
  auto digits = [](size_t value) { return std::to_string(1000 + value).substr(1); };
  // One byte too far makes the range miss the brackets, as in a signature copied from another
  // file.
  const size_t at = file.find("<00>") + !isIntact;
  return Replaced(Replaced(file, "AAA", digits(at)), "BBB", digits(at + 4));
}

std::string FileWithObjectStream(const std::string& entries, const std::string& widths) {
  // With /First 4 the object's value "(x)" begins right after the four bytes "7 0 ".
  std::string file = MakePages(1, "0 0 9 9", "", "", "/A 7 0 R", {MakeStream("7 0 (x)", "/Type/ObjStm" + entries)});
  // Takes the size before object 8 is appended, which makes it the offset of the cross-reference
  // stream.
  const std::string trailer =
      "/Root 1 0 R/Prev " + std::to_string(file.find("xref")) + "/XRefStm " + std::to_string(file.size());
  // The three bytes say that object 7 is compressed, in stream 6 at index 0. The table that
  // follows lists 7 as free, so it is found only through /XRefStm.
  file += "8 0 obj" + MakeStream({2, 6, 0}, "/Type/XRef/Index[7 1]/W[" + widths + "]") + " endobj\n";
  return file + "xref 7 1 0 1 f trailer<<" + trailer + ">>startxref " + std::to_string(file.size());
}

TEST(Linearizer, AnswersForOddAndHostileFiles) {
  const std::string sound = MakePages(2, "0 0 9 9", "");
  auto with = [](const std::string& object) { return MakePages(1, "0 0 9 9", "", "", "/A 6 0 R", {object}); };
  auto tree = [](const std::string& root) {
    return MakePDF({"<</Pages 2 0 R>>", "<</Type/Pages" + root + ">>", "<<>>"});
  };
  std::vector<std::string> beads;
  // Bead i is object 6 + i and names the next, so the chain is 30,000 objects long. The last one
  // names an object that does not exist.
  for (int i = 0; i < 30'000; ++i) beads.push_back("<</N" + Reference(7 + i) + ">>");
  const std::tuple<const char*, std::string, PDF::ELinearized> cases[] = {
      {"no PDF", "nothing", PDF::ELinearized::CannotOpen},
      {"PDF 2.0", Replaced(sound, "PDF-1.7", "PDF-2.0"), PDF::ELinearized::Done},
      {"no pages", tree("/Count 0/Kids[]"), PDF::ELinearized::Unsuitable},
      {"huge count", tree("/Count 9999999999/Kids[3 0 R 0 0 R 99999999999 0 R]"), PDF::ELinearized::Done},
      {"small count", Replaced(sound, "Count 2", "Count 1"), PDF::ELinearized::Done},
      {"parent ring", tree("/Count 1/Kids[3 0 R]/Parent 2 0 R"), PDF::ELinearized::Done},
      {"kids ring", tree("/Count 1/Kids[3 0 R 2 0 R]"), PDF::ELinearized::Unsuitable},
      {"page twice", tree("/Count 2/Kids[3 0 R 3 0 R]"), PDF::ELinearized::Unsuitable},
      {"prev ring", Replaced(sound, "/Root", "/Prev " + std::to_string(sound.find("xref")) + "/Root"),
       PDF::ELinearized::Done},
      {"huge size", Replaced(sound, "Size 7", "Size 99999999999"), PDF::ELinearized::Done},
      {"deep", with(Repeated("[", 100'000)), PDF::ELinearized::Failed},
      {"own length", with("<</Length 6 0 R>>stream\nx\nendstream"), PDF::ELinearized::Failed},
      {"long chain", MakePages(1, "0 0 9 9", "", "", "/Threads[6 0 R]", beads), PDF::ELinearized::Done},
      {"hybrid", FileWithObjectStream("/N 99999999999/First 4", "1 1 1"), PDF::ELinearized::Done},
      {"wrong first", FileWithObjectStream("/N 1/First 400", "1 1 1"), PDF::ELinearized::Failed},
      {"wrong widths", FileWithObjectStream("/N 1/First 4", "1 -1 99"), PDF::ELinearized::CannotOpen},
      {"signed", SignedFile(true), PDF::ELinearized::Unsuitable},
      {"once signed", SignedFile(false), PDF::ELinearized::Done}};
  for (const auto& [name, file, result] : cases) {
    SCOPED_TRACE(name);
    std::optional<SLinearized> linearized;
    // Recursion along the long chain or the deep nesting would run out of this stack.
    RunOnSmallStack([&, &file = file] { linearized.emplace(file); });
    EXPECT_EQ(linearized->result, result);
    // An input that is refused must leave the output untouched.
    EXPECT_EQ(linearized->bytes.empty(), result != PDF::ELinearized::Done);
  }
}

TEST(Linearizer, FailsOnAFullDevice) {
  const std::string sample = ProjectFile("examples/sample.pdf");
  // The device opens but refuses what is written to it, so the error appears only during writing
  // or closing. A folder that does not exist fails earlier, when the output is created.
  EXPECT_EQ(LinearizeFile(sample.c_str(), "/dev/full", {}), PDF::ELinearized::Failed);
  EXPECT_EQ(LinearizeFile(sample.c_str(), "/no/such/folder", {}), PDF::ELinearized::CannotCreate);
}

TEST(Linearizer, EncryptsWhenAskedTo) {
  const SLinearized locked(MakePDF(ThreePages), {"user", "owner", -8, 128});
  EXPECT_TRUE(IsLinearized(locked.bytes, "user"));
  // The owner password is empty here, so there is no second attempt.
  EXPECT_EQ(SLinearized(locked.bytes, {"wrong", ""}).result, PDF::ELinearized::WrongPassword);
  // Opened by the owner password alone, the file is written with its encryption unchanged, so the
  // user password still opens the result.
  EXPECT_TRUE(IsLinearized(SLinearized(locked.bytes, {"", "owner"}).bytes, "user"));
}

// Saving.

std::string SaveTwoPages(const PDF::SCreateOptions& options, bool linearizes) {
  PDF::CWrittenDocument document(options);
  PDF::CFile& file = *document.GetFile();
  EXPECT_TRUE(AddPageWith(document, "1 w") && AddPageWith(document, "2 w"));
  // UTF-16BE text with zero bytes in it; the length of 6 must be given, or the string would end at
  // the first zero.
  file.GetRoot()->AddEntry("Lang", PDF::MakeString(PDF::CString(std::string_view("\xFE\xFF\0a\0\xA0", 6))));
  file.SetLinearizationOptions(linearizes);
  return document.Save();
}

TEST(LinearizedSave, SlowKeepsEveryEncryption) {
  const std::pair<int, const char*> methods[] = {{40, "V2"}, {128, "V2"}, {128, "AESV2"}, {256, "AESV3"}};
  const std::pair<const char*, const char*> passwords[] = {{"", ""}, {"Grüße", ""}, {"", "own"}, {"пароль", "own"}};
  for (const auto& [bits, method] : methods)
    for (const auto& [user, owner] : passwords)
      for (int permissions : {-1, 4}) {
        const PDF::SCreateOptions options = {
            PDF::CTextString(user), PDF::CTextString(owner), permissions, bits, method, method};
        const std::string ordinary = SaveTwoPages(options, false), linearized = SaveTwoPages(options, true);
        // The owner password is used where there is one, as it gives full access; otherwise the
        // user password, which may be empty.
        const std::string password = *owner ? owner : user, key = "--password='" + password + "' ";
        EXPECT_TRUE(IsLinearized(linearized, password)) << bits << method << user << owner << permissions;
        // Encryption must look the same to qpdf whether or not the file was linearized, including
        // the permissions.
        EXPECT_EQ(AskQpdf(key + "--show-encryption", linearized), AskQpdf(key + "--show-encryption", ordinary));
        PDF::CWrittenDocument opened(linearized, user);
        ASSERT_TRUE(opened.isOpen);
        EXPECT_EQ(opened.GetFile()->GetRoot()["Lang"]->GetStringValue().GetView(),
                  std::string_view("\xFE\xFF\0a\0\xA0", 6));
      }
}

TEST(LinearizedSave, EncryptsAllStringsButASignaturesContents) {
  for (const bool linearizes : {false, true}) {
    PDF::CWrittenDocument document({{}, PDF::CTextString("own"), -1, 128, "AESV2", "AESV2"});
    const auto make = [](const char* contents, const char* key) {
      // The two dictionaries differ only in the second key. /ByteRange marks the first as a
      // signature, whose contents must stay readable in the file, while the same entry beside
      // /Rect must be encrypted.
      return PDF::MakeDictionary({{"Contents", PDF::MakeString(std::string_view(contents))}, {key, PDF::MakeArray()}});
    };
    PDF::AddEntries(document.GetCatalog(), {{"A", make("signed", "ByteRange")}, {"B", make("secret", "Rect")}});
    ASSERT_TRUE(AddPageWith(document, "1 w"));
    document.GetFile()->SetLinearizationOptions(linearizes);
    const std::string file = document.Save();
    EXPECT_THAT(file, testing::AllOf(HasSubstr("(signed)"), testing::Not(HasSubstr("secret"))));
    PDF::CWrittenDocument opened(file);
    EXPECT_EQ(opened.GetCatalog()["A"]["Contents"]->GetStringValue().GetView(), "signed");
    EXPECT_EQ(opened.GetCatalog()["B"]["Contents"]->GetStringValue().GetView(), "secret");
  }
}

TEST(LinearizedSave, KeepsAShortKeyOfVersion4) {
  PDF::CPasswordKeys keys;
  keys.revision = 4;
  keys.keyLength = PDF::Key40;
  // Must equal the first string of /ID below, since the keys are derived from it.
  keys.id = "id";
  keys.Create({}, {});
  const std::string file =
      Replaced(MakePages(1, "0 0 9 9", "", "", "/Lang(scrambled)",
                         {"<</Filter/Standard/V 4/R 4/P 0/Length 40/CF<</C<</CFM/V2>>>>/StmF/C/StrF/C/O" +
                          PDValue::EncodeString(keys.o) + "/U" + PDValue::EncodeString(keys.u) + ">>"}),
               "/Root", "/Encrypt 6 0 R/ID[(id)(id)]/Root");
  const SLinearized linearized(file);
  ASSERT_EQ(linearized.result, PDF::ELinearized::Done);
  PDF::CWrittenDocument before(file), after(linearized.bytes);
  ASSERT_TRUE(before.isOpen && after.isOpen);
  // "scrambled" was never encrypted, so decrypting it gives meaningless bytes. They come out alike
  // before and after only if the key and the stored string are both unchanged.
  EXPECT_EQ(after.GetCatalog()["Lang"]->GetStringValue(), before.GetCatalog()["Lang"]->GetStringValue());
}

TEST(LinearizedSave, DeliversTheOrdinaryFileWhenThereAreNoPages) {
  const PDF::CStreamPtr output(new BSE::CMemoryStream);
  PDF::CFile file;
  ASSERT_TRUE(file.Create(output.Get()));
  file.SetRoot(PDF::AddEntries(file.CreateObject(), {{"Type", PDF::MakeName("Catalog")}}));
  file.SetLinearizationOptions(true);
  ASSERT_TRUE(file.Close() && output->Rewind());
  // Unsuitable rather than CannotOpen shows that the saved file is a readable PDF that merely has
  // no pages.
  EXPECT_EQ(SLinearized(PDF::ReadAll(output)).result, PDF::ELinearized::Unsuitable);
}

TEST(LinearizedSave, ReplacesTheFileOrLeavesIt) {
  for (bool isDamaged : {false, true}) {
    const CTestFolder folder;
    const std::string source =
        Replaced(MakePDF(ThreePages), "/BBox[0 0 1 1]", isDamaged ? "/BBox 0 0 1 1 " : "/BBox[0 0 1 1]");
    const auto stream = BSE::MakeObject<BSE::CFileStream>(folder.Write("file.pdf", source).c_str(),
                                                          BSE::CFileStream::ForUpdate, nullptr);
    PDF::CTestErrors errors;
    PDF::CDocument document(&errors);
    ASSERT_TRUE(document.Open(stream.Get(), {}, true));
    document.GetFile()->GetRoot()->AddEntry("Lang", PDF::MakeString("en"));
    document.SetModified();
    document.GetFile()->SetLinearizationOptions(true);
    EXPECT_EQ(document.Close(), !isDamaged);
    const std::string saved = folder.Read("file.pdf");
    EXPECT_THAT(saved, HasSubstr("(en)"));
    // When linearizing fails, the old bytes must still lead the file, with the change appended
    // behind them.
    EXPECT_TRUE(isDamaged ? saved.starts_with(source) : bool(IsLinearized(saved)));
    // Only the file itself may remain in the folder, with no temporary one beside it.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(folder.Path("")), {}), 1);
  }
}

}  // namespace

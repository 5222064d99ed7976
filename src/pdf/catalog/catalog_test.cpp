#include "font/encoding/encoding.h"
#include "font/pdf/font.h"
#include "pdf/catalog/action.h"
#include "pdf/catalog/document_traverser.h"
#include "pdf/catalog/page_ranges.h"
#include "pdf/catalog/signature_settings.h"
#include "pdf/file/error_codes.h"
#include "pdf/object/make.h"
#include "pdf/write/write_test_tools.h"

namespace PDF {
namespace {

using testing::ElementsAre;

std::string Utf8(const CTextString& text) { return text.GetUtf8() ? text.GetUtf8() : ""; }

TEST(Action, FindsTheAddressThatItOpens) {
  const std::pair<std::string, std::string> cases[] = {
      {"<</S/URI/URI(http://a)>>", "http://a"},
      {"<</S/JavaScript/URI(u)/JS(app.launchURL\\('x'\\))>>", "u"},
      {"<</S/JavaScript/JS(app.launchURL\\('a\\205b', true\\);)>>", "a–b"},
      {"<</S/JavaScript/JS<FEFF006100700070002E006C00610075006E0063006800550052004C0028002220AC0022>>>", "€"},
      {"<</S/JavaScript/JS 7 0 R>>", "s"},
      {"<</S/JavaScript/JS(\\napp.launchURL\\('x'\\))>>", ""},
      {"<</S/JavaScript/JS(app.launchURL\\('x\"\\))>>", ""},
      {"<</S/JavaScript/JS(app.launchURL\\()>>", ""}};
  for (const auto& [action, address] : cases) {
    CTestDocument document(MakeFileWith({action, MakeStream("app.launchURL(\"s\")")}));
    EXPECT_EQ(Utf8(GetActionURI(document[6])), address) << action;
  }
}

TEST(Action, HandlesHaveTheClassOfTheirKind) {
  CGoToEAction action = CreateGoToEAction(0, 2);
  EXPECT_TRUE(dynamic_cast<CGoToEAction*>(CreateActionHandle(action).get()));
  EXPECT_EQ(action.GetDestination()->GetSize(), 5);
  EXPECT_EQ(action["T"]["A"]->GetIntegerValue(), 2);
  bool newWindow = false;
  EXPECT_FALSE(action.GetNewWindow(newWindow));
  action.SetNewWindow(true);
  EXPECT_TRUE(action.GetNewWindow(newWindow) && newWindow);
  EXPECT_FALSE(CreateActionHandle(GetEmptyAction()));
}

TEST(PageRanges, SelectsWhatTheTextSays) {
  CTestDocument document(MakePages(6, "0 0 10 10", ""));
  // The selected pages, after "!" when the text is invalid.
  auto select = [&](const char* text, bool extended) {
    CPageRanges ranges;
    std::string pages = (extended ? ranges.ParseExtended(BSE::Utf8ToWide(text)) : ranges.Parse(text)) ? "" : "!";
    for (int page = 1; page <= 6; ++page)
      if (ranges.Contains(page, document)) pages += char('0' + page);
    return pages;
  };
  const std::pair<const char*, const char*> both[] = {{"1-3,last", "1236"},
                                                      {"even,not_last", "24"},
                                                      {"not_first,1-3", "23"},
                                                      {"first,not_first", "1"},
                                                      {" 3 - 5 ", "345"},
                                                      {"3x,First", "3"},
                                                      {"all_pages", "123456"},
                                                      {"", ""},
                                                      {"1,5-3", "!1"},
                                                      {"0", "!"},
                                                      {"3-", "!"},
                                                      {"-3", "!"},
                                                      {"1-2-3", "!"},
                                                      {"1 2", "!"},
                                                      {"2147483648", "!"}};
  for (const auto& [text, pages] : both) {
    EXPECT_EQ(select(text, false), pages) << text;
    EXPECT_EQ(select(text, true), pages) << text;
  }
  const std::pair<const char*, const char*> extended[] = {
      {"^2-^1", "56"}, {"2-^2", "2345"}, {"^1-2", ""}, {"^odd", "135"}, {"^2-^5", "!"}, {"^^1", "!"}, {"1^", "!"}};
  for (const auto& [text, pages] : extended) EXPECT_EQ(select(text, true), pages) << text;
  EXPECT_EQ(select("^1", false), "");
}

// A file of one page with these entries. The objects have the numbers from 4 on.
std::string MakePageWith(const std::string& entries, std::vector<std::string> objects = {},
                         const std::string& catalog = "", const std::string& kids = "[3 0 R]") {
  objects.insert(objects.begin(), {"<</Type/Catalog/Pages 2 0 R" + catalog + ">>",
                                   "<</Type/Pages/Count 1/Resources<</Font<</Root 1>>>>/Kids" + kids + ">>",
                                   "<</Type/Page/Parent 2 0 R/MediaBox[0 0 100 200]" + entries + ">>"});
  return MakePDF(objects);
}

TEST(TransparencyDetection, LooksAtAllThatIsOffered) {
  const std::string image = "/Resources<</XObject<</I<</Subtype/Image/SMask 4 0 R>>>>>>";
  const std::string form = "/Subtype/Form/Resources<</XObject<</Self 4 0 R>>";
  const struct {
    std::string page, object;
    bool expected;
  } cases[] = {
      {"/Resources<</ExtGState<</G<</CA 0.5>>>>>>", "0", true},
      {"/Resources<</ExtGState<</G<</ca 1/BM[/Normal]/SMask/None>>>>>>", "0", false},
      {"/Resources<</ExtGState<</G<</BM[/Normal/Multiply]>>>>>>", "0", true},
      {image, MakeStream("\xFF\xFF", "/BitsPerComponent 8"), false},
      {image, MakeStream("\xFF\x80", "/BitsPerComponent 8"), true},
      {image, MakeStream("\x80", "/BitsPerComponent 1"), false},
      {"/Resources<</XObject<</F 4 0 R>>>>", MakeStream("", form + ">>"), false},
      {"/Annots[<</AS/On/AP<</N<</On 4 0 R>>>>>>]", MakeStream("", form + "/ExtGState<</G<</ca 0>>>>>>"), true},
      {"/Annots[<</Subtype/Underline>><</Subtype/Ink/CA 0.5>>]", "0", false},
      {"/Annots[<</Subtype/Highlight>>]", "0", true}};
  for (const auto& [page, object, expected] : cases)
    EXPECT_EQ(CTestDocument(MakePageWith(page, {object})).GetPage(1).UsesTransparency(), expected) << page << object;
}

TEST(BalancePageContent, ClosesWhatIsOpen) {
  const struct {
    const char *content, *balanced;
    bool changesState;
  } cases[] = {{"q 2 w 1 0 0 rg Q 0 g", "q 2 w 1 0 0 rg Q 0 g", false},
               {"2 w", "2 w", true},
               {"/DeviceRGB CS", "/DeviceRGB CS", true},
               {"0 0 5 5 re W n", "0 0 5 5 re W n", true},
               {"Q Q q 2 w", "q\nq\n Q Q q 2 w Q\n", false}};
  for (const auto& [content, balanced, expected] : cases) {
    CWrittenDocument document(MakePageWith("/Contents 4 0 R", {MakeStream(content)}));
    CPage page = document.GetPage(1);
    bool changesState;
    ASSERT_TRUE(document.BalancePageContent(page, changesState));
    EXPECT_EQ(changesState, expected) << content;
    page = CPage();
    EXPECT_EQ(ReadAll(CTestDocument(document.Save()).GetPage(1).GetContents()), balanced);
  }
}

TEST(Tags, AreMadeOnceAndSaved) {
  CWrittenDocument written(MakePageWith(""));
  const CObjectPtr root = written.GetOrCreateStructTreeRoot();
  EXPECT_EQ(written.GetOrCreateStructTreeRoot(), root);
  root["ParentTree"]->AddEntry("Nums", MakeIntegerArray({3, 30}));
  written.SetMarked(true);
  CTestDocument document(written.Save());
  EXPECT_TRUE(document.GetCatalog()["MarkInfo"]["Marked"]->GetBooleanValue());
  EXPECT_EQ(document.GetParentTreeEntry(3)->GetIntegerValue(), 30);
  EXPECT_FALSE(document.GetParentTreeEntry(4));
}

TEST(UpdateToUnicode, AppliesTheValidEntries) {
  CTestDocument document(MakeFileWith({"<</Type/Font/Subtype/Type1/BaseFont/ABCDEF+Helvetica>>"}));
  CFont* font = CFont::Create(&document, document[6]);
  EXPECT_FALSE(document.UpdateToUnicode(
      MakeInput("[Helvetica]\n3=0x61 98\n'B'='A' 0x42\n-1=0x41\n256=0x41\n67=0xFEFF\n[Other]\n68=0x41\n")));
  for (const auto& [code, expected] : {std::pair(3, "ab"), {66, "A"}, {67, "C"}, {68, "D"}}) {
    BSE::WChar units[4] = {};
    font->GetToUnicode()->GetUnicode(code, units, 3);
    EXPECT_EQ(Utf8(CTextString(units)), expected);
  }
}

struct SRecorder : CDocumentTraverser {
  bool OnResource(const char* category, const char* name, const CObjectPtr&) override {
    seen += std::string(category) + "/" + name + " ";
    return true;
  }
  bool OnContentStream(const CObjectPtr& stream) override {
    seen += ReadAll(stream->OnGetDecodedStream()) + " ";
    return true;
  }
  std::string seen;
};

TEST(DocumentTraverser, VisitsEachPlaceAndEndsInRings) {
  for (const bool hasRing : {false, true}) {
    CTestDocument document(MakePageWith(
        "/Resources<</ProcSet[/PDF]/XObject<</X 1>>>>/Contents 6 0 R/Annots[<</AS/Yes/AP<</N<</Yes 5 0 R>>>>>>]",
        {MakeStream("a"), MakeStream("b", "/Resources<</Font<</Own 1>>>>"), "[4 0 R[5 0 R 6 0 R]]"},
        "/AcroForm<</DR<</Font<</Helv 1>>>>>>", hasRing ? "[3 0 R 2 0 R]" : "[3 0 R]"));
    document.codes.clear();
    SRecorder recorder;
    recorder.SetDocument(&document);
    EXPECT_EQ(recorder.Run(), !hasRing);
    EXPECT_EQ(recorder.seen, "Font/Helv Font/Root XObject/X a b Font/Own ");
    EXPECT_EQ(document.codes, std::vector<unsigned>(hasRing, Code::BadKids));
  }
}

TEST(Signature, IsReadFromItsField) {
  auto make = [](size_t start, size_t end, size_t rest) {
    char range[99];
    snprintf(range, sizeof range, "[0 %020zd %020zd %020zd]", start, end, rest);
    return MakePageWith(
        "/Rotate 90",
        {"<</T(group)/Kids[4 0 R 5 0 R<</FT/Tx>>]>>", "<</FT/Sig/T(boss)/V 6 0 R/Kids[<</P 3 0 R/Rect[0 0 10 20]>>]>>",
         "<</Name(Ann)/M(D:20240131)/Reference[<</TransformMethod/FieldMDP>><</TransformMethod/DocMDP"
         "/TransformParams<</P 2>>>>]/ByteRange" +
             std::string(range) + "/Contents<CAFE00>>>"},
        "/AcroForm<</Fields[4 0 R]>>");
  };
  const size_t start = make(0, 0, 0).find("<CAFE"), end = start + 8, size = make(0, 0, 0).size();
  CTestDocument document(make(start, end, size - end));
  ASSERT_EQ(document.GetSignatureFieldCount(), 1);
  const CSignatureSettings signature(document, document.GetSignatureField(0));
  EXPECT_EQ(std::tuple(signature.kind, signature.permissions, signature.pageNumber, signature.date.day),
            std::tuple(CSignatureSettings::Certification, 2, 1, 31));
  EXPECT_EQ(signature.rect, BSE::CRect(0, 90, 20, 100));
  EXPECT_FALSE(signature.isPartial);
  EXPECT_THAT(signature.contents, ElementsAre(0xCA, 0xFE, 0));

  for (const auto& [from, to] : {std::pair<int64_t, int64_t>(-5, end), {end, start}, {start, INT64_MAX}}) {
    CTestDocument hostile(make(from, to, 1));
    EXPECT_THAT(CSignatureSettings(hostile, hostile.GetSignatureField(0)).contents, ElementsAre());
  }
}

TEST(Signature, SignerIsDescribedByWhatIsKnown) {
  CSignatureSettings settings;
  auto describe = [&] {
    BSE::CWString text;
    settings.GetSignerDescription(text);
    return Utf8(CTextString(text));
  };
  settings.kind = CSignatureSettings::DocumentTimeStamp;
  settings.timeStampURL = "http://me:secret@clock.example:80/x";
  EXPECT_EQ(describe(), "from clock.example");
  settings.SetFingerprintFromText(u"AB:cd 01 f");
  EXPECT_THAT(describe(), testing::StartsWith("using certificate with fingerprint \"ab cd 01 f0 00 "));
}

}  // namespace
}  // namespace PDF

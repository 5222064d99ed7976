/*
 * Checks elements by round trips: a one-page file is built in memory, opened for editing and
 * changed through its elements, then written back and judged by an outline of its structural
 * operators, or opened again to compare matrices. Further tests measure text fragments, copy
 * elements into a second document, and load pages large enough to strain time or stack.
 */
#include "bse/error_codes.h"
#include "edit/elements/editor_page.h"
#include "edit/elements/element_copier.h"
#include "edit/elements/text_element.h"
#include "pdfdoc/adapter/adapter_test_tools.h"
#include "small_stack.h"

namespace PDF::Edit {
namespace {

using testing::DoubleEq;
using testing::ElementsAre;

// The one page of a file that is being updated. Further objects have the numbers from 6 on.
struct SEditedPage {
  explicit SEditedPage(const std::string& content, const std::string& resources = "",
                       const std::vector<std::string>& objects = {}, bool expand = true) {
    EXPECT_TRUE(file->CopyFrom(MakeInput(MakePages(1, "0 0 100 100", content, resources, "", objects)), BSE::CopyAll));
    EXPECT_TRUE(document->Open(file, {}, true));
    CEditorPageFactory factory(expand, &errors);
    factory.document = document;
    page = factory.OpenPage(1);
  }

  CElement& operator[](int index) { return *page->GetElements().at(index); }
  std::string WriteBack() { return page->WriteBack() ? ReadAll(document->GetPage(1).GetContents()) : "(refused)"; }

  // The order of these members matters: the document is given the address of the errors, and the
  // page, declared last, is released before the document that its elements depend on.
  CTestErrors errors;
  CStreamPtr file = new BSE::CMemoryStream;
  BSE::CObjectPtr<PDFDOC::CDocument> document = new PDFDOC::CDocument(new PDFDOC::CErrorContextPlug(&errors));
  BSE::CObjectPtr<CEditorPage> page;
};

// Only the operators that tell the structure.
std::string Outline(const std::string& content) {
  // Splits at white space and drops operands, path construction and text operators such as Tf, so
  // "q 1 0 0 1 10 20 cm 0 0 9 9 re f Q" becomes "q cm f Q".
  std::istringstream words(content);
  std::string outline;
  for (std::string word; words >> word;)
    if (std::ranges::count(std::array{"q", "Q", "cm", "W", "W*", "f", "Do", "BT", "(refused)"}, word))
      outline += (outline.empty() ? "" : " ") + word;
  return outline;
}

BSE::CMatrix MatrixOf(const CElement& element) {
  BSE::CMatrix matrix;
  element.GetMatrix(matrix);
  return matrix;
}

const std::string Square = " 0 0 9 9 re f ", Clip = " 0 0 5 5 re W n ", Move = " 1 0 0 1 10 20 cm ";
const std::string Font =
    "/Font<</F<</Type/Font/Subtype/Type1/BaseFont/Courier>>/V 6 0 R"
    "/T<</Subtype/Type3/FontMatrix[.125 0 0 .125 0 0]/FirstChar 97/LastChar "
    "97/Widths[4]/Encoding<</Differences[97/a]>>>>>>";

TEST(Elements, OnlyDifferencesOfStatesAreWritten) {
  // Equal clips from two separate q blocks are written once, but heights of 5 and 6 keep them
  // apart. A path with both W and f is painted before it clips, so its own f stands outside the q.
  // Text in mode 7 just clips and is no element, while mode 4 gives a painted text and then a clip
  // by the same glyphs. An unknown operator makes the page refuse to be written.
  const std::pair<std::string, const char*> cases[] = {
      {"", ""},
      {Move + Square + Square, "q cm f f Q"},
      {Move + "q" + Clip + Square + "Q" + Square, "q cm q W f Q f Q"},
      {"q" + Clip + Square + "Q q" + Clip + Square + "Q", "q W f f Q"},
      {"q" + Clip + Square + "Q q 0 0 5 6 re W n" + Square + "Q", "q W f Q q W f Q"},
      {"0 0 5 5 re W f" + Square, "f q W f Q"},
      {"BT /F 9 Tf 7 Tr (a) Tj ET" + Square, "q BT f Q"},
      {"BT /F 9 Tf 4 Tr (a) Tj ET" + Square, "BT q BT f Q"},
      {Square + "unknown" + Square, "(refused)"}};
  for (const auto& [content, expected] : cases)
    EXPECT_EQ(Outline(SEditedPage(content, Font).WriteBack()), expected) << content;
}

TEST(Elements, LongChainsNeedFewLevelsInAnyOrder) {
  SEditedPage edited(Repeated(Move + Square + "q" + Clip + Square + "Q", 100));
  std::ranges::reverse(edited.page->GetElements());
  SEditedPage again(edited.WriteBack());
  ASSERT_EQ(again.page->GetElementCount(), 200);
  EXPECT_TRUE(again.page->IsComplete());
  for (int i = 0; i < 200; ++i) {
    EXPECT_EQ(MatrixOf(again[i]), MatrixOf(edited[i])) << i;
    // The clipped squares had the odd indices. Reversing 200 elements takes 199 to 0, so they are
    // now at the even ones.
    EXPECT_EQ(again[i].GetState()->GetParent()->GetKind() == CElementState::ClipPath, i % 2 == 0) << i;
  }
}

TEST(Elements, FormsAreExpandedWhereNothingIsLost) {
  auto form = [](const std::string& content, const std::string& entries = "") {
    return MakeStream(content, "/Subtype/Form/BBox[0 0 50 50]/Matrix[2 0 0 2 0 0]" + entries);
  };
  // An expanded form leaves its matrix as cm and its box as the W* clip. The form stays a Do if it
  // is an isolated group, sets a pattern colour, brings a default colour space or has an unknown
  // operator.
  const std::pair<std::string, const char*> cases[] = {
      {form(Square), "q cm q W* f Q Q"},
      {form(""), ""},
      {form(Square, "/Group<</S/Transparency/I true>>"), "Do"},
      {form("/Pattern cs /P scn" + Square), "Do"},
      {form(Square, "/Resources<</ColorSpace<</DefaultGray[/CalGray<</WhitePoint[1 1 1]>>]>>>>"), "Do"},
      {form(Square + "unknown"), "Do"}};
  const std::string pattern =
      MakeStream(Square, "/PatternType 1/PaintType 1/TilingType 1/BBox[0 0 9 9]/XStep 9/YStep 9/Resources<<>>");
  const std::string resources = "/XObject<</X 6 0 R>>/Pattern<</P 7 0 R>>";
  for (const auto& [object, expected] : cases)
    EXPECT_EQ(Outline(SEditedPage("/X Do", resources, {object, pattern}).WriteBack()), expected) << object;
  EXPECT_EQ(Outline(SEditedPage("/X Do", resources, {form(Square), pattern}, false).WriteBack()), "Do");
  const std::string inheriting = form(Square, "/Group<</S/Transparency/I true>>");
  // Here the pattern is set in the outer form and used by the group Y inside it, which inherits
  // the colour.
  EXPECT_EQ(Outline(SEditedPage("/X Do", "/XObject<</X 6 0 R/Y 8 0 R>>/Pattern<</P 7 0 R>>",
                                {form("/Pattern cs /P scn /Y Do"), pattern, inheriting})
                        .WriteBack()),
            "Do");
  // The form paints itself twice, so expansion without a limit would double at each level.
  EXPECT_LT(SEditedPage("/X Do", resources, {form(Square + "/X Do /X Do"), pattern}).page->GetElementCount(), 10);
}

TEST(Elements, MovingOneLeavesTheOthers) {
  const BSE::CMatrix start(1, 0, 0, 1, 10, 20), wanted(2, 0, 0, 4, 8, 16);
  for (const int mode : {CElement::MoveElement, CElement::MoveWithClips}) {
    SEditedPage edited(Clip + Move + Square + Square);
    EXPECT_FALSE(edited[0].SetMatrix({0, 0, 0, 0, 0, 0}, mode) || edited[0].SetMatrix(wanted, CElement::MoveClips));
    ASSERT_TRUE(edited[0].SetMatrix(wanted, mode));
    EXPECT_EQ(MatrixOf(edited[0]), wanted);
    // The shift acts before the wanted matrix: (1, 1) becomes (2 * 1 + 8, 4 * 1 + 16) = (10, 20),
    // the offset expected below.
    ASSERT_TRUE(edited[0].Transform({1, 0, 0, 1, 1, 1}, mode));
    // Moved alone, the element gets one more cm inside the shared clip. Moved with its clips, it
    // has a branch of its own with the new matrices above the clip, and the other square needs the
    // clip written again.
    EXPECT_EQ(Outline(edited.WriteBack()), mode == CElement::MoveElement
                                               ? "q W q cm q cm f Q f Q Q"
                                               : "q cm q cm q W q cm f Q Q Q Q q W q cm f Q Q");
    SEditedPage again(edited.WriteBack());
    EXPECT_EQ(MatrixOf(again[0]), BSE::CMatrix(2, 0, 0, 4, 10, 20));
    EXPECT_EQ(MatrixOf(again[1]), start);
  }
}

TEST(Elements, OwnMatrixIsNotTakenForAWrittenOne) {
  SEditedPage edited("q" + Move + Square + "Q" + Square);
  // Both elements now have the same matrix, but the first has it from a state in the tree and the
  // second from its own terminal, so the writer must not confuse the two.
  ASSERT_TRUE(edited[1].SetMatrix(MatrixOf(edited[0]), CElement::MoveElement));
  EXPECT_EQ(MatrixOf(SEditedPage(edited.WriteBack())[1]), MatrixOf(edited[0]));
}

TEST(Elements, InsertedMatrixMovesAllBelowIt) {
  SEditedPage edited(Clip + Move + Square + Square);
  // The state two above the terminal is the clip, which both squares share; hence the second one
  // moves too, from (10, 20) to (20, 40).
  ASSERT_TRUE(edited[0].GetState()->GetParent()->GetParent()->InsertMatrix({2, 0, 0, 2, 0, 0}));
  EXPECT_EQ(MatrixOf(SEditedPage(edited.WriteBack())[1]), BSE::CMatrix(2, 0, 0, 2, 20, 40));
}

TEST(Elements, HaveBoxesInTheirOwnSpace) {
  SEditedPage edited(Move + "4 w 10 10 10 20 re S 10 10 10 20 re f /X Do", "/XObject<</X 6 0 R>>",
                     {MakeStream("", "/Subtype/Form/BBox[1 2 3 4]/Matrix[2 0 0 2 0 0]")}, false);
  // The line of width 4 adds 2 on each side of the stroked path. The filled path has its bare box,
  // and the form its BBox before its matrix.
  const BSE::CRect expected[] = {{8, 8, 22, 32}, {10, 10, 20, 30}, {1, 2, 3, 4}};
  for (int i = 0; i < 3; ++i) {
    BSE::CRect box;
    edited[i].GetBBox(box);
    EXPECT_EQ(box, expected[i]);
  }
  EXPECT_EQ(MatrixOf(edited[2]), BSE::CMatrix(2, 0, 0, 2, 10, 20));
  ASSERT_TRUE(edited[2].SetMatrix({}, CElement::MoveElement));
  EXPECT_TRUE(MatrixOf(edited[2]).IsIdentity());
}

TEST(TextFragment, KnowsPositionsAndText) {
  const std::string vertical =
      "<</Type/Font/Subtype/Type0/BaseFont/V/Encoding/UniJIS-UCS2-V/DescendantFonts[<</Type/Font/Subtype/CIDFontType0"
      "/CIDSystemInfo<</Registry(Adobe)/Ordering(Japan1)/Supplement 2>>/FontDescriptor<</Flags 4>>>>]>>";
  // Courier advances 0.6 em, so 6 at size 10. With spacing, b starts at 7 + 6 + 1 + 2 = 16. The
  // adjustment of -1000 adds 10 to 6, and 50 percent scaling leaves 8. The Type 3 glyph advances 4
  // * .125 * 10 = 5. Vertical text goes down by one em, and word spacing skips its two-byte space.
  const struct {
    const char* content;
    std::vector<double> positions;
    std::u16string text;
  } cases[] = {{"/F 10 Tf (ab) Tj", {0, 6}, u"ab"},
               {"/F 10 Tf 1 Tc 2 Tw (a b) Tj", {0, 7, 16}, u"a b"},
               {"/F 10 Tf 50 Tz [(a) -1000 (b) 300] TJ", {0, 8}, u"ab"},
               {"/T 10 Tf (aa) Tj", {0, 5}, u"aa"},
               {"/V 12 Tf 5 Tw <65E5 0020 672C> Tj", {0, -12, -24}, u"日 本"}};
  for (const auto& [content, positions, text] : cases) {
    SEditedPage edited("BT " + std::string(content) + " ET", Font, {vertical});
    auto& element = dynamic_cast<CTextElement&>(edited[0]);
    const BSE::CObjectPtr<CTextFragment> fragment = element.GetFragments().at(0);
    BSE::CRect box;
    element.GetBBox(box);
    if (fragment->IsVertical()) {
      EXPECT_EQ(box, BSE::CRect(-6, -36, 6, 0));
    }
    // The fragment must still answer after its removal, and the text object left without runs must
    // write no font.
    element.RemoveFragment(0);
    EXPECT_THAT(fragment->GetGlyphPositions(), testing::Pointwise(DoubleEq(), positions)) << content;
    EXPECT_TRUE(fragment->GetUnicodeText() == text) << content;
    EXPECT_THAT(edited.WriteBack(), testing::Not(testing::HasSubstr("Tf")));
  }
}

TEST(ElementCopier, BringsStatesAndResources) {
  SEditedPage source(Move + Clip + "BT /F 9 Tf 4 Tr (a) Tj ET /X Do /X Do", Font + "/XObject<</X 6 0 R>>",
                     {MakeStream(Square, "/Subtype/Form/BBox[0 0 9 9]/Group<</S/Transparency/I true/CS/DeviceRGB>>")});
  PDFDOC::STestTarget target;
  {
    // The block releases page, copier and content before the target is closed.
    const auto page = target.document->CreatePage(BSE::CRect(0, 0, 100, 100));
    CElementCopier copier(&target.errors, source.document, target.document);
    const auto content = BSE::MakeObject<CContent>(page.Get());
    content->Begin(page->CreateOperatorGenerator(&target.errors));
    content->Add(copier.CopyElement(source[0]));
    content->Add(copier.CopyElement(source[1]));
    const auto group = copier.CopyGroupElement(dynamic_cast<CGroupElement&>(source[2]));
    group->GetForm().form->CreateOperatorGenerator(nullptr);
    content->Add(group.Get());
    content->End(true);
    page->AddToDocument();
  }
  PDFDOC::STestSource copy(target.Close());
  CExtractor pages;
  pages.SetDocument(copy.document);
  EXPECT_TRUE(pages.GetNext() && !pages.GetNext());
  // The three chains were copied separately, yet the clip by text appears once for both groups. As
  // fonts are compared by identity, this needs both copies of the chain to have got the same font
  // object.
  EXPECT_EQ(Outline(ReadAll(copy.document->GetPage(1).GetContents())), "q cm q W BT q BT Do Do Q Q Q");
  EXPECT_THAT(target.errors.codes, ElementsAre());
}

TEST(Elements, SlowPagesThatAskForEndlessWorkAreNotWrittenBack) {
  // Reading the dash array anew for each gs would mean 500000 * 500000 entries.
  SEditedPage edited(Repeated("/G gs ", 500000), "/ExtGState<</G<</D[[" + Repeated("1 ", 500000) + "]0]>>>>");
  EXPECT_EQ(edited.WriteBack(), "(refused)");
  EXPECT_THAT(edited.errors.codes, testing::Contains(BSE::Code::TaskFailed));
}

TEST(Elements, SlowLargePagesNeedNoStack) {
  RunOnSmallStack([] {
    constexpr int Count = 100000;
    // The second half puts each square one matrix deeper, up to 100000, so recursion along the
    // chain would exhaust the small stack. The last square has moved by 1 that many times.
    SEditedPage edited(Repeated(Square, Count) + Repeated(" 1 0 0 1 1 0 cm" + Square, Count));
    EXPECT_EQ(edited.page->GetElementCount(), 2 * Count);
    EXPECT_EQ(MatrixOf(SEditedPage(edited.WriteBack())[2 * Count - 1]).e, Count);
  });
}

}  // namespace
}  // namespace PDF::Edit

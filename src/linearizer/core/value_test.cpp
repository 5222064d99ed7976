/*
 * Feeds short PDF texts to the parser and its neighbours and compares what comes back, often as
 * printed text. ParsedValue turns a text into a tree, or null on a complaint, and PrintedValue
 * writes a tree through a file in memory, so several cases are a round trip through both. Expected
 * texts therefore follow the writer's spacing, with a blank for a line end.
 */
#include <gmock/gmock.h>

#include "linearizer/core/attr_scan.h"
#include "linearizer/core/content_reader.h"
#include "linearizer/core/file.h"
#include "linearizer/core/parser.h"
#include "linearizer/core/stream.h"
#include "sample_pdf.h"
#include "test_files.h"

using namespace std::string_literals;

namespace {

// Null when the parser complains.
PDValuePtr ParsedValue(const std::string& text) {
  PDBufferInput input(text);
  PDParser parser(input);
  PDValuePtr value = parser.ReadValue();
  return parser.HasError() ? nullptr : std::move(value);
}

std::string PrintedValue(const PDValuePtr& value) {
  if (!value) return "error";
  PDFile file;
  file.OpenForWritingToMemory();
  // References are written with the numbers of the new file, so 1 to 19 are mapped in ascending
  // order to stay as they were. Keep the references in the cases below 20.
  for (int number = 1; number < 20; ++number) file.MapObjectNumber(number);
  file.WriteValue(value.get());
  return Replaced(std::string(file.GetMemory()), "\r\n", " ");
}

TEST(PDValue, IsWrittenAsItWasRead) {
  // "2 0 R" is one reference, even with a comment inside it, while "3 0 RG" stays three tokens. +7
  // becomes an integer and loses its sign; -.5 and the number beyond 64 bits keep their text. A
  // repeated key takes the later value at the earlier place, so /Z stays before /A.
  const std::pair<std::string, std::string> cases[] = {
      {"[1 2 0 R 3 0 RG -.5 +7 99999999999999999999]", "[ 1 2 0 R 3 0 RG -.5 7 99999999999999999999 ]"},
      {"[12\t0%c\n\fR/A%c\n/B]", "[ 12 0 R /A /B ]"},
      {"<</Z(a(b)\\)\\\r\nc)/A<4 1>/Z/new/ 1>>", "<< /Z /new /A <4 1> / 1 >>"},
      {"(a(b)\\)\\\r\nc)", "(a(b)\\)c)"},
      {"(a(b) endobj)", "error"},
      {"<</A 1 2>>", "error"},
      {"<</A [1", "error"},
      {Repeated("[", 501) + Repeated("]", 501), "error"},
  };
  for (const auto& [text, printed] : cases) EXPECT_EQ(PrintedValue(ParsedValue(text)), printed) << text;
}

TEST(PDValue, TextForms) {
  // Octal 101 is 65, an A; the one-digit \1 ends at the x; the unknown \q loses its backslash; a
  // backslash before a line end removes both.
  EXPECT_EQ(PDValue::DecodeString("(\\101\\1x\\n\\q(\\\n))"), "A\1x\nq()");
  EXPECT_EQ(PDValue::DecodeString("<AB C>"), "\xAB\xC0");
  EXPECT_EQ(PDValue::DecodeString("<FEFF004100A0>"), "A\xA0");
  EXPECT_EQ(PDValue::DecodeString("<FEFF004100A0>", true), "\xFE\xFF\0A\0\xA0"s);
  EXPECT_EQ(PDValue::DecodeString("<FEFF041F>").size(), 4u);
  std::string bytes;
  // Sets each byte value between a backslash and a digit, where a missing escape would let it run
  // together with its neighbours.
  for (int c = 0; c < 256; ++c) bytes += {'\\', static_cast<char>(c), '1'};
  EXPECT_EQ(ParsedValue(PDValue::EncodeString(bytes))->GetBytes(), bytes);
  EXPECT_EQ(PDValue::DecodeName(ParsedValue(PDValue::EncodeName(bytes))->GetText()), bytes);
  for (auto [value, text] :
       {std::pair{2.5f, "2.5"}, {100, "100"}, {12.3456f, "12.346"}, {-0.05f, "-0.05"}, {4e-4f, "0"}})
    EXPECT_EQ(PDString::FromReal(value), text);
  // After the mark FE FF the text ends at a zero unit, not at a zero byte. The written \0 and the
  // literal's own terminator form that unit, which leaves 2 + 4 bytes.
  EXPECT_EQ(PDString().Append("\xFE\xFF\0A\0B\0").size(), 6u);
  char text[40];
  PDFormat(text, "%d|%05d|%x|%q|%s\\101%%", {42, 7, 255, 0, "end"});
  EXPECT_STREQ(text, "42|00007|FF|%q|endA%");
}

TEST(PDString, KnowsWideText) {
  const char16_t units[] = {'A', 0xE9, 0};
  EXPECT_EQ(PDString(units), "\xFE\xFF\0A\0\xE9"s);
  EXPECT_EQ(PDString("a").Append("\xFE\xFF\0A\0B\0"), "a\xFE\xFF\0A\0B"s);
  PDString text = "a\0bc"s;
  text.MakeUpper();
  EXPECT_EQ(text.Mid(2, 5), "BC");
  EXPECT_EQ(text.Mid(5), "");
  EXPECT_EQ(text.Find('B'), 2);
  // For a plain literal the text ends at its zero byte, so no B is found and "A" is equal; a
  // PDString is compared with all four bytes.
  EXPECT_EQ(text.Find("B"), -1);
  EXPECT_EQ(text.Compare("A"), 0);
  EXPECT_EQ(text.Compare(PDString("A")), 1);
}

TEST(PDTrace, WritesOnlyWhileItIsOpen) {
  const CTestFolder folder;
  PDTrace::Open(folder.Path("trace").c_str());
  PDValue::DecodeString("odd");
  PDTrace::Open(nullptr);
  PDValue::DecodeString("late");
  PDFileInputStream trace;
  ASSERT_EQ(trace.Open(folder.Path("trace").c_str()), 0);
  char text[100];
  EXPECT_EQ(PDString(text, trace.Read(text, sizeof text)), "Encoded PDF string must start with '('\n\"odd\"\n");
}

TEST(PDCryptor, EncryptsAndDecryptsTheStringsOfATree) {
  for (int level : {40, 128}) {
    PDFile file;
    file.OpenForWritingToMemory();
    file.SetSecurityLevel(level);
    ASSERT_TRUE(file.SetUserPassword("open"));
    PDObj object(PDObjKind::Other, ParsedValue("<</A[(secret)]>>"), &file);
    EXPECT_TRUE(object.EncryptAttrValue(object.GetValue()));
    // Without this check, two calls that do nothing would pass.
    EXPECT_NE(object.Value()["/A"].FirstElement()->GetBytes(), "secret");
    object.CryptAttrValue(object.GetValue());
    EXPECT_EQ(object.Value()["/A"].FirstElement()->GetBytes(), "secret");
  }
}

TEST(PDAttrDict, KeepsOrderAndSlotsAtAnySize) {
  for (int count : {3, 100}) {
    PDAttrDict table, other;
    // #20 is an escaped blank, and the digits after it are no part of the escape: "/K#201" is the
    // name "K 1".
    for (int i = 0; i < count; ++i) table.Set("/K#20" + std::to_string(i), PDValue::NewInteger(i));
    const int slot = table.FindKey("/K#201");
    table.Set("/Kids", PDValue::NewInteger(-1));
    table.MoveEntry("/K#201", other);
    EXPECT_EQ(table.Lookup("K 1"), nullptr);
    EXPECT_EQ(other.Lookup("K 1")->GetInteger(), 1);
    // A name keeps its slot when its entry has gone, and AddKey makes no entry: for 3 the count
    // below is 3 + 1 for Kids - 1 moved - 1 replaced = 2.
    EXPECT_EQ(table.AddKey("/K#201"), slot);
    table.RenameEntry(0, "/Kids");
    EXPECT_EQ(table.GetCount(), count - 1);
    EXPECT_EQ(table.begin()->slot, PDSlot::Kids);
    EXPECT_EQ(table.At(PDSlot::Kids)->GetInteger(), 0);
    EXPECT_EQ(table.Lookup("/K#200"), nullptr);
  }
}

TEST(PDAttrScan, RemovesWhatIsRefusedAndWhatThatEmpties) {
  struct : PDAttrScan {
    bool OnReference(int slot, PDValue&) override { return slot == PDSlot::Kids; }
  } scan;
  const PDValuePtr value = ParsedValue("<</A[1 0 R]/B[]/C[5 2 0 R]/Kids[3 0 R]/D<</E 4 0 R>>>>");
  EXPECT_TRUE(scan.Scan(value.get()));
  // The last element of /C was removed by the scan, so appending shows that the array knows its
  // new end.
  value->Lookup("/C")->AppendEl(PDValue::NewInteger(6));
  EXPECT_EQ(PrintedValue(value), "<< /B [ ] /C [ 5 6 ] /Kids [ 3 0 R ] >>");
}

TEST(PDParser, CorrectsTheLengthOfAStream) {
  const std::string data(300, 'x'), next = "2 0 obj<<>>stream\n" + std::string(300, 'y') + "\nendstream endobj";
  // 250 is too short, 400 ends inside the second object, as the first ends 18 bytes after its
  // data, and 99999 lies beyond the text; all three become 300. The Length of the inner dictionary
  // must not count.
  const std::pair<std::string, size_t> cases[] = {{"/Length 300", 300}, {"/Length 303", 303},    {"/Length 250", 300},
                                                  {"/Length 400", 300}, {"/Length 99999", 300},  {"/Length -7", 300},
                                                  {"/Length 0", 300},   {"/A<</Length 9>>", 300}};
  for (const auto& [entries, length] : cases) {
    const std::string text = "1 0 obj<<" + entries + ">>stream\r\n" + data + "\nendstream\nendobj\n" + next;
    PDBufferInput input(text);
    PDParser parser(input);
    EXPECT_EQ(parser.ReadObject(), 1);
    const PDValuePtr stream = parser.TakeRoot();
    EXPECT_EQ(stream->GetData().size(), length) << entries;
    EXPECT_EQ((*stream)[PDSlot::Length].GetInteger(), length) << entries;
  }
}

TEST(PDStream, Decodes) {
  // Two rows for predictor 12 with 2 columns, each led by a 2, which adds the row above: "ab",
  // then a + 1 and b + 1, "bc".
  const std::string deflated = PDStream::Deflate("\2ab\2\1\1");
  const std::string hex = PDValue::EncodeString(deflated, PDStringForm::Hexadecimal).substr(1);
  const std::tuple<std::string, std::string, std::string> cases[] = {
      {"/Filter/A85", "87cURDZ~>", "Hello"},
      {"/Filter/LZWDecode", "\x80\x0B\x60\x50\x22\x0C\x0C\x85\x01", "-----A---B"},
      {"/Filter[/ASCIIHexDecode/FlateDecode]/DecodeParms[null<</Predictor 12/Columns 2>>]", hex, "abbc"},
      {"/Filter/FlateDecode", "x\x9C\xFF\xFF", ""},
      {"/Filter/DCTDecode", "x", "refused"}};
  for (const auto& [entries, data, decoded] : cases) {
    const PDValuePtr value = ParsedValue("<<" + entries + ">>");
    value->SetData(data);
    PDStream stream;
    EXPECT_EQ(stream.Decode(value.get(), nullptr) ? stream.GetText() : "refused", decoded);
  }
}

TEST(PDStream, RenamesResourcesAndShowsText) {
  struct : PDPgStream {
    std::optional<PDString> MapResourceName(const PDString& name) override { return name + "x"; }
  } stream;
  stream.AppendOp("/F1 12 Tf(/F1)Tj/Span/F12 BDC/I Do");
  stream.RenameFont("/F1", "/G");
  stream.RenameResources();
  stream.ShowTextLine("a\tb");
  stream.SetAdvance(5);
  // At 5 a character, a, \344 and four blanks make 6 * 5 = 30, and "c:" with its blank 15; EndText
  // goes back by the sum, 45.
  stream.ShowText("a\\344    c: d");
  stream.EndText();
  EXPECT_EQ(stream.GetText(),
            "/Gx 12 Tf(/F1)Tj/Span/F12 BDC/Ix Do BT\n<610962> Tj\nT*\n"
            "(a\\344)Tj\n30 0 Td\n(c:)Tj\n15 0 Td\n(d)Tj\n-45 0 Td\nET\n");
}

TEST(PDContentReader, ReadsTheOperationsOfAPage) {
  PDFile file;
  ASSERT_TRUE(file.OpenFromMemory(MakePages(1, "0 0 9 9", " [(a) -.5]TJ/P BI /W 1 ID xEIx EI Q")));
  PDContentReader reader(*file.ReadObjectValue(5));
  std::string seen;
  while (const PDStreamTokenPtr operation = reader.NextOperation())
    seen += operation->name + "," + std::to_string(operation->operands.size()) + "," + operation->text + "|";
  // The EI within xEIx does not end the image data, as no white space surrounds it. The data is
  // the third operand of ID, after /W and 1.
  EXPECT_EQ(seen, "TJ,1,[(a) -.5]TJ|BI,1,/P BI|ID,3,/W 1 ID xEIx |EI,0,|Q,0,Q|");
}

}  // namespace

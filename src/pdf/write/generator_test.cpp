/*
 * Checks the generator by the exact bytes it writes and by whole files that are saved and read
 * back. Single values go through a generator over a memory stream, which has no file and so
 * encrypts nothing. The tests with documents read their results anew, so an error in the cross
 * references or in a recorded position shows up there. The steps of the signature test build on
 * one another and cannot be reordered.
 */
#include "pdf/write/generator.h"

#include "pdf/file/parser.h"
#include "pdf/write/write_test_tools.h"

namespace PDF {
namespace {

using namespace std::string_view_literals;

TEST(Generator, WritesValues) {
  // The strings show how the form is chosen: "(" takes four bytes either way, as "(\()" or "<28>",
  // and a tie goes to hexadecimal. The long plain text makes the literal form shorter in spite of
  // its escapes. Only the outermost dictionary stays on one line.
  const std::pair<CObjectPtr, const char*> cases[] = {
      {nullptr, "null"},
      {MakeName("A#B c/\xE9\x7F"), "/A#23B#20c#2F#E9\x7F"},
      {MakeString("a(b)\\\n\x80 enough plain text"), "(a\\(b\\)\\\\\\n\\200 enough plain text)"},
      {MakeString("\0\1\2"sv), "<000102>"},
      {MakeString("("), "<28>"},
      {MakeString(""), "<>"},
      {MakeArray({MakeInteger(INT64_MIN), MakeReal(3.14159265358979), MakeReal(-1e-6), nullptr, MakeBoolean(true)}),
       "[-9223372036854775808 3.14159265359 -0.000001 null true]"},
      {MakeDictionary({{"A", MakeReal(1e15)}, {"B", MakeDictionary({{"C", MakeArray()}})}}),
       "<</A 1000000000000000/B <<\n/C []\n>>>>"},
  };
  for (const auto& [object, text] : cases) {
    const CStreamPtr memory(new BSE::CMemoryStream);
    CGenerator generator(new BSE::CBufferedOutputStream(memory));
    generator.WriteContentObject(object);
    // The bytes may still wait in the buffer until Flush, and reading starts where the memory
    // stream stands, hence Rewind.
    ASSERT_TRUE(generator.Flush() && memory->Rewind());
    EXPECT_EQ(ReadAll(memory), text);
  }
}

TEST(Generator, Formats) {
  // The doubled backslash leaves "\n" as two characters in the format, so the formatter has to
  // resolve the escape itself.
  EXPECT_EQ(
      CGenerator::Format("%x %04X %05d %d %.2f %f %u%%\\n%s %S", 255, 10, 42, -7, 3.14159, 2.5, 1, nullptr, u"é中"),
      "FF 000A 00042 -7 3.14 2.5 %u%\n(null) \xE9\x95");
  char small[4];
  EXPECT_EQ(CGenerator::Sprintf(small, "%d", 12345), -1);
  EXPECT_STREQ(small, "123");
  BSE::WChar wide[32];
  EXPECT_EQ(CGenerator::SprintfW(wide, u"%S%c%s%.2f", "\x80", 0xE9, nullptr, 3.14159), 0);
  EXPECT_EQ(BSE::StrCmp(wide, u"€é3.14159"), 0);

  EXPECT_EQ(CGenerator::atol("12 3-4a5"), -1234);
  EXPECT_DOUBLE_EQ(CGenerator::atof("-1.2.3"), -1.23);
  EXPECT_EQ(CGenerator::atof(nullptr), 0);
}

// Objects in object streams must stay within reach of a field that is sized for a small file.
TEST(Generator, CrossReferenceFieldsHoldHighNumbers) {
  CWrittenDocument document({.useXRefStreams = true});
  ASSERT_TRUE(AddPageWith(document, ""));
  document.GetCatalog()->AddEntry("High",
                                  AddEntries(document.GetFile()->CreateObject(70000, 0, 0), {{"A", MakeInteger(1)}}));
  const std::string file = document.Save();
  // In a larger file the positions alone would ask for wider fields, and the test would prove
  // nothing.
  EXPECT_LT(file.size(), 0xFFFFu);
  EXPECT_TRUE(IsSoundPDF(file));
  CTestDocument read(file);
  EXPECT_EQ(read.GetCatalog()["High"]["A"]->GetIntegerValue(), 1);
  // A reader may rebuild broken cross references and still find the value, so the value alone is
  // not enough.
  EXPECT_FALSE(read.GetFile()->WasRepaired());
}

TEST(Generator, FillsInASignature) {
  CWrittenDocument document(MakeFileWith({}));
  CFile& file = *document.GetFile();
  // Room for four bytes, which is ten in the file: eight hexadecimal digits and the angle
  // brackets.
  const auto contents = BSE::MakeObject<CContentsObject>(4);
  const CObjectPtr range(new CByteRangeObject(contents));
  const CObjectPtr signature = AddEntries(file.CreateObject(), {{"Contents", contents.Get()}, {"ByteRange", range}});
  // Nothing has been written yet, so there is no place to fill in.
  EXPECT_FALSE(file.UpdateByteRange(range));
  ASSERT_TRUE(file.WriteChanges());
  ASSERT_TRUE(signature->Load());  // fills the reader's buffer with the placeholders

  // A second, empty pair, whose places are found by parsing the file. They must match those noted
  // while writing.
  const auto again = BSE::MakeObject<CByteRangeObject>(new CContentsObject(0));
  ASSERT_TRUE(CParser(&file).LocateSignatureRanges(signature, again.Get()));
  const auto getPlace = [](const auto* value) { return std::pair(value->m_position, value->m_size); };
  EXPECT_EQ(getPlace(again->GetContents()), getPlace(contents.Get()));
  EXPECT_EQ(getPlace(again.Get()), getPlace(dynamic_cast<CByteRangeObject*>(range.Get())));

  // Five bytes do not fit the room for four, and the refusal must leave the placeholder as it was
  // for the next try.
  contents->SetValue("12345");
  EXPECT_FALSE(file.UpdateSignatureContents(contents.Get()));
  contents->SetValue("\xAB\xCD\xEF");
  // Load reads the signature again, so the checks below see what is in the file.
  ASSERT_TRUE(file.UpdateByteRange(range) && file.UpdateSignatureContents(contents.Get()) && signature->Load());
  // Three bytes in the room for four: the rest is filled with a zero.
  EXPECT_EQ(signature["Contents"]->GetStringValue().GetView(), "\xAB\xCD\xEF\0"sv);
  const CObjectPtr written = signature["ByteRange"];
  // The array holds two pairs of start and length. The first part starts at 0, so its length is
  // also where the gap begins.
  const int64_t gap = written[1]->GetIntegerValue(), behind = written[2]->GetIntegerValue();
  const std::string bytes = document.Save();
  EXPECT_EQ(bytes.substr(gap, behind - gap), "<ABCDEF00>");
  // The second part must reach the very end of the file.
  EXPECT_EQ(behind + written[3]->GetIntegerValue(), std::ssize(bytes));
}

}  // namespace
}  // namespace PDF

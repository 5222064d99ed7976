/*
 * Round trips through PDFile: pages are written to memory, Close finishes the file, and a second
 * PDFile opens the bytes and must find the same pages, notes and contents. The other cases start
 * from small files made as text and change them by appended updates, replaced words or a ring in
 * the page tree, to see what still opens and which error is given.
 */
#include "linearizer/core/file.h"

#include <gmock/gmock.h>

#include "linearizer/core/stream.h"
#include "pdf/write/write_test_tools.h"
#include "sample_pdf.h"

using namespace std::string_literals;

namespace {

// Each page has its number as its content.
void WriteNumberedPages(PDFile& file, int count) {
  for (int i = 0; i < count; ++i) {
    PDStream content;
    // Odd pages are compressed and even ones are not, so two pages go through both forms.
    content.SetCompress(i % 2);
    content.AppendOp(std::to_string(i) + " w");
    PDObj page(PDObjKind::Page, PDValue::NewDictionary(), &file);
    page.SetNumber(file.NewObjectNumber());
    PDAttrDict& entries = *page.GetValue()->GetDict();
    entries.Set("/Type", PDValue::NewText("/Page"));
    // AddPage needs the page's number, so that is taken first. The content stream is written as an
    // object of its own before page.Write begins the page.
    entries.Set("/Parent", PDValue::NewReference(file.AddPage(page.GetNumber())));
    entries.Set("/Contents", PDValue::NewReference(content.Write(file)));
    entries.Set("/Note", PDValue::NewString("\xFE\xFF\0\xA0"s));
    ASSERT_TRUE(page.Write(file));
  }
}

std::string ContentOfPage(PDFile& file, int index) {
  PDStream stream;
  const PDObjPtr page = file.ReadObjectValue(file.GetPageObjectNumber(index));
  EXPECT_EQ(page->Value()["/Note"].GetBytes(), "\xFE\xFF\0\xA0"s);
  EXPECT_TRUE(stream.Decode(*file.ReadObjectValue(page->Value()[PDSlot::Contents].GetReference())));
  return stream.GetText();
}

TEST(PDFile, WritesAPageTreeOfAnySize) {
  for (int count : {1, 6, 13, 40, 217}) {
    PDFile output, input;
    output.OpenForWritingToMemory();
    output.NewObjectNumber();  // stays free
    WriteNumberedPages(output, count);
    const int64_t last = output.GetPageObjectNumber(count - 1);
    ASSERT_TRUE(output.Close());
    const std::string bytes(output.GetMemory());
    EXPECT_TRUE(PDF::IsSoundPDF(bytes));
    // The 300 bytes in front leave the offsets in the file 300 too small, so the reader has to
    // count from the header.
    ASSERT_TRUE(input.OpenFromMemory(std::string(300, '#') + bytes));
    EXPECT_EQ(input.FindPageIndex(last), count - 1);
    EXPECT_TRUE(input.ScanPageTree());
    EXPECT_EQ(input.GetPageCount(), count);
    EXPECT_EQ(ContentOfPage(input, count - 1), std::to_string(count - 1) + " w");
  }
}

TEST(PDFile, EncryptsAtEveryLevel) {
  for (int level : {40, 5, 128, 256}) {
    PDFile output, input;
    output.OpenForWritingToMemory();
    output.SetPermissionText("ps");
    output.SetSecurityLevel(level);
    // FE FF marks UTF-16, so the owner password is the two characters o and w, which the reader
    // gives below as plain ow.
    ASSERT_TRUE(output.SetOwnerPassword("\xFE\xFF\0o\0w"s) && output.SetUserPassword("user"));
    WriteNumberedPages(output, 2);
    ASSERT_TRUE(output.Close());
    const std::string bytes(output.GetMemory());
    for (const char* password : {"user", "ow"}) EXPECT_TRUE(PDF::IsSoundPDF(bytes, password)) << level;
    ASSERT_TRUE(input.OpenFromMemory(bytes, "wrong"));
    EXPECT_FALSE(input.IsEncrypting());
    EXPECT_EQ(input.Authenticate("user"), 1);
    EXPECT_EQ(input.Authenticate("wrong"), 0);
    EXPECT_TRUE(input.SetPassword("ow"));
    // This is -24: the text ps takes the bits 4 and 16 away from -4.
    EXPECT_EQ(input.GetPermissions(), -4 & ~4 & ~16);
    ASSERT_EQ(input.GetPageCount(), 2);
    EXPECT_EQ(ContentOfPage(input, 1), "1 w");
  }
}

TEST(PDFile, RefusesANumberTwice) {
  PDFile file;
  file.OpenForWritingToMemory();
  // In a new section 7 is another object, so only the third call meets a number already used.
  EXPECT_TRUE(file.BeginObject(7) && file.BeginObject(7, file.NewSection()));
  EXPECT_FALSE(file.BeginObject(7));
  EXPECT_EQ(file.GetError(), PDFile::WrittenTwice);
}

// An update that sets object 4, or frees it.
std::string WithUpdate(std::string file, const std::string& value, bool asStream) {
  // Ten steps over the word and the byte after it. The last startxref is the newest, so updates
  // can be stacked.
  const std::string previous = std::to_string(atoi(file.c_str() + file.rfind("startxref") + 10));
  const std::string entries = "/Size 7/Root 1 0 R/Prev " + previous;
  const size_t offset = file.size();
  file += "4 0 obj " + value + " endobj\n";
  const size_t section = file.size();
  // One row for /W[1 2 0]: a byte that is 1 in use or 0 free, then the offset in two bytes, high
  // byte first. Offset 600 gives 1, 2, 88; offsets must stay below 65536.
  const std::string row = {!value.empty(), static_cast<char>(offset >> 8), static_cast<char>(offset)};
  file += asStream ? "6 0 obj" + MakeStream(row, entries + "/Type/XRef/W[1 2 0]/Index[4 1]") + " endobj"
                   : "xref\n4 1\n" + std::to_string(offset) + (value.empty() ? " 1 f" : " 0 n") + "\ntrailer<<" +
                         entries + ">>";
  return file + "\nstartxref\n" + std::to_string(section) + "\n%%EOF\n";
}

TEST(PDFile, TheNewestSectionWinsWhateverItsForm) {
  for (bool firstIsStream : {false, true})
    for (bool secondIsStream : {false, true})
      for (const std::string newest : {"/New", ""}) {
        PDFile file;
        const std::string older = WithUpdate(MakePages(1, "0 0 9 9", ""), "/Old", firstIsStream);
        ASSERT_TRUE(file.OpenFromMemory(WithUpdate(older, newest, secondIsStream)));
        // When the newest section frees object 4, the result must be empty and not the /Old of the
        // section before.
        EXPECT_EQ(file.Resolve(*PDValue::NewReference(4))->GetText(), newest);
        EXPECT_EQ(file.GetPageCount(), 1);
      }
}

TEST(PDFile, SaysWhyItCannotOpen) {
  const std::string sound = MakePages(1, "0 0 9 9", "");
  // Error 0 means that the file must open all the same, as with a table said to begin at 1 or with
  // 5000 blanks at the end.
  const std::pair<std::string, int> cases[] = {{Replaced(sound, "xref\n0 6", "xref\n1 6"), 0},
                                               {sound + std::string(5000, ' '), 0},
                                               {std::string(1001, ' ') + sound, PDFile::NoHeader},
                                               {Replaced(sound, " n ", " x "), PDFile::BadCrossReference},
                                               {Replaced(sound, "startxref", ""), PDFile::NoStartXref},
                                               {Replaced(sound, "Root 1", "Root 9"), PDFile::ObjectUnreadable},
                                               {Replaced(sound, "PDF-1.7", "PDF-2.0"), PDFile::UnsupportedVersion}};
  const CTestFolder folder;
  for (const auto& [bytes, error] : cases)
    for (int options : {0, int(PDFile::ReadIntoMemory)}) {
      PDFile file;
      EXPECT_EQ(file.OpenFile(folder.Write("file.pdf", bytes).c_str(), options), error == 0);
      EXPECT_EQ(file.GetError(), error);
      EXPECT_EQ(file.GetPageCount(), error == 0);
    }
}

TEST(PDFile, RingsInThePageTreeEnd) {
  // Objects 2 and 3 are each other's parent and child, so the way up from page 4 goes 3, 2, 3 and
  // so on without reaching a root.
  const std::string ring = MakePDF({"<</Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]/Parent 3 0 R>>",
                                    "<</Type/Pages/Kids[4 0 R 2 0 R]/Parent 2 0 R>>", "<</Type/Page/Parent 3 0 R>>"});
  for (bool scans : {false, true}) {
    PDFile file;
    ASSERT_TRUE(file.OpenFromMemory(ring));
    EXPECT_EQ(file.FindPageIndex(4), -1);
    if (scans) file.ScanPageTree();
    EXPECT_EQ(file.GetPageCount(), 1);
  }
}

}  // namespace

/*
 * Saves PDF documents, new ones and updates to opened ones, and checks the bytes that come out.
 * The tests build small files from text, change them through the object model and commit or save
 * them, then read the result back with this library or run qpdf and pdfinfo on it. Where an update
 * cannot be made, the output has to equal the bytes that were there before. The last test also
 * lowers the file size limit of the process, which it has to restore.
 */
#include <sys/resource.h>
#include <csignal>

#include "pdf/crypt/standard_security_handler.h"
#include "pdf/file/error_codes.h"
#include "pdf/file/object_stream.h"
#include "pdf/object/copier.h"
#include "pdf/write/write_test_tools.h"

namespace PDF {
namespace {

using testing::HasSubstr;
using testing::Not;

std::string ReadProjectFile(const std::string& name) {
  return ReadAll(new BSE::CFileStream(ProjectFile(name).c_str(), BSE::CFileStream::ForReading));
}

void SetTitle(CDocument& document, const char* title) {
  CFile& file = *document.GetFile();
  // An opened file may have no info dictionary, so one is made before the entry is added.
  if (!file.GetInfo()) file.SetInfo(file.CreateObject());
  file.GetInfo()->AddEntry("Title", MakeString(title));
  document.SetModified();
}

// A chain of small objects in all groups, the last of which are changed after they have been written.
TEST(FileWriter, FillsObjectStreams) {
  constexpr int Count = 6000;
  // The same steps run for both versions, since 1.4 knows neither object streams nor
  // cross-reference streams; the chain must read back alike in either form.
  for (int version : {0x1400, 0x1500}) {
    CWrittenDocument document({.useXRefStreams = true}, version);
    CObjectPtr chain;
    for (int i = 0; i < Count; ++i)
      chain = AddEntries(document.GetFile()->CreateObject(0, 0, i % 4), {{"Value", MakeInteger(i)}, {"Next", chain}});
    // Only the newest object is flushed; the other 5,999 are reached through its Next entries.
    ASSERT_TRUE(chain->Flush(true));
    CObjectPtr link = chain;
    // Changes the first 20 links after they went out. Those with i divisible by 3 stay unwritten
    // until the document is saved, the others are written a second time at once, so both ways of
    // replacing an object are covered.
    for (int i = 0; i < 20; ++i, link = link["Next"]) {
      link->AddEntry("Value", MakeInteger(link["Value"]->GetIntegerValue() + Count));
      ASSERT_TRUE(i % 3 == 0 || link->Flush(false));
    }
    document.GetCatalog()->AddEntry("Chain", chain);
    ASSERT_TRUE(AddPageWith(document, ""));
    const std::string file = document.Save();
    EXPECT_TRUE(IsSoundPDF(file));

    CTestDocument read(file);
    int count = 0;
    // The chain runs from the newest object to the oldest. The first link holds 5999 + 6000 =
    // 11999, the link at count 20 the unchanged 5979; an outdated copy of a changed object would
    // show up as a value that is 6000 too small.
    for (link = read.GetCatalog()["Chain"]; link; link = link["Next"], ++count)
      ASSERT_EQ(link["Value"]->GetIntegerValue(), Count - 1 - count + (count < 20 ? Count : 0));
    EXPECT_EQ(count, Count);
    EXPECT_THAT(read.codes, testing::IsEmpty());
    EXPECT_EQ(read.GetFile()->HasXRefStream(), version == 0x1500);
    EXPECT_EQ(read.GetFile()->LoadAllObjectStreams().size() > 6, version == 0x1500);
  }
}

TEST(FileWriter, EncryptsInEachStrength) {
  const struct {
    int keyBits;
    const char *method, *revision;
  } cases[] = {{40, nullptr, "R = 2"}, {128, "V2", "R = 3"}, {128, "AESV2", "R = 4"}, {256, "AESV3", "R = 6"}};
  const CTestFolder folder;
  for (const auto& c : cases) {
    SCOPED_TRACE(c.revision);
    // Called twice per case, because the keys of two files with the same contents and passwords
    // are compared below.
    auto write = [&] {
      CWrittenDocument document({CTextString("user"), CTextString("owner"),
                                 CStandardSecurityHandler::ParsePermissions("mx0pc"), c.keyBits, c.method, c.method, "",
                                 false, true});
      SetTitle(document, "Secret title");
      const CObjectPtr packed = document.GetFile()->CreateObject(0, 0, 1), plain = document.GetFile()->CreateObject();
      packed->SetValueObject(MakeString("Secret string"));
      plain->Encode(MakeInput("Secret data"), nullptr, nullptr);
      AddEntries(document.GetCatalog(), {{"Packed", packed}, {"Plain", plain}});
      for (int i = 0; i < 21; ++i) EXPECT_TRUE(AddPageWith(document, "% Secret content"));
      // Read while the document is still being written: the content has to come back as plain
      // text.
      EXPECT_EQ(ReadAll(document.GetPage(1).GetContents()), "% Secret content");
      return document.Save();
    };
    const std::string file = write(), path = folder.Write("first.pdf", file);
    // The title, the string, the stream data and the page contents all contain this word, so a
    // single search covers them.
    EXPECT_THAT(file, Not(HasSubstr("Secret")));
    EXPECT_TRUE(IsSoundPDF(file, "user"));
    EXPECT_THAT(RunTool("qpdf --password=user --decrypt --qdf " + path + " -"),
                AllOf(HasSubstr("Secret title"), HasSubstr("Secret string"), HasSubstr("Secret data"),
                      HasSubstr("Secret content")));
    const std::string show = "qpdf --password=owner --show-encryption --show-encryption-key ";
    const std::string shown = RunTool(show + path);
    // The permission string is the same in all four cases and has to give the same number in each
    // revision.
    EXPECT_THAT(shown, AllOf(HasSubstr(c.revision), HasSubstr("P = -3884"), HasSubstr("is owner password")));
    EXPECT_NE(shown, RunTool(show + folder.Write("second.pdf", write())));  // in the key
    for (const char* password : {"user", "owner", "wrong"})
      EXPECT_EQ(CWrittenDocument(file, password).isOpen, *password != 'w');
  }
}

TEST(FileWriter, RefusesWhatCannotBeEncrypted) {
  const CTextString password("user");
  EXPECT_THAT(CWrittenDocument({password}, 0x1701).codes, testing::ElementsAre(Code::EncryptedPdfA));
  // The first set asks for 256 bits without naming a method, the second pairs different methods
  // for strings and streams. Both have to fail on creation, with one error code and no open
  // document.
  for (const SCreateOptions& options : {SCreateOptions{.permissions = 0, .keyBits = 256},
                                        {.permissions = 0, .stringMethod = "V2", .streamMethod = "AESV2"}}) {
    CWrittenDocument document(options);
    EXPECT_FALSE(document.isOpen || document.IsOpen());
    EXPECT_THAT(document.codes, testing::ElementsAre(Code::BadEncryptionParameters));
  }
}

TEST(FileWriter, LeavesPlainMetadataPlain) {
  const CTestFolder folder;
  const std::string xml = "<x:xmpmeta xmlns:x='adobe:ns:meta/'/>";
  // The helper's own objects end at number 5, so the first one passed in is object 6, which the
  // Metadata entry refers to.
  const std::string source =
      folder.Write("in.pdf", MakeFileWith({MakeStream(xml, "/Type/Metadata/Subtype/XML")}, "/Metadata 6 0 R"));
  // The empty user password lets the file be opened below without one, while the metadata stream
  // stays unencrypted in a file whose other streams are encrypted.
  RunTool("qpdf --encrypt '' o 256 --cleartext-metadata -- " + source + " " + folder.Path("out.pdf"));
  CWrittenDocument document(folder.Read("out.pdf"));
  EXPECT_EQ(ReadAll(document.GetMetadataStream()->OnGetDecodedStream()), xml);
  document.GetMetadataStream()->Encode(MakeInput("<changed/>"), nullptr, nullptr);
  // Rewriting the stream must keep the exception: had it been encrypted like the others, the text
  // would not be found in the saved bytes.
  ASSERT_TRUE(document.GetMetadataStream()->Flush(false));
  EXPECT_THAT(document.Save(), HasSubstr("<changed/>"));
}

TEST(FileWriter, AppendsUpdates) {
  const std::string plain = MakePages(2, "0 0 100 100", "0 0 9 9 re f"), junk = Repeated("junk\n", 150);
  // The added Prev leads to offset 3, where no cross-reference section begins. The case that uses
  // it also inserts three blanks before object 4, so that offsets behind them no longer fit.
  const std::string noTable = plain.substr(0, plain.find("xref")),
                    wrongStart = Replaced(plain, "/Size 7", "/Size 7/Prev 3");
  const std::pair<const char*, std::string> cases[] = {
      {"table", plain},
      {"junk before the header", junk + plain},
      {"no cross references", junk + noTable},
      {"broken chain", Replaced(wrongStart, "4 0 obj", "   4 0 obj")},
      {"RC4", ReadProjectFile("tests/encrypted/r3.pdf")},
      {"AES and object streams", ReadProjectFile("tests/encrypted/r6_object_streams.pdf")},
  };
  const CTestFolder folder;
  for (const auto& [name, original] : cases) {
    SCOPED_TRACE(name);
    CWrittenDocument document(original, "owner");
    SetTitle(document, "First");
    // Writes a first update, so that saving appends a second one behind it and the file ends up
    // with two.
    ASSERT_TRUE(document.Commit());
    SetTitle(document, "Second");
    document.GetPage(1).SetRotate(90);
    const std::string file = document.Save();
    EXPECT_TRUE(file.starts_with(original));
    EXPECT_TRUE(IsSoundPDF(file, "owner"));
    // In the pattern the plus sign repeats the blank before it; it is not part of the number.
    EXPECT_THAT(RunTool("pdfinfo -opw owner " + folder.Write("file.pdf", file)),
                AllOf(HasSubstr("Second"), testing::ContainsRegex("rot: +90"), Not(HasSubstr("Error"))));
    CWrittenDocument read(file, "owner");
    EXPECT_NE(ReadAll(read.GetPage(1).GetContents()), "(no data)");
    // Holds for the damaged originals as well: the appended section alone must lead a reader to
    // the objects, without another repair.
    EXPECT_FALSE(read.GetFile()->WasRepaired());
  }
}

TEST(FileWriter, SavesWhatWasChangedInMemoryOnly) {
  const CStreamPtr stream = MakeInput(MakeFileWith({"<</Old 1>>", "(gone)"}, "/A 6 0 R"));
  CFile file;
  ASSERT_TRUE(file.Open(stream, true));
  // Marking the object as changed must not keep its old entry from being loaded; the size of 2
  // below counts Old and New.
  file.GetObject(6)->SetDirty(true);  // before it has been read
  file.GetObject(6)->AddEntry("New", MakeInteger(2));
  // The object is still locked when the file is closed, and its change has to be saved all the
  // same.
  file.GetObject(6)->Lock();
  file.GetXRefTable().FreeObject(7);
  ASSERT_TRUE(file.Close() && stream->Rewind());
  const std::string bytes = ReadAll(stream);
  EXPECT_TRUE(IsSoundPDF(bytes));
  CTestDocument read(bytes);
  EXPECT_EQ(read[6]->GetSize(), 2);
  EXPECT_FALSE(read[7]);
}

TEST(FileWriter, AnUpdateLosesNothingThatOnlyOtherReadersUnderstand) {
  // Object 7 lies in an object stream with an unknown filter, and the false start offset 9 hides
  // the cross-reference table. A new section listing only the objects found here would drop object
  // 7 for readers that know the filter, so closing must fail and leave the bytes alone.
  const std::string file = MakeFileWith({MakeStream("7 0 (more)", "/Type/ObjStm/N 1/First 4/Filter/FutureCodec")}),
                    original = Replaced(file, "startxref", "startxref 9 %");
  const CStreamPtr stream = MakeInput(original);
  CFile updated;
  ASSERT_TRUE(updated.Open(stream, true));
  updated.GetObject(5)->AddEntry("New", MakeInteger(1));
  EXPECT_FALSE(updated.Close());
  ASSERT_TRUE(stream->Rewind());
  EXPECT_EQ(ReadAll(stream), original);
}

TEST(FileWriter, ReadingChangesNothing) {
  // The blanks are as long as the entry they replace, so the offsets in the cross-reference table
  // stay right.
  const std::string original = Replaced(MakeFileWith({}), "/Parent 2 0 R", "             ");
  CWrittenDocument document(original);
  EXPECT_TRUE(document.GetPage(1)->IsDirty());  // mended
  EXPECT_TRUE(document.GetDefaultFont());
  EXPECT_TRUE(document.Commit());
  EXPECT_EQ(document.Save(), original);
}

TEST(FileWriter, NewObjectsTakeNoNumberOfTheFile) {
  // Object 6 stands behind the table, which does not list it, yet the page refers to it. A new
  // object with that number would suddenly become the page's resources.
  const std::string unlisted = Replaced(MakeFileWith({}), "startxref", "6 0 obj (hidden) endobj startxref");
  CTestDocument read(Replaced(unlisted, "/Resources 4 0 R", "/Resources 6 0 R"));
  EXPECT_GT(read.GetFile()->CreateObject()->GetObjNumber(), 6);
  EXPECT_EQ(
      CWrittenDocument(Replaced(MakeFileWith({}), "/Size 6", "/Size 9")).GetFile()->CreateObject()->GetObjNumber(), 9);
}

// Rows of 125 bytes from a source that gives 8,192 at a time.
TEST(FileWriter, EncodesWholeRowsOfACopyWhoseSourceIsGone) {
  // One read of 8,192 bytes holds 65 rows and 67 bytes of the next, so the encoder has to carry
  // the rest over to the following read.
  std::string samples;
  for (int i = 0; i < 125 * 700; ++i) samples += static_cast<char>(i / 77);
  CWrittenDocument document;
  {
    CTestDocument source(MakeFileWith({"<</Width 1000/Height 700/BitsPerComponent 1>>"}));
    // A K of -1 selects Group 4 coding, in which each row is coded against the one before, so a
    // row split in two would spoil those behind it.
    source[6]->Encode(MakeInput(samples), "CCITTFaxDecode",
                      MakeDictionary({{"K", MakeInteger(-1)}, {"Columns", MakeInteger(1000)}}));
    // The second pass shows that decoding does not use up the data.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(ReadAll(source[6]->OnGetDecodedStream()), samples);
    CObjectCopier copier(source.GetFile(), document.GetFile());
    // Without flushing, the copy is written only when the document is saved, after the source
    // document has been destroyed.
    copier.SetFlush(false);
    document.GetCatalog()->AddEntry("Image", copier.Traverse(source[6]));
  }
  EXPECT_EQ(ReadAll(CTestDocument(document.Save()).GetCatalog()["Image"]->OnGetDecodedStream()), samples);
}

TEST(FileWriter, FailedUpdateIsTakenBack) {
  using FSpoil = void (*)(CDocument&, CTestDocument & other);
  const std::pair<const char*, FSpoil> cases[] = {
      {"data that is gone",
       [](CDocument& document, CTestDocument& other) {
         // The copy is not flushed, so closing the other file takes its data away before the
         // update is written.
         CObjectCopier copier(other.GetFile(), document.GetFile());
         copier.SetFlush(false);
         copier.Traverse(other[3]);
         other.Close();
       }},
      {"object of another file",
       [](CDocument& document, CTestDocument& other) { document.GetPage(1).SetThumb(other[3]); }},
      {"full disk",
       [](CDocument& document, CTestDocument&) {
         // 300,000 bytes exceed the limit of 100,000 set below, so writing breaks off after part
         // of the update may be out.
         document.GetFile()->CreateObject()->Encode(MakeInput(std::string(300000, 'x')), nullptr, nullptr);
       }},
  };
  rlimit limit, small;
  getrlimit(RLIMIT_FSIZE, &limit);
  small = {100000, limit.rlim_max};
  // By default this signal ends the process when a write passes the limit; ignored, it lets the
  // write fail with an error instead.
  const auto oldHandler = signal(SIGXFSZ, SIG_IGN);
  const std::string original = MakePages(1, "0 0 100 100", "0 0 9 9 re f");
  const CTestFolder folder;
  for (const auto& [name, spoil] : cases) {
    const std::string path = folder.Write("file.pdf", original);
    CDocument document;
    CTestDocument other(original);
    ASSERT_TRUE(document.Open(BSE::MakeObject<BSE::CFileStream>(path.c_str(), BSE::CFileStream::ForUpdate), {}, true));
    // A sound change comes first, so each case has something to append besides the part that
    // fails.
    EXPECT_TRUE(AddPageWith(document, ""));
    spoil(document, other);
    setrlimit(RLIMIT_FSIZE, &small);
    const bool isSaved = document.Close();
    // The limit holds for every file the process writes, so it covers the closing alone and is
    // lifted before results are reported. Only the soft limit was lowered, which is why it may be
    // raised again.
    setrlimit(RLIMIT_FSIZE, &limit);
    EXPECT_FALSE(isSaved) << name;
    EXPECT_EQ(folder.Read("file.pdf"), original) << name;
  }
  signal(SIGXFSZ, oldHandler);
}

}  // namespace
}  // namespace PDF

// Documents that are encrypted, damaged or hostile.
#include <filesystem>
#include <fstream>
#include <regex>
#include <sstream>

#include "bse/work_limit.h"
#include "test_files.h"
#include "test_memory.h"
#include "test_page.h"

namespace {

// Opens broken, encrypted and greedy documents and checks that each shows its page or ends with
// the expected error code. Most tests take a one-page file from MakePages or MakeCompressed, spoil
// it by replacing text, and hand it to ShowsRedPage, which renders it, or to GetOpenError, which
// reads the code. MakeChain supplies linked objects for the slow cases. The time limit in
// CWorkLimit is shared state, so the tests that change it put it back at their end.
constexpr unsigned NoHeader = 0x80410104, BadTrailer = 0x8041010E, NoRoot = 0x8041010F, WrongPassword = 0x80410112,
                   ProprietaryHandler = 0x80410118, UnknownAlgorithm = 0x80410119, NoSuchPage = 0x80410401;

// It is 23 bytes long, and the case "length too small" looks for /Length 23, so both must change
// together.
const std::string RedPage = "1 0 0 rg 0 0 20 20 re f";

// 0 when it opens.
unsigned GetOpenError(const std::string& file, const char* password = nullptr) {
  CTestConverter converter;
  return converter.Open(file, password) ? 0 : VorluxGetErrorCode(converter);
}

testing::AssertionResult ShowsRedPage(const std::string& file, const char* password = nullptr) {
  CTestConverter converter;
  if (!converter.Open(file, password))
    return testing::AssertionFailure() << "error " << std::hex << VorluxGetErrorCode(converter);
  if (VorluxGetPageCount(converter) != 1)
    return testing::AssertionFailure() << VorluxGetPageCount(converter) << " pages";
  SRGB color = converter.Render().At(10, 10);
  return color == Red ? testing::AssertionSuccess() : testing::AssertionFailure() << color;
}

std::string CutAt(const std::string& file, const char* text) { return file.substr(0, file.rfind(text)); }

std::string Changed(const std::string& file, const char* pattern, const char* to) {
  return std::regex_replace(file, std::regex(pattern), to);
}

// See tools/make_encrypted_samples.
std::string ReadEncrypted(const std::string& name) {
  std::ostringstream bytes;
  bytes << std::ifstream(ProjectFile("tests/encrypted/" + name + ".pdf"), std::ios::binary).rdbuf();
  return bytes.str();
}

// The catalog, the tree and the page lie in an object stream, and the cross references are a stream.
std::string MakeCompressed(const std::string& counts = "/N 3", const std::string& layout = "/Size 7/W[1 2 1]") {
  std::string index, objects;
  int number = 0;
  for (const char* object : {"<</Type/Catalog/Pages 2 0 R>>", "<</Type/Pages/Count 1/Kids[3 0 R]>>",
                             "<</Type/Page/Parent 2 0 R/MediaBox[0 0 20 20]/Contents 4 0 R>>"}) {
    // Pairs of object number and offset, the offset taken before the body is appended. The first
    // bodies have 29 and 35 bytes, so the index reads "1 0 2 29 3 64 ".
    index += std::to_string(++number) + " " + std::to_string(objects.size()) + " ";
    objects += object;
  }
  // Four bytes an entry, as /W[1 2 1] says. Object 0 is free; objects 1 to 3 have type 2 and lie
  // in stream 5 at positions 0 to 2. A string literal would end at the first zero byte, a list
  // does not.
  std::string file = "%PDF-1.5\n", entries = {0, 0, 0, 0, 2, 0, 5, 0, 2, 0, 5, 1, 2, 0, 5, 2};
  auto begin = [&] {
    // This must come before the header is appended, as the current size is the object's offset,
    // high byte first. Object 4 follows the 9 bytes of the first line and gets 1, 0, 9, 0.
    entries += {1, char(file.size() >> 8), char(file.size()), 0};
    file += std::to_string(++number) + " 0 obj\n";
  };
  begin();
  file += MakeStream(RedPage) + "\nendobj\n";
  begin();
  file += MakeStream(index + objects, "/Type/ObjStm/First " + std::to_string(index.size()) + counts) + "\nendobj\n";
  // Taken before begin() adds the header of object 6. That call also adds the stream's own entry,
  // which completes the seven that /Size states.
  const std::string start = std::to_string(file.size());
  begin();
  return file + MakeStream(entries, "/Type/XRef/Root 1 0 R" + layout) + "\nendobj\nstartxref\n" + start + "\n%%EOF\n";
}

TEST(Opening, EveryKindOfEncryptionTakesBothPasswordsAndNoOther) {
  for (const char* name : {"r2", "r3", "r4_rc4", "r4_aes", "r5", "r6", "r6_object_streams"}) {
    SCOPED_TRACE(name);
    const std::string file = ReadEncrypted(name);
    EXPECT_TRUE(ShowsRedPage(file, "owner"));
    EXPECT_TRUE(ShowsRedPage(CutAt(file, "startxref"), "owner"));
    EXPECT_EQ(GetOpenError(file), WrongPassword);
    EXPECT_EQ(GetOpenError(file, "user"), WrongPassword);

    CTestConverter converter;
    ASSERT_TRUE(VorluxOpenMemW(converter, file.data(), file.size(), reinterpret_cast<const VorluxChar*>(u"\u00FCser")));
    // The red page proves that streams are decrypted. This name is a string, for which /StrF may
    // name another filter.
    EXPECT_STREQ(VorluxOcgGetNameA(VorluxGetOcg(converter, 0)), "Secret");
  }
}

TEST(Opening, UnusualEncryptionDictionaries) {
  const std::string file = ReadEncrypted("r4_aes");
  // The space after 48 keeps the text as long as before, and so the offsets. AES in revision 4 has
  // 128-bit keys whatever /Length says.
  EXPECT_TRUE(ShowsRedPage(Replaced(file, "/Length 128", "/Length 48 "), "owner"));
  EXPECT_TRUE(ShowsRedPage(Replaced(file, "/StrF /StdCF", "/StrF /Identity"), "owner"));
  // Drops the second identifier but keeps the first, which is the one that enters the key.
  EXPECT_TRUE(ShowsRedPage(Changed(file, "(/ID \\[<\\w+>)<\\w+>", "$1"), "owner"));
  EXPECT_TRUE(ShowsRedPage(Replaced(ReadEncrypted("r2"), "/V 1", "/V 2"), "owner"));
  // 16 is the key length counted in bytes, 128 / 8, where the entry should count bits.
  EXPECT_TRUE(ShowsRedPage(Replaced(ReadEncrypted("r3"), "/Length 128", "/Length 16 "), "owner"));
  EXPECT_EQ(GetOpenError(Replaced(file, "/StmF /StdCF", "/StmF /Identity"), "owner"), ProprietaryHandler);
  EXPECT_EQ(GetOpenError(Replaced(file, "/Standard", "/Homemade"), "owner"), ProprietaryHandler);
  EXPECT_EQ(GetOpenError(Replaced(file, "/Standard", "/Other/SubFilter/adbe.pkcs7.s4"), "owner"), UnknownAlgorithm);
  EXPECT_EQ(GetOpenError(Replaced(ReadEncrypted("r6"), "/Perms", "/Gone "), "owner"), WrongPassword);
}

TEST(Opening, DamageThatAnyFileMayHave) {
  for (const std::string& file : {MakePages(1, "0 0 20 20", RedPage), MakeCompressed()}) {
    // The case "none" shows that the file itself is sound. With /Length 13, a reader that believes
    // it gets "1 0 0 rg 0 0 " and no rectangle. For the ring, the offset is read behind the 9
    // characters of "startxref" and /Prev leads back to the same section; it is inserted behind
    // the section's start, so that offset stays right.
    const std::pair<const char*, std::string> cases[] = {
        {"none", file},
        {"junk in front", std::string(100, '(') + file},
        {"junk behind", file + std::string(5000, 'x')},
        {"no header", file.substr(file.find('\n'))},
        {"all offsets wrong", Replaced(file, "obj\n", "obj\r\n")},
        {"no separators", Replaced(Replaced(file, "endobj\n", "endobj"), "0 obj", "0obj")},
        {"no endobj", Replaced(file, "endobj", "")},
        {"no endstream", Replaced(file, "endstream", "")},
        {"length too small", Replaced(file, "/Length 23", "/Length 13")},
        {"start at 0", CutAt(file, "startxref") + "startxref 0\n%%EOF"},
        {"start below 0", CutAt(file, "startxref") + "startxref -5\n%%EOF"},
        {"start beyond the end", CutAt(file, "startxref") + "startxref 1000000000000\n%%EOF"},
        {"older section below 0", Replaced(file, "/Root", "/Prev -5/Root")},
        {"older section beyond the end", Replaced(file, "/Root", "/Prev 1000000000000/Root")},
        {"sections in a ring",
         Replaced(file, "/Root",
                  "/Prev " + std::to_string(std::stoi(file.substr(file.rfind("startxref") + 9))) + "/Root")},
        {"cut behind the trailer", CutAt(file, "startxref")},
        {"cut within the trailer", CutAt(file, "/Root")},
        {"another object for a root", Replaced(file, "/Root 1", "/Root 4")},
    };
    for (const auto& [damage, damaged] : cases)
      EXPECT_TRUE(ShowsRedPage(damaged)) << damage << "\n" << file.substr(0, 8);
  }
}

TEST(Opening, DamagedCrossReferences) {
  const std::string file = MakePages(1, "0 0 20 20", RedPage);
  // /W[0 0 0] lures a reader into two billion entries that use up no data. /W[1 1 2] keeps four
  // bytes an entry but splits them wrongly: 1, 0, 9, 0 becomes offset 0 and generation 2304. /W[1
  // 1 1] is out of step from the second entry on. The objects themselves are intact, so the page
  // must still be found.
  const std::pair<const char*, std::string> cases[] = {
      {"blank", Changed(file, "[0-9]{10} [0-9]{5} [nf]", "                  ")},
      {"cut off", CutAt(file, "\nxref")},
      {"begins at 1", Replaced(file, "xref\n0", "xref\n1")},
      {"all free", Replaced(file, " n \n", " f \n")},
      {"other generations", Replaced(file, "00000 n", "00007 n")},
      {"short entries", Changed(file, "00000([0-9]{5}) 00000 n ", "$1 0 n")},
      {"offsets below 0", Changed(file, "[0-9]{10} 00000", "-5 00000")},
      {"offsets beyond the end", Changed(file, "[0-9]{10} 00000", "1000000000000 00000")},
      {"more entries promised", Replaced(file, "xref\n0 6", "xref\n0 2147483647")},
      {"entries without a width", MakeCompressed("/N 3", "/Size 2147483648/W[0 0 0]")},
      {"entries too wide", MakeCompressed("/N 3", "/Size 7/W[1 99999999999 1]")},
      {"wrong widths", MakeCompressed("/N 3", "/Size 7/W[1 1 2]")},
      {"entries out of step", MakeCompressed("/N 3", "/Size 7/W[1 1 1]")},
      {"numbers too high", MakeCompressed("/N 3", "/Size 7/W[1 2 1]/Index[2147483640 7]")},
      {"more objects promised", MakeCompressed("/N 1099511627776")},
  };
  for (const auto& [damage, damaged] : cases) EXPECT_TRUE(ShowsRedPage(damaged)) << damage;
}

TEST(Opening, SaysWhyItCannot) {
  const std::string file = MakePages(1, "0 0 20 20", RedPage);
  EXPECT_EQ(GetOpenError("Just a text about 1 0 obj."), NoHeader);
  EXPECT_EQ(GetOpenError("%PDF-1.4\n"), BadTrailer);
  EXPECT_EQ(GetOpenError(Replaced(file, "/Root 1", "/Root 99")), NoRoot);
  EXPECT_EQ(GetOpenError(MakeCompressed("/N -1")), NoRoot);

  CTestConverter converter;
  // The tree promises a second page that it does not hold. This comes out only when page 2 is
  // rendered, not on opening.
  ASSERT_TRUE(converter.Open(Replaced(file, "/Count 1", "/Count 2")));
  EXPECT_EQ(converter.Encode(".ppm", 2), "");
  EXPECT_EQ(converter.GetRenderError(), NoSuchPage);
}

TEST(Opening, ADocumentThatWasCutShortShowsItsPagesOrSaysWhyItHasNone) {
  const std::string file = MakePages(1, "0 0 20 20", RedPage);
  CTestFolder folder;
  CTestConverter converter;
  // Length 0, an empty file, is among the cases. One converter opens them all, so nothing of one
  // file may linger into the next.
  for (size_t length = 0; length < file.size(); length += 3) {
    VorluxOpenA(converter, folder.Write("cut.pdf", file.substr(0, length)).c_str(), nullptr);
    // Two truth values that must differ: pages without an error, or an error without pages.
    EXPECT_NE(VorluxGetPageCount(converter) > 0, VorluxGetErrorCode(converter) != 0) << length;
  }
}

// Objects from 6 on, in each of which "@" stands for a reference to the next one.
std::vector<std::string> MakeChain(const std::string& link, int length, const std::string& last) {
  std::vector<std::string> objects;
  // Object 6 + i points to 7 + i, and the last one is 6 + length. MakeChain("@", 3, "6 0 R") thus
  // runs from 6 to 9 and back to 6.
  for (int i = 0; i < length; ++i) objects.push_back(Replaced(link, "@", Reference(7 + i)));
  objects.push_back(last);
  return objects;
}

TEST(Opening, SlowHostileObjectsCostOnlyThemselves) {
  // Each is made the catalog's layers, the order of these, and a part of the contents.
  const std::vector<std::string> cases[] = {
      {std::string(1000000, '[')},
      {Repeated("<</A", 200000)},
      {"6 0 R"},
      MakeChain("@", 3, "6 0 R"),
      MakeChain("@", 50000, "[]"),
      MakeChain("[@]", 50000, "[]"),
      MakeChain("[@@@@@@@@@@]", 20, "[6 0 R]"),
      MakeChain("<</Length@>>stream\n \nendstream", 5000, "1"),
      {MakeStream("", "/Filter[" + Repeated("/ASCIIHexDecode", 100000) + "]")},
  };
  // Twenty levels of ten references make 10^20 paths through only 21 objects, so no reader could
  // follow each path.
  for (const auto& objects : cases) {
    std::string file =
        MakePages(1, "0 0 20 20", RedPage, "", "/OCProperties<</OCGs 6 0 R/D<</Order 6 0 R>>>>", objects);
    EXPECT_TRUE(ShowsRedPage(Replaced(file, "/Contents 3 0 R", "/Contents[3 0 R 6 0 R]"))) << objects[0].substr(0, 30);
  }
  // The newline before xref keeps the search from ending in startxref. Each of the 50000 trailers
  // opens a string that is never closed; reading each to the end would take about 50000 * 50000 /
  // 2 * 12, or 15 billion bytes.
  EXPECT_TRUE(ShowsRedPage(CutAt(MakePages(1, "0 0 20 20", RedPage), "\nxref") + Repeated("trailer<</A(", 50000)));
}

// Small files that would take hours, or fill the memory or the disk. What is left out of them must not pass for a page.
TEST(Opening, SlowFilesThatAskForTooMuchFail) {
  constexpr unsigned TaskFailed = 0x80300033;
  BSE::CWorkLimit::SetSeconds(1);
  for (const auto& file : std::filesystem::directory_iterator(ProjectFile("tests/hostile"))) {
    CTestConverter converter;
    const bool isOpen = VorluxOpenA(converter, file.path().c_str(), nullptr);
    // The calls stop at the first that fails, and the code must then be TaskFailed. A file that
    // passes all three must leave no error.
    const bool isWhole = isOpen && VorluxCreateImageInMemoryA(converter, ".ppm") && VorluxRenderPage(converter, 1);
    EXPECT_EQ(VorluxGetErrorCode(converter), isWhole ? 0 : TaskFailed) << file;
    const bool hasColor = isOpen && VorluxHasColor(converter, 1);
    EXPECT_TRUE(!hasColor || VorluxGetErrorCode(converter) == TaskFailed) << file;
  }
  // The checks above are EXPECT, not ASSERT, so a failed one does not return early and leave later
  // tests with one second.
  BSE::CWorkLimit::SetSeconds(BSE::CWorkLimit::UsualSeconds);
  EXPECT_LT(GetPeakKilobytes(), (IsSanitized ? 6 : 1.2) * 1e6);
}

TEST(Opening, PlansWithManyAnglesAreNotTakenForHostile) {
  BSE::CWorkLimit::SetSeconds(5);
  CTestConverter converter;
  EXPECT_TRUE(VorluxOpenA(converter, ProjectFile("tests/rotated_labels.pdf").c_str(), nullptr) &&
              VorluxCreateImageInMemoryA(converter, ".ppm") && VorluxRenderPage(converter, 1));
  BSE::CWorkLimit::SetSeconds(BSE::CWorkLimit::UsualSeconds);
}

TEST(Opening, SlowHostilePageTreesEnd) {
  auto makeTree = [](const std::vector<std::string>& nodes) {
    // Page object 5 stays, but the catalog now points to the node at 6 instead of 2.
    return Replaced(MakePages(1, "0 0 20 20", RedPage, "", "", nodes), "/Pages 2 0 R", "/Pages 6 0 R");
  };
  // The last node also leads back to the root. ShowsRedPage demands a count of one, so a page
  // reached by many paths must count once.
  EXPECT_TRUE(ShowsRedPage(makeTree(MakeChain("<</Kids[@@@@@@@@@@]>>", 20, "<</Kids[5 0 R 6 0 R]>>"))));
  std::vector<std::string> sharedKids = MakeChain("[<</Kids@>><</Kids@>>]", 40, "[5 0 R]");
  // /Pages needs a dictionary, but the chain consists of arrays, so its first object becomes a
  // node whose kids are array 7. The 39 remaining pairs still give 2^39 paths, and their nodes,
  // written in place, have no object number to be recognized by.
  sharedKids[0] = "<</Kids 7 0 R>>";
  EXPECT_TRUE(ShowsRedPage(makeTree(sharedKids)));
  CTestConverter converter;
  // Opening succeeds, but the page below 50000 levels is refused when it is rendered.
  ASSERT_TRUE(converter.Open(makeTree(MakeChain("<</Count 1/Kids[@]>>", 50000, "<</Kids[5 0 R]>>"))));
  EXPECT_EQ(converter.Encode(".ppm"), "") << "too deep";
}

}  // namespace

/*
 * Runs short texts through the scanner and compares the tokens, positions and warnings with what
 * is expected. The same text is read through windows from a single byte upward, because a token, a
 * reference or a searched word that crosses the end of a window is the hard case. The tests share
 * a maker for scanners and, for whole texts, a function that writes the tokens out as one line.
 */
#include "pdf/file/scanner.h"

#include <sstream>

#include "pdf/document/document_test_tools.h"
#include "pdf/file/error_codes.h"

namespace PDF {
namespace {

using namespace std::string_literals;

CScanner MakeScanner(const std::string& text, size_t window, BSE::IErrorContext* errors = nullptr,
                     int conformance = 0) {
  return CScanner(BSE::MakeObject<BSE::CBufferedInputStream>(MakeInput(text), window), errors, conformance);
}

// Values as they would be written, reals with a mark, all other tokens by their number.
std::string Describe(CScanner scanner) {
  std::ostringstream out;
  // Bad input does not end the loop, as NextToken returns false only at the end of the data. So
  // "12abc" gives 12 and nothing for the letters.
  while (scanner.NextToken()) {
    EToken token = scanner.GetToken();
    if (token == TokInteger)
      out << scanner.GetInteger();
    else if (token == TokReal)
      out << scanner.GetReal() << 'r';
    else if (token == TokString || token == TokName)
      out << (token == TokName ? '/' : '(') << scanner.GetTextString();
    else
      out << '#' << int(token);
    out << ' ';
  }
  return out.str();
}

TEST(FileScanner, SplitsTokensWhereverItsWindowEnds) {
  const std::pair<std::string, std::string> cases[] = {
      {"-.5 --5 +- 4. 1.2.3 12abc", "-0.5r -5 0 4r 1.2r 12 "},
      {"99999999999999999999 9223372036854775807", "1e+20r 9223372036854775807 "},
      {"(a\\\r\nb) (a\rb) (\\101\\7x) (x\\q\\n) (a(b)c) (open", "(ab (a\nb (A\7x (xq\n (a(b)c (open "},
      {"<41 4> <4G1> 7 <>", "(A@ #22 7 ( "},
      {"/A#42 /A#4x /A# //B", "/AB /Ax /A / /B "},
      {"null nul nullx { ) > <<>>[]", "#1 #20 #20 #20 #20 #22 #10 #11 #8 #9 "},
      {"endstream endstreams startxref R ' W* W y", "#13 #20 #19 #14 #23 #65 #66 #97 "},
      {"1%comment\r\n2\0003%"s, "1 2 3 "},
  };
  for (const auto& [text, tokens] : cases)
    for (size_t window : {1, 2, 3, 7, 100}) EXPECT_EQ(Describe(MakeScanner(text, window)), tokens) << window;
}

TEST(FileScanner, LooksAheadForAReferenceAndLeavesNoTraceWithoutOne) {
  // The text has 18 bytes, so the windows run from one byte to more than all of it. After the
  // failed tries at 1, 2 and 3 the following numbers must still turn up as tokens of their own,
  // while 4 and 5 join across the comment to 405.
  for (size_t window = 1; window < 24; ++window) {
    CScanner scanner = MakeScanner("1 2 3 RG 4 %\n 5 R/", window);
    std::vector<int64_t> seen;
    for (int64_t generation; scanner.NextToken();)
      if (scanner.GetToken() == TokInteger)
        seen.push_back(scanner.TakeReference(generation) ? scanner.GetInteger() * 100 + generation
                                                         : scanner.GetInteger());
    EXPECT_THAT(seen, testing::ElementsAre(1, 2, 3, 405)) << window;
  }
}

TEST(FileScanner, FindsTextsAcrossWindows) {
  for (int before : {0, 5, 1020, 5000})
    for (int behind : {0, 1019, 1020, 1024, 6000}) {
      // The filler is the first letter of the word, so a search meets false starts everywhere, and
      // the window of 4 bytes is shorter than the word.
      CScanner scanner = MakeScanner(std::string(before, 'e') + "endstream" + std::string(behind, 'e'), 4);
      EXPECT_EQ(scanner.FindEndStream(), before);
      scanner.SeekToEnd();
      EXPECT_EQ(scanner.FindBackward("endstream"), before);
      EXPECT_EQ(scanner.FindForward("endobj"), -1);
    }
}

TEST(FileScanner, ChecksTheLengthOfNamesOnlyWhenAsked) {
  const struct {
    int conformance, length;
    size_t warnings;
  } cases[] = {{0, 128, 0}, {0x1400, 128, 1}, {0x1401, 127, 1}, {0x2000, 128, 0}};
  // Only the code 0x1401 shortens the name, to 127 bytes. 0x1400 warns but keeps all 128.
  for (const auto& c : cases) {
    CTestErrors errors;
    CScanner scanner = MakeScanner("/" + std::string(128, 'n'), 0, &errors, c.conformance);
    scanner.NextToken();
    EXPECT_EQ(scanner.GetLength(), c.length);
    EXPECT_EQ(errors.codes, std::vector<unsigned>(c.warnings, Code::NameTooLong));
  }
}

}  // namespace
}  // namespace PDF

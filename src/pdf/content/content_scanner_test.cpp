/*
 * Feeds short content streams from memory to a scanner and compares the kind, value and text of
 * the tokens that come back. Numbers and texts run through tables of cases, operator names go
 * through the keyword lookup one by one, and a long stream makes tokens fall across the ends of
 * blocks. Every case builds its own scanner, so nothing read in one can affect the next.
 */
#include "pdf/content/content_scanner.h"

#include <gtest/gtest.h>

#include "bse/filters/filter_test_tools.h"
#include "bse/stream/memory_stream.h"
#include "pdf/content/operators.h"

namespace PDF {
namespace {

// Malformed numbers still give a value: a doubled sign counts once, signs without digits give 0,
// and an integer of twenty digits comes back as a real.
TEST(ContentScanner, ReadsNumbers) {
  const struct {
    const char* text;
    uint32_t kind;
    double value;
  } cases[] = {{"12", TokenInteger, 12},
               {"-.5", TokenReal, -0.5},
               {"--5", TokenInteger, -5},
               {"+-", TokenInteger, 0},
               {"1.2.3", TokenReal, 1.2},
               {"12abc", TokenInteger, 12},
               {"4.", TokenReal, 4},
               {"0.1", TokenReal, 0.1},
               {"99999999999999999999", TokenReal, 1e20},
               {"123.456789", TokenReal, 123.456789}};
  for (const auto& c : cases) {
    CContentScanner scanner(BSE::MakeStream(c.text));
    COperand token;
    EXPECT_EQ(scanner.Next(token), c.kind) << c.text;
    EXPECT_DOUBLE_EQ(token.real, c.value) << c.text;
    // The end must follow at once: the ".3" of "1.2.3" and the "abc" of "12abc" are swallowed with
    // the number and don't become tokens of their own.
    EXPECT_EQ(scanner.Next(token), TokenEnd) << c.text;
  }
}

// A backslash before a line end joins the lines, and a bare CR turns into LF. An odd hex digit at
// the end is filled up with 0, so "<41 4>" gives the bytes 0x41 and 0x40.
TEST(ContentScanner, ReadsTexts) {
  const struct {
    const char* text;
    uint32_t kind;
    std::string_view value;
  } cases[] = {
      {"(a\\\r\nb)", TokenString, "ab"},   {"(a\rb)", TokenString, "a\nb"}, {"(\\101\\7x)", TokenString, "A\7x"},
      {"(x\\q(y))", TokenString, "xq(y)"}, {"<41 4>", TokenString, "A@"},   {"/A#42", TokenName, "AB"},
      {"/A#4x", TokenName, "Ax"},          {"/A# ", TokenName, "A"},        {"/", TokenName, ""}};
  for (const auto& c : cases) {
    CContentScanner scanner(BSE::MakeStream(c.text));
    COperand token;
    EXPECT_EQ(scanner.Next(token), c.kind) << c.text;
    EXPECT_EQ(token.GetText(), c.value) << c.text;
  }
}

TEST(ContentScanner, KnowsEveryOperator) {
  for (int op = FirstOperator; op < OpEnd; ++op) {
    CContentScanner scanner(BSE::MakeStream(GetOperatorName(op)));
    COperand token;
    EXPECT_EQ(scanner.Next(token), uint32_t(op)) << GetOperatorName(op);
  }
  CContentScanner scanner(BSE::MakeStream("true null endobj nullx { ) q%x\nQ"));
  COperand token;
  // 16 is "endobj", the fifth file keyword counted from 12. "nullx" and the stray brackets give 20
  // each, and the comment behind "q" ends both that word and itself at the line end.
  for (uint32_t kind : {3, 1, 16, 20, 20, 20, int(Op_q), int(OpQ), 21}) EXPECT_EQ(scanner.Next(token), kind);
}

// Wherever a block of the stream ends, the tokens are the same.
TEST(ContentScanner, JoinsTokensAcrossBlocks) {
  // The unit has 27 bytes. As that is odd, blocks whose size is a power of two end at a different
  // byte of it each time.
  const std::string unit = "12.5 -3 re (text) /Name gs ";
  std::string text;
  while (text.size() < 400000) text += unit;
  CContentScanner scanner(BSE::MakeStream(text));
  COperand token;
  for (size_t i = 0; i < text.size() / unit.size(); ++i) {
    ASSERT_EQ(scanner.Next(token), TokenReal);
    ASSERT_EQ(token.real, 12.5);
    ASSERT_EQ(scanner.Next(token), TokenInteger);
    ASSERT_EQ(token.integer, -3);
    ASSERT_EQ(scanner.Next(token), uint32_t(Op_re));
    ASSERT_EQ(scanner.Next(token), TokenString);
    ASSERT_EQ(token.GetText(), "text");
    ASSERT_EQ(scanner.Next(token), TokenName);
    ASSERT_EQ(token.GetText(), "Name");
    ASSERT_EQ(scanner.Next(token), uint32_t(Op_gs));
    scanner.ReleaseTexts();
  }
  EXPECT_EQ(scanner.Next(token), TokenEnd);
}

TEST(ContentScanner, LooksAheadAsFarAsAsked) {
  const std::string data(300000, 'x');
  CContentScanner scanner(BSE::MakeStream("q " + data + " 7"));
  COperand token;
  EXPECT_EQ(scanner.Next(token), uint32_t(Op_q));
  EXPECT_EQ(scanner.LookAhead(data.size() + 1).substr(1, data.size()), data);
  EXPECT_EQ(scanner.LookAhead(1000000).size(), data.size() + 3);
  scanner.Skip(data.size() + 1);
  EXPECT_EQ(scanner.Next(token), uint32_t(TokenInteger));
  EXPECT_EQ(token.integer, 7);
}

}  // namespace
}  // namespace PDF

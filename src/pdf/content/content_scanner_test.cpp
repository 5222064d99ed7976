#include "pdf/content/content_scanner.h"

#include <gtest/gtest.h>

#include "bse/stream/memory_stream.h"
#include "pdf/content/operators.h"

namespace PDF {
namespace {

BSE::CObjectPtr<BSE::IStream> Stream(std::string_view text) { return new BSE::CMemoryStream(text.data(), text.size()); }

TEST(ContentScanner, ReadsNumbers) {
  const struct {
    const char* text;
    uint32_t kind;
    double value;
  } cases[] = {{"12", kTokenInteger, 12},
               {"-.5", kTokenReal, -0.5},
               {"--5", kTokenInteger, -5},
               {"+-", kTokenInteger, 0},
               {"1.2.3", kTokenReal, 1.2},
               {"12abc", kTokenInteger, 12},
               {"4.", kTokenReal, 4},
               {"0.1", kTokenReal, 0.1},
               {"99999999999999999999", kTokenReal, 1e20},
               {"123.456789", kTokenReal, 123.456789}};
  for (const auto& c : cases) {
    CContentScanner scanner(Stream(c.text));
    COperand token;
    EXPECT_EQ(scanner.Next(token), c.kind) << c.text;
    EXPECT_DOUBLE_EQ(token.real, c.value) << c.text;
    EXPECT_EQ(scanner.Next(token), kTokenEnd) << c.text;
  }
}

TEST(ContentScanner, ReadsTexts) {
  const struct {
    const char* text;
    uint32_t kind;
    std::string_view value;
  } cases[] = {
      {"(a\\\r\nb)", kTokenString, "ab"},   {"(a\rb)", kTokenString, "a\nb"}, {"(\\101\\7x)", kTokenString, "A\7x"},
      {"(x\\q(y))", kTokenString, "xq(y)"}, {"<41 4>", kTokenString, "A@"},   {"/A#42", kTokenName, "AB"},
      {"/A#4x", kTokenName, "Ax"},          {"/A# ", kTokenName, "A"},        {"/", kTokenName, ""}};
  for (const auto& c : cases) {
    CContentScanner scanner(Stream(c.text));
    COperand token;
    EXPECT_EQ(scanner.Next(token), c.kind) << c.text;
    EXPECT_EQ(token.GetText(), c.value) << c.text;
  }
}

TEST(ContentScanner, KnowsEveryOperator) {
  for (int op = kFirstOperator; op < kOpEnd; ++op) {
    CContentScanner scanner(Stream(GetOperatorName(op)));
    COperand token;
    EXPECT_EQ(scanner.Next(token), uint32_t(op)) << GetOperatorName(op);
  }
  CContentScanner scanner(Stream("true null endobj nullx { ) q%x\nQ"));
  COperand token;
  for (uint32_t kind : {3, 1, 16, 20, 20, 20, int(kOp_q), int(kOpQ), 21}) EXPECT_EQ(scanner.Next(token), kind);
}

// Wherever a block of the stream ends, the tokens are the same.
TEST(ContentScanner, JoinsTokensAcrossBlocks) {
  const std::string unit = "12.5 -3 re (text) /Name gs ";
  std::string text;
  while (text.size() < 400000) text += unit;
  CContentScanner scanner(Stream(text));
  COperand token;
  for (size_t i = 0; i < text.size() / unit.size(); ++i) {
    ASSERT_EQ(scanner.Next(token), kTokenReal);
    ASSERT_EQ(token.real, 12.5);
    ASSERT_EQ(scanner.Next(token), kTokenInteger);
    ASSERT_EQ(token.integer, -3);
    ASSERT_EQ(scanner.Next(token), uint32_t(kOp_re));
    ASSERT_EQ(scanner.Next(token), kTokenString);
    ASSERT_EQ(token.GetText(), "text");
    ASSERT_EQ(scanner.Next(token), kTokenName);
    ASSERT_EQ(token.GetText(), "Name");
    ASSERT_EQ(scanner.Next(token), uint32_t(kOp_gs));
    scanner.ReleaseTexts();
  }
  EXPECT_EQ(scanner.Next(token), kTokenEnd);
}

TEST(ContentScanner, LooksAheadAsFarAsAsked) {
  const std::string data(300000, 'x');
  CContentScanner scanner(Stream("q " + data + " 7"));
  COperand token;
  EXPECT_EQ(scanner.Next(token), uint32_t(kOp_q));
  EXPECT_EQ(scanner.LookAhead(data.size() + 1).substr(1, data.size()), data);
  EXPECT_EQ(scanner.LookAhead(1000000).size(), data.size() + 3);
  scanner.Skip(data.size() + 1);
  EXPECT_EQ(scanner.Next(token), uint32_t(kTokenInteger));
  EXPECT_EQ(token.integer, 7);
}

}  // namespace
}  // namespace PDF

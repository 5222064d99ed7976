/*
 * Gives the scanner short pieces of content, and long ones that outgrow its window, and compares
 * the kinds and values of the tokens. One further test is for the caching reader, which copies
 * what it reads to a second stream.
 */
#include "pdf/content/read/content_scanner.h"

#include <gtest/gtest.h>

#include "bse/filters/filter_test_tools.h"
#include "bse/stream/memory_stream.h"
#include "pdf/content/read/caching_reader.h"
#include "pdf/content/read/operators.h"

namespace PDF {
namespace {

TEST(CachingReader, TheCacheHoldsWhatWasReadOnce) {
  const unsigned char content[] = "data EI";
  const auto cache = BSE::MakeObject<BSE::CBufferStream>();
  const auto reader = BSE::MakeObject<CCachingReader>(BSE::MakeObject<BSE::CMemoryStream>(content, 7), cache);
  unsigned char buffer[4];
  EXPECT_EQ(reader->Read(buffer, 2), 2u);
  // After going back, the first two bytes are read again but must not be cached again: the cache
  // ends up with 4 bytes, not 6.
  EXPECT_TRUE(reader->Rewind());
  EXPECT_EQ(reader->Read(buffer, 4), 4u);
  EXPECT_EQ(std::string(cache->GetArray().begin(), cache->GetArray().end()), "data");
}

TEST(ContentScanner, ReadsNumbers) {
  // Odd spellings still make one number each: the last sign counts, and a second point or letters
  // behind the digits are dropped.
  const struct {
    const char* text;
    uint32_t kind;
    double value;
  } cases[] = {{"12", TokInteger, 12},
               {"-.5", TokReal, -0.5},
               {"--5", TokInteger, -5},
               {"+-", TokInteger, 0},
               {"1.2.3", TokReal, 1.2},
               {"12abc", TokInteger, 12},
               {"4.", TokReal, 4},
               {"0.1", TokReal, 0.1},
               {"99999999999999999999", TokReal, 1e20},
               {"123.456789", TokReal, 123.456789}};
  for (const auto& c : cases) {
    CContentScanner scanner(BSE::MakeStream(c.text));
    COperand token;
    EXPECT_EQ(scanner.Next(token), c.kind) << c.text;
    EXPECT_DOUBLE_EQ(token.real, c.value) << c.text;
    // Shows that the dropped rest doesn't come back as a token of its own.
    EXPECT_EQ(scanner.Next(token), TokEnd) << c.text;
  }
}

TEST(ContentScanner, ReadsTexts) {
  // An escaped line end vanishes, a bare CR becomes LF, an octal escape may have a single digit,
  // and an unknown escape loses just its backslash.
  const struct {
    const char* text;
    uint32_t kind;
    std::string_view value;
  } cases[] = {{"(a\\\r\nb)", TokString, "ab"},   {"(a\rb)", TokString, "a\nb"}, {"(\\101\\7x)", TokString, "A\7x"},
               {"(x\\q(y))", TokString, "xq(y)"}, {"<41 4>", TokString, "A@"},   {"/A#42", TokName, "AB"},
               {"/A#4x", TokName, "Ax"},          {"/A# ", TokName, "A"},        {"/", TokName, ""}};
  for (const auto& c : cases) {
    CContentScanner scanner(BSE::MakeStream(c.text));
    COperand token;
    EXPECT_EQ(scanner.Next(token), c.kind) << c.text;
    EXPECT_EQ(token.GetText(), c.value) << c.text;
  }
}

TEST(ContentScanner, KnowsEveryOperator) {
  for (int op = FirstOperator; op < TokCount; ++op) {
    CContentScanner scanner(BSE::MakeStream(GetKeyword(op)));
    COperand token;
    EXPECT_EQ(scanner.Next(token), uint32_t(op)) << GetKeyword(op);
  }
  CContentScanner scanner(BSE::MakeStream("true null endobj nullx { ) q%x\nQ"));
  COperand token;
  // The bare numbers are token kinds and have to follow the enumeration: 3 is true, 1 null, 16
  // endobj, 20 a word that is no keyword, 21 the end. In "q%x" the comment ends the operator
  // without a space.
  for (uint32_t kind : {3, 1, 16, 20, 20, 20, int(Op_q), int(Op_Q), 21}) EXPECT_EQ(scanner.Next(token), kind);
}

// Wherever a block of the stream ends, the tokens are the same.
TEST(ContentScanner, JoinsTokensAcrossBlocks) {
  // The unit has 27 bytes, which shares no factor with the window sizes, so the window ends at
  // changing places within it.
  const std::string unit = "12.5 -3 re (text) /Name gs ";
  std::string text;
  while (text.size() < 400000) text += unit;
  CContentScanner scanner(BSE::MakeStream(text));
  COperand token;
  for (size_t i = 0; i < text.size() / unit.size(); ++i) {
    ASSERT_EQ(scanner.Next(token), TokReal);
    ASSERT_EQ(token.real, 12.5);
    ASSERT_EQ(scanner.Next(token), TokInteger);
    ASSERT_EQ(token.integer, -3);
    ASSERT_EQ(scanner.Next(token), uint32_t(Op_re));
    ASSERT_EQ(scanner.Next(token), TokString);
    ASSERT_EQ(token.GetText(), "text");
    ASSERT_EQ(scanner.Next(token), TokName);
    ASSERT_EQ(token.GetText(), "Name");
    ASSERT_EQ(scanner.Next(token), uint32_t(Op_gs));
    // The texts have to be compared before this, since their memory is used again for the next
    // round.
    scanner.ReleaseTexts();
  }
  EXPECT_EQ(scanner.Next(token), TokEnd);
}

TEST(ContentScanner, LooksAheadAsFarAsAsked) {
  const std::string data(300000, 'x');
  CContentScanner scanner(BSE::MakeStream("q " + data + " 7"));
  COperand token;
  EXPECT_EQ(scanner.Next(token), uint32_t(Op_q));
  // The scanner stands on the blank behind q, hence one byte more than the data.
  EXPECT_EQ(scanner.LookAhead(data.size() + 1).substr(1, data.size()), data);
  // Asking for too much gives all that is left: the blank, 300000 bytes and " 7".
  EXPECT_EQ(scanner.LookAhead(1000000).size(), data.size() + 3);
  scanner.Skip(data.size() + 1);
  EXPECT_EQ(scanner.Next(token), uint32_t(TokInteger));
  EXPECT_EQ(token.integer, 7);
}

}  // namespace
}  // namespace PDF

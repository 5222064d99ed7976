/*
 * Joins items with empty texts, separators and quotes among them, and expects the tokenizer to
 * give back the same items, in both directions.
 */
#include "bse/text/tokenizer.h"

#include <gtest/gtest.h>

namespace BSE {
namespace {

TEST(Tokenizer, SplitsWhatTheJoinerJoins) {
  const char* items[] = {"a", "", "b c", "d,e", "say \"hi\"", ""};
  for (bool backwards : {false, true}) {
    // Prepending puts the first item last in the text, where the backwards tokenizer starts.
    CTokenJoiner<char> joiner(',', '"', backwards);
    for (const char* item : items) joiner.Add(item);
    CTokenizer<char> tokens(joiner.GetString(), ',', '"', backwards);
    for (const char* item : items) {
      ASSERT_TRUE(tokens.HasToken());
      EXPECT_STREQ(item, tokens.GetToken());
      tokens.Next();
    }
    EXPECT_FALSE(tokens.HasToken());
  }
  EXPECT_FALSE(CTokenizer<char>("\"open", ',', '"').HasToken());
  // Skipping empty tokens leaves just "x" of five places.
  CTokenizer<char> filled(",,x,,", ',', 0, false, true);
  EXPECT_STREQ("x", filled.GetToken());
  filled.Next();
  EXPECT_FALSE(filled.HasToken());
}

}  // namespace
}  // namespace BSE

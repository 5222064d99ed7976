/*
 * Checks the default stream operations for copying, comparing and reading to the end, using a pipe
 * that hides its length and gives three bytes at most, so the loops must cope with short reads.
 */
#include "bse/stream/stream.h"

#include <gtest/gtest.h>

#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(Stream, CopiesAndFillsUp) {
  const struct {
    int64_t count;
    bool zeroFill;
    std::string copied;
  } cases[] = {
      {-1, true, ""}, {4, false, "abcd"}, {7, false, "abcde"}, {7, true, {"abcde\0\0", 7}}, {CopyAll, true, "abcde"}};
  for (const auto& c : cases) {
    auto target = MakeObject<CBufferStream>();
    EXPECT_TRUE(target->CopyFrom(MakeObject<CPipe>("abcde"), c.count, c.zeroFill));
    target->Rewind();
    EXPECT_EQ(ReadAll(target), c.copied);
  }
}

TEST(Stream, ComparesWhateverThePiecesAre) {
  // The memory side can deliver its text at once while the pipe gives three bytes, so leftovers
  // must carry over between rounds.
  auto compare = [](const char* a, const char* b) { return Memory(a)->Compare(MakeObject<CPipe>(b)); };
  EXPECT_EQ(compare("abcdefg", "abcdefg"), 0);
  EXPECT_LT(compare("abcdefg", "abcdefh"), 0);
  EXPECT_LT(compare("abc", "abcd"), 0);
  EXPECT_GT(compare("b", "abcd"), 0);
}

TEST(Stream, ReadsToAnUnknownEnd) {
  // The largest size exceeds LargestStep in ReadToEnd, beyond which the array no longer doubles.
  for (size_t size : {0, 8192, 600000})
    EXPECT_TRUE(ReadAll(MakeObject<CPipe>(Counting(size))) == Counting(size)) << size;
}

}  // namespace
}  // namespace BSE

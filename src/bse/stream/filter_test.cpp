/*
 * Checks moving about in a decode filter, where positions count decoded bytes and going back means
 * decoding the source anew from its start.
 */
#include "bse/stream/filter.h"

#include <gtest/gtest.h>

#include "bse/stream/embedded_stream.h"
#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(DecodeFilter, SeeksByDecodingAgain) {
  auto filter = MakeObject<CDoubler>(Memory("abcd.rest").Get(), nullptr);
  EXPECT_TRUE(filter->Seek(5));
  // "abcd" decodes to "aabbccdd", so position 5 is the second c.
  EXPECT_EQ(ReadAll(filter), "cdd");
  EXPECT_TRUE(filter->Seek(2));
  EXPECT_EQ(ReadAll(filter), "bbccdd");
  EXPECT_TRUE(filter->Rewind());
  EXPECT_FALSE(filter->Skip(100));
  EXPECT_EQ(filter->Write(Data("x"), 1), 0u);
}

TEST(DecodeFilter, SkippingToTheEndLeavesWhatFollowsInAnOpenWindow) {
  auto source = Memory("ab.rest");
  auto filter = MakeObject<CDoubler>(new CEmbeddedStream(source, 0, -1), nullptr);
  // Skipping has to consume the '.' too, or it would come before "rest".
  EXPECT_TRUE(filter->Skip(-1));
  EXPECT_EQ(ReadAll(source), "rest");
}

}  // namespace
}  // namespace BSE

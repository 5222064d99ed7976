/*
 * Ten digits from a pipe show that seeking to 10 fails but still moves there, and that only three
 * bytes remain from 7.
 */
#include "bse/stream/cached_stream.h"

#include <gtest/gtest.h>

#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(CachedInput, MakesAPipeSeekable) {
  auto stream = MakeObject<CCachedInputStream>(new CPipe("0123456789"));
  EXPECT_TRUE(stream->Seek(9));
  EXPECT_FALSE(stream->Seek(10));
  EXPECT_EQ(stream->Tell(), 10);
  EXPECT_TRUE(stream->Seek(7));
  unsigned char buffer[5];
  EXPECT_EQ(stream->Read(buffer, 5), 3u);
  EXPECT_EQ(stream->GetLength(), 10);
}

}  // namespace
}  // namespace BSE

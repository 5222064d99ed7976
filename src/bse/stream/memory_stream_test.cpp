/*
 * Checks the chunked memory stream with chunks of three bytes, so that short texts already cross
 * chunk borders in writing, searching, filling up and handing over.
 */
#include "bse/stream/memory_stream.h"

#include <gtest/gtest.h>

#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(MemoryStream, GrowsInChunksAndSharesThem) {
  auto stream = MakeObject<CMemoryStream>(0, 3);
  EXPECT_EQ(stream->Write(Data("abcdefgh"), 8), 8u);
  EXPECT_EQ(stream->Find("cd", 2), 2);
  EXPECT_EQ(stream->Find("hi", 2), -1);
  // The duplicate starts at position 0 and sees the zeros that the other stream's Seek adds
  // afterwards.
  CObjectPtr<IStream> duplicate = stream->Duplicate();
  EXPECT_TRUE(stream->Seek(10));
  EXPECT_EQ(ReadAll(duplicate), std::string("abcdefgh\0\0", 10));
  EXPECT_TRUE(stream->Seek(-4));
  EXPECT_EQ(ReadAll(stream), std::string("gh\0\0", 4));
  // The shared store has to outlive the stream that created it.
  stream = nullptr;
  EXPECT_TRUE(duplicate->Rewind());
  EXPECT_EQ(duplicate->GetLength(), 10);
}

TEST(MemoryStream, OfGivenBytesStopsAtItsEnd) {
  auto stream = Memory("abc");
  // A growing stream would try to fill up to this position with zeros.
  EXPECT_TRUE(stream->Seek(int64_t(1) << 50));
  EXPECT_EQ(stream->Tell(), 3);
  EXPECT_EQ(stream->GetLength(), 3);
  EXPECT_EQ(stream->Write(Data("defg"), 4), 4u);
  stream->Rewind();
  EXPECT_EQ(ReadAll(stream), "abcdefg");
  auto empty = Memory("");
  empty->Seek(int64_t(1) << 50);
  EXPECT_EQ(empty->GetLength(), 0);
}

TEST(MemoryStream, HandsOverItsBytes) {
  auto stream = MakeObject<CMemoryStream>(100, 3);
  stream->WriteAll(Data("abcdefgh"), 8);
  unsigned char block[9] = "........";
  // The eighth byte of the block must stay a '.', as only 7 bytes were asked for.
  stream->MoveTo(block, 7);
  EXPECT_STREQ(reinterpret_cast<char*>(block), "abcdefg.");
  EXPECT_EQ(stream->GetLength(), 0);
}

}  // namespace
}  // namespace BSE

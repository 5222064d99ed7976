/*
 * Checks joined and interleaved streams against plain strings written out by hand. After each seek
 * the rest is read to its end, so the next seek starts from the last part and has to find its way
 * back.
 */
#include "bse/stream/compound_stream.h"

#include <gtest/gtest.h>

#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(CompoundStream, JoinsItsParts) {
  struct {
    const char* separator;
    std::string appended, inserted;
  } cases[] = {{" ", "ab cd ef", "xy ab cd ef"}, {nullptr, "abcdef", "xyabcdef"}};
  for (auto& c : cases) {
    auto stream = MakeObject<CCompoundStream>(c.separator);
    EXPECT_FALSE(stream->AddStream(nullptr));
    for (const char* part : {"ab", "cd", "ef"}) EXPECT_TRUE(stream->AddStream(Memory(part)));
    EXPECT_EQ(ReadAll(stream), c.appended);
    EXPECT_TRUE(stream->AddStream(Memory("xy"), 0));
    EXPECT_EQ(stream->GetLength(), static_cast<int64_t>(c.inserted.size()));
    // Reading had come to the last part, so the new first one shows only after going back.
    EXPECT_TRUE(stream->Rewind());
    EXPECT_EQ(ReadAll(stream), c.inserted);
    // The places fall into different parts and separators, and 7 is the last byte of the joined
    // text without separators.
    for (size_t place : {4, 1, 7, 0, 3}) {
      ASSERT_TRUE(stream->Seek(place));
      EXPECT_EQ(ReadAll(stream), c.inserted.substr(place));
    }
    EXPECT_FALSE(stream->Seek(100));
  }
}

TEST(CompoundStream, SeeksAcrossPartsOfUnknownLength) {
  auto stream = MakeObject<CCompoundStream>(" ");
  for (const char* part : {"ab", "", "cd"}) stream->AddStream(new CDoubler(Memory(part), nullptr));
  // The empty part leaves its two separators side by side, at 4 and 5.
  const std::string whole = "aabb  ccdd";
  // 10 is the end itself, which can be reached and leaves nothing to read; 11 lies beyond it.
  for (size_t place : {7, 2, 5, 9, 4, 10, 6}) {
    ASSERT_TRUE(stream->Seek(place)) << place;
    EXPECT_EQ(ReadAll(stream), whole.substr(place));
  }
  EXPECT_FALSE(stream->Seek(11));
}

TEST(CompoundStream, ReadsOnIntoAPartThatCannotRewind) {
  auto stream = MakeObject<CCompoundStream>();
  stream->AddStream(Memory("ab"));
  stream->AddStream(new CPipe("cd"));
  unsigned char bytes[2];
  EXPECT_EQ(stream->Read(bytes, 2), 2u);
  // Going on to the second part tries to rewind it, and a refusal must not lose its data.
  EXPECT_EQ(ReadAll(stream), "cd");
}

TEST(InterleaverStream, FillsShortComponentsWithZeros) {
  auto stream = MakeObject<CInterleaverStream>();
  for (const char* part : {"AAAA", "BB", "CCCC"}) EXPECT_TRUE(stream->AddStream(Memory(part), 8));
  EXPECT_FALSE(stream->AddStream(Memory("x"), 16));
  // 14 bytes hold 4 whole pixels of 3, so the last two keep their 'x'.
  std::string pixels(14, 'x');
  EXPECT_EQ(stream->Read(reinterpret_cast<unsigned char*>(pixels.data()), 14), 12u);
  EXPECT_EQ(pixels, std::string("ABCABCA\0CA\0Cxx", 14));
}

}  // namespace
}  // namespace BSE

/*
 * Checks the encoder against four known bytes, then sends a longer sample through encoder and
 * decoder.
 */
#include "bse/filters/invert_filter.h"

#include <gtest/gtest.h>

#include "bse/filters/filter_test_tools.h"

namespace BSE {
namespace {

TEST(InvertFilter, ComplementsBothWays) {
  auto encoder = [](IStream* target) { return new CInvertEncodeFilter(target); };
  EXPECT_EQ(Encode(FromHex("00FF0F80"), encoder), FromHex("FF00F07F"));
  const Bytes sample = MakeSample(20000);
  auto decoder = MakeObject<CInvertDecodeFilter>(MakeStream(Encode(sample, encoder)));
  EXPECT_TRUE(ReadAll(*decoder, 333) == sample);
  EXPECT_TRUE(decoder->IsAtEnd());
  // Seeking back must also clear the end mark, or the second read would yield nothing.
  EXPECT_TRUE(decoder->Seek(4));
  EXPECT_TRUE(ReadAll(*decoder) == sample.substr(4));
}

}  // namespace
}  // namespace BSE

/*
 * Checks how windows are cut to their source and how they are read and positioned.
 */
#include "bse/stream/embedded_stream.h"

#include <gtest/gtest.h>

#include "bse/stream/stream_test_tools.h"

namespace BSE {
namespace {

TEST(EmbeddedStream, IsAWindow) {
  auto source = Memory(Counting(120));
  struct {
    int64_t offset, length, expected;
  } cases[] = {{100, 50, 20}, {200, 10, 0}, {20, 0, 100}, {20, 10, 10}, {20, -1, -1}};
  for (auto& c : cases) {
    auto window = MakeObject<CEmbeddedStream>(source.Get(), c.offset, c.length);
    EXPECT_EQ(window->GetLength(), c.expected);
    // The window without a length still reads the 100 bytes up to the source's end.
    EXPECT_EQ(ReadAll(window).size(), c.expected < 0 ? 100u : c.expected);
  }
  auto window = MakeObject<CEmbeddedStream>(source.Get(), 100, 50);
  window->Seek(-5);
  // Counted from the end of a window cut to 20.
  EXPECT_EQ(window->Tell(), 15);
}

}  // namespace
}  // namespace BSE

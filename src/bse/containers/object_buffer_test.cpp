/*
 * Feeds a buffer its own last element while it grows, then checks that a copy keeps all 21 strings
 * after the source is emptied.
 */
#include "bse/containers/object_buffer.h"

#include <gtest/gtest.h>

#include <string>

namespace BSE {
namespace {

TEST(ObjectBuffer, TakesItsOwnElementsWhileItGrows) {
  const std::string text(100, 'x');
  CObjectBuffer<std::string, true, 2> stack;
  stack.Add(text);
  for (int i = 0; i < 20; ++i) stack.Add(stack.GetLast());
  const auto copy = stack;
  stack.SetCount(0);
  EXPECT_TRUE(stack.IsEmpty());
  EXPECT_EQ(std::count(copy.begin(), copy.end(), text), 21);
}

}  // namespace
}  // namespace BSE

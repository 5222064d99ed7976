/*
 * Fills both queues to their bounds, checks the order and the refusals, and drains them past
 * empty, where 0 comes back.
 */
#include "bse/containers/queue.h"

#include <gmock/gmock.h>

namespace BSE {
namespace {

TEST(Queue, KeepsItsOrderAndItsBound) {
  CQueue<long> queue(3);
  EXPECT_FALSE(queue.AddTail(0));
  // The second round shows that a drained queue takes values at either end again.
  for (int round = 0; round < 2; ++round) {
    EXPECT_TRUE(queue.AddHead(2) && queue.AddTail(3) && queue.AddHead(1));
    EXPECT_FALSE(queue.AddTail(4) || queue.AddHead(4));
    std::vector<long> values;
    for (auto at = queue.GetHeadPosition(); at; at = queue.GetNext(at)) values.push_back(queue.GetAt(at));
    EXPECT_THAT(values, testing::ElementsAre(1, 2, 3));
    for (long value : {1, 2, 3, 0}) EXPECT_EQ(queue.RemoveHead(), value);
  }
}

TEST(PriorityQueue, HighestComesFirstAndThenTheOldest) {
  CPriorityQueue<long> queue(4);
  EXPECT_FALSE(queue.Add(9, -1));
  EXPECT_TRUE(queue.Add(4, 0) && queue.Add(1, 5) && queue.Add(2, 2) && queue.Add(3, 2));
  EXPECT_FALSE(queue.Add(9, 1));
  // As size_t, -1 becomes huge, so it lies past the levels just as 99 does.
  for (auto [priority, count] : {std::pair{2, 2u}, {3, 0u}, {-1, 0u}, {99, 0u}})
    EXPECT_EQ(queue.GetCountAt(priority), count);
  for (long value : {1, 2, 3, 4, 0}) {
    EXPECT_EQ(queue.GetHead(), value);
    EXPECT_EQ(queue.RemoveHead(), value);
  }
}

}  // namespace
}  // namespace BSE

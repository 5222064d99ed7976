#include "bse/containers/array.h"

#include <gtest/gtest.h>

#include <vector>

#include "bse/error.h"

namespace BSE {
namespace {

TEST(Array, PositionsOutsideAreHarmless) {
  CArray<int> array;
  array[5] = 7;
  EXPECT_EQ(0, array[5]);
  array.Add(1);
  array.Add(2);
  array.InsertAt(0);
  array.RemoveAt(9);
  EXPECT_EQ(0, array[0]);
  EXPECT_EQ(2, array[2]);
  array.SetSize(1000);
  EXPECT_EQ(0, array[999]);
}

TEST(Array, TakesItsOwnElementsAndRefusesSizesThatOverflow) {
  CArray<double> array;
  array.Add(1.5);
  for (int i = 0; i < 12; ++i) array.Append(array.GetData(), array.GetSize());
  EXPECT_EQ(std::count(array.begin(), array.end(), 1.5), 4096);
  EXPECT_THROW(array.SetSize(SIZE_MAX / sizeof(double) + 2), const CError*);
  EXPECT_EQ(array.GetCount(), 4096);
}

TEST(Array, SortsWhatIsNotANumberLast) {
  CArray<double> array;
  for (int i = 0; i < 100; ++i) array.Add(i % 3 ? 100.0 - i : NAN);
  array.Sort();
  EXPECT_TRUE(std::is_sorted(array.begin(), array.begin() + 66));
  EXPECT_TRUE(std::all_of(array.begin() + 66, array.end(), [](double value) { return std::isnan(value); }));
}

TEST(StringArray, OwnsCopiesAndKeepsNulls) {
  CStringArray<char> texts;
  for (const char* text : {"pear", "apple", static_cast<const char*>(nullptr)}) texts.Add(text);
  texts.SetAt(0, texts[0] + 1);
  CStringArray<char> copy = texts;
  texts.SetSize(-1);
  EXPECT_EQ(texts.GetCount(), 0);
  EXPECT_EQ(copy.Find("ear"), 0);
  EXPECT_EQ(copy.Find("pear"), 3);
  copy.Sort();
  EXPECT_EQ(copy[0], nullptr);
  EXPECT_STREQ(copy[1], "apple");
}

}  // namespace
}  // namespace BSE

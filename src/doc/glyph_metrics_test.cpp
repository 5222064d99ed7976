/*
 * Checks how a width table gathers widths into ranges and which range answers a lookup. The
 * grouping cases turn the ranges into text, so that one string comparison covers their order,
 * extent and kind. Lookups then confirm that no width was lost.
 */
#include "doc/glyph_metrics.h"

#include <gmock/gmock.h>

namespace DOC {
namespace {

std::string DescribeRanges(const CWidthTable& table) {
  std::ostringstream text;
  for (const auto& range : table.GetRanges()) {
    text << range.first << '+' << range.count << (range.kind == CWidthTable::Constant ? "=" : "");
    if (range.kind == CWidthTable::Constant) text << range.value;
    for (double width : range.values) text << ',' << width;
    text << ' ';
  }
  return text.str();
}

TEST(WidthTable, SingleWidthsGatherIntoRuns) {
  const std::pair<std::vector<std::pair<int, double>>, const char*> cases[] = {
      {{{10, 5}, {11, 5}, {12, 5}}, "10+3=5 "},
      {{{10, 5}, {11, 6}, {12, 6}}, "10+3,5,6,6 "},
      {{{10, 5}, {11, 5}, {12, 6}}, "10+2=5 12+1=6 "},
      {{{10, 5}, {20, 6}, {11, 5}}, "10+2=5 20+1=6 "},
      {{{20, 6}, {10, 5}, {11, 7}, {21, 6}}, "20+2=6 10+2,5,7 "},
  };
  for (const auto& [widths, expected] : cases) {
    CWidthTable table(1);
    for (auto [code, width] : widths) table.AddWidth(code, width);
    EXPECT_EQ(DescribeRanges(table), expected);
    for (auto [code, width] : widths) EXPECT_EQ(table.GetWidth(code), width) << expected;
    // None of the cases covers these codes, so they answer the 1 given to the constructor.
    for (int code : {9, 13, 22}) EXPECT_EQ(table.GetWidth(code), 1) << expected;
  }
}

TEST(WidthTable, TheFirstOfOverlappingRangesHolds) {
  CWidthTable table;
  EXPECT_FALSE(table.HasWidths());
  table.AddRange(10, 1, 5);
  table.AddRange(11, 4, 6);
  // This 5 continues the run begun at 10, which was added before the range that gives codes 11 to
  // 14 a 6, so 11 answers 5.
  table.AddWidth(11, 5);
  table.AddRange(0, UINT64_MAX, 7);
  EXPECT_EQ(table.GetWidth(11), 5);
  EXPECT_EQ(table.GetWidth(12), 6);
  EXPECT_EQ(table.GetWidth(3), 7);
}

}  // namespace
}  // namespace DOC

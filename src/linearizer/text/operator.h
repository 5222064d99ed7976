// The operators of content streams. The code of one is its place in the byte order of their names.
#pragma once

#include <algorithm>
#include <string_view>

// GetCode searches the table by bisection, so a new row must go to its sorted place, capitals
// before small letters. That shifts the codes of all rows behind it; get codes from GetCode rather
// than writing numbers.
struct PDOperator {
  // The group picks the handler in PDTextScanner::Dispatch and need not follow the meaning: "sh"
  // is with TextObject, "ET" with Other.
  enum Group : unsigned char {
    GraphicsParameter,
    GraphicsState,
    Color,
    Text,
    PathConstruction,
    PathPainting,
    Clip,
    MarkedContent,
    TextObject,
    XObject,
    Other
  };
  // Must equal the number of rows. A larger one would leave rows with empty names at the end, out
  // of order.
  static constexpr int Unknown = 74;
  static const PDOperator All[Unknown];

  static constexpr int GetCode(std::string_view name);
  static constexpr Group GetGroup(int code);
  constexpr std::string_view GetName() const { return name; }

  // Three letters, as in "SCN", and the final zero.
  char name[4];
  Group group;
};

// clang-format off
inline constexpr PDOperator PDOperator::All[] = {
    {"\"", Text}, {"'", Text}, {"B", PathPainting}, {"B*", PathPainting},
    {"BDC", MarkedContent}, {"BI", TextObject}, {"BMC", MarkedContent}, {"BT", TextObject},
    {"BX", Other}, {"CS", Color}, {"DP", MarkedContent}, {"Do", XObject},
    {"EI", TextObject}, {"EMC", TextObject}, {"ET", Other}, {"EX", MarkedContent},
    {"F", PathPainting}, {"G", Color}, {"GS", Other}, {"ID", Other},
    {"J", GraphicsParameter}, {"K", Color}, {"M", GraphicsParameter}, {"MP", MarkedContent},
    {"Q", GraphicsState}, {"RG", Color}, {"S", PathPainting}, {"SC", Color},
    {"SCN", Color}, {"T*", Text}, {"TD", Text}, {"TJ", Text},
    {"TL", Text}, {"Tc", Text}, {"Td", Text}, {"Tf", Text},
    {"Tj", Text}, {"Tm", Text}, {"Tr", Text}, {"Ts", Text},
    {"Tw", Text}, {"Tz", Text}, {"W", Clip}, {"W*", Clip},
    {"b", PathPainting}, {"b*", PathPainting}, {"c", PathConstruction}, {"cm", GraphicsState},
    {"cs", Color}, {"d", GraphicsParameter}, {"d0", Other}, {"d1", Other},
    {"f", PathPainting}, {"f*", PathPainting}, {"g", Color}, {"gs", GraphicsParameter},
    {"h", PathConstruction}, {"i", GraphicsParameter}, {"j", GraphicsParameter}, {"k", Color},
    {"l", PathConstruction}, {"m", PathConstruction}, {"n", PathPainting}, {"q", GraphicsState},
    {"re", PathConstruction}, {"rg", Color}, {"ri", GraphicsParameter}, {"s", PathPainting},
    {"sc", Color}, {"scn", Color}, {"sh", TextObject}, {"v", PathConstruction},
    {"w", GraphicsParameter}, {"y", PathConstruction},
};
// clang-format on

constexpr int PDOperator::GetCode(std::string_view name) {
  // This finds the first name that is not less: for "Tx" that is "Tz", which differs, so the
  // answer is Unknown. Behind the last name there is nothing to compare.
  const PDOperator* found = std::ranges::lower_bound(All, name, {}, &PDOperator::GetName);
  return found != std::end(All) && found->GetName() == name ? static_cast<int>(found - All) : Unknown;
}

// Unknown is no index into the table, so it is caught first.
constexpr PDOperator::Group PDOperator::GetGroup(int code) { return code == Unknown ? Other : All[code].group; }

/*
 * Finds page box names by their place in a fixed table and measures how far a path's vertices
 * spread from left to right.
 */
#include "render/page/measures.h"

#include <algorithm>
#include <climits>
#include <string_view>

#include "bse/path.h"

namespace PDF {

bool GetPageBoxTypeFromName(int& type, const char* name) {
  constexpr std::string_view Names[] = {"art", "bleed", "crop", "media", "trim"};
  const auto* found = std::ranges::find(Names, name ? name : "");
  if (found == std::end(Names)) return false;
  type = static_cast<int>(found - Names);
  return true;
}

int GetPathWidth(const BSE::CPath& path, int& first, int& second) {
  // The limits start crossed, so without vertices the width is negative and the result INT_MIN.
  // Vertices from 2.2 to 7.9 give 5.7 + 0.5 = 6.2, cut to 6.
  double left = INT_MAX, right = INT_MIN;
  for (const BSE::CVertex& vertex : path.GetVertices()) {
    left = std::min<double>(left, vertex.x);
    right = std::max<double>(right, vertex.x);
  }
  const double width = right - left + 0.5;
  return first = second = width >= 0 && width < INT_MAX + 1.0 ? static_cast<int>(width) : INT_MIN;
}

}  // namespace PDF

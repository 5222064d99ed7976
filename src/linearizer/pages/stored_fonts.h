// Font dictionaries that an output keeps until it is closed, so that subsets of one font can share their widths.
#pragma once

#include <map>
#include <vector>

#include "linearizer/core/value.h"

class PDStoredFonts {
public:
  void Store(PDValuePtr font, int64_t number);  // both in the numbers of the output
  // With `renames`, fonts that span fewer codes than the widest of their name get a name of their own.
  void Write(PDFile& output, bool renames);

private:
  struct Font {
    int64_t number;
    PDValuePtr value;
  };

  static void ShareWidths(std::vector<Font>& family);

  std::vector<std::vector<Font>> m_families;  // in the order in which they came
  std::map<std::string, size_t> m_indexes;    // by base name, without the tag of a subset
};

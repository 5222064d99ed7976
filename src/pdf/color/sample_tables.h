// For colour spaces of one component: the pixel that each of the 256 samples gives, in every format asked for.
#pragma once

#include <functional>
#include <vector>

#include "doc/cms/cms.h"

namespace PDF {

class CSampleTables {
public:
  static constexpr int Entries = 256;
  // Converts the row of all samples; false when it can't.
  using CFill = std::function<bool(const unsigned char* samples, unsigned char* table)>;

  // Looks a row up; `fill` makes the table when the format is new.
  bool Convert(const unsigned char* source, unsigned char* target, int count, DOC::ESampleFormat format,
               const CFill& fill);

private:
  std::vector<unsigned char> m_tables[DOC::FormatCount];
};

}  // namespace PDF

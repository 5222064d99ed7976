// What segments leave behind for those that refer to them.
#pragma once

#include <memory>
#include <vector>

#include "bse/filters/jbig2/arithmetic_coder.h"
#include "bse/filters/jbig2/bitmap.h"
#include "bse/filters/jbig2/huffman_table.h"

namespace JBIG2 {

// The result of one segment, or those of all that a segment refers to put together.
struct SReferred {
  CBitmapList symbols;
  CBitmapList patterns;
  std::vector<CHuffmanTablePtr> tables;
  std::shared_ptr<const CBitmap> region;  // an intermediate one

  // What the coders of a symbol dictionary have learnt, if it says that it is to be retained.
  struct SStatistics {
    CContexts generic;
    CContexts refinement;
  };
  std::shared_ptr<const SStatistics> statistics;
};

}  // namespace JBIG2

/*
 * Looks a key up in a form field, then in its ancestors, nearest first.
 */
#include "pdf/object/inherited.h"

#include "bse/system/trace.h"

namespace PDF {

CObjectPtr FindInheritedFieldEntry(const CObjectPtr& field, const char* key) {
  constexpr int MostLevels = 1000;
  CObjectPtr node = field;
  for (int level = 0; node; ++level, node = node["Parent"]) {
    if (CObjectPtr value = node[key]) return value;
    // The field is level 0, so at most 1,001 nodes are asked.
    if (level == MostLevels) {
      BSE::Trace("E", "PDF Annotation", "Loop in form field hierarchy detected.");
      break;
    }
  }
  return nullptr;
}

}  // namespace PDF

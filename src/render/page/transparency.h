// Finds out in advance what kind of surface content needs.
#pragma once

#include <unordered_map>

#include "pdf/object/object.h"

namespace PDF {

class CTransparencyScan {
public:
  enum ENeed : char {
    eOpaque,       // everything covers what lies under it
    eTransparent,  // opacity, masks, shadings: something shows through, and paper may as well lie under it
    eBlending,     // blend modes: it matters whether something was painted before, or only paper is there
  };

  // For the resources of a page, form or pattern. Answers are kept for the objects that resources share.
  ENeed Scan(const CObjectPtr& object);

  void Clear() { m_answers.clear(); }

private:
  ENeed ScanObject(const CObjectPtr& object);

  std::unordered_map<int, ENeed> m_answers;  // by object number
  int m_depth = 0;
};

}  // namespace PDF

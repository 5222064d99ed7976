// The names in some content that mean what the resources of the content that paints it say.
#pragma once

#include <set>
#include <string>

#include "pdf/document/resources.h"

namespace PDFDOC {

class CInheritedNames {
public:
  // Reads a form or glyph procedure without resources of its own, and those in it that have none either.
  CInheritedNames(PDF::CDocument* document, const PDF::CObjectPtr& content, const PDF::CResources& resources);

  // Whether all names stand for the same objects in both, and if asked those of the default colour spaces too.
  bool MeanTheSame(const PDF::CResources& one, const PDF::CResources& other, bool withDefaultSpaces) const;

private:
  std::set<std::string> m_names;  // whatever kind of resource each stands for
};

}  // namespace PDFDOC

// Copies articles: a thread, and the ring of its beads.
#pragma once

#include "edit/copy/link_copier.h"

namespace PDF {

class CListCopier : public CLinkCopier {
public:
  using CLinkCopier::CLinkCopier;

  CObjectPtr CopyThread(const CObjectPtr& thread);
  // Copies a ring of beads, and answers the copy of the given one. Only "N" is believed: the ring is closed where that
  // ends, or leads to a bead that has been met. A bead keeps its page only if that has a copy.
  CObjectPtr CopyBeadRing(const CObjectPtr& bead);
};

}  // namespace PDF

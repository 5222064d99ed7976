#include "edit/copy/list_copier.h"

#include <vector>

#include "bse/system/trace.h"
#include "pdf/object/make.h"

namespace PDF {

CObjectPtr CListCopier::CopyThread(const CObjectPtr& thread) {
  if (const CObjectPtr first = thread["F"]; first->IsIndirect()) CopyBeadRing(first);
  return Traverse(thread);
}

CObjectPtr CListCopier::CopyBeadRing(const CObjectPtr& bead) {
  if (FindCopy(bead) || !bead->IsDictionary()) return Traverse(bead);

  // All beads have their copies before any is filled, so that the thread does not lead the plain copier into the ring.
  struct SBead {
    CObjectPtr source, copy;
  };
  std::vector<SBead> ring;
  CObjectPtr next = bead;
  for (; !FindCopy(next) && next->IsDictionary(); next = ring.back().source["N"])
    ring.push_back({next, BeginCopy(next)});
  if (next != bead && FindCopy(next))
    BSE::Trace("E", "pdfcopy", "Loop detected in list for obj %d", next->GetObjNumber());

  for (size_t i = 0, count = ring.size(); i < count; ++i) {
    const auto& [source, copy] = ring[i];
    CopyEntries(source, copy, {"N", "V", "P"});
    AddEntries(
        copy,
        {{"N", ring[(i + 1) % count].copy}, {"V", ring[(i + count - 1) % count].copy}, {"P", FindCopy(source["P"])}});
    FinishCopy(source, copy);
  }
  return ring[0].copy;
}

}  // namespace PDF

// Copies objects, with everything they lead to, from one file into another.
#pragma once

#include <deque>

#include "pdf/object/traverser.h"

namespace PDF {

// Traverse returns the copy. A numbered object is copied once for a pair of files, whichever copier is used; numbers,
// names, strings and the data of streams are shared with the source. A derived copier leaves an entry out by returning
// null for it.
class CObjectCopier : public CObjectTraverser {
public:
  CObjectCopier(CFile* source, CFile* target) { SetFiles(source, target); }
  virtual ~CObjectCopier() = default;

  void SetFiles(CFile* source, CFile* target);
  void SetFlush(bool flush) { m_flushes = flush; }    // whether each copy is written out at once, as at first
  void SetGroup(unsigned group) { m_group = group; }  // NoObjectStream, as at first: that of the source object

protected:
  CObjectPtr OnDictionary(const CObjectPtr& object) override;
  CObjectPtr OnArray(const CObjectPtr& object) override;
  CObjectPtr OnIndirect(const CObjectPtr& object) override;

  CFile* m_source = nullptr;
  CFile* m_target = nullptr;

private:
  void FillCopies();

  bool m_flushes = true;
  unsigned m_group = NoObjectStream;
  // Copies that have a number but no value yet. Chains of objects are too long for recursion.
  struct SPending {
    CObjectPtr source, copy;
  };
  std::deque<SPending> m_pending;
  int m_filling = 0;
};

}  // namespace PDF

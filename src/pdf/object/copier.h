// Copies objects, with everything they lead to, from one file into another.
#pragma once

#include <deque>
#include <unordered_map>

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
  // Both hold for the copies that are begun from now on, and for all that those lead to.
  void SetFlush(bool flush) { m_settings.flushes = flush; }    // whether each copy is written out at once, as at first
  void SetGroup(unsigned group) { m_settings.group = group; }  // NoObjectStream, as at first: that of the source object
  bool GetFlush() const { return m_settings.flushes; }
  unsigned GetGroup() const { return m_settings.group; }

protected:
  CObjectPtr OnDictionary(const CObjectPtr& object) override;
  CObjectPtr OnArray(const CObjectPtr& object) override;
  // Within another numbered object, the copy has only its number: it stays empty and locked until that one is done.
  CObjectPtr OnIndirect(const CObjectPtr& object) override;
  // Gives such a copy its value now, for a hook that must look into it or has set some state for it; what it refers to
  // still waits. Answers the copy, which may also be complete already, or direct.
  CObjectPtr FillNow(const CObjectPtr& copy);
  // Sets the value and the data of a copy.
  virtual void OnFill(const CObjectPtr& source, const CObjectPtr& copy);

  // The two halves of OnIndirect: finds the copy, or makes one that waits; fills all that wait, the oldest first.
  virtual CObjectPtr PushIndirect(const CObjectPtr& source);
  virtual void ProcessPending();
  bool FillOldest();  // false when none waits
  bool IsWaiting(const CObjectPtr& copy) const { return m_pending.contains(copy.Get()); }

  CFile* m_source = nullptr;
  CFile* m_target = nullptr;

private:
  struct SSettings {
    bool flushes = true;
    unsigned group = NoObjectStream;
  };
  // Copies that have a number but no value yet. Chains of objects are too long for recursion.
  struct SPending {
    CObjectPtr source, copy;
    SSettings settings;
  };
  void Fill(const CObject* copy);

  SSettings m_settings;
  std::unordered_map<const CObject*, SPending> m_pending;  // by the copy
  std::deque<CObjectPtr> m_order;                          // also holds some that were filled out of turn
  int m_filling = 0;
};

// No copier needs stack for a chain of references.
using CObjectCopierNonRec = CObjectCopier;

}  // namespace PDF

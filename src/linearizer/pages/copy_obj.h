// Writes all that a value refers to from a PDFInput into an output, each object once. It stops at pages and at nodes of
// the page tree, and passes over objects on hold. Neither depth nor length of a chain costs stack.
#pragma once

#include "linearizer/pages/pdf_input.h"

class PDCopyObj : public PDAttrScan {
public:
  // With `useCache` the objects stay loaded in the input.
  PDCopyObj(PDFInput& input, PDFile& output, bool useCache);
  PDCopyObj(PDPage& object, bool useCache);  // which has an input and an output

  // Both remove the references that lead nowhere from the value, and are false when the output fails. "Parent" and
  // "Prev" are followed only from within an object, and a page's parent never.
  bool CopyFrom(PDPage& object);
  bool CopyFrom(PDValue& value);

  bool OnReference(int slot, PDValue& reference) override;

protected:
  virtual bool Accept(PDPage& object) { return true; }

private:
  struct Waiting {
    PDPagePtr object;
    int slot;  // under which it was met
  };

  bool IsFollowed(int slot, int64_t number) const;
  PDPagePtr Fetch(int64_t number);
  bool WriteObject(PDPage& object);
  bool StoreFieldAbove(int slot, const PDPage& object);

  PDFInput& m_input;
  PDFile& m_output;
  const int m_section;
  const bool m_usesCache;
  const PDPage* m_current = nullptr;
  std::vector<Waiting> m_waiting;  // objects whose references are still to be followed
  std::unordered_set<int64_t> m_skippedPages;
  bool m_hasFailed = false;
};

class PDCopyObjNoParent final : public PDCopyObj {
public:
  PDCopyObjNoParent(PDFInput& input, PDFile& output, bool useCache, bool followParents)
      : PDCopyObj(input, output, useCache), m_followsParents(followParents) {}

  bool OnReference(int slot, PDValue& reference) override {
    return (slot == PDSlot::Parent && !m_followsParents) || PDCopyObj::OnReference(slot, reference);
  }

private:
  const bool m_followsParents;
};

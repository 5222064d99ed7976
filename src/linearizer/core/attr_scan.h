// Walks a tree of values and removes those that a derived class refuses by answering false. A container that loses all
// it had is refused in turn. `slot` is that of the entry which holds the value, or the array that it lies in.
#pragma once

#include "linearizer/core/value.h"

class PDAttrScan {
public:
  virtual ~PDAttrScan() = default;

  virtual bool Scan(PDValue* value, int slot = PDSlot::None) { return value && Visit(slot, *value); }
  virtual bool Visit(int slot, PDValue& value);
  virtual bool OnReference(int slot, PDValue& reference) { return true; }
  virtual bool VisitDict(PDAttrDict& table, PDValue& value);
};

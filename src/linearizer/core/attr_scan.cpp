#include "linearizer/core/attr_scan.h"

bool PDAttrScan::Visit(int slot, PDValue& value) {
  if (value.IsReference()) return OnReference(slot, value);
  if (value.IsDictionary()) return VisitDict(*value.GetDict(), value);
  if (!value.FirstElement()) return true;
  value.RemoveElementsIf([&](PDValue& element) { return !Visit(slot, element); });
  return value.FirstElement() != nullptr;
}

// By index, since a visit may look at the table or add to it.
bool PDAttrScan::VisitDict(PDAttrDict& table, PDValue&) {
  if (table.GetCount() == 0) return true;
  PDValue* value;
  for (int i = 0, slot; table.GetEntrySlot(i, value, slot);) {
    if (Visit(slot, *value))
      ++i;
    else
      table.RemoveAt(slot);
  }
  return table.GetCount() > 0;
}

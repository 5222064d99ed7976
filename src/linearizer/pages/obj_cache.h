// The loaded objects of a PDFInput, and how often each was asked for.
#pragma once

#include <unordered_map>

#include "linearizer/core/arrays.h"
#include "linearizer/pages/page.h"

class PDObjCache {
public:
  PDPagePtr Find(int64_t number) const;
  void Store(const PDPagePtr& object) { m_objects[object->GetNumber()] = object; }
  void CountUse(int64_t number);

  void Remove(int64_t number) { m_objects.erase(number); }
  void RemovePageTree();
  // Drops all objects but the needed ones and, if wished, those in frequent use. Answers the number of the latter.
  int64_t Purge(bool keepHot, const std::function<bool(int64_t number)>& isNeeded);

private:
  std::unordered_map<int64_t, PDPagePtr> m_objects;
  PDNumberTable<uint8_t> m_useCounts;  // they outlast their objects
  int m_hotThreshold = 3;
};

// The tree under the catalog whose leaves are the pages.
//
// Finds pages by number and numbers by page. What a walk passes is remembered, so that fetching all pages in order passes
// each node once. Nodes that a damaged tree lists twice or within themselves count once.
#pragma once

#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "pdf/object/object.h"

namespace PDF {

class CConformance;
class CFile;

class CBTree {
public:
  // The conformance record (or null) tells what new pages must have.
  CBTree(CFile* file, const CConformance* conformance);

  int GetPageCount();
  CObjectPtr GetPage(int number);  // from 1; null when there is no such page
  int GetPageNumber(const CObjectPtr& page);  // 0 when it is no page of this tree

  CObjectPtr NewPageObject();
  CObjectPtr NewPageObject(const CObjectPtr& source);  // stands for a page of another file
  int AddPage(const CObjectPtr& page);                 // at the end; 0 when writing it out failed
  bool ReleaseNodes();

  bool LoadAllPages();    // learns the place of every page
  bool BuildPageIndex();  // by which GetPageNumber finds pages at once

private:
  CFile* m_pFile;
  const CConformance* m_pConformance;
  int m_nCount = -1;
  std::vector<int> m_pages;  // object numbers by page number, 0 while not known
};

}  // namespace PDF

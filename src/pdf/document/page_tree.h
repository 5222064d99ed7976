// The tree under the catalog whose leaves are the pages.
//
// Finds pages by number and numbers by page. The way to the last page that was found is kept, so that fetching all
// pages in order passes each node once, however many pages lie side by side. Numbers of pages below a node ("Count")
// are trusted until a page is missing: then the tree is counted and mended. Nodes that a damaged tree lists twice count
// once.
#pragma once

#include <unordered_map>
#include <vector>

#include "pdf/object/met_objects.h"
#include "pdf/object/object.h"

namespace PDF {

class CConformance;
class CFile;

class CBTree {
public:
  // The conformance record (or null) tells what new pages must have.
  CBTree(CFile* file, const CConformance* conformance);

  int GetPageCount();
  CObjectPtr GetPage(int number);             // from 1; null when there is no such page
  int GetPageNumber(const CObjectPtr& page);  // 0 when it is no page of this tree
  // An entry of a page, which does not stay in memory for it. What the document has handed out of the page lives on.
  CObjectPtr PeekAtPage(int number, const char* key);
  // Both read all pages, once; then neither pages nor numbers need a walk. GetPageNumber does so on first use.
  bool BuildPageIndex();
  bool LoadAllPages() { return BuildPageIndex(); }

  // Locked until it is added. A source is a page of another file that it stands for.
  CObjectPtr NewPageObject(const CObjectPtr& source = nullptr);
  int AddPage(const CObjectPtr& page);  // at the end; 0 when writing it out failed
  bool ReleaseNodes();                  // writes out the nodes that got pages, and unlocks the catalog of a new file

private:
  // A node on the way to a page. `starts` holds the first page of each kid, as far as they are known.
  struct SLevel {
    CObjectPtr node, kids;
    int first, end;  // the numbers of its pages
    std::vector<int> starts;
  };

  CObjectPtr GetRoot() const;
  CObjectPtr FindPage(int number);
  bool EnterNode(const CObjectPtr& node, int first, int end);
  static CObjectPtr GuessPage(const SLevel& level, int number);
  int FindKid(SLevel& level, int number);
  int Repair();  // returns the number of pages
  int RepairNode(const CObjectPtr& node, const CObjectPtr& parent, CMetObjects& visited, int depth);

  void AddToIndex(const CObjectPtr& page);
  bool InsertPage(const CObjectPtr& node, const CObjectPtr& page, int level);
  void AddBranch(const CObjectPtr& node, const CObjectPtr& page, int level);
  void SplitRoot(const CObjectPtr& page);
  CObjectPtr NewNode();
  bool ReleaseNode(const CObjectPtr& node);

  CFile* m_file;
  const CConformance* m_conformance;
  int m_count = -1;  // of all pages; -1 while not known
  bool m_isRepaired = false;
  std::vector<SLevel> m_path;
  std::unordered_map<const CObject*, int> m_firstPages;  // of the nodes entered: tells when one is listed twice
  std::unordered_map<int, int> m_index;                  // page numbers by object number, made when first asked for
  std::vector<int> m_objectNumbers;                      // the other way round, from page 1
  bool m_isIndexed = false;
  int m_depth = 1;  // of the nodes that get new pages
};

}  // namespace PDF

// The file that is to be linearized. It sorts every object that the catalog or Info leads to into a page, the objects
// that pages share, or a group of the document. Pages count from 1 here.
#pragma once

#include <map>
#include <optional>

#include "linearizer/core/file.h"
#include "linearizer/route.h"
#include "pdf/write/linearization.h"

class PDLInput final : public PDFile {
public:
  using Numbers = std::vector<int32_t>;
  enum Kind : uint8_t { OtherObject, PageObject, PagesNode, ContentStream };
  // By the catalog's entry. The gaps are kinds of hint table that nothing fills.
  enum Group {
    PageTree = 0,
    Threads = 1,
    Outlines = 2,
    Names = 4,
    Form = 9,
    PageLabels = 10,
    Structure = 12,
    Rest = 13,
    GroupCount
  };

  PDLInput() { m_acceptsVersion2 = true; }

  int64_t GetPageCount() override;  // what the page tree says; after Analyze, the pages that were met
  // `Failed` when an object that is needed is damaged. Unsuitable are files with a signature, which holds for their
  // present bytes only; files that are encrypted with several methods; and those that have no page, or one twice, or
  // one that is no object of its own.
  PDF::ELinearized Analyze();

  // After Analyze.
  PDObjPtr ReadObject(int64_t number);  // as it is to be written: a page with what it inherits
  bool IsMissing(int64_t number) const { return !HasObject(number); }
  Kind GetKind(int64_t number) const { return m_records.Get(number).kind; }
  int GetPageNumber(int64_t number) const { return m_records.Get(number).page; }  // the last that uses it, or 0
  bool IsShared(int64_t number) const { return m_records.Get(number).isShared; }
  int GetSharedId(int64_t number) const { return m_records.Get(number).sharedId; }
  const Numbers& GetPageList(int64_t page) const { return m_pages[page - 1]; }  // the page itself first
  const Numbers& GetSharedList() const { return m_shared; }                     // without those of page 1
  const Numbers& GetGroupList(Group group) const { return m_groups[group]; }
  // The first page's section, then the shared list: the place of an object in it is its shared identifier.
  const Numbers& GetSharedOrder() const { return m_sharedOrder; }
  bool ShowsOutlines() const { return m_showsOutlines; }  // they belong to the first page's section then
  Numbers GetFirstPageSection() const;
  void AppendSharedObjects(int64_t page, Numbers& numbers) const;  // none for page 1
  void AppendSharedIds(Group group, Numbers& ids) const;

  // Gives a page the entries that it lacks and the nodes above it have.
  void InheritPageAttributes(PDObj& page);
  static bool StaysInNode(int slot);  // the other entries of a node go to its pages

private:
  struct Record {
    PDLRoute route;
    int32_t page = 0, sharedId = 0;
    int32_t parent = 0;  // in the page tree
    Kind kind = OtherObject;
    bool isRead = false;
    bool isPageLike = false;  // by its type: links must not draw it into another page
    bool isAnnotation = false, hasType = false;
    bool isVisited = false;  // for the document, not for a page
    bool isShared = false, isOnFirstPage = false;
  };
  // A part of a route that is being walked.
  struct Frame {
    const PDLStep *step, *end;
    bool inAnnotation, chainsSiblings;
    int32_t sibling = 0;
  };

  void OnTrailer(const PDValue& trailer) override;

  Record* Load(int64_t number);  // null for an object that is missing or damaged
  void Describe(Record& record, const PDValue& value);
  bool IsSignatureOfFile(const PDValue& value);
  void CollectCatalog();
  void CollectInfo();
  void CollectPageTree(Numbers& pages);
  std::vector<int64_t> CollectNode(PDObj& node);
  void CollectPage(int32_t number);
  void CollectValue(const PDValue& value, bool chainsSiblings = false);
  void Walk(const PDLRoute& route, bool chainsSiblings);
  void TakeStep();
  void CollectReference(int32_t number, bool inAnnotation, bool chainsSiblings);
  bool AddObject(int32_t number, bool forPage);
  void CollectRest();
  void AssignSharedIds();
  const PDValue& GetInherited(int64_t node);

  PDNumberTable<Record> m_records;
  std::vector<Numbers> m_pages;
  Numbers m_shared, m_sharedOrder, m_groups[GroupCount];
  bool m_isAnalyzed = false, m_isDamaged = false, m_isSuitable = true, m_showsOutlines = false;

  PDValuePtr m_infoValue;
  std::map<int64_t, PDValuePtr> m_nodeEntries;  // what each node hands down
  std::map<int64_t, PDValuePtr> m_inherited;    // the same with those of the nodes above, for parents of pages

  // The walk. Chains of linked objects may be longer than the stack is deep.
  Group m_group = PageTree;
  std::vector<Frame> m_frames;
  std::optional<Frame> m_deferred;
};

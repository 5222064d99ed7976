// A document that is read: its objects load on demand and stay in a cache, where they can be changed; its pages are
// found by index and copied into an output, as a rule a PDFOutput. Plain pointers to objects, and into their values,
// hold until the cache is purged, the object is released or the file is closed; a PDObjRef holds as long as it lives.
#pragma once

#include <set>

#include "linearizer/pages/obj_cache.h"
#include "linearizer/pages/obj_ref.h"
#include "linearizer/pages/page_cursor.h"

class PDAction;
struct PDDest;
struct PDDestRef;

class PDFInput : public PDFile {
public:
  static constexpr int64_t ToTheEnd = -1;  // as a last page

  explicit PDFInput(PDFile* output = nullptr);
  ~PDFInput() override;
  int GetFileKind() const override { return 2; }
  static PDFInput* From(PDFile* file);  // null for another kind of file

  // Objects; null for none.
  int64_t GetObjectCount() const override { return m_objectCount + m_newObjects.GetCount(); }
  PDPage* GetObj(int64_t number);
  PDPage* FindObj(int64_t number) const { return FindLoaded(number).get(); }  // never reads
  PDPagePtr BorrowObj(int64_t number);                                        // reads without filling the cache
  PDValue* Follow(PDValue* value);                                            // itself, or what it refers to
  const PDValue& Resolve(const PDValue* value);  // the same for reading; of no kind for none
  PDPage* AddNewObject(PDValuePtr value);        // under the next number
  // With `scan` also the loaded objects that it leads to. The current page, new objects and those on hold stay.
  void ReleaseObj(PDPage*& object, bool scan);
  // Keeps what lies above the current page, and what is on hold. With `keepHot` also new objects and those in frequent
  // use; answers the number of the latter.
  int64_t PurgeCache(bool keepHot);
  void ReleasePageObjects();

  // Pages, by an index from 0; null for none.
  int64_t GetPageCount() override;  // as the root states it; -1 unless the file is being read
  int64_t GetPageObjectNumber(int64_t index) override;
  PDPage* GetPage(int64_t index);  // becomes the current page
  PDPage* GetNextPage(PDPage& page);
  PDValue* FindInherited(const PDAttrDict& dictionary, std::string_view key);
  std::vector<int64_t> GetKidNumbers(const PDValue& node);  // GetKids, through the cache
  static void SettleTreeKind(PDPage& kid);                  // of a dictionary in the page tree, without its "Type"
  int64_t GetResourcesHolder() const { return m_resourcesHolder; }

  // Copying pages, which count from 1 here. What they share is written once for each output. Nothing is undone on
  // failure; the reason is the error of this file or of the output.
  bool InsertPages(PDFile& output, int64_t first, int64_t last);   // each page takes along what it inherits
  bool ExtractPages(PDFile& output, int64_t first, int64_t last);  // the same, but ToTheEnd copies nothing
  bool CopyPageTree(PDFile& output, int64_t first = 0, int64_t last = ToTheEnd);  // with the nodes above them
  virtual bool AcceptPage(PDPage& page) { return true; }  // asked by the first two; it may change the page
  // Unless this is off, what later calls of InsertPages copy does not link to the pages of earlier ones.
  void SetForgetCopiedPages(bool isOn) { m_forgetsCopiedPages = isOn; }
  void SetWriteTopNodeLast(bool isOn) { m_writesTopNodeLast = isOn; }
  const PDArr<int64_t>& GetOutputPageList() const { return m_outputPageList; }  // the index there of each page copied

  // Copying other things. False when the output fails.
  bool CopyFormResources(PDFOutput& output, std::string_view fontName = {});  // all fonts without a name
  // Enters the names that lead to copied pages, without their views. Node 0 or -1 is the root of the tree.
  void ImportDestsNameTree(PDFOutput& output, int64_t node = 0);

  // The output, and what it has got.
  PDFile* GetOutput() const { return m_output; }
  int UseOutput(PDFile& output);  // answers this input's section of its numbers; another output begins anew
  virtual void DetachOutput();    // before the output goes away
  int GetSection() const { return m_section; }
  bool NeedsCopy(int64_t number) const;
  void SetCopied(int64_t number, bool isCopied);
  // A copy goes on without an object that the cross references list but that can't be read.
  bool HasLostObjects() const { return m_hasLostObjects; }
  void NoteLostObject() { m_hasLostObjects = true; }
  bool WasWritten(int64_t number) const { return m_written.contains(number); }  // pages, nodes and held objects
  void ForgetWritten(int64_t number);                                           // its next copy gets another number
  // Objects on hold may still change, so they are written after the pages that use them.
  bool IsOnHold(int64_t number) const { return m_onHold.contains(number); }
  void HoldChanged(int64_t number);           // and copies it anew if that was done already
  bool WriteHeldObjects(bool followParents);  // and drops them, with their changes

  // The catalog and the annotations of a page. The removals answer whether there was something to remove.
  PDValue* GetAcroForm();  // the entry, which may be a reference
  bool NeedAppearances();
  bool RemoveViewerRights();
  bool RemoveAnnotReference(PDObj& page, int64_t number);  // all for -1
  static PDString GetFullFieldName(const PDObj& field, PDFile& file);
  // False, and nothing is set, unless the object is a link. The colour has red in its lowest byte.
  static bool GetLinkBorder(PDFile& file, int64_t number, PDString& style, int16_t& width, int64_t& color,
                            PDString& dash);
  // Knows "URI", "Launch" and "GoToR", of whose destination only the page is kept; else null.
  std::unique_ptr<PDAction> ReadAction(const PDValue& action, bool resolvePath);

  // Names and destinations. Values come as copies, null for none.
  static PDValuePtr LookupNameTree(PDFile& file, std::string_view key, int64_t node);
  const PDValue* GetDestsNameTree();                  // a reference to its root, which "Names" then has too
  PDValuePtr LookupNamedDest(std::string_view name);  // in the catalog's "Dests" if it has them, else in the tree
  PDValuePtr FindNamedDest(const PDString& encodedName, int64_t node = 0);  // in the tree, by a string as PDF writes it
  int64_t GetNamedDestPage(std::string_view name);                          // an index; -1 for none
  static int64_t GetDestPage(const PDValue& page, PDFile& file);            // of an array's first element, likewise
  static bool ReadDest(PDDest& dest, const PDValue* value, PDFile& file, bool resolveNames, bool pageAsNumber);
  static bool ReadDestRef(PDDestRef& dest, const PDValue& value, PDFile& file);

protected:
  void PrepareClose(Mode mode) override;

  // The steps of CopyPageTree, on copies of the input's objects.
  bool CountPages(int64_t number) override;
  void WalkKids(PDObj& pages) override;
  void OnPage(PDObj& page) override;
  // The step of ExtractPages; `position` is that of the first page below the node.
  bool CopySubtree(const PDPagePtr& node, int64_t position);

private:
  PDPagePtr FindLoaded(int64_t number) const;
  PDPagePtr ReadObj(int64_t number);
  void ReleaseOne(int64_t number);
  int64_t GetDestsNode(int64_t node);

  bool BeginCopy(PDFile& output, int64_t first, int64_t last);
  bool CopySinglePage(PDPage& page);
  bool WritePage(PDPage& page, int64_t parent, bool useCache);
  PDPagePtr ReadForTreeCopy(int64_t number);
  bool CopyTreeRoot(PDPage& root);
  bool CopyTreeObject(PDPage& object);
  void WriteTreeNode(PDPage& node, PDPage* parent);
  void HoldNodeResources(PDPage& node);
  void ForgetCopy(int64_t number);
  bool WriteHeld(bool followParents, bool drops);

  PDObjCache m_cache;
  PDArr<PDPagePtr> m_newObjects;
  PDPageCursor m_cursor{*this};
  PDPagePtr m_currentPage;
  int64_t m_currentIndex = -1;  // unless the cursor stands there

  PDFile* m_output;
  int m_outputSerial = 0, m_section = 0;
  PDNumberTable<bool> m_copied;
  bool m_hasLostObjects = false;
  std::set<int64_t> m_onHold;
  std::unordered_set<int64_t> m_written;
  PDArr<int64_t> m_outputPageList;
  std::unordered_map<int64_t, int64_t> m_outputIndexes;  // of the first copy of each page, by its number
  bool m_forgetsCopiedPages = true, m_writesTopNodeLast = false;

  // The copy that is under way.
  int64_t m_firstPage = 0, m_lastPage = ToTheEnd;
  bool m_isCopyingTree = false, m_hasCopyFailed = false;
  PDPage* m_currentNode = nullptr;
  int64_t m_resourcesHolder = 0;
};

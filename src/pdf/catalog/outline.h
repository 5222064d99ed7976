// The bookmarks of a document: a tree whose root CDocument::GetOutlines hands out, and which is saved with the
// document.
//
// A node owns its children and reads them when they are first asked for. No operation recurses: a file may nest its
// bookmarks to any depth. A dictionary that the tree holds already is never taken a second time, so every walk ends.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "doc/color.h"
#include "pdf/catalog/destination.h"
#include "pdf/object/semantic_object.h"
#include "pdf/object/string.h"

namespace PDF {

class COutlineItem;
using COutlineItemPtr = BSE::CObjectPtr<COutlineItem>;

// The root, and what every item has in common with it. Pointers to nodes that it answers are borrowed.
class COutline : public CSemanticObject {
public:
  COutline();
  COutline(const CObjectPtr& dictionary, CDocument* document);  // both may be null
  ~COutline() override;

  using CSemanticObject::Load;
  virtual bool Load(const CObjectPtr& dictionary, CDocument* document);
  // Writes what has changed in it and below it.
  PDF::CObject* Serialize(CDocument* document) override;
  // Null when it has no dictionary yet, and no document to make one in. A document is remembered.
  PDF::CObject* GetOrCreateObject(CDocument* document);
  bool IsChanged() const { return m_needsUpdate; }  // or anything below it

  bool IsOpen() const { return m_isOpen; }
  void SetOpen(bool open);
  int ComputeCount();  // how many items it shows below it; negative when it is closed

  COutline* GetParent() const { return m_parent; }
  bool HasChildren() const { return m_areChildrenLoaded ? !m_children.empty() : bool(m_object["First"]); }
  const std::vector<COutlineItemPtr>& GetChildren();
  COutlineItem* GetFirstChild();
  COutlineItem* GetLastChild();
  COutlineItem* GetChild(const CTextString& title);  // the last one that came with this title
  COutlineItem* FindChild(const CObjectPtr& dictionary);
  int IndexOf(const COutlineItem* item);  // the number of children when it is none of them

  // An item leaves the parent that it has. False for an index outside the children, and for an item above this node.
  bool InsertChild(int index, COutlineItem* item);
  bool AppendChild(COutlineItem* item) { return InsertChild(static_cast<int>(GetChildren().size()), item); }
  bool RemoveChild(int index);
  // Writes their changes and lets go of them until they are asked for again. False when they can't be written.
  bool UnloadChildren();

protected:
  void MarkChanged();
  virtual void WriteEntries(CDocument* document);

  COutline* m_parent = nullptr;

private:
  struct SPart;
  struct SDocumentLink;
  friend class CDocument;

  CDocument* GetDocument() const;
  void SetDocument(CDocument* document);
  void Register();
  void LoadChildren();
  void Adopt(size_t index, COutlineItem* item);
  void ReleaseChildren();
  void MarkItselfChanged();
  void MarkAncestorsChanged();
  std::vector<COutline*> ListLoadedNodes(bool onlyChanged);  // parents before their children

  BSE::CObjectPtr<SDocumentLink> m_link;
  std::vector<COutlineItemPtr> m_children;
  std::unordered_map<std::string, COutlineItem*> m_byTitle;  // UTF-8
  int m_count = 0;                                           // as read, or as computed last
  bool m_areChildrenLoaded = true;
  bool m_isOpen = true;
};

class COutlineItem : public COutline {
public:
  enum EStyle : unsigned { Italic = 1, Bold = 2 };

  COutlineItem() = default;
  COutlineItem(const CObjectPtr& dictionary, CDocument* document) { COutlineItem::Load(dictionary, document); }

  using COutline::Load;
  bool Load(const CObjectPtr& dictionary, CDocument* document) override;

  COutlineItem* GetNext() const { return m_next; }
  void SetParent(COutline* parent);  // makes it the last child; null takes it out of the tree

  const CTextString& GetTitle() const { return m_title; }
  void SetTitle(const CString& title) { Change(m_title, title); }
  // That of its action, else its own. The first may be a name; the second is the array that it stands for.
  CDestination GetDest() const { return m_action["D"] ? m_action["D"] : m_destination; }
  CDestination GetDest(CDocument& document) const;
  void SetDest(const CObjectPtr& destination) { Change(m_destination, destination); }
  const CObjectPtr& GetAction() const { return m_action; }
  void SetAction(const CObjectPtr& action) { Change(m_action, action); }
  const DOC::CColor& GetColor() const { return m_color; }  // may be unset
  void SetColor(const DOC::CColor& color) { Change(m_color, color); }
  unsigned GetStyle() const { return m_style; }
  void SetStyle(unsigned style) { Change(m_style, style); }

private:
  friend class COutline;

  template <class T, class Value>
  void Change(T& attribute, const Value& value) {
    attribute = value;
    MarkChanged();
  }
  void WriteEntries(CDocument* document) override;

  CTextString m_title;
  std::string m_titleKey;  // under which its parent knows it
  CObjectPtr m_destination, m_action;
  DOC::CColor m_color;
  unsigned m_style = 0;
  COutlineItem *m_previous = nullptr, *m_next = nullptr;
};

}  // namespace PDF

// The layers of a document, as its default configuration lists them.
#pragma once

#include <memory>
#include <unordered_map>
#include <vector>

#include "pdf/object/met_objects.h"
#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

// One line of the list of layers: a layer, or a label between them.
class COCG {
public:
  explicit COCG(const CObjectPtr& object);

  // The string that is its name, and its text. Thousands of layers may share a long one, so none keeps a copy.
  CObjectPtr GetNameObject() const { return m_isLabel ? m_object : m_object["Name"]; }
  CTextString GetName() const { return GetNameObject()->GetStringValue(); }
  bool IsLabel() const { return m_isLabel; }
  bool GetVisible() const { return m_isVisible; }
  void SetVisible(bool visible) { m_isVisible = visible; }  // no other layer changes with it
  int GetLevel() const { return m_level; }                  // depth in the list; -1 for a layer that it does not show
  void SetLevel(int level) { m_level = level; }
  bool IsLocked() const { return m_isLocked; }
  const CObjectPtr& GetObject() const { return m_object; }
  // The layers of which only one should be on, or null.
  using CRadioGroup = std::vector<COCG*>;
  const CRadioGroup* GetRadioGroup() const { return m_radioGroup.get(); }

private:
  friend class COptionalContent;

  CObjectPtr m_object;
  int m_level = -1;
  const bool m_isLabel;
  bool m_isVisible, m_isLocked = false;
  std::shared_ptr<CRadioGroup> m_radioGroup;
};

class COptionalContent {
public:
  // Reads the catalog's "OCProperties".
  void Load(const CObjectPtr& properties);
  void Clear();

  int GetCount() const { return static_cast<int>(m_groups.size()); }
  COCG* Get(int index) const;  // null outside the list
  // Whether what belongs to a layer, or to a membership dictionary of several, is to be shown.
  bool IsVisible(const CObjectPtr& object) const;
  enum EEvent { View, Print };
  void ApplyUsage(const CObjectPtr& configuration, EEvent event);

private:
  COCG* Add(const CObjectPtr& object);
  void ReadRadioGroups(const CObjectPtr& arrays);
  void ArrangeByOrder(const CObjectPtr& order);
  void ReadOCGOrder(const CObjectPtr& order, int level, std::vector<COCG*>& listed, CMetObjects& entered);
  COCG* Find(const CObjectPtr& object) const;
  template <class Function>
  void ForEach(const CObjectPtr& array, Function function);

  std::vector<std::unique_ptr<COCG>> m_groups;
  std::unordered_map<const CObject*, COCG*> m_byObject;  // content streams ask for them at every mark
};

}  // namespace PDF

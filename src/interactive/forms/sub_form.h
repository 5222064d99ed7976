// A field that only holds other fields.
#pragma once

#include <string>
#include <unordered_map>
#include <vector>

#include "interactive/forms/form_field.h"

namespace PDF {

class CSubForm : public CFormField {
public:
  CSubForm(CSubForm* parent, const CObjectPtr& dictionary) : CFormField(parent, dictionary) {}
  explicit CSubForm(CDocument* document) : CFormField(document) {}
  CSubForm(CDocument* document, const CSubForm& source) : CFormField(document, source) {}  // without the children
  ~CSubForm() override;

  EKind GetKind() const override { return SubForm; }
  const std::vector<BSE::CObjectPtr<CFormField>>& GetChildren() const { return m_children; }
  // False, with a trace, for a name that is taken or that SetName refuses.
  bool AddChild(const BSE::WChar* name, CFormField* child);
  void RemoveChild(CFormField* child);
  // By names with "." between them. A terminal field answers for all names below its own.
  CFormField* FindField(const BSE::WChar* name);

  bool Load() override;  // fails when one of the kids does
  CObjectPtr Save() override;
  CObjectPtr Flush() override;

protected:
  // An element of the list that is no child. It is written back at its place, and its name stays taken.
  void KeepUnloaded(const CObjectPtr& object) { m_unloaded.push_back({object, m_children.size()}); }
  void ReserveUnloadedNames();
  bool SaveChildren();
  CObjectPtr FlushChildren(const char* key);  // lists them under the key, and writes the dictionary

private:
  friend class CFormField;

  struct SUnloaded {
    CObjectPtr object;
    size_t place;  // the number of children before it
  };

  bool Rename(CFormField* child, const BSE::WChar* name);  // false when the name is taken
  bool IsWithin(const CFormField* field) const;

  std::vector<BSE::CObjectPtr<CFormField>> m_children;
  std::vector<SUnloaded> m_unloaded;
  std::unordered_map<std::u16string, CFormField*> m_names;  // null for what is not loaded
};

}  // namespace PDF

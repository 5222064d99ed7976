// A field of a document's interactive form. CDocument::GetFormFieldRoot has the tree of them.
//
// A change is held in the field until Save writes it into the dictionary; saving the document does that for all fields
// of the tree that were changed, and touches no others. Every kind has three constructors: over a dictionary of the
// file (for Create), for a new field, and for the copy of another document's field. New fields and copies have no name,
// no parent and no widgets until they get them from CSubForm::AddChild and CTerminalFormField. Texts may be null.
#pragma once

#include "bse/text/string.h"
#include "interactive/annotations/field_flags.h"
#include "interactive/forms/default_appearance.h"
#include "pdf/object/file_link.h"
#include "pdf/object/semantic_object.h"

namespace PDF {

class CFormFieldRoot;
class CSubForm;

class CFormField : public CSemanticObject, public SFieldFlags {
public:
  enum EKind {
    NoField,
    SubForm,
    GeneralText,
    CombText,
    PushButton,
    CheckBox,
    RadioButton,
    ListBox,
    ComboBox,
    Unsupported
  };

  // Loads a field, and all below it, as the parent's last child. Null for what is no field of a kind that is known here
  // (signatures are not), and for one that is faulty.
  static BSE::CObjectPtr<CFormField> Create(CSubForm* parent, const CObjectPtr& dictionary);
  static EKind ClassifyDictionary(const CObjectPtr& dictionary);
  ~CFormField() override;

  virtual EKind GetKind() const = 0;
  virtual bool IsTerminal() const { return false; }
  CSubForm* GetParent() const { return m_parent; }  // the root for a field at the top
  CDocument* GetDocument() const;                   // null once it is closed
  CFormFieldRoot* GetRoot() const;

  const BSE::WChar* GetName() const { return m_name; }
  void GetFullName(BSE::CWString& name) const;  // appends the names from the top down, with "." between them
  // False for an empty name, one with a ".", one that a sibling has, and when the field has another parent.
  bool SetName(const BSE::WChar* name, CSubForm* parent);
  const BSE::WChar* GetAlternateName() const { return OrNull(m_alternateName); }
  const BSE::WChar* GetMappingName() const { return OrNull(m_mappingName); }
  void SetAlternateName(const BSE::WChar* text) { ChangeText(m_alternateName, text); }
  void SetMappingName(const BSE::WChar* text) { ChangeText(m_mappingName, text); }

  unsigned GetFlags() const { return m_flags; }
  bool HasFlag(unsigned mask) const { return m_flags & mask; }
  bool LacksFlag(unsigned mask) const { return !HasFlag(mask); }
  unsigned SetFlag(unsigned mask);    // nothing happens when one of its bits is set already; answers the new flags
  unsigned ClearFlag(unsigned mask);  // answers the old ones
  virtual void SetFlags(unsigned flags);

  virtual CString GetDefaultAppearance();  // its own, else that of the nearest ancestor
  void SetDefaultAppearance(const CString& text);
  double GetFontSize() const;  // of its own default appearance; 0 without one

  // Along the parents of this field, up to the form's dictionary; and along the "Parent" entries of any.
  CObjectPtr GetEntryInherited(const char* key) const;
  static CObjectPtr GetDictEntryInherited(const CObjectPtr& dictionary, const char* key);

  using CSemanticObject::Load;
  virtual bool Load();
  bool IsModified() const { return m_needsUpdate; }
  // Brings the dictionary up to date and answers it; null when that fails.
  virtual CObjectPtr Save();
  // Saves, and writes what was changed into the file.
  virtual CObjectPtr Flush();

  static const BSE::WChar* OrNull(const BSE::CWString& text) { return text.IsEmpty() ? nullptr : text.GetData(); }

protected:
  CFormField(CSubForm* parent, const CObjectPtr& dictionary);
  explicit CFormField(CDocument* document);
  CFormField(CDocument* document, const CFormField& source);

  void MarkModified();
  bool ChangeText(BSE::CWString& own, const BSE::WChar* text);  // false when it is the same
  void AttachDocument(CDocument* document);
  void LockDictionary();  // keeps it from being written along with others before the field is complete
  CObjectPtr WriteDictionary();
  CString FindDefaultAppearance() const;  // as GetDefaultAppearance, but a form without one gets none

  BSE::CObjectPtr<CDefaultAppearance> m_appearance;
  bool m_hasChanges = false;  // it, or a field below it, is not as the file has it

private:
  friend class CSubForm;

  void Register();
  bool IsBelowRoot() const;
  void WriteText(const char* key, const BSE::CWString& text);

  BSE::CWString m_name, m_alternateName, m_mappingName;
  unsigned m_flags = 0;
  CSubForm* m_parent = nullptr;
  BSE::CObjectPtr<CFileLink> m_file;  // leads to the document
  bool m_isLocked = false;
};

void TraceFormError(const char* text);

}  // namespace PDF

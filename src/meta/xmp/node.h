// The values of XMP: texts, arrays and structures, each possibly with qualifiers.
//
// A tree's root (meta.h) makes its nodes, without a reference; the container that takes one counts it. No node may
// outlive its root. Namespaces that are passed in may come from any URI pool.
//
// An error that is reported to a node climbs to the root and gets the property "XmpPath" on its way: dc:title/*[0].
#pragma once

#include <vector>

#include "bse/error_context.h"
#include "meta/xml/ordered_map.h"
#include "meta/xml/uri.h"

namespace BSE {
class CDate;
}

namespace XMP {

using XML::CTextRef;
using XML::CUri;

inline constexpr char16_t DefaultLanguage[] = u"x-default";

class CAlt;
class CBag;
class CLiteral;
class CMeta;
class CNode;
class CSeq;
class CStructure;
using CNodePtr = BSE::CObjectPtr<CNode>;

class IVisitor {
public:
  virtual ~IVisitor() = default;
  virtual void Visit(CMeta* meta) = 0;
  virtual void Visit(CStructure* structure) = 0;
  virtual void Visit(CSeq* array) = 0;
  virtual void Visit(CBag* array) = 0;
  virtual void Visit(CAlt* array) = 0;
  virtual void Visit(CLiteral* literal) = 0;
};

// A property of the root, a field of a structure or a qualifier. All of it is borrowed.
struct SField {
  CUri* key;  // namespace and name as one URI
  CUri* ns;
  CTextRef name;
  CNode* value;
};

class CNode : public BSE::CObject, public BSE::CBasicErrorContext {
public:
  ~CNode() override;

  CMeta* GetMeta() const { return m_meta; }
  virtual void Accept(IVisitor& visitor) = 0;

  // Null or false for everything but a literal.
  virtual CTextRef GetValue() const { return nullptr; }
  CUri* GetValueAsUri() const;
  bool GetValueAsDate(BSE::CDate& date) const;

  bool HasQualifiers() const { return m_qualifiers; }
  std::vector<SField> GetQualifiers() const;
  CNode* GetQualifier(CUri* ns, CTextRef name) const;
  CNode* SetQualifier(CUri* ns, CTextRef name, CNode* value);
  CNodePtr RemoveQualifier(CUri* ns, CTextRef name);

  // A walk like that over a structure's fields. First and end are both -1 without qualifiers.
  int GetFirstQualifierPosition() const;
  int GetNextQualifierPosition(int position) const;
  int GetEndQualifierPosition() const;
  CNode* GetQualifierAt(int position) const;
  CUri* GetQualifierKeyAt(int position) const;
  CUri* GetQualifierNamespaceAt(int position) const;
  CTextRef GetQualifierNameAt(int position) const;

  // Its container, or the root while it has none.
  BSE::IErrorContext* GetParentErrorContext() const { return GetParentContext(); }
  void SetParentErrorContext(BSE::IErrorContext* parent) { SetParentContext(parent); }

  // Names and values of the error's properties follow the code.
  template <class... Properties>
  void ReportFinding(unsigned code, Properties... properties) {
    Report(new BSE::CError(code, properties...));
  }
  void OnReport(BSE::IError* error) override;

protected:
  explicit CNode(CMeta* meta);
  CNode(CMeta* meta, BSE::IErrorContext* parent) : CBasicErrorContext(parent), m_meta(meta) {}
  // How the error path names the child; empty when it is not this node's.
  virtual std::u16string GetStepTo(const CNode* child) const { return {}; }

  CMeta* const m_meta;

private:
  friend class CArray;
  friend class CStructure;

  BSE::CObjectPtr<CStructure> m_qualifiers;
  // Where it was last stored: spares the search in a long container for each report.
  CUri* m_key = nullptr;
  size_t m_index = 0;
};

// The text of a node that may be missing.
inline CTextRef GetValue(const CNode* node) { return node ? node->GetValue() : nullptr; }

class CLiteral final : public CNode {
public:
  CLiteral(CMeta* meta, CTextRef text, CTextRef language)
      : CNode(meta), m_value(text.GetView()), m_language(language.GetView()) {}

  void Accept(IVisitor& visitor) override { visitor.Visit(this); }
  CTextRef GetValue() const override { return m_value; }
  CTextRef GetLanguage() const { return m_language; }  // empty when it has none
  void SetLanguage(CTextRef language) { m_language = language.GetView(); }

  // The text is a URI that is written as rdf:resource.
  bool IsReference() const { return m_isReference; }
  void SetReference(bool isReference) { m_isReference = isReference; }

private:
  std::u16string m_value, m_language;
  bool m_isReference = false;
};

enum EArrayKind { SeqKind, BagKind, AltKind };
constexpr const char16_t* GetName(EArrayKind kind) {
  return kind == SeqKind ? u"seq" : kind == BagKind ? u"bag" : u"alt";
}

// An item is null where a packet has left out a number.
class CArray : public CNode {
public:
  EArrayKind GetKind() const { return m_kind; }
  const std::vector<CNodePtr>& GetItems() const { return m_items; }
  size_t GetCount() const { return m_items.size(); }
  CNode* GetAt(size_t index) const { return index < m_items.size() ? m_items[index].Get() : nullptr; }
  CNode* GetFirst() const;  // that is not null

  void Append(CNode* item) { SetAt(GetCount(), item); }
  void SetAt(size_t index, CNode* item);  // grows as far as it must
  void InsertAt(size_t index, CNode* item);
  void SetSize(size_t size);

  // The first literal of exactly this language.
  CLiteral* FindByLanguage(CTextRef language) const;
  CTextRef GetValueByLanguage(CTextRef language) const { return XMP::GetValue(FindByLanguage(language)); }

protected:
  CArray(CMeta* meta, EArrayKind kind) : CNode(meta), m_kind(kind) {}

private:
  std::u16string GetStepTo(const CNode* child) const override;

  std::vector<CNodePtr> m_items;
  const EArrayKind m_kind;
};

class CSeq final : public CArray {
public:
  explicit CSeq(CMeta* meta) : CArray(meta, SeqKind) {}
  void Accept(IVisitor& visitor) override { visitor.Visit(this); }
};

class CBag final : public CArray {
public:
  explicit CBag(CMeta* meta) : CArray(meta, BagKind) {}
  void Accept(IVisitor& visitor) override { visitor.Visit(this); }
};

class CAlt final : public CArray {
public:
  explicit CAlt(CMeta* meta) : CArray(meta, AltKind) {}
  void Accept(IVisitor& visitor) override { visitor.Visit(this); }
};

class CStructure : public CNode {
public:
  explicit CStructure(CMeta* meta) : CNode(meta) {}
  void Accept(IVisitor& visitor) override { visitor.Visit(this); }

  bool IsEmpty() const { return m_fields.IsEmpty(); }
  std::vector<SField> GetFields() const;  // in the order in which they were first stored
  CNode* GetProperty(CUri* ns, CTextRef name) const { return GetPropertyByKey(MakeKey(ns, name)); }
  CNode* GetPropertyByKey(CUri* key) const { return m_fields.Lookup(key); }
  CUri* FindKey(const CNode* value) const;

  // A walk without a copy of the list. Where there is no field the answers are null.
  int GetStartPosition() const { return m_fields.GetStartPosition(); }
  int GetNextPosition(int position) const { return m_fields.GetNextPosition(position); }
  int GetEndPosition() const { return m_fields.GetEndPosition(); }
  CNode* GetAt(int position) const { return m_fields.HasPosition(position) ? m_fields.GetValueAt(position) : nullptr; }
  CUri* GetKeyAt(int position) const { return m_fields.HasPosition(position) ? m_fields.GetKeyAt(position) : nullptr; }
  CUri* GetNamespaceAt(int position) const;
  CTextRef GetNameAt(int position) const;
  int FindPosition(const CNode* value) const;  // -1 when no field has it

  // Adds or replaces. Null or false, and nothing is stored, for a name that the root's pool refuses.
  CNode* SetProperty(CUri* ns, CTextRef name, CNode* value);
  bool SetLiteralProperty(CUri* ns, CTextRef name, CTextRef text);
  // Arrays of one text.
  bool SetSeqProperty(CUri* ns, CTextRef name, CTextRef text) { return SetArrayProperty(ns, name, SeqKind, text); }
  bool SetBagProperty(CUri* ns, CTextRef name, CTextRef text) { return SetArrayProperty(ns, name, BagKind, text); }
  bool SetAltProperty(CUri* ns, CTextRef name, CTextRef text) { return SetArrayProperty(ns, name, AltKind, text); }
  bool SetDefaultAltProperty(CUri* ns, CTextRef name, CTextRef text) {
    return SetArrayProperty(ns, name, AltKind, text, DefaultLanguage);
  }

  CNodePtr RemoveProperty(CUri* ns, CTextRef name) { return RemovePropertyByKey(MakeKey(ns, name)); }
  CNodePtr RemovePropertyByKey(CUri* key);
  void RemoveNamespace(CUri* ns);

  // Null once fields of two namespaces have been stored. Setting it moves all fields into it.
  CUri* GetCommonNamespace() const { return m_commonNamespace; }
  void SetCommonNamespace(CUri* ns);

protected:
  CStructure(CMeta* meta, BSE::IErrorContext* parent) : CNode(meta, parent) {}

private:
  std::u16string GetStepTo(const CNode* child) const override;
  CUri* MakeKey(CUri* ns, CTextRef name) const;
  bool SetArrayProperty(CUri* ns, CTextRef name, EArrayKind kind, CTextRef text, CTextRef language = nullptr);

  XML::COrderedMap<CUri*, CNode> m_fields;
  CUri* m_commonNamespace = nullptr;
};

// A visitor to which the three kinds of arrays are alike.
class CArrayVisitor : public IVisitor {
public:
  using IVisitor::Visit;
  void Visit(CSeq* array) final { VisitArray(array); }
  void Visit(CBag* array) final { VisitArray(array); }
  void Visit(CAlt* array) final { VisitArray(array); }

protected:
  virtual void VisitArray(CArray* array) = 0;
};

}  // namespace XMP

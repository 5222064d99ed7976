// The objects that hold their value themselves: numbers, booleans, strings, names, arrays and dictionaries.
//
// Asking for an element, an entry or a string is a step that counts as work: see bse/work_limit.h.
#pragma once

#include <string>
#include <vector>

#include "pdf/object/object.h"
#include "pdf/object/string.h"

namespace PDF {

// Toward 0 and into the range; what is not a number gives 0.
int64_t CutToInteger(double value);

class CBooleanObject final : public CObject {
public:
  explicit CBooleanObject(bool value) : m_value(value) {}
  EObjectType GetType() const override { return ObjBoolean; }
  bool IsBoolean() const override { return true; }
  bool GetBooleanValue() const override { return m_value; }

private:
  bool m_value;
};

class CIntegerObject final : public CObject {
public:
  explicit CIntegerObject(int value) : m_value(value) {}
  explicit CIntegerObject(int64_t value) : m_value(value) {}
  explicit CIntegerObject(long long value) : m_value(value) {}
  EObjectType GetType() const override { return ObjInteger; }
  bool IsInteger() const override { return true; }
  int64_t GetIntegerValue() const override { return m_value; }
  double GetRealValue() const override { return static_cast<double>(m_value); }
  int64_t Tell() const override { return m_value; }

private:
  int64_t m_value;
};

class CRealObject final : public CObject {
public:
  explicit CRealObject(double value) : m_value(value) {}
  EObjectType GetType() const override { return ObjReal; }
  bool IsReal() const override { return true; }
  int64_t GetIntegerValue() const override;
  double GetRealValue() const override { return m_value; }
  int64_t Tell() const override { return GetIntegerValue(); }

private:
  double m_value;
};

class CStringObject : public CObject {
public:
  explicit CStringObject(const CString& value) : m_value(value) {}
  explicit CStringObject(CString&& value) : m_value(std::move(value)) {}
  CStringObject(const unsigned char* data, int length) : m_value(data, length) {}
  EObjectType GetType() const override { return ObjString; }
  bool IsString() const override { return true; }
  unsigned GetLength() const override { return m_value.GetLength(); }
  const CString& GetStringValue() const override;

protected:
  CString m_value;
};

class CNameObject final : public CObject {
public:
  explicit CNameObject(const char* text) : m_value(text) {}
  explicit CNameObject(const BSE::WChar* text);
  EObjectType GetType() const override { return ObjName; }
  bool IsName() const override { return true; }
  const char* GetName() const override;

private:
  CName m_value;
};

class CArrayObject : public CObject {
public:
  EObjectType GetType() const override { return ObjArray; }
  bool IsArray() const override { return true; }
  int GetSize() const override { return static_cast<int>(m_elements.size()); }
  using CObject::operator[];
  CObjectPtr operator[](int index) const override;
  void SetAt(int index, const CObjectPtr& value) override;
  void Add(const CObjectPtr& value) override { m_elements.push_back(value); }
  void SetSize(int size) override;
  void Insert(int index) override;
  void Delete(int index) override;

private:
  std::vector<CObjectPtr> m_elements;
};

// Most dictionaries have a handful of keys and are searched from the front; an index is only made for long ones.
class CDictionaryObject final : public CObject {
public:
  EObjectType GetType() const override { return ObjDictionary; }
  bool IsDictionary() const override { return true; }
  using CObject::operator[];
  CObjectPtr operator[](const char* key) const override;
  int GetIndex(const char* key) const override;
  int GetBegin() const override { return GetNext(-1); }
  int GetNext(int position) const override;
  int GetEnd() const override { return static_cast<int>(m_entries.size()); }
  const char* GetKey(int position) const override;
  CObjectPtr GetValue(int position) const override;
  int AddEntry(const char* key, const CObjectPtr& value) override;
  void DeleteEntry(const char* key) override;
  int GetSize() const override { return m_count; }
  BSE::IObject* GetSemanticObject() const override { return m_semanticObject; }
  void SetSemanticObject(BSE::IObject* object) override { m_semanticObject = object; }

private:
  struct SEntry {
    CObjectPtr value;
    std::string key;
    bool used;
  };
  int Find(const char* key) const;
  int Ask(const char* key) const;  // the same as a step
  void AddToIndex(int position);

  std::vector<SEntry> m_entries;  // in the order of adding; deleted ones stay as holes
  std::vector<int> m_index;       // positions by hash, -1 for free places; empty for short dictionaries
  int m_count = 0;
  BSE::IObject* m_semanticObject = nullptr;
};

// The two values of a digital signature that can only be known when the file has been written.
class CContentsObject final : public CStringObject {
public:
  explicit CContentsObject(int byteCount);
  bool IsPlaceholder() const override { return true; }
  void SetValue(const CString& signature) { m_value = signature; }  // the room that was reserved stays

  int64_t m_position = -1;  // in the file, once written
  int64_t m_size;           // of the hexadecimal string with its brackets
};

class CByteRangeObject final : public CArrayObject {
public:
  explicit CByteRangeObject(CContentsObject* contents);
  bool IsPlaceholder() const override { return true; }
  CContentsObject* GetContents() const { return m_contents; }

  int64_t m_position = -1;
  int64_t m_size = 0;

private:
  BSE::CObjectPtr<CContentsObject> m_contents;
};

}  // namespace PDF

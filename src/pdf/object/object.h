// PDF values: one interface for all kinds, and the pointer that everybody holds them by.
//
// Any question may be asked of any object. One of the wrong kind, a missing one and one that cannot be read all answer
// neutrally (false, 0, no entries, no stream), so that accessors can be chained without testing each step:
//   double width = page["Group"]["BBox"][2]->GetRealValue();
// References to numbered objects load themselves and answer for what they refer to. A stream is a dictionary too.
//
// Borrowed texts and bytes (GetName, GetKey, GetStringValue) live as long as the object that holds them is unchanged
// and in memory: keep the object, or copy them.
#pragma once

#include <cstdint>
#include <span>
#include <utility>

#include "bse/error_context.h"
#include "bse/object.h"
#include "bse/stream/stream.h"

namespace PDF {

class CFile;
class CObjectPtr;
class CString;
using CStreamPtr = BSE::CObjectPtr<BSE::IStream>;

enum EObjectType {
  ObjNull,
  ObjBoolean,
  ObjInteger,
  ObjReal,
  ObjString,
  ObjName,
  ObjArray,
  ObjDictionary,
  ObjStream,
  ObjIndirect
};

// Groups of objects that are written into one object stream together; NoObjectStream is written on its own.
inline constexpr unsigned UsualObjectStream = 0, FileSpecObjectStream = 1, StructureObjectStream = 2,
                          NoObjectStream = 3;

// How deep arrays and dictionaries may lie directly within each other, and the nodes of a tree below its root.
inline constexpr int MaxObjectNesting = 500;

class CObject : public BSE::IErrorContext, public virtual BSE::IObject {
public:
  ~CObject() override;

  bool IsValid() const override { return true; }

  // What it is. A reference is ObjIndirect here; the tests below answer for what it refers to.
  virtual EObjectType GetType() const = 0;
  virtual bool IsBoolean() const { return false; }
  virtual bool IsInteger() const { return false; }
  virtual bool IsReal() const { return false; }
  virtual bool IsString() const { return false; }
  virtual bool IsName() const { return false; }
  virtual bool IsArray() const { return false; }
  virtual bool IsDictionary() const { return false; }
  virtual bool IsStream() const { return false; }
  virtual bool IsIndirect() const { return false; }
  virtual bool IsPlaceholder() const { return false; }  // filled in after the file is written
  bool IsNumber() const { return IsInteger() || IsReal(); }

  // Values.
  virtual bool GetBooleanValue() const;
  virtual int64_t GetIntegerValue() const;  // reals are cut toward 0
  virtual double GetRealValue() const;
  virtual unsigned GetLength() const;  // bytes of a string
  virtual const CString& GetStringValue() const;
  virtual const char* GetName() const { return nullptr; }

  // Dictionaries. Positions keep the order in which keys were added and stay the same as long as the dictionary lives.
  virtual CObjectPtr operator[](const char* key) const;
  virtual int GetIndex(const char* key) const;  // -1 when there is no value
  virtual int GetBegin() const;                 // for (int i = d->GetBegin(); i != d->GetEnd(); i = d->GetNext(i))
  virtual int GetNext(int position) const;
  virtual int GetEnd() const;
  virtual const char* GetKey(int position) const;
  virtual CObjectPtr GetValue(int position) const;
  virtual int AddEntry(const char* key, const CObjectPtr& value);  // adds or replaces
  virtual void DeleteEntry(const char* key);

  // Arrays, and the number of keys of a dictionary.
  virtual int GetSize() const;
  virtual CObjectPtr operator[](int index) const;
  virtual void SetAt(int index, const CObjectPtr& value);
  virtual void Add(const CObjectPtr& value);
  virtual void SetSize(int size);
  virtual void Insert(int index);  // opens a null element
  virtual void Delete(int index);

  CObjectPtr Get(const char* key) const;
  CObjectPtr Get(int index) const;

  // Streams. Each call opens the data anew, from its first byte; null when there is none.
  virtual CStreamPtr GetStream() const;           // as stored: encoded, but decrypted
  virtual CStreamPtr GetDataStream() const;       // what a writer copies
  virtual CStreamPtr OnGetDecodedStream() const;  // through all filters
  // Replaces the data by what is written into the result, encoded on the way. `parameters` may be null.
  virtual CStreamPtr OnGetEncodeFilter(const char* filter, const CObjectPtr& parameters);
  // Replaces the data by `source`, which is encoded when the file is written.
  virtual bool Encode(BSE::IStream* source, const char* filter, const CObjectPtr& parameters);
  // Of the object that holds a stream's data: the encoder that it must pass on its way out, or null. Brings the filter
  // entries of `stream`, the numbered object or inline image that is being written, in line with that.
  virtual CStreamPtr CreateEncodeFilter(BSE::IStream* target, const CObjectPtr& stream) const;

  // Numbered objects.
  virtual int GetObjNumber() const;  // 0 for direct objects
  virtual int GetGenNumber() const;
  virtual CFile* GetFile() const;
  virtual int64_t Tell() const;  // position in the file; the value of a number
  virtual void Seek(int64_t position);
  virtual CObjectPtr GetValueObject() const;  // null for direct objects; see also PDF::GetDirect
  virtual bool SetValueObject(const CObjectPtr& value);
  virtual CObjectPtr GetStreamObject() const;
  virtual bool SetStreamObject(const CObjectPtr& stream);
  virtual bool IsDirty() const { return false; }  // made or changed in memory, not yet written
  virtual void SetDirty(bool dirty) {}            // comes before any change to a direct array or dictionary within it
  // Whether both are the same numbered object. Direct objects are never equal.
  virtual bool Equals(const CObject* other) const;
  bool operator==(const CObject& other) const { return Equals(&other); }

  // Keeping in memory: a locked object is neither unloaded nor written out. Locks also mark what a walk is inside of.
  virtual bool Lock() { return false; }
  virtual bool Unlock() { return false; }
  virtual bool IsLocked() const { return false; }
  virtual bool Load() { return true; }
  virtual void Unload() {}
  // Writes a changed object into its file now, if asked after the changed ones that it leads to, and frees its value.
  // Answers whether the file holds the object as it is; a write that fails also fails the closing of the file.
  virtual bool Flush(bool withReferences) { return false; }
  virtual unsigned GetObjectStreamGroup() const { return NoObjectStream; }
  virtual void SetObjectStreamGroup(unsigned group) {}

  // The wrapper (page, font, annotation) that stands for a dictionary. Not counted: the wrapper clears it when it dies.
  // Several kinds of wrappers use it, so check what it is before using it as one.
  virtual BSE::IObject* GetSemanticObject() const { return nullptr; }
  virtual void SetSemanticObject(BSE::IObject* object) {}
  // A number that other layers may leave on a numbered object while it is in memory, 0 at first.
  virtual int GetMark() const { return 0; }
  virtual void SetMark(int mark) {}

  // Errors reported to a numbered object reach its file's handler with the object number; other objects drop them.
  BSE::CErrorHandler* GetErrorHandler() override;
  void Report(BSE::IError* error) override;
  void ReportMessage(unsigned code, va_list arguments) override;
  void OnReport(BSE::IError* error) override;
};

// Counted pointer to an object. Unlike other pointers it may be used when it is null: it then answers as the null
// object.
class CObjectPtr : public BSE::CObjectPtr<CObject> {
public:
  using Base = BSE::CObjectPtr<CObject>;
  using Base::Base;
  CObjectPtr() = default;
  CObjectPtr(const Base& other) : Base(other) {}
  CObjectPtr(Base&& other) noexcept : Base(std::move(other)) {}
  CObjectPtr(const CObjectPtr&) = default;
  CObjectPtr(CObjectPtr&&) noexcept = default;
  CObjectPtr& operator=(const CObjectPtr&) = default;
  CObjectPtr& operator=(CObjectPtr&&) noexcept = default;
  CObjectPtr& operator=(CObject* object) { return static_cast<CObjectPtr&>(Base::operator=(object)); }

  CObject* operator->() const {
    CObject* object = Base::Get();
    return BSE::IsNull(object) ? GetNullObject() : object;
  }
  CObject& operator*() const { return *operator->(); }

  using Base::Get;
  CObjectPtr Get(const char* key) const { return (*operator->())[key]; }
  CObjectPtr Get(int index) const { return (*operator->())[index]; }
  CObjectPtr operator[](const char* key) const { return Get(key); }
  CObjectPtr operator[](int index) const { return Get(index); }

private:
  static CObject* GetNullObject();
};

inline CObjectPtr CObject::Get(const char* key) const { return (*this)[key]; }
inline CObjectPtr CObject::Get(int index) const { return (*this)[index]; }

// Whether the object is (or refers to) a name with exactly this text.
bool EqualsName(const CObject* object, const char* text);
// The position of the name among the texts; `otherwise` for any other object.
int FindName(const CObject* object, std::span<const char* const> texts, int otherwise);
// Whether an element of the array is a name with this text.
bool ArrayContainsName(const CObject* array, const char* text);
// The value of a numbered object, null for a direct one.
CObjectPtr GetValueObject(const CObject* object);
// What a reference finally refers to; direct objects are returned as they are.
CObjectPtr GetDirect(const CObjectPtr& object);

// Keeps an object in memory for a scope, and marks it as being visited.
class CObjectLock {
public:
  explicit CObjectLock(const CObjectPtr& object, bool unload = false) : m_object(object), m_unload(unload) {
    m_object->Lock();
  }
  ~CObjectLock() {
    m_object->Unlock();
    if (m_unload) m_object->Unload();
  }
  CObjectLock(const CObjectLock&) = delete;
  CObjectLock& operator=(const CObjectLock&) = delete;

private:
  CObjectPtr m_object;
  bool m_unload;
};

}  // namespace PDF

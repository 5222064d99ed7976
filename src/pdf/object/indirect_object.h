// A numbered object of a file. Every reference to its number is this one object.
//
// It reads its value when it is first asked for it and drops it again when nobody but the cross-reference table holds
// it. Changing anything through it marks it for writing and keeps it in memory until then.
#pragma once

#include "pdf/object/file_link.h"
#include "pdf/object/object.h"

namespace PDF {

class CIndirectObject final : public CObject {
public:
  // Generations of the objects that are in no table.
  static constexpr int FoundByPlace = -1;  // read on the way, as trailers are
  static constexpr int InlineImage = -2;   // its dictionary may use abbreviations
  // The position of an object that was made or changed in memory.
  static constexpr int64_t InMemory = -1;

  // An object that is in no table. InMemory makes an empty one to be filled.
  CIndirectObject(int generation, CFile* file, int64_t position);
  ~CIndirectObject() override;

  EObjectType GetType() const override { return ObjIndirect; }
  bool IsIndirect() const override { return true; }
  bool IsBoolean() const override { return Value()->IsBoolean(); }
  bool IsInteger() const override { return Value()->IsInteger(); }
  bool IsReal() const override { return Value()->IsReal(); }
  bool IsString() const override { return Value()->IsString(); }
  bool IsName() const override { return Value()->IsName(); }
  bool IsArray() const override { return Value()->IsArray(); }
  bool IsDictionary() const override { return Value()->IsDictionary(); }
  bool IsStream() const override;

  bool GetBooleanValue() const override { return Value()->GetBooleanValue(); }
  int64_t GetIntegerValue() const override { return Value()->GetIntegerValue(); }
  double GetRealValue() const override { return Value()->GetRealValue(); }
  unsigned GetLength() const override { return Value()->GetLength(); }
  const CString& GetStringValue() const override { return Value()->GetStringValue(); }
  const char* GetName() const override { return Value()->GetName(); }

  CObjectPtr operator[](const char* key) const override { return (*Value())[key]; }
  int GetIndex(const char* key) const override { return Value()->GetIndex(key); }
  int GetBegin() const override { return Value()->GetBegin(); }
  int GetNext(int position) const override { return Value()->GetNext(position); }
  int GetEnd() const override { return Value()->GetEnd(); }
  const char* GetKey(int position) const override { return Value()->GetKey(position); }
  CObjectPtr GetValue(int position) const override { return Value()->GetValue(position); }
  int GetSize() const override { return Value()->GetSize(); }
  CObjectPtr operator[](int index) const override { return (*Value())[index]; }

  // An object without a value becomes a dictionary or an array by its first change.
  int AddEntry(const char* key, const CObjectPtr& value) override;
  void DeleteEntry(const char* key) override;
  void SetAt(int index, const CObjectPtr& value) override;
  void Add(const CObjectPtr& value) override;
  void SetSize(int size) override;
  void Insert(int index) override;
  void Delete(int index) override;

  CStreamPtr GetStream() const override;
  CStreamPtr GetDataStream() const override;
  CStreamPtr OnGetDecodedStream() const override;
  CStreamPtr OnGetEncodeFilter(const char* filter, const CObjectPtr& parameters) override;
  bool Encode(BSE::IStream* source, const char* filter, const CObjectPtr& parameters) override;
  // One stage of decoding; reports an unknown filter and what the file's conformance forbids.
  static CStreamPtr OpenDecodedStream(const CObjectPtr& streamObject, const char* filter, const CObjectPtr& parameters,
                                      BSE::IStream* source);

  int GetObjNumber() const override { return m_number; }
  int GetGenNumber() const override { return m_generation; }
  CFile* GetFile() const override { return m_link ? m_link->m_file : nullptr; }
  int64_t Tell() const override { return m_position; }
  void Seek(int64_t position) override;
  CObjectPtr GetValueObject() const override;
  bool SetValueObject(const CObjectPtr& value) override;
  CObjectPtr GetStreamObject() const override;
  bool SetStreamObject(const CObjectPtr& stream) override;
  bool IsDirty() const override { return m_position < 0; }
  void SetDirty(bool dirty) override;
  bool Equals(const CObject* other) const override;

  bool Lock() override;
  bool Unlock() override;
  bool IsLocked() const override { return m_locks > 0; }
  bool Load() override;
  void Unload() override;
  bool Flush(bool withReferences) override;
  unsigned GetObjectStreamGroup() const override { return m_group; }
  void SetObjectStreamGroup(unsigned group) override { m_group = group; }
  BSE::IObject* GetSemanticObject() const override { return m_semanticObject; }
  void SetSemanticObject(BSE::IObject* object) override { m_semanticObject = object; }
  int GetMark() const override { return m_mark; }
  void SetMark(int mark) override { m_mark = mark; }

  BSE::CErrorHandler* GetErrorHandler() override;
  void Report(BSE::IError* error) override;
  void ReportMessage(unsigned code, va_list arguments) override;
  void OnReport(BSE::IError* error) override;

protected:
  void OnRelease(int count) override;

private:
  friend class CXRefTable;
  friend class CParser;
  friend class CFile;
  friend class CObjectStream;

  CIndirectObject(int number, int generation, CFile* file, int64_t position, unsigned group);

  // What it refers to, read if need be; the null object when there is nothing.
  const CObject* Value() const { return m_value ? m_value.Get() : LoadedValue(); }
  const CObject* LoadedValue() const;
  bool LoadIfNeeded() const;
  // What reading found, and the memory that it takes; does not mark the object as changed. References to references are
  // cut when they never end.
  void SetLoaded(const CObjectPtr& value, const CObjectPtr& stream, int64_t bytes);
  void SetBytes(int64_t bytes);
  CObject* ValueToChange(EObjectType kind);
  // Whether references to references lead to a value.
  bool EndsSomewhere(const CObjectPtr& value) const;
  void ReleaseValue();
  // The object at the end of a chain of references: the one that holds the data, if there is any.
  const CIndirectObject* GetHolder() const;
  CObjectPtr GetFilterEntry(const char* key, const char* abbreviation) const;
  CStreamPtr Decode(CStreamPtr stream) const;
  void ForgetEncoding();

  int m_number, m_generation;
  BSE::CObjectPtr<CFileLink> m_link;
  int64_t m_position;  // above 0 in the file, 0 unknown (in an object stream), or InMemory
  mutable CObjectPtr m_value;
  mutable CObjectPtr m_stream;
  BSE::IObject* m_semanticObject = nullptr;
  int m_locks = 0;
  int m_mark = 0;
  unsigned m_failedAt = 0;  // the state of the cross references at which reading failed, 0 when it did not
  int m_loading = 0;        // not 0 while it is being read: it may be asked for meanwhile
  unsigned m_group;
  int64_t m_bytes = 0;  // of the value, as the file counts them
};

}  // namespace PDF

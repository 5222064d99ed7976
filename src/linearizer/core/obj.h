// An indirect object: a number and a value. Whoever makes or reads one owns it; it must not outlive its file.
#pragma once

#include "linearizer/core/cryptor.h"

enum class PDObjKind : uint8_t { Pages = 0, Page = 1, Field = 3, Other = 4 };

class PDObj;
using PDObjPtr = std::unique_ptr<PDObj>;

class PDObj : public PDCryptor {
public:
  enum ReadResult { NotRead, FromFile, FromObjectStream };

  explicit PDObj(PDFile* file) : PDCryptor(file) {}
  PDObj(PDObjKind kind, PDValuePtr value, PDFile* file);

  // Another object of this class and file.
  virtual PDObjPtr Create(PDValuePtr value) const;

  // Strings and data come decrypted. Where the file skips stream data, LoadStreamData or Write fetch it.
  virtual ReadResult Read(PDFile& file, int64_t number);
  bool IsStream() const { return m_dataOffset || Value().HasData(); }
  bool LoadStreamData();
  // An object without a number gets one of the output.
  virtual bool Write(PDFile& output, int section = 0);

  int64_t GetNumber() const { return m_number; }
  int GetGeneration() const { return m_generation; }
  void SetNumber(int64_t number, int generation = 0);
  PDObjKind GetKind() const { return m_kind; }
  void SetKind(PDObjKind kind) { m_kind = kind; }
  static PDObjKind GetKindOf(const PDValue& value);  // by its "Type"
  int64_t GetFileOffset() const { return m_fileOffset; }
  int64_t GetEndPosition() const { return m_endPosition; }

  PDValue* GetValue() const { return m_value.get(); }  // may be null
  const PDValue& Value() const { return PDValue::OrNone(m_value.get()); }
  void SetValue(PDValuePtr value);
  PDValuePtr TakeValue() { return std::move(m_value); }
  PDKind GetSlotNumber(int slot, int64_t& number) const;  // of an entry; no kind and 0 when there is none

  // Replaces the data of a stream, loaded or not. Without a filter's name, "Filter" goes.
  void AssignStream(PDString bytes, std::string_view filter = {});

  bool DecryptStream();
  bool CryptString(PDString& bytes);  // decrypts when the file is being read, else encrypts

  // Mends "5 0 R 0 R" in arrays, where object 5 is the number of the object that is meant.
  void ResolveArrayReferences(PDValue* value);

protected:
  void PrepareKey() override { ComputeObjectKey(m_number, m_generation); }

private:
  friend class PDFile;
  friend class PDOSObj;

  int64_t ReadAt(PDFile& file, int64_t offset);
  void Adopt(PDFile& file, int64_t number, PDValuePtr value);
  void DecryptContents();
  bool WriteStream(PDFile& output, int section);

  PDValuePtr m_value;
  int64_t m_number = 0, m_fileOffset = 0, m_endPosition = 0;
  int64_t m_dataOffset = 0, m_dataLength = 0;  // of stream data that is still in the file
  int m_generation = 0;
  PDObjKind m_kind = PDObjKind::Other;
};

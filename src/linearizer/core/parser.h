// Makes trees of values from tokens. Errors don't stop it: they are traced, noted, and leave values of no kind.
#pragma once

#include "linearizer/core/scan.h"
#include "linearizer/core/value.h"

class PDParser : public PDScan {
public:
  static constexpr int MaxNesting = 500;  // of arrays and dictionaries; this keeps every walk over a tree safe

  explicit PDParser(PDInput& input, char first = ' ') : PDScan(input, true, first) {}
  PDParser(PDInput& input, PDValuePtr root) : PDScan(input, true), m_root(std::move(root)) {}
  virtual ~PDParser() = default;

  // Reads an indirect object into the root and returns its number, 0 when it has none. The "Length" of a stream ends as
  // a direct number that agrees with the data; with `headerOnly` the data itself stays in the input.
  int64_t ReadObject(bool headerOnly = false);
  PDValuePtr TakeRoot() { return std::move(m_root); }
  int64_t GetDataOffset() const { return m_dataOffset; }  // in the input; 0 when the object is no stream

  PDValuePtr ReadValue();

  bool HasError() const { return m_hasError; }
  int GetObjectGeneration() const { return m_generation; }
  const PDString& GetTypeName() const { return m_typeName; }  // "Type" of the last value that had one
  int64_t GetCurNumber() const;                               // -1 when the token is none

protected:
  // Each reading function begins at the current token, and leaves the one behind the value as the current one.
  virtual void ParseValue(PDValue& node);
  virtual void SkipToken() { GetToken(); }
  virtual void OnName(PDAttrDict& table);  // a key and its value
  virtual void OnText(PDValue& node);
  virtual void OnString(PDValue& node);
  virtual void OnArray(PDValue& node);  // behind the bracket
  virtual void OnDict(PDValue& node);

private:
  void Abandon();
  void NoteType(const PDValue& value);
  void ReadStream(bool headerOnly);
  int64_t GetDeclaredLength();
  void SkipStreamKeyword();

  PDValuePtr m_root;
  PDString m_typeName;
  int64_t m_dataOffset = 0;
  int m_generation = 0, m_depth = 0;
  bool m_hasError = false;
};

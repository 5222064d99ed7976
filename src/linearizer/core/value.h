// A value of PDF as the older object library holds it: a tree of nodes, each owned by the one above. Names, reals,
// keywords and strings stay in the text that the file has for them.
#pragma once

#include <functional>

#include "linearizer/core/attr_dict.h"

class PDFile;

enum class PDKind { None, Token, Integer, Reference, Array, Dictionary, String };
// KeepOctal is a literal string in which a backslash before a digit from 0 to 3 is an escape already.
enum class PDStringForm { KeepOctal, Literal, Hexadecimal };

class PDValue {
public:
  // for (PDValue& element : array): no elements for other kinds.
  struct Iterator {
    PDValue* element;
    PDValue& operator*() const { return *element; }
    void operator++() { element = element->Next(); }
    bool operator==(const Iterator&) const = default;
  };

  PDValue() = default;
  explicit PDValue(PDString text);  // a string when it begins with "(", else a token
  PDValue(PDKind kind, PDString text) : m_kind(kind), m_text(std::move(text)) {}
  PDValue& operator=(PDValue&& other);  // takes the content; both stay where they are in their arrays
  ~PDValue();

  static PDValuePtr NewText(PDString text) { return std::make_unique<PDValue>(std::move(text)); }
  static PDValuePtr NewString(std::string_view bytes, PDStringForm form = PDStringForm::Literal);
  static PDValuePtr NewInteger(int64_t value) { return New(value, PDKind::Integer); }
  static PDValuePtr NewReference(int64_t number) { return New(number, PDKind::Reference); }
  static PDValuePtr NewReal(float value) { return NewText(PDString::FromReal(value)); }
  static PDValuePtr NewArray() { return New(0, PDKind::Array); }
  static PDValuePtr NewDictionary() { return New(0, PDKind::Dictionary); }
  PDValuePtr Copy() const;  // deep
  static PDValuePtr Copy(const PDValue* value) { return value ? value->Copy() : nullptr; }
  static const PDValue& OrNone(const PDValue* value);  // for null, a value of no kind

  PDKind GetKind() const { return m_kind; }
  bool IsNone() const { return m_kind == PDKind::None; }
  bool IsInteger() const { return m_kind == PDKind::Integer; }
  bool IsReference() const { return m_kind == PDKind::Reference; }
  bool IsArray() const { return m_kind == PDKind::Array; }
  bool IsDictionary() const { return m_kind == PDKind::Dictionary; }
  bool IsString() const { return m_kind == PDKind::String; }
  bool Is(std::string_view token) const { return m_kind == PDKind::Token && m_text == token; }

  const PDString& GetText() const { return m_text; }
  int64_t GetInteger() const;  // also of a token; of a reference its number, of an array its count
  int64_t GetInteger64() const { return GetInteger(); }
  int64_t GetReference() const { return IsReference() ? m_number : 0; }
  float GetReal() const;
  PDString GetBytes() const { return IsString() ? DecodeString(m_text, true) : PDString(); }

  // Replacing the content.
  void Clear() { FreeContents(); }
  void FreeContents();
  void InitNumber(int64_t number, PDKind kind);                               // an array or dictionary is empty
  void SetIntegerText(std::string_view text, PDKind kind = PDKind::Integer);  // a token beyond 64 bits
  void SetReal(float value) { *this = PDValue(PDString::FromReal(value)); }
  void SetNameOrString(PDString text);  // a name when it begins with "/"

  // Arrays. The elements are a chain, in which each owns the next.
  int64_t GetCount() const { return IsArray() ? m_number : 0; }
  Iterator begin() const { return {FirstElement()}; }
  Iterator end() const { return {nullptr}; }
  PDValue* FirstElement() const { return m_first.get(); }
  PDValue* GetElement(int64_t index) const;  // walks the chain; null outside
  PDValue* Next() const { return m_next.get(); }
  void SetNext(PDValuePtr next) { m_next = std::move(next); }  // only in a chain that no array has yet
  void SetFirstEl(PDValuePtr chain);                           // in place of all elements
  void AppendEl(PDValuePtr chain);
  PDValuePtr TakeElements();
  bool DeleteRef(int64_t number);  // the first reference to that object
  // The test sees the elements in their order, each still linked to the next.
  void RemoveElementsIf(const std::function<bool(PDValue&)>& isRefused);

  // Dictionaries. Other kinds have no table and no entries; the brackets then give a value of no kind.
  PDAttrDict* GetDict() const { return m_dict.get(); }
  PDValue* Lookup(std::string_view key) const { return m_dict ? m_dict->Lookup(key) : nullptr; }
  PDValue* At(int slot) const { return m_dict ? m_dict->At(slot) : nullptr; }
  const PDValue& operator[](std::string_view key) const { return OrNone(Lookup(key)); }
  const PDValue& operator[](int slot) const { return OrNone(At(slot)); }

  // Streams are dictionaries with data, which is encoded as their "Filter" says.
  bool HasData() const { return m_data != nullptr; }
  const PDString& GetData() const { return m_data ? *m_data : PDString::EmptyString(); }
  PDString TakeData();
  void SetData(PDString bytes);                                     // sets "Length" too
  void AssignStream(PDString bytes, std::string_view filter = {});  // and sets or removes "Filter"
  void CopyData(const PDValue& source);
  bool WriteData(PDFile* file) const;

  void ForEachNode(const std::function<void(PDValue&)>& visit);  // this one first
  void RenumberReferences(PDFile& output, int section);

  // Between plain values and their text. The parsers stop at what is no part of a number; integers saturate.
  static int64_t ParseInteger(std::string_view text);
  static double ParseReal(std::string_view text);
  static PDString EncodeString(std::string_view bytes, PDStringForm form = PDStringForm::Literal);
  // Of a string or a name. Unless it is kept wide, UTF-16 without a unit above 255 becomes a byte a character.
  static PDString DecodeString(std::string_view text, bool keepWide = false);
  static PDString EncodeName(std::string_view name);
  static PDString DecodeName(std::string_view text);

private:
  static PDValuePtr New(int64_t number, PDKind kind);

  PDKind m_kind = PDKind::None;
  int64_t m_number = 0;
  PDString m_text;
  PDValuePtr m_next, m_first;
  PDValue* m_last = nullptr;
  std::unique_ptr<PDAttrDict> m_dict;
  std::unique_ptr<PDString> m_data;
};

// Error objects: a code from the catalog (error_catalog.h) with named properties that fill its text.
//
// Deeper code throws them by pointer (Throw) or reports them to an error context (error_context.h). Whoever catches
// one, as `const BSE::CContextError*`, reports it or gives it to DeleteError. Codes 1 to 32767 are errno values; in all
// others bit 31 marks an error, bit 15 a warning, and bits 16 to 23 name the facility.
#pragma once

#include <concepts>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "bse/error_catalog.h"

namespace BSE {

constexpr bool IsErrnoCode(unsigned code) { return code != 0 && code < WarningBit; }

// One value that belongs to an error. It also remembers whether a message has shown it.
class CErrorProperty {
public:
  virtual ~CErrorProperty() = default;
  virtual std::unique_ptr<CErrorProperty> Clone() const = 0;
  virtual int64_t GetInteger() const { return 0; }
  virtual const char16_t* GetText() const;  // "(null)" when there is none

  mutable bool m_used = false;
};

// An integer, a real, a truth value or a pointer, with the text that it was given when it was set.
class CNumberErrorProperty : public CErrorProperty {
public:
  CNumberErrorProperty(int64_t value, const char* text);
  std::unique_ptr<CErrorProperty> Clone() const override;
  int64_t GetInteger() const override { return m_value; }
  const char16_t* GetText() const override { return m_text; }

private:
  int64_t m_value;
  char16_t m_text[24] = {};
};

// A pointer, which is not owned: it names an object for as long as the error is on its way.
class CPtrErrorProperty : public CNumberErrorProperty {
public:
  explicit CPtrErrorProperty(const void* pointer);
  std::unique_ptr<CErrorProperty> Clone() const override;
  const void* GetPointer() const { return reinterpret_cast<const void*>(GetInteger()); }
};

// The properties of an error, in the order in which they were set. A name keeps its first value, so that the context
// nearest to the fault has the say.
class CErrorPropertyMap {
public:
  struct SEntry {
    std::string name;
    std::unique_ptr<CErrorProperty> value;
  };

  CErrorPropertyMap() = default;
  CErrorPropertyMap(const CErrorPropertyMap& other);
  CErrorPropertyMap& operator=(const CErrorPropertyMap&) = delete;

  void SetProperty(const char* name, const char* value);  // text in the locale's encoding; may be null
  void SetProperty(const char* name, const char16_t* value);
  void SetProperty(const char* name, double value);
  void SetProperty(const char* name, bool value);
  void SetProperty(const char* name, const void* value);
  template <std::integral T>
  void SetProperty(const char* name, T value) {
    SetInteger(name, static_cast<int64_t>(value));
  }

  // Sets a property that may have a value already.
  template <class T>
  void ReplaceProperty(const char* name, T value) {
    RemoveProperty(name);
    SetProperty(name, value);
  }
  void RemoveProperty(const char* name);

  const CErrorProperty* Find(const char* name) const;  // null when it isn't set
  const void* FindPointer(const char* name) const;     // null also when it is of another kind
  bool IsEmpty() const { return m_entries.empty(); }
  const std::vector<SEntry>& GetEntries() const { return m_entries; }

private:
  void SetInteger(const char* name, int64_t value);
  template <class T, class... Values>
  void Add(const char* name, Values... values);

  std::vector<SEntry> m_entries;
};

class IError {
public:
  virtual ~IError() = default;

  virtual unsigned GetCode() const = 0;

  // Writes the message in at most `size` units, terminator included, and returns how many. With a null buffer returns
  // the room to provide. 0 when the code has no text.
  virtual size_t GetMessage(char16_t* buffer, size_t size) const = 0;

  // 2 error, 1 warning, 0 information.
  virtual int GetSeverity() const = 0;
  virtual IError* Clone() const = 0;
};

// An error with a code and properties: what is thrown and caught.
class CContextError : public IError {
public:
  explicit CContextError(unsigned code) : m_code(code) {}

  unsigned GetCode() const override { return m_code; }
  CContextError* Clone() const override = 0;

  template <class T>
  void SetProperty(const char* name, T value) {
    m_properties.SetProperty(name, value);
  }
  template <class T>
  void ReplaceProperty(const char* name, T value) {
    m_properties.ReplaceProperty(name, value);
  }
  void RemoveProperty(const char* name) { m_properties.RemoveProperty(name); }
  const CErrorPropertyMap& GetProperties() const { return m_properties; }

private:
  unsigned m_code;
  CErrorPropertyMap m_properties;
};

// The ordinary error. Names and values may follow the code: new CError(code, "feature", "JBIG2", "page", 3).
class CError : public CContextError {
public:
  explicit CError(unsigned code) : CContextError(code) {}
  template <class T, class... Rest>
  CError(unsigned code, const char* name, T value, Rest... rest) : CContextError(code) {
    SetProperties(name, value, rest...);
  }

  size_t GetMessage(char16_t* buffer, size_t size) const override;
  int GetSeverity() const override;
  CContextError* Clone() const override;

private:
  template <class T, class... Rest>
  void SetProperties(const char* name, T value, Rest... rest) {
    SetProperty(name, value);
    if constexpr (sizeof...(rest) > 0) SetProperties(rest...);
  }
};

// An error of the operating system; the code is its errno value and the message the system's own.
class CErrnoError : public CContextError {
public:
  explicit CErrnoError(int number) : CContextError(static_cast<unsigned>(number)) {}

  size_t GetMessage(char16_t* buffer, size_t size) const override;
  int GetSeverity() const override { return 2; }
  CContextError* Clone() const override;
};

// An error of a secured connection, with the number and the text that the other library gives it.
class CSslError : public IError {
public:
  CSslError(unsigned code, std::string text) : m_code(code), m_text(std::move(text)) {}

  unsigned GetCode() const override { return m_code; }
  size_t GetMessage(char16_t* buffer, size_t size) const override;
  int GetSeverity() const override { return 2; }
  IError* Clone() const override;

private:
  unsigned m_code;
  std::string m_text;
};

// Throws an error of the catalog. Names and values of properties may follow the code.
[[noreturn]] void Throw(unsigned code);
[[noreturn]] void Throw(CContextError* error);  // takes ownership
template <class T, class... Rest>
[[noreturn]] void Throw(unsigned code, const char* name, T value, Rest... rest) {
  Throw(new CError(code, name, value, rest...));
}

// Releases a caught error; the shared out-of-memory error stays.
void DeleteError(const IError* error);

// The one error that is thrown when memory runs out, as `const CError*`. It is never deleted.
const CError* GetOutOfMemoryError();
[[noreturn]] void ThrowOutOfMemory();

// The message of a bare code, its placeholders unfilled. False when there is none.
bool GetErrorMessage(unsigned code, char16_t* buffer, size_t size);

}  // namespace BSE

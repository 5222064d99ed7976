/*
 * Turns the values of an error into text when they are set, and later weaves them into the message
 * that the catalog has for its code. The kind of value picks the property type, and GetMessage
 * copies the catalog text while it looks up each %name% in the map. A call with a null buffer asks
 * for the room; one with a buffer cuts off what doesn't fit. Errors travel as pointers that the
 * catcher releases, except the shared out-of-memory error.
 */
#include "bse/error.h"

#include "bse/error_catalog.h"
#include "bse/error_codes.h"
#include "bse/memory_watch.h"
#include "bse/system/trace.h"
#include "bse/text/convert.h"
#include "bse/text/cstring.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <cstring>
#include <new>

namespace BSE {
namespace {

constexpr char16_t NullText[] = {'(', 'n', 'u', 'l', 'l', ')', 0};
constexpr size_t LongestName = 19;

class CStrErrorProperty : public CErrorProperty {
public:
  explicit CStrErrorProperty(const char16_t* text) : m_isNull(!text) {
    if (text) m_text.assign(text, text + StrLen(text) + 1);
  }
  explicit CStrErrorProperty(const char* text) : m_isNull(!text) {
    if (!text) return;
    size_t room = MultiByteToUtf16(nullptr, 0, text);
    m_text.resize(room);
    if (!MultiByteToUtf16(m_text.data(), room, text))  // not valid in the locale: show the bytes
      std::transform(text, text + room, m_text.begin(), [](char c) { return static_cast<unsigned char>(c); });
  }
  std::unique_ptr<CErrorProperty> Clone() const override { return std::make_unique<CStrErrorProperty>(*this); }
  const char16_t* GetText() const override { return m_isNull ? NullText : m_text.data(); }

private:
  std::vector<char16_t> m_text;  // with its terminator
  bool m_isNull;
};

// These three differ only in how they come by their number and their text.
struct CIntErrorProperty : CNumberErrorProperty {
  explicit CIntErrorProperty(int64_t value) : CNumberErrorProperty(value, std::to_string(value).c_str()) {}
};

struct CBoolErrorProperty : CNumberErrorProperty {
  explicit CBoolErrorProperty(bool value) : CNumberErrorProperty(value, value ? "true" : "false") {}
};

struct CRealErrorProperty : CNumberErrorProperty {
  explicit CRealErrorProperty(double value) : CNumberErrorProperty(ToWhole(value), ToText(value).c_str()) {}

  // A real beyond the range is clamped, because converting it as it is would be undefined: 1e12
  // gives 2147483647, while 2.9 is cut to 2.
  static int32_t ToWhole(double value) {
    return std::isnan(value) ? 0 : int32_t(std::clamp<double>(value, INT32_MIN, INT32_MAX));
  }
  static std::string ToText(double value) {
    char text[20];
    return FormatReal(text, sizeof text, 0, -1, value);
  }
};

// Writes units into a buffer and keeps its last place for the terminator.
struct SMessageWriter {
  char16_t* position;
  char16_t* last;

  bool IsFull() const { return position >= last; }
  void Put(char16_t unit) {
    if (!IsFull()) *position++ = unit;
  }
};

// The property whose name stands between '%' signs at `text`, and in `end` the position after it.
const CErrorProperty* FindPlaceholder(const CErrorPropertyMap& properties, const char16_t* text, const char16_t*& end) {
  char name[LongestName + 1];
  // At "%page%" the loop copies four letters, meets the second '%' at i = 4 and sets end six units
  // on. A name longer than 19 letters, or one that the text breaks off, is no placeholder.
  for (size_t i = 0; i <= LongestName && text[1 + i]; ++i) {
    if (text[1 + i] == '%') {
      name[i] = 0;
      end = text + i + 2;
      return properties.Find(name);
    }
    if (i == LongestName) return nullptr;
    name[i] = static_cast<char>(text[1 + i]);
  }
  return nullptr;
}

std::string FormatPointer(const void* pointer) {
  char text[20];
  snprintf(text, sizeof text, "%p", pointer);
  return text;
}

// GetMessage for a text in the locale's encoding.
size_t CopyMessage(const char* text, char16_t* buffer, size_t size) {
  size_t room = strlen(text) + 1;
  if (!buffer) return room;
  if (size == 0) return 0;
  std::vector<char16_t> wide(room);
  if (!MultiByteToUtf16(wide.data(), room, text)) return *buffer = 0, 0;
  // Cuts the text to the buffer: with a size of 4, "abcdef" becomes "abc" and the result is 4.
  size_t length = std::min(StrLen(wide.data()), size - 1);
  std::copy_n(wide.data(), length, buffer);
  buffer[length] = 0;
  return length + 1;
}

}  // namespace

const char16_t* CErrorProperty::GetText() const { return NullText; }

// At most 23 characters are kept, so the last zero of m_text stays as the terminator. Each char is
// widened by itself, which suits ASCII text only.
CNumberErrorProperty::CNumberErrorProperty(int64_t value, const char* text) : m_value(value) {
  std::copy_n(text, strnlen(text, std::size(m_text) - 1), m_text);
}

// The integer, real and truth-value types inherit this, so their clones are plain number
// properties. Nothing is lost, since number, text and m_used all lie in the bases.
std::unique_ptr<CErrorProperty> CNumberErrorProperty::Clone() const {
  return std::make_unique<CNumberErrorProperty>(*this);
}

CPtrErrorProperty::CPtrErrorProperty(const void* pointer)
    : CNumberErrorProperty(reinterpret_cast<intptr_t>(pointer), FormatPointer(pointer).c_str()) {}

// Needs a clone of its own type, because FindPointer recognises a pointer by that type.
std::unique_ptr<CErrorProperty> CPtrErrorProperty::Clone() const { return std::make_unique<CPtrErrorProperty>(*this); }

CErrorPropertyMap::CErrorPropertyMap(const CErrorPropertyMap& other) {
  m_entries.reserve(other.m_entries.size());
  for (const SEntry& entry : other.m_entries) m_entries.push_back({entry.name, entry.value->Clone()});
}

template <class T, class... Values>
void CErrorPropertyMap::Add(const char* name, Values... values) {
  if (!Find(name)) m_entries.push_back({name, std::make_unique<T>(values...)});
}

void CErrorPropertyMap::SetProperty(const char* name, const char* value) { Add<CStrErrorProperty>(name, value); }
void CErrorPropertyMap::SetProperty(const char* name, const char16_t* value) { Add<CStrErrorProperty>(name, value); }

void CErrorPropertyMap::SetProperty(const char* name, double value) { Add<CRealErrorProperty>(name, value); }
void CErrorPropertyMap::SetProperty(const char* name, bool value) { Add<CBoolErrorProperty>(name, value); }
void CErrorPropertyMap::SetProperty(const char* name, const void* value) { Add<CPtrErrorProperty>(name, value); }
void CErrorPropertyMap::SetInteger(const char* name, int64_t value) { Add<CIntErrorProperty>(name, value); }

const CErrorProperty* CErrorPropertyMap::Find(const char* name) const {
  for (const SEntry& entry : m_entries)
    if (entry.name == name) return entry.value.get();
  return nullptr;
}

const void* CErrorPropertyMap::FindPointer(const char* name) const {
  const auto* property = dynamic_cast<const CPtrErrorProperty*>(Find(name));
  return property ? property->GetPointer() : nullptr;
}

void CErrorPropertyMap::RemoveProperty(const char* name) {
  std::erase_if(m_entries, [name](const SEntry& entry) { return entry.name == name; });
}

size_t CError::GetMessage(char16_t* buffer, size_t size) const {
  const char16_t* text = FindMessage(GetCode());
  if (!text) {
    Trace("I", "BSE Reporting", "Message 0x%08X not found.", GetCode());
    return 0;
  }
  if (!buffer) {
    size_t room = StrLen(text) + 1;
    // Counts every value, whether or not the text names it, and the placeholders stay counted too,
    // so this is room to provide and not the exact length.
    for (const auto& entry : GetProperties().GetEntries()) room += StrLen(entry.value->GetText());
    return room;
  }
  if (size == 0) return 0;
  SMessageWriter writer{buffer, buffer + size - 1};
  while (*text && !writer.IsFull()) {
    const char16_t* end = nullptr;
    // A '%' that opens no known name is copied alone, and the search resumes one unit later: in
    // "50% of %page%" the first '%' finds no property " of ", yet "%page%" can still be filled.
    const CErrorProperty* property = *text == '%' ? FindPlaceholder(GetProperties(), text, end) : nullptr;
    if (!property) {
      writer.Put(*text++);
      continue;
    }
    for (const char16_t* value = property->GetText(); *value; ++value) writer.Put(*value);
    property->m_used = true;
    text = end;
  }
  *writer.position = 0;
  return writer.position - buffer + 1;
}

// Bit 31 is tested first, because a code can have both bits: 0x80308001 is an error and not a
// warning.
int CError::GetSeverity() const { return GetCode() & ErrorBit ? 2 : GetCode() & WarningBit ? 1 : 0; }
CContextError* CError::Clone() const { return new CError(*this); }

size_t CErrnoError::GetMessage(char16_t* buffer, size_t size) const {
  char scratch[256];
  // This form of strerror_r returns the text, which may lie outside scratch, so only the returned
  // pointer counts.
  const char* text = strerror_r(static_cast<int>(GetCode()), scratch, sizeof scratch);
  return CopyMessage(text, buffer, size);
}

CContextError* CErrnoError::Clone() const { return new CErrnoError(*this); }

size_t CSslError::GetMessage(char16_t* buffer, size_t size) const { return CopyMessage(m_text.c_str(), buffer, size); }

IError* CSslError::Clone() const { return new CSslError(*this); }

void Throw(unsigned code) { Throw(new CError(code)); }
// The thrown pointer has the static type CContextError*, so a handler for CError* doesn't match
// it. One for const CContextError* does, and also takes the shared out-of-memory error.
void Throw(CContextError* error) { throw error; }

void DeleteError(const IError* error) {
  // The shared error lies in static storage, where delete would be undefined. Null may come in, as
  // deleting it does nothing.
  if (error != GetOutOfMemoryError()) delete error;
}

const CError* GetOutOfMemoryError() {
  // Built in place and never destroyed, so that it can be thrown at any time, also while the process ends.
  alignas(CError) static char storage[sizeof(CError)];
  static const CError* error = new (storage) CError(Code::OutOfMemory);
  return error;
}

void ThrowOutOfMemory() {
  CMemoryWatch::NoteRefusal();
  throw GetOutOfMemoryError();
}

bool GetErrorMessage(unsigned code, char16_t* buffer, size_t size) {
  // Code 0 isn't an errno value and goes to the catalog. A result of 1 is a bare terminator and
  // counts as no message.
  size_t written = IsErrnoCode(code) ? CErrnoError(static_cast<int>(code)).GetMessage(buffer, size)
                                     : CError(code).GetMessage(buffer, size);
  return written > 1;
}

}  // namespace BSE

#include "linearizer/core/string.h"

#include <algorithm>

#include "bse/big_endian.h"
#include "linearizer/core/text_forms.h"

PDString::PDString(const char16_t* units) {
  if (!units || !*units) return;
  append(ByteOrderMark);
  for (; *units; ++units) BSE::AppendNumber(*this, *units, 2);
}

const PDString& PDString::EmptyString() {
  static const PDString empty;
  return empty;
}

PDString PDString::FromInteger(int64_t value) {
  char buffer[PDNumberRoom];
  return PDIntegerText(value, buffer, sizeof buffer);
}

PDString PDString::FromReal(float value) {
  char buffer[PDNumberRoom];
  return PDRealText(buffer, sizeof buffer, value);
}

PDString& PDString::Append(char c) {
  push_back(c);
  return *this;
}

PDString& PDString::Append(const PDString& bytes) {
  append(bytes);
  return *this;
}

PDString& PDString::Append(const char* text) {
  if (!text) return *this;
  std::string_view bytes = text;
  if (bytes.starts_with(ByteOrderMark)) {
    size_t length = ByteOrderMark.size();
    while (text[length] || text[length + 1]) length += 2;
    bytes = {text, length};
  }
  append(bytes);
  return *this;
}

char* PDString::GetBuffer(int64_t length) {
  try {
    resize(std::max<int64_t>(length, 0));
    return data();
  } catch (const std::exception&) {
    clear();
    return nullptr;
  }
}

void PDString::MakeUpper() {
  for (char& c : *this)
    if (c >= 'a' && c <= 'z') c -= 'a' - 'A';
}

PDString PDString::Mid(int64_t start, int64_t count) const {
  if (start < 0 || start >= GetLength() || count <= 0) return {};
  return substr(start, count);
}

int PDString::Compare(const PDString& other) const { return std::clamp(compare(other), -1, 1); }

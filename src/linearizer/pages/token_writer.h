// Lets the code for a dictionary of fixed form read like that dictionary:
//   PDTokenWriter(output) << "/AP << /N" << PDRef{appearance} << ">>" << PDLineEnd{};
// A failure is in the output's error.
#pragma once

#include "linearizer/core/file.h"

struct PDRef {
  int64_t number;
};
struct PDQuoted {
  std::string_view bytes;
};
struct PDLineEnd {};

class PDTokenWriter {
public:
  explicit PDTokenWriter(PDFile& output) : m_output(output) {}

  PDTokenWriter operator<<(std::string_view token) const { return Continue(m_output.WriteString(token)); }
  PDTokenWriter operator<<(float real) const { return Continue(m_output.WriteReal(real)); }
  PDTokenWriter operator<<(PDRef object) const { return Continue(m_output.WriteReference(object.number)); }
  PDTokenWriter operator<<(PDQuoted text) const { return Continue(m_output.WriteStringBytes(text.bytes)); }
  PDTokenWriter operator<<(const PDValue& value) const { return Continue(m_output.WriteValue(&value)); }
  PDTokenWriter operator<<(PDLineEnd) const { return Continue(m_output.WriteEOL()); }

private:
  PDTokenWriter Continue(bool) const { return *this; }

  PDFile& m_output;
};

// Writes an object around what `writeValue` writes. Answers its number, a new one for 0; 0 on failure.
inline int64_t PDWriteObject(PDFile& output, const std::function<void(PDTokenWriter)>& writeValue, int64_t number = 0) {
  if (!number) number = output.NewObjectNumber();
  if (!output.BeginObject(number)) return 0;
  writeValue(PDTokenWriter(output));
  return output.WriteEndObj() ? number : 0;
}

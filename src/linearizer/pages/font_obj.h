// The dictionary of a simple Type 1 font that is made for an output.
#pragma once

#include "linearizer/core/obj.h"

class PDFont : public PDObj {
public:
  enum Encoding { Standard, MacRoman, WinAnsi, PDFDoc };

  PDFont() : PDObj(nullptr) {}

  using PDObj::Create;
  void Create(const PDString& name, const PDString& baseFont, int64_t number);  // both with their "/"; WinAnsi
  void SetEncodingRef(int64_t number) { SetEntry("/Encoding", PDValue::NewReference(number)); }
  void SetEncoding(int code);  // an Encoding; others change nothing

private:
  void SetEntry(std::string_view key, PDValuePtr value);
};

/*
 * Fills a font dictionary through SetEntry, which does nothing when the value is no dictionary;
 * the encoding setters share one key, so either can follow Create.
 */
#include "linearizer/pages/font_obj.h"

#include "linearizer/core/trace.h"

void PDFont::Create(const PDString& name, const PDString& baseFont, int64_t number) {
  SetNumber(number);
  // A dictionary that is already there is kept, with its other entries.
  if (!GetValue()) SetValue(PDValue::NewDictionary());
  if (!Value().IsDictionary()) return PDTrace::Printf("PDFont::Create - dictionary expected\n");
  SetEntry("/Type", PDValue::NewText("/Font"));
  SetEntry("/Subtype", PDValue::NewText("/Type1"));
  SetEntry("/Name", PDValue::NewText(name));
  SetEntry("/BaseFont", PDValue::NewText(baseFont));
  SetEncoding(WinAnsi);
}

void PDFont::SetEncoding(int code) {
  // Indexed by Encoding, so both must keep the same order.
  const char* names[] = {"/StandardEncoding", "/MacRomanEncoding", "/WinAnsiEncoding", "/PDFDocEncoding"};
  if (code >= Standard && code <= PDFDoc) SetEntry("/Encoding", PDValue::NewText(names[code]));
}

void PDFont::SetEntry(std::string_view key, PDValuePtr value) {
  if (PDAttrDict* entries = Value().GetDict()) entries->Set(key, std::move(value));
}

// A form field or widget on its way into an output: a dictionary in that output's numbers, with its full name.
#pragma once

#include <vector>

#include "linearizer/core/obj.h"

class PDFInput;

class PDFormFieldObj : public PDObj {
public:
  // The value is a dictionary. With an input, "Rect" is made direct.
  PDFormFieldObj(int64_t number, PDValuePtr value, PDString fullName, PDFInput* input = nullptr);
  PDFormFieldObj(const PDObj& source, PDFile& output, PDFInput& input);  // a copy, which needs the input no longer

  const PDString& GetFullName() const { return m_fullName; }
  PDAttrDict& Entries() const { return *Value().GetDict(); }
  PDString GetPartialName() const;
  bool IsWidget() const { return Value().Lookup("/Rect"); }
  int64_t GetPage() const { return Value()["/P"].GetReference(); }

  int64_t GetParent() const { return Value()[PDSlot::Parent].GetReference(); }
  void SetParent(int64_t number) { Entries().SetValue(PDSlot::Parent, PDValue::NewReference(number)); }
  bool HasKids() const { return Value()[PDSlot::Kids].FirstElement(); }
  void AddKid(int64_t number);
  void CopyMissing(const PDValue& source, std::initializer_list<std::string_view> keys);

  void InlineRect(PDFInput& input);

private:
  void Inline(std::string_view key, PDFInput& input);

  PDString m_fullName;
};

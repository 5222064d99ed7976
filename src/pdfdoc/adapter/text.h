// Between the texts of the abstract interfaces and those of PDF objects.
#pragma once

#include <string>

#include "pdf/object/make.h"

namespace PDFDOC {

// Null is the empty text.
inline std::u16string ToText(const BSE::WChar* text) { return text ? text : u""; }
inline std::u16string ToText(const char* utf8) { return ToText(BSE::Utf8ToWide(utf8 ? utf8 : "").GetData()); }
inline std::u16string ToText(const PDF::CString& string) { return ToText(PDF::CTextString(string).GetUnicode()); }

inline std::string ToUtf8(const std::u16string& text) { return std::string(BSE::WideToUtf8(text).GetView()); }
inline PDF::CObjectPtr MakeTextString(const std::u16string& text) { return PDF::MakeTextString(ToUtf8(text).c_str()); }

}  // namespace PDFDOC

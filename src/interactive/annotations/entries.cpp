/*
 * Converts between PDF objects and the plain values that annotations work with. Numbers and texts
 * are charged to a common work budget as they are read. The fixed-point formatting serves both
 * content operators and the keys of shared icon forms.
 */
#include "interactive/annotations/entries.h"

#include <charconv>

#include "bse/stream/read_at_most.h"
#include "bse/work_limit.h"
#include "pdf/file/file.h"

namespace PDF::Entry {

std::vector<double> ReadNumbers(const CObjectPtr& array) {
  constexpr int64_t WorkForEach = 200;  // it is written into content and read again
  const int count = array->IsArray() ? array->GetSize() : 0;
  // The charge comes before the allocation, so a refused one leaves the vector empty and the loop
  // idle. The extra one gives an empty array a price too: 0 elements cost 200, 4 cost 1000.
  std::vector<double> values(BSE::CWorkLimit::Spend((count + 1) * WorkForEach) ? count : 0);
  for (size_t i = 0; i < values.size(); ++i) values[i] = array[static_cast<int>(i)]->GetRealValue();
  return values;
}

std::array<double, 4> ReadFour(const CObjectPtr& array) {
  return {array[0]->GetRealValue(), array[1]->GetRealValue(), array[2]->GetRealValue(), array[3]->GetRealValue()};
}

CString ReadText(const CObjectPtr& object) {
  constexpr size_t LongestText = 16 << 20;
  constexpr int64_t WorkForByte = 10;
  const CStreamPtr data = object->IsStream() ? object->OnGetDecodedStream() : nullptr;
  CString text = data ? CString(BSE::ReadAtMost(*data, LongestText)) : object->GetStringValue();
  BSE::CWorkLimit::Spend(WorkForByte * text.GetLength());
  return text;
}

CObjectPtr MakeLongText(const CString& text, CFile& file, bool allowsStream) {
  constexpr int LongestString = 32767;
  const CObjectPtr stream = allowsStream && text.GetLength() > LongestString ? file.CreateObject() : nullptr;
  return stream && StoreDeflated(stream, text.GetData(), text.GetLength()) ? stream : MakeString(text);
}

std::string FormatFixed(double value) {
  // The largest double has 309 digits before the point; with a sign, the point and 6 decimals that
  // makes 317 characters, so the buffer holds any finite value.
  char text[320];
  return {text, std::to_chars(text, std::end(text), value, std::chars_format::fixed, 6).ptr};
}

std::string FormatComponents(const DOC::CColor& color, char separator) {
  std::string text;
  for (int i = 0; i < color.GetCount(); ++i) text += FormatFixed(color[i]) + separator;
  return text;
}

}  // namespace PDF::Entry

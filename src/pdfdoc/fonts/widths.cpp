/*
 * Carries glyph metrics between the entries of font dictionaries and the range tables of DOC.
 * Horizontal widths of CID fonts and vertical metrics share the templates for reading and writing
 * ranges; the overloads of ReadValue and AppendValue settle how many numbers one value takes. The
 * simple-font functions work on one explicit range of byte codes instead, and WriteSimpleWidths
 * counts on a table that AreSimpleWidths accepts, unless its widths are assumed.
 */
#include "pdfdoc/fonts/widths.h"

#include "bse/error.h"
#include "bse/system/trace.h"
#include "pdfdoc/adapter/object_adapter.h"

namespace PDFDOC {
namespace {

constexpr size_t ByteCodes = 256;

// A width takes one number in an array, vertical metrics three.
void ReadValue(const PDF::CObjectPtr& array, int index, double& width) { width = array[index]->GetRealValue(); }
// The order w1y, vx, vy is that of a W2 array. AppendValue must keep the same order, or metrics
// would change places between reading and writing.
void ReadValue(const PDF::CObjectPtr& array, int index, DOC::SVerticalMetrics& metrics) {
  for (double* number : {&metrics.w1y, &metrics.vx, &metrics.vy}) ReadValue(array, index++, *number);
}
void AppendValue(const PDF::CObjectPtr& array, double width) { array->Add(PDF::MakeReal(width)); }
void AppendValue(const PDF::CObjectPtr& array, const DOC::SVerticalMetrics& metrics) {
  for (double number : {metrics.w1y, metrics.vx, metrics.vy}) AppendValue(array, number);
}

// "first [value value ...]" and "first last value".
template <class T>
void ReadMetricRanges(const PDF::CObjectPtr& array, DOC::CMetricsTable<T>& table) {
  // 1 for a width and 3 for vertical metrics, which holds only as long as the value type consists
  // of nothing but doubles.
  constexpr int Numbers = sizeof(T) / sizeof(double);
  int64_t budget = 16 << 16;  // there are 65536 CIDs, but one list may be referred to any number of times
  for (int i = 0; array->IsArray() && i + 1 < array->GetSize();) {
    const int64_t first = PDF::GetInteger(array[i]);
    if (const PDF::CObjectPtr list = array[i + 1]; list->IsArray()) {
      // Charged before the values are allocated, and again each time the same list is met. Past
      // 1048576 list entries in total, reading ends with an exception.
      if ((budget -= list->GetSize()) < 0) BSE::Throw(BSE::UnknownError);
      // The division drops an incomplete value at the end: a W2 list of 7 numbers gives 2 values
      // and its last number is ignored.
      std::vector<T> values(list->GetSize() / Numbers);
      for (int k = 0; k < std::ssize(values); ++k) ReadValue(list, k * Numbers, values[k]);
      if (first >= 0) table.AddWidths(first, values);
      i += 2;
    } else {
      T value;
      ReadValue(array, i + 2, value);
      // Both ends are inclusive, so "5 7 500" gives the 3 codes from 5 on the width 500. A range
      // that is left out still moves the index on, which keeps the following ones aligned.
      if (const int64_t last = PDF::GetInteger(list); first >= 0 && last >= first)
        table.AddRange(first, last - first + 1, value);
      i += 2 + Numbers;
    }
  }
}

template <class T>
PDF::CObjectPtr MakeValueArray(const std::vector<T>& values) {
  PDF::CObjectPtr array = PDF::MakeArray();
  for (const T& value : values) AppendValue(array, value);
  return array;
}

template <class T>
PDF::CObjectPtr MakeMetricRanges(const DOC::CMetricsTable<T>& table) {
  PDF::CObjectPtr array = PDF::MakeArray();
  for (const auto& range : table.GetRanges()) {
    // An empty range has no last code to write.
    if (range.count == 0) continue;
    array->Add(PDF::MakeInteger(range.first));
    if (range.kind == DOC::CMetricsTable<T>::Explicit) {
      array->Add(MakeValueArray(range.values));
    } else {
      // GetEnd() is one past the range, while the array names the last code itself.
      array->Add(PDF::MakeInteger(range.GetEnd() - 1));
      AppendValue(array, range.value);
    }
  }
  return array;
}

}  // namespace

void ReadSimpleWidths(const double* widths, double defaultWidth, DOC::CWidthTable& table) {
  // Trims default widths at both ends only; those in between stay in the range. If just the codes
  // 65 and 67 differ, first becomes 65 and end 68, which makes three values. If none differs,
  // first reaches 256 and the list is empty.
  size_t first = 0, end = ByteCodes;
  while (first < end && widths[first] == defaultWidth) ++first;
  while (first < end && widths[end - 1] == defaultWidth) --end;
  table.SetDefault(defaultWidth);
  table.AddWidths(first, {widths + first, widths + end});
}

void ReadCidWidths(const PDF::CObjectPtr& font, DOC::CWidthTable& table) {
  table.SetDefault(PDF::GetReal(font["DW"], 1000));
  ReadMetricRanges(font["W"], table);
}

void ReadVerticalMetrics(const PDF::CObjectPtr& font, DOC::CVerticalMetricsTable& table) {
  table = DOC::CVerticalMetricsTable();
  // DW2 holds vy before w1y, the reverse of the table's order, and says nothing of vx: [880 -1000]
  // becomes w1y -1000, vx 0, vy 880.
  if (const PDF::CObjectPtr usual = font["DW2"])
    table.SetDefault({usual[1]->GetRealValue(), 0, usual[0]->GetRealValue()});
  ReadMetricRanges(font["W2"], table);
}

bool AreSimpleWidths(const DOC::CWidthTable& table) {
  const auto& ranges = table.GetRanges();
  const char* fault = nullptr;
  // The number of ranges is tested first because the next condition looks at ranges[0]. An end of
  // 256 still passes, as the last code is then 255.
  if (ranges.size() != 1)
    fault = "simple fonts must have exactly one width range";
  else if (ranges[0].kind != DOC::CWidthTable::Explicit || ranges[0].GetEnd() > ByteCodes)
    fault = "simple fonts must have explicit width range and must not exceed 255";
  if (fault) BSE::Trace("E", TraceComponent, fault);
  return !fault;
}

void WriteSimpleWidths(const DOC::CWidthTable& table, const PDF::CObjectPtr& font, const PDF::CObjectPtr& descriptor) {
  if (descriptor) descriptor->AddEntry("MissingWidth", PDF::MakeReal(table.GetDefault()));
  // Comes after MissingWidth, so the descriptor gets the default even for assumed widths, and
  // before front(), which needs a range to exist.
  if (table.isAssumed) return;
  const auto& range = table.GetRanges().front();
  // An empty range is written as code 0 with the default width, so that Widths still has LastChar
  // - FirstChar + 1 entries.
  PDF::AddEntries(font, {{"Widths", MakeValueArray(range.count ? range.values : std::vector{table.GetDefault()})},
                         {"FirstChar", PDF::MakeInteger(range.count ? range.first : 0)},
                         {"LastChar", PDF::MakeInteger(range.count ? range.GetEnd() - 1 : 0)}});
}

void WriteCidWidths(const PDF::CObjectPtr& font, const DOC::CWidthTable& widths,
                    const DOC::CVerticalMetricsTable& verticalMetrics) {
  constexpr DOC::SVerticalMetrics Usual = DOC::CVerticalMetricsTable::Usual;
  const double vertical[] = {verticalMetrics.GetDefault().vy, verticalMetrics.GetDefault().w1y};
  PDF::AddEntries(font, {{"DW", PDF::MakeReal(widths.GetDefault())},
                         {"W", MakeMetricRanges(widths)},
                         {"DW2", PDF::Entry::Reals(vertical, {Usual.vy, Usual.w1y})},
                         {"W2", verticalMetrics.GetRanges().empty() ? nullptr : MakeMetricRanges(verticalMetrics)}});
}

}  // namespace PDFDOC

/*
 * Collects reported errors as records, merging those with an equal key. OnError takes ownership of
 * each error, turns it into a record and finds its place by binary search, which needs the list
 * sorted by key; Sort and Append may leave another order, noted in m_sort.
 */
#include "pdf/file/error_recorder.h"

#include <algorithm>
#include <memory>
#include <tuple>

#include "bse/text/cstring.h"

namespace PDF {

namespace {

// The tuple refers to the record's own fields, so it must not outlive the record.
auto GetRecordKey(const CErrorRecorder::SRecord& record) {
  return std::tie(record.code, record.pageNumber, record.message, record.file);
}

CErrorRecorder::SRecord MakeRecord(const BSE::IError& error) {
  auto find = [detailed = dynamic_cast<const BSE::CContextError*>(&error)](const char* name) {
    return detailed ? detailed->GetProperties().Find(name) : nullptr;
  };
  constexpr size_t LongestMessage = 512;
  BSE::WChar message[LongestMessage + 1] = {};
  error.GetMessage(message, std::size(message));

  CErrorRecorder::SRecord record;
  record.code = error.GetCode();
  record.message = message;
  record.file = find("File") ? find("File")->GetText() : u"(null)";
  if (const auto* page = find("Page No.")) record.pageNumber = static_cast<int>(page->GetInteger());
  if (const auto* object = find("Object No.")) record.objectNumber = static_cast<int>(object->GetInteger());
  if (const auto* context = find("ContextDesc")) record.context = context->GetText();
  return record;
}

}  // namespace

bool CErrorRecorder::Attach() {
  if (!m_attachment) m_attachment.emplace(m_handler, this);
  return true;
}

void CErrorRecorder::Detach() { m_attachment.reset(); }

void CErrorRecorder::OnError(BSE::IError* error) {
  const std::unique_ptr<const BSE::IError, decltype(&BSE::DeleteError)> owned(error, BSE::DeleteError);
  if (m_sort != ByKey) Sort(ByKey);
  SRecord record = MakeRecord(*error);
  const auto place = std::ranges::lower_bound(m_records, GetRecordKey(record), {}, GetRecordKey);
  if (place == m_records.end() || GetRecordKey(*place) != GetRecordKey(record)) {
    // Taken before the insertion, so the first problem gets 0.
    record.sequence = GetCount();
    m_records.insert(place, std::move(record));
    return;
  }
  ++place->count;
  // The object number moves along with the context, so that both describe the same error.
  if (place->context || !record.context) return;
  place->context = std::move(record.context);
  place->objectNumber = record.objectNumber;
}

void CErrorRecorder::Sort(ESort mode) {
  if (mode == BySequence) std::ranges::sort(m_records, {}, &SRecord::sequence);
  if (mode == ByKey) std::ranges::sort(m_records, {}, GetRecordKey);
  m_sort = mode;
}

// Equal keys from both lists stay separate records. With 2 records here, the other's sequence 0
// becomes 2.
void CErrorRecorder::Append(CErrorRecorder& other) {
  const unsigned before = GetCount();
  for (SRecord& record : std::exchange(other.m_records, {})) {
    record.sequence += before;
    m_records.push_back(std::move(record));
  }
  m_sort = Unsorted;
}

}  // namespace PDF

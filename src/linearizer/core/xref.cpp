/*
 * Learns from cross-reference streams where objects lie, and takes objects out of object streams.
 * Merge decodes a stream, PDXrefRows cuts it into rows, and the table keeps the first entry it
 * gets for a number, so a newer section must be merged before an older one. For an object stream,
 * Read has to succeed first: it decodes the data and fills the member list on which FindObject and
 * ExtractObject rely.
 */
#include "linearizer/core/xref.h"

#include <algorithm>
#include <numeric>

#include "linearizer/core/file.h"
#include "linearizer/core/parser.h"
#include "linearizer/core/stream.h"

namespace {

// The rows of a cross-reference stream: three numbers each, the highest byte first.
class PDXrefRows {
public:
  // A width that is negative or beyond the 8 bytes of a 64-bit number ends the constructor early,
  // and the row size left at 0 makes IsValid false. Widths 1, 2 and 1 give rows of 4 bytes.
  PDXrefRows(const PDValue& widths, std::string_view data) : m_data(data) {
    constexpr int Widest = 8;
    for (int i = 0; i < 3; ++i) {
      const int64_t width = PDValue::OrNone(widths.GetElement(i)).GetInteger();
      if (width < 0 || width > Widest) return;
      m_widths[i] = static_cast<int>(width);
    }
    m_rowSize = m_widths[0] + m_widths[1] + m_widths[2];
  }

  bool IsValid() const { return m_rowSize > 0; }

  // Needs IsValid, since rows of no bytes would never use up the data. Each call goes on where the
  // last one stopped.
  void Enter(int64_t first, int64_t count, PDXrefTable& target) {
    first = std::min(first, PDHighestObjectNumber + 1);
    for (int64_t i = 0; i < count && m_data.size() >= m_rowSize; ++i) {
      // The fields must be taken from left to right, which separate declarators guarantee. Without
      // a type field, a row means an object in the file.
      const int64_t type = m_widths[0] ? TakeField(0) : 1, location = TakeField(1), subIndex = TakeField(2);
      const auto place = type == 1 ? PDXrefTable::InFile : type == 2 ? PDXrefTable::InStream : PDXrefTable::Free;
      target.Enter(first + i, {location, static_cast<int32_t>(subIndex), place});
    }
  }

private:
  int64_t TakeField(int field) {
    uint64_t value = 0;
    for (unsigned char byte : m_data.substr(0, m_widths[field])) value = value << 8 | byte;
    m_data.remove_prefix(m_widths[field]);
    // Eight bytes with the top bit set would turn negative, so they saturate.
    return static_cast<int64_t>(std::min<uint64_t>(value, INT64_MAX));
  }

  std::string_view m_data;
  int m_widths[3] = {};
  size_t m_rowSize = 0;
};

}  // namespace

void PDXrefTable::Enter(int64_t number, const Entry& entry) {
  // A free entry is known too, so an object freed in a newer section stays hidden from older ones.
  if (number < 1 || number > PDHighestObjectNumber || m_entries.Get(number).place != Unknown) return;
  m_entries[number] = entry;
  if (entry.place != Free) m_size = std::max(m_size, number + 1);
}

void PDXrefTable::ShiftDown() {
  for (int64_t number = 1; number < m_size; ++number) m_entries[number] = m_entries.Get(number + 1);
  --m_size;
}

int64_t PDXrefTable::GetLocation(int64_t number, Place place) const {
  const Entry& entry = m_entries.Get(number);
  return entry.place == place ? entry.location : 0;
}

bool PDXSObj::Merge(PDXrefTable& target) const {
  PDStream stream;
  if (!Value().HasData() || !stream.Decode(GetValue(), GetFile())) return false;
  PDXrefRows rows(Value()["/W"], stream.GetText());
  if (!rows.IsValid()) return false;
  const PDValue& index = Value()["/Index"];
  if (!index.IsArray()) rows.Enter(0, Value()["/Size"].GetInteger(), target);
  // Pairs of first number and count: [0 1 5 2] takes one row for 0, then two for 5 and 6. A last
  // number without a partner is ignored.
  for (const PDValue* first = index.FirstElement(); first && first->Next(); first = first->Next()->Next())
    rows.Enter(first->GetInteger(), first->Next()->GetInteger(), target);
  return true;
}

PDValuePtr PDXSObj::MergePrevious(PDFile& file, int64_t offset, PDXrefTable& target) {
  PDFileInput input(file, offset);
  PDParser parser(input);
  parser.ReadObject();
  PDXSObj section(parser.TakeRoot(), &file);
  return section.Merge(target) ? section.TakeValue() : nullptr;
}

PDObj::ReadResult PDOSObj::Read(PDFile& file, int64_t number) {
  m_members.clear();
  PDStream stream;
  // An object stream must lie in the file itself, so one stored within another is refused.
  if (PDObj::Read(file, number) != FromFile || !stream.Decode(*this)) return NotRead;
  AssignStream(std::move(stream.GetText()));
  const std::string_view data = Value().GetData();
  const int64_t count = std::min(file.Resolve(Value()["/N"])->GetInteger(), PDHighestObjectNumber);
  const int64_t first = file.Resolve(Value()["/First"])->GetInteger();
  if (first < 0 || first > std::ssize(data)) return NotRead;
  PDBufferInput header(data);
  PDScan scan(header, false);
  while (std::ssize(m_members) < count && scan.GetToken() == PDToken::Integer) {
    const int64_t member = PDValue::ParseInteger(scan.GetText());
    const int64_t offset = scan.GetToken() == PDToken::Integer ? PDValue::ParseInteger(scan.GetText()) : -1;
    // Subtracting on the right keeps a huge offset from overflowing the sum. Members found before
    // a bad pair stay.
    if (offset < 0 || offset > std::ssize(data) - first) break;
    m_members.push_back({member, first + offset});
  }
  return FromObjectStream;
}

int PDOSObj::FindObject(int64_t number, int index) const {
  if (index >= 0 && index < std::ssize(m_members) && m_members[index].number == number) return index;
  const auto found = std::ranges::find(m_members, number, &Member::number);
  return found != m_members.end() ? static_cast<int>(found - m_members.begin()) : -1;
}

bool PDOSObj::ExtractObject(int index, PDObj& object) const {
  if (index < 0 || index >= std::ssize(m_members)) return false;
  // Nothing need stand between two objects, so each ends where the next begins.
  const int64_t begin = m_members[index].offset;
  // For the last member, or when offsets do not ascend, the length becomes -1, which as an
  // unsigned size reaches to the end of the data.
  const int64_t end = index + 1 < std::ssize(m_members) ? m_members[index + 1].offset : 0;
  PDBufferInput input(std::string_view(Value().GetData()).substr(begin, end > begin ? end - begin : -1));
  PDParser parser(input);
  object.Adopt(*GetFile(), m_members[index].number, parser.ReadValue());
  object.m_endPosition = input.Tell();
  return !parser.HasError();
}

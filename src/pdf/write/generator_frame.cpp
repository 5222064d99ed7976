// What holds a file together: header, cross references and trailer.
#include <algorithm>

#include "bse/big_endian.h"
#include "pdf/file/file.h"
#include "pdf/object/make.h"
#include "pdf/write/generator.h"

namespace PDF {

namespace {

// The entries of one section, by their numbers.
class CXRefSection {
public:
  // What the fields hold depends on the type: the next free number and a generation, a position
  // and a generation, or the number of an object stream and the index within it.
  struct SRow {
    int number;
    CXRefTable::SEntry entry;  // free, in use or compressed
  };

  CXRefSection(const CXRefTable& table, int64_t start) {
    // An update leaves alone what the file never used, and so does a table that a few wild numbers have blown up.
    const int size = table.GetSize();
    // Unused numbers are listed while the table is reasonably full: at a size of 100000, 6250 must
    // not exceed the entry count plus 1024, so 5226 entries are needed.
    const bool listsUnused = start == 0 && size / 16 <= table.GetEntryCount() + 1024;
    // Number 0 heads the list of free numbers, so it is there before the others are looked at.
    m_rows.push_back({0, {CXRefTable::Free, 0, CXRefTable::MaxGeneration}});
    // An index into the rows and not a number, since the two part as soon as a number is left out.
    size_t lastFree = 0;
    for (int number = 1; number < size; ++number) {
      const CXRefTable::SEntry entry = table.Lookup(number);
      // A compressed object counts with the position of its object stream, so an update leaves out
      // objects whose stream was written before it.
      if (const int64_t position = GetPosition(table, entry); position >= 0) {
        if (position >= start) m_rows.push_back({number, entry});
      } else if (entry.type != CXRefTable::Free || listsUnused || number == size - 1) {
        // With 3 and 7 free, row 0 names 3 and the row of 3 names 7. The last number of the table
        // gets a row even if unused, so that the section reaches up to the size.
        m_rows[lastFree].entry.field1 = number;  // each free row names the next
        lastFree = m_rows.size();
        m_rows.push_back({number, {}});
      }
    }
    // An update that frees nothing needs no head of the list. A lone row 0 stays, so there is
    // always at least one row.
    if (start > 0 && lastFree == 0 && m_rows.size() > 1) m_rows.erase(m_rows.begin());
  }

  const std::vector<SRow>& GetRows() const { return m_rows; }

  // Calls visit(rows) for each run of consecutive numbers.
  template <class Visit>
  void ForEachSubsection(Visit visit) const {
    // The numbers 0, 3, 4, 5, 9 give three runs: 0 alone, 3 to 5, and 9 alone.
    for (size_t first = 0, end; first < m_rows.size(); first = end) {
      for (end = first + 1; end < m_rows.size() && m_rows[end].number == m_rows[end - 1].number + 1;) ++end;
      visit(std::span(m_rows).subspan(first, end - first));
    }
  }

private:
  // Of the object, or of the object stream that holds it; negative when it is not in the file.
  static int64_t GetPosition(const CXRefTable& table, CXRefTable::SEntry entry) {
    // One step is enough, because an object stream cannot itself lie in another; such an entry
    // would give -1.
    if (entry.type == CXRefTable::Compressed) entry = table.Lookup(static_cast<int>(entry.field1));
    return entry.type == CXRefTable::InUse ? static_cast<int64_t>(entry.field1) : -1;
  }

  std::vector<SRow> m_rows;
};

// 65535 still fits two bytes, 65536 takes three. Beyond four bytes the width goes straight to
// eight.
int GetFieldWidth(int64_t largest) {
  return largest <= 0xFFFF ? 2 : largest <= 0xFFFFFF ? 3 : largest <= 0xFFFFFFFF ? 4 : 8;
}

// The entries as the data of a cross-reference stream.
std::vector<unsigned char> PackRows(const CXRefSection& section, int secondWidth, int thirdWidth) {
  std::vector<unsigned char> bytes;
  for (const auto& [number, entry] : section.GetRows()) {
    // The comparison with InUse becomes 1 or 0, which are the type numbers of used and free
    // entries.
    bytes.push_back(entry.type == CXRefTable::Compressed ? 2 : entry.type == CXRefTable::InUse);
    BSE::AppendNumber(bytes, entry.field1, secondWidth);
    BSE::AppendNumber(bytes, entry.field2, thirdWidth);
  }
  return bytes;
}

}  // namespace

void CGenerator::WriteHeader() {
  // The bytes beyond ASCII in the second line mark the file as binary. Percent signs are doubled
  // because Printf reads them as directives.
  Printf("%%PDF-%d.%d\n%%\342\343\317\323\n", m_file ? m_file->GetMajorVersion() : 1,
         m_file ? m_file->GetMinorVersion() : 4);
}

void CGenerator::PrepareAppend() {
  m_output->Seek(m_output->GetLength());
  // Keeps the update off the last line of the old file, which may lack a line end.
  WriteByte('\n');
}

int64_t CGenerator::GetPosition() const { return m_output->Tell() - (m_file ? m_file->GetHeaderOffset() : 0); }

bool CGenerator::FitsXRefTable(int64_t position, const CXRefTable& table, int64_t start) {
  // The check builds the very section that WriteXRefTable would write, so compressed objects that
  // an update does not list do no harm.
  auto isCompressed = [](const CXRefSection::SRow& row) { return row.entry.type == CXRefTable::Compressed; };
  return position <= LargestTablePosition && std::ranges::none_of(CXRefSection(table, start).GetRows(), isCompressed);
}

void CGenerator::WriteXRefTable(int64_t position, const CXRefTable& table, int64_t start) {
  // Both positions count from the header, so their difference also holds for the output itself.
  m_output->Skip(position - GetPosition());
  WriteText("xref\n");
  CXRefSection(table, start).ForEachSubsection([this](std::span<const CXRefSection::SRow> rows) {
    Printf("%d %d\n", rows.front().number, static_cast<int>(rows.size()));
    for (const auto& [number, entry] : rows) {
      // Ten digits and the terminating zero.
      char digits[11];
      // Each entry must take 20 bytes, here 10 + 1 + 5 + 1 + 1 and the line end of two, since
      // readers compute where an entry lies.
      Printf("%10s %05d %c\r\n", FormatDecimal(entry.field1, digits, sizeof digits, true), entry.field2,
             entry.type == CXRefTable::InUse ? 'n' : 'f');
    }
  });
}

int64_t CGenerator::WriteXRefStream(int64_t position, CXRefTable& table, int64_t start, const CObjectPtr& trailer) {
  const CObjectPtr stream = MakeNumbered(*m_file, trailer);
  if (!stream) return -1;
  // WriteIndirectObject passes over a locked object; WriteNumbered, called below, does not ask.
  const CObjectLock lock(stream);
  stream->Seek(position);  // it lists itself
  const CXRefSection section(table, start);
  // The second field holds positions as well as object numbers. In a file of 50000 bytes with an
  // object 70000, the position fits two bytes but the number needs three.
  const int size = table.GetSize(), secondWidth = GetFieldWidth(std::max<int64_t>(position, size - 1));
  const int thirdWidth = GetFieldWidth(size);
  const CObjectPtr index = MakeArray();
  section.ForEachSubsection([&](std::span<const CXRefSection::SRow> rows) {
    index->Add(MakeInteger(rows.front().number));
    index->Add(MakeInteger(std::ssize(rows)));
  });
  AddEntries(stream, {{"Type", MakeName("XRef")},
                      {"Size", MakeInteger(size)},
                      {"W", MakeIntegerArray({1, secondWidth, thirdWidth})},
                      {"Index", index}});

  const std::vector<unsigned char> data = PackRows(section, secondWidth, thirdWidth);
  // Never encrypted, because a reader needs the cross references before it can decrypt anything.
  if (!StoreDeflated(stream, data.data(), data.size()) || !WriteNumbered(stream, false)) return -1;
  return stream["Length"]->GetIntegerValue();
}

void CGenerator::WriteTrailer(const CObjectPtr& trailer, int64_t position) {
  if (trailer) {
    WriteText("trailer\n");
    WriteDictionary(trailer);
    WriteByte('\n');
  }
  if (position != 0) {
    WriteText("startxref\n");
    WriteInteger(position);
    WriteByte('\n');
  }
  // WriteText takes the text as it is, so both percent signs reach the file.
  WriteText("%%EOF\n");
}

}  // namespace PDF

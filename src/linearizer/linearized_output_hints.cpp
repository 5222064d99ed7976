// The hint tables of ISO 32000-1, F.4, item by item.
#include "linearizer/linearized_output.h"

// Needs the extents and page lengths of a finished pass, and at least one page, as the second item
// is the offset of page 1's own object. Counts of 5 and 3 objects give a least of 3 and the
// differences 2 and 0.
void PDLOutput::FillPageOffsetTable() {
  constexpr int NumeratorBits = 4, Denominator = 8;
  std::vector<int64_t> objectCounts, sharedCounts, sharedIds;
  for (int64_t page = 1; page <= m_input->GetPageCount(); ++page) {
    Numbers shared;
    m_input->AppendSharedObjects(page, shared);
    objectCounts.push_back(std::ssize(GetOwnObjects(page)));
    sharedCounts.push_back(std::ssize(shared));
    for (int32_t number : shared) sharedIds.push_back(m_input->GetSharedId(number));
  }
  const PDBitStream objects(objectCounts, true), lengths(m_pageLengths, true);
  const PDBitStream references(sharedCounts, false), identifiers(sharedIds, false);
  // Keeps one entry for each shared reference but sets it to 0, a position of 0/8. The identifiers
  // must be taken from this list before it is overwritten.
  std::ranges::fill(sharedIds, 0);
  const PDBitStream numerators(sharedIds, false, NumeratorBits);

  constexpr auto Table = PDHintStream::PageOffsets;
  m_hints.PutUInt32(Table, objects.GetMinimum());
  m_hints.PutUInt32(Table, GetObjectOffset(m_input->GetPageList(1)[0]));
  m_hints.PutUInt16(Table, objects.GetBitWidth());
  m_hints.PutUInt32(Table, lengths.GetMinimum());
  m_hints.PutUInt16(Table, lengths.GetBitWidth());
  // The content of a page is said to begin with it and to be as long.
  m_hints.PutUInt32(Table, 0);
  // With a width of 0 bits the content offsets take up no data, so the runs below have none for
  // them.
  m_hints.PutUInt16(Table, 0);
  m_hints.PutUInt32(Table, lengths.GetMinimum());
  for (const PDBitStream* run : {&lengths, &references, &identifiers, &numerators})
    m_hints.PutUInt16(Table, run->GetBitWidth());
  m_hints.PutUInt16(Table, Denominator);
  // The order is fixed by the format. The lengths come again at the end because they also serve as
  // content lengths.
  for (const PDBitStream* run : {&objects, &lengths, &references, &identifiers, &numerators, &lengths})
    m_hints.PutBytes(Table, run->GetData());
}

// Each object is a group of its own, and none has a signature.
void PDLOutput::FillSharedObjectTable() {
  const Numbers &order = m_input->GetSharedOrder(), &shared = m_input->GetSharedList();
  std::vector<int64_t> objectLengths;
  for (int32_t number : order) objectLengths.push_back(GetObjectLength(number));
  const PDBitStream lengths(objectLengths, true);

  constexpr auto Table = PDHintStream::SharedObjects;
  m_hints.PutUInt32(Table, shared.empty() ? 0 : GetPrinted(shared[0]));
  m_hints.PutUInt32(Table, shared.empty() ? 0 : GetObjectOffset(shared[0]));
  // Entries of the first page's section come first in the order. With 10 entries of which 1 is in
  // the shared list, this gives 9.
  m_hints.PutUInt32(Table, std::ssize(order) - std::ssize(shared));
  m_hints.PutUInt32(Table, std::ssize(order));
  m_hints.PutUInt16(Table, 0);
  m_hints.PutUInt32(Table, lengths.GetMinimum());
  m_hints.PutUInt16(Table, lengths.GetBitWidth());
  m_hints.PutBytes(Table, lengths.GetData());
  // One zero bit for each entry, rounded up to whole bytes: 10 entries take 2 bytes.
  m_hints.PutBytes(Table, std::string((order.size() + 7) / 8, 0));
}

void PDLOutput::FillGenericTable(PDHintStream::Table table, PDLInput::Group group) {
  const Numbers& numbers = m_input->GetGroupList(group);
  if (numbers.empty()) return;
  const int64_t start = GetObjectOffset(numbers.front());
  m_hints.PutUInt32(table, GetPrinted(numbers.front()));
  m_hints.PutUInt32(table, start);
  m_hints.PutUInt32(table, std::ssize(numbers));
  // Spans the gap between two objects, so it holds only while the group is written as one run in
  // list order.
  m_hints.PutUInt32(table, GetExtent(numbers.back()).end - start);
}

void PDLOutput::FillExtendedGenericTable(PDHintStream::Table table, PDLInput::Group group) {
  Numbers ids;
  m_input->AppendSharedIds(group, ids);
  // There is one identifier for each object of the group, so this is empty exactly when the
  // generic part would be.
  if (ids.empty()) return;
  FillGenericTable(table, group);
  const PDBitStream identifiers(std::vector<int64_t>(ids.begin(), ids.end()), false);
  m_hints.PutUInt32(table, std::ssize(ids));
  m_hints.PutUInt16(table, identifiers.GetBitWidth());
  m_hints.PutBytes(table, identifiers.GetData());
}

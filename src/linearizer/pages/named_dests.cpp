/*
 * Collects destinations in a hash map and writes them as a name tree of one or two levels.
 * WriteTree sorts the names, then writes the destinations' own objects, the leaves and last the
 * root, so that a number is known before anything refers to it.
 */
#include "linearizer/pages/named_dests.h"

#include "linearizer/pages/token_writer.h"

namespace {

constexpr size_t MostDestsInRoot = 40;

// The order of a name tree.
bool CompareNamedDests(const pvtNamedDest* first, const pvtNamedDest* second) {
  return first->name.Compare(second->name) < 0;
}

// Large trees get about as many leaves as a leaf has names.
size_t ChooseDestsPerLeaf(size_t count) {
  // Steps towards the square root of the count. For 1000 names, 30 < 50 moves the size to (20 +
  // 50) / 2 = 35; then 45 < 28 fails and 35 stays. Below 620 names it stays 20.
  size_t size = 20;
  while (size + 10 < count / size) size = (size + count / size) / 2;
  return size;
}

int64_t WriteDestsLeaf(PDFile& output, std::span<pvtNamedDest* const> entries, bool hasLimits) {
  return PDWriteObject(output, [&](PDTokenWriter out) {
    if (hasLimits)
      out << "<< /Limits [" << PDQuoted{entries.front()->name} << PDQuoted{entries.back()->name} << "]" << PDLineEnd{};
    else
      out << "<<";
    out << "/Names [";
    for (const pvtNamedDest* entry : entries) entry->WriteNameTreeEntry(output);
    out << "] >>";
  });
}

}  // namespace

void pvtNamedDest::WriteObject(PDFile& output) {
  if (value) return;
  number = PDWriteObject(output, [&](PDTokenWriter out) {
    out << "<</D [";
    output.WritePageRef(page);
    out << fit << "] >>";
  });
}

void pvtNamedDest::WriteNameTreeEntry(PDFile& output) const {
  output.WriteStringBytes(name);
  if (value)
    output.WriteValue(value.get());
  else
    output.WriteReference(number);
}

bool PDNamedDests::Insert(pvtNamedDest entry) {
  // A null place means that the name is new. It is filled at once, as the reference does not
  // outlast the next change of the map.
  std::unique_ptr<pvtNamedDest>& place = m_entries.Insert(entry.name);
  if (place) return false;
  place = std::make_unique<pvtNamedDest>(std::move(entry));
  return true;
}

int64_t PDNamedDests::WriteTree(PDFile& output) {
  std::vector<pvtNamedDest*> entries;
  for (const auto& entry : m_entries)
    if (!entry->name.empty()) entries.push_back(entry.get());
  // The map has no order, and the limits of a leaf are simply its first and last name.
  std::ranges::sort(entries, CompareNamedDests);
  for (pvtNamedDest* entry : entries) entry->WriteObject(output);
  if (entries.size() <= MostDestsInRoot) return WriteDestsLeaf(output, entries, false);
  const size_t size = ChooseDestsPerLeaf(entries.size());
  std::vector<int64_t> leaves;
  for (std::span rest(entries); !rest.empty();) {
    // The last leaf takes the remainder, so none gets too small: 45 names at size 20 make leaves
    // of 20 and 25.
    const size_t count = rest.size() < 2 * size ? rest.size() : size;
    leaves.push_back(WriteDestsLeaf(output, rest.first(count), true));
    rest = rest.subspan(count);
  }
  return PDWriteObject(output, [&](PDTokenWriter out) {
    out << "<< /Kids [";
    for (int64_t leaf : leaves) out << PDRef{leaf};
    out << "] >>";
  });
}

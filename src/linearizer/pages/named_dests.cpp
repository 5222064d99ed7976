#include "linearizer/pages/named_dests.h"

#include "linearizer/pages/token_writer.h"

namespace {

constexpr size_t MostDestsInRoot = 40;

// Large trees get about as many leaves as a leaf has names.
size_t ChooseDestsPerLeaf(size_t count) {
  size_t size = 20;
  while (size + 10 < count / size) size = (size + count / size) / 2;
  return size;
}

int64_t WriteDestsLeaf(PDFile& output, std::span<const pvtNamedDest* const> entries, bool hasLimits) {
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
  value ? output.WriteValue(value.get()) : output.WriteReference(number);
}

bool PDNamedDests::Insert(pvtNamedDest entry) {
  const std::string name = entry.name;
  return m_entries.try_emplace(name, std::move(entry)).second;
}

int64_t PDNamedDests::WriteTree(PDFile& output) {
  std::vector<const pvtNamedDest*> entries;
  for (auto& [name, entry] : m_entries) {
    if (name.empty()) continue;
    entry.WriteObject(output);
    entries.push_back(&entry);
  }
  if (entries.size() <= MostDestsInRoot) return WriteDestsLeaf(output, entries, false);
  const size_t size = ChooseDestsPerLeaf(entries.size());
  std::vector<int64_t> leaves;
  for (std::span rest(entries); !rest.empty();) {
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

#include "font/program/truetype_collection.h"

#include "bse/system/trace.h"
#include "font/truetype/font_names.h"
#include "font/truetype/offset_table.h"

namespace PDF {

bool CTrueTypeCollection::IsCollectionStream(FONT::CBytes start) {
  return TTF::GetFileVersion(start) == TTF::CollectionVersion;
}

CTrueTypeCollection::CTrueTypeCollection(const FONT::CFontData& file) {
  int index = 0;
  for (uint32_t offset : TTF::GetMemberOffsets(file.GetBytes())) {
    SEntry entry{offset, index++, {}, {}};
    if (TTF::ReadFontNames(file, offset, entry.name, entry.aliases)) m_entries.push_back(std::move(entry));
  }
}

const CTrueTypeCollection::SEntry* CTrueTypeCollection::FindFace(const BSE::WChar* name) const {
  for (const SEntry& entry : m_entries)
    if (!name || TTF::IsOneOfNames(name, entry.name, entry.aliases)) return &entry;
  if (!m_entries.empty()) BSE::Trace("I", "TTCF", "Font \"%S\" not found in collection.", name);
  return nullptr;
}

}  // namespace PDF

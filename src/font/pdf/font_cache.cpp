/*
 * Keeps the fonts, descriptors and font files of a document under text keys and drops the ones
 * longest unused. MakeKey turns a PDF object into a key, Find looks it up and renews its age, and
 * Trim removes entries that nobody else holds and that carry no changes.
 */
#include "font/pdf/font_cache.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "font/pdf/font.h"
#include "font/pdf/font_descriptor.h"
#include "pdf/document/document.h"

namespace PDF {

namespace {

// The length in front keeps joined keys unambiguous whatever the text contains: the name "Type"
// gives "/4:Type".
std::string MakeTextKey(char kind, std::string_view text) { return (kind + std::to_string(text.size()) + ':') += text; }

}  // namespace

CFontCache* CFontCache::Get(CDocument* document) {
  constexpr std::string_view Key = "fonts";
  if (auto* cache = document->FindCached<CFontCache>(CDocument::CachedOthers, Key)) return cache;
  const auto cache = BSE::MakeObject<CFontCache>();
  document->Cache(CDocument::CachedOthers, Key, cache);
  return cache;
}

// An object with a number is keyed by that alone, which also ends the recursion at references.
// Direct objects are spelled out: an array of the name "Identity-H" and object 12 gives
// "[/10:Identity-HR12]".
std::string CFontCache::MakeKey(const PDF::CObject& object) {
  if (const int number = object.GetObjNumber(); number > 0) return 'R' + std::to_string(number);
  if (object.IsName()) return MakeTextKey('/', object.GetName());
  if (object.IsString()) return MakeTextKey('(', object.GetStringValue().GetView());
  // The bits of the number keep its full precision, which decimal text would round.
  if (object.IsNumber()) return '#' + std::to_string(std::bit_cast<uint64_t>(object.GetRealValue()));
  std::string key;
  if (object.IsArray()) {
    for (int i = 0; i < object.GetSize(); ++i) key += MakeKey(*object[i]);
    return '[' + key + ']';
  }
  if (!object.IsDictionary()) return object.GetBooleanValue() ? "T" : "F";
  for (int i = object.GetBegin(); i != object.GetEnd(); i = object.GetNext(i))
    key += MakeTextKey('/', object.GetKey(i)) + MakeKey(*object.GetValue(i));
  return '<' + key + '>';
}

CFontBase* CFontCache::Find(EKind kind, const std::string& key) {
  const auto found = m_entries[kind].find(key);
  if (found == m_entries[kind].end()) return nullptr;
  // The clock counts lookups rather than time; a larger value means a later use.
  found->second.lastUse = ++m_clock;
  return found->second.object;
}

std::vector<CFont*> CFontCache::GetFonts() const {
  std::vector<CFont*> fonts;
  // The cast relies on this map holding nothing but CFont objects. The pointers are not counted,
  // so a later Trim can end their objects.
  for (const auto& [key, entry] : m_entries[Fonts]) fonts.push_back(static_cast<CFont*>(entry.object.Get()));
  return fonts;
}

size_t CFontCache::GetProgramBytes() const {
  size_t bytes = 0;
  for (const auto& [key, entry] : m_entries[FontFiles])
    bytes += static_cast<const CFontFile*>(entry.object.Get())->GetProgramSize();
  return bytes;
}

void CFontCache::Trim(size_t count) {
  if (GetCount(Fonts) <= count) return;
  // Fonts go first, since each holds a reference to its descriptor; only without it can the
  // descriptor be dropped in turn.
  Trim(Fonts, count);
  Trim(Descriptors, 0);
  Trim(FontFiles, 0);
}

void CFontCache::Trim(EKind kind, size_t count) {
  auto& entries = m_entries[kind];
  // Iterators are sorted instead of the map itself, which relies on erasing one entry leaving the
  // others valid.
  std::vector<decltype(entries.begin())> byAge;
  for (auto entry = entries.begin(); entry != entries.end(); ++entry) byAge.push_back(entry);
  std::ranges::sort(byAge, {}, [](auto entry) { return entry->second.lastUse; });
  for (auto entry : byAge) {
    const CFontBase& object = *entry->second.object;
    // A reference count of 1 is the cache's own. Entries in use or changed are passed over, so
    // more than `count` may remain. With five entries, a count of 3 and the oldest in use, the
    // second and third oldest go.
    if (entries.size() > count && object.GetRefCount() == 1 && !object.IsChanged()) entries.erase(entry);
  }
}

}  // namespace PDF

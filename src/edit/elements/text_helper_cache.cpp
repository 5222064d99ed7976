/*
 * Loads the tables of a font when they are first asked for and keeps them by font object. The
 * getters differ only in the member and the loader they pass to Find. Results point into nodes of
 * the map, which stay where they are when further fonts are added.
 */
#include "edit/elements/text_helper_cache.h"

#include "bse/error.h"
#include "bse/system/trace.h"
#include "edit/elements/element_state.h"

namespace PDF::Edit {

template <class T, class Fill>
const T* CTextHelperCache::Find(DOC::IFont* font, std::optional<T> SEntry::*member, const char* failure, Fill fill) {
  if (!font) return nullptr;
  SEntry& entry = m_entries[font];
  // Holding the font keeps its address, which is the key, from passing to another font.
  entry.font = font;
  std::optional<T>& table = entry.*member;
  try {
    // The table is put in place before it is filled. A failed load thus leaves something to
    // return, and is not tried again.
    if (!table) fill(table.emplace());
  } catch (const BSE::CContextError* error) {
    // Rethrown before `owned` takes the error, since whatever it holds is deleted here.
    if (error == BSE::GetOutOfMemoryError()) throw;
    const std::unique_ptr<const BSE::CContextError> owned(error);
    BSE::WChar message[256] = {};
    error->GetMessage(message, std::size(message));
    BSE::Trace("E", EditTrace, failure, message);
  }
  return &*table;
}

const DOC::CWidthsDecoder* CTextHelperCache::GetWidths(DOC::IFont* font) {
  return Find(font, &SEntry::widths, "Error loading font widths: %S",
              [&](auto& table) { table.BuildWidths(*font, m_context); });
}

const DOC::CWidthsDecoder* CTextHelperCache::GetVerticalMetrics(DOC::IFont* font) {
  return Find(font, &SEntry::verticalMetrics, "Error loading vertical font metrics: %S",
              [&](auto& table) { table.BuildVerticalMetrics(*font, m_context); });
}

const DOC::CUnicodeDecoder* CTextHelperCache::GetUnicodeMap(DOC::IFont* font) {
  return Find(font, &SEntry::unicodes, "Error loading font unicodes: %S",
              [&](auto& table) { table.Build(*font, m_context); });
}

const DOC::CFontDescription* CTextHelperCache::GetFontMetrics(DOC::IFont* font) {
  return Find(font, &SEntry::description, "Error loading font metrics: %S",
              [&](auto& table) { font->GetDescriptor(table); });
}

}  // namespace PDF::Edit

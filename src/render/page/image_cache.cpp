/*
 * Keeps decoded images in a list ordered by last use, with a running byte total that decides when
 * the oldest go.
 */
#include "render/page/image_cache.h"

#include <algorithm>

namespace PDF {

const SDecodedImage* CImageCache::Find(const SKey& key) {
  auto found = std::find_if(m_entries.begin(), m_entries.end(), [&](const SEntry& entry) { return entry.key == key; });
  if (found == m_entries.end()) return nullptr;
  m_entries.splice(m_entries.begin(), m_entries, found);
  return &found->image;
}

void CImageCache::Add(const SKey& key, const SDecodedImage& image) {
  const size_t bytes = image.GetByteCount();
  // At most half the limit, so the loop below stops before it reaches the image just added.
  if (key.number <= 0 || bytes > kMostBytes / 2) return;
  m_entries.push_front({key, image});
  m_bytes += bytes;
  while (m_bytes > kMostBytes || m_entries.size() > 1000) {
    m_bytes -= m_entries.back().image.GetByteCount();
    m_entries.pop_back();
  }
}

void CImageCache::Clear() {
  m_entries.clear();
  m_bytes = 0;
}

}  // namespace PDF

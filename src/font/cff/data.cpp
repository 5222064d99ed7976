/*
 * Manages the heap block behind CData, which grows by reallocation and keeps its size apart from
 * its capacity.
 */
#include "font/cff/data.h"

#include <cstring>
#include <new>

#include "bse/heap.h"
#include "bse/stream/stream.h"

namespace CFF {

void CData::SFree::operator()(void* p) const { BSE::Free(p); }

void CData::Reserve(size_t capacity) {
  if (m_bytes && capacity <= m_capacity) return;
  // The extra byte holds the 0 that SetSize puts after the data.
  void* p = BSE::Realloc(m_bytes.get(), capacity + 1);
  if (!p) throw std::bad_alloc();
  (void)m_bytes.release();
  // Realloc has already dealt with the old block, so the pointer was released above and is not
  // freed again here.
  m_bytes.reset(static_cast<unsigned char*>(p));
  m_capacity = capacity;
}

void CData::SetSize(size_t size) {
  Reserve(size);
  m_size = size;
  m_bytes[size] = 0;
}

void CData::Assign(FONT::CBytes bytes) {
  SetSize(bytes.size());
  if (!bytes.empty()) memcpy(m_bytes.get(), bytes.data(), bytes.size());
}

void CData::Clear() {
  m_bytes.reset();
  m_size = m_capacity = 0;
}

bool CData::Write(BSE::IStream* stream) const {
  return stream && stream->IsValid() && size_t(stream->Write(m_bytes.get(), m_size)) == m_size;
}

}  // namespace CFF

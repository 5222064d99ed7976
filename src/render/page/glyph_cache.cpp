#include "render/page/glyph_cache.h"

#include <bit>

namespace PDF {

namespace {

// A full cache starts afresh: glyphs are quickly drawn again, and keeping an order would cost something for each use.
constexpr size_t kMostBytes = 32 << 20;
constexpr size_t kEntryBytes = 400;  // what a glyph or style takes beside its pixels and vertices

}  // namespace

size_t CGlyphCache::SHash::operator()(const SGlyphStyle& style) const {
  constexpr uint64_t kMixer = 0x9E3779B97F4A7C15;
  uint64_t hash = style.font * kMixer + style.pixels;
  for (double value : {style.a, style.b, style.c, style.d})
    hash = std::rotl((hash ^ std::bit_cast<uint64_t>(value + 0.0)) * kMixer, 29);  // adding 0 makes -0 and 0 alike
  return hash;
}

std::shared_ptr<CGlyphCache::CGlyphs> CGlyphCache::GetGlyphs(const SGlyphStyle& style) {
  if (m_bytes > kMostBytes) Clear();
  std::shared_ptr<CGlyphs>& glyphs = m_styles[style];
  if (!glyphs) {
    glyphs = std::make_shared<CGlyphs>();
    m_bytes += kEntryBytes;
  }
  return glyphs;
}

const SGlyph& CGlyphCache::Add(CGlyphs& glyphs, unsigned code, SGlyph glyph) {
  m_bytes += kEntryBytes;
  if (glyph.bitmap) m_bytes += glyph.bitmap->GetByteCount();
  if (glyph.outline) m_bytes += glyph.outline->GetVertexCount() * sizeof(BSE::CVertex);
  return glyphs.try_emplace(code, std::move(glyph)).first->second;
}

void CGlyphCache::Clear() {
  m_styles.clear();
  m_bytes = 0;
}

}  // namespace PDF

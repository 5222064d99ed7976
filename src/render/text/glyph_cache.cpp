#include "render/text/glyph_cache.h"

#include <bit>

#include "bse/work_limit.h"

namespace PDF {

namespace {

// A full cache starts afresh: glyphs are quickly drawn again, and keeping an order would cost something for each use.
constexpr size_t MostBytes = 16 << 20;
constexpr size_t EntryBytes = 400;  // what a glyph or style takes beside its pixels and vertices
constexpr int GlyphWork = 5000;

}  // namespace

size_t CGlyphCache::SHash::operator()(const SGlyphStyle& style) const {
  constexpr uint64_t Mixer = 0x9E3779B97F4A7C15;
  uint64_t hash = style.font * Mixer + style.pixels;
  for (double value : {style.a, style.b, style.c, style.d})
    hash = std::rotl((hash ^ std::bit_cast<uint64_t>(value + 0.0)) * Mixer, 29);  // adding 0 makes -0 and 0 alike
  return hash;
}

std::shared_ptr<CGlyphCache::SGlyphs> CGlyphCache::GetGlyphs(const SGlyphStyle& style) {
  if (m_bytes > MostBytes) Clear();
  std::shared_ptr<SGlyphs>& glyphs = m_styles[style];
  if (!glyphs) {
    glyphs = std::make_shared<SGlyphs>();
    m_bytes += EntryBytes;
  }
  return glyphs;
}

const SGlyph& CGlyphCache::Add(SGlyphs& glyphs, unsigned code, SGlyph glyph) {
  size_t bytes = EntryBytes;
  if (glyph.bitmap) bytes += glyph.bitmap->GetByteCount();
  if (glyph.outline) bytes += glyph.outline->GetVertexCount() * sizeof(BSE::CVertex);
  glyphs.bytes += bytes;
  m_bytes += bytes;
  BSE::CWorkLimit::Spend(GlyphWork + bytes);
  return glyphs.byCode.try_emplace(code, std::move(glyph)).first->second;
}

void CGlyphCache::KeepOnly(const std::unordered_set<uint64_t>& fonts) {
  std::erase_if(m_styles, [&](const auto& entry) { return !fonts.contains(entry.first.font); });
  m_bytes = 0;
  for (const auto& [style, glyphs] : m_styles) m_bytes += EntryBytes + glyphs->bytes;
}

void CGlyphCache::Clear() {
  m_styles.clear();
  m_bytes = 0;
}

}  // namespace PDF

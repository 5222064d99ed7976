/*
 * Keeps one renderer font for each document font and one face for each installed font, so that
 * several substitutes can share a face. Get makes fonts on demand and stamps them with a running
 * count, by which Trim later chooses those to drop, along with the faces and cached glyphs that
 * nothing needs any more.
 */
#include "render/text/renderer_fonts.h"

#include <algorithm>
#include <functional>
#include <vector>

#include "bse/work_limit.h"
#include "font/pdf/font.h"
#include "font/pdf/font_cache.h"
#include "font/program/truetype_collection.h"

namespace PDF {

namespace {

constexpr size_t MostKeptFonts = 64, MostKeptBytes = 256 << 20;

std::shared_ptr<CFontFace> OpenFace(FONT::CFontEngine& engine, const CInstalledFont& font) {
  const FONT::CFontData program = font.GetData();
  int member = 0;
  // If the collection has no face of that name, its first one is opened.
  if (CTrueTypeCollection::IsCollectionStream(program.GetBytes())) {
    const CTrueTypeCollection collection(program);
    if (const CTrueTypeCollection::SEntry* face = collection.FindFace(font.Name)) member = face->index;
  }
  return CFontFace::Open(engine, program, member);
}

}  // namespace

const CImageRendererFont& CRendererFonts::Get(CFont* font) {
  // The count serves as time of use and as id of a new font. It never goes back, not even in
  // Clear, so ids are not reused.
  ++m_uses;
  auto known = m_fonts.find(font);
  if (known == m_fonts.end()) {
    constexpr int WorkForEachFont = 1'000'000, RoomForEachFont = 32 << 10;
    if (BSE::CWorkLimit::TakeRoom(RoomForEachFont)) BSE::CWorkLimit::Spend(WorkForEachFont);
    // Made before the entry is added, so an exception leaves no entry without a font.
    auto made = std::make_unique<CImageRendererFont>(*this, font, m_uses);  // may throw
    known = m_fonts.emplace(font, SFont{std::move(made)}).first;
  }
  known->second.lastUse = m_uses;
  return *known->second.font;
}

std::shared_ptr<CFontFace> CRendererFonts::GetInstalledFace(const CInstalledFontPtr& font) {
  SInstalledFace& known = m_installedFaces[font.Get()];
  // The test is on the font, not the face: a file that could not be opened is remembered as null
  // and not tried again.
  if (!known.font) known = {font, OpenFace(m_engine, *font)};
  return known.face;
}

void CRendererFonts::Trim(CDocument* document) {
  CFontCache& cache = *CFontCache::Get(document);
  const size_t kept = cache.GetProgramBytes() <= MostKeptBytes ? MostKeptFonts : 0;
  if (m_fonts.size() > kept) {
    std::vector<uint64_t> uses;
    for (const auto& [key, entry] : m_fonts) uses.push_back(entry.lastUse);
    // Puts the largest stamp to be dropped at place `kept`. With 65 fonts and 64 kept, uses[64] is
    // the oldest and one font goes; with 0 kept, uses[0] is the newest and all go.
    std::ranges::nth_element(uses, uses.begin() + kept, std::greater());
    std::erase_if(m_fonts, [&](const auto& entry) { return entry.second.lastUse <= uses[kept]; });
    // Must follow the erasing of fonts, which hold the other references. A count of 1 means that
    // this map alone has the face; failed ones count 0 and go too.
    std::erase_if(m_installedFaces, [](const auto& entry) { return entry.second.face.use_count() <= 1; });
    std::unordered_set<uint64_t> ids;
    for (const auto& [key, entry] : m_fonts) ids.insert(entry.font->GetId());
    m_glyphs.KeepOnly(ids);
  }
  cache.Trim(kept);
}

void CRendererFonts::Clear() {
  m_glyphs.Clear();
  m_fonts.clear();
  m_installedFaces.clear();
}

}  // namespace PDF

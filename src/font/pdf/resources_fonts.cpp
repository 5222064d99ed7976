/*
 * Finds a font resource by its name and holds the font, so that later calls need no lookup.
 */
#include "bse/system/trace.h"
#include "font/pdf/font.h"
#include "pdf/document/resources.h"

namespace PDF {

CFont* CResources::GetFont(CDocument* document, const char* name) {
  if (!name) return nullptr;
  auto known = m_fonts.find(name);
  if (known != m_fonts.end()) return known->second.object;
  CObjectPtr dictionary = Lookup("Font", name);
  if (!dictionary) {
    BSE::Trace("E", "PDF Resources", "Font resource not found %s", name);
    return nullptr;
  }
  CFont* font = CFont::Create(document, dictionary);
  // Only successes are kept; a name that gave no font is tried again the next time.
  if (font) m_fonts.emplace(name, SHeld<CFont>{font, font});
  return font;
}

}  // namespace PDF

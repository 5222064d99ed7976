/*
 * Starts FreeType on demand with an allocator on the BSE heap and shuts it down with the object.
 */
#include "font/base/font_engine.h"

#include <ft2build.h>
#include FT_MODULE_H

#include "bse/heap.h"

namespace FONT {

CFontEngine::~CFontEngine() {
  if (m_library) FT_Done_Library(m_library);
}

FT_Library CFontEngine::Get() {
  // Static because the library keeps a pointer to this record as long as it lives.
  static constinit FT_MemoryRec_ memory = {
      nullptr, [](FT_Memory, long size) { return BSE::Malloc(size); }, [](FT_Memory, void* block) { BSE::Free(block); },
      [](FT_Memory, long, long size, void* block) { return BSE::Realloc(block, size); }};
  if (m_library || FT_New_Library(&memory, &m_library)) return m_library;
  FT_Add_Default_Modules(m_library);
  FT_Set_Default_Properties(m_library);
  return m_library;
}

}  // namespace FONT
